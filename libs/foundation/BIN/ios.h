#pragma once

#include <type_traits>

namespace bin {

// Types that streams read and write as their bytes in memory, without conversion.
template <typename Type>
concept Number_t = std::is_arithmetic_v<Type>;

// What all binary streams share: their state.
//
// Streams throw nothing. After an error they set a state bit and ignore further operations, so the
// caller can check once, for example after a whole record. A caller that finds the data invalid may
// set badbit itself.
class ios {
public:
    using iostate = unsigned int;
    static constexpr iostate goodbit = 0;
    static constexpr iostate badbit = 1;   // the file or the data is broken
    static constexpr iostate failbit = 2;  // an operation asked for more than there is
    static constexpr iostate eofbit = 4;   // the read position has reached the end

    virtual ~ios() = default;

    bool good() const { return mState == goodbit; }
    bool bad() const { return (mState & badbit) != 0; }
    bool fail() const { return (mState & (badbit | failbit)) != 0; }  // also true when bad()
    bool eof() const { return (mState & eofbit) != 0; }

    iostate rdstate() const { return mState; }
    void clear(iostate state = goodbit) { mState = state; }
    void setstate(iostate flags) { mState |= flags; }

    // False for a file stream without an open file.
    virtual bool isopen() const { return true; }

private:
    iostate mState = goodbit;
};

}  // namespace bin

#pragma once

#include <type_traits>

namespace bin {

// What streams take as the bytes that it has in memory.
template <typename Type>
concept Number_t = std::is_arithmetic_v<Type>;

// What all binary streams share: their state.
//
// Streams throw nothing. They note what went wrong, do nothing from then on, and the caller looks
// once, after a whole record for example. Whoever finds the data itself unusable may set badbit
// too.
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
    bool fail() const { return (mState & (badbit | failbit)) != 0; }  // true for a bad one too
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

#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <list>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "BIN/ios.h"
#include "GLO/optional.h"
#include "GLO/time.h"

namespace bin {

namespace impl {

struct ReadAhead_t {
    const char* next = nullptr;
    const char* last = nullptr;
    const ios* state = nullptr;  // the stream's, without the way through its virtual base
};

}  // namespace impl

// Reads little-endian values from a file, a device packet or memory.
//
// A read that cannot be done sets fail() and leaves its target as it was. Later reads then do
// nothing, so a caller can read several fields and check once. Reading the last byte sets eof(),
// and the next read fails; seeking back in memory does not take eof() away, clear() does.
class istream : public virtual ios {
public:
    // Skips bytes, at most to the end of the data.
    virtual istream& ignore(std::uint64_t count) = 0;
    virtual istream& ignore_string() = 0;  // and its zero byte

    // The next byte without consuming it, or -1.
    virtual int peek() = 0;

    virtual istream& seekg(std::uint64_t position) = 0;
    virtual std::int64_t tellg() = 0;  // -1 when unknown

    // Reads exactly `count` bytes; when fewer are left it reads none and fails.
    virtual void BinInput(void* destination, std::uint64_t count) = 0;

    // Bytes between the read position and the end of the data; the largest number when unknown.
    virtual std::uint64_t RemainingSize() = 0;

    // The bytes up to the next zero byte, which is taken too.
    virtual void StringInput(std::string& text) = 0;

    // Takes what is there, at most `count` bytes; gcount() tells how many came.
    istream& read(void* buffer, std::uint64_t count);
    std::uint64_t gcount() const { return mGcount; }

    // The next byte, 0 to 255. It means something only if the read did not fail.
    int get();

    // The encoding of wide texts (WIN/encoding.h). Reading one without it is a mistake of the
    // caller that ends the process.
    void encodingg(const glo::Optional_t<unsigned int>& encoding) { mEncoding = encoding; }
    const glo::Optional_t<unsigned int>& encodingg() const { return mEncoding; }

    // Takes a small value from what was read ahead; false when it must come by BinInput().
    bool TakeAhead(void* destination, std::size_t count) {
        if (static_cast<std::size_t>(mAhead.last - mAhead.next) <= count || !mAhead.state->good()) {
            return false;
        }
        std::memcpy(destination, mAhead.next, count);
        mAhead.next += count;
        return true;
    }

protected:
    // Buffered bytes from the read position on, if the stream buffers. They spare small reads the
    // virtual call. The last buffered byte is always read through BinInput(), which sets eof().
    impl::ReadAhead_t mAhead;

private:
    std::uint64_t mGcount = 0;
    glo::Optional_t<unsigned int> mEncoding;
};

// Numbers have the width that they have in memory.
template <Number_t Number>
istream& operator>>(istream& in, Number& value) {
    if (!in.TakeAhead(&value, sizeof value)) {
        in.BinInput(&value, sizeof value);
    }
    return in;
}

istream& operator>>(istream& in, bool& value);  // any byte but 0 is true

// Reads a field of eight bytes of which only the lower four count, as stored instance numbers are.
// The upper half of the result is 0, also for a negative number.
//
//     in >> bin::LowerHalf_t(instance);
template <std::integral Number>
struct LowerHalf_t {
    static_assert(sizeof(Number) == sizeof(std::uint64_t));
    explicit LowerHalf_t(Number& target) : target(target) {}
    Number& target;
};

template <typename Number>
istream& operator>>(istream& in, LowerHalf_t<Number> field) {
    std::uint64_t stored = 0;
    if (!(in >> stored).fail()) {
        field.target = static_cast<std::uint32_t>(stored);
    }
    return in;
}

istream& operator>>(istream& in, std::string& text);
istream& operator>>(istream& in, std::wstring& text);  // in the stream's encoding

istream& operator>>(istream& in, glo::Time_t& time);  // 32 bits, seconds since 1970

namespace impl {

// The count comes from outside and may be damaged, so memory is allocated only as elements are
// read.
template <typename Element, typename Add>
void ReadElements(istream& in, Add add) {
    unsigned int count = 0;
    for (in >> count; count > 0 && !in.fail(); --count) {
        Element element{};
        in >> element;
        if (!in.fail()) {
            add(std::move(element));
        }
    }
}

}  // namespace impl

// Containers: a 32-bit count, then the elements. Those read before a failure stay. Of two equal
// keys the first one is kept.
template <typename Element>
istream& operator>>(istream& in, std::vector<Element>& elements) {
    elements.clear();
    impl::ReadElements<Element>(in, [&](Element&& one) { elements.push_back(std::move(one)); });
    return in;
}

template <typename Element>
istream& operator>>(istream& in, std::list<Element>& elements) {
    elements.clear();
    impl::ReadElements<Element>(in, [&](Element&& one) { elements.push_back(std::move(one)); });
    return in;
}

template <typename Element, typename Less>
istream& operator>>(istream& in, std::set<Element, Less>& elements) {
    elements.clear();
    impl::ReadElements<Element>(in, [&](Element&& one) { elements.insert(std::move(one)); });
    return in;
}

template <typename Key, typename Value>
istream& operator>>(istream& in, std::pair<Key, Value>& pair) {
    return in >> pair.first >> pair.second;
}

template <typename Key, typename Value, typename Less>
istream& operator>>(istream& in, std::map<Key, Value, Less>& elements) {
    using Pair_t = std::pair<Key, Value>;
    elements.clear();
    impl::ReadElements<Pair_t>(in, [&](Pair_t&& one) { elements.insert(std::move(one)); });
    return in;
}

}  // namespace bin

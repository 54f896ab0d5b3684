#pragma once

#include <cstdint>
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

// Writes little-endian values to a file, a device packet or memory; the counterpart of istream.
class ostream : public virtual ios {
public:
    virtual ostream& seekp(std::uint64_t position) = 0;
    virtual std::int64_t tellp() = 0;  // -1 when unknown
    virtual void BinOutput(const void* source, std::uint64_t count) = 0;

    ostream& put(unsigned char byte);
    ostream& write(const void* source, std::uint64_t count);
    ostream& fill(char byte, std::uint64_t count);

    // The encoding of wide texts (WIN/encoding.h). Writing one without it is a mistake of the
    // caller that ends the process.
    void encodingp(const glo::Optional_t<unsigned int>& encoding) { mEncoding = encoding; }
    const glo::Optional_t<unsigned int>& encodingp() const { return mEncoding; }

private:
    glo::Optional_t<unsigned int> mEncoding;
};

// Numbers have the width that they have in memory; `long` has 8 bytes.
template <Number_t Number>
ostream& operator<<(ostream& out, Number value) {
    out.BinOutput(&value, sizeof value);
    return out;
}

// Texts end with a zero byte. A wide one is written in the stream's encoding, up to its first zero.
ostream& operator<<(ostream& out, const std::string& text);
ostream& operator<<(ostream& out, const std::wstring& text);

// 32 bits, seconds since 1970. Throws base::except::OutOfRange_t from the year 2038 on.
ostream& operator<<(ostream& out, const glo::Time_t& time);

namespace impl {

// The count as it is stored; throws base::except::OutOfRange_t when 32 bits do not hold it.
unsigned int StoredCount(std::uint64_t count);

template <typename Container>
ostream& WriteElements(ostream& out, const Container& elements) {
    out << StoredCount(elements.size());
    for (const typename Container::value_type& element : elements) {
        out << element;
    }
    return out;
}

}  // namespace impl

// Containers: a 32-bit count, then the elements.
template <typename Element>
ostream& operator<<(ostream& out, const std::vector<Element>& elements) {
    return impl::WriteElements(out, elements);
}

template <typename Element>
ostream& operator<<(ostream& out, const std::list<Element>& elements) {
    return impl::WriteElements(out, elements);
}

template <typename Element, typename Less>
ostream& operator<<(ostream& out, const std::set<Element, Less>& elements) {
    return impl::WriteElements(out, elements);
}

template <typename Key, typename Value>
ostream& operator<<(ostream& out, const std::pair<Key, Value>& pair) {
    return out << pair.first << pair.second;
}

template <typename Key, typename Value, typename Less>
ostream& operator<<(ostream& out, const std::map<Key, Value, Less>& elements) {
    return impl::WriteElements(out, elements);
}

}  // namespace bin

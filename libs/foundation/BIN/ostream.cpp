/*
 * Turns texts, times and counts into bytes for a derived stream's BinOutput, checking limits
 * before it writes, so that a refused value leaves no partial output.
 */
#include "BIN/ostream.h"

#include <algorithm>
#include <limits>

#include "GLO/text.h"
#include "base/except.h"

namespace bin {

ostream& ostream::put(unsigned char byte) {
    return *this << byte;
}

ostream& ostream::write(const void* source, std::uint64_t count) {
    BinOutput(source, count);
    return *this;
}

ostream& ostream::fill(char byte, std::uint64_t count) {
    // One block of at most 4096 bytes serves all rounds, so memory stays small: a count of 10000
    // goes out as 4096, 4096 and 1808.
    const std::string block(std::min<std::uint64_t>(count, 4096), byte);
    while (count > 0) {
        const auto part = std::min<std::uint64_t>(count, block.size());
        BinOutput(block.data(), part);
        count -= part;
    }
    return *this;
}

ostream& operator<<(ostream& out, const std::string& text) {
    // The extra byte is the zero that c_str() guarantees after the text.
    return out.write(text.c_str(), text.size() + 1);
}

ostream& operator<<(ostream& out, const std::wstring& text) {
    // Passing c_str() drops the length, so the conversion ends at the first zero.
    return out << glo::string(text.c_str(), out.encodingp().GetValue());
}

ostream& operator<<(ostream& out, const glo::Time_t& time) {
    if (time.Seconds() > std::numeric_limits<int>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"time too late to be stored");
    }
    return out << static_cast<int>(time.Seconds());
}

unsigned int impl::StoredCount(std::uint64_t count) {
    if (count > std::numeric_limits<unsigned int>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"too many elements to be stored");
    }
    return static_cast<unsigned int>(count);
}

}  // namespace bin

/*
 * Streams the header's fields in the same order both ways, 2 + 2 + 4 + 4 = 12 bytes, and sums up
 * the document for the last of them.
 */
#include "ADM/impl/header.h"

#include <numeric>

namespace adm {

bin::ostream& operator<<(bin::ostream& out, const Header_t& header) {
    return out << header.version << static_cast<std::uint16_t>(header.list) << header.documentSize
               << header.byteSum;
}

bin::istream& operator>>(bin::istream& in, Header_t& header) {
    std::uint16_t list = 0;
    in >> header.version >> list >> header.documentSize >> header.byteSum;
    header.list = static_cast<List_t>(list);
    return in;
}

std::uint32_t ByteSum(const std::vector<char>& document) {
    const auto add = [](std::uint32_t sum, char byte) {
        // Without the cast a byte of 0xFF could count as -1 instead of 255.
        return sum + static_cast<unsigned char>(byte);
    };
    return std::accumulate(document.begin(), document.end(), std::uint32_t{0}, add);
}

}  // namespace adm

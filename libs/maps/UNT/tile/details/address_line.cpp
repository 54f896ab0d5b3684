/*
 * Reads house numbers from a tile and joins them with the street in `street_txt`. get_bcd_plus()
 * gives the stored text, whether packed or from a label, and the two splitting functions divide it
 * into number and unit. PutStandardAddress() or PutExtendedAddress() then builds the line and
 * notes the lengths of its parts.
 */
#include "UNT/tile/details/address_line.h"

#include <algorithm>
#include <iterator>
#include <optional>

#include "UNT/core/text/encoding.h"
#include "UNT/tile/labels.h"

namespace unt {
namespace {

constexpr std::string_view cPackedSymbols = "0123456789-";
// The place in the list is the digit that chooses the word. The blank at the end belongs to the
// word, as the rest of the unit is appended directly.
constexpr std::string_view sunits[] = {"# ",  "APT ", "BLDG ", "DEPT ",
                                       "FL ", "RM ",  "STE ",  "UNIT "};
constexpr std::size_t cLongestLine = sizeof MDB_upinfo_tag_type::street_txt - 1;

// The first and the last byte have bit 7. The other bits are two symbols, or else end the text.
Status_t ReadPacked(mdb_fbitbuf_tag_type& in, std::uint32_t byte, std::size_t longest,
                    std::string& text) {
    // Two symbols make a number in base 11: 13 is 1 * 11 + 2 and gives "12". The largest pair is
    // 120, "--", so 121 to 127 end the text.
    constexpr std::size_t cBase = cPackedSymbols.size();
    bool hasEnded = false;
    const auto append = [&] {
        const std::uint32_t pair = Bits(byte, 0, 7);
        hasEnded = hasEnded || pair >= cBase * cBase || text.size() >= longest;
        if (!hasEnded) {
            text += {cPackedSymbols[pair / cBase], cPackedSymbols[pair % cBase]};
        }
    };
    // The caller has fetched the first byte already. Its bit 7 must not be tested by the loop,
    // which would take it for the last one.
    append();
    do {
        UNT_TRY(mdb_fbitbuf_fetch(in, byte, 8));
        // Bytes behind the end of the text are still fetched up to the closing one, so that the
        // stream is left behind the number.
        append();
    } while (!Bit(byte, 7));
    text.resize(std::min(text.size(), longest));
    // A hyphen fills up an odd count of symbols: "123" is stored as "12" and "3-". A text of
    // hyphens alone becomes empty.
    text.erase(text.find_last_not_of('-') + 1);
    return Status_t::Ok;
}

HouseNumber_t Split(std::string_view stored, std::optional<std::string_view> unknownUnit) {
    HouseNumber_t house;
    // For "12--4-3B" this collects "12-4" and stops at "-3B", which gives the unit "DEPT B".
    while (!stored.empty() && (stored[0] != '-' || stored.starts_with("--"))) {
        house.number += stored[0];
        stored.remove_prefix(stored[0] == '-' ? 2 : 1);
    }
    if (stored.size() > 1) {
        // A character below '0' wraps to a huge value, so the one comparison refuses it as well.
        // With "# " as the unknown unit, "12-9B" gives "# B": the 9 is dropped.
        const std::size_t choice = stored[1] - '0';
        if (const auto word = choice < std::size(sunits) ? sunits[choice] : unknownUnit) {
            house.unit.append(*word).append(stored.substr(2));
        }
    }
    return house;
}

void AppendPart(std::string& line, std::string_view part) {
    line.append(line.empty() || part.empty() ? "" : " ").append(part);
}

}  // namespace

Status_t ReadRawLabel(MDB_work_area_type& wa, std::uint32_t label, std::size_t size,
                      std::string& text, std::uint32_t options) {
    text.assign(size, '\0');
    const Status_t status = get_label_offset(wa, label, text, options | lbl_option::gcRaw);
    // Cuts the buffer at the text's zero, also after a failure.
    text.resize(TextIn(text).size());
    return status;
}

// A label has its upper six bits in the first byte, and the rest in the next two.
Status_t get_bcd_plus(MDB_work_area_type& wa, mdb_fbitbuf_tag_type& in, std::size_t size,
                      std::string& text) {
    text.clear();
    std::uint32_t first = 0, low = 0;
    UNT_TRY(mdb_fbitbuf_fetch(in, first, 8));
    if (Bit(first, 7)) {
        return ReadPacked(in, first, size - 1, text);
    }
    UNT_TRY(mdb_fbitbuf_fetch(in, low, 16));
    return ReadRawLabel(wa, Bits(first, 0, 6) << 16 | low, size, text);
}

Status_t get_bcd_plus(MDB_work_area_type& wa, mdb_fbuf_type& in, std::size_t size,
                      std::string& text) {
    mdb_fbitbuf_tag_type bits;
    UNT_TRY(mdb_fbitbuf_init(in.file, in.fbuf_pos, 0, bits));
    UNT_TRY(get_bcd_plus(wa, bits, size, text));
    // Both forms take whole bytes, so the division is exact. A failure leaves `in` where it was.
    in.fbuf_pos = mdb_fbitbuf_tell_bit_pos(bits) / 8;
    return Status_t::Ok;
}

HouseNumber_t mdb_split_epnt_addr(std::string_view stored) {
    return Split(stored, std::nullopt);
}

HouseNumber_t SplitStandardHouseNumber(std::string_view stored) {
    return Split(stored, sunits[0]);
}

void PutStandardAddress(const HouseNumber_t& house, std::string_view street, std::uint16_t codePage,
                        MDB_upinfo_tag_type& info) {
    std::string line = house.number.empty() ? "" : house.number + ' ';
    const std::size_t streetStart = line.size();
    line += street;
    AppendPart(line, house.unit);
    const std::string_view kept = WholeCharacters(line, cLongestLine, codePage);
    PutText(info.street_txt, kept);
    info.num_len = house.number.size();
    // Measured in the cut line: "12" and "MAIN ST" give a start of 3 and a length of 7. The
    // minimum keeps substr() from throwing when the cut falls before the street.
    info.street_len = kept.substr(std::min(streetStart, kept.size()), street.size()).size();
    info.unit_len = house.unit.empty() ? 0 : kept.size();
}

Status_t PutExtendedAddress(const HouseNumber_t& house, std::string_view street,
                            std::size_t longest, std::uint16_t codePage,
                            MDB_upinfo_tag_type& info) {
    std::string line = house.number;
    const std::size_t streetStart = line.empty() ? 0 : line.size() + 1;
    // Only the street is shortened to make room for the number. The minimum prevents a wrap when
    // the number alone fills the line.
    street = WholeCharacters(street, cLongestLine - std::min(streetStart, cLongestLine), codePage);
    AppendPart(line, street);
    PutText(info.street_txt, line);
    info.num_len = house.number.size();
    info.street_len = street.size();
    if (house.unit.empty()) {
        return Status_t::Ok;
    }
    AppendPart(line, house.unit);
    if (line.size() > longest) {
        // The number and street put above stay in `street_txt`, and `unit_len` is not set.
        return Status_t::Full;
    }
    PutText(info.street_txt, line);
    info.unit_len = house.unit.size();
    return Status_t::Ok;
}

}  // namespace unt

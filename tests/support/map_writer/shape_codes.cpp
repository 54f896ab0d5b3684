/*
 * Packs the points of a stretch into a bit record, and writes the table that explains its codes.
 * ShapeRecord turns points into steps from one to the next, notes in a header what they have in
 * common, and sends their sizes through a ShapeCodes_t. That object gathers long codes over the
 * records that share it, so Table has to be called after the last of them.
 */
#include "support/map_writer/shape_codes.h"

#include <cstdlib>

namespace map_writer {
namespace {

// A short code is a 0 and the number; a long one is a 1 and its place in the table.
constexpr int cShortLength = 5, cLongLength = 14, cSymbolBytes = 3;
// That makes 16 short codes, for 0 to 15, and 8192 as the first long code, a 1 with 13 zeros.
constexpr int cShortCodes = 1 << (cShortLength - 1), cFirstLongCode = 1 << (cLongLength - 1);

// Adds the sign to the header if all steps have the same, and tells whether they do.
bool PutSign(Bits_t& header, const std::vector<Position_t>& steps, std::int64_t Position_t::*axis) {
    const bool rises = std::ranges::any_of(steps, [&](auto step) { return step.*axis > 0; });
    const bool falls = std::ranges::any_of(steps, [&](auto step) { return step.*axis < 0; });
    // Steps that are all 0 along the axis count as fixed too, with a sign bit of 0.
    const bool isFixed = !(rises && falls);
    header.HighestFirst(isFixed, 1);
    // The bool serves as the number of bits: nothing is written when the signs differ.
    header.HighestFirst(falls, isFixed);
    return isFixed;
}

// A longer lead has room for the upper bits of the header.
std::string WithLead(int flags, std::uint8_t header, const std::string& points) {
    // The header byte counts as part of the size.
    const std::int64_t size = 1 + points.size();
    Require(size < 1 << 12, "a stretch has too many points");
    const int length = size < 1 << 5 ? 1 : size < 1 << 8 ? 2 : 3;
    // The lead holds 1 or 2 bits for its length, 2 for the flags, then 0, 4 or 8 header bits and
    // 5, 8 or 12 for the size, which fills 1, 2 or 3 bytes. The flags must therefore stay below 4.
    // A size of 40 takes 2 bytes: 2 + 2 + 4 + 8 bits.
    const int extraBits = 4 * (length - 1);
    const std::int64_t wide = header << extraBits;
    const std::int64_t fields = flags | wide >> 8 << 2 | size << (2 + extraBits);
    const std::int64_t lead = length == 1 ? fields << 1 : fields << 2 | (length == 2 ? 1 : 3);
    return Number(lead, length) + Number(wide, 1) + points;
}

}  // namespace

// The number must not be negative. 3 becomes 00011; the first number above 15 becomes 1 and
// thirteen zeros, the second ends in a 1, and a repeated one gets its earlier code.
void ShapeCodes_t::Put(Bits_t& bits, std::int64_t number) {
    mIsUsed = true;
    if (number < cShortCodes) {
        bits.HighestFirst(number, cShortLength);
        return;
    }
    const auto [entry, isNew] = mLongCodes.emplace(number, mLongCodes.size());
    Require(entry->second < cFirstLongCode, "the shapes have too many different steps");
    // A number seen before is written with a width of 0, so that the symbols stay in step with the
    // places in mLongCodes.
    mLongSymbols += Number(number, isNew ? cSymbolBytes : 0);
    bits.HighestFirst(cFirstLongCode + entry->second, cLongLength);
}

void ShapeCodes_t::PutDifference(Bits_t& bits, std::int64_t difference, bool hasFixedSign) {
    Put(bits, std::abs(difference));
    bits.HighestFirst(difference < 0, difference != 0 && !hasFixedSign);
}

std::string ShapeCodes_t::Table() const {
    const std::string count = VarNumber(cShortCodes + mLongCodes.size());
    std::string table =
        Number(0, 1) + Number(cLongLength, 1) + Number(2, 1) + Number(8 * cSymbolBytes, 1) + count;
    // One row for each code length: its first code, the length, and the index of its first symbol.
    // The long codes start at symbol 16, right after the short numbers listed below.
    table += Number(0, 2) + Number(cShortLength, 1) + Number(0, count.size());
    table += Number(cFirstLongCode, 2) + Number(cLongLength, 1) + Number(cShortCodes, count.size());
    for (int number = 0; number < cShortCodes; ++number) {
        table += Number(number, cSymbolBytes);
    }
    return mIsUsed ? WithLength(table + mLongSymbols) : "";
}

std::string ShapeRecord(const Stretch_t& stretch, bool withNodeBits, int flags,
                        ShapeCodes_t& codes) {
    if (stretch.points.empty()) {
        return WithLead(flags, 0, "");
    }
    std::vector<Position_t> steps;
    Position_t last = stretch.from;
    // Node bits add one more step, from the last point to the end node.
    for (std::size_t i = 0; i < stretch.points.size() + withNodeBits; ++i) {
        const Position_t next = i < stretch.points.size() ? stretch.points[i] : stretch.to;
        steps.push_back({next.east - last.east, next.north - last.north});
        last = next;
    }
    const bool hasMarks = std::ranges::count(stretch.marks, true) > 0;
    Bits_t header, bits;
    // These 3 bits and the 1 or 2 of each axis make at most 7, so the header always fits the one
    // byte taken below.
    header.HighestFirst(hasMarks << 2 | 1 << 1 | withNodeBits, 3);
    const bool isEastFixed = PutSign(header, steps, &Position_t::east);
    const bool isNorthFixed = PutSign(header, steps, &Position_t::north);
    // Without node bits nothing marks the last step, so the count goes first.
    if (!withNodeBits) {
        codes.Put(bits, steps.size());
    }
    for (std::size_t i = 0; i < steps.size(); ++i) {
        const bool isNode = i == stretch.points.size();
        codes.PutDifference(bits, steps[i].east, isEastFixed);
        codes.PutDifference(bits, steps[i].north, isNorthFixed);
        // The test of isNode comes first because the node has no mark to read. `marks` needs an
        // entry for each point even when none is set.
        bits.HighestFirst(!isNode && stretch.marks[i], hasMarks);
        bits.HighestFirst(isNode, withNodeBits);
    }
    // The spare bits are zeros: they end the record, or make no whole code.
    return WithLead(flags, header.Bytes().front(), bits.Bytes());
}

}  // namespace map_writer

// The land-survey grid, the phone numbers and the Japanese addresses of a search index.
#include <algorithm>
#include <bit>
#include <sstream>

#include "support/map_writer/index.h"

namespace map_writer {
namespace {

// Writes those parts of a search index that are packed bit by bit: the survey grid, the phone
// numbers and the Japanese addresses with their lists of references. Records are collected in
// PackedTable_t, whose bits, count and width then supply both the data and its description. Where
// data is appended to the file, its position is read from End just before, so these two steps must
// not be swapped. BitsFor sizes a field for numbers up to a count, 3 bits for 4, and gives at
// least 1 bit even for a count of 0.
int BitsFor(std::size_t count) {
    return std::max<int>(std::bit_width(count), 1);
}

// Records of equal length, packed.
class PackedTable_t {
public:
    // The width is that of the latest record, and stands for the whole table only while each call
    // passes the same widths. Widths of 10 and 3 give 13, and the next record follows at once
    // without padding.
    void Add(std::initializer_list<std::pair<std::int64_t, int>> valuesAndWidths) {
        width = 0;
        for (const auto& [value, bitCount] : valuesAndWidths) {
            bits.LowestFirst(value, bitCount);
            width += bitCount;
        }
        ++count;
    }

    Bits_t bits;
    std::size_t count = 0;
    int width = 0;
};

// The count is stored less one, so a list holds 1 to 16 references. The header of the address
// table states this width too.
constexpr int cPoiCountBits = 4;

// Answers where the list lies; -1 for an address without.
std::int64_t AddPois(const Line_t& address, std::string& lists) {
    std::istringstream words(address.Text("pois"));
    std::vector<std::int64_t> references;
    for (std::string word; std::getline(words, word, ',');) {
        references.push_back(NumberOf(word));
    }
    if (references.empty()) {
        return -1;
    }
    Bits_t bits;
    bits.LowestFirst(references.size() - 1, cPoiCountBits);
    for (const std::int64_t reference : references) {
        // Keeps the low 12 bits and moves those from bit 16 up down to bit 12; bits 12 to 15 are
        // dropped. 0x50003 becomes 0x5003.
        bits.LowestFirst((reference & 0xFFF) | reference >> 16 << 12, 28);
    }
    lists += bits.Bytes();
    // The size after adding, less this list's own bytes, is where it starts. One reference takes 4
    // + 28 bits, so 4 bytes: added behind 10 bytes, it answers 14 - 4 = 10.
    return lists.size() - bits.Bytes().size();
}

// The first is the default one.
void AddLanguages(const std::vector<Line_t>& languages, Subfile_t& file) {
    // The header is written first, while End is still where the entries will begin. Each entry has
    // 12 bytes, three numbers of 4.
    file.Put(772, Number(file.End(), 4) + Number(12, 2) + Number(languages.size(), 2));
    for (const Line_t& language : languages) {
        for (std::size_t word = 0; word < 3; ++word) {
            file.Append(Number(NumberOf(language.Word(word)), 4));
        }
    }
}

}  // namespace

// Each line belongs to the last one of the kind before it.
void AddSurveyGrid(const Group_t& index, std::size_t mapCount,
                   const std::function<std::int64_t(const std::string&)>& labelOf,
                   Subfile_t& file) {
    constexpr int cAreaBits = 12;
    const auto bitsOf = [&](const char* kind) { return BitsFor(index.All(kind).size()); };
    PackedTable_t states, townships, ranges, sections, tracts;
    // One pass in the recipe's order. A parent stores the number its first child will get, which
    // is the child table's count plus 1 at that moment. For the lines survey, township, township,
    // survey, township, the two states store 1 and 3, so a parent's children end where those of
    // the next begin.
    for (const Line_t& line : index.items) {
        const std::pair map{line.Value("map", 1), BitsFor(mapCount)};
        const std::pair area{line.Value("area", 0), cAreaBits};
        const std::pair direction{line.Value("direction", 0), 1};
        const std::pair kind{line.Value("kind", 0), 2};
        if (line.command == "survey") {
            states.Add({{labelOf(line.Word(0)), 24},
                        {line.Value("code", 0), 7},
                        map,
                        area,
                        {townships.count + 1, bitsOf("township")}});
        } else if (line.command == "township") {
            townships.Add({direction,
                           kind,
                           {NumberOf(line.Word(0)), 9},
                           {ranges.count + 1, bitsOf("range")}});
        } else if (line.command == "range") {
            ranges.Add({direction,
                        kind,
                        {line.Has("half"), 1},
                        {NumberOf(line.Word(0)), 9},
                        {sections.count + 1, bitsOf("section")}});
        } else if (line.command == "section") {
            sections.Add({{NumberOf(line.Word(0)), 10}, {tracts.count + 1, bitsOf("tract")}});
        } else if (line.command == "tract") {
            // A tract needs two positions; `at` throws if one is missing.
            const Position_t low = line.positions.at(0), high = line.positions.at(1);
            tracts.Add(
                {map, {low.north, 24}, {low.east, 24}, {high.north, 24}, {high.east, 24}, area});
        }
    }
    // Without a state nothing is written, even if there are lines of the other kinds.
    if (states.count == 0) {
        return;
    }
    std::string block;
    for (const PackedTable_t* table : {&states, &townships, &ranges, &sections, &tracts}) {
        // Each table is described in 4 + 4 + 2 + 4 = 14 bytes. The order of the five is fixed, as
        // nothing in the block names them.
        block += Number(file.End(), 4) + Number(table->count, 4) + Number(table->width, 2) +
                 Number(table == &tracts ? cAreaBits - 1 : 1, 4);
        file.Append(table->bits.Bytes());
    }
    // The length counts its own two bytes: 5 * 14 + 2 = 72.
    file.Table(660, Number(block.size() + 2, 2) + block);
}

// A table of numbers, and one of records in it: for the index, and for the part of it that has the
// word `second`.
void AddPhones(const Group_t& index, std::size_t mapCount, Subfile_t& file) {
    constexpr int cNumber = 36, cKind = 5, cExtension = 7, cFeature = 9, cRest = 3, cStart = 2;
    const int mapBits = BitsFor(mapCount);
    for (const bool isSecond : {false, true}) {
        PackedTable_t phones;
        for (const Line_t& phone : index.All("phone")) {
            if (phone.Has("second") == isSecond) {
                phones.Add({{NumberOf(phone.Word(0)), cNumber},
                            {phone.Value("kind", 0), cKind},
                            {phone.Value("map", 1), mapBits},
                            {phone.Value("extension", 0), cExtension},
                            {phone.Value("from", 0), cFeature},
                            {phone.Value("to", 0), cFeature},
                            {phone.Value("rest", 0), cRest}});
            }
        }
        // A part without numbers gets none of its tables, and its starts in the recipe are
        // ignored.
        if (phones.count == 0) {
            continue;
        }
        // Describes the record by its field widths, so it must change along with the fields above.
        // They add up to 69 bits and those of the map, which makes 72 for four maps.
        const std::string form =
            Number(phones.width, 4) +
            Number(cNumber << 5 | cKind << 11 | (cExtension - 1) << 17 | 1 << 22 | mapBits << 24,
                   4);
        std::string starts;
        for (const std::int64_t start : index.Values(isSecond ? "second-starts" : "phone-starts")) {
            starts += Number(start, cStart);
        }
        // Only the first part carries the descriptions; the tables of the second have none.
        file.Table(isSecond ? 732 : 568, phones.bits.Bytes(), isSecond ? "" : form);
        file.Table(isSecond ? 740 : 584, starts, isSecond ? "" : Number(cStart, 4) + Number(0, 4));
        file.Put(616, Number(cFeature, 4));
    }
    file.Table(748, BytesOf(index.Text("area-codes")), Number(1, 4) + Number(0, 4));
}

// They keep the recipe's order.
void AddJapaneseAddresses(const Group_t& index, const IndexNames_t& names, Subfile_t& file) {
    constexpr int cMap = 8, cLabel = 22, cCoordinate = 24, cLink = 10, cType = 13, cCode = 8,
                  cPoi = 12;
    const std::vector<Named_t> addresses = names.Gather("address");
    // Records of a table must be equally long, so an optional field is there for all addresses as
    // soon as one has it, and has no bits otherwise.
    const auto widthIf = [&](const char* option, int width) {
        const bool isSaid = std::ranges::any_of(
            addresses, [&](const Named_t& address) { return address.line->Has(option); });
        return isSaid ? width : 0;
    };
    const int childrenBits = widthIf("children", 8), code2Bits = widthIf("code2", cCode);
    // Sorted by level, so the directory rises by level however the recipe mixes them.
    std::map<int, PackedTable_t> levels;
    std::string pois;
    for (const Named_t& address : addresses) {
        const Line_t& line = *address.line;
        const Position_t at = line.positions.empty() ? Position_t() : line.positions[0];
        // AddPois appends to the one string that all levels share. An address without a list gets
        // -1, whose low 12 bits are all ones, which leaves the starts 0 to 4094 to the lists.
        levels[line.Value("level", 1)].Add({{address.map, cMap},
                                            {address.tileLabel, cLabel},
                                            {line.Value("link", 0), cLink},
                                            {line.Value("children", 0), childrenBits},
                                            {line.Value("type", 0), cType},
                                            {at.north, cCoordinate},
                                            {at.east, cCoordinate},
                                            {line.Value("code", 0), cCode},
                                            {line.Value("code2", 0), code2Bits},
                                            {AddPois(line, pois), cPoi}});
    }
    std::string directory;
    for (const auto& [number, level] : levels) {
        // Five numbers of 4 bytes make the 20 that the header below gives as the entry size. The
        // last two hold the field widths, with 0 for an optional field that is absent.
        directory +=
            Number(file.End(), 4) + Number(level.bits.Bytes().size(), 4) + Number(level.width, 4) +
            Number(cMap | cLabel << 6 | cCoordinate << 12 | cLink << 18 | cType << 24 | 1 << 30,
                   4) +
            Number(childrenBits | cCode << 11 | code2Bits << 17 | cPoi << 23, 4);
        file.Append(level.bits.Bytes());
    }
    // The second number repeats the widths AddPois packs with, 4 bits for the count and 28 for a
    // reference, and must change with them.
    file.Table(600, directory,
               Number(20, 4) + Number(index.Has("natural") | cPoiCountBits << 3 | 28 << 9, 4));
    // Written whole, since the addresses hold positions counted from the start of this string.
    file.Table(764, pois);
    AddLanguages(index.All("language"), file);
}

}  // namespace map_writer

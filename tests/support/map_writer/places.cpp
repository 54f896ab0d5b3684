/*
 * Turns a tile's place lines into the record tables of its label subfile, one kind after the other
 * from AddPlaces. Records point to names through the references in Labels_t, so the labels have to
 * be made from PlaceNames before AddPlaces runs; a name that isn't among them throws. Most tables
 * state one size for their records, so an optional field such as the language is there in all
 * records of a table or in none.
 */
#include "support/map_writer/places.h"

#include <algorithm>
#include <bit>
#include <numeric>

namespace map_writer {
namespace {

using Lines_t = std::vector<Line_t>;

bool AnyHas(const Lines_t& lines, const std::string& option) {
    return std::ranges::any_of(lines, [&](const Line_t& line) { return line.Has(option); });
}

// The record size comes from the first record, so all must be equally long. No records mean no
// table.
void AddRecords(Subfile_t& lbl, std::size_t at, const std::vector<std::string>& records,
                int flags) {
    if (!records.empty()) {
        lbl.Table(at, std::accumulate(records.begin(), records.end(), std::string()),
                  Number(records[0].size(), 2) + Number(flags, 4));
    }
}

// 0 alone, 1 the first of several names, 2 one between, 3 the last.
int ChainOf(const Lines_t& lines, std::size_t i) {
    // Three lines of which the second and third have `alias` get 1, 2 and 3; a line without it
    // gets 0 if none follows.
    const bool goesOn = i + 1 < lines.size() && lines[i + 1].Has("alias");
    return lines[i].Has("alias") ? 3 - goesOn : goesOn;
}

// The 22 low bits hold the label reference, and the two above them the place in the chain. The
// language takes a byte in every record as soon as one line of the list names a language.
std::string ChainedName(const Lines_t& lines, std::size_t i, const Labels_t& labels) {
    return Number(labels.references.at(lines[i].Word(0)) | ChainOf(lines, i) << 22, 3) +
           Number(lines[i].Value("language", 0), AnyHas(lines, "language"));
}

void AddNations(const Lines_t& nations, const Labels_t& labels, Subfile_t& lbl) {
    const bool hasDetails = AnyHas(nations, "details");
    std::vector<std::string> records;
    std::string details;
    for (std::size_t i = 0; i < nations.size(); ++i) {
        // The last field is where the nation's details begin, counted from 1 so that 0 can mean
        // none. Details of two bytes and then of one give 1 and 3, as the size is read before the
        // nation's own bytes are added.
        records.push_back(ChainedName(nations, i, labels) +
                          Number(nations[i].Has("details") ? details.size() + 1 : 0, hasDetails));
        details += BytesOf(nations[i].Text("details"));
    }
    // A start counted from 1 has to fit in one byte.
    Require(details.size() < 255, "too many details");
    AddRecords(lbl, 31, records, AnyHas(nations, "language") | hasDetails << 1);
    if (hasDetails) {
        lbl.Table(410, details);
    }
}

void AddStates(const Lines_t& states, const Labels_t& labels, Subfile_t& lbl) {
    std::vector<std::string> records;
    for (std::size_t i = 0; i < states.size(); ++i) {
        records.push_back(Number(states[i].Value("nation", 0), 2) + ChainedName(states, i, labels));
    }
    AddRecords(lbl, 45, records, AnyHas(states, "language"));
}

void AddTowns(const Lines_t& towns, const Labels_t& labels, Subfile_t& lbl) {
    const bool isLong = AnyHas(towns, "language") || AnyHas(towns, "alias");
    const bool hasRegionCodes = AnyHas(towns, "iso");
    std::vector<std::string> records, regionCodes;
    for (std::size_t i = 0; i < towns.size(); ++i) {
        const Line_t& town = towns[i];
        const std::int64_t point = town.Value("point", 0);
        // A point or a label stands for the town, in three bytes both ways, so that records stay
        // equally long. For point=0x30002 the last two of them hold 3. Bit 15 of the region tells
        // which of the two it is.
        records.push_back((point != 0 ? Number(point, 1) + Number(point >> 16, 2)
                                      : Number(labels.references.at(town.Word(0)), 3)) +
                          Number(RegionOf(town) | (point != 0) << 15, 2) +
                          Number(town.Value("language", 0) | ChainOf(towns, i) << 14, 2 * isLong));
        // Added first, so that the record below gets the code's number from 1, and 0 is left for
        // none.
        if (town.Has("iso")) {
            regionCodes.push_back(Number(town.Value("iso", 0), 3));
        }
        records.back() += Number(town.Has("iso") ? regionCodes.size() : 0, hasRegionCodes);
    }
    Require(regionCodes.size() < 256, "too many region codes");
    AddRecords(lbl, 59, records, isLong | hasRegionCodes << 1);
    AddRecords(lbl, 528, regionCodes, 0);
}

void AddCodes(const Lines_t& codes, const Labels_t& labels, Subfile_t& lbl) {
    std::vector<std::string> records;
    for (const Line_t& code : codes) {
        records.push_back(Number(labels.references.at(code.Word(0)), 3));
    }
    AddRecords(lbl, 114, records, 0);
}

// Codes for the numbers below 200.
Huffman_t SmallNumbers() {
    // The string is the same at each call, so PutSmallNumber and SmallNumbersTable start from
    // equal codes. Numbers above 127 wrap in a char here as they do in the cast there.
    std::string numbers(200, '\0');
    std::iota(numbers.begin(), numbers.end(), '\0');
    return Huffman_t(numbers);
}

// Every step has a sign of its own.
void PutPositions(Bits_t& bits, const std::vector<Position_t>& positions) {
    // The first position is written in full, the others as steps from the one before, which
    // PutSmallNumber limits to 199 along each axis.
    bits.HighestFirst(positions.at(0).east, 24);
    bits.HighestFirst(positions.at(0).north, 24);
    bits.HighestFirst(0, 2);
    for (std::size_t i = 1; i < positions.size(); ++i) {
        for (const auto axis : {&Position_t::east, &Position_t::north}) {
            const std::int64_t step = positions[i].*axis - positions[i - 1].*axis;
            // Going east from 10 to 7 puts the code of 3 and then a 1; a step of 0 has no sign
            // bit.
            PutSmallNumber(bits, std::abs(step));
            bits.HighestFirst(step < 0, step != 0);
        }
    }
}

// The number of suffixes is stored less one, so a finder without any is refused. Codes count from
// 1 in the line and from 0 in the bits, whose width depends on the tile's `code` lines: five of
// them take 3 bits, and a single one still takes 1.
std::string FinderRecord(const Line_t& finder, std::size_t codeCount) {
    Require(finder.positions.size() == finder.words.size(), "each suffix has a position");
    Bits_t bits;
    bits.HighestFirst(finder.Value("labelled", 0), 1);
    PutSmallNumber(bits, std::ssize(finder.words) - 1);
    bits.HighestFirst(finder.Value("code", 1) - 1, std::max<int>(std::bit_width(codeCount - 1), 1));
    for (const std::string& suffix : finder.words) {
        for (const char c : suffix) {
            // Blank is 0, A to Z are 1 to 26, and the digits are 32 to 41.
            bits.HighestFirst(c == ' ' ? 0 : c >= 'A' ? c - 'A' + 1 : c - '0' + 32, 6);
        }
    }
    bits.HighestFirst(0, bits.Spare());
    PutPositions(bits, finder.positions);
    return bits.Bytes();
}

void AddFinders(const Tile_t& tile, const Labels_t& labels, Subfile_t& lbl) {
    const std::vector<std::string> records = FinderRecords(tile);
    if (!records.empty()) {
        // These records differ in length, so no record size is given. The suffix length stands
        // once for the whole table, taken from the first finder, and the other suffixes have to
        // match it: 4 characters and a Huffman table give 4 << 3 | 1 = 33.
        const int huffmanTable = !labels.huffmanTable.empty();
        lbl.Table(334, std::accumulate(records.begin(), records.end(), std::string()),
                  Number(huffmanTable | tile.places.All("finder")[0].Word(0).size() << 3, 4));
    }
}

// The flags say what a record lacks.
int JapaneseFlags(const Lines_t& lines) {
    return !AnyHas(lines, "search") << 1;
}

std::string JapaneseNames(const Line_t& line, const Labels_t& labels) {
    // `search` is looked up even where the line has none, which needs a reference for the empty
    // name; PlaceNames lists it for such lines. Since the field is written line by line, the lines
    // of a kind have to give `search` all or not at all.
    return Number(labels.references.at(line.Word(0)) | line.Has("same") << 23, 3) +
           Number(labels.references.at(line.Text("search")), line.Has("search") ? 3 : 0);
}

// The children's numbers among each other, in the order of their displayed names.
std::string SortKeys(const Lines_t& children, const Tile_t& tile) {
    // Children named C, A and B give the order 1, 2, 0, in 2 bits each. Without children nothing
    // is written.
    std::vector<std::size_t> order(children.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, [&](auto i) { return InCodePage(children[i].Word(0), tile); });
    Bits_t bits;
    for (const std::size_t child : order) {
        bits.LowestFirst(child, std::max<int>(std::bit_width(children.size() - 1), 1));
    }
    return bits.Bytes();
}

// Each line of `childKind` belongs to the last line of `kind` before it.
void AddParents(const Tile_t& tile, const Labels_t& labels, const std::string& kind,
                const std::string& childKind, std::size_t at, std::size_t keysAt, Subfile_t& lbl) {
    std::vector<Group_t> parents;
    for (const Line_t& line : tile.places.items) {
        if (line.command == kind) {
            parents.push_back({line, {}});
        } else if (line.command == childKind) {
            Require(!parents.empty(), childKind + " belongs to nothing");
            parents.back().items.push_back(line);
        }
    }
    // One width for both counts, as `same` puts a number of its own where otherwise the first
    // child's stands.
    const int width = WidthFor(std::max(parents.size(), tile.places.All(childKind).size()));
    std::vector<std::string> records;
    std::string keys;
    std::int64_t firstChild = 1;
    for (const Group_t& parent : parents) {
        // Prefectures with 3 and 2 districts have the first children 1 and 4. The offset of the
        // keys is taken before the parent's own keys are added.
        records.push_back(JapaneseNames(parent, labels) +
                          Number(parent.Value("same", firstChild), width) + Number(keys.size(), 2));
        keys += SortKeys(parent.items, tile);
        firstChild += parent.items.size();
    }
    AddRecords(lbl, at, records, JapaneseFlags(tile.places.All(kind)) | 2 << 3);
    if (!keys.empty()) {
        lbl.Table(keysAt, keys);
    }
}

void AddQuarters(const Lines_t& quarters, const Labels_t& labels, Subfile_t& lbl) {
    std::vector<std::string> records;
    for (const Line_t& quarter : quarters) {
        const Position_t at = quarter.positions.empty() ? Position_t() : quarter.positions[0];
        records.push_back(JapaneseNames(quarter, labels) + Number(at.east, 3) +
                          Number(at.north, 3));
    }
    AddRecords(lbl, 264, records, JapaneseFlags(quarters));
}

}  // namespace

// Gives four entries per line, empty ones included. Finders are left out, as their words are
// suffixes and not labels.
std::vector<std::string> PlaceNames(const Tile_t& tile) {
    std::vector<std::string> names;
    for (const Line_t& line : tile.places.items) {
        if (line.command != "finder") {
            names.insert(names.end(), {line.Word(0), line.Text("search"), line.Text("suffix"),
                                       line.Text("english")});
        }
    }
    return names;
}

std::vector<std::string> FinderRecords(const Tile_t& tile) {
    std::vector<std::string> records;
    for (const Line_t& finder : tile.places.All("finder")) {
        records.push_back(FinderRecord(finder, tile.places.All("code").size()));
    }
    return records;
}

void PutSmallNumber(Bits_t& bits, std::int64_t number) {
    Require(number >= 0 && number < 200, "coded numbers end at 199");
    SmallNumbers().Put(bits, static_cast<char>(number));
}

std::string SmallNumbersTable(const Tile_t& tile) {
    return tile.places.All("finder").empty() && tile.places.All("house").empty()
               ? ""
               : SmallNumbers().Table();
}

// Districts are first the children of prefectures and then the parents of quarters. Both passes
// number them in the order of their lines, as AddQuarters does with quarters, so that the
// first-child numbers meet the right records.
void AddPlaces(const Tile_t& tile, const Labels_t& labels, Subfile_t& lbl) {
    AddNations(tile.places.All("nation"), labels, lbl);
    AddStates(tile.places.All("state"), labels, lbl);
    AddTowns(tile.places.All("town"), labels, lbl);
    AddCodes(tile.places.All("code"), labels, lbl);
    AddFinders(tile, labels, lbl);
    AddParents(tile, labels, "prefecture", "district", 236, 346, lbl);
    AddParents(tile, labels, "district", "quarter", 250, 360, lbl);
    AddQuarters(tile.places.All("quarter"), labels, lbl);
}

// A nation counts before a state: nation=2 gives 0x4002.
int RegionOf(const Line_t& line) {
    return line.Has("nation") ? line.Value("nation", 0) | 0x4000 : line.Value("state", 0);
}

}  // namespace map_writer

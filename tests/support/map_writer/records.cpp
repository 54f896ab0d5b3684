/*
 * Turns the features of one region into record bytes. WriteRegion converts each feature's
 * positions to offsets from the centre in the level's units, looks up its label and picks a
 * writer: extended types gather by kind, the rest in five sections that JoinSections puts together
 * at the end. Both sorts of record hold the first position in full, and shapes add the differences
 * from one position to the next. LocalFields and FieldDeclarations walk the same ordered map of
 * field sizes, so a field's place there must mean the same to both.
 */
#include "support/map_writer/records.h"

#include <cstdlib>
#include <vector>

#include "support/map_writer/bytes.h"
#include "support/map_writer/links.h"

namespace map_writer {
namespace {

using Positions_t = std::vector<Position_t>;  // from the region's centre, in units of its level

// The bits of a difference without its sign. Records store the index in four bits, which the
// sixteen entries use up.
constexpr int cWidths[] = {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 13, 15, 17, 19, 21, 23};
// Bits 22 and 23 lie above the label and depend on the record: in a point they tell of a POI and a
// subtype, in a line or area of marks and a link.
constexpr std::int64_t cLabelIsPoi = 1 << 22, cLabelIsLink = 1 << 23, cHasSubtype = 1 << 23;
constexpr std::int64_t cHasMarks = 1 << 22;

// Never the narrowest: a position then takes eight bits at least, so spare bits can't make one.
int WidthIndex(const Positions_t& positions, std::int64_t Position_t::*axis) {
    // A difference of 9 doesn't fit in the 3 bits of index 1, as 9 >= 8, so index 2 with its 4
    // bits is taken. The index only grows, so it suits the largest difference on the axis.
    int index = 1;
    for (std::size_t i = 1; i < positions.size(); ++i) {
        while (std::abs(positions[i].*axis - positions[i - 1].*axis) >= 1 << cWidths[index]) {
            Require(++index < std::ssize(cWidths), "two positions lie too far apart");
        }
    }
    return index;
}

// Each difference has a sign of its own. `marks` has a bit for each position, or none.
std::string Differences(const Positions_t& positions, const std::vector<bool>& marks = {}) {
    const int east = WidthIndex(positions, &Position_t::east);
    const int north = WidthIndex(positions, &Position_t::north);
    Bits_t bits;
    // Four bits for each index, then two zero bits which say that neither axis has one sign for
    // all. Indexes 2 and 1 give 2 | 1 << 4 = 18.
    bits.LowestFirst(east | north << 4, 8 + 2);
    const auto putMark = [&](std::size_t i) {
        // Without marks the width is zero, and `marks` isn't read.
        bits.LowestFirst(!marks.empty() && marks[i], !marks.empty());
    };
    putMark(0);
    for (std::size_t i = 1; i < positions.size(); ++i) {
        // One bit more than the width, for the sign.
        bits.LowestFirst(positions[i].east - positions[i - 1].east, cWidths[east] + 1);
        bits.LowestFirst(positions[i].north - positions[i - 1].north, cWidths[north] + 1);
        putMark(i);
    }
    return bits.Bytes();
}

// Signs vary, and points have no extra values.
std::string HuffmanDifferences(const Positions_t& positions, ShapeCodes_t& codes) {
    Bits_t bits;
    bits.HighestFirst(0, 3);
    for (std::size_t i = 1; i < positions.size(); ++i) {
        codes.PutDifference(bits, positions[i].east - positions[i - 1].east);
        codes.PutDifference(bits, positions[i].north - positions[i - 1].north);
    }
    return bits.Bytes();
}

// The inner segment points of a link. One at which two of its lines meet is marked in the first.
std::vector<bool> MarksOf(const Feature_t& line, const Link_t& link) {
    std::vector<bool> marks;
    // A link with only its two ends has no inner segment points, and the empty result makes
    // Differences leave out the mark bits altogether. The search below needs `segmentPoints` in
    // ascending order.
    for (std::size_t i = 0; i < line.positions.size() && link.segmentPoints.size() > 2; ++i) {
        const std::size_t point = line.firstPoint + i;
        // With 5 positions and segment points 0, 2 and 4, a line over points 0 to 2 gets 0, 0, 1,
        // and the next one over 2 to 4 gets 0, 0, 0: its first point was marked already, and 4 is
        // the link's end.
        marks.push_back(i > 0 && point + 1 < link.positions.size() &&
                        std::ranges::binary_search(link.segmentPoints, point));
    }
    return marks;
}

// Needs at least one position. Each axis takes two bytes.
std::string Start(const Positions_t& positions) {
    return Number(positions.front().east, 2) + Number(positions.front().north, 2);
}

// A `poi` option takes the place of the label. The subtype's byte is there only when its bit in
// the label is set.
std::string StandardPoint(const Feature_t& point, std::int64_t label, const Positions_t& at) {
    label = point.Has("poi") ? point.Value("poi", 0) | cLabelIsPoi : label;
    const bool hasSubtype = point.subtype != 0;
    // This keeps each indexed point at 1 + 3 + 4 = 8 bytes.
    Require(!point.Has("indexed") || !(hasSubtype || point.Has("poi")),
            "an indexed point is plain");
    return Number(point.type, 1) + Number(label | (hasSubtype ? cHasSubtype : 0), 3) + Start(at) +
           Number(point.subtype, hasSubtype);
}

// A road's link takes precedence over `net`, which takes precedence over the label.
std::string StandardShape(const Feature_t& shape, std::int64_t label, const Positions_t& at,
                          const Network_t& network) {
    label = shape.Has("net") ? shape.Value("net", 0) | cLabelIsLink : label;
    std::vector<bool> marks;
    if (shape.road) {
        const Link_t& link = network.links[*shape.road];
        marks = MarksOf(shape, link);
        label = link.id | cLabelIsLink | (marks.empty() ? 0 : cHasMarks);
    }
    const std::string differences = Differences(at, marks);
    // The length is stored less one, so 256 bytes still fit in one byte as 255. From 257 on it
    // takes two, and bit 7 of the type says so.
    const bool isLong = differences.size() > 256;
    return Number(shape.type | shape.Has("one-way") << 6 | isLong << 7, 1) + Number(label, 3) +
           Start(at) + Number(differences.size() - 1, 1 + isLong) + differences;
}

// `present` counts by place among the tile's declared fields, not by field number. With fields 2
// and 5 declared and only 5 given, it is 1 << 1 = 2. A feature without any gets no mask either.
std::string LocalFields(const Tile_t& tile, const Feature_t& feature) {
    std::string fields;
    std::int64_t present = 0;
    int place = 0;
    for (const auto& [number, size] : tile.fieldSizes[feature.kind]) {
        const std::string option = "field" + std::to_string(number);
        if (feature.Has(option)) {
            const std::string bytes = BytesOf(feature.Text(option));
            Require(size == 0 || size == std::ssize(bytes),
                    option + " is declared with another size");
            fields += size == 0 ? WithLength(bytes) : bytes;
            present |= 1 << place;
        }
        ++place;
    }
    return present != 0 ? VarNumber(present) + fields : "";
}

// Bits 5 to 7 of the subtype's byte announce a label, local fields and a class, which leaves five
// bits for the subtype. The class still stands before the local fields.
std::string Extended(const Tile_t& tile, const Feature_t& feature, std::int64_t label,
                     const Positions_t& at, ShapeCodes_t& codes) {
    const std::string differences =
        tile.Has("huffman") ? HuffmanDifferences(at, codes) : Differences(at);
    const std::string classField = BytesOf(feature.Text("class"));
    const std::string localFields = LocalFields(tile, feature);
    const int parts = (label != 0) << 5 | !localFields.empty() << 6 | !classField.empty() << 7;
    return Number(feature.type - gcFirstExtendedType[feature.kind], 1) +
           Number(feature.subtype | parts, 1) + Start(at) +
           (feature.kind != Point ? WithLength(differences) : "") +
           Number(label, label != 0 ? 3 : 0) + classField + localFields;
}

// The sections that have records, behind the starts of all but the first.
void JoinSections(const std::string (&sections)[5], RegionData_t& data) {
    // Known before the loop, since each start must count the two bytes of every start, including
    // those still to come.
    const int count = std::ranges::count_if(sections, [](const auto& s) { return !s.empty(); });
    std::string records;
    for (int i = 0; i < std::ssize(sections); ++i) {
        if (!sections[i].empty()) {
            // `kinds` is still 0 at the first section present, so that one gets no start; the bit
            // must be set after this line. With 8 bytes of points and 20 of lines, the lines start
            // at 2 * 1 + 8 = 10 and `kinds` ends as 5.
            data.standard += Number(2 * (count - 1) + records.size(), data.kinds != 0 ? 2 : 0);
            data.kinds |= 1 << i;
            records += sections[i];
        }
    }
    data.standard += records;
}

}  // namespace

RegionData_t WriteRegion(const RecordContext_t& context, const Region_t& region, Position_t centre,
                         int unitShift) {
    const auto& [tile, labels, network, codes] = context;
    RegionData_t data;
    std::string sections[5];
    for (const Feature_t& feature : region.features) {
        Positions_t at;
        for (const Position_t& position : feature.positions) {
            // Each position is rounded by itself, downwards, so rounding errors don't add up along
            // a shape.
            at.push_back({(position.east - centre.east) >> unitShift,
                          (position.north - centre.north) >> unitShift});
        }
        // Throws for a label without an entry. A feature that has no label is looked up by the
        // empty text.
        const std::int64_t label = labels.references.at(feature.Text("label"));
        if (feature.IsExtended()) {
            data.extended[feature.kind] += Extended(tile, feature, label, at, codes);
        } else if (feature.kind == Point) {
            sections[feature.Has("indexed") ? 1 : 0] += StandardPoint(feature, label, at);
        } else if (!feature.road || network.format == 1) {
            sections[feature.kind == Line ? 2 : 3] += StandardShape(feature, label, at, network);
        }
    }
    sections[4] = network.format == 2 ? RoadReferences(network, region) : "";
    JoinSections(sections, data);
    for (const std::string& bytes :
         {data.standard, data.extended[0], data.extended[1], data.extended[2]}) {
        // Starts within the data have two bytes.
        Require(bytes.size() <= 0xFFFF, "a region holds too much");
    }
    return data;
}

// Bit 29 of the mask is taken by the flag, so field numbers end at 28. Sizes 1 to 3 become codes 0
// to 2, and a field with a length gets 3. Field 2 with a length and field 5 of two bytes give 3 |
// 1 << 2 = 7.
std::string FieldDeclarations(const Tile_t& tile, Kind_t kind) {
    constexpr std::int64_t cRecordsTellWhatIsPresent = 1 << 29;
    std::int64_t mask = cRecordsTellWhatIsPresent;
    std::int64_t sizeCodes = 0;
    int place = 0;
    for (const auto& [number, size] : tile.fieldSizes[kind]) {
        Require(number >= 0 && number < 29 && size >= 0 && size <= 3, "no such local field");
        mask |= 1 << number;
        sizeCodes |= std::int64_t{size == 0 ? 3 : size - 1} << 2 * place++;
    }
    return Number(0, 8) + Number(mask, 4) + Number(sizeCodes, 8);
}

}  // namespace map_writer

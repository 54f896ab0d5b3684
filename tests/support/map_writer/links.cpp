/*
 * Writes the records of the links and the sorted index of their labels. A link's id is the place
 * of its record, shifted right, so ids are known only after a trial run: the constructor finds the
 * lines, orders the links, makes their shapes for format 2, lays out the section and stores the
 * ids. Net() lays it out again with the final ids and pointers, then adds the index and, for
 * format 2, a key for each block. RoadReferences() stands apart and lists by block the links that
 * a region's features refer to.
 */
#include "support/map_writer/links.h"

#include <bit>
#include <numeric>
#include <tuple>

#include "support/map_writer/addresses.h"
#include "support/map_writer/bytes.h"
#include "support/map_writer/guidance.h"

namespace map_writer {
namespace {

// One byte for the line's index and two for its region, as FindLines() writes them. The records
// derive their counts of lines from it.
constexpr std::size_t cLineRefSize = 3;
constexpr int cHouseNumberBits = 24;

std::string Reversed(const std::string& bytes) {
    return {bytes.rbegin(), bytes.rend()};
}

// Nodes are rounded to a level's units, so the points between them are too. A point that falls on
// the one before is left out, unless it is marked.
Stretch_t StretchOf(const Link_t& link, std::size_t index, int shift, bool withMarks) {
    const auto at = [&](std::size_t point) {
        // Half a unit is added so that the shift rounds to the nearest: with a shift of 4, 23
        // gives 1 and 24 gives 2. Without a shift the half is 0.
        const std::int64_t half = (1 << shift) / 2;
        const Position_t p = link.positions[point];
        return Position_t{(p.east + half) >> shift, (p.north + half) >> shift};
    };
    const std::size_t first = link.stops[index].point, last = link.stops[index + 1].point;
    Stretch_t stretch{at(first), at(last), {}, {}};
    for (std::size_t point = first + 1; point < last; ++point) {
        // The search needs the segment points in ascending order.
        const bool isMarked = withMarks && std::ranges::binary_search(link.segmentPoints, point);
        // Comparing with the point just before is enough, since one that was left out has the same
        // rounded place as the last that was kept.
        if (isMarked || at(point).east != at(point - 1).east ||
            at(point).north != at(point - 1).north) {
            stretch.points.push_back(at(point));
            stretch.marks.push_back(isMarked);
        }
    }
    return stretch;
}

// Roundabout, ramp, ferry, or an ordinary road.
int KindOf(const Link_t& link) {
    return link.type == 12 ? 2 : link.type == 8 || link.type == 9 ? 3 : link.type == 27 ? 4 : 1;
}

int UnitShift(const Level_t& level) {
    return 24 - level.Value("bits", 24);
}

// `bends`: for each stretch, whether it has a record. The head tells that of the first.
std::string Trailer(const Link_t& link, const std::vector<bool>& bends) {
    const std::size_t nodes = link.stops.size();
    // Segment numbers take 3, 5, 7 or 9 bits for the codes 0 to 3. The last stop decides for all:
    // number 20 needs five bits, so its code is (5 - 2) / 2 = 1.
    const int widthCode = std::max<int>(std::bit_width(link.stops.back().segmentPoint) - 2, 0) / 2;
    Require(nodes <= 255 && widthCode <= 3, "a road has too many nodes or segments");
    Bits_t bits;
    // Two bits hold the count of nodes less two. The value 3 means five or more, and then the
    // count itself follows in eight bits.
    bits.HighestFirst(std::min<std::size_t>(nodes - 2, 3) << 2 | widthCode, 4);
    bits.HighestFirst(nodes, nodes >= 5 ? 8 : 0);
    for (std::size_t i = 1; i < nodes; ++i) {
        // Stretch i - 1 ends at stop i. The bit of the first stretch stays 0, because Shapes()
        // puts that answer into the shape bits.
        bits.HighestFirst(i > 1 && bends[i - 1], 1);
        bits.HighestFirst(link.stops[i].segmentPoint, 2 * widthCode + 3);
    }
    return bits.Bytes();
}

// The records of the levels above the most detailed. A number that is no level gets an empty one.
std::string CoarserShapes(const Tile_t& tile, const Link_t& link, std::size_t levels,
                          ShapeCodes_t& codes) {
    constexpr int cLastOfLevel = 1, cLastLevel = 2;
    std::string records;
    for (std::size_t rank = 1; rank < levels; ++rank) {
        // The levels are stored from coarse to detailed, so ranks count from the back, with 0 as
        // the most detailed.
        const Level_t& level = tile.levels.rbegin()[rank];
        const Level_t& below = tile.levels.rbegin()[rank - 1];
        // Level numbers may skip some. From 0 to 3 the gap is 3, which gives two empty records, so
        // that a reader who counts the endings stays in step.
        for (int gap = NumberOf(level.Word(0)) - NumberOf(below.Word(0)); gap > 1; --gap) {
            records += ShapeRecord({}, false, cLastOfLevel, codes);
        }
        for (std::size_t i = 0; i + 1 < link.stops.size(); ++i) {
            // Only the last stretch of a level carries an ending, and at the highest rank it also
            // says that no level follows.
            const int ending = cLastOfLevel | (rank + 1 == levels ? cLastLevel : 0);
            records +=
                ShapeRecord(StretchOf(link, i, UnitShift(level), false), link.Has("nodebits"),
                            i + 2 == link.stops.size() ? ending : 0, codes);
        }
    }
    return records;
}

// The body of a name lies between its abbreviation marks, and lacks a shield.
std::pair<std::string, std::string> SortKey(std::string name) {
    name = name.substr(0, name.find('\x1D'));
    std::string body = name.substr(0, name.find_first_of("\x1C\x1F"));
    // If no mark is found, the search gives npos, and adding 1 wraps it to 0, so nothing is
    // erased.
    body.erase(0, body.find_last_of("\1\2\3\4\5\6\x1B\x1E") + 1);
    std::erase_if(name, [](char c) { return c == '\x1B' || c == '\x1C'; });
    std::ranges::replace_if(
        name, [](char c) { return c == '\x1E' || c == '\x1F'; }, ' ');
    // The body comes first and decides the order; the whole name only settles ties. With 0x1E
    // after N and 0x1F before St, "N Main St" is sorted by "Main".
    return {body, name};
}

// A field of `width` bits for each label, if the link has the option.
std::string LabelValues(const Link_t& link, const std::string& option, int width) {
    std::vector<std::int64_t> values = link.Values(option);
    // Missing values become 0 and surplus ones are dropped, so that there is one field for each
    // label. Without the option nothing is written.
    values.resize(link.Has(option) ? link.Labels().size() : 0);
    Bits_t bits;
    for (const std::int64_t value : values) {
        bits.LowestFirst(value, width);
    }
    return bits.Bytes();
}

// Those of a group: whole links, the first four stretches of a link, and the further ones.
struct References_t {
    std::vector<int> of8, of10, of16;
};

std::string Group(std::size_t block, int blockBytes, const References_t& references) {
    constexpr int cCountOf10Bits = 3;
    int codes = 0, place = 0;
    Bits_t counts, fields;
    for (const auto* kind : {&references.of8, &references.of10, &references.of16}) {
        Require(kind->size() <= 1 << 10, "a region refers to a block too often");
        // Each kind has two bits, here 3 if it has references and 0 if not. With references of 8
        // and of 16 bits the codes are 0b110011.
        codes |= (kind->empty() ? 0 : cCountOf10Bits) << 2 * place++;
        // Counts are stored less one, so ten bits reach 1024. An empty kind has a width of 0, so
        // the wrapped number is not written.
        counts.LowestFirst(kind->size() - 1, kind->empty() ? 0 : 10);
    }
    // The fields don't follow the order of the counts: those of 16 bits come before those of 10.
    for (const auto& [kind, width] :
         {std::pair{&references.of8, 8}, {&references.of16, 16}, {&references.of10, 10}}) {
        for (const int reference : *kind) {
            fields.LowestFirst(reference, width);
        }
    }
    return WithLength(Number(codes, 1) + Number(block, blockBytes) + counts.Bytes() +
                      fields.Bytes());
}

}  // namespace

Links_t::Links_t(const Tile_t& tile, const Labels_t& labels, Network_t& network,
                 ShapeCodes_t& codes)
    : mTile(tile),
      mLabels(labels),
      mNetwork(network),
      mShift(tile.Value("linkshift", 0)),
      mOrder(network.links.size()),
      mLines(network.links.size()) {
    // This must come first, because Shapes() takes the number of a link's levels from the lines.
    FindLines();
    std::iota(mOrder.begin(), mOrder.end(), 0);
    if (network.format == 2) {
        // Links of one block become neighbours, which BlockKeys() relies on. A stable sort keeps
        // their order within the block.
        std::ranges::stable_sort(mOrder, {},
                                 [&](std::size_t i) { return network.BlockOf(network.links[i]); });
        for (std::size_t i = 0; i < network.links.size(); ++i) {
            Link_t& link = network.links[i];
            // The shapes are stored by the link's index, not by its place in the order. Shapes()
            // also sets the link's shape bits.
            mShapes.push_back(Shapes(link, i, codes) +
                              (link.Has("splits") ? BytesOf(link.Text("splits")) : ""));
        }
    }
    std::vector<std::uint32_t> ids;
    // The sign lists are part of the records, so they must exist before the section is measured.
    // They are written again below, once the links have their ids.
    WriteSigns(network, labels);
    Section(ids);
    for (std::size_t i = 0; i < ids.size(); ++i) {
        network.links[i].id = ids[i];
    }
    WriteSigns(network, labels);
}

void Links_t::FindLines() {
    int regionNumber = 0;
    for (const Level_t& level : mTile.levels) {
        const std::size_t rank = &mTile.levels.back() - &level;
        for (const Region_t& region : level.regions) {
            ++regionNumber;
            int index = 0;
            for (const Feature_t& feature : region.features) {
                // Lines count from 1 in each region, and extended ones are not counted.
                index += feature.kind == Line && !feature.IsExtended();
                if (feature.road) {
                    // The index has one byte. Format 2 is exempt because it uses only the number
                    // of levels in these lists, not their contents.
                    Require(index <= 255 || mNetwork.format == 2, "a region has too many lines");
                    std::vector<std::string>& lines = mLines[*feature.road];
                    // A level between two others may have no line of the link; it keeps an empty
                    // string, so the position in the list is still the rank.
                    lines.resize(std::max(lines.size(), rank + 1));
                    lines[rank] += Number(index, 1) + Number(regionNumber, 2);
                }
            }
        }
    }
}

// In the order of reading.
std::string Links_t::Shapes(Link_t& link, std::size_t index, ShapeCodes_t& codes) const {
    std::string records;
    std::vector<bool> bends;
    for (std::size_t i = 0; i + 1 < link.stops.size(); ++i) {
        const Stretch_t stretch = StretchOf(link, i, UnitShift(mTile.levels.back()), true);
        // A stretch without points between its ends is straight and gets no record; the bits in
        // `bends` tell so.
        bends.push_back(!stretch.points.empty());
        records += bends.back() ? ShapeRecord(stretch, link.Has("nodebits"), 0, codes) : "";
    }
    records += CoarserShapes(mTile, link, mLines[index].size(), codes);
    const bool isSingle = bends.size() == 1, hasLevels = mLines[index].size() > 1;
    // A single straight stretch that also has coarser levels gives 1 | 0 | 4 = 5. The tables of
    // the node blocks copy these bits, so they must be set before those are made.
    link.shapeBits = isSingle | bends.front() << 1 | hasLevels << 2;
    if (isSingle) {
        return hasLevels ? WithLength(records) : records;
    }
    return WithLength(Trailer(link, bends) + records);
}

std::string Links_t::LabelEntries(const Link_t& link) const {
    constexpr std::int64_t cLast = 1 << 23;
    const std::vector<std::string> labels = link.Labels();
    std::string entries;
    for (const std::string& label : labels) {
        // Labels lie next to each other in the vector, so the difference of addresses is the
        // label's index. The first `local` ones are marked.
        const bool isMarked = mNetwork.format == 2 && &label - &labels[0] < link.Value("local", 0);
        entries += Number(
            mLabels.references.at(label) | isMarked << 22 | (&label == &labels.back() ? cLast : 0),
            3);
    }
    // Without labels, format 1 still needs an entry that ends the list. Format 2 writes none, and
    // Record2() clears the flag for labels.
    return labels.empty() && mNetwork.format == 1 ? Number(cLast, 3) : entries;
}

// The id takes three bytes whatever its value, so the trial run may write it before it is known.
std::string Links_t::NextLink(const Link_t& link) const {
    return link.Has("next") ? Number(mNetwork.links[mNetwork.LinkNamed(link.Text("next"))].id, 3)
                            : "";
}

Links_t::Record_t Links_t::ClassicRecord(std::size_t index) const {
    constexpr int cAllLabelsNumbered = 0xF0, cPointerOfThreeBytes = 2;
    const Link_t& link = mNetwork.links[index];
    const bool isRouted = !link.stops.empty(), isTunnel = link.Has("tunnel");
    // The low bits hold `local` plus one, so a missing option gives 0 and `local=0` gives 1. The
    // byte is written only if it differs from 0xF0.
    const int labelInfo = (link.Has("masks") ? 0 : cAllLabelsNumbered) | link.Has("next") << 3 |
                          (link.Value("local", -1) + 1);
    const int further =
        link.Has("directions") | isTunnel << 1 | (link.Has("languages") ? 3 << 2 : 0);
    const bool hasLabelInfo = labelInfo != cAllLabelsNumbered;
    const int flags = link.Has("one-way") << 1 | !hasLabelInfo << 2 | HasAddresses(link) << 4 |
                      isRouted << 6 | (further != 0) << 7;
    // The length is rounded to units of 256: 383 gives 1 and 384 gives 2.
    std::string body = LabelEntries(link) + Number(flags, 1) + Number((link.length + 128) >> 8, 3);
    for (const std::string& lines : mLines[index]) {
        Require(lines.size() / cLineRefSize < 128, "a road has too many lines");
        // One count for each level, from the most detailed up. Bit 7 marks the last, which leaves
        // seven bits for the count. The references themselves follow after all counts.
        body += Number(lines.size() / cLineRefSize | (&lines == &mLines[index].back()) << 7, 1);
    }
    body = std::accumulate(mLines[index].begin(), mLines[index].end(), body);
    body += HasAddresses(link) ? ClassicAddresses(mTile, link) : "";
    if (isRouted) {
        int extraFlags = 0;
        // This call also sets `extraFlags`, so it must come before the byte that includes them.
        const std::string extra = ClassicExtraAddresses(link, extraFlags);
        body +=
            Number(cPointerOfThreeBytes | (mTile.Has("kinds") ? KindOf(link) << 2 : 0) | extraFlags,
                   1) +
            Number(link.nodesAt, 3) + extra;
    }
    body += link.Has("masks") ? WithLength(BytesOf(link.Text("masks"))) : "";
    // These fields lie before the place that the id names, so Section() must reserve room for
    // them. The label byte is nearest to it.
    return {LabelValues(link, "languages", 6) + LabelValues(link, "directions", 4) +
                Number(further, further != 0) + Number(labelInfo, hasLabelInfo),
            body + NextLink(link)};
}

Links_t::Record_t Links_t::Record2(std::size_t index) const {
    const Link_t& link = mNetwork.links[index];
    const std::vector<std::string> guidance = link.Texts("guidance");
    // Each bit announces one of the optional fields after this byte. If none is set, the byte is
    // left out and the main flags say so.
    const int further = link.Has("directions") | (link.Has("languages") ? 6 : 0) |
                        link.Has("next") << 3 | !link.signList.empty() << 4 |
                        !link.textTable.empty() << 5 |
                        (guidance.empty() ? 0 : NumberOf(guidance.front()) << 6);
    const std::string labels = LabelEntries(link);
    const int flags = (labels.empty() ? 0 : 1) | HasAddresses(link) << 1 | mTile.Has("kinds") << 2 |
                      link.Has("tunnel") << 3 | (further != 0) << 5;
    // The shapes are reversed because they are read backwards from the place that the id names,
    // while the rest is read forwards.
    return {Reversed(mShapes[index]),
            Number(flags, 1) + labels + (HasAddresses(link) ? PackedAddresses(mTile, link) : "") +
                Number(further, further != 0) + LabelValues(link, "directions", 4) +
                LabelValues(link, "languages", 6) + NextLink(link) + link.signList +
                link.textTable + (guidance.empty() ? "" : BytesOf(guidance.back()))};
}

// No size depends on an id or a pointer, so the ids come out alike before and after those are
// known.
std::string Links_t::Section(std::vector<std::uint32_t>& ids) const {
    ids.resize(mOrder.size());
    std::string section;
    for (const std::size_t index : mOrder) {
        const Record_t record = mNetwork.format == 1 ? ClassicRecord(index) : Record2(index);
        // The place is rounded up so that the fields before it fit. With a shift of 2, 10 bytes so
        // far and 3 before, the id is (13 + 3) >> 2 = 4: the section is padded to 13, and the body
        // starts at 16.
        ids[index] = (section.size() + record.before.size() + (1 << mShift) - 1) >> mShift;
        // Labels' entries in the index and links' records in format 1 leave an id 22 bits.
        Require(ids[index] < 1 << 22, "the links need a larger linkshift");
        section.resize((ids[index] << mShift) - record.before.size());
        section += record.before + record.body;
    }
    return section;
}

std::string Links_t::BlockKeys() const {
    std::string keys;
    std::int64_t key = 0;
    auto next = mOrder.begin();
    for (std::size_t block = 0; block < mNetwork.blocks.size(); ++block) {
        const auto startsHere = [&](std::size_t i) {
            return mNetwork.BlockOf(mNetwork.links[i]) == block;
        };
        // A block's key is its first link's id plus one, and a block without links repeats the key
        // before it. First ids 4 and 9 in blocks 0 and 2 give the keys 5, 5, 10.
        key = next != mOrder.end() && startsHere(*next) ? mNetwork.links[*next].id + 1 : key;
        next = std::find_if_not(next, mOrder.end(), startsHere);
        keys += Number(key, 3);
    }
    return keys;
}

// In format 2 `recordSize` counts bits.
std::string Links_t::StreetIndex(std::size_t sectionSize, int& recordSize) const {
    std::vector<std::tuple<std::pair<std::string, std::string>, std::size_t, int>> entries;
    for (const std::size_t index : mOrder) {
        int place = 0;
        for (const std::string& label : mNetwork.links[index].Labels()) {
            entries.emplace_back(SortKey(InCodePage(label, mTile)), index, place++);
        }
    }
    // Equal names are ordered by link index and then by the label's place, so the result doesn't
    // depend on the order of the links.
    std::ranges::sort(entries);
    // An id can't exceed the shifted size of the section, so this width holds them all, and it is
    // at least one bit.
    const int idBits = std::bit_width(sectionSize >> mShift | 1);
    const int codeBits = std::bit_width(mTile.places.All("code").size());
    const int townBits = std::bit_width(mTile.places.All("town").size());
    // A record has eight bits at least, so that the spare bits can't make one.
    recordSize = mNetwork.format == 1 ? 3 : std::max(2 + idBits + codeBits + townBits, 8);
    Bits_t bits;
    for (const auto& [key, index, place] : entries) {
        const Link_t& link = mNetwork.links[index];
        if (mNetwork.format == 1) {
            // The label's place among those of its link takes the two bits above the id.
            bits.LowestFirst(link.id | place << 22, 24);
            continue;
        }
        bits.LowestFirst(place | link.id << 2, 2 + idBits);
        bits.LowestFirst(FirstPlace(link, "codes"), codeBits);
        // The last field takes all that remains, including what was added to reach eight bits.
        // With widths of 3, 0 and 1 the sum is 6, so the towns get three bits instead of one.
        bits.LowestFirst(FirstPlace(link, "towns"), recordSize - 2 - idBits - codeBits);
    }
    return bits.Bytes();
}

std::string Links_t::Net(std::size_t base, int shapeTable) const {
    constexpr int cKeysOfThreeBytes = 2;
    if (mOrder.empty()) {
        return "";
    }
    std::vector<std::uint32_t> ids;
    // The ids are the same as in the constructor, so they are not stored again; this run is for
    // the bytes, which now hold the final ids.
    const std::string section = Section(ids);
    int recordSize = 0;
    const std::string streets = StreetIndex(section.size(), recordSize);
    Subfile_t net("NET", 100, base);
    net.Table(mNetwork.format == 1 ? 21 : 67, section, Number(mShift, 1));
    net.Table(mNetwork.format == 1 ? 39 : 76, streets, Number(recordSize, 2));
    net.Put(53, Number(1, 1) + Number(cHouseNumberBits - 5, 1) +
                    Number(shapeTable << 2 | mTile.Value("netflags", 0) |
                               (mTile.Has("kinds") && mNetwork.format == 1),
                           4));
    if (mNetwork.format == 2) {
        net.Table(86, BlockKeys(), Number(3, 2) + Number(cKeysOfThreeBytes, 4));
    }
    return net.Bytes();
}

std::string RoadReferences(const Network_t& network, const Region_t& region) {
    std::map<std::size_t, References_t> groups;
    for (const Feature_t& feature : region.features) {
        if (!feature.road) {
            continue;
        }
        const Link_t& link = network.links[*feature.road];
        // The map keeps the groups in ascending order of their blocks.
        References_t& group = groups[network.BlockOf(link)];
        const int index = network.blocks[network.BlockOf(link)].IndexOf(*feature.road);
        if (!link.Has("stretches")) {
            group.of8.push_back(index);
            continue;
        }
        for (int stretch = 1; stretch < std::ssize(link.stops); ++stretch) {
            // Up to the fourth, a stretch is stored less one in two bits above the index; later
            // ones use a whole byte, not reduced. For index 7, stretch 3 gives 7 | 2 << 8 = 519
            // and stretch 5 gives 7 | 5 << 8 = 1287.
            if (stretch <= 4) {
                group.of10.push_back(index | (stretch - 1) << 8);
            } else {
                group.of16.push_back(index | stretch << 8);
            }
        }
    }
    const std::size_t blocks = network.blocks.size();
    std::string bytes;
    for (const auto& [block, group] : groups) {
        // The number of blocks sets the size of a block's number: 256 blocks still fit one byte,
        // as the highest is 255.
        bytes += Group(block, blocks <= 1 << 8 ? 1 : blocks <= 1 << 16 ? 2 : 3, group);
    }
    return bytes;
}

}  // namespace map_writer

/*
 * Writes a tile's routing graph as blocks of nodes, each block closed by a header with its links,
 * rules and external nodes, and adds the tables that refer to them. Places and sizes depend on
 * each other, so the constructor repeats WriteNodeSection() until no node or header moves. Only
 * then can the link nodes of format 1 and the tables in Nod() be written, since they hold node
 * ids. The network is changed on the way: node ids, the link order of format 1 blocks and the
 * links' `nodesAt` are set here, so code that needs them must run later.
 */
#include "support/map_writer/graph.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <tuple>
#include <utility>

#include "support/map_writer/bytes.h"
#include "support/map_writer/guidance.h"
#include "support/map_writer/link_tables.h"

namespace map_writer {
namespace {

constexpr std::size_t cHeaderLength = 127, cExtensionLength = 72;
constexpr const char* cHeights[] = {"height0", "height1", "height2"};

// A single link with rush hours, or a single node with a height, sets the bit for the whole tile.
// Bits given through `nodflags` count just the same: HasRushHours() reads bit 14 of the result and
// Format2Node() reads bits 10 to 12.
std::int64_t FlagsOf(const Tile_t& tile, const Network_t& network) {
    constexpr int cLinksHaveAccessClasses = 1 << 2;
    std::int64_t flags =
        tile.Value("nodflags", 0) | tile.Has("left-hand") << 8 | cLinksHaveAccessClasses;
    for (const Link_t& link : network.links) {
        flags |= link.Has("rush") << 14;
    }
    for (const Node_t& node : network.nodes) {
        for (int kind = 0; kind < 3; ++kind) {
            flags |= (network.format == 2 && node.Has(cHeights[kind])) << (25 + kind);
        }
    }
    return flags;
}

void PadTo(std::string& bytes, int shift) {
    // Rounds the size up to a multiple of 1 << shift. With shift 6, 70 becomes (69 | 63) + 1 = 128
    // while 64 stays 64. An empty string stays empty, as the unsigned wrap of 0 - 1 is undone by
    // the + 1.
    bytes.resize(((bytes.size() - 1) | ((std::size_t{1} << shift) - 1)) + 1);
}

bool Fits(std::int64_t value, int width) {
    // The range of a signed number of that width, so 12 bits hold -2048 to 2047.
    return value >= -(1 << (width - 1)) && value < 1 << (width - 1);
}

// Format 1 tells roundabouts, unpaved roads and ferries by their place in a block's links.
int SectionOf(const Link_t& link) {
    return link.type == 12 ? 0 : link.type == 10 ? 1 : link.type == 26 || link.type == 27 ? 2 : 3;
}

// That of the block's first node that has one. Kind 1 has only a byte for it.
std::optional<std::int64_t> BaseHeight(const Network_t& network, std::size_t block, int kind) {
    for (const std::size_t index : network.blocks[block].nodes) {
        if (const Node_t& node = network.nodes[index]; node.Has(cHeights[kind])) {
            const std::int64_t height = node.Value(cHeights[kind], 0);
            // Heights() subtracts this clamped value, so nothing is lost: a first height of 300
            // gives a base of 127 and an offset of 173.
            return kind == 1 ? std::clamp<std::int64_t>(height, -128, 127) : height;
        }
    }
    return std::nullopt;
}

// A bit for each kind of height that the node has, and how they differ from those of its block.
std::pair<int, std::string> Heights(const Network_t& network, const Node_t& node) {
    Bits_t offsets;
    int kinds = 0;
    for (int kind = 0; kind < 3; ++kind) {
        if (node.Has(cHeights[kind])) {
            const int offset =
                node.Value(cHeights[kind], 0) - *BaseHeight(network, node.block, kind);
            // Counts groups of four bits for the magnitude and a sign in the lowest bit. An offset
            // of -5 takes one group, holding 5 << 1 | 1 = 11; an offset of 8 already takes two.
            // Three groups reach 2047 either way, and an offset of 0 takes none.
            const int groups = offset == 0 ? 0 : std::bit_width<unsigned>(std::abs(offset)) / 4 + 1;
            Require(groups <= 3, "the heights of a block lie too far apart");
            offsets.LowestFirst(groups, 2);
            offsets.LowestFirst(std::abs(offset) << 1 | (offset < 0), 4 * groups);
            kinds |= 1 << kind;
        }
    }
    return {kinds, offsets.Bytes()};
}

}  // namespace

Graph_t::Graph_t(const Tile_t& tile, Network_t& network)
    : mTile(tile),
      mNetwork(network),
      mBlockShift(tile.Value("blockshift", 6)),
      mNodeShift(tile.Value("nodeshift", 0)),
      mFlags(FlagsOf(tile, network)),
      mLists(tile, network, mFlags),
      mEntrances(tile, network),
      mRoom(network.nodes.size()),
      mHeadersAt(network.blocks.size()) {
    // Format1Header() stores only how many links each section has, so the links must stand in
    // section order before anything is written with their index in the block. A stable sort keeps
    // the given order within a section.
    if (network.format == 1) {
        for (Block_t& block : network.blocks) {
            std::ranges::stable_sort(
                block.links, {}, [&](std::size_t link) { return SectionOf(network.links[link]); });
        }
    }
    // Sizes depend on places, and places on sizes. As no node ever gives room back, they settle.
    while (WriteNodeSection()) {
    }
    // Waits for the loop because the link nodes contain final node ids.
    if (network.format == 1) {
        WriteLinkNodes();
    }
}

std::string Graph_t::Nod(std::size_t base) const {
    if (mNetwork.nodes.empty()) {
        return {};
    }
    const bool isFormat2 = mNetwork.format == 2;
    const std::size_t length = mTile.Value("nod", cHeaderLength);
    // Only a header of the full length is followed by the extension.
    const bool isExtended = length == cHeaderLength;
    Require(isExtended || mTile.entrances.empty(), "a short header has no room for entrances");
    Subfile_t nod("NOD", length + (isExtended ? cExtensionLength : 0), base);
    nod.Put(0, Number(length, 2));
    if (isExtended) {
        nod.Put(47, Number(cExtensionLength, 2));
        // This covers the whole extension, so it must come before the tables below, which fill in
        // their own fields inside it.
        nod.Put(cHeaderLength, Extension());
        nod.Table(cHeaderLength, mEntrances.Records(),
                  Number(mEntrances.RecordSize(), 2) + Number(mEntrances.Layout(), 4));
        const MapRules_t rules(mNetwork);
        nod.Table(cHeaderLength + 14, rules.records, Number(rules.hasFlagByte, 4));
    }
    nod.Put(29, Number(mFlags, 4) + Number(mBlockShift, 1) + Number(mNodeShift, 1) +
                    Number(HasRushHours() ? 6 : 5, 2));
    if (isFormat2) {
        std::string locations;
        for (const std::int64_t at : mHeadersAt) {
            // WriteNodeSection() aligns headers to the block shift, so the shift drops no set
            // bits.
            locations += Number(at >> mBlockShift, 3);
        }
        nod.Table(103, mNodes, Number(2, 2));
        nod.Table(113, locations, Number(3, 2) + Number(2, 4));
    } else {
        nod.Table(21, mNodes);
        nod.Table(37, mLinkNodes);
    }
    const int edgeLevel = mTile.Value("edgelevel", 0);
    nod.Table(49, EdgeNodes(0), Number(isFormat2 ? 10 : 9, 2) + Number(edgeLevel, 1));
    nod.Table(63, edgeLevel != 0 ? EdgeNodes(edgeLevel) : "");
    return nod.Bytes();
}

// True when a node or a header has moved, so that what refers to it is wrong.
bool Graph_t::WriteNodeSection() {
    const bool isFormat2 = mNetwork.format == 2;
    bool hasMoved = false;
    std::string section;
    // New places are gathered apart, so that the whole pass writes with the places of the pass
    // before. When the two agree at the end, the bytes just written are right.
    std::vector<std::uint32_t> ids(mNetwork.nodes.size());
    std::vector<std::int64_t> headersAt;
    for (std::size_t block = 0; block < mNetwork.blocks.size(); ++block) {
        // Shared by all nodes of the block and its header. The header lists what the nodes have
        // collected, so it has to be written after them.
        Externals_t externals;
        const BlockRules_t rules(mNetwork, block, mHeadersAt[block], mNodeShift, externals);
        for (const std::size_t node : mNetwork.blocks[block].nodes) {
            std::string bytes = isFormat2 ? Format2Node(node, rules, externals)
                                          : Format1Node(node, rules, externals);
            // Room only grows. A node that gets shorter is filled up with zeros instead of moving
            // those behind it, which keeps the passes from swinging back and forth.
            bytes.resize(mRoom[node] = std::max(mRoom[node], bytes.size()));
            PadTo(section, mNodeShift);
            ids[node] = section.size() >> mNodeShift;
            section += bytes;
        }
        PadTo(section, mBlockShift);
        headersAt.push_back(section.size());
        section += isFormat2 ? Format2Header(block, rules, externals)
                             : Format1Header(block, rules, externals);
    }
    for (std::size_t node = 0; node < ids.size(); ++node) {
        // `|=` evaluates its right side even when a move is already known, so that every id is
        // stored.
        hasMoved |= std::exchange(mNetwork.nodes[node].id, ids[node]) != ids[node];
    }
    hasMoved |= std::exchange(mHeadersAt, headersAt) != headersAt;
    mNodes = std::move(section);
    return hasMoved;
}

std::string Graph_t::Format1Node(std::size_t index, const BlockRules_t& rules,
                                 Externals_t& externals) const {
    const Node_t& node = mNetwork.nodes[index];
    // Counts block units from the node's unit to the header's. With shift 6, a node at byte 70 and
    // a header at 256 are 4 - 1 = 3 units apart, stored as 2 so that a byte reaches 256 units. In
    // the first pass the header places are still 0; what is written from them is replaced in the
    // next pass.
    const std::int64_t unitsToHeader =
        (mHeadersAt[node.block] >> mBlockShift) - (node.id << mNodeShift >> mBlockShift);
    Require(unitsToHeader <= 256, "a block is too long for its shift");
    const std::int64_t east = node.at.east - CentreOf(node.block).east;
    const std::int64_t north = node.at.north - CentreOf(node.block).north;
    // Both offsets share one width, which bit 5 of the flags tells.
    const int width = Fits(east, 12) && Fits(north, 12) ? 12 : 16;
    const std::string list = mLists.ListOf(index, externals).bytes;
    const std::string references = rules.ReferencesOf(index);
    Bits_t head;
    head.LowestFirst(unitsToHeader - 1, 8);
    head.LowestFirst(mLists.HighestLevel(index) | node.Has("edge") << 3 | !references.empty() << 4 |
                         (width == 16) << 5 | !list.empty() << 6,
                     8);
    head.LowestFirst(east, width);
    head.LowestFirst(north, width);
    return head.Bytes() + list + references;
}

std::string Graph_t::Format2Node(std::size_t index, const BlockRules_t& rules,
                                 Externals_t& externals) const {
    // Ordered by total size, from 24 to 40 bits, so the first pair that fits is also the shortest.
    // The flags hold its index. Offsets of 100 east and 5000 north fail 12 and 12 but fit 8 and
    // 16, which is index 1.
    constexpr std::pair<int, int> cWidths[] = {{12, 12}, {8, 16},  {16, 8}, {16, 16},
                                               {12, 20}, {20, 12}, {20, 20}};
    const Node_t& node = mNetwork.nodes[index];
    // Scaling comes before the choice of widths, so each finer bit halves the reach: with one, 12
    // bits hold only -1024 to 1023 map units.
    const int finer = mFlags >> 10 & 7;
    const std::int64_t east = (node.at.east - CentreOf(node.block).east) << finer;
    const std::int64_t north = (node.at.north - CentreOf(node.block).north) << finer;
    const auto widths = std::ranges::find_if(
        cWidths, [&](const auto& w) { return Fits(east, w.first) && Fits(north, w.second); });
    Require(widths != std::end(cWidths), "a node lies too far from its block");
    const AdjacencyLists_t::List_t list = mLists.ListOf(index, externals);
    const std::string references = rules.ReferencesOf(index);
    const std::string extended = ExtendedInfo(index);
    Bits_t head;
    head.LowestFirst((widths - cWidths) | node.Has("edge") << 3 | !references.empty() << 4 |
                         list.isCompact << 5 | list.hasExternals << 6 | !extended.empty() << 7,
                     8);
    head.LowestFirst(east, widths->first);
    head.LowestFirst(north, widths->second);
    head.LowestFirst(0, node.Has("edge") && finer < 4 ? 8 : 0);  // an edge node has finer bits
    return head.Bytes() + list.bytes + references + extended;
}

std::string Graph_t::Format1Header(std::size_t block, const BlockRules_t& rules,
                                   Externals_t& externals) const {
    std::string records, counts;
    int inSection[4] = {};
    for (const std::size_t link : mNetwork.blocks[block].links) {
        records += Format1LinkRecord(mNetwork.links[link], HasRushHours());
        ++inSection[SectionOf(mNetwork.links[link])];
    }
    int flags = LengthSizeOf(rules.onLinks);
    for (int section = 0; section < 3; ++section) {
        // A count is written only for a section that has links, and its flag tells so. Two links
        // of type 12 and one of type 26 set bits 2 and 4 and add the bytes 2 and 1. Links of
        // section 3 get no count, as they are what remains of the total.
        flags |= (inSection[section] != 0) << (2 + section);
        counts += Number(inSection[section], inSection[section] != 0);
    }
    return Number(flags, 1) + Number(CentreOf(block).east, 3) + Number(CentreOf(block).north, 3) +
           Number(mNetwork.blocks[block].links.size(), 1) + Number(externals.nodes.size(), 1) +
           records + ExternalIds(externals) + WithAreaLength(rules.onLinks) + counts;
}

std::string Graph_t::Format2Header(std::size_t block, const BlockRules_t& rules,
                                   Externals_t& externals) const {
    const LinkTables_t links(mNetwork, block, mHeadersAt[block], mNodeShift, HasRushHours());

    // Each part begins with the flags of what it holds, and is left out when it holds nothing.
    const int tailFlags =
        !links.markers.empty() << 0 | rules.linksHaveFlagByte << 1 | rules.blockHasFlagByte << 3;
    const std::string tail = tailFlags == 0 ? "" : "\1" + Number(tailFlags, 1) + links.markers;
    std::string third = WithAreaLength(rules.ofBlock) + links.modifiers;
    int flags3 = LengthSizeOf(rules.ofBlock) | !links.modifiers.empty() << 5 | !tail.empty() << 7;
    for (int kind = 0; kind < 3; ++kind) {
        if (const std::optional<std::int64_t> height = BaseHeight(mNetwork, block, kind)) {
            flags3 |= 1 << (2 + kind);
            // One byte is enough for kind 1 because BaseHeight() clamps it.
            third += Number(*height, kind == 1 ? 1 : 2);
        }
    }
    third = Number(flags3, flags3 != 0) + third + tail;

    constexpr int cPreferredWithIndexOfAByte = 0b1111;
    const int flags2 = (links.preferred.empty() ? 0 : cPreferredWithIndexOfAByte) |
                       (links.optionMask2 != 0) << 6 | (flags3 != 0) << 7;
    const std::string second = Number(flags2, flags2 != 0) + links.preferred +
                               Number(links.optionMask2, links.optionMask2 != 0) + third;

    const int flags = links.flags | LengthSizeOf(rules.onLinks) | (links.optionMask1 != 0) << 12 |
                      (flags2 != 0) << 15;
    return Number(flags, 2) + Number(CentreOf(block).east << 8, 4) +
           Number(CentreOf(block).north << 8, 4) + Number(links.base, 4) +
           Number(links.recordBits, 2) + Number(mNetwork.blocks[block].links.size(), 1) +
           Number(externals.nodes.size(), 1) + Number(links.types.size() / 2, 1) +
           Number(links.classes.size() / 2, !links.classes.empty()) + links.records +
           ExternalIds(externals) + links.types + links.classes + WithAreaLength(rules.onLinks) +
           Number(links.optionMask1, links.optionMask1 != 0) + second;
}

// Empty for a node without entrances and heights.
std::string Graph_t::ExtendedInfo(std::size_t index) const {
    constexpr int cMostInHead = 31;
    const std::vector<std::size_t> entrances = mEntrances.At(index);
    const int count = entrances.size();
    const auto [kinds, offsets] = Heights(mNetwork, mNetwork.nodes[index]);
    Require(count < 256, "a node has too many entrances");
    if (count == 0 && kinds == 0) {
        return {};
    }
    // The head has five bits for the count and three for the kinds. From 31 entrances on, it holds
    // 31 and a further byte holds the rest: 40 gives 31 and 9, and exactly 31 gives 31 and 0.
    return Number(std::min(count, cMostInHead) | kinds << 5, 1) +
           Number(count - cMostInHead, count >= cMostInHead) + mEntrances.ReferencesTo(entrances) +
           Number(1, kinds >> 2) + offsets;
}

std::string Graph_t::ExternalIds(const Externals_t& externals) const {
    std::string ids;
    for (const std::size_t node : externals.nodes) {
        // The ids are those of the previous pass, one more reason why the passes must go on until
        // no id changes. Their order is that in which the externals were collected.
        ids += Number(mNetwork.nodes[node].id, 3);
    }
    return ids;
}

// The origin of the offsets of a block's nodes is simply its first node, whose own offsets are
// therefore 0. The block must not be empty.
Position_t Graph_t::CentreOf(std::size_t block) const {
    return mNetwork.nodes[mNetwork.blocks[block].nodes.front()].at;
}

// For each link its classes, which of its segment points are nodes, and its guidance.
void Graph_t::WriteLinkNodes() {
    for (Link_t& link : mNetwork.links) {
        if (link.stops.empty()) {
            continue;
        }
        std::string nodeBits((link.segmentPoints.size() + 7) / 8, '\0');
        for (const Link_t::Stop_t& stop : link.stops) {
            // The lowest bit stands for the first point: segment point 10 sets the bit of value 4
            // in the second byte.
            nodeBits[stop.segmentPoint / 8] |= 1 << stop.segmentPoint % 8;
        }
        const std::vector<std::string> guidance = link.Texts("guidance");
        // Bit 0 stands for a sign list and bit 1 for a text table, which WriteSigns() must have
        // filled in before. The number in `guidance` supplies the bits above. Its bytes are
        // written even if that number is 0, hence the separate test below.
        const int blocks = (link.signList.empty() ? 0 : 1) | !link.textTable.empty() << 1 |
                           (guidance.empty() ? 0 : NumberOf(guidance.front()) << 2);
        const bool hasBlocks = blocks != 0 || !guidance.empty();
        link.nodesAt = mLinkNodes.size();
        mLinkNodes += Number(1 | link.speedClass << 1 | link.roadClass << 4 | hasBlocks << 7, 1) +
                      Number(mNetwork.nodes[link.stops.front().node].id, 3) +
                      Number(link.segmentPoints.size(), 2) + nodeBits;
        if (hasBlocks) {
            mLinkNodes += Number(blocks, 1) + link.signList + link.textTable +
                          (guidance.empty() ? "" : BytesOf(guidance.back()));
        }
    }
}

std::string Graph_t::EdgeNodes(int fromLevel) const {
    std::vector<std::tuple<std::int32_t, std::int64_t, std::uint32_t>> edges;
    for (std::size_t i = 0; i < mNetwork.nodes.size(); ++i) {
        if (const Node_t& node = mNetwork.nodes[i];
            node.Has("edge") && mLists.HighestLevel(i) >= fromLevel) {
            // The shift moves the sign of a 24-bit longitude to the top of a signed 32-bit number,
            // so that places west of the meridian sort before those east of it. Shifting back
            // restores the three bytes to write. Equal longitudes are ordered by north, then by
            // id.
            edges.emplace_back(node.at.east << 8, node.at.north, node.id);
        }
    }
    std::ranges::sort(edges);
    std::string table;
    for (const auto& [longitude, north, id] : edges) {
        table += Number(longitude >> 8, 3) + Number(north, 3) + Number(id, 3) +
                 Number(0, mNetwork.format == 2);
    }
    return table;
}

std::string Graph_t::Extension() const {
    const std::vector<std::int64_t> classes = mTile.Values("classes");
    const bool hasActivities = std::ranges::any_of(mNetwork.links, [](const Link_t& link) {
        return link.Has("barred") || link.Has("unmarked");
    });
    // Each replacement has to be as long as what it replaces, or the fields behind it would shift.
    // With a single value in `classes`, both fields get the same one.
    std::string extension(cExtensionLength, '\0');
    extension.replace(26, 2, Number(classes.empty() ? 0x3FF : classes.front(), 2));
    extension.replace(30, 4, Number(mTile.Has("prepositions") ? gcLandmarkWidths : 0, 4));
    extension.replace(34, 4, Number(hasActivities ? 0b111 : 0, 4));
    extension.replace(38, 2, Number(classes.empty() ? 0x3FF : classes.back(), 2));
    return extension;
}

}  // namespace map_writer

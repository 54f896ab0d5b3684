/*
 * Turns the links that meet at a node into arcs to other stops of those links, and writes a node's
 * arcs in one of three encodings. The constructor first collects the arcs of all nodes, since
 * whether a node may use the relative encoding depends on the arcs at its neighbours. ListOf then
 * takes Format1 for format 1, and otherwise Relative where the constructor allowed it and Compact
 * elsewhere. The nodes' blocks have to be settled before construction, while their ids are read at
 * each ListOf. Targets in other blocks go through the caller's Externals_t, which grows as lists
 * are written.
 */
#include "support/map_writer/adjacency_lists.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>
#include <numbers>
#include <ranges>
#include <utility>
#include <vector>

namespace map_writer {
namespace {

// In 1/256 of a turn, clockwise from north.
int HeadingOf(Position_t from, Position_t to) {
    const double east = Distance({from.east, from.north}, {to.east, from.north});
    // The eastward part is measured at the latitude of `from` and gets its sign from the
    // coordinates. Due west gives -64 before the mask and 192 after it; due south gives 128
    // whichever sign atan2 returns.
    const double angle =
        std::atan2(std::copysign(east, to.east - from.east), 256.0 * (to.north - from.north));
    return std::lround(angle * 128 / std::numbers::pi) & 0xFF;
}

void PutBytes(Bits_t& bits, const std::string& bytes) {
    for (const char byte : bytes) {
        bits.LowestFirst(byte, 8);
    }
}

// As many ones as there are further groups of four bits, a zero, and the number.
void PutLength(Bits_t& bits, std::int64_t units) {
    constexpr int cWidths[] = {7, 10, 13, 16, 20};
    int ones = 0;
    // 1000 needs more than 7 bits but fits in 10, so it gets a single one, a zero and 10 bits. The
    // check runs before the index moves on, so it stays inside the table. A negative number never
    // shifts down to 0 and is refused as well.
    for (; units >> cWidths[ones] != 0; ++ones) {
        Require(ones < 4, "a stretch is too long");
    }
    // The fifth form has four ones and no zero, as no longer form could follow.
    bits.LowestFirst((1 << ones) - 1, std::min(ones + 1, 4));
    bits.LowestFirst(units, cWidths[ones]);
}

// Adds the bits that belong into the record's head. The longest form is always curved.
std::string Format1Length(std::int64_t units, bool& isCurved, int& head) {
    // Bits 3 and 4 of the head take the upper bits of the length, bit 5 the curve. A curved length
    // from 0x300 on would set all three, which marks the longer forms, so the limit is lower for
    // curved ones. A curved 0x2A5 puts 0x30 into the head and 0xA5 into the byte.
    if (units < (isCurved ? 0x300 : 0x400)) {
        head |= units >> 8 << 3 | isCurved << 5;
        return Number(units, 1);
    }
    head |= 0b111 << 3;
    // The top bits of the first byte tell the longer forms apart: 10 is straight with 14 bits, 0
    // is curved with 15, and 11 is curved with 22.
    if (!isCurved && units < 1 << 14) {
        return Number(0x80 | (units & 0x3F), 1) + Number(units >> 6, 1);
    }
    // A straight stretch of 20000 units gets here too. The caller's flag changes with it, so that
    // Format1 adds the curve that this form calls for.
    isCurved = true;
    Require(units < 1 << 22, "a stretch is too long");
    return units < 1 << 15 ? Number(units & 0x7F, 1) + Number(units >> 7, 1)
                           : Number(0xC0 | (units & 0x3F), 1) + Number(units >> 6, 2);
}

// Where a link comes by twice, others go between: of two arcs in a row that lead the same way along
// a link, the second would continue the first. The two ends of a ring lead different ways.
std::vector<Node_t::Visit_t> Apart(const std::vector<Node_t::Visit_t>& visits,
                                   const std::vector<Link_t>& links) {
    const auto isAgain = [&](const Node_t::Visit_t& visit) {
        const std::size_t first =
            std::ranges::find(visits, visit.link, &Node_t::Visit_t::link)->stop;
        const bool endsRing = first == 0 && visit.stop + 1 == links[visit.link].stops.size();
        return first != visit.stop && !endsRing;
    };
    std::vector<Node_t::Visit_t> apart = visits;
    // Repeated visits go to the back, and the first visit of their link goes to the front: links
    // 1, 0, 0 become 0, 1, 0. The rotation ends before `again`, so that range stays valid. Where
    // no other link can go between, AddArcs refuses the node.
    const auto again = std::ranges::stable_partition(apart, std::not_fn(isAgain));
    for (const Node_t::Visit_t& visit : again) {
        const auto first = std::ranges::find(apart, visit.link, &Node_t::Visit_t::link);
        std::rotate(apart.begin(), first, first + 1);
    }
    return apart;
}

}  // namespace

std::size_t Externals_t::IndexOf(std::size_t node) {
    // For a new node this is the past-the-end position, which is also the index that it gets.
    // Indices are written in one byte and end at 254. New nodes go to the end, so an index already
    // written keeps its meaning.
    const std::size_t index = std::ranges::find(nodes, node) - nodes.begin();
    if (index == nodes.size()) {
        Require(index < 255, "a block has too many neighbours");
        nodes.push_back(node);
    }
    return index;
}

AdjacencyLists_t::AdjacencyLists_t(const Tile_t& tile, const Network_t& network,
                                   std::int64_t nodFlags)
    : mNetwork(network), mNodFlags(nodFlags), mHalfHeadings(tile.Has("half-headings")) {
    for (const Node_t& node : network.nodes) {
        Arcs_t& arcs = mArcs.emplace_back();
        const std::vector<Node_t::Visit_t> visits = Apart(node.visits, network.links);
        for (const Node_t::Visit_t& visit : visits) {
            AddArcs(visit, true, arcs);
        }
        // In reverse, the link that ended the first half can begin the second, and Format1 and
        // Compact then need not state its index again.
        for (const Node_t::Visit_t& visit : visits | std::views::reverse) {
            AddArcs(visit, false, arcs);
        }
    }
    for (std::size_t node = 0; node < mArcs.size(); ++node) {
        mIsRelative.push_back(network.format == 2 && !tile.Has("compact") && CanBeRelative(node));
    }
}

AdjacencyLists_t::List_t AdjacencyLists_t::ListOf(std::size_t node, Externals_t& externals) const {
    if (mNetwork.format == 1) {
        return {Format1(node, externals)};
    }
    Require(!mArcs[node].empty(), "in format 2 every node lies on a road");
    // One external target makes the list wide: each arc then spends a bit on telling whether its
    // own target is external.
    const bool isWide =
        std::ranges::any_of(mArcs[node], [&](const Arc_t& arc) { return IsExternal(node, arc); });
    return {
        mIsRelative[node] ? Relative(node, isWide, externals) : Compact(node, isWide, externals),
        !mIsRelative[node], isWide};
}

int AdjacencyLists_t::HighestLevel(std::size_t node) const {
    int level = 0;
    for (const Node_t::Visit_t& visit : mNetwork.nodes[node].visits) {
        level = std::max(level, mNetwork.links[visit.link].roadClass);
    }
    return level;
}

// The highest level on which a route along the link has to look at that stop.
int AdjacencyLists_t::LevelOfStop(const Link_t& link, std::size_t stop) const {
    const Node_t& node = mNetwork.nodes[link.stops[stop].node];
    // No arc may pass such a stop, so it gets the full class of the link, at which AddArcs ends.
    if (!link.Has("skips") || stop == 0 || stop + 1 == link.stops.size() || node.Has("edge")) {
        return link.roadClass;
    }
    int level = 0;
    for (const Node_t::Visit_t& visit : node.visits) {
        const Link_t& other = mNetwork.links[visit.link];
        // The link is told from the others by its address, so `link` has to be the element of
        // mNetwork.links and not a copy. On a link of class 3, a crossing with class 1 has level
        // 1, one with class 4 has level 3, and a stop with no other link has 0.
        level = std::max(level, &other == &link ? 0 : other.roadClass);
    }
    return std::min(level, link.roadClass);
}

// To the next stop, and to each farther one that is on a higher level than all before it.
void AdjacencyLists_t::AddArcs(const Node_t::Visit_t& visit, bool isAlong, Arcs_t& arcs) const {
    const Link_t& link = mNetwork.links[visit.link];
    const Link_t::Stop_t& from = link.stops[visit.stop];
    // Backwards the step is the largest size_t and the sum wraps, so going below stop 0 gives a
    // huge number, which ends the loop.
    const std::size_t step = isAlong ? 1 : -1;
    const Position_t here = link.positions[from.point];
    int level = -1;
    for (std::size_t stop = visit.stop + step; stop < link.stops.size() && level < link.roadClass;
         stop += step) {
        // The start at -1 lets in the next stop whatever its level. With levels 0, 1, 0 and 3
        // ahead on a link of class 3, arcs go to the first, second and fourth stop.
        if (LevelOfStop(link, stop) <= level) {
            continue;
        }
        const bool continues = level >= 0;
        Require(continues || arcs.empty() || arcs.back().link != visit.link ||
                    arcs.back().isAlong != isAlong,
                "a road leaves a node twice in one direction");
        const Link_t::Stop_t& to = link.stops[stop];
        const Position_t there = link.positions[to.point];
        level = LevelOfStop(link, stop);
        arcs.push_back({visit.link, to.node, isAlong, continues, level,
                        std::abs(to.along - from.along), std::llround(Distance(here, there)),
                        HeadingOf(here, link.positions[from.point + step]), HeadingOf(here, there),
                        to.point != from.point + step});
    }
}

// A stretch can't be shorter than the straight line, and its far end, which has to lie in the same
// block, must know it from all others.
bool AdjacencyLists_t::CanBeRelative(std::size_t node) const {
    return std::ranges::all_of(mArcs[node], [&](const Arc_t& arc) {
        // Relative writes the excess over the straight line, which PutLength can't take below
        // zero. Both are compared as rounded, since that is how they are written.
        if (arc.isAlong) {
            return Units(arc.length) >= Units(arc.straight);
        }
        const auto leadsBack = [&](const Arc_t& far) { return far.isAlong && far.target == node; };
        const Arcs_t& far = mArcs[arc.target];
        // Relative leaves out the link and the length of such an arc, so they have to follow from
        // the single arc that leads back from the far end. The count comes first because it guards
        // the iterator after it.
        return !IsExternal(node, arc) && std::ranges::count_if(far, leadsBack) == 1 &&
               std::ranges::find_if(far, leadsBack)->link == arc.link;
    });
}

bool AdjacencyLists_t::IsExternal(std::size_t node, const Arc_t& arc) const {
    return mNetwork.nodes[node].block != mNetwork.nodes[arc.target].block;
}

std::size_t AdjacencyLists_t::LinkIndex(std::size_t node, const Arc_t& arc) const {
    return mNetwork.blocks[mNetwork.nodes[node].block].IndexOf(arc.link);
}

std::int64_t AdjacencyLists_t::Units(std::int64_t semicircles) const {
    // The shift lies between 1 and 15, so there is always half a unit to add for rounding. With 1
    // stored in format 1, 1000 semicircles are (1000 + 256) >> 9 = 2 units.
    const int stored = mNodFlags >> 5 & 7;
    const int shift = mNetwork.format == 2 && (mNodFlags >> 13 & 1) != 0 ? 8 - stored : 8 + stored;
    return (semicircles + (1 << (shift - 1))) >> shift;
}

std::int64_t AdjacencyLists_t::AddedUnits(const Arcs_t& arcs, std::size_t i) const {
    // Differences of rounded totals keep the sum right. At a shift of 8, arcs of 300 and 650
    // semicircles are 1 and 3 units, so the second adds 2, whereas its own 350 would round to 1.
    return Units(arcs[i].length) - (arcs[i].continues ? Units(arcs[i - 1].length) : 0);
}

// In as many bits as are stored.
int AdjacencyLists_t::Heading(const Arc_t& arc) const {
    // Rounds to the nearest sixteenth of a turn: 250 becomes 16, which the mask turns into 0,
    // north again.
    return mHalfHeadings ? (arc.heading + 8) >> 4 & 0xF : arc.heading;
}

std::string AdjacencyLists_t::Curve(const Arc_t& arc) const {
    const std::int64_t ratio = arc.straight < arc.length ? arc.straight * 256 / arc.length : 255;
    // The top three bits of the first byte are 1 to 7 in the short form and 0 in the long one.
    // Ratios from 0x80 to 0x8F would leave them 0, so the short form begins at 0x90. A ratio of
    // 0xC0 with heading 64 gives 0x88.
    return ratio >= 0x90 ? Number((ratio & 0x70) << 1 | ((arc.straightHeading + 4) >> 3 & 0x1F), 1)
                         : Number(ratio >> 3, 1) + Number(arc.straightHeading, 1);
}

std::string AdjacencyLists_t::OptionalData() const {
    // Bits 3 and 4 of the flags choose between 0, 1, 2 and 4 bytes, which end each arc in all
    // three encodings.
    const char* const forms[] = {"", "\xEE", "\xEE\xEE", "\xE2\xEE\xEE\xEE"};
    return forms[mNodFlags >> 3 & 3];
}

std::string AdjacencyLists_t::Format1(std::size_t node, Externals_t& externals) const {
    const Arcs_t& arcs = mArcs[node];
    std::string list;
    std::size_t openHalf = 0;  // the byte whose upper half awaits a heading
    for (std::size_t i = 0; i < arcs.size(); ++i) {
        const Arc_t& arc = arcs[i];
        const bool hasIndex = i == 0 || arc.link != arcs[i - 1].link;
        // The first arc states its link in any case, so its bit 7 is free to tell that headings
        // take half a byte.
        int head = arc.level | arc.isAlong << 6 | (i == 0 ? mHalfHeadings : hasIndex) << 7 |
                   (i + 1 == arcs.size()) << 15;
        std::string fields;
        if (IsExternal(node, arc)) {
            const std::size_t index = externals.IndexOf(arc.target);
            // A 63 in the head says that the whole index follows in a byte, even when the index is
            // 63 itself.
            head |= 1 << 14 | std::min<int>(index, 63) << 8;
            fields += Number(index, index >= 63);
        } else {
            const int distance = mNetwork.nodes[arc.target].id - mNetwork.nodes[node].id;
            // The distance is a signed number of 14 bits, with the upper six in the head and the
            // low byte in the fields. For -2 these are 0x3F and 0xFE.
            Require(std::abs(distance) < 1 << 13, "a block is too long");
            head |= distance & 0x3F00;
            fields += Number(distance, 1);
        }
        fields += Number(LinkIndex(node, arc), hasIndex);
        bool isCurved = arc.isBent;
        // This completes the head, which therefore can't be written earlier.
        fields += Format1Length(AddedUnits(arcs, i), isCurved, head);
        list += Number(head, 2) + fields;
        // The second of two half headings fills the byte that the first one opened, though other
        // fields lie between. 0 can stand for none, as the two bytes of a head precede any
        // heading.
        if (!arc.continues && openHalf != 0) {
            list[std::exchange(openHalf, 0)] |= Heading(arc) << 4;
        } else if (!arc.continues) {
            openHalf = mHalfHeadings ? list.size() : 0;
            list += Number(Heading(arc), 1);
        }
        list += (isCurved ? Curve(arc) : "") + OptionalData();
    }
    return list;
}

std::string AdjacencyLists_t::Compact(std::size_t node, bool isWide, Externals_t& externals) const {
    const Arcs_t& arcs = mArcs[node];
    Bits_t bits;
    for (std::size_t i = 0; i < arcs.size(); ++i) {
        const Arc_t& arc = arcs[i];
        const bool hasIndex = i == 0 || arc.link != arcs[i - 1].link;
        bits.LowestFirst(arc.level | arc.isBent << 3 | (i == 0 ? mHalfHeadings : hasIndex) << 5 |
                             arc.isAlong << 6 | (i + 1 == arcs.size()) << 7,
                         8);
        bits.LowestFirst(LinkIndex(node, arc), hasIndex ? 8 : 0);
        bits.LowestFirst(Heading(arc), arc.continues ? 0 : mHalfHeadings ? 4 : 8);
        bits.LowestFirst(1, arc.isAlong && !arc.continues);
        PutLength(bits, AddedUnits(arcs, i));
        PutTarget(bits, node, arc, isWide, externals);
        PutBytes(bits, (arc.isBent ? Curve(arc) : "") + OptionalData());
    }
    return bits.Bytes();
}

std::string AdjacencyLists_t::Relative(std::size_t node, bool isWide,
                                       Externals_t& externals) const {
    const Arcs_t& arcs = mArcs[node];
    Bits_t bits;
    bool isShort = false;
    for (std::size_t i = 0; i < arcs.size(); ++i) {
        const Arc_t& arc = arcs[i];
        const int code = RelativeCode(arcs, i);
        if (!isShort) {
            // The level is stated until all arcs that remain share one. Levels 0, 2, 2 state 0,
            // then 2 with the short bit, and nothing for the third.
            isShort = std::all_of(arcs.begin() + i, arcs.end(),
                                  [&](const Arc_t& later) { return later.level == arc.level; });
            bits.LowestFirst(arc.level | isShort << 3, 4);
        }
        // On the first arc, bit 1 of the code gives way to the half-heading flag. Nothing is lost:
        // there is no arc to continue, so 4 and 5 stand for 6 and 7, and an arc against its link
        // has code 0 there, since no arc along it came before.
        const int stated = i == 0 ? (code & 0b101) | mHalfHeadings << 1 : code;
        bits.LowestFirst(stated | (i + 1 == arcs.size()) << 3, 4);
        bits.LowestFirst(LinkIndex(node, arc), code >= 6 ? 8 : 0);
        bits.LowestFirst(Heading(arc), code != 0 && code != 7 ? 0 : mHalfHeadings ? 4 : 8);
        // Codes 4 and 6 need no length, as theirs is that of the straight line.
        if (code == 5 || code == 7) {
            PutLength(bits, Units(arc.length) - Units(arc.straight));
        }
        PutTarget(bits, node, arc, isWide, externals);
        PutBytes(bits, OptionalData());
    }
    return bits.Bytes();
}

// Along a link: 7 states all, 6 is straight, and 5 and 4 are their continuations. Against it: 0
// states the heading, and 2 has it from the arc before or from the link's way onward.
int AdjacencyLists_t::RelativeCode(const Arcs_t& arcs, std::size_t i) const {
    const Arc_t& arc = arcs[i];
    if (arc.isAlong) {
        const bool isStraight =
            Units(arc.length) == Units(arc.straight) && arc.heading == arc.straightHeading;
        return (arc.continues ? 4 : 6) + !isStraight;
    }
    // Flipping the top bit makes half a turn: 200 becomes 72. The full headings have to match,
    // even when half of each is stored.
    const bool passesStraight = std::ranges::any_of(arcs, [&](const Arc_t& onward) {
        return onward.isAlong && onward.link == arc.link && (onward.heading ^ 128) == arc.heading;
    });
    return arc.continues || passesStraight ? 2 : 0;
}

void AdjacencyLists_t::PutTarget(Bits_t& bits, std::size_t node, const Arc_t& arc, bool isWide,
                                 Externals_t& externals) const {
    bits.LowestFirst(IsExternal(node, arc), isWide);
    if (IsExternal(node, arc)) {
        bits.LowestFirst(externals.IndexOf(arc.target), 8);
        return;
    }
    const int distance = mNetwork.nodes[arc.target].id - mNetwork.nodes[node].id;
    // The magnitude and a sign bit, but at least 7: a distance of 100 takes 8 bits, announced by a
    // 1. The three bits for the width end at 14, so distances have to stay below 8192.
    const int width = std::max<int>(std::bit_width<unsigned>(std::abs(distance)) + 1, 7);
    Require(width <= 14, "a block is too long");
    bits.LowestFirst(width - 7, 3);
    bits.LowestFirst(distance, width);
}

}  // namespace map_writer

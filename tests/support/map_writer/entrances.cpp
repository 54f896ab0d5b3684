/*
 * Places each entrance of a tile on a stretch of road between two nodes and encodes it as a binary
 * record. The constructor does all the placing and then fixes the byte widths of the distances, so
 * that the records share one size. Node ids and the link order of the blocks are read only when
 * Records() runs, so its output is final once the graph has settled both. At() and ReferencesTo()
 * name an entrance by the place of its record, which follows the order of the tile's lines.
 */
#include "support/map_writer/entrances.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <complex>
#include <limits>

#include "support/map_writer/bytes.h"

namespace map_writer {
namespace {

// The place on a road that is nearest to an entrance. Lengths are in semicircles.
struct Foot_t {
    const Link_t* link = nullptr;
    std::size_t point = 0;  // the last of the link's positions before that place
    double beyond = 0;      // from this position to that place
    // Infinity lets the first stretch that is tried win.
    double aside = std::numeric_limits<double>::infinity();  // from there to the entrance
};

// Works in a plane with the entrance at the origin. `best` is carried from link to link, and a tie
// keeps the stretch found first.
void TakeNearer(Position_t at, const Link_t& link, Foot_t& best) {
    using Vector_t = std::complex<double>;
    // A step east gets shorter away from the equator, so it is measured once at the entrance's
    // latitude. A step north is 256 semicircles everywhere.
    const double shrinking = Distance({0, at.north}, {1, at.north});
    const auto seen = [&](Position_t p) {
        return Vector_t((p.east - at.east) * shrinking, (p.north - at.north) * 256.0);
    };
    for (std::size_t i = 0; i + 1 < link.positions.size(); ++i) {
        const Vector_t from = seen(link.positions[i]), way = seen(link.positions[i + 1]) - from;
        // Projects the origin onto the stretch and stops at its ends. From (-3, 4) with a way of
        // (10, 0) the share is 30 / 100 = 0.3, so the foot is (0, 4), 3 beyond the point and 4
        // aside.
        const double share =
            std::clamp(-std::real(from * std::conj(way)) / std::norm(way), 0.0, 1.0);
        const double aside = std::abs(from + share * way);
        if (aside < best.aside) {
            best = {&link, i, share * std::abs(way), aside};
        }
    }
}

double DrawnLength(const Link_t& link, std::size_t firstPoint, std::size_t lastPoint) {
    double length = 0;
    for (std::size_t i = firstPoint; i < lastPoint; ++i) {
        length += Distance(link.positions[i], link.positions[i + 1]);
    }
    return length;
}

}  // namespace

Entrances_t::Entrances_t(const Tile_t& tile, const Network_t& network) : mNetwork(network) {
    Require(tile.entrances.empty() || network.format == 2, "entrances need roads of format 2");
    int farthestAlong = 0, farthestAside = 0;
    bool areShort = true;
    for (const Line_t& line : tile.entrances) {
        const Entrance_t& entrance = mEntrances.emplace_back(Place(line));
        farthestAlong = std::max(farthestAlong, entrance.along);
        farthestAside = std::max(farthestAside, entrance.aside);
        // One distance aside that is not 1, 2, 4 or 8 metres gives all records a field for it.
        // Zero is no power of two and needs the field too.
        areShort &= std::has_single_bit<unsigned>(entrance.aside) && entrance.aside <= 8;
    }
    mAlongSize = WidthFor(farthestAlong);
    mAsideSize = areShort ? 0 : WidthFor(farthestAside);
}

Entrances_t::Entrance_t Entrances_t::Place(const Line_t& line) const {
    Foot_t foot;
    for (const Link_t& link : mNetwork.links) {
        if (!line.Has("on") || line.Text("on") == link.name) {
            TakeNearer(line.positions.front(), link, foot);
        }
    }
    Require(foot.link != nullptr, "an entrance needs a road");
    const Link_t& link = *foot.link;
    // Finds the two stops around the foot. This relies on a stop at or before the foot's point and
    // another after it.
    const auto next = std::ranges::find_if(
        link.stops, [&](const Link_t::Stop_t& stop) { return stop.point > foot.point; });
    const Link_t::Stop_t &from = *(next - 1), &to = *next;
    // The drawing gives only the fraction; the length comes from the stops. A foot 30 into a drawn
    // 100, on a stretch of 200, lies 60 from the first node, or 140 when measured against the
    // road.
    const double share = (DrawnLength(link, from.point, foot.point) + foot.beyond) /
                         DrawnLength(link, from.point, to.point);
    const double stretch = to.along - from.along;

    Entrance_t entrance{&line,     static_cast<std::size_t>(&link - mNetwork.links.data()),
                        from.node, to.node,
                        true,      MetresIn(share * stretch),
                        0};
    if (line.Has("against")) {
        // Readers look for the other end along the first stretch that the node lists.
        Require(next + 1 == link.stops.end(), "only the last node can be against its road");
        std::swap(entrance.node, entrance.otherNode);
        entrance.isAlong = false;
        entrance.along = MetresIn((1 - share) * stretch);
    }
    entrance.aside = line.Value("off", MetresIn(foot.aside));
    return entrance;
}

std::string Entrances_t::Records() const {
    constexpr int cNoSide = 2;
    std::string records;
    for (const Entrance_t& entrance : mEntrances) {
        const Node_t& node = mNetwork.nodes[entrance.node];
        const Position_t at = entrance.line->positions.front();
        // Without a field for it, the distance aside goes into the flags as a power of two. For 4
        // metres, no side, along the road and reaching the other end, the flags are 1 + 2 * 4 + 2
        // * 16 = 41.
        const int shortAside = mAsideSize == 0 ? std::countr_zero<unsigned>(entrance.aside) : 0;
        const bool reachesOtherEnd = !entrance.line->Has("one-end");
        const int flags = reachesOtherEnd | !entrance.isAlong << 1 |
                          entrance.line->Value("side", cNoSide) << 2 | shortAside << 4;
        records += Number(flags, 1) + Number(node.id, 3) +
                   Number(mNetwork.blocks[node.block].IndexOf(entrance.link), 1) +
                   Number(entrance.aside, mAsideSize) + Number(entrance.along, mAlongSize) +
                   Number(at.north, 3) + Number(at.east, 3);
    }
    return records;
}

int Entrances_t::RecordSize() const {
    // The division is exact because the constructor fixed the widths for all records.
    return mEntrances.empty() ? 0 : Records().size() / mEntrances.size();
}

std::vector<std::size_t> Entrances_t::At(std::size_t node) const {
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < mEntrances.size(); ++i) {
        const Entrance_t& entrance = mEntrances[i];
        if (entrance.node == node ||
            (entrance.otherNode == node && !entrance.line->Has("one-end"))) {
            found.push_back(i);
        }
    }
    return found;
}

std::string Entrances_t::ReferencesTo(const std::vector<std::size_t>& entrances) const {
    std::string references;
    for (const std::size_t entrance : entrances) {
        references += Number(entrance, WidthFor(mEntrances.size()));
    }
    return references;
}

}  // namespace map_writer

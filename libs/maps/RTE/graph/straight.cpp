/*
 * Chooses the adjacency that continues a road through a junction, and walks along a road by
 * repeating that choice. Both finders reduce the arrival to a heading, a kind and a level;
 * Junction_t then picks a candidate and gives it up if another road rivals it. FollowRoad() looks
 * up the adjacency that leads back at each node and asks for the way on until the metres are used
 * up or there is none. The caller's link header is overwritten whenever a road's kind is read.
 */
#include "RTE/graph/straight.h"

#include <algorithm>
#include <array>
#include <optional>

#include "UNT/core/math/headings.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/links/link_header.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;

// 45 degrees; a turn of exactly 32 still counts as straight.
constexpr int cWidestStraight = 32;  // unless the road only bends
// 67.5 degrees; a road that turns by 48 or more is no rival, however close to the chosen one.
constexpr int cRivalsWithin = 48;

// The road over which a junction is reached.
struct Arrival_t {
    // Compared by address, so it must point into the same list that the junction is given.
    const Adjacency_t* back = nullptr;  // null when it comes from another map
    std::uint8_t heading = 0;
    std::uint8_t kind = link_kind::gcPlain;
    std::uint8_t level = 0;
};

Status_t ReadKind(MDB_work_area_type& wa, std::uint32_t id, MDB_ulnk_hdr_type& link,
                  std::uint8_t& kind) {
    UNT_TRY(ReadLink(wa, id, link));
    return MDB_get_lnk_rte_info(wa, link, nullptr, nullptr, &kind);
}

class Junction_t {
public:
    Junction_t(MDB_work_area_type& wa, std::span<const Adjacency_t> adjs, MDB_ulnk_hdr_type& link,
               const Arrival_t& arrival)
        : mWa(wa), mAdjs(adjs), mLink(link), mArrival(arrival) {}

    // `index` is written only on success. With a tolerance of 32, a best turn of 4 is given up for
    // a rival at 36 but not for one at 37.
    bool Choose(bool allowNoNode, std::uint8_t tolerance, bool reverse, std::uint8_t& index) {
        const Adjacency_t* best = Straightest(allowNoNode, reverse);
        if (best == nullptr || std::ranges::any_of(mAdjs, [&](const Adjacency_t& adj) {
                return IsRival(adj, *best, tolerance);
            })) {
            return false;
        }
        index = static_cast<std::uint8_t>(best - mAdjs.data());
        return true;
    }

private:
    int Turn(const Adjacency_t& adj) const { return AngleBetween(adj.heading, mArrival.heading); }

    bool StaysOnLink(const Adjacency_t& adj) const {
        return mArrival.back != nullptr && adj.link_id == mArrival.back->link_id;
    }

    // Behind the edge of a map, a link that leads to no node may have only the record's level.
    std::uint8_t Level(const Adjacency_t& adj) const {
        const bool isOpenEnded = mArrival.back == nullptr && adj.node == gcNone;
        // Without a link there is no level to read, so the adjacency counts as equal to the road
        // of arrival.
        return !adj.HasLink() ? mArrival.level
               : isOpenEnded  ? std::max(adj.RecordLevel(), adj.LinkLevel())
                              : adj.LinkLevel();
    }

    // Nothing when its link can't be read.
    std::optional<bool> LeavesByRamp(const Adjacency_t& adj) {
        // Starting from the arrival's kind means that an adjacency without a link, or on the same
        // link, is no change to a ramp and needs no reading.
        std::uint8_t kind = mArrival.kind;
        if (adj.HasLink() && !StaysOnLink(adj) &&
            ReadKind(mWa, adj.link_id, mLink, kind) != Status_t::Ok) {
            return std::nullopt;
        }
        return kind == link_kind::gcRamp && mArrival.kind != link_kind::gcRamp;
    }

    // The link that one came on is preferred to a straighter one.
    const Adjacency_t* Straightest(bool allowNoNode, bool reverse) {
        const std::uint32_t closed =
            reverse ? adj_flag::gcClosedBackward : adj_flag::gcClosedForward;
        const Adjacency_t* best = nullptr;
        for (const Adjacency_t& adj : mAdjs) {
            // The way back is never a candidate. On arrival from another map there is none, but
            // then a candidate must have a link.
            const bool isOpen = &adj != mArrival.back && (adj.flags & closed) == 0 &&
                                (allowNoNode || adj.node != gcNone) &&
                                (mArrival.back != nullptr || adj.HasLink());
            // With two adjacencies, one of them leading back, there is just one way on, and a bend
            // may have any angle.
            const bool isStraight = mAdjs.size() == 2 || Turn(adj) <= cWidestStraight;
            // Of equal turns the first in the list wins, unless a later one stays on the link.
            const bool isBetter = best == nullptr || Turn(adj) < Turn(*best) || StaysOnLink(adj);
            if (!isOpen || !isStraight || !isBetter) {
                continue;
            }
            const std::optional<bool> isRamp = LeavesByRamp(adj);
            // A ramp leaves `best` as it was. So does a link that can't be read, since nothing is
            // not equal to false; it also ends the search with what was found so far.
            best = isRamp == false ? &adj : best;
            if (!isRamp || StaysOnLink(adj)) {
                break;
            }
        }
        return best;
    }

    // A lower road is no rival to the link that one came on, nor at the edge of a map.
    bool IsRival(const Adjacency_t& adj, const Adjacency_t& best, int tolerance) {
        const bool changesLink = mArrival.back != nullptr && !StaysOnLink(best);
        // A road straighter than the best gives a negative difference and so is within any
        // tolerance. The kind comes last because it may take a read; a link that can't be read
        // still counts as a rival.
        return &adj != mArrival.back && &adj != &best &&
               (adj.flags & adj_flag::gcClosedForward) == 0 && Turn(adj) < cRivalsWithin &&
               Turn(adj) - Turn(best) <= tolerance && (changesLink || Level(adj) >= Level(best)) &&
               LeavesByRamp(adj) != true;
    }

    MDB_work_area_type& mWa;
    std::span<const Adjacency_t> mAdjs;
    MDB_ulnk_hdr_type& mLink;
    Arrival_t mArrival;
};

}  // namespace

bool MDB_find_straight_adj_bidirectional(MDB_work_area_type& wa, std::span<const Adjacency_t> adjs,
                                         MDB_ulnk_hdr_type& link, std::uint8_t incoming,
                                         std::uint8_t& straight, bool allowNoNode,
                                         std::uint8_t tolerance, bool reverse) {
    // A search for the way back that found nothing gives the size of the list, and ends here.
    if (incoming >= adjs.size()) {
        return false;
    }
    const Adjacency_t& back = adjs[incoming];
    // The way back points against the travel, so half a turn is added and wraps in eight bits:
    // back at 192, west, means arriving at 64, east.
    Arrival_t arrival{.back = &back,
                      .heading = static_cast<std::uint8_t>(back.heading + gcHalfTurn),
                      .level = back.LinkLevel()};
    // The kind must be read first, because Junction_t takes a copy of the arrival.
    return ReadKind(wa, back.link_id, link, arrival.kind) == Status_t::Ok &&
           Junction_t(wa, adjs, link, arrival).Choose(allowNoNode, tolerance, reverse, straight);
}

bool MDB_map_transition_best_match_adj_ex(MDB_work_area_type& wa, std::span<const Adjacency_t> adjs,
                                          MDB_ulnk_hdr_type& link, std::uint8_t level,
                                          std::uint8_t heading, std::uint8_t kind, bool reverse,
                                          std::uint8_t& match) {
    const Arrival_t arrival{.heading = heading, .kind = kind, .level = level};
    return Junction_t(wa, adjs, link, arrival).Choose(true, gcStraightTolerance, reverse, match);
}

// If a read fails on the way, `ahead` keeps the last stretch that was reached.
Status_t FollowRoad(MDB_work_area_type& wa, std::uint32_t metres, RoadAhead_t& ahead) {
    constexpr std::uint32_t cTooShortToEndOn = 30;

    MDB_rte_nod_wa_type map;
    UNT_TRY(MDB_open_rte_nod_work_area(wa, map));
    MDB_ulnk_hdr_type link;
    std::array<Adjacency_t, gcMaxAdjacencies> room;
    while (metres > 0) {
        std::uint8_t count = 0, straight = 0;
        UNT_TRY(MDB_get_node_adj_list(map, ahead.node, room, count));
        const auto adjs = std::span(room).first(count);
        // Both are compared, since a link that passes through the node has an adjacency in either
        // direction.
        const auto back = std::ranges::find_if(adjs, [&](const Adjacency_t& adj) {
            return adj.link_id == ahead.link_id && adj.node == ahead.prev_node;
        });
        if (!MDB_find_straight_adj(wa, adjs, link, back - adjs.begin(), straight)) {
            break;
        }
        const Adjacency_t& next = adjs[straight];
        // A piece of 30 m or less is entered only if the walk goes beyond it: one of 12 m is
        // passed with 13 m left, but not with 10.
        if (next.length_m > cTooShortToEndOn || next.length_m < metres) {
            ahead = {next.link_id, ahead.node, next.node};
        }
        // A ring of links without length must not go on for ever.
        metres -= std::clamp<std::uint32_t>(next.length_m, 1, metres);
    }
    return Status_t::Ok;
}

}  // namespace unt

/*
 * Finds out whether a path has left a fast road and come back to it farther on, when it could have
 * stayed. Search entries count the steps since the road was left, which rte_set_avoid_detour_depth
 * keeps up, and stepping back that many times gives the exit. From the place of return
 * FastRoadWalk_t follows the fast road against the search, and if it gets to that exit, the path
 * is a detour. rte_is_avoidable_detour asks this for a link about to be taken, and
 * rte_is_sol_avoidable_detour where two searches meet.
 */
#include "RTE/costs/detours.h"

#include <algorithm>
#include <array>
#include <optional>

#include "RTE/costs/places.h"
#include "RTE/graph/access.h"
#include "RTE/maps/transitions.h"
#include "RTE/restrictions/node_site.h"
#include "RTE/restrictions/paths.h"
#include "RTE/search/path_behind.h"
#include "RTE/search/progress.h"
#include "RTE/travel/speeds.h"
#include "UNT/nearest/road_rules.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;

constexpr std::uint8_t gcNeverFast = 255;  // in `detour_levels`
// Ends the walks even where they make no headway: crossing a map edge, for one, adds no metres, so
// the limit in metres would not be enough.
constexpr unsigned gcMostSteps = 256;

// Where a path has left a fast road, and the link on which it had come there.
struct path_node_info_type {
    std::uint32_t node_id = gcNone;
    std::uint32_t link_id = gcNoId24;
};

// Where it joins one.
struct Return_t {
    // `onward` leaves this node along the fast road, away from the detour. The walk sets out in
    // the other direction.
    std::uint32_t node_id = gcNone;
    Adjacency_t onward{};
    std::uint32_t own_link = gcNoId24;  // on which the path comes there
};

// An entry on the fast road itself, with depth 0, is its own exit. Nothing is found when no fast
// road was left, or when the exit has no link by which the walk could recognise it.
std::optional<path_node_info_type> get_last_avoid_detour_info(const RTE_srch_wa_type& search,
                                                              const RTE_olist_entry_type& entry) {
    if (entry.link_word.detour_depth == 0 && !entry.link_attrs.avoidable_detour) {
        return std::nullopt;
    }
    PathBehind_t path(search, entry);
    // Depth 1 is the first entry off the road, so one step back from it gives the last entry on
    // the road.
    for (unsigned depth = entry.link_word.detour_depth; depth != 0; --depth) {
        if (!path.StepBack()) {
            return std::nullopt;
        }
    }
    if (path.LinkId() == gcNoId24) {
        return std::nullopt;
    }
    return path_node_info_type{path.NodeId(), path.LinkId()};
}

// Follows a fast road, as long as it does not fork, against the direction of the search.
class FastRoadWalk_t {
public:
    // The walk starts as if it had come from `onward`, so that ReadNode leaves that link out. The
    // node beyond is remembered first and the start after it, to make the start the newest.
    FastRoadWalk_t(RTE_wa_type& wa, RTE_srch_wa_type& search, const Return_t& start,
                   const path_node_info_type& exit)
        : mWa(wa),
          mSearch(search),
          mExit(exit),
          mOwnLink(start.own_link),
          mMapIndex(wa.MapOf(start.node_id)),
          mNode(wa.IndexOf(start.node_id)),
          mBehind{start.onward.link_id, start.onward.Direction(), start.onward.first_node} {
        mHistory.fill(gcNone);
        Remember(IdOf(start.onward.first_node));
        Remember(start.node_id);
    }

    // Ok when it gets to the exit within the limit, and NotFound when it doesn't.
    Status_t Run() {
        // The limit is tested before a link is taken, so the last link may go beyond it. With a
        // detour_max_km of 0 no walk is made.
        const std::uint64_t limit = mWa.cfg->detour_max_km * 1000;
        for (unsigned steps = 0; steps < gcMostSteps && mMetres < limit; ++steps) {
            UNT_TRY(ReadNode());
            if (mAdjs.empty() && mSite.node.Has(node_flag::gcOnEdge)) {
                UNT_TRY(CrossEdge());
                continue;
            }
            const Adjacency_t* next = nullptr;
            UNT_TRY(Choose(next));
            // `next` is set here because UNT_TRY has left on any other answer of Choose. It points
            // into mRoom, which the next reading of a node overwrites.
            UNT_TRY(Take(*next));
            if (mHasArrived) {
                return Status_t::Ok;
            }
        }
        return Status_t::NotFound;
    }

private:
    // The way by which the walk has come to its node.
    struct Behind_t {
        std::uint32_t link_id = gcNone;
        bool direction = false;
        std::uint32_t node = gcNone;
    };

    bool IsAgainstTravel() const { return mWa.IsForward(mSearch); }
    std::uint32_t IdOf(std::uint32_t node) const {
        return NodeId(mMapIndex, node, mWa.cfg->node_id_bits);
    }
    // Link ids count within one map, so the map has to be the same too.
    bool IsExitLink(const Adjacency_t& adj) const {
        return adj.link_id == mExit.link_id && mMapIndex == mWa.MapOf(mExit.node_id);
    }

    void Remember(std::uint32_t nodeId) {
        std::shift_right(mHistory.begin(), mHistory.end(), 1);
        mHistory.front() = nodeId;
    }

    // Leaves out the way back.
    Status_t ReadNode() {
        mMap = RTE_get_map(mWa, mMapIndex);
        std::uint8_t count = 0;
        UNT_TRY(mMap != nullptr ? ReadNodeSite(*mMap, &mWa, mNode, {}, mSite, mRoom, count)
                                : Status_t::Failure);
        // Removes links without a far node, those that lead to the node behind, and the half of
        // the last link that goes back. The other half of the same link has the opposite direction
        // and stays.
        count -=
            std::ranges::remove_if(std::span(mRoom).first(count), [&](const Adjacency_t& adj) {
                return adj.node == gcNone || adj.node == mBehind.node ||
                       (adj.link_id == mBehind.link_id && adj.Direction() == mBehind.direction);
            }).size();
        mAdjs = std::span(mRoom).first(count);
        return Status_t::Ok;
    }

    Status_t IsCandidate(const Adjacency_t& adj, bool& isCandidate) {
        // In a forward search the walk runs against the travel, so the road would be driven
        // towards this node and must be open that way.
        const std::uint32_t closed =
            IsAgainstTravel() ? adj_flag::gcClosedBackward : adj_flag::gcClosedForward;
        isCandidate = RTE_is_adj_avoid_detour(mWa, adj) && (adj.flags & closed) == 0;
        if (!isCandidate) {
            return Status_t::Ok;
        }
        // Restrictions are checked in the order of travel. Coming from M to N with P ahead, the
        // path is P, N, M; that is right for a forward search, while for a backward one it is
        // reversed to M, N, P and the two indices change places. Places not yet filled hold
        // gcNone.
        std::array<std::uint32_t, MDB_rte_restriction_type::cMaxNodes> path{IdOf(adj.first_node)};
        std::ranges::copy(mHistory, path.begin() + 1);
        std::size_t newest = 0, oldest = path.size() - 1;
        if (!IsAgainstTravel()) {
            std::ranges::reverse(path);
            std::swap(newest, oldest);
        }
        PathVerdict_t verdict;
        UNT_TRY(rte_is_path_restricted(mWa, path, newest, oldest, false, verdict));
        isCandidate = !verdict.restricted;
        return Status_t::Ok;
    }

    // The exit link wins at once, even at a fork. Otherwise there must be exactly one way on: with
    // two it is unclear which road was left, and with none the road ends.
    Status_t Choose(const Adjacency_t*& next) {
        unsigned count = 0;
        for (const Adjacency_t& adj : mAdjs) {
            bool isCandidate = false;
            UNT_TRY(IsCandidate(adj, isCandidate));
            if (isCandidate) {
                next = &adj;
                if (IsExitLink(adj)) {
                    return Status_t::Ok;
                }
                ++count;
            }
        }
        return count == 1 ? Status_t::Ok : Status_t::NotFound;
    }

    Status_t Take(const Adjacency_t& adj) {
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type far{.node_id = adj.node};
        UNT_TRY(rte_get_node_info_ex(*mMap, block, far, &mWa));
        // The direction is that of the opposite search, since the walk goes the other way than
        // `mSearch`.
        const LinkStep_t step{mSite.node, adj, far.posn, mWa.DirectionOf(mWa.Opposite(mSearch))};
        if (IsVehicleAmong(*mWa.cfg, adj.AccessClasses(), mMap->nod_wa.access_mask) ||
            rte_get_avoid_list_and_dynamic_cost(mWa, *mMap, step) == gcForbidden) {
            return Status_t::NotFound;
        }
        // The walk has arrived when it takes the exit link from the exit node. This has to be
        // tested while mNode is still the node before the step.
        mHasArrived = IsExitLink(adj) && IdOf(mNode) == mExit.node_id;
        // The path itself came over this link, so the road followed here is the one it used and
        // nothing was left. Arrival goes first, as the own link may be the exit link too.
        if (!mHasArrived && adj.link_id == mOwnLink) {
            return Status_t::NotFound;
        }
        mMetres += adj.StraightMetres();
        // Seen from the far node, the way back has the opposite direction. mNode is still the near
        // node here and changes below.
        mBehind = {adj.link_id, !adj.Direction(), mNode};
        mHeading = adj.end_heading;
        mLevel = adj.LinkLevel();
        mNode = adj.node;
        Remember(IdOf(mNode));
        return Status_t::Ok;
    }

    // The base map has other roads than the one that was left.
    Status_t CrossEdge() {
        // True right after a crossing: the new map shows no way on at this node either, and a
        // second crossing could lead back and forth.
        if (mBehind.link_id == gcNone) {
            return Status_t::NotFound;
        }
        std::uint8_t count = 0;
        UNT_TRY(rte_get_multi_map_adjacency(mWa, mWa.Opposite(mSearch), *mMap,
                                            {mSite.node.posn, mHeading, mLevel}, mRoom, count,
                                            mMapIndex));
        if (count != 1 || (mWa.fallback_map_wa != nullptr && mMapIndex == mWa.fallback_map_index)) {
            return Status_t::NotFound;
        }
        // The link and node behind belong to the map just left and would mean nothing in the new
        // one.
        mBehind = {};
        mNode = mRoom.front().node;
        Remember(IdOf(mNode));
        return Status_t::Ok;
    }

    RTE_wa_type& mWa;
    RTE_srch_wa_type& mSearch;
    const path_node_info_type mExit;
    const std::uint32_t mOwnLink;

    std::int16_t mMapIndex;
    std::uint32_t mNode;
    Behind_t mBehind;
    std::optional<std::uint8_t> mHeading;
    std::uint8_t mLevel = 0;
    std::uint64_t mMetres = 0;
    bool mHasArrived = false;
    std::array<std::uint32_t, MDB_rte_restriction_type::cMaxNodes - 1> mHistory;  // newest first

    const MDB_rte_nod_wa_type* mMap = nullptr;
    NodeSite_t mSite;
    std::array<Adjacency_t, gcMaxAdjacencies> mRoom;
    Adjacencies_t mAdjs;
};

Status_t search_avoid_detour_path(RTE_wa_type& wa, RTE_srch_wa_type& search, const Return_t& start,
                                  const path_node_info_type& exit, bool& isDetour) {
    const Status_t status = FastRoadWalk_t(wa, search, start, exit).Run();
    // NotFound is an answer here, that there is no detour; a real failure is passed on.
    isDetour = status == Status_t::Ok;
    return OkIfSomeOrNone(status);
}

// The first fast road on the path of a closed entry. `found.own_link` is that of the other half to
// begin with.
Status_t FindReturn(RTE_wa_type& wa, PathBehind_t path, Return_t& found) {
    for (unsigned steps = 0; steps < gcMostSteps; ++steps) {
        const std::uint32_t link = path.LinkId();
        found.node_id = path.NodeId();
        if (!path.StepBack() || path.NodeId() == gcNone) {
            break;
        }
        // A step without a link, or from one map to another, has no road to look at. It leaves
        // `own_link` as it was.
        if (link == gcNoId24 || wa.MapOf(path.NodeId()) != wa.MapOf(found.node_id)) {
            continue;
        }
        const MDB_rte_nod_wa_type* map = RTE_get_map(wa, wa.MapOf(found.node_id));
        UNT_TRY(map != nullptr ? ReadWayBackBetween(wa, *map, wa.IndexOf(path.NodeId()),
                                                    wa.IndexOf(found.node_id), link, found.onward)
                               : Status_t::Failure);
        if (RTE_is_adj_avoid_detour(wa, found.onward)) {
            return Status_t::Ok;
        }
        // Keeps the last link before the fast road. If the very first link is fast, the caller's
        // value remains.
        found.own_link = link;
    }
    return Status_t::NotFound;
}

}  // namespace

// A level of 255 rules a link type out in all modes, and so does a type beyond the table. With
// detour_use_limit one limit holds for the other types; without it a truck takes them at any
// speed, while other vehicles need the type's own level. At a level of 55 a road of 50 mph is fast
// for a truck but not for a car.
bool RTE_is_avoid_detour(const RTE_wa_type& wa, std::uint8_t linkType, SpeedPair_t speed) {
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    if (!cfg.detour_enabled || linkType >= cfg.detour_levels.size() ||
        cfg.detour_levels[linkType] == gcNeverFast) {
        return false;
    }
    const std::uint8_t mph = speed.HasSpeed() ? rte_speed_cat_lmt_to_mph_lmt(wa, speed) : 0;
    if (cfg.detour_use_limit) {
        return mph >= cfg.detour_limit;
    }
    return cfg.vehicle_type == vehicle::gcTruck || mph >= cfg.detour_levels[linkType];
}

// Along fast, side, side, fast the depths are 0, 1, 2, 0. The child's `avoidable_detour` must be
// set before the call. A child without a link does not start the count, but one that comes after
// the road was left goes on with it.
void rte_set_avoid_detour_depth(const RTE_olist_entry_type& parent, RTE_olist_entry_type& child) {
    const unsigned depth = parent.link_word.detour_depth;
    const bool isAway = depth != 0 || (parent.link_attrs.avoidable_detour && child.HasLink());
    child.link_word.detour_depth = isAway && !child.link_attrs.avoidable_detour ? depth + 1 : 0;
}

Status_t rte_is_avoidable_detour(RTE_wa_type& wa, RTE_srch_wa_type& search,
                                 const RTE_olist_entry_type& entry, const Adjacency_t& adj,
                                 bool& isDetour) {
    isDetour = false;
    const unsigned depth = entry.link_word.detour_depth;
    // At depth 1 without a link no other road has been driven yet, so there is nothing to avoid.
    // Whether `adj` is a fast road is not asked here; the walk takes it to be one.
    if (depth == 0 || (depth == 1 && !entry.HasLink()) || !adj.HasLink()) {
        return Status_t::Ok;
    }
    const std::uint32_t node = entry.node_id;
    if (const auto exit = get_last_avoid_detour_info(search, entry)) {
        UNT_TRY(search_avoid_detour_path(wa, search, {node, adj, entry.link_word.link_id}, *exit,
                                         isDetour));
    }
    return isDetour ? rte_update_progress(wa, progress_phase::gcDetour, node) : Status_t::Ok;
}

Status_t rte_is_sol_avoidable_detour(RTE_wa_type& wa, RTE_srch_wa_type& search,
                                     const RTE_olist_entry_type& open,
                                     const RTE_clist_entry_type& closed, bool& isDetour) {
    isDetour = false;
    const auto exit = get_last_avoid_detour_info(search, open);
    if (!exit) {
        return Status_t::Ok;
    }
    // If the open entry is on the fast road, the meeting node is the exit, and the closed half
    // must still leave the road. gcNoId24 marks this: when it is unchanged after FindReturn, the
    // first link there was fast as well and the path just goes on along the road.
    const bool isOnFastRoad = open.link_word.detour_depth == 0;
    Return_t start{.own_link = isOnFastRoad ? gcNoId24 : open.link_word.link_id};
    const Status_t status = FindReturn(wa, {wa.Opposite(search), closed}, start);
    if (status != Status_t::Ok || start.own_link == gcNoId24) {  // or it never leaves the road
        return OkIfNotFound(status);
    }
    return search_avoid_detour_path(wa, search, start, *exit, isDetour);
}

}  // namespace unt

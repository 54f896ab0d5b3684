#include "RTE/restrictions/goal_restrictions.h"

#include <algorithm>

#include "RTE/restrictions/in_force.h"
#include "RTE/restrictions/zones.h"
#include "UNT/core/math/geometry.h"
#include "UNT/road/estimates.h"

namespace unt {
namespace {

using Restriction_t = MDB_rte_restriction_type;

// Before a search knows better, a metre is taken to last 37/1024 seconds: some 100 km/h.
constexpr std::uint64_t gcUsualPace = 37;

enum class Travel_t { BothWays, FromAToB, FromBToA };

// The subtype of a direction of travel.
enum Prescribed_t : std::uint16_t { gcAlongNodes = 0, gcAgainstNodes = 1, gcEitherWay = 2 };

// One of the goal's two nodes.
struct End_t {
    std::uint32_t node;
    unsigned speedAt;  // in `goal_flags`: the speed towards it
    std::uint8_t ownClass;
    SpeedPair_t lowest = gcNoRestrictedSpeed;
    bool holdsGoal = false;
};

class GoalCheck_t {
public:
    GoalCheck_t(const MDB_rte_nod_wa_type& map, MDB_rte_goal_type& goal,
                const MDB_rte_start_info_type& start)
        : mMap(map), mGoal(goal), mStart(start) {}

    Status_t Run() {
        UNT_TRY(Visit(mA, mB));
        UNT_TRY(Visit(mB, mA));
        if (mArea.zone == Zone_t::None) {
            UNT_TRY(FindAreaRules(mMap, nullptr, mStart.rte_cfg, mSite, true, Adjacency(), mArea));
        }
        if (mArea.zone == Zone_t::Inside) {
            mGoal.goal_flags |= goal_flag::gcInEnvironmentalZone;
        }
        if (mStart.road_only) {
            CloseWrongWay();
        }
        return Status_t::Ok;
    }

private:
    const MDB_adj_node_info_type* Adjacency() const { return mAdj ? &*mAdj : nullptr; }

    // Of several links between the two nodes, the goal's own is the one to go by.
    Status_t ReadNode(const End_t& end, const End_t& other) {
        std::array<MDB_adj_node_info_type, gcMaxAdjacencies> room;
        std::uint8_t count = 0;
        UNT_TRY(ReadNodeSite(mMap, nullptr, end.node, {.node = other.node}, mSite, room, count));
        mAdj.reset();
        for (const MDB_adj_node_info_type& adj : std::span(room).first(count)) {
            if (!mAdj || adj.link_id == mGoal.net_ofs) {
                mAdj = adj;
            }
        }
        return Status_t::Ok;
    }

    Status_t Visit(End_t& end, const End_t& other) {
        constexpr std::uint32_t cRounding = 4;  // semicircles, of the nearest point on a road
        UNT_TRY(ReadNode(end, other));
        end.holdsGoal = MDB_flat_dist(mSite.node.posn, mGoal.posn) <= cRounding;
        if (mStart.rte_cfg == nullptr) {
            return Status_t::Ok;
        }
        return ForEachLinkRestriction(mMap, nullptr, mSite, MDB_rte_restr_type_mask_all,
                                      [&](const Restriction_t& r) { return Consider(r); });
    }

    // Another link may join the same two nodes, and have rules of its own.
    Status_t Consider(const Restriction_t& restriction) {
        if (!restriction.Joins(mA.node, mB.node, mGoal.net_ofs)) {
            return Status_t::Ok;
        }
        RestrictionDetails_t details;
        bool ignored = false, inForce = false;
        UNT_TRY(IsRestrictionIgnored(*mStart.rte_cfg, mMap, restriction, Adjacency(), nullptr,
                                     details, ignored));
        if (!ignored) {
            UNT_TRY(IsRestrictionInForceAfter(MinutesToGoal(), *mStart.rte_cfg, mMap, restriction,
                                              true, inForce));
        }
        if (inForce) {
            Apply(restriction, details);
        }
        return Status_t::Ok;
    }

    std::uint32_t MinutesToGoal() const {
        if (mStart.IsStart() || mStart.trip_start == nullptr) {
            return 0;
        }
        const std::uint64_t metres = MDB_estimate_distance(*mStart.trip_start, mGoal.posn);
        return static_cast<std::uint32_t>((metres * gcUsualPace / 1024 + 31) / 60);
    }

    void Apply(const Restriction_t& restriction, const RestrictionDetails_t& details) {
        const MDB_rte_cfg_type& cfg = *mStart.rte_cfg;
        mGoal.goal_flags &= ~goal_flag::gcInRestrictionGroup;
        mGoal.goal_flags |= restriction.IsInGroup() ? goal_flag::gcInRestrictionGroup : 0;

        if (restriction.restr_type == restr_type::gcDirectionOfTravel) {
            // Without a date nobody knows which way a timed one runs.
            if (!restriction.IsTimed() || !cfg.undated_restrictions) {
                Prescribe(restriction);
            }
        } else if (restriction.restr_type == restr_type::gcEnvironmentalZone) {
            mArea.zone = ZoneOf(restriction);
        } else if (const auto speed = cnvrt_speed(restriction, details, cfg, mMap)) {
            LowerSpeed(mA, restriction, *speed);
            LowerSpeed(mB, restriction, *speed);
        }
    }

    void Prescribe(const Restriction_t& restriction) {
        const std::uint16_t subtype = restriction.restr_subtype;
        if (subtype == gcEitherWay) {
            mTravel = Travel_t::BothWays;
        } else if (subtype == gcAlongNodes || subtype == gcAgainstNodes) {
            const bool beginsAtA = restriction.restr_nodes[0] == mA.node;
            mTravel =
                beginsAtA == (subtype == gcAlongNodes) ? Travel_t::FromAToB : Travel_t::FromBToA;
        }
    }

    void LowerSpeed(End_t& end, const Restriction_t& restriction, SpeedPair_t speed) {
        const bool leadsThere = restriction.IsBothWays() || restriction.restr_nodes[1] == end.node;
        speed = SpeedAsDriven(restriction, speed, end.ownClass);
        if (leadsThere && IsLowerPair(speed, end.lowest)) {
            end.lowest = speed;
            mGoal.SetSpeedAt(end.speedAt, speed);
        }
    }

    // A start can't be left for the node that the traffic comes from, and a destination can't be
    // reached from the node that it goes to, unless the goal lies on that very node.
    void CloseWrongWay() {
        if (mTravel == Travel_t::BothWays) {
            return;
        }
        const bool closesA = (mTravel == Travel_t::FromAToB) == mStart.IsStart();
        if (!(closesA ? mA : mB).holdsGoal) {
            mGoal.goal_flags &= ~(closesA ? goal_flag::gcTowardsA : goal_flag::gcTowardsB);
        }
    }

    const MDB_rte_nod_wa_type& mMap;
    MDB_rte_goal_type& mGoal;
    const MDB_rte_start_info_type& mStart;

    End_t mA{mGoal.node_a, goal_flag::gcSpeedTowardsAAt, mGoal.SpeedTowardsA().speed_class};
    End_t mB{mGoal.node_b, goal_flag::gcSpeedTowardsBAt, mGoal.SpeedTowardsB().speed_class};
    Travel_t mTravel =
        (mGoal.goal_flags & goal_flag::gcOneWay) != 0 ? Travel_t::FromAToB : Travel_t::BothWays;
    AreaRules_t mArea = gcOnlyZoneWanted;

    // Of the node that was read last.
    NodeSite_t mSite;
    std::optional<MDB_adj_node_info_type> mAdj;
};

}  // namespace

Status_t RTE_check_goal_restrictions(const MDB_rte_nod_wa_type& map, MDB_rte_goal_type& goal,
                                     const MDB_rte_start_info_type& start) {
    return GoalCheck_t(map, goal, start).Run();
}

}  // namespace unt

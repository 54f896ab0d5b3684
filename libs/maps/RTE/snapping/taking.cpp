/*
 * Turns candidate lines into a routing goal and takes the first that may still be left in some
 * direction. For each candidate an Attempt_t fills the goal from the line, reads the attributes of
 * the road, finds the nodes on both sides and marks each known node as a possible direction. Rules
 * of the graph, the heading and the side of the road then only take directions away. What is left
 * gets measured and may be moved onto a near node. The steps share the goal and build on each
 * other, so their order matters.
 */
#include "RTE/snapping/taking.h"

#include <algorithm>

#include "RTE/restrictions/goal_restrictions.h"
#include "UNT/core/math/headings.h"
#include "UNT/nearest/goals.h"
#include "UNT/nearest/road_rules.h"

namespace unt {
namespace {

using namespace goal_flag;

constexpr std::uint32_t cOntoNodeWithin = 383;  // three and a half metres
constexpr std::uint8_t cNoSpeedLimit = 7;
constexpr std::uint8_t cSecondRushHour = 2;

// Values of `vehicle_type`. The last counts only at a start, and for itself.
constexpr std::array<std::uint8_t, 5> cMotorTraffic = {vehicle::gcCar, vehicle::gcCarpool, 10,
                                                       vehicle::gcTruck, vehicle::gcLocalAccess};

// In 1/256 of a turn.
constexpr int cWithTheRoad = 48, cAlongTheRoad = 31;

// One of the goal's two nodes, and what belongs to travel towards it.
struct End_t {
    // The references point into the goal, so writing to them changes the goal itself. Only `posn`
    // is kept here.
    std::uint32_t direction;
    std::uint32_t& node;
    std::uint32_t& dist;
    std::uint8_t& angle;
    std::uint8_t& sideValue;
    scposn_type posn{};
};

std::uint32_t When(bool condition, std::uint32_t bits) {
    return condition ? bits : 0;
}

std::uint32_t GoalFlagsOf(const MDB_lnk_rte_info_ex_wa_t& road, std::uint8_t kind,
                          const MDB_nod_wa_type& nod) {
    // Speed class and limit are packed side by side, and the same value is stored for both
    // directions.
    const std::uint32_t speed =
        road.spd_class | road.spd_cat_lmt << gcFieldBits | road.spd_cat_lmt_hi << 2 * gcFieldBits;
    return When(road.IsOneWay(), gcOneWay) | Bits(kind, 0, gcFieldBits) << gcLinkKindAt |
           road.road_class << gcLevelAt | When(road.HasControlledAccess(), gcControlledAccess) |
           speed << gcSpeedTowardsAAt | speed << gcSpeedTowardsBAt |
           When(road.IsInNoThroughZone() && nod.HasFlag(graph_flag::gcNoThroughZones),
                gcInNoThroughZone) |
           When(road.HasLaneGuidance(), gcLaneGuidance) |
           When(road.IsInAccessGroup(), gcInAccessGroup);
}

// Makes a goal of one candidate. Its rules take away directions; NotFound when none is left.
class Attempt_t {
public:
    Attempt_t(MDB_work_area_type& wa, const MDB_rte_start_info_type& start, MDB_uline_type& line,
              std::uint16_t mode, const MDB_nrst_linfo_type& candidate, MDB_rte_goal_type& goal)
        : mWa(wa), mStart(start), mLine(line), mMode(mode), mCandidate(candidate), mGoal(goal) {}

    Status_t Run() {
        // Clears what an attempt on an earlier candidate left in the goal.
        mdb_initialize_goal_type(mGoal, mWa.map_id);
        UNT_TRY(mdb_fill_goal_from_linfo(mWa, &mStart, mLine, mMode, mCandidate, mGoal, mLink));
        // This assigns `goal_flags` as a whole, so it must come before the directions are added to
        // them.
        UNT_TRY(ReadAttributes());
        // Also sets the segment number that ApplySide needs.
        UNT_TRY(
            mdb_fill_goal_nodes_from_address_segment(mWa, mLink, mLine, mMode, mGoal, &mSegment));
        mGoal.goal_flags |= When(IsKnown(mA), gcTowardsA) | When(IsKnown(mB), gcTowardsB);
        UNT_TRY(ApplyRulesOfGraph());
        if (mStart.use_heading) {
            ApplyHeading();
        }
        UNT_TRY(ApplySide());
        if (!IsAllowed(mA) && !IsAllowed(mB)) {
            return Status_t::NotFound;
        }
        UNT_TRY(Measure(mA));
        UNT_TRY(Measure(mB));
        if (!mStart.no_node_snap) {
            // When both nodes are near, the first call wins: it forbids the other direction, and
            // the second call then does nothing.
            MoveOntoIfNear(mA, mB);
            MoveOntoIfNear(mB, mA);
        }
        // Set even if access was not minded, so that the caller can tell a closed road. Without a
        // configuration the road counts as open.
        mGoal.access_ok = !mStart.rte_cfg || IsOpenTo(*mStart.rte_cfg, mRoad.lnk_class, mWa.nod_wa);
        return Status_t::Ok;
    }

private:
    static bool IsKnown(const End_t& end) { return end.node != gcNone; }
    bool IsAllowed(const End_t& end) const { return (mGoal.goal_flags & end.direction) != 0; }
    // Clears the flag alone. A forbidden node stays in the goal and is still measured.
    void Forbid(const End_t& end) { mGoal.goal_flags &= ~end.direction; }

    Status_t ReadAttributes() {
        mRoad.lnk_kind_out = &mKind;
        UNT_TRY(MDB_get_lnk_rte_info_ex(mWa, mLink, mRoad));
        if (const std::uint8_t rushHour = mStart.rte_cfg ? mStart.rte_cfg->rush_hour : 0) {
            std::uint8_t first = 0, second = 0;
            UNT_TRY(MDB_get_lnk_rush_hour_info(mWa, mLink, first, second));
            // Each rush hour but the second takes the first class. The limit of normal hours is
            // replaced along with the class.
            mRoad.spd_class = rushHour == cSecondRushHour ? second : first;
            mRoad.spd_cat_lmt = cNoSpeedLimit;
        }
        mGoal.goal_flags = GoalFlagsOf(mRoad, mKind, mWa.nod_wa);
        return Status_t::Ok;
    }

    Status_t ApplyRulesOfGraph() {
        if (!IsKnown(mA) && !IsKnown(mB)) {
            return Status_t::Ok;
        }
        MDB_rte_nod_wa_type map;
        UNT_TRY(MDB_open_rte_nod_work_area(mWa, map));
        // The restrictions are checked only when both nodes are known, while access is judged for
        // each node by itself.
        if (IsKnown(mA) && IsKnown(mB)) {
            UNT_TRY(RTE_check_goal_restrictions(map, mGoal, mStart));
        }
        if (MindsAccess(mStart) && HasMotor(mStart.rte_cfg->vehicle_type)) {
            UNT_TRY(ApplyAccess(map, mB));
            UNT_TRY(ApplyAccess(map, mA));
        }
        return Status_t::Ok;
    }

    // Only a way that is closed to all motor traffic forbids a direction here.
    Status_t ApplyAccess(const MDB_rte_nod_wa_type& map, const End_t& end) {
        // At a destination a car is checked against the first four kinds. At a start, or for local
        // access itself, all five must be shut out before the way counts as closed.
        const bool countsLast =
            mStart.IsStart() || mStart.rte_cfg->vehicle_type == cMotorTraffic.back();
        const auto vehicles = std::span(cMotorTraffic).first(cMotorTraffic.size() - !countsLast);
        const auto isClosed = [&](const MDB_adj_node_info_type& way) {
            return IsClosedToAll(way, vehicles, map.nod_wa);
        };
        WaysOut_t ways;
        // A direction that is already forbidden needs no reading. NotFound from the reading is no
        // error either, and leaves the direction as it is.
        const Status_t status = IsAllowed(end) ? ways.Read(map, mGoal, end.direction == gcTowardsB)
                                               : Status_t::NotFound;
        if (status == Status_t::Ok && std::ranges::all_of(ways.All(), isClosed)) {
            Forbid(end);
        }
        return status == Status_t::NotFound ? Status_t::Ok : status;
    }

    // A road with one node must be left towards that, so there it is enough to head along it.
    void ApplyHeading() {
        // The two angles add up to half a turn. Heading 112 on a segment running 64 gives 48 from
        // B and 80 from A, so B just stays and A goes. Heading 115 gives 51 and 77, and both go.
        const int fromB = AngleBetween(
            mStart.heading, mdb_rte_calc_seg_angle(mCandidate.seg_start, mCandidate.seg_end));
        const int fromA = gcHalfTurn - fromB;
        const bool hasBoth = IsKnown(mA) && IsKnown(mB);
        const bool isAlong = std::min(fromA, fromB) <= cAlongTheRoad;
        if (hasBoth ? fromA > cWithTheRoad : !isAlong) {
            Forbid(mA);
        }
        if (hasBoth ? fromB > cWithTheRoad : !isAlong) {
            Forbid(mB);
        }
    }

    // Where a segment is marked for it, the direction that needs a turn across the road costs more,
    // or is forbidden.
    Status_t ApplySide() {
        constexpr unsigned cSideMatters = 5;
        FilePos_t pos = 0;
        std::uint8_t kind = 0, attributes = 0;
        // A position on the line has no side. Kind and attributes then stay 0, and the directions
        // are left alone.
        if (mCandidate.dist != 0) {
            UNT_TRY(MDB_get_seg_guidance_offset(mWa, mLink, pos, kind));
        }
        if (kind != 0) {
            UNT_TRY(MDB_get_seg_guidance_attrs(mWa, pos, kind, mSegment, attributes));
        }
        if (!Bit(attributes, cSideMatters)) {
            return Status_t::Ok;
        }
        const bool drivesOnLeft = mWa.nod_wa.HasFlag(graph_flag::gcDrivesOnLeft);
        // Where traffic keeps right, a non-zero side makes A the direction across at a start and B
        // at a destination. Driving on the left swaps the two.
        End_t& across = (mCandidate.side != 0) == (drivesOnLeft == mStart.IsStart()) ? mB : mA;
        if (mStart.side_value == gcNone) {
            Forbid(across);
        } else {
            // Capped, since a plain conversion would keep just the low bits and could turn a high
            // cost into a small one.
            across.sideValue = std::min<std::uint32_t>(mStart.side_value, UINT8_MAX);
        }
        return Status_t::Ok;
    }

    Status_t Measure(End_t& end) {
        if (!IsKnown(end)) {
            return Status_t::Ok;
        }
        MDB_rte_aseg_info_tag_type place;
        const bool isB = end.direction == gcTowardsB;
        UNT_TRY(get_node_angle(mWa, isB, mLink, mGoal, mLine, mMode, end.angle, place));
        // Signed, because node A lies behind the goal. With A at 100 and the goal at 230 along the
        // link, `ahead` is -130 and the distance 130. A small overshoot becomes 0 and does not
        // wrap.
        const std::int64_t ahead = std::int64_t{place.len} - mGoal.link_dist;
        end.dist = std::max<std::int64_t>(isB ? ahead : -ahead, 0);
        end.posn = place.posn;
        return Status_t::Ok;
    }

    void MoveOntoIfNear(End_t& end, End_t& other) {
        if (IsAllowed(end) && end.dist <= cOntoNodeWithin) {
            // The flag marks a real move, so a goal that was on the node already does not get it.
            // The other node is removed, as the goal no longer lies between two. `snap_dist` and
            // `link_dist` keep their values.
            mGoal.goal_flags |= When(end.dist != 0, gcMovedOntoNode);
            mGoal.posn = end.posn;
            end.dist = 0;
            other.node = gcNone;
            Forbid(other);
        }
    }

    MDB_work_area_type& mWa;
    const MDB_rte_start_info_type& mStart;
    MDB_uline_type& mLine;
    const std::uint16_t mMode;
    const MDB_nrst_linfo_type& mCandidate;
    MDB_rte_goal_type& mGoal;

    // These bind to members of `mGoal`, so they must be declared after it.
    End_t mA{gcTowardsA, mGoal.node_a, mGoal.dist_a, mGoal.angle_a, mGoal.side_val_a};
    End_t mB{gcTowardsB, mGoal.node_b, mGoal.dist_b, mGoal.angle_b, mGoal.side_val_b};
    MDB_ulnk_hdr_type mLink;
    MDB_lnk_rte_info_ex_wa_t mRoad;
    std::uint8_t mKind = 0;
    std::uint16_t mSegment = 0;
};

}  // namespace

// True only if there is a configuration, so callers may use `rte_cfg` after it without a check of
// their own.
bool MindsAccess(const MDB_rte_start_info_type& start) {
    return start.check_access && start.rte_cfg &&
           (!start.rte_cfg->cfg_snap_relax || start.IsStart());
}

Status_t nrst_lines_filter_take_one(MDB_work_area_type& wa, const MDB_rte_start_info_type& start,
                                    MDB_uline_type& line, std::uint16_t mode,
                                    std::span<const MDB_nrst_linfo_type> candidates,
                                    MDB_rte_goal_type& goal, MDB_nrst_linfo_type& taken) {
    for (const MDB_nrst_linfo_type& candidate : candidates) {
        const Status_t status = Attempt_t(wa, start, line, mode, candidate, goal).Run();
        // Only NotFound leads on to the next candidate. A real error ends the search and leaves
        // `taken` untouched, while the goal may be half filled.
        if (status != Status_t::NotFound) {
            taken = status == Status_t::Ok ? candidate : taken;
            return status;
        }
    }
    return Status_t::NotFound;
}

}  // namespace unt

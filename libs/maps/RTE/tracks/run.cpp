#include "RTE/tracks/run.h"

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

#include "RTE/restrictions/goal_restrictions.h"
#include "RTE/tracks/skipped_vias.h"
#include "RTE/tracks/steps.h"
#include "UNT/core/math/geometry.h"
#include "UNT/core/math/headings.h"
#include "UNT/nearest/road_rules.h"
#include "UNT/nearest/road_types.h"

namespace unt::trk {
namespace {

using Head_t = trk_path_head_t;
using Heads_t = std::vector<Head_t>;

// Near a junction, on a ramp and in a roundabout, the nearest road is too often the wrong one.
bool IsAmbiguous(const Step_t& step, const MDB_rte_goal_type& goal) {
    constexpr std::uint32_t cShortStep = 2142, cNearNode = 383;  // 20 m and 3.6 m

    const bool isAtNode = (goal.node_a != gcNone && goal.dist_a <= cNearNode) ||
                          (goal.node_b != gcNone && goal.dist_b <= cNearNode);
    return IsRamp(goal) || goal.line_type == line_type::gcRoundabout ||
           (step.length <= cShortStep && isAtNode);
}

// The angle at a node that the start all but lies on, if there is one.
const std::uint8_t* SideOf(const MDB_rte_goal_type& start) {
    constexpr std::uint32_t cOnNode = 127;
    if (start.dist_a == start.dist_b || std::min(start.dist_a, start.dist_b) > cOnNode) {
        return nullptr;
    }
    return start.dist_a < start.dist_b ? &start.angle_a : &start.angle_b;
}

class Run_t {
public:
    Run_t(trk_wa_t& wa, Index_t first, const Alternatives_t& roads);
    Run_t(const Run_t&) = delete;
    Run_t& operator=(const Run_t&) = delete;
    ~Run_t();

    Status_t Follow(Index_t& last);

private:
    // Points that the lookahead has passed over. If the probe behind them fails, the run goes back
    // over them one by one.
    struct Skip_t {
        std::optional<Index_t> from{};
        Index_t to = 0;           // outlasts the skip: there is no new one before it
        Index_t back_limit = 0;   // going back has to end up before this point
        bool is_pending = false;  // the run is going back
    };

    Status_t TakeStep();
    void PassOver();
    bool BackUp();

    Status_t MakeLegs();
    Status_t MakeLegsFrom(const Head_t& from);
    Status_t MakeLeg(const Head_t& from, std::size_t road);
    Status_t SearchLeg(const MDB_rte_goal_type& from, std::size_t road, MDB_rte_type*& route);
    MDB_rte_cfg_type LegConfiguration() const;
    Status_t TakeNewHeads();
    void Advance();
    const Head_t& HeadAlong(std::uint8_t heading) const;

    Status_t AttachSkippedVias();
    Status_t End(bool isLost, Index_t& last);
    bool CutBackToSegmentEnd(Head_t& head, Index_t& last);

    trk_wa_t& mWa;
    const Index_t mFirst;
    const std::size_t mFirstEntry;
    const std::uint8_t mResolution;
    Paths_t mPaths;
    Heads_t mHeads;

    Index_t mAt;         // the next probe lies at the point behind this one
    Index_t mLegsBegin;  // the last point before the heads
    Skip_t mSkip;
    std::vector<PassedVia_t> mPassedVias;  // since skipped ones were last attached
    std::optional<Index_t> mSegmentEnd;    // the last that was probed

    // Of the step. There is a new head for each road; those that no leg has reached have no path.
    Step_t mStep;
    Alternatives_t mRoads;
    Heads_t mNewHeads;
    bool mLackedRoom = false;
};

Run_t::Run_t(trk_wa_t& wa, Index_t first, const Alternatives_t& roads)
    : mWa(wa),
      mFirst(first),
      mFirstEntry(wa.entries.size()),
      mResolution(wa.roads.Resolution()),
      mPaths(wa.entries.FreeRoom()),
      mAt(first),
      mLegsBegin(std::max<Index_t>(first, 0)) {
    for (const Alternative_t& road : roads) {
        mHeads.push_back({road.goal, road.goal.snap_dist / gcSemicirclesPerMetre});
    }
}

Run_t::~Run_t() {
    std::ignore = MDB_close_rte_nod_work_area(mWa.req.start_nod_wa);
    std::ignore = MDB_close_rte_nod_work_area(mWa.req.goal_nod_wa);
}

Status_t Run_t::Follow(Index_t& last) {
    while (mAt + 1 < mWa.Count()) {
        const Status_t status = TakeStep();
        if (status != Status_t::NotFound) {
            UNT_TRY(status);
        } else if (!BackUp()) {
            return End(true, last);
        }
    }
    return End(false, last);
}

// NotFound when the road is lost.
Status_t Run_t::TakeStep() {
    const Index_t at = mAt + 1;
    const bool isLast = at + 1 == mWa.Count();
    if (!isLast && mWa.points[at] == mWa.points[at + 1]) {
        PassOver();
        return Status_t::Ok;
    }
    UNT_TRY(PlanStep(mWa, at, mResolution, mStep));
    const Status_t status =
        mWa.roads.find_alternatives(mStep.probe, mPaths.FreeRoom().size(), mRoads);
    if (status != Status_t::Ok || mRoads.empty()) {
        return status == Status_t::Full ? status : Status_t::NotFound;
    }
    const auto isAmbiguous = [&](const auto& road) { return IsAmbiguous(mStep, road.goal); };
    if (mWa.exact_track || isLast || std::ranges::none_of(mRoads, isAmbiguous)) {
        UNT_TRY(MakeLegs());
        UNT_TRY(TakeNewHeads());
        Advance();
    } else if (mStep.via && mWa.Is(*mStep.via, PointKind_t::Via)) {
        // Behind a segment's end the via is a point of its own, which must not be probed again.
        mPassedVias.push_back({*mStep.via, false});
        mAt = std::max(mAt + mStep.passed_over, *mStep.via);
    } else {
        PassOver();
    }
    return Status_t::Ok;
}

// A run that is going back goes on doing so.
void Run_t::PassOver() {
    if (!mSkip.is_pending || !BackUp()) {
        ++mAt;
    }
}

// Each point is gone back to once, even if the run has passed on over others meanwhile.
bool Run_t::BackUp() {
    if (!mSkip.from || std::min(mSkip.back_limit, mAt) <= *mSkip.from) {
        return false;
    }
    mSkip.is_pending = true;
    mAt = mSkip.back_limit = std::min(mSkip.back_limit, mAt) - 1;
    std::erase_if(mPassedVias, [&](const PassedVia_t& via) { return via.point > mAt; });
    return true;
}

// NotFound when none leads on. That is no verdict on the roads if memory was lacking.
Status_t Run_t::MakeLegs() {
    mNewHeads.clear();
    for (const Alternative_t& road : mRoads) {
        mNewHeads.push_back({road.goal});
    }
    mLackedRoom = false;
    Status_t status = Status_t::Ok;
    for (auto from = mHeads.begin(); from != mHeads.end() && status == Status_t::Ok; ++from) {
        status = mWa.ReportProgress(mAt, MakeLegsFrom(*from));
    }
    std::erase_if(mNewHeads, [](const Head_t& head) { return head.tail == nullptr; });
    if (status == Status_t::Cancelled || (status != Status_t::NotFound && !mNewHeads.empty())) {
        return status;
    }
    for (Head_t& head : mNewHeads) {
        mPaths.delete_path(head);
    }
    return mLackedRoom ? Status_t::Full : Status_t::NotFound;
}

Status_t Run_t::MakeLegsFrom(const Head_t& from) {
    UNT_TRY(mWa.roads.OpenRoutingMap(from.goal.map_id, mWa.req.start_nod_wa));
    for (std::size_t road = 0; road < mRoads.size(); ++road) {
        const Status_t status = MakeLeg(from, road);
        if (status == Status_t::Full) {
            mLackedRoom = true;
            mPaths.defrag_paths(mHeads, mNewHeads);
        } else if (status != Status_t::NotFound) {
            UNT_TRY(status);
        }
    }
    return Status_t::Ok;
}

// The road's head takes this way if it is the cheapest so far. Being beside the track counts twice.
Status_t Run_t::MakeLeg(const Head_t& from, std::size_t road) {
    MDB_rte_type* route = nullptr;
    UNT_TRY(SearchLeg(from.goal, road, route));
    Head_t& best = mNewHeads[road];
    Head_t head{best.goal, from.cost + route->total_distance +
                               2 * std::uint64_t{best.goal.snap_dist} / gcSemicirclesPerMetre};
    if (best.tail != nullptr && best.cost <= head.cost) {
        return Status_t::Ok;
    }
    std::optional<Leg_t::Excursion_t> excursion;
    if (mStep.via) {
        excursion = {mWa.points[*mStep.via], mWa.points[mAt + 1]};
    }
    UNT_TRY(mPaths.create_new_path(head, from, *route, excursion));
    mPaths.delete_path(best);
    best = head;
    return Status_t::Ok;
}

Status_t Run_t::SearchLeg(const MDB_rte_goal_type& from, std::size_t road, MDB_rte_type*& route) {
    MDB_rte_srch_wa_type& request = mWa.req;
    request.start_goal = from;
    request.goal_goal = mRoads[road].goal;
    UNT_TRY(mWa.roads.OpenRoutingMap(request.goal_goal.map_id, request.goal_nod_wa));
    MDB_rte_cfg_type cfg = LegConfiguration();
    const RouteEnd_t start{&request.start_nod_wa, &request.start_goal};
    const RouteEnd_t destination{&request.goal_nod_wa, &request.goal_goal};

    // These alternatives were taken whichever way the track runs.
    if ((mWa.exact_track || IsRamp(request.goal_goal)) && HasMotor(cfg.vehicle_type)) {
        const MDB_rte_start_info_type point{.posn = mWa.points[mLegsBegin],
                                            .max_dist = request.start_info.max_dist,
                                            .rte_cfg = &cfg};
        for (const RouteEnd_t* end : {&destination, road == 0 ? &start : nullptr}) {
            if (end != nullptr && end->goal->node_a != gcNone && end->goal->node_b != gcNone) {
                UNT_TRY(RTE_check_goal_restrictions(*end->map, *end->goal, point));
            }
        }
    }
    return mdb_find_route(
        {.start = start,
         .destination = destination,
         .buffer = mPaths.FreeRoom(),
         .cfg = &cfg,
         .stats = &request.stats,
         .services = {.map_open_cb = request.map_open_cb, .map_caching = request.map_caching}},
        route);
}

// The shortest way that stays near the track. Where the track has been, the vehicle may go.
MDB_rte_cfg_type Run_t::LegConfiguration() const {
    constexpr std::uint16_t cQuota = 20, cQuotaGoingBack = 100;
    constexpr std::uint64_t cRadiiFromTrack = 4;

    const MDB_rte_srch_wa_type& request = mWa.req;
    MDB_rte_cfg_type cfg;
    cfg.vehicle_type = request.cfg->vehicle_type;
    cfg.custom_speeds = request.cfg->custom_speeds;
    cfg.cost_type = CostType_t::Distance;
    cfg.allow_u_turns = cfg.mixed_series = true;
    cfg.use_levels = cfg.detour_search = false;
    cfg.restr_time_a = cfg.hierarchy_level = 0;
    cfg.limit_table.fill(0);
    cfg.search_quota = mSkip.is_pending ? cQuotaGoingBack : cQuota;
    cfg.turn_factor = mSkip.is_pending ? 1 : 0;
    cfg.start_side_ref = SideOf(request.start_goal);

    const Index_t lastPoint = std::min(mAt + 2 + mStep.passed_over, mWa.Count() - 1);
    cfg.trk_max_distance = LimitedCost(cRadiiFromTrack * request.start_info.max_dist);
    cfg.trk_begin = &mWa.points[mLegsBegin];
    cfg.trk_end = &mWa.points[lastPoint] + 1;
    return cfg;
}

Status_t Run_t::TakeNewHeads() {
    mSkip = {.to = mSkip.to};
    for (Head_t& head : mHeads) {
        mPaths.delete_path(head);
    }
    mHeads.swap(mNewHeads);
    if (mPaths.IsMostlyFree()) {
        mPaths.defrag_paths(mHeads);
    }
    if (mStep.is_at_segment_end) {
        mSegmentEnd = mAt + 1;
    }
    if (mStep.via) {
        mPassedVias.push_back({*mStep.via, true});
    }
    return mHeads.size() == 1 ? AttachSkippedVias() : Status_t::Ok;
}

void Run_t::Advance() {
    const Index_t next = mAt + mStep.passed_over + 1;
    // A segment of two points: its end has yet to be probed.
    const bool isBeforeEnd = mStep.passed_over != 0 &&
                             mWa.Is(next - 1, PointKind_t::SegmentStart) &&
                             mWa.Is(next, PointKind_t::SegmentEnd);
    mAt = mLegsBegin = isBeforeEnd ? next - 1 : next;
    if (isBeforeEnd || next + 1 >= mWa.Count() || !mStep.allows_lookahead || next < mSkip.to) {
        return;
    }
    const Head_t& head = HeadAlong(HeadingOf(mWa.points[next], mWa.points[next + 1]));
    mAt = LookAhead(mWa, next, head.goal, mResolution);
    if (mAt > next) {
        mSkip = {.from = next, .to = mAt, .back_limit = mAt};
    }
}

// The cheap head whose road runs most nearly that way.
const Head_t& Run_t::HeadAlong(std::uint8_t heading) const {
    return *std::ranges::min_element(mHeads, {}, [&](const Head_t& head) {
        return head.cost + std::min(AngleBetween(heading, head.goal.angle_a),
                                    AngleBetween(heading, head.goal.angle_b));
    });
}

Status_t Run_t::AttachSkippedVias() {
    return insert_skipped_vias(mWa, mPaths, mHeads.front(), std::exchange(mPassedVias, {}),
                               mResolution);
}

Status_t Run_t::End(bool isLost, Index_t& last) {
    std::ranges::iter_swap(mHeads.begin(), std::ranges::min_element(mHeads, {}, &Head_t::cost));
    for (; mHeads.size() > 1; mHeads.pop_back()) {
        mPaths.delete_path(mHeads.back());
    }
    Head_t& head = mHeads.front();
    last = std::min(mAt, mWa.Count() - 2);
    const bool hasPath = head.tail != nullptr;
    if (hasPath) {
        UNT_TRY(AttachSkippedVias());
        if (!isLost || !CutBackToSegmentEnd(head, last)) {
            Entry_t exit = EntryAt(head.goal, entry_kind::gcOffRoad);
            exit.distance =
                MDB_flat_dist(exit.position, mWa.points[last + 1]) / gcSemicirclesPerMetre;
            UNT_TRY(mPaths.Append(head.tail, exit, head.goal.link_dist));
        }
        UNT_TRY(mPaths.update_converted_rte(head, mWa.entries));
    }
    const bool beganAtSegmentStart = mWa.Is(mFirst + 1, PointKind_t::SegmentStart);
    if (hasPath && (!isLost || mWa.entries.IsPlausibleRun(mFirstEntry, beganAtSegmentStart))) {
        mWa.entries.TidyRun(mFirstEntry);
        return Status_t::Ok;
    }
    mWa.entries.DiscardRun(mFirstEntry);
    return mWa.entries.save_off_road_segments(mWa.points, mFirst + 1, last);
}

// A track that does not come back from the excursion behind a segment's end has left the road
// there.
bool Run_t::CutBackToSegmentEnd(Head_t& head, Index_t& last) {
    constexpr Index_t cPointsOfExcursion = 3;
    if (!mSegmentEnd || mAt >= *mSegmentEnd + cPointsOfExcursion) {
        return false;
    }
    PathNode_t* node = head.tail;
    while (node != nullptr && KindOf(*node) != entry_kind::gcOffRoad) {
        node = node->parent;
    }
    if (node == nullptr) {
        return false;
    }
    mPaths.CutBack(head, node);
    last = *mSegmentEnd + (mWa.Is(*mSegmentEnd + 1, PointKind_t::Via) ? 1 : 0);
    return true;
}

}  // namespace

Status_t FollowRoads(trk_wa_t& wa, Index_t first, const Alternatives_t& roads, Index_t& last) {
    return Run_t(wa, first, roads).Follow(last);
}

}  // namespace unt::trk

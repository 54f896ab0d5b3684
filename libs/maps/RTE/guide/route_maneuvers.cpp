/*
 * Gives a found route its maneuvers in one pass over the nodes and a finishing stage. At a node
 * the pass describes the leaving link, classifies the junction, refines the code and may merge the
 * node into the one before. LeaveNode then turns the leaving link into the arriving link of the
 * next node. The route can grow and shrink meanwhile, so the helpers share one route editor and
 * the index is corrected after a merge. Lengths, fused maneuvers, jumps and stored records follow
 * in a fixed order.
 */
#include "RTE/guide/route_maneuvers.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "RTE/guide/fusion.h"
#include "RTE/guide/junction/classification.h"
#include "RTE/guide/totals.h"
#include "RTE/guide/walk/advance_keep.h"
#include "RTE/guide/walk/cues.h"
#include "RTE/guide/walk/jumps.h"
#include "RTE/guide/walk/junction_costs.h"
#include "RTE/guide/walk/lanes.h"
#include "RTE/guide/walk/refinement.h"
#include "RTE/guide/walk/stretches.h"
#include "RTE/guide/walk/tolls.h"
#include "RTE/guide/walk/view_marks.h"
#include "RTE/search/first_entries.h"

namespace unt {

namespace guide {
namespace {

// Goes along the route once, and then finishes it.
class Walk_t {
public:
    explicit Walk_t(Pass_t& pass)
        : mPass(pass),
          mWa(pass.mwa),
          mNodes(pass.nodes),
          mJumps(pass),
          mCosts(pass),
          mCues(pass),
          mTolls(pass),
          mViews(pass) {}

    Status_t Run(std::byte* roomEnd) {
        UNT_TRY(Begin());
        // The size is read anew in each round, because TakeLink can lengthen the route. After a
        // merge FinishJunction has stepped mIndex back, so the increment lands on the node that
        // moved into the freed place.
        for (; mIndex < mNodes.size(); ++mIndex) {
            UNT_TRY(VisitNode());
        }
        if (mWa.cfg.ShowsLanesOnlyAtManeuvers()) {
            DropLanesWithoutManeuver(mNodes);
            MergePlainNodes(mPass);
        }

        // SumUpRoute gets the route itself and not the editor, so the nodes must lie in one piece
        // first.
        mNodes.CloseGap();
        UNT_TRY(SumUpRoute(mWa.search, mPass.route, mPass.start));
        UNT_TRY(FuseManeuvers(mPass));
        UNT_TRY(mJumps.Materialise());
        UNT_TRY(MarkTurnsOfBaseMap(mPass));
        // Whole again for whoever reads the array after the pass. Cues and tolls are stored last,
        // when the pass changes no more nodes and their indexes are settled.
        mNodes.CloseGap();
        mCues.Store(roomEnd);
        return mTolls.Store(roomEnd);
    }

private:
    Node_t& Node() const { return mNodes[mIndex]; }
    Link_t& Arriving() { return mStep.passage.arriving; }
    Link_t& Leaving() { return mStep.passage.leaving; }

    Status_t Begin() {
        const MDB_rte_goal_type& start = mPass.start;
        const bool byA = IsEndA(start, Node().node_id);
        // The first node must be one of the two ends of the start's link; otherwise the route does
        // not belong to this start.
        if (start.NodeAt(byA) != Node().node_id) {
            return Status_t::Failure;
        }
        for (std::size_t i = 0; i < mNodes.size(); ++i) {
            mNodes[i].maneuver = NoManeuver;
        }
        // No node follows the last one, so it leaves by the destination's link. An empty route has
        // been turned away before the walk begins, which keeps size() - 1 in range.
        mNodes[mNodes.size() - 1].link_id = mPass.destination.net_ofs;
        UNT_TRY(open_maneuver_map(mWa, start.map_id));
        // The start's link is driven towards the first node: if that is end A, the direction is
        // the one that does not begin at A.
        UNT_TRY(DescribeLink(mWa, start.net_ofs, !byA, Arriving()));
        // A trip that starts inside a roundabout has no node of entry, so counting begins at the
        // first node.
        mCountsExits = Arriving().IsRoundabout() && !mPass.LiesOnGoal(0);
        return DoubleLoneNodes(mNodes);
    }

    Status_t VisitNode() {
        const bool hasLink = HasLink(Node());
        UNT_TRY(mJumps.Visit(mIndex));
        UNT_TRY(GoTo(mWa, Node()));
        Node().position = mWa.site.node.posn;
        mLinkBeyond = gcNone;
        // Without an arriving link the id is cleared, but the road beyond the border is
        // remembered. VisitJunction shows it to the topology, and IsPassed needs it to see that
        // the same road goes on.
        if (!mPass.ArrivesByLink(mIndex)) {
            Arriving().link_id = gcNone;
            if (const RoadBeyond_t* const road = RoadOverBorder(mPass, mIndex)) {
                mLinkBeyond = road->link.link_id;
                Arriving().name = road->link.name;
            }
        }
        MarkWholeLink();
        // Without a link of its own a node is passed as if the road went on.
        Leaving() = Arriving();
        // Both are cleared because a jump does not reach VisitJunction, while LeaveNode reads them
        // at each node.
        mStretch = {};
        mStep.topology = {};
        mIsInSpan = IsInSpan(Node());
        mIsOnGoal = mPass.LiesOnGoal(mIndex);
        UNT_TRY(hasLink ? TakeLink() : Status_t::Ok);
        const bool isJunction = hasLink && !IsJump(Node());
        UNT_TRY(isJunction ? VisitJunction() : mCues.AtJump());
        UNT_TRY(mNodes.IsLast(mIndex) ? Status_t::Ok : mViews.Visit(mIndex, Arriving()));
        if (hasLink && !mIsInSpan) {
            SetLinkFlags();
        }
        if (isJunction) {
            return FinishJunction();
        }
        LeaveNode(false);
        return Status_t::Ok;
    }

    // Exactly one adjacency with this link is taken as the sign that the link has an end at this
    // node.
    bool OccursOnce(const Link_t& link) const {
        return std::ranges::count(mWa.Adjs(), link.link_id, &Adj_t::link_id) == 1;
    }

    // The stretch from the node before is a whole link if it began at a link's end and the
    // arriving link ends here. At the first node mStretchBeginsLink is still false, so mIndex - 1
    // is not reached.
    void MarkWholeLink() {
        if (mStretchBeginsLink && Arriving().ends_are_nodes && OccursOnce(Arriving())) {
            mNodes[mIndex - 1].flags |= route_node_flag::gcWholeLink;
        }
    }

    Status_t TakeLink() {
        UNT_TRY(DescribeLink(mWa, Node().link_id, DirectionOf(Node()), Leaving(), &mHeader));
        mLeavesLinkEnd = OccursOnce(Leaving());
        if (const std::size_t count = mNodes.size(); !mNodes.IsLast(mIndex)) {
            UNT_TRY(expand_adjacency(mPass, mIndex, true));
            // If the route grew, the new node is visited next and may make it grow again. The
            // guard compares such nodes with the one remembered at steps 1, 2, 4, 8 and so on, so
            // a circle ends in Failure and not in endless growth. A node that adds nothing starts
            // the guard afresh.
            if (mNodes.size() == count) {
                mGuard = {};
            } else if (mGuard.HasLooped(mNodes[mIndex + 1].node_id)) {
                return Status_t::Failure;
            }
        }

        UNT_TRY(mPass.solution_node != gcNone ? mCosts.Visit(mIndex, Arriving()) : Status_t::Ok);
        if (!Arriving().IsRoundabout()) {
            mExits = {};  // of a roundabout that was left without a maneuver
        }
        // The flag was set at the node before. So the node of entry is not counted, but those
        // after it are, the exit included: in at S and out at the next node, E, makes E the first
        // exit.
        UNT_TRY(mCountsExits ? mExits.Count(mWa, mStep.passage) : Status_t::Ok);
        mCountsExits = Leaving().IsRoundabout() && !mIsInSpan;
        return Status_t::Ok;
    }

    Status_t VisitJunction() {
        Passage_t& passage = mStep.passage;
        if (!mNodes.IsLast(mIndex)) {
            UNT_TRY(is_guidance_seg(*mWa.tile, mHeader, Node().node_id, mNodes[mIndex + 1].node_id,
                                    gcGuidanceMask, mStretch));
        }
        Leaving().guidance = mStretch.at_node;
        Leaving().has_sign = mStretch.has_sign;
        // The braces build a new passage before it is assigned, so the old one's links can serve
        // as sources.
        passage = {Node().node_id, TurnIn(Node().flags), Arriving(), Leaving(), &mNodes,
                   mIndex,         mCues.IsOn()};
        mStep.drives_on_left = mWa.DrivesOnLeft();

        Annotations_t notes{
            .lanes = {}, .junction_feature = Node().junction_feature, .landmarks = {}};
        // The border's far link goes into this copy for the topology, while the passage itself
        // keeps an arriving link of gcNone.
        Passage_t seen = passage;
        seen.arriving.link_id = mLinkBeyond != gcNone ? mLinkBeyond : passage.arriving.link_id;
        UNT_TRY(get_maneuver_topology(mWa, seen, mStep.topology, notes));
        Node().junction_feature = notes.junction_feature;
        if (mCues.IsOn()) {
            mCues.Collect(passage, mStep.topology, notes);
        }
        if (mWa.cfg.LooksForLanes()) {
            mLanes.SetState(mNodes, mIndex, notes.lanes);
        }
        // From here on the span's codes stand: its nodes skip Classify, SetLinkFlags, Refine and
        // merging.
        if (mStep.topology.span && !mIsOnGoal) {
            UNT_TRY(ApplySpan(mPass, mIndex, mStep.topology));
            mIsInSpan = true;
        }

        if (!mIsInSpan && !mIsOnGoal) {
            Classify();
        }
        return mNodes.IsLast(mIndex) ? Status_t::Ok : mTolls.Visit(passage);
    }

    void Classify() {
        // Nodes after mPrevious merely change maps, so their distances are added: with mPrevious
        // at 3 and this node at 5, those of 3 and 4.
        std::uint32_t distance = 0;
        for (std::size_t i = mPrevious; i < mIndex; ++i) {
            distance += mNodes[i].distance;
        }
        const Surroundings_t around{mWa.IsBaseMap(Node().map_id), mStep.drives_on_left,
                                    mStep.previous_code, distance};
        Node().maneuver =
            rte_get_maneuver_type(mWa.cfg, *mWa.tile, mStep.passage, mStep.topology, around);
        RefineClassified(mWa.cfg, mStep, around.previous_distance, Node());
    }

    void SetLinkFlags() {
        SetFlag(Node(), route_node_flag::gcToll, Leaving().is_toll);
        SetFlag(Node(), route_node_flag::gcSharpTurnAllowed, Leaving().allows_sharp_turns);
        SetFlag(Node(), route_node_flag::gcGuidanceAttribute4,
                (mStretch.at_next & gcKeepSegment) != 0);
        SetFlag(Node(), route_node_flag::gcGuidanceAttribute0,
                (mStretch.at_next & gcConnector) != 0);
    }

    Status_t FinishJunction() {
        UNT_TRY(mIsInSpan || mIsOnGoal ? Status_t::Ok : Refine());
        // Read before a merge, after which Node() is the node before.
        const bool hasManeuver = CodeOf(Node()) != NoManeuver;
        const bool isMerged = !mIsInSpan && MergeIfPlain(mPass, mIndex);
        mIndex -= isMerged;
        mCues.Attach(hasManeuver, isMerged);
        UNT_TRY(isMerged ? Status_t::Ok : StartLaneGuidance(mPass, mIndex));
        LeaveNode(isMerged);
        return Status_t::Ok;
    }

    Status_t Refine() {
        const bool hasPrevious = mPrevious < mIndex && !IsJump(mNodes[mPrevious]);
        const bool isCombined =
            hasPrevious && CombineWithPrevious(mStep, mNodes[mPrevious], Node());
        if (IsAnyOf(CodeOf(Node()), ExitRight, ExitLeft)) {
            mExits.Number(Node());
        }
        AnnounceChanges(mWa.cfg, mStep, Node());
        if (hasPrevious) {
            SkipNameOfConnector(mStep, mNodes[mPrevious], Node());
        }
        // A keep that was combined with the previous maneuver is not announced earlier as well.
        return IsKeep(CodeOf(Node())) && !isCombined ? AnnounceKeepEarly(mPass, mStep, mIndex)
                                                     : Status_t::Ok;
    }

    // One at which a road merely goes on in the next map.
    bool IsPassed() {
        const bool isSameRoad =
            mLinkBeyond != gcNone && mStep.topology.branch_count == 1 &&
            std::tie(Arriving().name, Arriving().kind, Arriving().speed_class) ==
                std::tie(Leaving().name, Leaving().kind, Leaving().speed_class);
        // At the first node mPrevious equals mIndex. It is thus not passed over, as no earlier
        // node could stand in for it.
        return mPrevious < mIndex &&
               (IsSeam(Node()) || (isSameRoad && Node().maneuver == NoManeuver));
    }

    // What the next node needs to know of this one. Those of a span are not for it to change.
    void LeaveNode(bool isMerged) {
        // A passed node leaves these values alone, so the next one is compared with the last real
        // junction. After a merge code and turn are cleared, but mPrevious stays, because the
        // merged node is gone.
        if (isMerged || !IsPassed()) {
            mStep.previous_code = isMerged || mIsInSpan ? NoManeuver : CodeOf(Node());
            mStep.previous_turn = isMerged ? 0 : TurnIn(Node().flags);
            mStep.previous_was_fork = mStep.topology.ramp_fork || mStep.topology.forced;
            mPrevious = isMerged ? mPrevious : mIndex;
        }
        if (!isMerged) {
            // The exchange resets mLeavesLinkEnd, which TakeLink does not set at a node without a
            // link.
            mStretchBeginsLink = std::exchange(mLeavesLinkEnd, false);
        }
        // Must be read before Arriving is overwritten, since a seam hands on the guidance it
        // arrived with.
        const std::uint8_t guidance = IsSeam(Node()) ? Arriving().guidance : mStretch.at_next;
        Arriving() = Leaving();
        Arriving().guidance = guidance;
    }

    Pass_t& mPass;
    rte_maneuver_wa_type& mWa;
    RouteEditor_t& mNodes;
    Jumps_t mJumps;
    JunctionCosts_t mCosts;
    Cues_t mCues;
    Tolls_t mTolls;
    ViewMarks_t mViews;
    LaneRuns_t mLanes;
    RoundaboutExits_t mExits;
    LoopGuard_t mGuard;

    std::size_t mIndex = 0, mPrevious = 0;  // between the two, the road only changes maps
    std::uint32_t mLinkBeyond = gcNone;     // by which the route came over a border
    Step_t mStep;
    MDB_ulnk_hdr_type mHeader;   // of the leaving link
    SegmentGuidance_t mStretch;  // to the next node
    bool mIsInSpan = false, mIsOnGoal = false, mCountsExits = false;
    bool mLeavesLinkEnd = false, mStretchBeginsLink = false;  // this node, and the one before
};

}  // namespace

}  // namespace guide

Status_t RTE_get_route_maneuvers(RTE_wa_type& wa, MDB_rte_type& route,
                                 const MDB_rte_goal_type& start,
                                 const MDB_rte_goal_type& destination, std::uint32_t solutionNode,
                                 std::byte* roomEnd, const MDB_rte_node_id_type* keep) {
    using namespace guide;
    route.guidance_record_count = 0;
    // Multiplied in 64 bits, so that a large heap does not wrap round to a small size.
    if (std::uint64_t{wa.list_mem.heap.block_count} * wa.list_mem.heap.block_size <
        gcManeuverScratchSize) {
        return Status_t::Full;
    }
    // Without nodes there is only a length to sum up, and Begin could not look at a first or last
    // node.
    if (route.node_count == 0) {
        return SumUpRoute(wa, route, start);
    }
    // Rounds the end down: with an alignment of 4, an end at 1007 becomes 1004. The editor and the
    // stores get the same rounded end.
    roomEnd -= reinterpret_cast<std::uintptr_t>(roomEnd) % alignof(Node_t);
    Pass_t pass{
        rte_maneuver_wa_type(wa), route, {route, roomEnd}, start, destination, solutionNode, keep};
    return Walk_t(pass).Run(roomEnd);
}

}  // namespace unt

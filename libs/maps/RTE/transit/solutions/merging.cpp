/*
 * Shortens a solution in place, in three passes over its nodes. The first joins the legs inside,
 * the second deals with the road to the destination, and the third, only for trips planned by
 * arrival, with the road from the origin. Where one would walk out and back on one road, CutDetour
 * takes the doubled stretch off the leg and the total walk, and its callers decide whether the
 * total time shrinks too.
 */
#include "RTE/transit/solutions/merging.h"

#include <algorithm>

#include "RTE/search/first_entries.h"
#include "RTE/transit/search/records.h"
#include "RTE/transit/solutions/solution.h"

namespace unt {
namespace {

using Node_t = _MDB_rte_multi_sol_node_type;
using TransitSolution_t = _MDB_rte_multi_sol_type;

// Links are numbered within a map, so both have to match.
bool IsSameRoad(const Node_t& a, const Node_t& b) {
    return a.leg_link == b.leg_link && a.leg_map == b.leg_map;
}

bool IsSameDirection(const Node_t& a, const Node_t& b) {
    return a.Has(transit_node_flag::gcDirection) == b.Has(transit_node_flag::gcDirection);
}

void AddLeg(const Node_t& more, Node_t& node) {
    node.leg_walk += more.leg_walk;
    node.leg_time += more.leg_time;
}

class Merger_t {
public:
    Merger_t(const _MDB_rte_multi_config_type& cfg, TransitSolution_t& solution)
        : mCfg(cfg), mSolution(solution) {}

    void Run(const MDB_rte_goal_type& origin) {
        // The passes look at a node and its neighbour. MergeLast may leave a single node, which is
        // why the count is read again below.
        if (mSolution.node_count > 1) {
            MergeInside();
            MergeLast();
        }
        if (mSolution.node_count > 1 && IsArriveBy(mCfg)) {
            MergeFirst(origin);
        }
    }

private:
    void MergeInside() {
        const std::span nodes = mSolution.Nodes();
        // Nodes are moved down over those taken out. `kept` never exceeds i, so nothing is
        // overwritten before it is read, and a change to `next` lasts because that node is still
        // to be moved.
        std::size_t kept = 1;
        for (std::size_t i = 1; i + 1 < nodes.size(); ++i) {
            Node_t &before = nodes[kept - 1], &next = nodes[i + 1];
            const Node_t& node = nodes[i];
            if (!node.IsRoad() || !IsSameRoad(before, node)) {
                nodes[kept++] = node;
            } else if (before.IsRoad() && node.maneuver == 0) {
                // A turn has to stay even on the same road, so only a node without a maneuver is
                // joined.
                AddLeg(node, before);
            } else if (!before.IsRoad() && !next.IsRoad() && !IsSameDirection(before, node)) {
                // The spared seconds are not taken off the total time here, unlike at either end
                // of the trip.
                CutDetour(node, before, &next);
            } else {
                nodes[kept++] = node;
            }
        }
        nodes[kept++] = nodes.back();
        mSolution.node_count = kept;
    }

    // The destination lies on the road of the station that one has left.
    void MergeLast() {
        const std::span nodes = mSolution.Nodes();
        Node_t& before = nodes[nodes.size() - 2];
        const Node_t& last = nodes.back();
        if (before.IsRoad() || !last.IsRoad() || !IsSameRoad(before, last)) {
            return;
        }
        if (IsSameDirection(before, last)) {
            AddLeg(last, before);
        } else {
            mSolution.total_time -= CutDetour(last, before, nullptr);
            // Leaving at a set time, one arrives earlier by what was spared. Planned by arrival,
            // that time stays.
            if (!IsArriveBy(mCfg)) {
                mSolution.SetArrival(Moment_t{mCfg.depart_date, mCfg.depart_time} +
                                     mSolution.total_time / 60);
            }
        }
        --mSolution.node_count;
        // The access is now the last node and needs a time; it is the arrival less the walk that
        // is left.
        before.SetMoment(mSolution.Arrival() - MinutesFor(before.leg_time));
    }

    // The origin lies on the road of the first station. Arriving by a time, the search has gone to
    // the road's end all the same, because its sides only meet there.
    void MergeFirst(const MDB_rte_goal_type& origin) {
        const std::span nodes = mSolution.Nodes();
        const Node_t& first = nodes.front();
        const bool isA = IsEndA(origin, first.road_node);
        const std::uint32_t metres = origin.DistanceTo(isA) / gcSemicirclesPerMetre;
        // Stands for the walk from the origin to the road's end, which has no node of its own. It
        // is only used for the calculation and then dropped.
        Node_t start{.leg_link = origin.net_ofs,
                     .leg_map = origin.map_id,
                     .node_flags = isA ? 0 : transit_node_flag::gcDirection,
                     .leg_time = SpeedsOf(mCfg)[gcWalkingMode].SecondsFor(metres),
                     .leg_walk = metres};
        if (first.IsRoad() && !nodes[1].IsRoad() && IsSameRoad(start, first) &&
            !IsSameDirection(start, first)) {
            mSolution.total_time -= CutDetour(first, start, &nodes[1]);
            // The solution now begins one node further into the same memory.
            mSolution.nodes = &nodes[1];
            --mSolution.node_count;
        }
    }

    // From `before` one would walk to `turn` and then back on the same road, perhaps past `before`.
    // Answers how many seconds that spares. An access that is now reached or left in the other
    // direction lies on the other side.
    std::uint32_t CutDetour(const Node_t& turn, Node_t& before, Node_t* next) {
        // With 50 metres out and 120 back, the 50 are walked twice: 100 are spared and 70 remain,
        // past the start and in the other direction. Twice the shorter leg is never more than the
        // sum, so the walk can't drop below zero.
        const bool goesPast = turn.leg_walk > before.leg_walk;
        const std::uint32_t metres = 2 * std::min(turn.leg_walk, before.leg_walk);
        AddLeg(turn, before);
        // Seconds are rounded apart from those of the legs, so they are limited to what the leg
        // has.
        const std::uint32_t seconds =
            std::min(SpeedsOf(mCfg)[gcWalkingMode].SecondsFor(metres), before.leg_time);
        before.leg_walk -= metres;
        before.leg_time -= seconds;
        mSolution.total_walk -= metres;
        // Walking past `before` means leaving it the other way but reaching `next` as planned.
        // Otherwise one leaves as planned and comes to `next` from the other side.
        if (goesPast) {
            before.node_flags ^= transit_node_flag::gcDirection;
            before.FlipAccessSide();
        } else if (next != nullptr) {
            next->FlipAccessSide();
        }
        return seconds;
    }

    const _MDB_rte_multi_config_type& mCfg;
    TransitSolution_t& mSolution;
};

}  // namespace

void MergePlainNodes(const _MDB_rte_multi_config_type& cfg, const MDB_rte_goal_type& origin,
                     TransitSolution_t& solution) {
    Merger_t(cfg, solution).Run(origin);
}

}  // namespace unt

/*
 * Turns the two halves of a found way into one list of nodes in travelling order, with times of
 * the day, in the caller's memory. Each half lists its entries from the meeting place back to
 * where its side began, so the half from the origin is read backwards and the other forwards.
 * Build() does this for both kinds of trip; then the forward function counts the times on from the
 * departure, and the reverse one counts them back from the arrival. Scheduled departures are
 * looked up after that, if the transit file has schedules.
 */
#include "RTE/transit/solutions/builders.h"

#include <iterator>
#include <optional>
#include <span>

#include "RTE/maps/map_cache.h"
#include "RTE/memory/carver.h"
#include "RTE/records/entries.h"
#include "RTE/transit/search/found_way.h"
#include "RTE/transit/search/records.h"
#include "RTE/transit/solutions/departures.h"
#include "RTE/transit/solutions/solution.h"

namespace unt {
namespace {

using Entry_t = _rte_multi_entry_type;
using Node_t = _MDB_rte_multi_sol_node_type;
using Nodes_t = std::span<Node_t>;
using TransitSolution_t = _MDB_rte_multi_sol_type;

// The way in the order of travelling. The place where the halves meet counts with the second.
struct Halves_t {
    // Neither may be empty, as both begin with the entry at the meeting place.
    const HalfWay_t &from_origin, &to_destination;

    // Six entries and two make seven nodes, because the shared one counts once.
    std::size_t NodeCount() const { return from_origin.size() - 1 + to_destination.size(); }
};

bool IsAccess(const Entry_t& entry) {
    return entry.Kind() == TransitPlace_t::WayIn || entry.Kind() == TransitPlace_t::WayOut;
}

Status_t SetPlace(_RTE_multimodal_wa_type& wa, const Entry_t& entry, Node_t& node) {
    const unsigned nodeBits = NodeBitsOf(*wa.config);
    const MDB_rte_map_nod_info_type* const map =
        rte_get_map_cache_node(wa.map_cache, MapIndexOf(entry.node_key, nodeBits));
    if (map == nullptr) {
        return Status_t::Failure;
    }
    const std::uint32_t id = NodeIndexOf(entry.node_key, nodeBits);
    (entry.Kind() == TransitPlace_t::Road ? node.road_node : node.transit_place) = id;
    node.leg_map = map->map_id;
    // Assigns the flags afresh, so SetPlace() has to run before SetLeg(), which adds its own to
    // them.
    node.node_flags = IsAccess(entry) ? transit_node_flag::gcIsAccess : 0;
    return Status_t::Ok;
}

// `reached` is the place that the search has come to over the leg, and `from` where it came from;
// null for the point at which a side began.
void SetLeg(const Entry_t& reached, const Entry_t* from, bool direction, Node_t& node) {
    node.leg_link = reached.via_key;
    node.leg_mode = reached.mode_index;
    node.leg_speed_class = reached.speed_class;
    // Entries count from the start of their side, so a leg is the difference of two: 330 less 30
    // makes 300. Without `from` the leg is the stretch between the side's starting point and its
    // first entry, and takes the whole amount.
    node.leg_time = reached.elapsed - (from != nullptr ? from->elapsed : 0);
    node.leg_walk = reached.walk_distance - (from != nullptr ? from->walk_distance : 0);
    node.node_flags |= (direction ? transit_node_flag::gcDirection : 0) |
                       (reached.last_departure ? transit_node_flag::gcLastDeparture : 0);
}

// The side of the road on which an access lies is known of the access, or of the road next to it on
// the way to the meeting. `node` is that of the first entry.
void MarkAccessSides(const HalfWay_t& half, auto node) {
    // Carried from entry to entry until an access takes it, and then cleared, so that the next
    // access doesn't inherit it.
    std::optional<bool> side;
    for (const Entry_t& entry : half) {
        if (entry.access_side_known) {
            side = entry.access_side;
        }
        if (IsAccess(entry) && side) {
            node->transit_code |= transit_code::gcSideKnown | (*side ? transit_code::gcSide : 0);
            side.reset();
        }
        ++node;
    }
}

Status_t FillNodes(_RTE_multimodal_wa_type& wa, const Halves_t& way, Nodes_t nodes) {
    const HalfWay_t &first = way.from_origin, &second = way.to_destination;
    const std::size_t meeting = first.size() - 1;
    // A node holds the leg that leaves it, but the leg's data lie in the entry that the search
    // reached over it. This half was searched in the direction of travel, so the node of first[i]
    // takes its leg from first[i - 1]. Entry 0, the meeting place, gets its node from the second
    // half.
    for (std::size_t i = meeting; i > 0; --i) {
        Node_t& node = nodes[meeting - i];
        UNT_TRY(SetPlace(wa, first[i], node));
        SetLeg(first[i - 1], &first[i], first[i - 1].direction, node);
    }
    // This half was searched against the direction of travel, so a node's place and leg come from
    // the same entry and the direction is turned round. The last entry has no next one; its leg
    // leads to the end of the trip.
    for (std::size_t i = 0; i < second.size(); ++i) {
        Node_t& node = nodes[meeting + i];
        UNT_TRY(SetPlace(wa, second[i], node));
        SetLeg(second[i], i + 1 < second.size() ? &second[i + 1] : nullptr, !second[i].direction,
               node);
    }
    // Both passes begin at the meeting node. This one runs from there back to the first node, in
    // step with the entries.
    MarkAccessSides(first, std::make_reverse_iterator(nodes.begin() + meeting + 1));
    MarkAccessSides(second, nodes.begin() + meeting);
    return Status_t::Ok;
}

// Puts the solution into the caller's memory, still without times of the day.
Status_t Build(_RTE_multimodal_wa_type& wa, const FoundWay_t& found, const Halves_t& way) {
    Carver_t carver(wa.free_memory);
    const std::span solutions = carver.Array<TransitSolution_t>(1);
    const Nodes_t nodes = carver.Array<Node_t>(way.NodeCount());
    // One check covers both arrays. The fields of `wa` are set only further down, so after a
    // failure it still has its former solution, count and free memory.
    UNT_TRY(carver.Status() == Status_t::Ok ? FillNodes(wa, way, nodes) : Status_t::Failure);

    const Entry_t &timed = found.timed.front(), &walking = found.walking.front();
    TransitSolution_t& solution = solutions.front();
    solution.total_time = std::uint32_t{timed.elapsed} + walking.elapsed;
    solution.total_walk = std::uint32_t{timed.walk_distance} + walking.walk_distance;
    // The last timed entry is the one nearest that side's start: the origin for a departure, the
    // destination for an arrival.
    solution.start_time = found.timed.back().elapsed;
    solution.start_walk = found.timed.back().walk_distance;
    solution.no_schedules = !wa.multimodal_wa.HasSchedules();
    solution.sol_transfers = timed.transfers;
    solution.node_count = nodes.size();
    solution.nodes = nodes.data();
    wa.solutions = &solution;
    wa.solution_count = 1;
    wa.free_memory = carver.Rest();
    return Status_t::Ok;
}

// Each time is rounded up from the running sum of seconds, so the roundings don't add up. With 30
// seconds to the first node and a leg of 300, the first two nodes come 1 and 6 minutes after the
// departure.
void SetTimesFrom(const Moment_t& departure, std::uint32_t secondsToFirst, Nodes_t nodes) {
    std::uint64_t elapsed = secondsToFirst;
    for (Node_t& node : nodes) {
        node.SetMoment(departure + MinutesFor(elapsed));
        elapsed += node.leg_time;
    }
}

void SetTimesUpTo(const Moment_t& arrival, Nodes_t nodes) {
    // The seconds between the end of the current node's leg and the arrival.
    std::uint64_t rest = 0;
    for (std::size_t i = nodes.size(); i-- > 0;) {
        Node_t& node = nodes[i];
        // The search has let rides leave at whole minutes.
        const bool isRide = i + 1 < nodes.size() && IsRide(node, nodes[i + 1]);
        // Rounding the ride by itself can put it a minute earlier. With 330 seconds behind it and
        // 450 on board, 6 + 8 makes 14 minutes before the arrival, where 780 seconds in one would
        // make 13.
        node.SetMoment(arrival - (isRide ? MinutesFor(rest) + MinutesFor(node.leg_time)
                                         : MinutesFor(rest + node.leg_time)));
        rest += node.leg_time;
    }
}

// Arriving by a time, one waits behind each ride. Behind the last there is nothing to wait for.
void ShortenLastRide(const _RTE_multimodal_adj_type& ride, TransitSolution_t& solution) {
    const Nodes_t nodes = solution.Nodes();
    std::size_t last = nodes.size() - 1;
    while (last > 0 && !IsRide(nodes[last - 1], nodes[last])) {
        --last;
    }
    // The departure that was looked up has to be for this very ride, by its target stop and its
    // link. Otherwise, or when the way has no ride, the times stay as they are.
    if (last == 0 || ride.target != nodes[last].transit_place ||
        ride.link != nodes[last - 1].leg_link) {
        return;
    }
    const std::uint32_t seconds = ride.wait + ride.time;
    std::uint32_t& legTime = nodes[last - 1].leg_time;
    // For a shorter ride the unsigned difference wraps round, and the sum wraps back to the right
    // total: 1610 seconds with a leg of 900 cut to 420 become 1130.
    solution.total_time += seconds - legTime;
    legTime = seconds;
}

}  // namespace

Status_t rte_multimodal_process_forward_solution(_RTE_multimodal_wa_type& wa,
                                                 const FoundWay_t& way) {
    UNT_TRY(Build(wa, way, {way.timed, way.walking}));
    const _MDB_rte_multi_config_type& cfg = *wa.config;
    TransitSolution_t& solution = *wa.solutions;
    const Nodes_t nodes = solution.Nodes();
    const Moment_t departure{cfg.depart_date, cfg.depart_time};
    solution.SetArrival(departure + solution.total_time / 60);
    SetTimesFrom(departure, solution.start_time, nodes);
    if (solution.Arrival().IsBefore(nodes.back().Moment())) {
        nodes.back().SetMoment(
            solution.Arrival());  // that is rounded down, and the nodes' times up
    }
    // A look-up that fails doesn't fail the solution, which then keeps the times counted above.
    if (wa.multimodal_wa.HasSchedules()) {
        (void)rte_multimodal_get_departure_times(cfg, wa.multimodal_wa, nodes);
    }
    return Status_t::Ok;
}

Status_t rte_multimodal_process_reverse_solution(_RTE_multimodal_wa_type& wa,
                                                 const FoundWay_t& way) {
    UNT_TRY(Build(wa, way, {way.walking, way.timed}));
    const _MDB_rte_multi_config_type& cfg = *wa.config;
    TransitSolution_t& solution = *wa.solutions;
    const Nodes_t nodes = solution.Nodes();
    // One fewer than the entries, because the meeting node belongs to the other half.
    for (Node_t& node : nodes.first(way.walking.size() - 1)) {
        node.node_flags |= transit_node_flag::gcOriginHalf;
    }
    const Moment_t arrival{cfg.arrive_date, cfg.arrive_time};
    solution.SetArrival(arrival);
    SetTimesUpTo(arrival, nodes);
    if (wa.multimodal_wa.HasSchedules()) {
        _RTE_multimodal_adj_type last;
        (void)rte_multimodal_get_departure_times(cfg, wa.multimodal_wa, nodes, &last);
        // Has to follow SetTimesUpTo(). Counting back over a leg already shortened would move the
        // ride's departure, and the nodes before it, to later times.
        ShortenLastRide(last, solution);
    }
    return Status_t::Ok;
}

}  // namespace unt

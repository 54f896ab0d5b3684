/*
 * Goes once over the nodes of a solution and works out from the neighbours of each stop and access
 * what happens there. Rides before and after decide between boarding, alighting and changing;
 * between two rides FindChange compares the lines of their strands. A failed lookup ends the pass,
 * and the nodes before it keep their new codes.
 */
#include "RTE/transit/solutions/transit_codes.h"

#include "RTE/transit/solutions/departures.h"
#include "RTE/transit/tables/strands.h"

namespace unt {
namespace {

using Node_t = _MDB_rte_multi_sol_node_type;
using transit_code::Maneuver_t;

// With a longer wait a change of strands counts as one of vehicles, even on the same line.
constexpr std::uint32_t cSecondsOnBoard = 300;

// Only the low four bits change, so what is known of the side stays: 0x35 with Board becomes 0x34.
void SetCode(Node_t& node, Maneuver_t code) {
    node.transit_code = (node.transit_code & ~transit_code::gcManeuver) | code;
}

// Between two rides.
Status_t FindChange(const _MDB_multi_nod_wa_type& tables, const Node_t& before, const Node_t& node,
                    Maneuver_t& code) {
    const std::uint32_t from = before.leg_link, to = node.leg_link;
    code = Maneuver_t::StayOnBoard;
    // On the same strand the wait does not matter, and no line has to be read.
    if (from == to) {
        return Status_t::Ok;
    }
    MDB_multi_line_info_type fromLine, toLine;
    UNT_TRY(FindLineOf(from, tables, fromLine));
    UNT_TRY(FindLineOf(to, tables, toLine));
    // On one line a wait of 299 seconds still counts as staying on board, and one of 300 as a
    // transfer.
    if (fromLine.line != toLine.line || node.leg_wait >= cSecondsOnBoard) {
        code = Maneuver_t::Transfer;
    }
    return Status_t::Ok;
}

}  // namespace

Status_t SetTransitCodes(const _MDB_multi_nod_wa_type& tables, std::span<Node_t> nodes) {
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        Node_t& node = nodes[i];
        const bool comesFromStop = i > 0 && nodes[i - 1].IsStop();
        const bool goesToStop = i + 1 < nodes.size() && nodes[i + 1].IsStop();
        // From stop to stop one may also walk.
        const bool comesByRide = i > 0 && IsRide(nodes[i - 1], node);
        const bool leavesByRide = i + 1 < nodes.size() && IsRide(node, nodes[i + 1]);
        if (!node.IsRoad()) {
            node.maneuver = Node_t::cNoManeuver;
        }
        // An access between two stops counts as an exit, as this case comes first. The flip is a
        // toggle, so a second pass over the same nodes would turn a known side back.
        if (node.IsAccess() && comesFromStop) {
            SetCode(node, Maneuver_t::LeaveStation);
            node.FlipAccessSide();
        } else if (node.IsAccess() && goesToStop) {
            SetCode(node, Maneuver_t::EnterStation);
        } else if (node.IsStop() && comesByRide && leavesByRide) {
            Maneuver_t code{};
            UNT_TRY(FindChange(tables, nodes[i - 1], node, code));
            SetCode(node, code);
        } else if (node.IsStop()) {
            // Reached only without a ride on at least one side. The middle one of three stops
            // joined by walks gets StayOnBoard, while a first stop gets StartAtStop only if no
            // ride leaves it.
            const bool walksPast = comesFromStop && goesToStop && !comesByRide;
            SetCode(node, leavesByRide ? Maneuver_t::Board
                          : i == 0     ? Maneuver_t::StartAtStop
                          : walksPast  ? Maneuver_t::StayOnBoard
                                       : Maneuver_t::Alight);
        }
    }
    return Status_t::Ok;
}

}  // namespace unt

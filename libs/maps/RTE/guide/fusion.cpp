/*
 * Rewrites the maneuvers of neighbouring route nodes so that turns made as one are announced as
 * one. FuseManeuvers() goes over the route several times: for U-turns, turns through a connector,
 * jogs, keeps before a turn and junction views. The order matters, because each pass works on the
 * codes that the earlier ones left. MarkTurnsOfBaseMap() is a separate step that turns plain and
 * sharp turns onto or off fast roads into a maneuver of their own.
 */
#include "RTE/guide/fusion.h"

#include "RTE/guide/walk/stretches.h"

namespace unt::guide {

namespace {

// Metres.
constexpr std::uint32_t gcAcrossMedian = 30, gcLongestConnector = 99, gcKeepBeforeTurn = 60,
                        gcViewBeforeTurn = 50;

bool IsFusible(const Node_t& a, const Node_t& b) {
    return !IsInSpan(a) && HasLink(a) && HasLink(b) && !IsJump(a) && !IsJump(b);
}

// The first node speaks for both, and the second falls silent.
void Fuse(Node_t& a, Node_t& b, Code_t code) {
    SetJointCode(a, code);
    SetCode(b, NoManeuver, gcTopBits);
}

// From arriving at a node to leaving the next.
Status_t JointTurn(Pass_t& pass, std::size_t index, std::uint8_t& turn) {
    // Bearings are in 1/256 of a turn and the difference wraps in eight bits: arriving at 250 and
    // leaving at 10 gives 16, to the right. Values above 128 are to the left.
    std::uint8_t in = 0;
    UNT_TRY(get_outgoing_bearing(pass, index, false, in));
    UNT_TRY(get_outgoing_bearing(pass, index + 1, true, turn));
    turn -= in;
    return Status_t::Ok;
}

bool IsAboutBack(std::uint8_t turn) {
    // At least 157.5 degrees, so up to 22.5 short of a full reversal on either side.
    return Deviation(turn) >= 112;
}

Status_t FuseUTurn(Pass_t& pass, std::size_t index) {
    Node_t &a = pass.nodes[index], &b = pass.nodes[index + 1];
    // Where sharp turns are allowed, the bearings decide, whatever the distance. If they show no
    // reversal, the test for a median below still applies.
    if (std::uint8_t turn = 0;
        pass.mwa.cfg.uturn_exempt && Has(a, route_node_flag::gcSharpTurnAllowed)) {
        UNT_TRY(JointTurn(pass, index, turn));
        if (IsAboutBack(turn)) {
            Fuse(a, b, UTurn);
            a.maneuver |= Has(a, route_node_flag::gcGuidanceAttribute0) ? 0 : gcFoundByHeading;
            return Status_t::Ok;
        }
    }

    // The two turns are added: 70 and 60 make 130, almost half a turn.
    if (Link_t link;
        a.distance <= gcAcrossMedian && IsAboutBack(TurnIn(a.flags) + TurnIn(b.flags))) {
        UNT_TRY(open_maneuver_map(pass.mwa, b.map_id));
        // One of the two must cross the oncoming traffic: left where one drives on the right.
        // Otherwise the link is not read and keeps its initial values.
        if (IsAnyOf(pass.mwa.DrivesOnLeft() ? Right : Left, CodeOf(a), CodeOf(b))) {
            UNT_TRY(DescribeLink(pass.mwa, b.link_id, DirectionOf(b), link));
        }
        if (link.is_carriageway) {
            Fuse(a, b, UTurn);
        }
    }

    return Status_t::Ok;
}

Status_t FuseTurnThroughConnector(Pass_t& pass, std::size_t index) {
    Node_t &a = pass.nodes[index], &b = pass.nodes[index + 1];
    if (!pass.mwa.cfg.uturn_exempt || a.distance > gcLongestConnector ||
        !Has(a, route_node_flag::gcGuidanceAttribute4) ||
        !(Within(CodeOf(a), SlightRight, ViewOnly) || IsKeep(CodeOf(a)))) {
        return Status_t::Ok;
    }
    std::uint8_t turn = 0;
    UNT_TRY(JointTurn(pass, index, turn));
    UNT_TRY(open_maneuver_map(pass.mwa, b.map_id));
    // Between 67.5 and 135 degrees, and towards the side that one drives on. Where that is the
    // right, a turn of 60 becomes a Right, while one of 200 is left alone.
    if (Within(Deviation(turn), 48, 96) && (turn > 128) == pass.mwa.DrivesOnLeft()) {
        Fuse(a, b, turn < 128 ? Right : Left);
    }
    return Status_t::Ok;
}

bool FuseJog(Node_t& a, Node_t& b) {
    const std::uint8_t first = TurnIn(a.flags);
    // The second turn undoes the first: 40 and then 220 add up to 260, which wraps to 4. Such a
    // pair becomes a single keep to the side of the first turn.
    const bool isJog = !IsInSpan(a) && Has(a, route_node_flag::gcGuidanceAttribute0) &&
                       a.distance <= gcAcrossMedian && Deviation(first + TurnIn(b.flags)) < 16 &&
                       Within(Deviation(first), 1, 79);
    const Code_t keep = first < 128 ? KeepRight : KeepLeft;
    if (!isJog || !IsAnyOf(CodeOf(a), keep, first < 128 ? Right : Left) ||
        CodeOf(b) != (first < 128 ? Left : Right)) {
        return false;
    }
    SetJointCode(a, keep);
    SetCode(b, NoManeuver);
    return true;
}

void DropKeepBeforeTurn(RouteEditor_t& nodes, std::size_t turn) {
    const Code_t keep = CodeOf(nodes[turn]) == Right ? KeepRight : KeepLeft;
    std::uint64_t metres = 0;
    // Each node's distance leads to the next one, so the sum is the way to the turn. With 25 and
    // 30 m the second node back is still looked at; another 10 m make 65 and end the search.
    for (std::size_t i = turn; i-- > 0 && (metres += nodes[i].distance) <= gcKeepBeforeTurn;) {
        if (CodeOf(nodes[i]) != NoManeuver && !IsSeam(nodes[i])) {
            // The nearest maneuver ends the search even if it stays. It is cleared only if it is a
            // keep to the side of the turn and outside a span.
            nodes[i].maneuver =
                CodeOf(nodes[i]) == keep && !IsInSpan(nodes[i]) ? 0 : nodes[i].maneuver;
            return;
        }
    }
}

// A maneuver within the same junction moves to the view. Answers the last node that it looked at.
std::size_t AnnounceView(RouteEditor_t& nodes, std::size_t view) {
    nodes[view].maneuver = ViewOnly;
    std::size_t i = view;
    for (std::uint64_t metres = 0;
         !nodes.IsLast(i) && Has(nodes[i], route_node_flag::gcGuidanceAttribute0);) {
        metres += nodes[i].distance;
        Node_t& node = nodes[++i];
        if (CodeOf(node) != NoManeuver) {
            // A maneuver that is too far off, has a view of its own or is a jump stays where it
            // is, and the view is announced alone.
            if (metres <= gcViewBeforeTurn && !Has(node, route_node_flag::gcJunctionView) &&
                !IsJump(node)) {
                Fuse(nodes[view], node, CodeOf(node));
            }
            break;
        }
    }

    return i;
}

}  // namespace

Status_t FuseManeuvers(Pass_t& pass) {
    RouteEditor_t& nodes = pass.nodes;
    if (pass.mwa.IsPedestrian()) {
        return Status_t::Ok;
    }
    // The whole route is searched for U-turns before any pair can be taken for a turn through a
    // connector.
    for (const auto fuse : {FuseUTurn, FuseTurnThroughConnector}) {
        for (std::size_t i = 0; i + 1 < nodes.size(); ++i) {
            UNT_TRY(IsFusible(nodes[i], nodes[i + 1]) ? fuse(pass, i) : Status_t::Ok);
        }
    }

    for (std::size_t i = 0; i + 1 < nodes.size(); ++i) {
        // A fused jog counts as 1 and skips its second node, which must not start another pair.
        i += FuseJog(nodes[i], nodes[i + 1]);
    }
    for (std::size_t i = 1; i < nodes.size(); ++i) {
        if (IsAnyOf(CodeOf(nodes[i]), Right, Left)) {
            DropKeepBeforeTurn(nodes, i);
        }
    }

    for (std::size_t i = 0; i < nodes.size() && !pass.mwa.cfg.attr_enable[NoViewOnly]; ++i) {
        if (CodeOf(nodes[i]) == NoManeuver && !IsInSpan(nodes[i]) &&
            Has(nodes[i], route_node_flag::gcJunctionView)) {
            // Goes on behind the last node looked at, so a maneuver just moved to the view is not
            // visited again.
            i = AnnounceView(nodes, i);
        }
    }

    return Status_t::Ok;
}

Status_t MarkTurnsOfBaseMap(Pass_t& pass) {
    constexpr std::uint8_t cFastClass = 5;
    // The first node has no link before it to compare with.
    for (std::size_t i = 1; i < pass.nodes.size(); ++i) {
        Node_t& node = pass.nodes[i];
        if (!IsAnyOf(CodeOf(node), Right, SharpRight, SharpLeft, Left) || IsInSpan(node) ||
            !pass.mwa.IsBaseMap(node.map_id) || !pass.ArrivesByLink(i) || !HasLink(node)) {
            continue;
        }
        Link_t in, out;
        UNT_TRY(open_maneuver_map(pass.mwa, node.map_id));
        UNT_TRY(DescribeLink(pass.mwa, pass.nodes[i - 1].link_id, false, in));
        UNT_TRY(DescribeLink(pass.mwa, node.link_id, false, out));
        if (in.speed_class >= cFastClass || out.speed_class >= cFastClass) {
            // Replaces the whole maneuver, side included. Arriving at class 5 is fast enough for
            // the new code, but the extra flag takes a class above 5.
            node.maneuver = FastRoadTurn | (in.speed_class > cFastClass ? gcFromVeryFastRoad : 0);
        }
    }

    return Status_t::Ok;
}

}  // namespace unt::guide

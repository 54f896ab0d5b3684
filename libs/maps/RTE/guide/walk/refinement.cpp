/*
 * Adjusts the maneuver of a node by what comes before and after it. RefineClassified and
 * AnnounceChanges write to the node alone, while CombineWithPrevious can move a joint maneuver to
 * one of two nodes and clear the other. RoundaboutExits_t gathers exits over several nodes until
 * Number turns them into a code and starts again. Turns are bytes of which 256 make a circle:
 * below 128 is to the right, above it to the left. The step holds copies of the previous code and
 * turn, which stay readable while the nodes change.
 */
#include "RTE/guide/walk/refinement.h"

#include <algorithm>

#include "UNT/nearest/road_rules.h"
#include "UNT/road/estimates.h"

namespace unt::guide {

namespace {

// A keep is given only if ramps lie on one side alone and the previous turn went to that side; it
// then leads away from them. A turn of exactly 128 has no side and gives none.
Code_t KeepAfterRamp(const Step_t& step) {
    const rte_topology_type& t = step.topology;
    if (t.left.ramps > 0 && t.right.ramps == 0 && step.previous_turn > 128) {
        return KeepRight;
    }
    return t.left.ramps == 0 && t.right.ramps > 0 && step.previous_turn < 128 ? KeepLeft
                                                                              : NoManeuver;
}

bool IsRampOnLeft(const rte_topology_type& t, std::uint8_t turn) {
    // With an ordinary road on the right, a left side without one is enough, or else the turn
    // decides. Otherwise the ramp is on the left only if the left has no roads at all.
    if (t.right.ramps < t.right.all) {
        return t.left.ramps >= t.left.all || turn > 128;
    }
    return t.left.all == 0 && (t.right.all == 0 ? turn > 128 : t.same_bearing.all == 0);
}

bool IsExit(const Link_t& from, std::uint8_t turn) {
    // 32 steps are 45 degrees. From speed class 5 on, a road class of 3 makes up for a sharper
    // turn, in class 4 it does not, and below that nothing counts as an exit.
    const bool isGentle = Deviation(turn) <= 32;
    return from.speed_class >= 5 ? isGentle || from.road_class >= 3
                                 : from.speed_class == 4 && from.road_class >= 2 && isGentle;
}

bool IsToRight(Code_t code) {
    return IsAnyOf(code, SlightRight, Right, SharpRight, KeepRight);
}

bool IsToLeft(Code_t code) {
    return IsAnyOf(code, SlightLeft, Left, SharpLeft, KeepLeft);
}

bool IsPlainTurn(Code_t code) {
    return code < TakeRamp || IsKeep(code);
}

Code_t WithoutSlight(Code_t code) {
    return IsAnyOf(code, SlightRight, KeepRight) ? Right
           : IsAnyOf(code, SlightLeft, KeepLeft) ? Left
                                                 : code;
}

Code_t FirstTurnOf(std::uint8_t turn, std::uint8_t otherwise) {
    // A bend of less than 16 steps, or 22.5 degrees, says too little: of 10 and 60, the 60 is
    // classified.
    return rte_get_turn_maneuver(Deviation(turn) >= 16 ? turn : otherwise);
}

// The previous node gets the maneuver of both.
bool Combine(Code_t code, Node_t& previous, Node_t& node) {
    // Both reads must come before the codes change: the ramp's upper bits are lost with the node's
    // maneuver, and its side follows from the previous code.
    if (code == TakeRamp) {
        previous.maneuver |=
            (node.maneuver & gcUpperBits) | (IsToLeft(CodeOf(previous)) ? gcRampOnLeft : 0);
    }
    SetJointCode(previous, IsKeep(code) ? code : WithoutSlight(code));
    node.maneuver = NoManeuver;
    return true;
}

bool CombineTurns(const Step_t& step, Node_t& previous, Node_t& node) {
    constexpr int cWidestTurn = 79;
    const Code_t before = step.previous_code, code = CodeOf(node);
    if (step.passage.arriving.IsRamp() && step.passage.leaving.IsRamp()) {
        return false;
    }
    if (IsAnyOf(before, ExitRight, ExitLeft, LateExitRight, LateExitLeft) ||
        (code == TakeRamp && Within(before, Right, Left))) {
        return Combine(before, previous, node);
    }
    // After a keep, the entry stays a maneuver of its own, and a keep to the side on which one
    // drives anyway is dropped.
    if (code == EnterRoundabout && IsKeep(before)) {
        if (before == (step.drives_on_left ? KeepLeft : KeepRight)) {
            SetJointCode(previous, NoManeuver);
        }
        return false;
    }

    if (!IsPlainTurn(code)) {
        return IsPlainTurn(before) && Combine(code, previous, node);
    }
    // Two turns become one only on the same side and with at most 79 steps each, about 111
    // degrees. Angles of 40 and 50 pass, 40 and 216 do not, as 216 is 40 to the left.
    const std::uint8_t first = step.previous_turn, second = step.passage.turn;
    const bool sameSide =
        (IsToRight(before) && IsToRight(code)) || (IsToLeft(before) && IsToLeft(code));
    const bool bothGentle = Deviation(first) <= cWidestTurn && Deviation(second) <= cWidestTurn &&
                            (first < 128) == (second < 128);
    return sameSide && bothGentle && Combine(code, previous, node);
}

// A ramp that is over so soon is no more than a turn.
void CombineWithRampEnd(const Step_t& step, Node_t& previous, Node_t& node) {
    if (!step.previous_was_fork && !step.passage.arriving.has_sign) {
        const Code_t before = step.previous_code;
        SetJointCode(previous, WithoutSlight(IsKeep(before) ? before
                                                            : FirstTurnOf(step.previous_turn,
                                                                          step.passage.turn)));
        node.maneuver = NoManeuver;
    }
}

// A ring goes on along its link, or where that ends, along the next one.
Status_t FindHeadingOfRing(rte_maneuver_wa_type& mwa, const Link_t& ring, std::uint8_t& heading) {
    if (const Adj_t* const onward = FindAdjacency(mwa.Adjs(), ring.link_id, ring.direction)) {
        heading = onward->heading;
        return Status_t::Ok;
    }
    // The ring's link ends here. Straight on from it is the heading unless another link of the
    // ring may be entered.
    const Adj_t* const back = FindAdjacency(mwa.Adjs(), ring.link_id, !ring.direction);
    heading = back != nullptr ? Reversed(back->heading) : 0;
    for (const Adj_t& adj : AllAdjs(mwa)) {
        Link_t link;
        UNT_TRY(DescribeLink(mwa, adj.link_id, adj.Direction(), link));
        if (link.IsRoundabout() && adj.link_id != ring.link_id && MayEnter(mwa.cfg, adj)) {
            heading = adj.heading;
            break;
        }
    }
    return Status_t::Ok;
}

// The way that the route takes always counts.
bool IsWayOut(const rte_maneuver_wa_type& mwa, const Adj_t& branch, const Link_t& taken) {
    return MayEnter(mwa.cfg, branch) &&
           (branch.link_id == taken.link_id ||
            !IsVehicleAmong(mwa.cfg, branch.AccessClasses(), mwa.map.nod_wa.access_mask));
}

}  // namespace

void RefineClassified(const MDB_rte_cfg_type& cfg, const Step_t& step,
                      std::uint32_t previousDistance, Node_t& node) {
    constexpr std::uint32_t cMetresAfterRamp = 499;
    const Passage_t& passage = step.passage;
    const Code_t code = CodeOf(node);
    if (step.topology.toll_booth) {
        SetCode(node, TollBooth);
    } else if (code == NoManeuver && step.previous_code == LeaveRamp) {
        if (!cfg.attr_enable[NoKeepAfterRamp] && MetresOf(previousDistance) <= cMetresAfterRamp) {
            SetCode(node, KeepAfterRamp(step));
        }
    } else if (code == Straight && passage.leaving.IsRamp()) {
        const bool stays =
            IsAnyOf(step.previous_code, NoManeuver, LeaveRamp) || passage.arriving.guidance == 0;
        SetCode(node, stays ? Straight | gcStayOnRamp : NoManeuver);
    } else if (code == TakeRamp) {
        node.maneuver |= (IsRampOnLeft(step.topology, passage.turn) ? gcRampOnLeft : 0) |
                         (IsExit(passage.arriving, passage.turn) ? gcRampIsExit : 0);
    }
}

bool CombineWithPrevious(const Step_t& step, Node_t& previous, Node_t& node) {
    const Link_t& between = step.passage.arriving;
    const Code_t before = step.previous_code, code = CodeOf(node);
    if ((between.guidance == 0 && step.passage.leaving.has_sign) ||
        IsAnyOf(before, NoManeuver, EnterRoundabout, RoadChange)) {
        return false;
    }
    // Both codes stay as they are here. The answer still joins the nodes unless the link is a
    // named ordinary road.
    if (between.guidance == 0 || (between.IsNamed() && !between.IsRamp())) {
        return !between.IsNamed() || between.IsRamp();
    }
    bool belongTogether = between.IsNamed();
    if (before == Straight) {
        if (code != NoManeuver) {
            previous.maneuver = gcSkipName;
            belongTogether = true;
        }
    } else if (code == LeaveRamp) {
        CombineWithRampEnd(step, previous, node);
    } else if (before == LeaveRamp) {
        // The end of the ramp is told at this node instead, by its own turn or, if that is nearly
        // straight, by the one before.
        SetJointCode(previous, NoManeuver);
        SetCode(node,
                code == Straight ? Straight : FirstTurnOf(step.passage.turn, step.previous_turn),
                code == Straight ? gcUpperBits : 0);
    } else {
        belongTogether |= CombineTurns(step, previous, node);
    }
    return belongTogether;
}

Status_t RoundaboutExits_t::Count(rte_maneuver_wa_type& mwa, const Passage_t& passage) {
    constexpr int cNearlyBack = 112;
    std::uint8_t ahead = 0;
    UNT_TRY(FindHeadingOfRing(mwa, passage.arriving, ahead));
    bool onRight = false, onLeft = false;
    for (const Adj_t& adj : AllAdjs(mwa)) {
        Link_t link;
        UNT_TRY(DescribeLink(mwa, adj.link_id, adj.Direction(), link));
        if (link.IsRoundabout() || !IsWayOut(mwa, adj, passage.leaving)) {
            continue;
        }
        // The byte wraps, so a heading of 16 against 240 is 32 to the right. Within 16 steps of
        // straight back left and right hardly differ, so the driving side settles it.
        const std::uint8_t turn = adj.heading - ahead;
        const bool isRight = Deviation(turn) < cNearlyBack ? turn < 128 : !mwa.DrivesOnLeft();
        (isRight ? onRight : onLeft) = true;
    }

    // One node adds at most one exit to a side, however many roads leave there.
    mRight += onRight;
    mLeft += onLeft;
    return Status_t::Ok;
}

void RoundaboutExits_t::Number(Node_t& node) {
    constexpr unsigned cPerCode = 4;
    // If exits were counted on one side only, that side overrules the node's code.
    const bool isRight = (mRight == 0) != (mLeft == 0) ? mRight != 0 : CodeOf(node) == ExitRight;
    // A sixth exit on the right has index 5 and becomes LateExitRight with 1 in its index bits.
    // From the ninth on there is only a plain turn, and a count of zero is taken as the first
    // exit.
    const unsigned index = std::max(isRight ? mRight : mLeft, std::uint16_t{1}) - 1;
    if (index >= 2 * cPerCode) {
        SetCode(node, isRight ? Right : Left);
    } else {
        const Code_t code = index < cPerCode ? (isRight ? ExitRight : ExitLeft)
                                             : (isRight ? LateExitRight : LateExitLeft);
        SetCode(node, code | index % cPerCode << gcExitIndexAt, gcSkipName);
    }

    *this = {};
}

void AnnounceChanges(const MDB_rte_cfg_type& cfg, const Step_t& step, Node_t& node) {
    const Link_t &in = step.passage.arriving, &out = step.passage.leaving;
    if (CodeOf(node) != NoManeuver || step.topology.suppressed) {
        return;
    }
    // The beginning or end of a tunnel goes before the start of a toll road, which is told as
    // going straight.
    if (in.is_tunnel != out.is_tunnel) {
        SetCode(node, RoadChange | (in.is_tunnel ? gcAttributeEnds : 0));
    } else if (cfg.AnnouncesTollRoads() && out.is_toll && !in.is_toll) {
        SetCode(node, Straight);
    }
}

void SkipNameOfConnector(const Step_t& step, Node_t& previous, const Node_t& node) {
    const Link_t& between = step.passage.arriving;
    // Nodes of a span are left out because a missing gcSkipName marks its last node, as ApplySpan
    // sets it and MergePlainNodes reads it.
    if (IsAnyOf(CodeOf(node), NoManeuver, Straight) && CodeOf(previous) != NoManeuver &&
        !IsJump(previous) && !IsInSpan(previous) && step.passage.leaving.IsNamed() &&
        ((between.guidance & gcKeepSegment) != 0 || !between.IsNamed())) {
        previous.maneuver |= gcSkipName;
    }
}

}  // namespace unt::guide

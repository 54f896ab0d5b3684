/*
 * Decides what to say at one junction from the angle of the route, its two links and the topology
 * counted around them. The inputs go into one set of rules, whose derived values are worked out
 * when it is built; the first rule that applies gives a code, and a last step corrects it for
 * forced maneuvers and for nodes without a choice. The order carries the logic: ferries and
 * roundabouts come before angles, clear turns before ramps and ramps before plain roads, so a
 * later rule may rely on the earlier ones having failed.
 */
#include "RTE/guide/junction/classification.h"

#include <cstdlib>
#include <optional>

#include "UNT/road/graph/link_types.h"

namespace unt::guide {

namespace {

// By so much less must a branch deviate than all others for everybody to go that way unasked.
constexpr int gcClearly = 16;
// And by so little may it differ from another to be as straight as that.
constexpr int gcHardly = 4;

// The rules. Their limits on `off` are in 1/256 of a turn: 16 is 22.5°, 32 is 45°, 48 is 67.5°.
struct Rules_t {
    // The derived members are initialized in the order of their declaration, `off` from `turn` and
    // `isSameRoad` from several above it, so they must not be reordered.
    const MDB_rte_cfg_type& cfg;
    MDB_work_area_type& tile;
    const Link_t &in, &out;
    const rte_topology_type& t;
    const Surroundings_t& around;
    const std::uint8_t turn;
    const int off = Deviation(turn);
    const Code_t plain = rte_get_turn_maneuver(turn);
    const bool sameName = in.name == out.name;
    // A name that several branches have, or none, does not tell which of them is the same road.
    const bool keepsName = sameName && out.IsNamed() && !t.others_keep_name;
    // `lead` tells how much less the route deviates from straight on than the best of the others.
    // A route at 4 beside a branch at 20 leads by 16, which is just clear; it is negative when
    // another branch is straighter.
    const bool isStraightest = t.lead >= gcClearly;
    const bool isBiggest =
        out.speed_class >= t.max_speed_category && out.road_class >= t.max_road_class;
    // The biggest road may bend more than others and stay the same: at 40 it still does, if no
    // other branch is straighter by more than 4.
    const bool isSameRoad = keepsName && ((isStraightest && off < 32) ||
                                          (isBiggest && off < 48 && t.lead >= -gcHardly));
    const bool nearStraightest =
        t.route_is_straightest || t.route_left_of_straightest || t.route_right_of_straightest;
    const bool noChoice = cfg.attr_enable[NoChoiceNoManeuver] && t.no_other_entry;
    // Also true when nothing competes, as both counts are 0 then. A rule that needs a real
    // competitor must ask for one as well.
    const bool onlyRampsCompete = t.competitors == t.ramp_competitors;

    Code_t FirstThatApplies() const {
        if (t.suppressed) {
            return NoManeuver;
        }
        if (in.kind == link_kind::gcFerry || out.kind == link_kind::gcFerry) {
            return in.kind == out.kind             ? NoManeuver
                   : in.kind == link_kind::gcFerry ? LeaveFerry
                                                   : EnterFerry;
        }
        if (in.IsRoundabout()) {
            // On the way out of a ring the topology counts branches nearly all around, so the
            // ring's own continuation is seen on one side. If it goes on to the right, the exit is
            // on the left.
            return out.IsRoundabout() ? NoManeuver : t.right.roundabouts > 0 ? ExitLeft : ExitRight;
        }
        if (out.IsRoundabout()) {
            return EnterRoundabout;
        }
        // Beyond 67.5° the angle tells enough, and the rules below see only an `off` of 48 or
        // less.
        if (off > 48) {
            return ClearTurn();
        }
        if (in.IsRamp()) {
            return out.IsRamp() ? RampToRamp() : RampEnds();
        }
        return out.IsRamp() ? OntoRamp() : PlainRoads();
    }

    Code_t Adjusted(Code_t code) const {
        // Forced maneuvers are settled first, so that the rule for an only way below can't silence
        // them. One that came to nothing is spoken only with SilentForced off, as the plain turn
        // or, if the angle has none, as Straight.
        if (t.forced) {
            const bool mustSpeak = code == NoManeuver && !cfg.attr_enable[SilentForced];
            return !mustSpeak ? code : plain == NoManeuver ? Straight : plain;
        }

        const bool isOnlyWay = cfg.attr_enable[NoChoiceNoManeuver] && t.branch_count == 1;
        return isOnlyWay && !IsAnyOf(code, UTurn, EnterFerry, LeaveFerry) ? NoManeuver : code;
    }

    Code_t ClearTurn() const {
        // With traffic on the right, 130 is nearly a half turn to the left and leads across the
        // median, while 100 is a sharp right. Driving on the left mirrors the range.
        const bool crossesMedian =
            around.drives_on_left ? Within(turn, 97, 128) : Within(turn, 128, 159);
        if (crossesMedian && sameName && in.is_carriageway && out.is_carriageway) {
            return UTurn;
        }
        // A bend of up to 135° that is the only way on needs no words if the name stays. Outside
        // the base map the road must also have a name, be no connector and not be forced.
        const bool isBend =
            (around.is_base_map && off <= 96) ||
            (out.IsNamed() && (out.guidance & gcConnector) == 0 && !t.forced && off < 96);
        return noChoice && sameName && isBend ? NoManeuver : plain;
    }

    // Tells the branch from others that go nearly the same way.
    Code_t Pointed() const {
        const std::optional<Code_t> keep = t.KeepAway();
        // KeepLeft means that the others are on the right, and a `turn` below 128 bends towards
        // them. "Right" would then fit them as well, so the keep is said instead.
        const bool bendsToOthers = turn == 0 || (keep == KeepLeft) == (turn < 128);
        if (keep && (bendsToOthers || in.IsRamp() || out.IsRamp())) {
            return *keep;
        }
        const bool isBetween = t.left.IsTaken() && t.right.IsTaken();
        if (turn == 0 || (off < 16 && isBetween && t.lead >= -gcHardly)) {
            return Straight;
        }
        // With a branch farther out on the same side, even a larger bend is only a slight one: at
        // 20 to the right, the plain turn might be taken for that other branch.
        const bool isSlight = off < 16 || (turn < 128 ? t.right : t.left).IsTaken();
        return !isSlight ? plain : turn < 128 ? SlightRight : SlightLeft;
    }

    Code_t RampToRamp() const {
        // A ramp that clearly goes straight on needs words only for a road beside it. With the
        // road at 20 from straight on it is a keep, at 40 just Straight, and without any road
        // nothing.
        if (t.ramp_competitors > 0 || !isStraightest || off >= 16) {
            return Pointed();
        }
        if (t.competitors == 0) {
            return NoManeuver;
        }
        return t.closest_competitor_deviation < 32 ? t.KeepAway().value_or(Straight) : Straight;
    }

    Code_t RampEnds() const {
        // The count includes the branch by which one came, so from 3 on something else meets here.
        const bool isJunction = t.adjacency_count > 2;
        if ((t.ahead_count == 1 && off < 32 && isJunction) || (off <= 32 && t.others_restricted)) {
            return LeaveRamp;
        }
        if (t.KeepAway() && (t.ramp_competitors == 0 ||
                             (off <= 32 && !t.route_is_straightest && onlyRampsCompete))) {
            return *t.KeepAway();
        }
        const bool joinsHighway = t.straightest_branch.Has(adj_access::gcControlledAccess) ||
                                  (off <= 16 && IsHighway(out));
        if (t.no_other_entry && isJunction && t.has_alternative && joinsHighway) {
            return LeaveRamp;
        }
        // What is left from 45° on is told as a corner: 216 is 40 to the left and gives Left.
        if (off >= 32) {
            return turn < 128 ? Right : Left;
        }
        if (!isStraightest) {
            return Pointed();
        }
        // A ramp that just runs on into a road stays silent: at 16 with two ways ahead nothing is
        // said, at 17 in a junction it is LeaveRamp.
        return t.competitors > 0 || (isJunction && (off > 16 || t.ahead_count < 2)) ? LeaveRamp
                                                                                    : NoManeuver;
    }

    static bool IsHighway(const Link_t& link) {
        return link.speed_class > 4 && link.road_class > 2;
    }

    Code_t OntoRamp() const {
        if (off < 32 && onlyRampsCompete) {
            return AmongRamps();
        }
        const bool goesStraight = off <= 16 && t.lead >= -gcHardly;
        if ((goesStraight || t.ramp_competitors > 0) && t.left.all > 0 && t.right.all > 0) {
            return Pointed();
        }
        if (off < 48 && t.ahead_count == 1) {
            return NoManeuver;
        }
        // At 40 a ramp off a street is a turn like others, Right or Left, but off a highway it is
        // TakeRamp.
        return off <= 32 || IsHighway(in) ? TakeRamp : plain;
    }

    Code_t AmongRamps() const {
        if (t.ahead_count == 1) {
            return NoManeuver;
        }
        if (t.competitors == 0) {
            return off <= 16 ? Straight : TakeRamp;
        }
        return Pointed();
    }

    Code_t PlainRoads() const {
        if (const std::optional<Code_t> keep = t.forced ? ForcedKeep() : std::nullopt) {
            return *keep;
        }
        // Forced maneuvers skip the rules for silence, which would otherwise swallow them.
        if (!t.forced && (PassesSideLanes() || StaysOnMainRoad() || PassesMinorRoads() ||
                          (sameName && !keepsName && off <= 16 && isStraightest))) {
            return NoManeuver;
        }
        if (const std::optional<Code_t> keep = t.KeepAway();
            keep && !onlyRampsCompete && IsFork()) {
            return around.is_base_map ? (keep == KeepRight ? SlightRight : SlightLeft)
                   : NeedsKeep()      ? *keep
                                      : NoManeuver;
        }
        return t.route_is_straightest ? OnStraightest() : OffStraightest();
    }

    std::optional<Code_t> ForcedKeep() const {
        // Ramps are weighed before all branches. With a ramp on the right and a road on the left,
        // counting all would not decide, but the ramp alone gives KeepLeft.
        for (const auto count : {&Side_t::ramps, &Side_t::all}) {
            if (plain == NoManeuver && t.same_bearing.*count == 0 &&
                (t.left.*count == 0) != (t.right.*count == 0)) {
                return t.left.*count == 0 ? KeepLeft : KeepRight;
            }
        }

        return std::nullopt;
    }

    // Otherwise one may go straight on by mistake.
    bool BendsLittle() const {
        const bool isMainRoad =
            out.road_class == in.road_class && out.road_class > t.max_road_class;
        // A road that keeps its name may bend most. At a `lead` of -6 it still passes, a main road
        // without the name does not, as its limit is -4, and others must be straighter than the
        // rest by 16.
        return t.lead >= (keepsName ? -2 * gcHardly : isMainRoad ? -gcHardly : gcClearly);
    }

    bool PassesSideLanes() const {
        const bool areCarpoolLanes = t.competitors == t.access_competitors && t.lead >= -gcHardly;
        // Without the check for a competitor, 0 == 0 would make carpool lanes of nothing.
        return off < 32 && nearStraightest && t.competitors > 0 &&
               (areCarpoolLanes || (onlyRampsCompete && BendsLittle()));
    }

    bool StaysOnMainRoad() const {
        const bool bendsInJunction =
            off > 16 && in.guidance != 0 && out.guidance != 0 && t.adjacency_count < 2;
        // A name is not enough without rank: beside a branch of road class 1 the route must have
        // class 3 or more, beside class 0 any will do.
        return t.route_is_straightest && keepsName && BendsLittle() && off <= 32 &&
               !bendsInJunction && (t.tie_count == 0 || out.road_class > t.max_road_class) &&
               (t.max_road_class == 0 || out.road_class >= t.max_road_class + 2);
    }

    bool PassesMinorRoads() const {
        return t.max_near_road_class == 0 && off <= 32 && BendsLittle() && out.road_class >= 2 &&
               keepsName && t.enterable_count >= 2;
    }

    bool IsFork() const {
        // By speed alone, roads look alike at a gap of 1, or of 2 if both are fast: 5 and 3 are
        // alike, 3 and 1 are not.
        const int speedGap = std::abs(out.speed_class - t.max_speed_category);
        const bool lookAlike =
            speedGap <= 1 ||
            (!keepsName && plain == NoManeuver && t.closest_competitor_deviation <= 16) ||
            (sameName && t.same_name_competitors > 0) ||
            (out.speed_class >= 3 && t.max_speed_category >= 3 && speedGap <= 2);
        return nearStraightest && off < 32 && lookAlike;
    }

    // The map says that it is the competitor which turns off.
    bool CompetitorIsTheKeep() const {
        // The topology fills this in for links from gcFirstLinkBeyond on; for others the tile is
        // read. What can't be read counts as a keep of the competitor, so NeedsKeep then says no.
        if (t.closest_competitor_guidance) {
            return (*t.closest_competitor_guidance & gcKeepSegment) != 0;
        }
        std::uint8_t attributes = 0;
        return t.closest_competitor_node == gcNone || t.closest_competitor_link == gcNone ||
               get_guidance_seg(tile, t.node_id, t.closest_competitor_node,
                                t.closest_competitor_link, gcKeepSegment,
                                attributes) != Status_t::Ok ||
               attributes != 0;
    }

    bool NeedsKeep() const {
        using namespace link_type;
        if (!isSameRoad || (out.guidance & gcKeepSegment) != 0) {
            return true;
        }
        const std::uint8_t ahead = t.straightest_branch.LinkType(),
                           rival = t.closest_competitor_road_type;
        const bool highwayPassesStreet = Within(ahead, gcInterstate, gcStateHighway) &&
                                         ahead == t.arriving_branch.LinkType() &&
                                         (Within(rival, gcStateHighway + 1, gcClimbingPath) ||
                                          IsAnyOf(rival, gcRoundabout, gcAccessPath));
        // The competitor comes last, because looking it up may read the tile.
        return out.speed_class >= 4 && !highwayPassesStreet && !CompetitorIsTheKeep();
    }

    Code_t OffStraightest() const {
        if (isSameRoad) {
            return NoManeuver;
        }
        return t.has_alternative ? Pointed() : plain;
    }

    Code_t OnStraightest() const {
        constexpr std::uint32_t cNoDistance = 16;
        // A bend above 22.5° within a junction is told as a turn, even if the road stays the same.
        if (off > 16 && in.guidance != 0 && out.guidance != 0) {
            return plain;
        }
        const bool isAtBorder =
            around.previous_code == BehindBorder && around.previous_distance < cNoDistance;
        const bool isObvious =
            isSameRoad ||
            (off < 32 &&
             (isStraightest || (t.competitors > 0 && onlyRampsCompete && BendsLittle()))) ||
            (noChoice && (off < 48 || sameName)) || (t.no_other_entry && isAtBorder);
        return isObvious ? NoManeuver : Pointed();
    }
};

}  // namespace

Code_t rte_get_maneuver_type(const MDB_rte_cfg_type& cfg, MDB_work_area_type& tile,
                             const Passage_t& passage, const rte_topology_type& topology,
                             const Surroundings_t& around) {
    const Rules_t rules{cfg,      tile,   passage.arriving, passage.leaving,
                        topology, around, passage.turn};
    return rules.Adjusted(rules.FirstThatApplies());
}

}  // namespace unt::guide

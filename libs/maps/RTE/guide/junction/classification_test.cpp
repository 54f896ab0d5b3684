/*
 * Checks the choice of a maneuver without any map: a case hands a ready-made topology, an angle
 * and two links to rte_get_maneuver_type and names the code expected. The cases set just the
 * counts that matter to their rule and leave the rest at the defaults, so such a topology need not
 * be one that a real node would give. The sides `left` and `right` are seen from the route, and
 * `turn` grows clockwise.
 */
#include "RTE/guide/junction/classification.h"

#include <gtest/gtest.h>

#include <span>

namespace unt::guide {

namespace {

// Two values that differ are enough, since the rules only compare names and ask whether there is
// one.
enum Name_t : std::uint32_t { First = 1, Second = 2 };

constexpr Link_t Road(Name_t name) {
    return {.name = name};
}

constexpr Link_t Highway(Name_t name) {
    // The lowest classes that the rules still take for a highway.
    return {.name = name, .speed_class = 5, .road_class = 3};
}

// Without a name, so a road that becomes a ramp does not keep its own, and two ramps have equal
// names without being known as the same road.
constexpr Link_t gcRampLink{.name = gcNone, .kind = link_kind::gcRamp};
constexpr Link_t gcRing{.name = gcNone, .kind = link_kind::gcRoundabout};
// A ramp counts in `all` as well as in `ramps`, just as the survey counts it.
constexpr Side_t gcOneRamp{.all = 1, .ramps = 1}, gcOneRoad{.all = 1};

struct Case_t {
    const char* what;
    std::uint8_t turn;
    Link_t in, out;
    rte_topology_type junction;
    Code_t code;
};

void Check(std::span<const Case_t> cases, const MDB_rte_cfg_type& cfg = {},
           const Surroundings_t& around = {}) {
    // An empty tile will do: the rules read it only where a fast road stays the same at a fork,
    // and no case gets that far.
    MDB_work_area_type tile;
    for (const Case_t& c : cases) {
        const Passage_t passage{.turn = c.turn, .arriving = c.in, .leaving = c.out};
        EXPECT_EQ(c.code, rte_get_maneuver_type(cfg, tile, passage, c.junction, around)) << c.what;
    }
}

TEST(Classification, OfRamps) {
    // Only one case gives a `lead`; the default counts as clearly straightest. So a road at 40
    // from straight on leaves just Straight between ramps, and one at 20 a keep. The case with -6
    // has a straighter road beside it: without that number the bend of 6 would be silent, with it
    // the result is SlightLeft.
    const Case_t cases[] = {
        {"the other ramp is on the right",
         0,
         gcRampLink,
         gcRampLink,
         {.right = gcOneRamp, .competitors = 1, .ramp_competitors = 1},
         KeepLeft},
        {"the other ramp is on the left",
         0,
         gcRampLink,
         gcRampLink,
         {.left = gcOneRamp, .competitors = 1, .ramp_competitors = 1},
         KeepRight},
        {"ramps on both sides",
         0,
         gcRampLink,
         gcRampLink,
         {.left = gcOneRamp, .right = gcOneRamp, .competitors = 2, .ramp_competitors = 2},
         Straight},
        {"a road just right of the ramp",
         0,
         gcRampLink,
         gcRampLink,
         {.closest_competitor_deviation = 20,
          .route_is_straightest = true,
          .ahead_count = 2,
          .right = gcOneRoad,
          .competitors = 1},
         KeepLeft},
        {"a road far right of the ramp",
         0,
         gcRampLink,
         gcRampLink,
         {.closest_competitor_deviation = 40,
          .route_is_straightest = true,
          .ahead_count = 2,
          .right = gcOneRoad,
          .competitors = 1},
         Straight},
        {"a ramp that bends a little, past a straighter road",
         250,
         gcRampLink,
         gcRampLink,
         {.lead = -6},
         SlightLeft},

        {"a ramp joins the only road",
         0,
         gcRampLink,
         Road(First),
         {.adjacency_count = 3, .ahead_count = 1},
         LeaveRamp},
        {"a ramp ends where the other way is banned",
         32,
         gcRampLink,
         Road(First),
         {.others_restricted = true, .left = gcOneRoad, .competitors = 1},
         LeaveRamp},
        {"a ramp ends at a fork",
         0,
         gcRampLink,
         Road(First),
         {.ahead_count = 2, .left = gcOneRoad, .competitors = 1},
         KeepRight},
        {"a ramp becomes a highway",
         16,
         gcRampLink,
         Highway(First),
         {.has_alternative = true, .no_other_entry = true, .adjacency_count = 3, .ahead_count = 2},
         LeaveRamp},
        {"a ramp becomes a street",
         16,
         gcRampLink,
         Road(First),
         {.has_alternative = true, .no_other_entry = true, .adjacency_count = 3, .ahead_count = 2},
         NoManeuver},
        {"a ramp ends in a bend", 216, gcRampLink, Road(First), {.ahead_count = 2}, Left},

        {"nothing but the ramp goes on",
         10,
         Road(First),
         gcRampLink,
         {.ahead_count = 1},
         NoManeuver},
        {"a ramp goes straight on", 10, Road(First), gcRampLink, {.ahead_count = 2}, Straight},
        {"a ramp turns off", 20, Road(First), gcRampLink, {.ahead_count = 2}, TakeRamp},
        {"the left of two ramps",
         0,
         Road(First),
         gcRampLink,
         {.ahead_count = 2, .right = gcOneRamp, .competitors = 1, .ramp_competitors = 1},
         KeepLeft},
        {"a ramp between two roads",
         0,
         Road(First),
         gcRampLink,
         {.ahead_count = 3, .left = gcOneRoad, .right = gcOneRoad, .competitors = 2},
         Straight},
        {"a sharper ramp off a street",
         40,
         Road(First),
         gcRampLink,
         {.ahead_count = 2, .left = gcOneRoad, .competitors = 1},
         Right},
        {"a sharper ramp off a highway",
         40,
         Highway(First),
         gcRampLink,
         {.ahead_count = 2, .left = gcOneRoad, .competitors = 1},
         TakeRamp},
    };
    // Several cases differ in one thing only. At 16 a ramp that becomes a highway gives LeaveRamp
    // and one that becomes a street gives nothing; at 40 a ramp off a street is Right and one off
    // a highway TakeRamp.
    Check(cases);
}

TEST(Classification, OfManeuversThatTheMapForcesOrSilences) {
    // The first two reach both rounds of ForcedKeep: `pastRamp` is settled by the ramps,
    // `pastRoad` has none and is settled by all branches. `alone` has a single branch, which would
    // silence the bend at 64 if it were not forced.
    const rte_topology_type pastRamp{
        .right = gcOneRamp, .competitors = 1, .ramp_competitors = 1, .forced = true},
        pastRoad{.left = gcOneRoad, .competitors = 1, .forced = true},
        alone{.no_other_entry = true,
              .route_is_straightest = true,
              .branch_count = 1,
              .forced = true};
    // By default SilentForced is on, so a forced maneuver that comes to nothing stays unsaid, as
    // in going straight on.
    const Case_t cases[] = {
        {"past a ramp on the right", 0, Road(First), Road(First), pastRamp, KeepLeft},
        {"past a road on the left", 0, Road(First), Road(First), pastRoad, KeepRight},
        {"a bend without a choice", 64, Road(First), Road(First), alone, Right},
        {"straight on", 0, Road(First), Road(First), alone, NoManeuver},
        {"a sharp turn, silenced",
         120,
         Road(First),
         Road(Second),
         {.suppressed = true},
         NoManeuver},
    };
    Check(cases);

    MDB_rte_cfg_type outspoken;
    outspoken.attr_enable[SilentForced] = false;
    // Now the same must be spoken. At 0 the angle has no turn of its own and Straight is put in;
    // at 20 the road still counts as the same, so the rules say nothing and the plain turn is
    // given instead.
    const Case_t spoken[] = {
        {"straight on", 0, Road(First), Road(First), alone, Straight},
        {"a slight bend", 20, Road(First), Road(First), alone, SlightRight},
    };
    Check(spoken, outspoken);
}

TEST(Classification, DependsOnTheSideOfTheRoadAndOnTheBaseMap) {
    // A U-turn needs two carriageways of the same name, so one link serves for both sides.
    constexpr Link_t cLane{.name = First, .is_carriageway = true};
    // The route lies right of the straightest branch with a road on its left, and its name
    // changes. So no rule for silence applies and the fork needs a keep.
    const rte_topology_type fork{
        .route_right_of_straightest = true, .left = gcOneRoad, .competitors = 1},
        exitPastRing{.right = {.all = 1, .roundabouts = 1}, .competitors = 1};
    const Case_t onRight[] = {
        {"across the median", 130, cLane, cLane, {}, UTurn},
        {"off to the other side", 100, cLane, cLane, {}, SharpRight},
        {"a fork of streets", 4, Road(First), Road(Second), fork, KeepRight},
        {"out of a roundabout", 64, gcRing, Road(First), {}, ExitRight},
        {"the ring goes on to the right", 192, gcRing, Road(First), exitPastRing, ExitLeft}};
    Check(onRight);
    // The angles 100 and 130 are those of the cases above with their roles exchanged, which shows
    // that the range is mirrored.
    const Case_t onLeft[] = {{"across the median", 100, cLane, cLane, {}, UTurn},
                             {"off to the other side", 130, cLane, cLane, {}, SharpLeft}};
    Check(onLeft, {}, {.drives_on_left = true});
    // The same fork gives a slight turn here, not a keep. The bend is silent because there is no
    // other way in, the name stays and 90 is within the limit of 96.
    const Case_t inBaseMap[] = {{"a fork", 4, Road(First), Road(Second), fork, SlightRight},
                                {"a bend without a choice",
                                 90,
                                 Road(First),
                                 Road(First),
                                 {.no_other_entry = true},
                                 NoManeuver}};
    Check(inBaseMap, {}, {.is_base_map = true});
}

}  // namespace

}  // namespace unt::guide

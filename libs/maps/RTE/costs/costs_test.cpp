/*
 * Checks with googletest what the cost functions of a route search charge for turns, crossings,
 * links, places, climbs and links driven before. Many tests run a table of cases, in which a row
 * gives a configuration or some roads and the cost to expect. Search_t serves the functions that
 * can do without map data, while SearchedTown_t builds a small town from text where nodes and
 * links have to be looked up. Where a cost must not depend on the end from which a search comes,
 * the same travel is priced Forward and then Backward with its ends swapped.
 */
#include "RTE/costs/avoidance.h"
#include "RTE/costs/junctions.h"
#include "RTE/costs/preferred.h"
#include "RTE/costs/terrain.h"
#include "RTE/costs/testing.h"
#include "RTE/costs/units.h"

namespace unt {
namespace {

using enum Status_t;
using enum CostType_t;
using enum SearchDirection_t;
using testing::SearchedTown_t;
using Cfg_t = MDB_rte_cfg_type;
using Adjacency_t = MDB_adj_node_info_type;

// A search that reads nothing of its map.
struct Search_t {
    // `wa` points at the copy of the configuration inside the same object, so a test may go on
    // changing `cfg` and the next call sees it. A copied or moved Search_t would still point at
    // the old one. The speed tables come last because they are filled from `wa` alone, which must
    // have its configuration by then.
    explicit Search_t(const Cfg_t& config) : cfg(config) {
        wa.cfg = &cfg;
        wa.ext_info_on = true;
        wa.pos_factor = PositionFactorAt(0);
        rte_fill_speed_tables(wa);
    }

    Cfg_t cfg;
    RTE_wa_type wa;
    MDB_rte_nod_wa_type map;
};

// One link at a node, with defaults so that a case names just what matters to it. Unnamed values
// come in the order speed class, level, type: {2, 0} is class 2 at level 0.
struct Road_t {
    std::uint8_t speed_class = 4, level = 1, type = 0;
    bool one_way = false;

    // Headings count 256 to the circle and point away from the node. The cast turns -64 into 192,
    // a quarter turn to the left; the link by which a path comes lies at 128, so that 0 goes
    // straight on.
    Adjacency_t Heading(int heading) const {
        // The level starts at bit 28, so levels up to 7 stay clear of the sign bit of the shifted
        // int.
        Adjacency_t adj{.flags = static_cast<std::uint32_t>(level << 28 | one_way),
                        .heading = static_cast<std::uint8_t>(heading),
                        .access = static_cast<std::uint16_t>(type << 10)};
        adj.SetSpeedPair({speed_class, gcClassSpeedStep});
        return adj;
    }
};

constexpr Cfg_t gcTruck{.vehicle_type = 6},
    gcMeasuredTruck{.vehicle_type = 6, .has_dimensions = true};

TEST(Junctions, TurnsCostByAngleSideAndRoads) {
    constexpr Road_t cOneWay{.one_way = true}, cCircle{.type = 12}, cLocal{.level = 0};
    // Neighbouring rows differ in one thing and so fix a bound or a side: 32 off the straight line
    // is free and 33 costs 12; a right turn of 64 costs 24 and the left one 48, which falls to 36
    // and 24 as one and then both roads become one-way.
    const struct {
        int angle;
        Road_t in, out;
        Cfg_t cfg;
        std::uint32_t cost;
    } cases[] = {
        {-32, {}, {}, {}, 0},
        {33, {}, {}, {}, 12},
        {64, {}, {}, {}, 24},
        {-64, {}, {}, {}, 48},
        {-81, {}, {}, {}, 72},
        {-81, {2, 0}, {3, 0}, {}, 24},
        {100, {}, {}, {}, 96},
        {120, {}, {}, {}, 240},
        {120, {}, {}, {.turn_factor = 0}, 20},
        {120, cCircle, cCircle, {}, 0},
        {0, {}, cCircle, {}, 6},
        {-64, cOneWay, {}, {}, 36},
        {-64, cOneWay, cOneWay, {}, 24},
        {64, cLocal, cLocal, {}, 18},
        {64, {}, {}, {.cost_type = Distance}, 480},
        {64, {}, {}, {.vehicle_type = 5}, 6},
        {64, {}, {}, {.vehicle_type = 4}, 0},
        {64, {}, {}, gcTruck, 96},
        {100, {}, {}, gcMeasuredTruck, 540},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Search_t s(c.cfg);
        const Adjacency_t in = c.in.Heading(128), out = c.out.Heading(c.angle);
        EXPECT_EQ(c.cost, RTE_get_turn_cost(s.wa, {s.map, {}, in, out}, c.cfg.cost_type));
        // A backward search comes to the node from the far side, so the links change places while
        // the travel stays the same, and so must the cost.
        EXPECT_EQ(c.cost, RTE_get_turn_cost(s.wa, {s.map, {}, out, in, Backward}, c.cfg.cost_type));
        // Driving on the left mirrors the junction. It is enough to negate the way out, since the
        // way in at 128 is its own mirror image. The flag stays on the map, but the next row makes
        // a new Search_t.
        s.map.nod_wa.nod_flags = graph_flag::gcDrivesOnLeft;
        EXPECT_EQ(c.cost, RTE_get_turn_cost(s.wa, {s.map, {}, in, c.out.Heading(-c.angle)},
                                            c.cfg.cost_type));
    }

    Search_t s({});
    for (const auto& [road, count, turnsBack] :
         {std::tuple{cOneWay, 3, true}, {cOneWay, 2, false}, {Road_t{}, 3, false}}) {
        const Adjacency_t adjs[] = {road.Heading(128), road.Heading(140), road.Heading(0)};
        // Starts as the opposite of what is expected, so the check fails if the call leaves it
        // untouched.
        bool isUTurn = !turnsBack;
        // The way out at 140 is just 12 off the way back at 128. It counts as turning back between
        // one-way roads when a third link is there, but neither with two links nor between two-way
        // roads.
        RTE_get_turn_cost(s.wa, {s.map, std::span(adjs, count), adjs[0], adjs[1]}, Time, &isUTurn);
        EXPECT_EQ(turnsBack, isUTurn);
    }
}

TEST(Junctions, CrossingsCostByWhoHasTheRightOfWay) {
    // Two like streets cost 16 and one costs 8, so they are charged singly. A street at 80 still
    // counts and one at 81 doesn't; a one-way street costs half as much, which makes 8 for two of
    // them.
    const struct {
        Road_t own, crossing;
        int heading;
        std::size_t streets;
        std::uint32_t cost;
    } cases[] = {
        {{}, {}, 64, 2, 16},         {{}, {}, 80, 1, 8},
        {{}, {}, 81, 1, 0},          {{}, {1, 0}, 64, 2, 0},
        {{2, 0}, {5, 2}, 64, 2, 36}, {{6, 3}, {2, 0}, 64, 2, 0},
        {{2, 0}, {2, 0}, 64, 2, 4},  {{}, {.one_way = true}, 64, 2, 8},
    };
    Search_t s({});
    for (const auto& c : cases) {
        const Adjacency_t adjs[] = {c.own.Heading(128), c.own.Heading(0),
                                    c.crossing.Heading(c.heading), c.crossing.Heading(-64)};
        // The path runs straight on from the first link to the second. With one street the span
        // ends before the link at -64, so that the same array serves both kinds of junction.
        const Junction_t junction{s.map, std::span(adjs, 2 + c.streets), adjs[0], adjs[1]};
        EXPECT_EQ(c.cost, rte_get_node_traversal_cost(s.wa, junction, Time)) << &c - cases;
    }
}

TEST(Junctions, LightsAndSignsHoldUpTheSlowerRoad) {
    using enum TrafficControl_t;
    // Links 0 and 1 are the slow road and 2 and 3 the fast one across it, so `from` and `to`
    // choose who waits: at a light the fast road pays 30, the slow one 60, and a turn from the
    // slow road into the fast one 90.
    const Adjacency_t adjs[] = {Road_t{2}.Heading(128), Road_t{2}.Heading(0), Road_t{6}.Heading(64),
                                Road_t{6}.Heading(-64)};
    const auto cost = [&](const Cfg_t& cfg, int from, int to, TrafficControl_t control) {
        Search_t s(cfg);
        const Junction_t junction{s.map, adjs, adjs[from], adjs[to]};
        // Both functions get the same control and a row holds for their sum, so a light or sign
        // that both of them charged would show up as too much.
        return rte_get_traffic_light_cost(s.wa, junction, control) +
               rte_get_traffic_sign_cost(s.wa, junction, control);
    };
    EXPECT_EQ(30U, cost({}, 2, 3, Light));
    EXPECT_EQ(60U, cost({}, 0, 1, Light));
    EXPECT_EQ(90U, cost({}, 0, 3, Light));
    EXPECT_EQ(60U, cost({}, 0, 1, StopSign));
    EXPECT_EQ(30U, cost(gcTruck, 2, 3, YieldSign));
    EXPECT_EQ(0U, cost({.vehicle_type = 4}, 0, 1, Light));
    EXPECT_EQ(0U, cost({}, 0, 1, None));

    // These two have the same link id, so a walker pays nothing in spite of the quarter turn. On
    // another link 32 off the straight line is still free, and 33 costs the full 9.
    EXPECT_EQ(0U, rte_get_ped_turn_cost(adjs[0], adjs[2], 9));
    EXPECT_EQ(0U, rte_get_ped_turn_cost(adjs[0], {.link_id = 1, .heading = 32}, 9));
    EXPECT_EQ(9U, rte_get_ped_turn_cost(adjs[0], {.link_id = 1, .heading = 33}, 9));
}

TEST(Junctions, ATurnBurnsMoreFuelThanGoingOn) {
    SearchedTown_t town(R"(
        node B 100,0
        road 2 0,0 B 200,0 speed=5 name=main
        road 6 B 100,100 speed=5 name=side
    )");
    // The flag beside a link is the direction in which it leaves B. `side` begins at B, so nothing
    // leaves B on it with false, and this is how the NotFound case is made; its cost is of no
    // interest then.
    const auto fuel = [&](const char* link, Status_t status = Ok) {
        std::uint32_t cost = 0;
        EXPECT_EQ(status, rte_fuel_get_turn_traversal_costs(town.wa, town.map, town.Node('B'),
                                                            {town.Link("main"), false},
                                                            {town.Link(link), status == Ok}, cost));
        return cost;
    };
    EXPECT_LT(0U, fuel("main"));
    EXPECT_LT(fuel("main"), fuel("side"));
    fuel("side", NotFound);
}

TEST(Avoidance, AddsUpWhatTheConfigurationMinds) {
    for (const auto& [level, extra] : {std::pair{0, 0U}, {128, 200U}, {129, 112U}, {255, 900U}}) {
        EXPECT_EQ(extra, CostOfLevel(level, 100));
    }
    // Level 255 adds nine times the cost, which for 2^31 no longer fits 32 bits. The sum stops one
    // below gcForbidden, so that a link which is merely disliked can't turn into a forbidden one.
    EXPECT_EQ(gcForbidden - 1, CostOfLevel(255, 1U << 31));
    EXPECT_EQ(454U, RTE_dist_to_time_cost(1000, 465));

    constexpr PricedLink_t cLink{.cost = 100};
    const Adjacency_t ramp = Road_t{.type = 8}.Heading(0);
    // A row with two reasons shows that they add up: a link both narrow and closed to an activity
    // costs 1100. Surfaces 2 and 3 have the same level of 64, yet with an unpaved_level of 2 just
    // the first of them costs anything.
    const struct {
        Cfg_t cfg;
        Adjacency_t adj;
        PricedLink_t link;
        std::uint32_t cost;
    } cases[] = {
        {{}, {}, cLink, 0},
        {{.toll_level = 3}, {.flags = adj_flag::gcToll}, cLink, 200},
        {{.toll_level = 3, .toll_paid = true}, {.flags = adj_flag::gcToll}, {100, 0, true}, 0},
        {{.unpaved_level = 2, .surface_levels = {0, 0, 64, 64}}, {.flags = 2 << 3}, cLink, 200},
        {{.unpaved_level = 2, .surface_levels = {0, 0, 64, 64}}, {.flags = 3 << 3}, cLink, 0},
        {{}, {.access = adj_access::gcClosedToActivity, .is_narrow = true}, cLink, 1100},
        {{.link_type_levels = {0, 32}}, Road_t{.type = 1}.Heading(0), cLink, 50},
        {{}, Road_t{.type = 31}.Heading(0), cLink, 0},
        {{}, {}, {.cost = 100, .category = 3}, 900},
        {{}, {}, {.cost = 100, .previous_category = 3}, 120},
        {{.curvy_roads = true, .curvy_strict = true, .flagged_link_on = true},
         {.is_flagged = true, .curve_value = 85},
         cLink,
         1800},
        {{}, ramp, {.cost = 100, .after_controlled_access = true}, 60},
    };
    for (const auto& c : cases) {
        Search_t s(c.cfg);
        // Set for every row, so that category 3 alone is avoided, at level 255. Being on such a
        // link costs 900, the same as CostOfLevel(255, 100), while having come from one costs 120.
        s.cfg.road_class_levels = {0, 0, 0, 255};
        EXPECT_EQ(c.cost, rte_get_avoidance_cost(s.wa, &s.map, {{}, c.adj}, c.link)) << &c - cases;
    }

    Search_t s({.access_avoid_mask = 1 << 6, .access_avoid_factor = 64});
    EXPECT_EQ(50U, rte_get_vehicle_access_avoidance_cost(s.cfg, s.map, {}, 100));
    EXPECT_EQ(0U, rte_get_vehicle_access_avoidance_cost(s.cfg, s.map, {.flags = 1 << 23}, 100));
}

TEST(Avoidance, AsksTheCallersHooks) {
    static constexpr date_type cDate{1, 1, 1990};
    static constexpr time_type cTime{1, 0};
    Search_t s({.depart_date = &cDate,
                .depart_time = &cTime,
                .heur_speed = 10,
                .road_class_levels = {},
                .dyn_cost_default = 50});
    s.wa.heur_time_factor = 1024;
    const MDB_rte_node_info_type node{.posn = {107170, 0}};
    const Adjacency_t adj{.length_m = 1000};
    const auto cost = [&] { return rte_get_avoidance_cost(s.wa, &s.map, {node, adj}, {80}); };

    s.wa.cost_hooks.dynamic_cost.call = [](const MDB_dyn_cost_data_type& data, void*) {
        // The arrival is counted in seconds: 86400 for the date, 3600 for the one hour of cTime,
        // and 699 for the travel. This is checked at each call of the hook, also when the cost is
        // a distance.
        EXPECT_EQ(std::tuple(454U, 1000U, 86400U + 3600 + 699),
                  std::tuple(data.seconds, data.distance_m, data.eta));
        // A negative answer means that the hook has no cost to give, and dyn_cost_default takes
        // its place: 50 as a time and 70 as a distance. If the default is negative too, the link
        // is forbidden.
        return -1;
    };
    EXPECT_EQ(50U, cost());
    s.cfg.cost_type = Distance;
    EXPECT_EQ(70U, cost());
    s.cfg.dyn_cost_default = -1;
    EXPECT_EQ(gcForbidden, cost());

    s.cfg.cost_type = Time;
    // Drops the dynamic hook before the other two are tried. dyn_cost_default is still -1, but
    // without that hook it forbids nothing.
    s.wa.cost_hooks = {};
    s.wa.cost_hooks.link_cost.call = [](const scposn_type&, void*) -> std::uint16_t { return 0; };
    s.wa.cost_hooks.distance_cost.call = [](const scposn_type&, void*) -> std::uint16_t {
        return 0xFFFF;
    };
    s.cfg.dyn_dist_weight = 1;
    EXPECT_EQ(1800U + 200 / 4, cost());
}

// A bent road, which goes on to C and D and then round to A.
constexpr char gcRing[] = R"(
    node A 0,0
    node B 200,0
    node C 400,0
    node D 400,-300
    road 6 A 100,50 B C D A name=ring
)";

// `way` names two neighbouring nodes, from the first to the second. They need a link between them
// in the town.
std::uint32_t PlaceCost(SearchedTown_t& town, const char* way) {
    return rte_get_avoid_list_and_dynamic_cost(
        town.wa, town.map,
        {town.Site(way[0]).node, town.Adjacency(way[0], way[1]), town.Site(way[1]).node.posn});
}

TEST(Places, ASegmentIsAvoidedBothWaysAndNoFarther) {
    for (const char* form : testing::gcGraphForms) {
        SearchedTown_t town(gcRing, {}, form);
        // A gcNone in place of the first node makes the segment a single point, and then the links
        // on both sides of C are avoided. `avoided` lists the ways in the order in which the loop
        // below tries them.
        const struct {
            std::uint32_t a, b, length;
            std::string avoided;
        } cases[] = {{town.Node('C'), town.Node('B'), 0, "BC CB "},
                     {town.Node('A'), town.Node('C'), 0, "AB BC CB "},
                     {town.Node('D'), town.Node('A'), 1, "DA AD "},
                     {gcNone, town.Node('C'), 0, "BC CB CD "}};
        for (const auto& c : cases) {
            MDB_rte_avoid_seg_type segment{town.map.map_id, town.Link("ring"), c.a, c.b, 7,
                                           c.length};
            // The configuration holds just the address, so the segment must outlive the calls of
            // PlaceCost. Its cost of 7 is what the loop knows an avoided way by.
            town.cfg.avoid_segs = &segment;
            town.cfg.avoid_seg_count = 1;
            std::string avoided;
            for (const char* way : {"AB", "BC", "CB", "CD", "DA", "AD"}) {
                avoided += PlaceCost(town, way) == 7 ? way + std::string(" ") : "";
            }
            EXPECT_EQ(c.avoided, avoided) << form;
        }
    }
}

TEST(Places, AnAreaIsMetByTheShapeOfALink) {
    // Takes metres-like town coordinates, east first, and gives a box reaching 10 of them to each
    // side; positions have north first.
    const auto around = [](int east, int north) {
        return MDB_calc_bbox_around_position({north * 256, east * 256}, 10 * 256);
    };
    for (const char* form : testing::gcGraphForms) {
        SearchedTown_t town(gcRing, {.avoid_area_count = 1, .avoid_area_cost = 9}, form);
        // The link bends through 100,50 on its way from A to B. Boxes on the bend and halfway to
        // it are met, but not the one at 100,0, which lies on the straight line between the nodes
        // where the road does not run.
        for (const auto& [area, cost] : {std::pair{around(100, 50), 9U},
                                         {around(50, 25), 9U},
                                         {around(100, 0), 0U},
                                         {around(200, 0), 9U}}) {
            town.cfg.avoid_areas = &area;
            EXPECT_EQ(cost, PlaceCost(town, "AB")) << form;
            EXPECT_EQ(cost, PlaceCost(town, "BA")) << form;
        }
        const MDB_bbox_type across = around(300, 0);
        // Replaces the whole configuration, so the avoided area is gone too. The box lies halfway
        // between B and C and holds neither node, so that BC can be forbidden by its shape alone.
        town.cfg = {.forbid_areas = &across, .forbid_area_count = 1};
        EXPECT_EQ(gcForbidden, PlaceCost(town, "BC"));
        EXPECT_EQ(0U, PlaceCost(town, "AB"));
    }
}

TEST(Places, TheTrackIsAsFarAsItsNearestSegment) {
    const scposn_type track[] = {{0, 0}, {0, 100000}, {100000, 100000}};
    Search_t s({.trk_begin = std::begin(track), .trk_end = std::end(track)});
    // This place is 10717 units beside the middle of the second segment and far from both its
    // ends, so measuring to the points of the track would give much more. The next one lies before
    // the start of the track, in line with the first segment; measured to the endless line it
    // would be 0.
    EXPECT_EQ(100U, rte_get_trk_cost(s.wa, {50000, 110717}));
    EXPECT_EQ(100U, rte_get_trk_cost(s.wa, {0, -10717}));
}

TEST(Terrain, ClimbsCostByMode) {
    const auto cfg = [](int mode, int vehicle, int subtype, CostType_t type = Distance) {
        Cfg_t made{.cost_type = type};
        made.elevation_mode = mode;
        made.vehicle_type = vehicle;
        made.vehicle_subtype = subtype;
        return made;
    };
    // Climbs start at 0 on a link of length 100. Pairs of rows show a limit: with mode 2 and
    // subtype 0 a rise of 5 is free and one of 6 costs 300. Going down and an unknown elevation
    // cost nothing.
    const struct {
        Cfg_t cfg;
        std::int16_t to;
        std::uint32_t cost;
    } cases[] = {
        {cfg(1, 4, 0, Time), 10, 27}, {cfg(1, 4, 2, Time), 10, 0},
        {cfg(2, 5, 0), 5, 0},         {cfg(2, 5, 0), 6, 300},
        {cfg(2, 5, 1), 9, 100},       {cfg(2, 5, 1, Time), 10, 136},
        {cfg(2, 5, 2), 16, 100},      {cfg(3, 0, 0), 10, 200},
        {cfg(3, 0, 0), -10, 0},       {cfg(3, 0, 0), gcUnknownElevation, 0},
        {cfg(4, 0, 0), 3, 0},         {cfg(0, 0, 0), 10, 0},
    };
    for (const auto& c : cases) {
        Search_t s(c.cfg);
        const SpeedPair_t pair{0, gcClassSpeedStep};
        EXPECT_EQ(c.cost, RTE_get_elevation_cost(s.wa, {0, c.to, 100, pair})) << &c - cases;
        // The elevations are swapped with the direction, so a climb stays a climb.
        EXPECT_EQ(c.cost, RTE_get_elevation_cost(s.wa, {c.to, 0, 100, pair, 0, Backward}));
    }
    bool isHilly = true;
    // Here no speed pair is given. The temporary Search_t lives until the call is over, which is
    // as long as its `wa` is used; `isHilly` starts as true so that the call has to clear it.
    EXPECT_EQ(796U, RTE_get_elevation_cost(Search_t(cfg(4, 0, 0)).wa, {0, 2, 100}, &isHilly));
    EXPECT_FALSE(isHilly);
}

TEST(Terrain, BothSearchesPayTheSameForARamp) {
    // Between two curvy links lie 1500 m: 1000 of them at half the price on average.
    const std::vector<std::pair<std::uint32_t, bool>> links = {
        {50, true}, {400, false}, {400, false}, {700, false}, {50, true}};
    // The total follows from 500 m at the full price and 1000 m at half of it, which weigh as much
    // as 1000 m in full; at 2 a metre this makes 2000. The curvy links at both ends are free.
    for (const SearchDirection_t direction : {Forward, Backward}) {
        const Cfg_t cfg{.curvy_factor = 64, .curvy_ramp = 1000};
        Rte::EntryPropagationDistance window;
        std::uint32_t total = 0;
        for (const auto& [length, isCurvy] : links) {
            total += rte_get_curvy_cost(cfg, {length, isCurvy, true, direction, window});
            // The window is extended after the link has been priced, as it stands for what lies
            // behind that link. The new one is built from the old before it replaces it.
            window = {cfg.curvy_ramp, length, direction == Forward, isCurvy, window};
        }
        EXPECT_EQ(2000U, total);
    }
}

TEST(PreferredLinks, SaveByHowOftenTheyWereDriven) {
    SearchedTown_t town(R"(
        node A 0,0
        node B 100,0
        node C 200,0
        road 2 A B C class=1 skips name=road
    )");
    const std::uint32_t route = 1;
    // The node driven to comes first and the one driven from second, so this is the way from A to
    // B. That is why BA saves nothing Forward but does Backward, where the travel is again from A
    // to B.
    MDB_preferred_node_link_type driven{
        town.map.map_id, town.Node('B'), town.Node('A'), town.Link("road"), 1, 10};
    MDB_pref_link_wa_type links;
    links.first_cache = {.srch_box = {}, .cvrd_box = {}, .cnt = 1, .links = std::span(&driven, 1)};
    town.wa.pref_wa = &links;
    bool isPreferred = false;
    const auto cost = [&](const char* way, SearchDirection_t direction) {
        std::uint32_t value = 1000;
        EXPECT_EQ(Ok, rte_apply_preferred_link_cost(
                          town.wa, town.map, links.first_cache,
                          {town.Site(way[0]).node, town.Adjacency(way[0], way[1]), {}, direction},
                          value, isPreferred));
        return value;
    };
    links.stats = {1, 1, 10};
    EXPECT_EQ(800U, cost("AB", Forward));
    EXPECT_EQ(800U, cost("BA", Backward));
    EXPECT_EQ(1000U, cost("BA", Forward));
    // This adjacency skips B and is twice as long as the driven part, so it saves half as much:
    // 100 instead of 200.
    EXPECT_EQ(900U, cost("AC", Forward));
    links.stats = {1, 2, 25};
    EXPECT_EQ(900U, cost("AB", Forward));
    EXPECT_FALSE(isPreferred);
    // With a filter for this route its links save far more, 750 of 1000, and are reported as
    // preferred. `isPreferred` is not reset between calls, so the check before this covers the
    // earlier ones as well.
    links.filter.route_id = &route;
    EXPECT_EQ(250U, cost("AB", Forward));
    EXPECT_TRUE(isPreferred);

    // After an update that fails the cache must not go on giving savings from its former links, so
    // the full 1000 is due although the filter is still set.
    EXPECT_EQ(Failure, rte_update_preferred_link_cache(town.wa, {}, links.first_cache));
    EXPECT_EQ(1000U, cost("AB", Forward));
}

}  // namespace
}  // namespace unt

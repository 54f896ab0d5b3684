// What restrictions do: costs, speeds, zones, fees, and the directions of a goal.
#include <gmock/gmock.h>

#include "RTE/maps/edge_nodes.h"
#include "RTE/maps/map_cache.h"
#include "RTE/restrictions/costs.h"
#include "RTE/restrictions/fees.h"
#include "RTE/restrictions/goal_restrictions.h"
#include "RTE/restrictions/in_force.h"
#include "RTE/restrictions/testing.h"
#include "UNT/road/restrictions/payloads.h"
#include "UNT/side/sql/testing.h"
#include "support/damaged_input.h"

namespace unt {
namespace {

using enum Status_t;
using testing::RuledRoad_t;
using Cfg_t = MDB_rte_cfg_type;

// Month, day, year. One date lies outside the open season of May to September and the other inside
// it.
constexpr date_type gcApril{4, 15, 2026}, gcJuly{7, 15, 2026};
constexpr time_type gcNoon{12, 0};
// Holds pointers to the constants above, which it may do as a constant because they have static
// storage.
constexpr Cfg_t gcInApril{
    .undated_restrictions = false, .depart_date = &gcApril, .depart_time = &gcNoon};

TEST(RestrictionCosts, GoByTypeAndConfiguration) {
    // Static, as a constexpr configuration can only point to objects of static storage. Id 7 has
    // level 3, and id 8 has the level that forbids.
    static constexpr Vignette_t cVignettes[] = {{7, 3}, {8, 255}};
    static constexpr std::uint32_t cTank = 1;
    constexpr Cfg_t cTolls{.toll_level = 3};
    constexpr Cfg_t cVignetteTolls{
        .toll_level = 3, .toll_paid = true, .vignettes = cVignettes, .vignette_count = 2};
    constexpr Cfg_t cNearTruck{.vehicle_type = 6, .local_access_dist = 10};
    // The numbers are all different, so a row shows which field was used: 1 for a load, 2 for a
    // size, and 3, from restr_aux_d, for a warning.
    constexpr Cfg_t cTruck{.has_dimensions = true, .restr_aux_d = 3, .dimension_costs = {1, 2}};
    // The rows append the rest of the data, and with it the id: 7 costs 200, two extra levels on a
    // link of 100 seconds, 8 is forbidden, and 9 is not in the list and costs nothing.
    const std::string vignette = "10 A B subtype=0x60 data=0";
    const struct {
        std::string rules;
        Cfg_t cfg;
        std::uint32_t cost;
    } cases[] = {
        {"0 A B", {}, 0},
        {"0 A B", cTolls, 120},
        {"0 A B", {.toll_level = 255}, gcForbidden},
        {"0 A B\nrule " + vignette + "7000000", cTolls, 120},
        {"0 A B\nrule " + vignette + "7000000", cVignetteTolls, 0},
        {"0 A B C\nrule 4 B C subtype=10", cTolls, 120},
        {"0 A B C\nrule 4 B C subtype=10 exempt=1", cTolls, 0},
        {"0 A B C\nrule 4 C B subtype=10 exempt=1", cTolls, 120},
        {"1 A B subtype=1", {}, 900},
        {"2 A B subtype=2", {}, 2400},
        {"2 A B subtype=9", {}, 600},
        {"3 A B", {}, gcForbidden},
        {"3 A B when=0080", {}, 30},
        {"4 A B", {}, gcForbidden},
        {"4 A B", {.vehicle_type = 3}, 0},
        {"4 A B subtype=10", cTolls, 200},
        {"4 A B subtype=10", {.toll_level = 3, .vehicle_type = 9}, 0},
        {"5 A B when=0080", {}, 600},
        {"5 A B when=0080", {.cost_type = CostType_t::Distance, .heur_speed = 20}, 12000},
        {"5 A B when=0080", {.cost_type = CostType_t::Fuel}, 600 * 24},
        {"5 A B", {.cost_type = CostType_t::Fuel}, gcForbidden},
        {"6 A B", {.limit_table = {1, 2}}, 2},
        {"6 A B", {.vehicle_type = 200}, gcForbidden},
        {"6 A B subtype=1", {.depart_date = &gcApril}, gcForbidden},
        {"6 A B subtype=1", {.depart_date = &gcJuly}, 0},
        {"6 A B subtype=1", {.seasonal_allowed = true}, 0},
        {"6 A B exempt=0x100", cNearTruck, 300},
        {"6 A B exempt=0x100", {.vehicle_type = 6}, gcForbidden},
        {"6 A B", cNearTruck, gcForbidden},
        {vignette + "7000000", cVignetteTolls, 200},
        {vignette + "8000000", cVignetteTolls, gcForbidden},
        {vignette + "9000000", cVignetteTolls, 0},
        {"17 A B limit=4,200", cTruck, 2},
        {"17 A B limit=5 load=9", cTruck, 1},
        {"17 A B limit=5 load=12", cTruck, 5000},
        {"17 A B limit=10", cTruck, 3},
        {"20 A B", {.avoid_restr20 = true}, gcForbidden},
        {"32 A B data=04",
         {.propane_flag = true, .propane_data = &cTank, .propane_cost = 600},
         600},
    };
    for (const auto& c : cases) {
        // Only the first rule of a row is priced. A second one is there to change what the first
        // means, as where a vignette or a congestion charge behind a toll booth makes the booth
        // free.
        const RuledRoad_t road("rule " + c.rules, c.cfg);
        EXPECT_EQ(c.cost, get_restriction_cost(road.search, road.first, road.details, road.map,
                                               {&road.adj}))
            << &c - cases << ": " << c.rules;
    }
}

TEST(RestrictedSpeeds, TheLowestThatHoldsIsTaken) {
    // The road's own speed, expected wherever no rule takes effect. A pair is a class, a step
    // within it and whether it is imperial; the rows show 60 as class 3, step 2, and 80 as class
    // 4, step 2.
    constexpr SpeedPair_t cOwn{6, 2, false};
    // Of several signs the lowest wins, so 80, 60 and 70 give 60. Laws go by nearness first: 80
    // for the block beats 60 for the map, and 90 on the link beats 80 for the block. Approvals of
    // 2 are bit 1, which if=5:1 asks for, so that row gives 80.
    const std::string sign = "rule 8 A B subtype=8 ", law = "rule 19 subtype=0x5e0 ";
    const struct {
        std::string rules;
        SpeedPair_t speed;
        Cfg_t cfg = {};
    } cases[] = {
        {sign + "speed=80\n" + sign + "speed=60\n" + sign + "speed=70", {3, 2, false}},
        {sign + "speed=45 imperial", {4, 1, true}},
        {sign, {7, 6, false}},
        {"rule 8 B A subtype=8 speed=60", cOwn},
        {"rule 8 B A subtype=8 speed=60 both-ways", {3, 2, false}},
        {"rule 8 A B speed=45", {4, 1, false}},
        {"rule 8 A B subtype=1 speed=30", cOwn},
        {"rule 8 A B subtype=1 speed=30 when=008104", {1, 4, false}, gcInApril},
        {"rule 8 A B subtype=1 speed=30 when=008105", cOwn, gcInApril},
        {"rule 17 A B limit=9,60", cOwn},
        {"rule 17 A B limit=9,60", {3, 2, false}, {.has_dimensions = true}},
        {law + "speed=120", cOwn},
        {law, cOwn},
        {law + "speed=65 imperial", {6, 0, true}},
        {law + "speed=60\n" + law + "speed=80 block=A", {4, 2, false}},
        {law + "speed=80 block=A\nrule 19 A B speed=90", {4, 4, false}},
        {law + "speed=60 if=5:0\n" + law + "speed=80 if=5:1", {3, 2, false}},
        {law + "speed=60 if=5:0\n" + law + "speed=80 if=5:1", {4, 2, false}, {.approvals = 2}},
        {law + "speed=60\n" + law + "speed=80 if=5:1", {3, 2, false}, {.approvals = 2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.rules);
        RuledRoad_t road(c.rules, c.cfg);
        // Gives the adjacency its own speed first. The search that follows replaces it only where
        // a rule holds, and the rows expecting cOwn depend on this.
        rte_assign_adj_speeds_from_speed_cat_lmt(road.search, {&road.adj, 1});
        ASSERT_EQ(
            Ok, RTE_find_speed_restr(road.map, road.cfg, road.site, {false, true, true}, road.adj));
        EXPECT_EQ(c.speed, road.adj.SpeedPair());
        // The plain speed must have been changed along with the pair.
        EXPECT_EQ(SpeedOf(road.search, c.speed), road.adj.speed);
    }
    // Units are converted before comparing: 80 mph is 128.7 km/h, just under 130. Two values of
    // 254 are not less than one another, even in different units.
    EXPECT_TRUE(is_speed_less_than(80, true, 130, false));
    EXPECT_FALSE(is_speed_less_than(254, false, 254, true));
    // 50 km/h is about 31 mph, which lies between steps 0 and 1 of imperial class 3.
    EXPECT_TRUE(is_admin_speed_less_than_adj_speed(50, false, {3, 1, true}));
    EXPECT_FALSE(is_admin_speed_less_than_adj_speed(50, false, {3, 0, true}));
}

TEST(RestrictedSpeeds, AreToldWithoutBeingTaken) {
    RuledRoad_t road("rule 8 A B speed=45\nrule 19 A B speed=80");
    RestrictedSpeeds_t found;
    // With no flag set, the speeds found go to the last argument and the adjacency is left as it
    // was.
    ASSERT_EQ(Ok, RTE_find_speed_restr(road.map, road.cfg, road.site, {}, road.adj, &found));
    EXPECT_EQ((SpeedPair_t{6, 2, false}), road.adj.SpeedPair());
    // Class 2, step 3 is the 45 of the sign itself, although the sign makes the road take 75 when
    // speeds are assigned.
    EXPECT_EQ((SpeedPair_t{2, 3, false}), found.advised);
    EXPECT_EQ((SpeedPair_t{4, 2, false}), found.admin);

    SpeedSign_t sign;
    const MDB_rte_node_info_type& node = road.site.node;
    // This kind of sign is reported only when the longer call is asked for it with true.
    EXPECT_EQ(NotFound,
              RTE_get_speed_restr_typ_lmt(road.map, node, road.first, road.adj, {}, sign));
    ASSERT_EQ(Ok,
              RTE_get_speed_restr_typ_lmt_ex(road.map, node, road.first, road.adj, {}, true, sign));
    // The rule says 45 and the limit is 75. That is class 4, step 1, the pair the earlier table
    // expects for the same rule, since steps 2 and 4 of that class are 80 and 90. The plus
    // promotes the limit to a plain integer for the comparison.
    EXPECT_EQ(std::pair(75, false), std::pair(+sign.limit, sign.timed));

    // A timed sign is not found without a date. In April it is, and the answer says that it was
    // timed.
    const RuledRoad_t timed("rule 8 A B subtype=4 speed=30 when=008104");
    EXPECT_EQ(NotFound,
              RTE_get_speed_restr_typ_lmt(timed.map, node, timed.first, timed.adj, {}, sign));
    ASSERT_EQ(Ok, RTE_get_speed_restr_typ_lmt(timed.map, timed.site.node, timed.first, timed.adj,
                                              gcInApril, sign));
    EXPECT_EQ(std::tuple(4, 30, true), std::tuple(sign.sign_class, sign.limit, sign.timed));
}

TEST(EnvironmentalZones, ALinkGoesBeforeItsBlockAndThatBeforeTheMap) {
    using enum Zone_t;
    // Subtype 16 means Inside and a plain rule Outside. An exemption turns the answer round
    // instead of dropping the rule: the exempt block gives Inside although the map behind it says
    // Outside. A rule that is not in force, as the last one is in April, leaves None.
    const std::pair<const char*, Zone_t> cases[] = {
        {"rule 5 A B", None},
        {"rule 28 B A subtype=16", Inside},
        {"rule 28 A B subtype=16 exempt=1\nrule 28", Outside},
        {"rule 28 A B\nrule 28 block=A subtype=16", Outside},
        {"rule 28 block=A\nrule 28 subtype=16", Outside},
        {"rule 28 block=A exempt=1\nrule 28", Inside},
        {"rule 28 when=008105", None}};
    for (const auto& [rules, expected] : cases) {
        const RuledRoad_t road(rules);
        Zone_t zone{};
        EXPECT_EQ(Ok, RTE_find_env_zone_restr(road.map, &gcInApril, road.Node("A"), road.Node("B"),
                                              road.Link("ab"), zone));
        EXPECT_EQ(expected, zone) << rules;
    }
}

TEST(Fees, ASystemIsEnteredOnceAndPaidAtItsExit) {
    // Systems 9 and 7 are entered. Leaving costs 50 from 7 and 60 from 8; 5 are due in April.
    RuledRoad_t road(R"(
        rule 10 A B subtype=2 when=03000109000300010700038001070000
        rule 10 A B subtype=1 when=04000507003204800508003c
        rule 10 B A subtype=3 when=0201040405028105040b both-ways
        rule 10 B A subtype=3 when=028004ff
        rule 10 A B subtype=0x73 data=01000000)",
                     gcInApril);
    // Room for two fees where three are met, so that the count is seen to go on after the room is
    // used up.
    std::array<MDB_detailed_fee_info_t, 2> detailed;
    // System 20 was entered before this link and must stay in front of those entered here.
    MDB_rte_monetary_cost_wa_type money{
        .items = {20}, .count_at_entry = 1, .currency = 978, .detailed_fees = detailed};
    road.search.money_ids = &money;
    ASSERT_EQ(Ok, RTE_get_money_restrs(road.map, road.search, road.site, road.adj, false));
    // 7 and 9 are added behind the 20, and 8 is absent because it was never entered. For the same
    // reason the 60 due on leaving 8 are not in the total, which is 50 and 5.
    EXPECT_THAT(money.items, ::testing::ElementsAre(20, 7, 9));
    EXPECT_EQ(55, money.total);
    EXPECT_EQ(3, money.fee_count);  // with one that no database knows
    EXPECT_EQ((MDB_detailed_fee_info_t{50, 978, FeeKind_t::ByEntry}), detailed[0]);
    EXPECT_EQ((MDB_detailed_fee_info_t{5, 978, FeeKind_t::Fixed}), detailed[1]);

    // From a start on the link to A is the other direction.
    MDB_rte_goal_type start{.node_a = road.Node("A"),
                            .node_b = road.Node("B"),
                            .net_ofs = road.Link("ab"),
                            .map_id = road.map.map_id};
    road.search.bwd.target_goal = &start;
    EXPECT_EQ(Ok, RTE_get_goal_money_restrs(road.search, start.node_a, true));
    // Away from the node the link itself has to be read, and that fails until the map has been put
    // into the cache.
    start.dist_a = 1;
    EXPECT_EQ(Failure, RTE_get_goal_money_restrs(road.search, start.node_a, true));
    MDB_rte_nod_wa_type* slot = nullptr;
    MDB_rte_map_nod_info_type record;
    // Room for one map, held in `slot`, which must outlive the calls below.
    road.search.map_cache = {.maps = {&slot, 1}, .map_buffer = {}, .max_maps = 1};
    ASSERT_EQ(Ok, rte_add_map_with_mem(road.search.map_cache, road.map, nullptr, false,
                                       road.search.list_mem.heap, 24, &record));
    EXPECT_EQ(Ok, RTE_get_goal_money_restrs(road.search, start.node_a, true));
    // The earlier 55 remain. The other direction adds the 5 of the rule for both ways and the 255
    // of the one from B to A; the call at distance 0 added nothing and neither did the failed one.
    EXPECT_EQ(55 + 5 + 255, money.total);
}

class FeesOfDatabases : public testing::DatabaseFolder_t {};

TEST_F(FeesOfDatabases, ATollOfARouteCostsWhatTheDatabaseSays) {
    AddTolls("2020-2-1 0:0:0", "(1, 100, 0, 1440)");
    const time_type time{8, 0, 0};
    testing::RuledRoad_t road("rule 10 A B subtype=0x73 data=01000000 when=00000080",
                              {.depart_date = &cFriday, .depart_time = &time});
    MDB_detailed_fee_info_t detailed;
    MDB_rte_monetary_cost_wa_type money{.items = {}, .detailed_fees = {&detailed, 1}};
    // The fee is looked up through the map's host, so this has to be set before the call. With it
    // the fee is recorded at 100 and marked as coming from a database.
    road.map.user_hndl = &mHost;
    road.search.money_ids = &money;
    EXPECT_EQ(Ok, RTE_get_money_restrs(road.map, road.search, road.site, road.adj, false));
    EXPECT_EQ((MDB_detailed_fee_info_t{100, 978, FeeKind_t::Database}), detailed);
    EXPECT_EQ(1, money.fee_count);
}

TEST(Fees, AreNotDueOnAnotherRoadBetweenTheSameNodes) {
    // Two roads join A and B, and the rule is bound to one of them by `over=ab`. Going by nodes
    // alone would charge both.
    const testing::Town_t town("format=2", R"(node A 0,0
        node B 1130,0
        road 2 A B name=ab
        road 6 A 500,400 B name=free
        rule 10 A B over=ab subtype=3 when=02800405)");
    RTE_wa_type search;
    Cfg_t cfg = gcInApril;
    search.cfg = &cfg;
    for (const auto& [link, due] : {std::pair{"ab", 5u}, {"free", 0u}}) {
        // A fresh account for each link, since fees are added to what is already there.
        MDB_rte_monetary_cost_wa_type money;
        search.money_ids = &money;
        NodeSite_t site;
        MDB_adj_node_info_type adj;
        std::uint8_t count = 0;
        // Asking for one link lets a single adjacency suffice as room.
        ASSERT_EQ(Ok, ReadNodeSite(town.map, nullptr, town.Node("A"), {.link_id = town.Link(link)},
                                   site, {&adj, 1}, count));
        ASSERT_EQ(Ok, RTE_get_money_restrs(town.map, search, site, adj, false));
        EXPECT_EQ(due, money.total) << link;
    }
}

// Makes a goal on the link from A to B with both directions open and equal speeds, so that
// whatever differs afterwards comes from the restrictions. `east` is in the units of the rule
// texts and is shifted to semicircles.
MDB_rte_goal_type GoalOn(const RuledRoad_t& road, std::int32_t east) {
    MDB_rte_goal_type goal{.posn = {0, east << 8},
                           .node_a = road.Node("A"),
                           .node_b = road.Node("B"),
                           .net_ofs = road.Link("ab")};
    goal.goal_flags = goal_flag::gcTowardsA | goal_flag::gcTowardsB;
    goal.SetSpeedAt(goal_flag::gcSpeedTowardsAAt, {6, 2});
    goal.SetSpeedAt(goal_flag::gcSpeedTowardsBAt, {6, 2});
    return goal;
}

TEST(GoalRestrictions, CloseTheWrongWay) {
    // The flags open at a destination mirror those at a start: one way from A to B leaves B open
    // to a start and A to a destination. At A itself a start keeps both. The timed rules show when
    // a goal is judged: a start at noon, a destination about two hours later, so a rule that
    // closes the start no longer touches the destination.
    constexpr std::uint32_t cA = goal_flag::gcTowardsA, cB = goal_flag::gcTowardsB;
    // 200 km from the origin; only the estimated time of arrival depends on it.
    const scposn_type farAway{107 * 200000, 0};  // two hours
    const struct {
        const char* rule;
        bool isStart;
        std::int32_t east;
        std::uint32_t open;
        Cfg_t cfg = gcInApril;
    } cases[] = {{"3 A B", true, 500, cB},
                 {"3 A B", false, 500, cA},
                 {"3 A B", true, 0, cA | cB},
                 {"3 A B", false, 0, cA},
                 {"3 B A subtype=1", true, 500, cB},
                 {"3 B A", true, 500, cA},
                 {"3 A B exempt=1", true, 500, cA | cB},
                 {"3 A B when=008c0b0d", true, 500, cB},
                 {"3 A B when=008c0b0d", true, 500, cA | cB, {}},
                 {"3 A B when=008c0b0d", false, 500, cA | cB},
                 {"3 A B when=008c0e0f", false, 500, cA}};
    for (const auto& c : cases) {
        const RuledRoad_t road(std::string("rule ") + c.rule);
        MDB_rte_goal_type goal = GoalOn(road, c.east);
        // One semicircle off the line, which must not keep the goal from being matched to the
        // link.
        goal.posn.lat += 1;  // a point on a slanting road is rounded
        const MDB_rte_start_info_type start{
            .snap_flag = c.isStart, .road_only = true, .rte_cfg = &c.cfg, .trip_start = &farAway};
        EXPECT_EQ(Ok, RTE_check_goal_restrictions(road.map, goal, start));
        EXPECT_EQ(c.open, goal.goal_flags & (cA | cB)) << &c - cases;
    }
}

TEST(GoalRestrictions, SetSpeedsZoneAndGroup) {
    const RuledRoad_t road("rule 3 A B subtype=2\nrule 8 A B subtype=8 speed=60 group\nrule 28");
    MDB_rte_goal_type goal = GoalOn(road, 500);
    // Set beforehand to see what the check makes of a flag that is already there.
    goal.goal_flags |= goal_flag::gcOneWay;
    ASSERT_EQ(
        Ok, RTE_check_goal_restrictions(road.map, goal, {.road_only = true, .rte_cfg = &road.cfg}));
    EXPECT_EQ((SpeedPair_t{6, 2}), goal.SpeedTowardsA());
    // The sign stands in the direction of B, so the other direction keeps its speed of class 6,
    // step 2.
    EXPECT_EQ((SpeedPair_t{3, 2}), goal.SpeedTowardsB());
    // The mask picks the three lowest and four highest bits and leaves the speeds between them out
    // of the comparison.
    EXPECT_EQ(0x60000007, goal.goal_flags & 0xF0000007);
}

// Calls all that reads restrictions, and answers how many it met.
int ReadAllRules(const MDB_rte_nod_wa_type& map, std::uint32_t a, std::uint32_t b,
                 std::uint32_t link) {
    static constexpr std::uint32_t cTanks[] = {900, 5000};
    Cfg_t cfg = gcInApril;
    // Vehicle, propane and toll settings are switched on together so that the readers behind them
    // have work to do.
    cfg.has_dimensions = cfg.propane_flag = cfg.toll_paid = true;
    cfg.propane_data = cTanks;
    // The tank count has to match the two entries of cTanks, which the configuration only points
    // to.
    cfg.propane_tank_count = cfg.toll_level = 2;
    MDB_rte_monetary_cost_wa_type money;
    RTE_wa_type search;
    search.cfg = &cfg;
    search.money_ids = &money;

    // The answers are dropped on purpose. On damaged data a failure is as good as a success, and
    // what is tested is that the calls return.
    MDB_rte_goal_type goal{.posn = {0, 50 << 8}, .node_a = a, .node_b = b, .net_ofs = link};
    (void)RTE_check_goal_restrictions(map, goal, {.road_only = true, .rte_cfg = &cfg});
    (void)RTE_find_edge_node(map, {}, goal.node_a, 0);
    NodeSite_t site;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
    std::uint8_t count = 0;
    // Without a readable node there is nowhere to start the walk, so none are met.
    if (ReadNodeSite(map, &search, a, {}, site, adjs, count) != Ok) {
        return 0;
    }
    Zone_t zone{};
    (void)rte_find_speed_restr_ex(map, &search, cfg, site, {true, true, true}, adjs[0]);
    (void)RTE_find_env_zone_restr(map, &cfg, a, b, adjs[0].link_id, zone);
    (void)RTE_get_money_restrs(map, search, site, adjs[0], false);

    int met = 0;
    RestrictionWalk_t walk;
    MDB_rte_restriction_type r;
    constexpr auto& cAll = MDB_rte_restr_type_mask_all;
    // Walks the rules of the link, the block and the map with one mask, which both calls must
    // share. The first status other than Ok ends the walk, whether it is the end of the rules or
    // damage.
    for (Status_t status = MDB_rte_get_first_restr_all_levels(map, site.restr_pos, site.block, walk,
                                                              r, nullptr, cAll, true);
         status == Ok; status = MDB_rte_get_next_restr_all_levels(map, walk, r, cAll), ++met) {
        // Declared inside the loop so that nothing read from one rule is carried over to the next.
        RestrictionDetails_t details;
        AdminSlot_t slot{};
        bool answer = false;
        std::array<LaneConnection_t, 4> lanes;
        std::array<std::uint8_t, 2> markings;
        std::size_t laneCount = 0;
        (void)ReadRestrictionDetails(cfg, map, r, details);
        (void)RTE_restr_applies_to_cfg(cfg, map, r, details, &search.goal_pos, answer);
        (void)DoConditionsHold(&search, cfg, map, r, site.node.posn, true, slot, answer);
        // The zone is passed so that the branch that writes it is run too.
        get_restriction_cost(search, r, details, map, {&adjs[0], site.node.posn, 0, &zone});
        (void)MDB_get_lane_cons_from_restriction(map.nod_wa, r, lanes, laneCount);
        (void)MDB_get_lane_markings_from_restriction(map.nod_wa, r, markings);
    }
    return met;
}

TEST(Restrictions, SurviveDamageAndSmallPages) {
    const std::string roads = R"(
        node A 0,0 edge
        node B 100,0 edge
        node C 100,100 new-block
        road 2 A B name=ab
        road 6 B C
        rule 0 A B C
        rule 3 A B when=408d3e07891e
        rule 4 A B subtype=10 when=008104
        rule 6 A B subtype=1 exempt=0x3be
        rule 8 A B speed=45
        rule 10 A B subtype=0x62 when=04000507003204800508003c data=07000000
        rule 12 A B subtype=0x21 data=e401
        rule 17 A B limit=9,60
        rule 17 A B limit=5,7 load=16
        rule 19 A B speed=80 if=1:7,5:0
        rule 27 A B data=002407000000ffff
        rule 29 A B data=020708
        rule 32 A B data=1442794429
        rule 28 subtype=16 when=008104
        rule 19 subtype=0x5e0 speed=90 if=2:0
    )";
    // The second form of the file adds a rule for a block and a grouped one to the fifteen above.
    for (const auto& [form, more] :
         {std::pair<std::string, std::string>{"format=1", ""},
          {"format=2", "rule 28 block=A exempt=0x1000\nrule 5 A B group"}}) {
        const testing::Town_t town(form, roads + more);
        const auto readAll = [&](const std::string& nod, unsigned page) {
            // Declared before the map, which keeps a pointer to it, and so outlives it.
            FolderHost_t host({{"T.NOD", nod}}, page);
            MDB_rte_nod_wa_type map;
            map.user_hndl = &host;
            return MDB_open_nod_file(map.nod_wa, "T", host) == Ok
                       ? ReadAllRules(map, town.Node("A"), town.Node("B"), town.Link("ab"))
                       : 0;
        };
        // Pages of 1 and 3 bytes split fields across page borders. The undamaged file must give
        // the same count at each size: 15 rules, or 17 with the two that are added.
        for (const unsigned page : {1, 3, 512, 4096}) {
            EXPECT_EQ(more.empty() ? 15 : 17, readAll(town.files.at("T.NOD"), page));
        }
        // No count is expected here, as damage may hide rules or the whole file. The node and link
        // ids still come from the intact town.
        ForEachDamaged(town.files.at("T.NOD"), [&](const std::string& nod) { readAll(nod, 512); },
                       {.mutations = 3000, .places = {}});
    }
}

}  // namespace
}  // namespace unt

/*
 * Checks what restrictions do to the moves out of a node, on a small town of roads with rules
 * added as text. A test builds the town, lays a path of search entries through it and makes the
 * pass for one move at its end; the cost, flags, speed or sign that results is then compared.
 * Paths are strings of node letters, and the last letter is the node moved to. The later tests
 * need no search entries: they ask about a list of nodes, or about the speed limits of a link.
 */
#include "RTE/restrictions/turns.h"

#include "RTE/costs/testing.h"
#include "RTE/restrictions/paths.h"
#include "RTE/restrictions/speed_info.h"

namespace unt {
namespace {

using enum Status_t;
using Cfg_t = MDB_rte_cfg_type;

//       G   H
//       |   |
//   A---B---C---D---E     from A to D is one main road, which may be travelled past B and C
//           |   |
//           I   F
const std::string gcRoads = R"(
    node A 0,0
    node B 100,0
    node C 200,0
    node D 300,0
    node E 400,0
    node F 300,-100
    node G 100,100
    node H 200,100
    node I 200,-100
    road 2 A B C D class=2 speed=6 skips name=main
    road 6 D E class=2
    road 6 D F
    road 6 G B
    road 6 H C I
)";

// The first rule gets its prefix here, so a further one must bring its own after a line break, as
// in "5 B C H\nrule 3 C H". `rules` holds the result of the last Make.
struct Turn_t : testing::SearchedTown_t {
    explicit Turn_t(const std::string& rules, const Cfg_t& config = {})
        : SearchedTown_t(gcRoads + "rule " + rules, config) {}

    // Makes the pass at the end of the path, for the move to `to`.
    Status_t Make(const RTE_olist_entry_type& entry, char to, bool forward = true) {
        const std::string here = NodeName(entry.node_id);
        const NodeSite_t site = Site(here[0]);
        adj = Adjacency(here[0], to);
        // The spans have one element each, since the pass wants as many sets of rules as
        // adjacencies.
        return rte_apply_turn_restrictions(wa, {forward ? wa.fwd : wa.bwd, entry, map, site},
                                           {&adj, 1}, {&rules, 1});
    }

    // For "BCH" the path is B C, and the move judged is the one from C to H.
    std::uint32_t Cost(const std::string& path, bool forward = true) {
        EXPECT_EQ(Ok, Make(Path(path.substr(0, path.size() - 1)), path.back(), forward));
        return rules.cost;
    }

    // Without the rules for a whole node.
    std::uint32_t CostAlone(const std::string& path, bool forward) {
        const RTE_olist_entry_type& entry = Path(path.substr(0, path.size() - 1));
        const char here = NodeName(entry.node_id)[0];
        const NodeSite_t site = Site(here);
        adj = Adjacency(here, path.back());
        // The call only raises the cost, so it must start at zero for the result to be that of
        // this move.
        std::uint32_t cost = 0;
        EXPECT_EQ(Ok, rte_is_turn_restricted(wa, {forward ? wa.fwd : wa.bwd, entry, map, site}, adj,
                                             cost));
        return cost;
    }

    MDB_adj_node_info_type adj;
    MoveRules_t rules;
};

// A backward search builds its path against the direction of travel. HCB is then driven as B C H,
// so a ban on B C H meets it there but not in a forward search. A chain longer than the path does
// not hold: CDF lacks the G and B of G B C D F.
TEST(TurnRestrictions, HoldOnlyForThePathThatEndsWithThem) {
    const struct {
        const char *rules, *path;
        bool forward;
        std::uint32_t cost;
    } cases[] = {
        {"5 B C H", "BCH", true, gcForbidden},
        {"5 B C H", "BCI", true, 0},
        {"5 B C H", "DCH", true, 0},
        {"5 B C H", "HCB", true, 0},
        {"5 B C H", "HCB", false, gcForbidden},
        {"5 B C H", "BCH", false, 0},
        {"5 B C H exempt=1", "BCH", true, 0},
        {"5 G B C D F", "GBCDF", true, gcForbidden},
        {"5 G B C D F", "ABCDF", true, 0},
        {"5 G B C D F", "CDF", true, 0},
        {"5 G B C D F", "FDCBG", false, gcForbidden},
        {"5 G B C D F", "EDCBG", false, 0},
        {"5 C D F", "ADF", true, gcForbidden},  // the search did not stop at C
        {"5 G B C", "GBD", true, gcForbidden},  // nor will it
        {"5 C D both-ways", "EDC", true, gcForbidden},
        {"5 C D", "EDC", true, 0},
        {"5 B C H when=0080\nrule 3 C H when=0080", "BCH", true, 600},
        {"2 subtype=1 block=C", "BCH", true, 600},
        {"2 subtype=2\nrule 5 B C H when=0080", "BCH", true, 2400},
    };
    // Both entry points must give the same cost for these rules. Each call gets a town of its own,
    // so nothing that one pass leaves behind can sway the other.
    for (const auto& c : cases) {
        EXPECT_EQ(c.cost, Turn_t(c.rules).Cost(c.path, c.forward)) << c.rules << ": " << c.path;
        EXPECT_EQ(c.cost, Turn_t(c.rules).CostAlone(c.path, c.forward))
            << c.rules << ": " << c.path;
    }
    // By default such a ban adds a cost instead of forbidding the move; with the option off it
    // adds nothing.
    EXPECT_EQ(0U, Turn_t("5 B C H when=0080", {.undated_restrictions = false}).Cost("BCH"));

    // The pass fails even though the move goes to I, while the faulty chain ends at H.
    Turn_t malformed("5 B C H both-ways");
    EXPECT_EQ(Failure, malformed.Make(malformed.Path("BC"), 'I'));
}

// The entries hold just C and D; the way before them comes from `prev_adjs`, nearest node first.
// With B alone the chain still lacks G and the move is free. Once G is added, G B C D F is
// complete and the move is forbidden.
TEST(TurnRestrictions, ReachBackIntoAnEarlierSearch) {
    Turn_t turn("5 G B C D F");
    RTE_olist_entry_type& goal = turn.Path("CD");
    goal.entry_flags.from_clist_goal = true;
    turn.wa.fwd.prev_adjs[0] = {turn.Node('B'), turn.Link("main")};
    EXPECT_EQ(Ok, turn.Make(goal, 'F'));
    EXPECT_EQ(0U, turn.rules.cost);
    turn.wa.fwd.prev_adjs[1] = {turn.Node('G'), turn.Adjacency('G', 'B').link_id};
    EXPECT_EQ(Ok, turn.Make(goal, 'F'));
    EXPECT_EQ(gcForbidden, turn.rules.cost);
}

TEST(TurnRestrictions, SetDirectionsSpeedsAndSigns) {
    Turn_t oneWay("3 B C both-ways");
    EXPECT_EQ(0U, oneWay.Cost("ABD"));
    // The one-way marks are in the two low bits. Comparing both at once also shows that the
    // opposite mark is absent.
    EXPECT_EQ(adj_flag::gcClosedBackward, oneWay.adj.flags & 3);
    EXPECT_EQ(0U, oneWay.Cost("DCB"));
    EXPECT_EQ(adj_flag::gcClosedForward, oneWay.adj.flags & 3);

    const std::string law = "19 speed=50 subtype=0x5e0";
    // The law names no nodes and holds for the map, until a rule on the link itself puts 80 in
    // place of its 50.
    for (const auto& [rules, kph] : {std::pair<std::string, int>{"8 B C subtype=8 speed=60", 60},
                                     {"8 B C speed=40", 75},  // only advised
                                     {law, 50},
                                     {law + "\nrule 19 B C speed=80", 80}}) {
        Turn_t limited(rules);
        EXPECT_EQ(0U, limited.Cost("ABC"));
        EXPECT_EQ(kph, limited.adj.SpeedPair().Speed()) << rules;
        // The adjacency's speed is in tenths of a metre per second: 60 km/h is 16.67 m/s, or about
        // 167. The tolerance takes up the rounding.
        EXPECT_NEAR(kph / 0.36, limited.adj.speed, 1) << rules;
    }

    Turn_t sign("21 B C data=14");
    sign.Cost("BCH");
    EXPECT_EQ(TrafficControl_t::None, sign.rules.control);
    sign.wa.ext_info_on = true;
    // The sign is for those who reach C from B. A backward move from C to B is driven that way
    // too, while a forward path from H is not.
    for (const auto& [path, forward, stops] :
         {std::tuple{"BCH", true, true}, {"HCB", false, true}, {"HCB", true, false}}) {
        sign.Cost(path, forward);
        EXPECT_EQ(stops, sign.rules.control == TrafficControl_t::StopSign) << path;
    }
}

// A forward move into the group is charged on entry, unless the entry still has distance left from
// a group it was in shortly before.
TEST(TurnRestrictions, ChargeOnceForAGroupOrAZone) {
    Turn_t group("2 C H group both-ways");
    EXPECT_EQ(1800U, group.Cost("BCH"));
    EXPECT_TRUE(group.rules.in_group);
    RTE_olist_entry_type& lately = group.Path("BC");
    lately.restr_group_dist = 200;
    EXPECT_EQ(Ok, group.Make(lately, 'H'));
    EXPECT_EQ(0U, group.rules.cost);
    // Going backward, the charge falls where the distance left runs out. 200 does not last for the
    // 239 m of the link, so 1800 is due; 300 does, and the move is free.
    for (const auto& [left, cost] : {std::pair{200, 1800U}, {300, 0U}}) {  // the link has 239 m
        lately.restr_group_dist = left;
        EXPECT_EQ(Ok, group.Make(lately, 'I', false));
        EXPECT_EQ(cost, group.rules.cost);
    }
    // The first link out of the group may be long enough by itself.
    lately.restr_group_dist = 0;
    lately.link_attrs.restriction_group = true;
    // With the last link in the group, the configured window is what the 239 m are held against: 0
    // and 200 fall short, 300 does not.
    for (const auto& [window, cost] : {std::pair{0, 1800U}, {200, 1800U}, {300, 0U}}) {
        group.cfg.group_distances[0] = window;
        EXPECT_EQ(Ok, group.Make(lately, 'I', false));
        EXPECT_EQ(cost, group.rules.cost);
    }
    // This option accounts for 600 of the 1800.
    group.cfg.sol_penalty_on = false;
    EXPECT_EQ(1200U, group.Cost("BCH"));

    bool inGroup = false;
    const std::uint32_t link = group.Adjacency('C', 'H').link_id;
    for (const char previous : {'H', 'I'}) {
        EXPECT_EQ(Ok, RTE_is_seg_in_restr_group(group.wa, 0, group.Node('C'), group.Node(previous),
                                                link, inGroup));
        EXPECT_EQ(previous == 'H', inGroup);
    }

    // The link's word goes before that of the map.
    Turn_t zone("28\nrule 28 C I both-ways", {.sol_flag = true, .sol_time = 77});
    // The charge is the configured `sol_time`. The backward pass over the same nodes adds nothing.
    EXPECT_EQ(77U, zone.Cost("BCH"));
    EXPECT_EQ(0U, zone.Cost("BCI"));
    EXPECT_EQ(0U, zone.Cost("BCH", false));
}

TEST(PathRestrictions, AreFoundFromEitherEnd) {
    Turn_t turn("5 G B C H\nrule 5 B C I when=0080\nrule 5 D F");
    // Folds the verdict into one number, so that bans and costs can be compared alike. An
    // `interest` of 0 stands for no node of interest.
    const auto judge = [&](const std::string& path, std::size_t first, std::size_t last,
                           bool skip = false, char interest = 0) {
        std::vector<std::uint32_t> ids;
        for (const char name : path) {
            ids.push_back(turn.Node(name));
        }
        PathVerdict_t verdict;
        EXPECT_EQ(Ok, rte_is_path_restricted(turn.wa, ids, first, last, skip, verdict,
                                             interest != 0 ? turn.Node(interest) : gcNone));
        return verdict.restricted ? gcForbidden : verdict.cost;
    };
    // The two ends may be given in either order, for the path is still read in list order. The
    // chain must lie between them: 0 to 2 leaves out H, and 1 to 3 leaves out G. Reversing the
    // list itself gives another path, which is free.
    EXPECT_EQ(gcForbidden, judge("GBCH", 0, 3));
    EXPECT_EQ(gcForbidden, judge("GBCH", 3, 0));
    EXPECT_EQ(0U, judge("GBCH", 0, 2));
    EXPECT_EQ(0U, judge("GBCH", 1, 3));
    EXPECT_EQ(0U, judge("HCBG", 0, 3));
    EXPECT_EQ(600U, judge("ABCI", 1, 3, false, 'C'));
    EXPECT_EQ(0U, judge("ABCI", 1, 3, false, 'I'));
    EXPECT_EQ(gcForbidden, judge("DF", 0, 1));
    // With `skip` set, this ban of two nodes is passed over.
    EXPECT_EQ(0U, judge("DF", 0, 1, true));

    const std::uint32_t id = turn.map.map_id;
    std::vector<PathNode_t> nodes = {
        {id, turn.Node('B')}, {id, turn.Node('C')}, {id, turn.Node('I')}, {id + 1, 0}};
    for (const auto& [required, cost] : {std::pair{2, 600U}, {3, 0U}}) {
        PathVerdict_t verdict;
        EXPECT_EQ(Ok, RTE_is_generic_path_restricted(
                          {.nodes = nodes, .required = required}, turn.cfg, nullptr,
                          Rte::GetMapFromRouteWorkAreaById, &turn.wa, verdict));
        EXPECT_EQ(cost, verdict.cost);
    }
}

TEST(SpeedLimits, AreARangeUnlessTheMapStatesOne) {
    // A `limit` goes before the `speed` of the road: 4 alone gives 71 to 90, and a limit of 15
    // turns that into 41 to 54. Equal ends mean one stated speed, such as 100.
    for (const auto& [options, low, high] : {std::tuple{"speed=4", 71, 90},
                                             {"speed=4 limit=15", 41, 54},
                                             {"speed=0", 0, 10},
                                             {"speed=5 limit=2", 100, 100},
                                             {"speed=7 limit=6", 0, 254}}) {
        testing::Town_t town("format=2", std::string("road 2 0,0 100,0 name=r ") + options);
        MDB_speed_lmt_info_type info;
        EXPECT_EQ(Ok, MDB_get_link_speed_lmt_info(town, town.Link("r"), info));
        EXPECT_EQ(std::tuple(low, high), std::tuple(info.low, info.high)) << options;
    }
    Turn_t turn("8 B C speed=40\nrule 19 B C speed=120");
    MDB_speed_lmt_info_type info;
    EXPECT_EQ(Ok, MDB_get_speed_lmt_info(turn, turn.map, turn.cfg, turn.Site('B'),
                                         turn.Adjacency('B', 'C'), gcNone, info));
    // The range stays that of the road. The rules do not narrow it but are reported beside it,
    // rule 8 as `second` and rule 19 as `third`.
    EXPECT_EQ(std::tuple(101, 130, 40, 120),
              std::tuple(info.low, info.high, info.second, info.third));
}

}  // namespace
}  // namespace unt

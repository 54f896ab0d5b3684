/*
 * Pins what FuseManeuvers makes of the maneuver bytes of short made-up routes. A table row gives
 * the stops of a route and the bytes expected afterwards; Fused turns the stops into nodes, runs
 * the pass over them in place and prints all bytes in hex, so a failed row shows the whole route.
 * The distance limits come in pairs of rows, one that just fuses and one a metre beyond.
 */
#include "RTE/guide/fusion.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <memory>
#include <string>
#include <vector>

namespace unt::guide {

namespace {

using namespace route_node_flag;

// A node in brief: `turn` is in 1/256 of a circle clockwise, so 64 is a right angle to the right
// and 216 is 40 to the left, and `metres` is the way to the next node.
struct Stop_t {
    int maneuver, turn, metres;
    std::uint32_t flags = 0;
};

// The maneuver bytes of a route through one map.
std::string Fused(const std::vector<Stop_t>& stops, MDB_rte_cfg_type cfg = {}) {
    std::vector<Node_t> nodes;
    for (const Stop_t& stop : stops) {
        Node_t& node = nodes.emplace_back(Node_t{.link_id = 1, .flags = stop.flags});
        node.maneuver = stop.maneuver;
        node.distance = stop.metres;
        SetTurn(node, stop.turn);
    }
    const auto search = std::make_unique<RTE_wa_type>();
    search->cfg = &cfg;
    const MDB_rte_goal_type end;
    MDB_rte_type route{.node_count = static_cast<std::uint32_t>(nodes.size()),
                       .nodes = nodes.data()};
    Pass_t pass{rte_maneuver_wa_type(*search),
                route,
                {route, reinterpret_cast<std::byte*>(nodes.data() + nodes.size())},
                end,
                end,
                gcNone,
                nullptr};
    EXPECT_EQ(Status_t::Ok, FuseManeuvers(pass));
    std::string text;
    for (const Node_t& node : nodes) {
        char word[8];
        // The two digits hold a code and its flags, as in 59, which is KeepRight (19) with
        // gcInSpan (40).
        std::snprintf(word, sizeof word, " %02x", node.maneuver);
        text += word;
    }
    return text.erase(0, 1);
}

// A jog within a junction becomes the keep code with 0x20 set, 39 or 38, and its second turn is
// cleared. A keep before a turn goes unless it points to the other side, lies in a span or is too
// far off.
TEST(Fusion, MakesAKeepOfAJogAndDropsOneBeforeATurn) {
    const struct {
        const char* what;
        std::vector<Stop_t> stops;
        const char* bytes;
    } cases[] = {
        {"a jog to the right", {{Right, 40, 30, gcGuidanceAttribute0}, {Left, 216, 0}}, "39 00"},
        {"a jog to the left", {{KeepLeft, 216, 30, gcGuidanceAttribute0}, {Right, 40, 0}}, "38 00"},
        {"a longer one", {{Right, 40, 31, gcGuidanceAttribute0}, {Left, 216, 0}}, "02 06"},
        {"one over a street", {{Right, 40, 30}, {Left, 216, 0}}, "02 06"},
        {"a keep near its turn", {{KeepRight, 4, 30}, {0, 0, 30}, {Right, 64, 0}}, "00 00 02"},
        {"a keep farther off", {{KeepRight, 4, 31}, {0, 0, 30}, {Right, 64, 0}}, "19 00 02"},
        {"a keep to the other side", {{KeepLeft, 252, 30}, {Right, 64, 0}}, "18 02"},
        {"a keep in a span", {{KeepRight | gcInSpan, 4, 30}, {Right, 64, 0}}, "59 02"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.bytes, Fused(c.stops)) << c.what;
    }
    MDB_rte_cfg_type onFoot;
    onFoot.vehicle_type = vehicle::gcPedestrian;
    EXPECT_EQ("19 02", Fused({{KeepRight, 4, 30}, {Right, 64, 0}}, onFoot));
}

TEST(Fusion, AnnouncesAJunctionViewTogetherWithTheTurnInItsJunction) {
    constexpr std::uint32_t cView = gcJunctionView, cInJunction = gcGuidanceAttribute0;
    // A turn that is reached through nodes of the junction, at most 50 m on, moves to the node of
    // the view: Right (02) becomes 22 there and leaves 00 behind. Otherwise the view gets 09 for
    // itself.
    const struct {
        const char* what;
        std::vector<Stop_t> stops;
        const char* bytes;
    } cases[] = {
        {"a view alone", {{0, 0, 900, cView}, {Right, 64, 0}}, "09 02"},
        {"a turn of the junction", {{0, 0, 50, cView | cInJunction}, {Right, 64, 900}}, "22 00"},
        {"a turn too far off", {{0, 0, 51, cView | cInJunction}, {Right, 64, 0}}, "09 02"},
        {"a turn with its own view",
         {{0, 0, 20, cView | cInJunction}, {Right, 64, 0, cView}},
         "09 02"},
        {"a turn two nodes on",
         {{0, 0, 20, cView | cInJunction}, {0, 0, 20, cInJunction}, {Left, 192, 0}},
         "26 00 00"},
        {"a turn behind the junction",
         {{0, 0, 20, cView | cInJunction}, {0, 0, 20}, {Left, 192, 0}},
         "09 00 06"},
        {"a view in a span", {{gcInSpan, 0, 20, cView}}, "40"},
    };
    MDB_rte_cfg_type cfg;
    for (const auto& c : cases) {
        cfg.attr_enable[NoViewOnly] = false;
        EXPECT_EQ(c.bytes, Fused(c.stops, cfg)) << c.what;
    }
    // With the default settings a view without a turn says nothing.
    EXPECT_EQ("00", Fused({{0, 0, 900, cView}}));
}

}  // namespace

}  // namespace unt::guide

// Whom a restriction concerns, and when.
#include "RTE/restrictions/in_force.h"
#include "RTE/restrictions/testing.h"

namespace unt {
namespace {

using enum Status_t;
using testing::RuledRoad_t;
using Cfg_t = MDB_rte_cfg_type;

// One row of a table: a rule in the words RuledRoad_t takes, the vehicle that meets it, and
// whether the rule is expected to concern that vehicle. `tile` and `road` are extra words for the
// map and the road.
struct Case_t {
    std::string rule;
    Cfg_t cfg;
    bool applies;
    std::string tile = {}, road = {};
};

// The destination lies at 0,0.
void Expect(const std::vector<Case_t>& cases) {
    // A rule concerns the vehicle when its modifiers hold and no exemption lets the vehicle off. A
    // row that expects false may be settled by either half, and the second is not asked once the
    // first has failed. The modifier status has to be Ok either way.
    for (const Case_t& c : cases) {
        // The index is worked out from the address, which needs `c` to be a reference into the
        // vector and not a copy.
        SCOPED_TRACE(std::to_string(&c - cases.data()) + ": " + c.rule);
        const RuledRoad_t road("rule " + c.rule, c.cfg, c.tile, c.road);
        const scposn_type destination{};
        AdminSlot_t slot{};
        bool modifiersHold = false;
        EXPECT_EQ(Ok,
                  get_transport_modifier_status(road.first, c.cfg, road.map, slot, modifiersHold));
        EXPECT_EQ(c.applies,
                  modifiersHold && !rte_ignore_restriction(c.cfg, road.first, road.details,
                                                           &road.adj, road.map, &destination));
    }
}

// A row may name its own vehicle type, such as 12, and keep it; type 0 counts as unset and becomes
// a truck. The other two fields are overwritten whatever the row says.
Cfg_t Truck(Cfg_t cfg = {}) {
    cfg.vehicle_type = cfg.vehicle_type != 0 ? cfg.vehicle_type : vehicle::gcTruck;
    cfg.has_dimensions = true;
    cfg.local_access_dist = 1000;
    return cfg;
}

TEST(Restrictions, ConcernVehiclesThatAreNotExempt) {
    Cfg_t walker;
    MDB_init_route_config_ped(walker);
    const Cfg_t lightMotorHome{.vehicle_type = 12, .weight = 3};
    // A bit of `exempt` lets off the vehicle type of that number: 1 is bit 0, the type of an empty
    // configuration. The mask 0x3be lacks bits 0 and 6, so the default vehicle is concerned and
    // the walker is not. 0x20a and 0x208 differ in bit 1 alone, and that bit decides for a vehicle
    // with avoid_carpool off. Bit 12, or 0x1000, helps type 12 once the tile's classes, 0x13ff,
    // include it.
    Expect({{"5 A B", {}, true},
            {"5 A B exempt=1", {}, false},
            {"5 A B exempt=1", Truck(), true},
            {"5 A B exempt=1", {}, true, "", "access=1"},
            {"5 C B A exempt=1", {}, false},
            {"5 A B exempt=0x10", walker, false},
            {"6 A B exempt=0x3be", {}, true},
            {"6 A B exempt=0x3be", walker, false},
            {"6 A B exempt=0x3ff", {}, true, "", "access=1"},
            {"6 A B exempt=0x20a", {}, true},
            {"6 A B exempt=0x20a", {.avoid_carpool = false}, false},
            {"6 A B exempt=0x208", {.avoid_carpool = false}, true},
            {"13 A B", {}, false},
            {"1 A B subtype=2", {}, false},
            {"1 A B subtype=3", {}, true},
            {"8 A B speed=30", walker, false},
            {"9 A B", walker, false},
            {"10 A B", walker, false},
            {"4 A B subtype=10", walker, false},
            {"4 A B", walker, true},
            {"10 A B exempt=1", {.vehicle_type = 12}, true},
            {"10 A B exempt=1", {.vehicle_type = 12}, false, "nodflags=0x40000000"},
            {"5 A B exempt=0x1000", lightMotorHome, true},
            {"5 A B exempt=0x1000", lightMotorHome, false, "classes=0x13ff"},
            {"21 A B data=01", Truck(), true},
            {"21 A B data=01", Truck({.dimension_flag = true}), false},
            {"21 A B data=14", Truck({.dimension_flag = true}), true}});

    // The exemption does not help where the restriction begins on a closed link.
    const RuledRoad_t road("rule 5 A B C exempt=1", {}, "", "access=1");
    // Starts as the opposite of the expected answer, so that the check fails if the call leaves it
    // untouched.
    bool applies = false;
    EXPECT_EQ(Ok, RTE_restr_applies_to_cfg({}, road.map, road.first, {}, nullptr, applies));
    EXPECT_TRUE(applies);
    // A copy is bent so that its two nodes are A and C, a pair the rule did not begin with. The
    // call has to report Failure instead of answering yes or no.
    MDB_rte_restriction_type astray = road.first;
    astray.restr_node_cnt = 2;
    astray.restr_nodes[1] = road.Node("C");
    EXPECT_EQ(Failure, RTE_restr_applies_to_cfg({}, road.map, astray, {}, nullptr, applies));
}

TEST(Restrictions, TransportLimitsGoBySizeWeightAndLoad) {
    // Both strings end in a position, east before north, in steps of 256 semicircles. At about 107
    // semicircles to the metre, 100 steps are some 240 m and 5000 are some 12 km, on either side
    // of the 1000 m that Truck() allows for local access.
    const std::string far = " 5000,0", local = " exempt=0x100 100,0";
    // A limit is broken by more than its value: 401 breaks 400, while 400 does not. An unknown
    // height counts as too high, but a vehicle without has_dimensions is not held to the limit.
    // The 1350 imperial falls between 411 and 412 cm, which fits 13.5 feet or 411.48 cm. Tenths of
    // a weight are preferred to the whole number, so 71 breaks 7 although the weight given is 7.
    // Near the destination an exempt weight limit still applies unless it is also timed, whereas
    // the load limit gives way.
    Expect({{"17 A B limit=0,400", Truck({.height_cm = 401}), true},
            {"17 A B limit=0,400", Truck({.height_cm = 400}), false},
            {"17 A B limit=0,400", Truck(), true},
            {"17 A B limit=0,400", {.height_cm = 401}, false},
            {"17 A B limit=0", Truck({.height_cm = 401}), false},
            {"17 A B limit=0,1350 imperial", Truck({.height_cm = 411}), false},
            {"17 A B limit=0,1350 imperial", Truck({.height_cm = 412}), true},
            {"17 A B limit=3,900", Truck({.length_cm = 900}), false},
            {"17 A B limit=4,200", Truck({.width_cm = 200}), false},
            {"17 A B limit=2,50", Truck({.axle_weight = 50}), false},
            {"17 A B limit=1,7", Truck({.weight = 7, .weight_tenths = 71}), true},
            {"17 A B limit=1,7 imperial", Truck({.weight_tenths = 64}), false},
            {"17 A B limit=1,7" + local, Truck({.weight = 8}), true},
            {"17 A B limit=1,7 when=0080" + local, Truck({.weight = 8}), false},
            {"17 A B limit=1,7 when=0080 exempt=0x100" + far, Truck({.weight = 8}), true},
            {"17 A B limit=6", Truck({.weight = 1}), true},
            {"17 A B limit=7 load=8", Truck(), false},
            {"17 A B limit=5 load=8", Truck({.trailers = 1}), true},
            {"17 A B limit=5 load=8", Truck({.vehicle_type = 12, .trailers = 1}), false},
            {"17 A B limit=5 load=9", Truck(), false},
            {"17 A B limit=5 load=9", Truck({.hazmat_class = 3}), true},
            {"17 A B limit=5 load=9" + local, Truck({.hazmat_class = 3}), false},
            {"17 A B limit=5 load=9", Truck({.dimension_flag = true, .hazmat_class = 3}), false},
            {"17 A B limit=5,99 load=10", Truck({.weight = 1, .hazmat_class = 2}), true},
            {"17 A B limit=5 load=10", Truck({.hazmat_class = 3}), false},
            {"17 A B limit=5 load=11", Truck(), false},
            {"17 A B limit=5 load=11", Truck({.kind11_weight_check = true}), true},
            {"17 A B limit=5 load=13", Truck({.restr_aux_c = 1}), false},
            {"17 A B limit=5,7 load=16", Truck({.restr_aux_b = 0x20}), true},
            {"17 A B limit=5,7 load=16", Truck({.hazmat_class = 8}), false},
            {"17 A B limit=5,16 load=16", Truck({.hazmat_class = 1}), false},
            {"17 A B limit=5,13 load=16", Truck({.tunnel_code = 5}), true},
            {"17 A B limit=5,13 load=16", Truck({.tunnel_code = 9}), false},
            {"17 A B limit=5,13 load=16", Truck(), false},
            {"17 A B limit=12,2", Truck({.restr_aux_a = 3}), true},
            {"17 A B limit=12,3", Truck({.restr_aux_a = 3}), false},
            {"17 A B limit=13,2,18", Truck({.weight = 19, .restr_aux_a = 3}), true},
            {"17 A B limit=13,2,18", Truck({.weight = 19, .restr_aux_a = 4}), false},
            {"17 A B limit=10 load=22", Truck(), true},
            {"17 A B limit=10 load=22", Truck({.dimension_flag = true}), false}});

    // The same limit and exemption still apply in the table, where the destination is at 0,0. Here
    // the place decides, and the restriction is to be ignored.
    const RuledRoad_t road("rule 17 A B limit=1,7 exempt=0x100 605845,2236962", Truck());
    // The rule's text gives east first and scposn_type takes north first. Shifted by 8 bits, the
    // two numbers are 48 degrees north and 13 degrees east, with 2^31 semicircles to 180 degrees.
    const scposn_type inAustria{2236962 << 8, 605845 << 8};
    EXPECT_TRUE(
        rte_config_ignores_restriction(road.cfg, road.first, road.details, road.map, &inAustria));
}

TEST(Restrictions, AdministrativeSpeedsGoByRoadAndModifiers) {
    // Flags of the tile without which subtype 0x520 is not applied at all; with them it applies on
    // a plain road and not on an urban one.
    const std::string knowing = "nodflags=0x1010000";
    // The first subtypes, 0x5e0, 0x1e0, 0x3e0 and 0x7e0, agree below 0x100 and differ above, so
    // those rows vary one part of the number. Modifiers in one `if` must hold together: 301 and
    // 901 pass 0:300,4:900, but 300 and 901 do not. A weight of 64 tenths is enough for 7 imperial
    // and 63 is not. For kind 5 the value is a bit number, so approvals of 8 satisfy 5:3, and the
    // unknown kind 9 beside it does no harm.
    Expect({{"19 subtype=0x5e0", {}, true},
            {"19 subtype=0x5e0 exempt=1", {}, false},
            {"19 subtype=0x1e0", {}, false},
            {"19 subtype=0x3e0", {}, true, "", "attrs=0x20000000"},
            {"19 subtype=0x7e0", {}, false},
            {"19 subtype=0x520", {}, false},
            {"19 subtype=0x520", {}, true, knowing},
            {"19 subtype=0x520", {}, false, knowing, "urban"},
            {"19 subtype=0x4c0", {}, true, knowing, "urban controlled"},
            {"19 A B if=1:7 imperial", {.weight_tenths = 64}, true},
            {"19 A B if=1:7 imperial", {.weight_tenths = 63}, false},
            {"19 A B if=0:300,4:900", {.height_cm = 301, .length_cm = 901}, true},
            {"19 A B if=0:300,4:900", {.height_cm = 300, .length_cm = 901}, false},
            {"19 A B if=2:1", {.trailers = 1}, true},
            {"19 A B if=2:1", {.vehicle_type = 12, .trailers = 1}, false},
            {"19 A B if=2:0", {.vehicle_type = 12, .trailers = 1}, false, "classes=0x3ff,0x13ff"},
            {"19 A B if=3:1", {.hazmat_class = 11}, true},
            {"19 A B if=3:1", {.dimension_flag = true, .hazmat_class = 11}, false},
            {"19 A B if=5:3", {}, false},
            {"19 A B if=5:3,9:9", {.approvals = 8}, true}});
}

TEST(Restrictions, PropaneRulesGoByTheTanks) {
    // Static, because the lambda uses it without a capture and the configurations keep a pointer
    // into it.
    static constexpr std::uint32_t cGrams[] = {2465, 0, 2466, 900};
    // Takes `count` tanks from `first` on, so the two together must not exceed 4. For example,
    // tanks(1, 2) is an empty tank and one of 2466 g.
    const auto tanks = [](int first, std::uint8_t count) {
        return Cfg_t{
            .propane_flag = true, .propane_tank_count = count, .propane_data = cGrams + first};
    };
    // The boundary lies between 2465 and 2466 g: tanks(0, 2) passes, and the third tank, one gram
    // heavier, breaks the rule.
    const std::string fiveLitresEach = "32 A B data=0dff11c9";
    const std::string oneTankOrThreeKilosInAll = "32 A B data=1012408179";
    const std::string oneAndThreeKilos = "32 A B data=1442799402";
    // Empty tanks count in some rules and not in others. Under oneTankOrThreeKilosInAll, 2465 g
    // beside an empty tank is allowed, but 2466 and 900 g, together 3366, are not. Under
    // oneAndThreeKilos that same pair is allowed, and adding an empty tank to it makes the rule
    // apply.
    Expect({{"32 A B data=04", tanks(1, 1), false},
            {"32 A B data=04", tanks(1, 2), true},
            {"32 A B data=08", tanks(1, 1), true},
            {"32 A B data=08", tanks(1, 0), false},
            {fiveLitresEach, tanks(0, 2), false},
            {fiveLitresEach, tanks(0, 3), true},
            {oneTankOrThreeKilosInAll, tanks(0, 2), false},
            {oneTankOrThreeKilosInAll, tanks(2, 2), true},
            {"32 A B data=1000", tanks(0, 0), true},
            {oneAndThreeKilos, tanks(2, 2), false},
            {oneAndThreeKilos, tanks(1, 3), true}});
}

TEST(Restrictions, AreInForceWhenTheVehicleMayGetThere) {
    constexpr date_type cFriday{4, 17, 2026};
    const std::string mornings = "008c07891e", saturdays = "408101", notAtWeekends = "409141";
    // `windowed` chooses between the single estimate and the whole range of arrivals. With the
    // estimate, 5:19 leads to 6:59 and 5:20 to 7:00, when the rule begins. With the range, 4:22
    // plus 158 minutes just reaches 7:00, and 8:21 plus 69 minutes is 9:30, still in time, while
    // 8:22 is a minute late. Leaving on Friday at 22:00 may end at 0:38 on Saturday, which is
    // enough for the Saturday rule.
    const struct {
        std::string when;
        date_type date;
        time_type departure;
        bool windowed, inForce;
    } cases[] = {
        // The drive is estimated at 100 minutes, and may take from 69 to 158.
        {mornings, cFriday, {5, 19}, false, false},
        {mornings, cFriday, {5, 20}, false, true},
        {mornings, cFriday, {4, 21}, true, false},
        {mornings, cFriday, {4, 22}, true, true},
        {mornings, cFriday, {8, 21}, true, true},
        {mornings, cFriday, {8, 22}, true, false},
        {saturdays, cFriday, {22, 0}, false, false},
        {saturdays, cFriday, {22, 0}, true, true},
        {notAtWeekends, cFriday, {22, 0}, true, true},
        {notAtWeekends, {4, 18, 2026}, {22, 0}, true, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        RuledRoad_t road("rule 5 A B when=" + c.when);
        // 153600 m at 107 semicircles to the metre; together with the factor below it has to give
        // the estimate of 100 minutes.
        road.search.start_pos = {107 * 153600, 0};
        road.search.heur_time_factor = 40;
        // Captures by reference, so each call sees what has since been changed in road.cfg.
        const auto isInForce = [&] {
            bool inForce = false;
            EXPECT_EQ(Ok, IsRestrictionInForce(&road.search, road.cfg, road.map, road.first, {},
                                               c.windowed, inForce));
            return inForce;
        };
        // Without a date, undated_restrictions alone decides, which is why these two checks come
        // before the date is set and hold for each row.
        EXPECT_TRUE(isInForce());
        road.cfg.undated_restrictions = false;
        EXPECT_FALSE(isInForce());
        road.cfg.depart_date = &c.date;
        road.cfg.depart_time = &c.departure;
        EXPECT_EQ(c.inForce, isInForce());
    }
}

}  // namespace
}  // namespace unt

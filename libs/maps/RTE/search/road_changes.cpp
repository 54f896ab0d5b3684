/*
 * Puts a price on passing from one link to the next, on top of what the links themselves cost. A
 * change of road class is first worked out in seconds, which `CostOfSecondsOn` then turns into the
 * unit that the search minimises. The reversal test only compares two turn angles with fixed
 * windows and leaves the charging to its caller. Nothing here keeps state between calls.
 */
#include "RTE/search/road_changes.h"

#include "RTE/travel/fuel.h"
#include "UNT/road/graph/node_extras.h"

namespace unt {
namespace {

// In 1/256 of a turn to the right.
struct Angles_t {
    std::uint8_t least, most;

    // The cast wraps a signed angle into 0 to 255, so a left turn of -64 is looked up as 192. A
    // sum of two turns wraps in the same way: -128 becomes 128. The window itself must not run
    // past 255, so `least` has to stay at or below `most`.
    constexpr bool Has(int angle) const {
        const auto turn = static_cast<std::uint8_t>(angle);
        return least <= turn && turn <= most;
    }
};

struct ReversalWindow_t {
    Angles_t sum, each_driving_left, each_driving_right;
};
// Left turns appear as 256 minus their size. For cars, 172 to 212 is thus the mirror of 44 to 84,
// and a quarter turn is 64 to the right or 192 to the left.
constexpr ReversalWindow_t gcTruckReversal{{112, 160}, {48, 80}, {160, 224}};
constexpr ReversalWindow_t gcCarReversal{{112, 144}, {44, 84}, {172, 212}};

}  // namespace

std::uint64_t CostOfSecondsOn(const RTE_wa_type& wa, SpeedPair_t pair, std::uint32_t seconds) {
    switch (wa.cfg->cost_type) {
        case CostType_t::Time:
            return seconds;
        case CostType_t::Fuel:
            return LimitedCost(std::uint64_t{seconds} * RTE_fuel_get_consumption_rate(wa, pair));
        default:
            // Seconds times a speed give a length, so this cost grows with the speed of the class.
            // Widening to 64 bits before the multiplication keeps the product from wrapping.
            return LimitedCost(std::uint64_t{seconds} * wa.class_speeds.mps[pair.speed_class]);
    }
}

Status_t ReadTrafficControl(const RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                            const NodeSite_t& site, TrafficControl_t& control) {
    constexpr unsigned cControlAt = 1, cControlBits = 3;
    if (wa.ext_info_on && map.nod_wa.IsFormat2()) {
        MDB_rte_node_ext_info_type info;
        UNT_TRY(MDB_rte_get_node_ext_info_frmt2(map, site.node.node_id, &site.block, &site.node,
                                                info, nullptr));
        control = static_cast<TrafficControl_t>(Bits(info.ext_byte_y, cControlAt, cControlBits));
    }
    return Status_t::Ok;
}

std::uint64_t ClassChangeCost(const RTE_wa_type& wa, const RTE_olist_entry_type& entry,
                              const MDB_adj_node_info_type& onward) {
    constexpr unsigned cMainLevel = 3;
    const LinkAttrs_t before = entry.link_attrs;
    const bool isControlled = onward.Has(adj_access::gcControlledAccess);
    const bool isAlike = before.level == onward.LinkLevel() &&
                         before.controlled_access == isControlled &&
                         before.ramp == (onward.LinkType() == link_type::gcRamp);
    // With `forward` set, the entry's link is the one being left. Otherwise the onward link takes
    // that part, so its level decides.
    const unsigned levelLeft = before.forward ? before.level : onward.LinkLevel();
    const bool changesMainRoads = entry.link_word.link_id != onward.link_id &&
                                  (before.controlled_access || before.level >= cMainLevel) &&
                                  (isControlled || onward.LinkLevel() >= cMainLevel);

    const std::uint32_t whole = wa.cfg->class_change_cost;
    // With a `class_change_cost` of 60, going forward from level 4 to level 2 costs 60 seconds,
    // and from one level 4 link to a different one of the same kind 30. From level 2 up to level 4
    // it costs nothing, unless the link before has controlled access.
    const std::uint32_t seconds = !isAlike && levelLeft >= cMainLevel ? whole
                                  : changesMainRoads                  ? whole / 2
                                                                      : 0;
    SpeedPair_t pair = onward.SpeedPair();
    pair.step = gcClassSpeedStep;
    return seconds != 0 ? CostOfSecondsOn(wa, pair, seconds) : 0;
}

bool IsNearReversal(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map, std::int8_t first,
                    std::int8_t second) {
    const ReversalWindow_t& window = cfg.has_dimensions ? gcTruckReversal : gcCarReversal;
    const Angles_t& each = map.nod_wa.HasFlag(graph_flag::gcDrivesOnLeft)
                               ? window.each_driving_left
                               : window.each_driving_right;
    // All three must hold. For a car that drives on the right, two left turns of -64 pass: each is
    // 192, within 172 to 212, and the sum is 128, within 112 to 144.
    return window.sum.Has(first + second) && each.Has(first) && each.Has(second);
}

}  // namespace unt

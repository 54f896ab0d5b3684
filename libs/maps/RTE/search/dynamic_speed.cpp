/*
 * Puts one link step to the caller's dynamic speed hook and turns the answer into a new speed, a
 * default cost or no change.
 */
#include "RTE/search/dynamic_speed.h"

namespace unt {

bool rte_apply_dynamic_speed_to_adj(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map,
                                    const LinkStep_t& step, std::uint16_t& speed,
                                    std::uint32_t& cost) {
    using Answer_t = MDB_dyn_cost_data_type::Answer_t;
    const MDB_rte_cfg_type& cfg = *wa.cfg;
    if (!wa.cost_hooks.dynamic_speed || cost == gcForbidden) {
        return false;
    }
    MDB_dyn_cost_data_type data = DescribeStep(wa, map, step, speed);
    if (wa.cost_hooks.dynamic_speed(data) != Status_t::Ok) {
        return false;
    }
    if (data.answer == Answer_t::Blocked) {
        cost = static_cast<std::uint32_t>(cfg.dyn_cost_default);
        return true;
    }
    if (data.answer != Answer_t::NewSpeed) {
        return false;
    }
    // A highest speed of 0 sets no limit. With 90, an answer of 120 stores 90 and returns false,
    // while 70 is stored and returns true.
    const bool isTooFast = cfg.max_speed != 0 && cfg.max_speed < data.new_speed;
    speed = isTooFast ? cfg.max_speed : data.new_speed;
    return !isTooFast;
}

}  // namespace unt

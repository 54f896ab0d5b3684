/*
 * Passes the events of a search to the caller's callback and turns a false answer into Failure, so
 * that the search can be cancelled from outside. ReportProgress gives the percentage alone, while
 * the other functions build a record for the node and one for the node before it. Internal node
 * ids are split into a map id and an index within that map on the way out.
 */
#include "RTE/search/progress.h"

#include <bit>

#include "RTE/graph/access.h"
#include "RTE/maps/map_cache.h"

namespace unt {
namespace {

using Record_t = MDB_rte_node_id_type;

// Only the plain callback gets nodes. A caller who sets progress_cb_ex alone hears of percentages
// and nothing else.
bool AreNodesWanted(const RTE_wa_type& wa) {
    return wa.progress_cb != nullptr && !wa.cfg->detour_search;
}

// An invalid id keeps gcNoId24 as its node, which is how a path without a previous node is shown.
Record_t RecordOf(const RTE_wa_type& wa, std::uint32_t nodeId) {
    Record_t record{.link_id = gcNoId24, .node_id = gcNoId24};
    if (RTE_is_node_valid(wa, nodeId)) {
        const auto* const map = rte_get_map_cache_node(wa.map_cache, wa.MapOf(nodeId));
        // A map that is not in the cache is reported as 0, though the node's index is still given.
        record.map_id = map != nullptr ? map->map_id : 0;
        record.node_id = wa.IndexOf(nodeId);
    }
    return record;
}

Status_t Report(RTE_wa_type& wa, std::uint8_t phase, const Record_t& node, std::uint32_t previous) {
    const Record_t before = RecordOf(wa, previous);
    return wa.progress_cb(phase, &node, &before, wa.progress, wa.progress_user) ? Status_t::Ok
                                                                                : Status_t::Failure;
}

Record_t RecordWithCosts(const RTE_wa_type& wa, const RTE_list_entry_base_type& entry,
                         std::uint32_t estimate, SearchDirection_t direction) {
    Record_t record = RecordOf(wa, entry.node_id);
    record.cost = entry.cost;
    record.travel_time = estimate;
    // The bit casts compile only while entry_flags has 16 bits and stage_byte has 8, so neither
    // can grow unnoticed.
    record.speed = std::bit_cast<std::uint16_t>(entry.entry_flags);
    record.speed_category = std::bit_cast<std::uint8_t>(entry.stage_byte);
    record.speed_reserve = static_cast<std::uint8_t>(direction);
    return record;
}

}  // namespace

Status_t ReportProgress(RTE_wa_type& wa, std::uint8_t phase) {
    bool goesOn = true;
    // The extended callback wins if both are set. With neither, goesOn stays true and the search
    // carries on.
    if (wa.progress_cb_ex != nullptr) {
        goesOn = wa.progress_cb_ex(phase, nullptr, nullptr, wa.progress, wa.progress_user, nullptr);
    } else if (wa.progress_cb != nullptr) {
        goesOn = wa.progress_cb(phase, nullptr, nullptr, wa.progress, wa.progress_user);
    }
    return goesOn ? Status_t::Ok : Status_t::Failure;
}

Status_t rte_update_progress(RTE_wa_type& wa, std::uint8_t phase, std::uint32_t node,
                             std::uint32_t previous) {
    return AreNodesWanted(wa) ? Report(wa, phase, RecordOf(wa, node), previous) : Status_t::Ok;
}

Status_t rte_update_progress_with_base_entry(RTE_wa_type& wa, std::uint8_t phase,
                                             const RTE_list_entry_base_type& entry,
                                             std::uint32_t estimate, SearchDirection_t direction) {
    if (!AreNodesWanted(wa)) {
        return Status_t::Ok;
    }
    // Relies on opened and closed having the two lowest phase numbers, 0 and 1. A solution, phase
    // 3, gets the bare node.
    const Record_t record = phase <= progress_phase::gcEntryClosed
                                ? RecordWithCosts(wa, entry, estimate, direction)
                                : RecordOf(wa, entry.node_id);
    return Report(wa, phase, record, entry.Key().from_node_id);
}

Status_t rte_update_progress_with_olist_entry(RTE_wa_type& wa, std::uint8_t phase,
                                              const RTE_olist_entry_type& entry,
                                              SearchDirection_t direction) {
    if (!AreNodesWanted(wa)) {
        return Status_t::Ok;
    }
    // Costs are filled in whatever the phase, unlike in the function above, and the estimate is
    // the entry's own h_cost.
    Record_t record = RecordWithCosts(wa, entry, entry.h_cost, direction);
    record.flags = std::bit_cast<std::uint32_t>(entry.link_attrs);
    return Report(wa, phase, record, entry.Key().from_node_id);
}

}  // namespace unt

/*
 * Tells the caller's callback how the search gets on. Entries are first turned into plain records
 * on the stack, so a callback that wants to keep one must copy it before it returns.
 */
#include "RTE/transit/search/progress.h"

#include "RTE/maps/map_cache.h"
#include "RTE/records/route.h"
#include "RTE/transit/solutions/solution.h"

namespace unt {
namespace {

using Entry_t = _rte_multi_entry_type;
using Workspace_t = _rte_multimodal_ws_type;

MDB_rte_node_id_type RecordOf(const Workspace_t& ws, const Entry_t& entry) {
    constexpr std::uint8_t cAccess = 0, cRoad = 1, cStop = 2;
    MDB_rte_node_id_type record{
        .map_id = rte_get_map_cache_node(ws.map_cache, ws.SlotOf(entry))->map_id,
        .link_id = entry.via_key & gcNoId24,
        .node_id = ws.PlaceOf(entry) & gcNoId24,
        .spare_byte = cAccess,
        .travel_time = entry.elapsed};
    switch (entry.Kind()) {
        case TransitPlace_t::Road:
            record.spare_byte = cRoad;
            break;
        case TransitPlace_t::Stop:
            record.spare_byte = cStop;
            break;
        default:
            record.flags = transit_node_flag::gcIsAccess;
    }
    return record;
}

}  // namespace

Status_t rte_multimodal_update_progress(const Workspace_t& ws, std::uint8_t phase,
                                        const Entry_t* entry, const Entry_t* previous) {
    const _RTE_multimodal_progress_type& progress = *ws.progress;
    // There are 16 flags and no check of the range, so `phase` must be below 16.
    if (progress.callback == nullptr || !progress.phases[phase]) {
        return Status_t::Ok;
    }
    MDB_rte_node_id_type records[2];
    // Fills a record only for an entry that is there; for a missing one the callback gets null.
    const auto tell = [&](const Entry_t* from, MDB_rte_node_id_type& to) {
        return from != nullptr ? &(to = RecordOf(ws, *from)) : nullptr;
    };
    // When the callback answers false, this becomes Failure, which UNT_TRY carries up through the
    // expansion and the loop.
    return progress.callback(phase, tell(entry, records[0]), tell(previous, records[1]), ws.percent,
                             progress.user)
               ? Status_t::Ok
               : Status_t::Failure;
}

}  // namespace unt

/*
 * Works out the maneuvers of a finished solution in a buffer of the caller. Room is checked before
 * anything in the solution changes; then the stops and accesses get their codes, the walks get
 * their turns, and the nodes without a maneuver are merged away. Merging has to come last, since
 * it goes by the maneuvers that guiding has set.
 */
#include "RTE/transit/solutions/guidance.h"

#include <memory>

#include "RTE/guide/route_maneuvers.h"
#include "RTE/maps/map_cache.h"
#include "RTE/memory/carver.h"
#include "RTE/transit/solutions/merging.h"
#include "RTE/transit/solutions/transit_codes.h"
#include "RTE/transit/solutions/walks.h"
#include "RTE/travel/speeds.h"

namespace unt {
namespace {

// The pass only asks how much memory the search's heap has.
Status_t ProvideScratch(RTE_wa_type& wa, Carver_t& carver) {
    const std::span<std::byte> scratch = carver.Bytes(gcManeuverScratchSize);
    return scratch.empty() ? Status_t::Full
                           : mdb_create_blk_heap(wa.list_mem.heap, scratch.data(), scratch.size(),
                                                 gcManeuverScratchSize / 2);
}

}  // namespace

Status_t RTE_get_multimodal_guidance(RTE_map_cache_type& maps, const _MDB_multi_nod_wa_type& tables,
                                     _MDB_rte_multi_sol_type& solution,
                                     const MDB_rte_goal_type& origin,
                                     const MDB_rte_goal_type& destination, MDB_rte_cfg_type& cfg,
                                     const _MDB_rte_multi_config_type& multiCfg,
                                     std::span<std::byte> buffer) {
    Carver_t carver(buffer);
    const auto wa = std::make_unique<RTE_wa_type>();
    // The work area lies on the heap, yet its size is counted against the buffer as well.
    carver.Count(*wa);
    UNT_TRY(ProvideScratch(*wa, carver));
    const std::span nodes = solution.Nodes();
    const std::span<std::byte> room = carver.Rest();
    // The walks need room for one node id per node of the solution.
    if (room.size() < nodes.size() * sizeof(MDB_rte_node_id_type)) {
        return Status_t::Full;
    }
    wa->cfg = &cfg;
    // The cache is copied into the work area and back out below, also after a failure, so that the
    // caller goes on with its latest state.
    wa->map_cache = maps;
    rte_fill_speed_tables(*wa);

    const Status_t coding = SetTransitCodes(tables, nodes);
    const Status_t guiding = WalkGuide_t(*wa, nodes, origin, destination, room).GuideAll();
    MergePlainNodes(multiCfg, origin, solution);
    maps = wa->map_cache;
    // A failed coding doesn't keep the walks from being guided; when both fail, the guiding's
    // status is the one returned.
    return guiding != Status_t::Ok ? guiding : coding;
}

}  // namespace unt

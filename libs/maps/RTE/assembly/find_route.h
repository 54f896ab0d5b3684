#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "RTE/records/work_area.h"
#include "UNT/road/rte_work_area.h"

namespace unt {

struct MDB_route_join_info_type;
namespace Mdb {
class RouteNodeIterator;
}

// What the caller of a calculation hands through to each attempt. Everything may be missing.
struct RouteServices_t {
    MapProvider_t map_open_cb = nullptr;
    void* map_caching = nullptr;

    RouteProgress_t notify_cb = nullptr;
    RouteProgressEx_t notify_cb_ex = nullptr;
    void* notify_user = nullptr;

    CostHooks_t cost_hooks{};
    CustomHeuristic_t custom_h_cb = nullptr;
    void* custom_h_user = nullptr;
    JunctionViewFiles_t jcv_cb{};

    MDB_rte_monetary_cost_wa_type* money_ids = nullptr;
    G2sProvider_t g2s_params{};

    // The links of this route among those driven before, as for MDB_init_preferred_link_wa().
    const std::uint32_t* pref_route_id = nullptr;
    bool use_pref_route_id = false;
};

struct RouteEnd_t {
    MDB_rte_nod_wa_type* map = nullptr;
    MDB_rte_goal_type* goal = nullptr;
};

struct RouteAttempt_t {
    RouteEnd_t start{}, destination{};
    std::span<std::byte> buffer{};
    MDB_rte_cfg_type* cfg = nullptr;

    // From here on all may be missing.
    std::span<Via_t> vias{};
    std::uint32_t most_closings = gcNone;  // of states, until there is a solution
    MDB_work_area_type* base_map = nullptr;
    MDB_rte_stats_type* stats = nullptr;
    const RTE_trace_hook_type* trace = nullptr;
    RouteServices_t services{};

    // A route that leads to the destination already, and that the new one may join anywhere. The
    // iterator stands at its node next to the destination.
    const Mdb::RouteNodeIterator* goal_route = nullptr;
    MDB_route_join_info_type* join_info = nullptr;
};

// One search with one configuration. The route then lies at the first address of the buffer that
// is a multiple of 16, and `route` points there.
//
// Full when the buffer is too small for this search, NotFound when there is no way or none within
// `most_closings`, and Failure for bad arguments, a damaged map, or when the caller has cancelled.
Status_t mdb_find_route(const RouteAttempt_t& attempt, MDB_rte_type*& route);

}  // namespace unt

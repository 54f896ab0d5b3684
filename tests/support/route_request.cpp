/*
 * Connects the route calculation with the maps of a test folder. RoutableMaps_t gathers the maps
 * once, RouteRequest_t offers them through its callbacks, and Calculate runs the search in a
 * buffer that the request owns. ViewFiles_t hands out files in the same way, one per call.
 * MakePlain and MakeExact adjust a configuration before a calculation.
 */
#include "support/route_request.h"

#include <filesystem>

#include "RTE/guide/views/file.h"
#include "UNT/tile/opening/open.h"
#include "UNT/tile/regions/walk.h"

namespace {

using namespace unt;

// The position is kept in the request between calls: `first` starts over, and NotFound ends the
// list.
Status_t Enumerate(bool first, MDB_rte_map_info_type& map, const MDB_bbox_type*,
                   const MDB_bbox_type*, MDB_rte_cfg_type*, void* user) {
    RouteRequest_t& request = *static_cast<RouteRequest_t*>(user);
    request.next_map = first ? 0 : request.next_map;
    if (request.next_map == request.routable.maps.size()) {
        return Status_t::NotFound;
    }
    map = request.routable.maps[request.next_map++];
    return Status_t::Ok;
}

bool IsKnown(const MDB_rte_map_nod_info_type* known, std::uint32_t mapId) {
    while (known != nullptr && known->map_id != mapId) {
        known = known->next;
    }
    return known != nullptr;
}

// Opens the maps around the position that the caller does not know yet, until the buffer is full,
// and returns how many.
std::uint8_t Provide(const scposn_type& position, const MDB_rte_map_nod_info_type* known,
                     std::span<MDB_rte_nod_wa_type> buffer, std::uint16_t, void* user) {
    std::uint8_t count = 0;
    for (const MDB_rte_map_info_type& map : static_cast<RouteRequest_t*>(user)->routable.maps) {
        if (count == buffer.size() || map.is_base_map || !map.IsRoutable() ||
            !MDB_pnt_in_bbx(map.info.bbox, position) || IsKnown(known, map.info.map_id)) {
            continue;
        }
        MDB_work_area_type tile;
        // The count grows only if both calls succeed, so the next map reuses the slot of one that
        // failed.
        count += MDB_open(tile, map.map_name, "", *map.user_hndl) == Status_t::Ok &&
                 MDB_open_rte_nod_work_area(tile, buffer[count], true, true) == Status_t::Ok;
    }
    return count;
}

}  // namespace

// Maps that cannot be opened or give no information are left out silently. Whether one is routable
// is tested only in Provide. The entries point to the host, which must outlive them.
RoutableMaps_t::RoutableMaps_t(FolderHost_t& host, const std::string& baseMap) {
    for (const std::string& file : host.NamesEndingIn(host.UsesContainers() ? ".QMP" : ".TRE")) {
        const std::string name = std::filesystem::path(file).stem();
        MDB_rte_map_info_type map{name == baseMap, &host, name, {}};
        MDB_work_area_type tile;
        if (MDB_open(tile, name, "", host) == Status_t::Ok &&
            MDB_get_map_info(tile, map.info) == Status_t::Ok) {
            maps.push_back(map);
        }
    }
}

RouteRequest_t::RouteRequest_t(const RoutableMaps_t& routable, std::size_t size)
    : routable(routable) {
    start_info = {.max_dist = 1000, .snap_flag = true, .side_value = 45};
    cfg = &config;
    map_enum_cb = Enumerate;
    map_open_cb = Provide;
    // The callbacks cast this pointer back, so the request has to stay at its address.
    map_enum_user = map_caching = this;
    notify_cb = [](auto...) { return true; };
    allow_level_memory_retry = true;
    SetBufferSize(size);
}

void RouteRequest_t::SetBufferSize(std::size_t size) {
    // Frees the former memory, so nothing may still use it; the new bytes are uninitialised.
    mMemory = std::make_unique_for_overwrite<std::byte[]>(size);
    buffer = {mMemory.get(), size};
}

RouteCode_t RouteRequest_t::Calculate(const scposn_type& from, const scposn_type& to) {
    start_info.posn = from;
    goal_posn = to;
    return MDB_calc_route(*this);
}

// Empty without a route. Otherwise it is a view of the route's own nodes, not a copy.
std::span<const MDB_rte_node_id_type> RouteRequest_t::Nodes() const {
    return {route != nullptr ? route->nodes : nullptr, route != nullptr ? route->node_count : 0};
}

unt::Status_t ViewFiles_t::Open(bool first, unt::MDB_jcv_wa_type& wa, void* user) {
    ViewFiles_t& self = *static_cast<ViewFiles_t*>(user);
    self.mNext = first ? 0 : self.mNext;
    if (self.mNext == self.mNames.size()) {
        return unt::Status_t::NotFound;
    }
    // The index moves on even if opening fails, so the next call gets the next file.
    wa.file = self.mHost.OpenMapFile(self.mNames[self.mNext++]);
    return MDB_jcv_open_wa(wa);
}

void MakePlain(MDB_rte_cfg_type& cfg) {
    cfg.class_change_cost = cfg.turn_factor = cfg.walk_limit = 0;
    cfg.use_levels = cfg.detour_enabled = false;
}

// Includes the settings of MakePlain; fields that neither function names keep their values.
void MakeExact(MDB_rte_cfg_type& cfg) {
    MakePlain(cfg);
    cfg.hierarchy_level = 0;
    cfg.heur_speed = cfg.max_solutions = 255;
    cfg.search_quota = 65535;
}

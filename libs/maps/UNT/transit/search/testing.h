/*
 * Runs a whole transit search in a test, on maps that are made from the description of a town. The
 * constructor writes the map files for the host, prepares a walker's route request between start
 * and goal, and sets a departure. A test may then change `cfg`, call Find and look at `way`. Each
 * Find begins with a fresh work area, so one trip can be searched several times.
 */
#pragma once

#include <cstddef>
#include <vector>

#include "UNT/route/calculation/preparation.h"
#include "UNT/route/calculation/testing.h"
#include "UNT/route/maps/map_cache.h"
#include "UNT/transit/search/search.h"
#include "support/transit_towns.h"

// For tests only.
namespace unt::testing {

// The trip through a town, up to the way that the search finds.
class TransitTrip_t {
public:
    explicit TransitTrip_t(const TransitTown_t& town, std::size_t memory = 1 << 20)
        : TransitTrip_t(map_writer::MakeFiles(town.recipe), town, memory) {}

    TransitTrip_t(FolderHost_t::Files_t files, const TransitTown_t& town, std::size_t memory)
        : host(std::move(files)), mMemory(memory) {
        request.config.vehicle_type = vehicle::gcPedestrian;
        request.start_info.posn = Place(town.start.east, town.start.north);
        request.goal_posn = Place(town.goal.east, town.goal.north);
        Preparation_t preparation;
        std::span<std::byte> room = request.buffer;
        prepared = mdb_init_route_search(request, preparation, room);
        MDB_rte_multi_init_config(cfg, {12, 28, 2026}, {8, 0, 0});  // a Monday
    }
    // The members refer to one another, `maps` to `host` and `request` to `maps`, so a copy would
    // point into the first trip.
    TransitTrip_t(const TransitTrip_t&) = delete;
    // Runs before the members go, while the host behind the open maps still exists.
    ~TransitTrip_t() { Close(); }

    Status_t Find() {
        Close();
        // The size given to the constructor limits the search, so a test can make it run short.
        wa.memory = mMemory;
        wa.origin = {&request.start_nod_wa, &request.start_goal};
        wa.destination = {&request.goal_nod_wa, &request.goal_goal};
        wa.config = &cfg;
        wa.route_config = &request.config;
        wa.open_multimodal = {OpenTables, &host};
        wa.match_map = request.map_open_cb;
        wa.match_map_data = request.map_caching;
        return FindTransitWay(wa, way);
    }

    void Close() {
        RTE_cleanup_work_area(wa.map_cache, nullptr);
        wa = {};
    }

    // These three must stay in this order, as each is built from the one before.
    CountingHost_t host;
    RoutableMaps_t maps{host};
    RouteRequest_t request{maps};
    RouteCode_t prepared;
    _MDB_rte_multi_config_type cfg;
    _RTE_multimodal_wa_type wa;
    FoundWay_t way;

private:
    // The search calls this to get its transit file, with the host as `user`. A town without that
    // file gives NotFound.
    static Status_t OpenTables(const MDB_rte_goal_type*, std::uint32_t, _MDB_multi_nod_wa_type& wa,
                               void* user) {
        wa.file = static_cast<CountingHost_t*>(user)->OpenMapFile("CITY.MMR");
        return wa.IsOpen() ? MDB_open_multimodal_wa(wa) : Status_t::NotFound;
    }

    std::vector<std::byte> mMemory;
};

}  // namespace unt::testing

/*
 * Holds one trip through a test town, with everything that a search needs and leaves behind. The
 * constructor turns a town into files of a counting host and fills the request from its start and
 * goal. Tests may then change the public cfg and call Find() as often as they like, or Calculate()
 * for the complete route.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <utility>
#include <vector>

#include "RTE/calculation/preparation.h"
#include "RTE/calculation/testing.h"
#include "RTE/transit/search/calculation.h"
#include "RTE/transit/search/search.h"
#include "support/transit_towns.h"

// For tests only.
namespace unt::testing {

// The trip through a town, on a Monday at eight.
class TransitTrip_t {
public:
    explicit TransitTrip_t(const TransitTown_t& town)
        : TransitTrip_t(map_writer::MakeFiles(town.recipe), town) {}

    TransitTrip_t(FolderHost_t::Files_t files, const TransitTown_t& town) : host(std::move(files)) {
        // Walking and public transport start from the default configuration, which tests alter
        // afterwards.
        MDB_rte_multi_init_config(cfg, {12, 28, 2026}, {8, 0, 0});
        request.config.vehicle_type = vehicle::gcPedestrian;
        request.start_info.posn = Place(town.start.east, town.start.north);
        request.goal_posn = Place(town.goal.east, town.goal.north);
        request.multi_cfg = &cfg;
        request.open_multimodal = {OpenTables, &host};
    }
    // The request points at cfg and host inside this object, and a copy would still point at those
    // of the first.
    TransitTrip_t(const TransitTrip_t&) = delete;
    TransitTrip_t& operator=(const TransitTrip_t&) = delete;
    // Runs before the members are destroyed, so the maps are closed while the host still exists.
    ~TransitTrip_t() { CloseSearch(wa); }

    void ExcludeTransit() {
        // A weight of 255 bars a mode. Walking itself keeps its weight.
        std::fill(cfg.mode_weight.begin() + gcWalkingMode + 1, cfg.mode_weight.end(), 255);
    }
    // The arrival is on the day of departure, so a time after midnight needs a departure after
    // midnight too. The departure time stays set.
    void ArriveBy(const time_type& time) {
        cfg.arrive_date = cfg.depart_date;
        cfg.arrive_time = time;
    }

    RouteCode_t Calculate() { return MDB_multimodal_route(request); }

    // One search alone, up to the way that it finds.
    Status_t Find(std::size_t memory = 1 << 20) {
        // The start and goal are matched to roads once. Later changes to cfg still count, but
        // another start or goal needs a new trip.
        if (!mIsPrepared) {
            Preparation_t preparation;
            std::span<std::byte> room = request.buffer;
            EXPECT_EQ(RouteCode_t::Ok, mdb_init_route_search(request, preparation, room));
            mIsPrepared = true;
        }
        // The maps of the last search must be closed before its work area is overwritten, or
        // nothing would refer to them any more.
        CloseSearch(wa);
        mMemory.resize(memory);
        wa = {.memory = mMemory,
              .origin = {&request.start_nod_wa, &request.start_goal},
              .destination = {&request.goal_nod_wa, &request.goal_goal},
              .config = &cfg,
              .route_config = &request.config,
              .open_multimodal = request.open_multimodal,
              .match_map = request.map_open_cb,
              .match_map_data = request.map_caching,
              .progress = progress};
        return FindTransitWay(wa, way);
    }

    // The maps use the host and the request uses the maps, so they must be declared in this order.
    CountingHost_t host;
    RoutableMaps_t maps{host};
    RouteRequest_t request{maps, 2 << 20};
    _MDB_rte_multi_config_type cfg;

    _RTE_multimodal_progress_type progress;
    _RTE_multimodal_wa_type wa;
    FoundWay_t way;

private:
    static Status_t OpenTables(const MDB_rte_goal_type*, std::uint32_t, _MDB_multi_nod_wa_type& wa,
                               void* user) {
        // The name has to match that in the recipes. A town without this file gives NotFound.
        wa.file = static_cast<CountingHost_t*>(user)->OpenMapFile("CITY.MMR");
        return wa.IsOpen() ? MDB_open_multimodal_wa(wa) : Status_t::NotFound;
    }

    bool mIsPrepared = false;
    std::vector<std::byte> mMemory;
};

}  // namespace unt::testing

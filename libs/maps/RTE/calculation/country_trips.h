/*
 * Takes the same trip twice, once through a plain least-time search in the made country and once
 * through the router. Choose() sets the ends, FindLeast() the time to compare with, and Take() the
 * router's answer, all in one Trip_t. Both sides build their configuration with ConfigFor(), so
 * they reckon with the same speeds and the same wish about tolls.
 */
#pragma once

#include <optional>

#include "support/map_writer/country.h"
#include "support/route_request.h"

// For tests only: trips through a made country, beside the best that a plain model finds. Only the
// time on the roads counts.
namespace unt::testing {

struct TripKind_t {
    const char* name;
    std::uint8_t vehicle = vehicle::gcCar;
    bool avoidsTolls = false;
};
inline constexpr TripKind_t gcTripKinds[] = {
    {"car"},
    {"car, no tolls", vehicle::gcCar, true},
    {"bicycle", vehicle::gcBicycle},
    {"bicycle, no tolls", vehicle::gcBicycle, true},
};

class CountryTrips_t {
public:
    struct Trip_t {
        int from, to;
        std::optional<double> least;  // seconds; none without a way that keeps the wish
        RouteCode_t code = RouteCode_t::Failure;
        double seconds = 0;
        bool hasBrokenWish = false;

        // Needs a `least` that is there and isn't 0. A trip of 660 s against a least time of 600 s
        // gives 0.1.
        double Excess() const { return seconds / *least - 1; }
    };

    CountryTrips_t(map_writer::Country_t& country, FolderHost_t& host)
        : mCountry(country), mMaps(host) {}

    // Between any two places that are so far apart.
    Trip_t Choose(double leastKm, double mostKm) {
        Trip_t trip{};
        double km = 0;
        // Draws both ends anew until the distance fits, so some pair of junctions has to lie
        // within the range.
        do {
            trip.from = mCountry.AnyJunction();
            trip.to = mCountry.AnyJunction();
            km = mCountry.KmBetween(trip.from, trip.to);
        } while (km < leastKm || km > mostKm);
        return trip;
    }

    void FindLeast(const TripKind_t& kind, Trip_t& trip) const {
        const MDB_rte_cfg_type cfg = ConfigFor(kind);
        map_writer::Country_t::Traveller_t traveller{.paces = {}, .avoidsTolls = kind.avoidsTolls};
        for (int level = 0; level < map_writer::Country_t::cLevels; ++level) {
            traveller.paces[level] = 10240 / cfg.speeds[mCountry.SpeedClassOf(level)];
        }
        trip.least = mCountry.LeastSeconds(trip.from, trip.to, traveller);
    }

    // With ever more memory, as the application does it.
    void Take(const TripKind_t& kind, Trip_t& trip) const {
        // The tries have 2, 4, 8 and 16 MiB, and `has_more_memory` is false for the last alone.
        constexpr std::size_t cFirstSize = 2 << 20, cLastSize = 16 << 20;
        RouteRequest_t request(mMaps, cFirstSize);
        for (std::size_t size = cFirstSize; size <= cLastSize; size *= 2) {
            request.SetBufferSize(size);
            request.has_more_memory = size < cLastSize;
            // Built anew for each try, so that nothing an earlier one wrote into it carries over.
            request.config = ConfigFor(kind);
            trip.code = request.Calculate(PositionOf(trip.from), PositionOf(trip.to));
            if (trip.code != RouteCode_t::OutOfMemory) {
                break;
            }
        }
        trip.seconds = trip.code == RouteCode_t::Ok ? request.route->total_time : 0;
        trip.hasBrokenWish = request.relaxed_avoids != 0;
    }

private:
    static MDB_rte_cfg_type ConfigFor(const TripKind_t& kind) {
        MDB_rte_cfg_type cfg;
        if (kind.vehicle != vehicle::gcCar) {
            MDB_init_route_config_activity(cfg, kind.vehicle, 0);
        }
        // Comes before the settings below, so that they hold whatever it changes.
        MakePlain(cfg);
        cfg.use_levels = true;
        cfg.toll_level = kind.avoidsTolls ? 2 : 1;
        // Leaves 12 of 32 bits for a map's index, which is room for 4095 maps and so for the 2000
        // below.
        cfg.node_id_bits = 20;
        cfg.map_cache_max = 2000;
        return cfg;
    }

    scposn_type PositionOf(int junction) const {
        const map_writer::Position_t at = mCountry.PlaceOf(junction);
        return {static_cast<std::int32_t>(at.north * 256),
                static_cast<std::int32_t>(at.east * 256)};
    }

    // Held by reference, so the country has to outlive this object.
    map_writer::Country_t& mCountry;
    const RoutableMaps_t mMaps;
};

}  // namespace unt::testing

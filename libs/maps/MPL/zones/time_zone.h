#pragma once

#include <ctime>

#include "GEO/position.h"

namespace mpl {

// How the clocks go at a place. The answers come from the resource "qmaptz.img", a map of the
// world's time zones, which each thread opens when it first asks. Where that can't tell, the
// system's own zone stands in. Times are seconds since 1970, and differences are seconds.
class TimeZone_t {
public:
    enum MapErrorFallbackStrategy_t { UseSystemZone = 0, ThrowMapException = 1 };

    // The strategy of the calling thread.
    MapErrorFallbackStrategy_t MapErrorFallbackStrategy() const;
    void MapErrorFallbackStrategy(MapErrorFallbackStrategy_t strategy);

    // The standard offset, and the daylight saving from `start` until before `end`; these are 0
    // in a zone without any. The system's zone gives the saving at that very time instead, and
    // leaves `start` and `end` as they are.
    void GetUtcAndDstInfo(const geo::Position_t& position, std::time_t time, int& offset,
                          int& saving, std::time_t& start, std::time_t& end) const;

    // The standard offset, with the saving if it is in force.
    int OffsetFromUtcInSeconds(const geo::Position_t& position, std::time_t time) const;
    // The standard offset and the saving apart. `saving` is written only if it is in force.
    void OffsetFromUtcInSeconds(const geo::Position_t& position, std::time_t time, int& offset,
                                int& saving) const;

    // An hour that the clocks show twice is taken as the second one.
    std::time_t LocalToUtcTime(const geo::Position_t& position, const std::tm& local) const;

    // By how much a traveller sets the watch forward.
    int TimeZoneChangeBetweenPointsInSeconds(const geo::Position_t& from, const geo::Position_t& to,
                                             std::time_t departure, std::time_t arrival) const;
};

TimeZone_t& TimeZone();

}  // namespace mpl

#pragma once

#include "UDB/routes/route_preferences_intf.h"

namespace udb {

// One of the things that a route can avoid.
struct Avoidance_t {
    RoutePreferencesIntf_t::Property_t property;
    const char* name;
    bool (RoutePreferencesIntf_t::*get)() const;
    void (RoutePreferencesIntf_t::*set)(bool);
};

#define UDB_AVOIDANCE(name)                                                             \
    {                                                                                   \
        RoutePreferencesIntf_t::Property_t::name, #name, &RoutePreferencesIntf_t::name, \
            &RoutePreferencesIntf_t::name                                               \
    }

// All of them. Whatever treats them alike goes through this list. So do the tests, which tell where
// a new one is not yet stored, compared or heeded.
inline constexpr Avoidance_t gcAvoidances[] = {
    UDB_AVOIDANCE(AvoidTollRoads),     UDB_AVOIDANCE(AvoidUnpavedRoads),
    UDB_AVOIDANCE(AvoidUTurns),        UDB_AVOIDANCE(AvoidCarpoolLanes),
    UDB_AVOIDANCE(AvoidFerries),       UDB_AVOIDANCE(AvoidSeasonalClosures),
    UDB_AVOIDANCE(AvoidInterstates),   UDB_AVOIDANCE(AvoidMajorHighways),
    UDB_AVOIDANCE(AvoidStateHighways), UDB_AVOIDANCE(AvoidResidentialRoads),
    UDB_AVOIDANCE(AvoidClimbingPaths), UDB_AVOIDANCE(AvoidCableCars),
    UDB_AVOIDANCE(AvoidRoundabouts),   UDB_AVOIDANCE(AvoidNarrowRoads),
};

#undef UDB_AVOIDANCE

}  // namespace udb

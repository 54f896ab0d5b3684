/*
 * Ties each avoidance's property number to its getter and setter, so that code can loop over the
 * avoidances, or copy one between two sets of preferences, without naming it. Custom speeds are
 * copied whole, category by category.
 */
#pragma once

#include "PRO/activity.h"

namespace pro::impl {

// One of the things that a route can avoid.
struct Avoidance_t {
    Preferences_t::Property_t property;
    bool (Preferences_t::*get)() const;
    void (Preferences_t::*set)(bool);
};

// Works only where the property, the getter and the setter share one name; the types of get and
// set pick the right overload.
#define PRO_AVOIDANCE(name) \
    { Preferences_t::Property_t::name, &Preferences_t::name, &Preferences_t::name }

inline constexpr Avoidance_t gcAvoidances[] = {
    PRO_AVOIDANCE(AvoidTollRoads),     PRO_AVOIDANCE(AvoidUnpavedRoads),
    PRO_AVOIDANCE(AvoidUTurns),        PRO_AVOIDANCE(AvoidCarpoolLanes),
    PRO_AVOIDANCE(AvoidFerries),       PRO_AVOIDANCE(AvoidSeasonalClosures),
    PRO_AVOIDANCE(AvoidInterstates),   PRO_AVOIDANCE(AvoidMajorHighways),
    PRO_AVOIDANCE(AvoidStateHighways), PRO_AVOIDANCE(AvoidResidentialRoads),
    PRO_AVOIDANCE(AvoidClimbingPaths), PRO_AVOIDANCE(AvoidCableCars),
    PRO_AVOIDANCE(AvoidRoundabouts),   PRO_AVOIDANCE(AvoidNarrowRoads),
};

#undef PRO_AVOIDANCE

inline void CopyAvoidance(const Avoidance_t& avoidance, const Preferences_t& source,
                          Preferences_t& target) {
    (target.*avoidance.set)((source.*avoidance.get)());
}

inline void CopySpeeds(const Preferences_t& source, Preferences_t& target) {
    // Takes the categories to be numbered from 0 without gaps.
    for (int number = 0; number < Preferences_t::gcSpeedCategories; ++number) {
        const Preferences_t::CustomSpeedCat_t category{number};
        target.CustomSpeed(category, source.CustomSpeed(category));
    }
}

}  // namespace pro::impl

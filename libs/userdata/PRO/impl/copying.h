/*
 * Copies a single avoidance, chosen by its udb::Avoidance_t entry, or all custom speeds from one
 * set of preferences to another, and leaves the target's other preferences to the caller.
 */
#pragma once

#include "PRO/activity.h"
#include "UDB/routes/avoidances.h"

namespace pro::impl {

inline void CopyAvoidance(const udb::Avoidance_t& avoidance, const Preferences_t& source,
                          Preferences_t& target) {
    (target.*avoidance.set)((source.*avoidance.get)());
}

inline void CopySpeeds(const Preferences_t& source, Preferences_t& target) {
    for (int number = 0; number < Preferences_t::gcSpeedCategories; ++number) {
        const Preferences_t::CustomSpeedCat_t category{number};
        target.CustomSpeed(category, source.CustomSpeed(category));
    }
}

}  // namespace pro::impl

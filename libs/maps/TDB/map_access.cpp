/*
 * Keeps the installed map access in an atomic pointer and falls back to a default object that is
 * never destroyed.
 */
#include "TDB/map_access.h"

#include <atomic>

namespace tdb {

namespace {

constinit std::atomic<const MapAccess_t*> gAccess = nullptr;

}  // namespace

const MapAccess_t& MapAccess() {
    static const auto& withoutMaps = *new MapAccess_t;
    // Loaded once, so a change between test and use does no harm.
    const MapAccess_t* const access = gAccess;
    return access != nullptr ? *access : withoutMaps;
}

void SetMapAccess(const MapAccess_t* access) {
    gAccess = access;
}

}  // namespace tdb

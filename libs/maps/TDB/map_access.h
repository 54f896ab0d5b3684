#pragma once

#include <cstdint>

#include "GEO/box.h"

namespace mpl {
class Map_t;
}

namespace tdb {

class Product_t;

// What the registry asks about the maps themselves. The library that opens them stands above this
// one and installs its answers; until then no map is open. Called from any thread.
class MapAccess_t {
public:
    virtual ~MapAccess_t() = default;

    virtual bool IsOpen(const mpl::Map_t& /*map*/) const { return false; }
    virtual geo::Box_t Extents(const mpl::Map_t& /*openMap*/) const { return {}; }

    // Whether the first map of a region asks for an update reminder. False when the region has no
    // map, or it cannot be opened.
    virtual bool RequiresNagMessage(const Product_t& /*product*/,
                                    std::uint32_t /*regionId*/) const {
        return false;
    }

    // Whether the family has draw types of its own.
    virtual bool IsCustomDrawn(std::uint16_t /*familyId*/) const { return false; }
};

const MapAccess_t& MapAccess();
void SetMapAccess(const MapAccess_t* access);  // not owned; null restores the default

}  // namespace tdb

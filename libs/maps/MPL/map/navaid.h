#pragma once

#include <cstdint>
#include <vector>

#include "UNT/side/marine/navaids.h"

namespace mpl {

class Map_t;
struct Point_t;

// The buoy or beacon at a point of a chart, with its lights. A value that does not need the map
// once it is read. Colours are those of UNT/side/marine/class_values.h.
class Navaid_t {
public:
    struct Light_t : unt::MDB_lcl_navaid_light_type {
        std::vector<unt::MDB_lcl_navaid_light_sector_type> sectors;
    };

    // Throws MdbException_t, also for a point without one; see Map_t::HasLocalNavaid().
    Navaid_t(const Map_t& map, const Point_t& point);

    const unt::MDB_lcl_navaid_type& LocalNavaid() const { return mNavaid; }
    const std::vector<Light_t>& GetLights() const { return mLights; }
    std::uint8_t BuoyColor() const { return mNavaid.nav_buoy_colour; }
    std::uint8_t LightColor() const;  // of the first sector of the first light, or 0

    // By its place in the map, then by the colour of its light.
    bool LessThan(const Navaid_t& other) const;

private:
    void InitLights(const Map_t& map);

    std::uint32_t mReference;
    unt::MDB_lcl_navaid_type mNavaid;
    std::vector<Light_t> mLights;
};

}  // namespace mpl

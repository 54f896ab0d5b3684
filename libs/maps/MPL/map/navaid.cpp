/*
 * Builds a self-contained copy of one navaid: the constructor reads the record that the point
 * refers to, then its lights in turn, and the sectors of each light before the next one. A step
 * that fails ends the construction by an exception.
 */
#include "MPL/map/navaid.h"

#include "MPL/exception.h"
#include "MPL/map/map.h"

namespace mpl {

Navaid_t::Navaid_t(const Map_t& map, const Point_t& point)
    : mReference(point.local_fields.navaid_pos) {
    MdbCheck(MDB_get_lcl_navaid(map.WorkArea(), mReference, mNavaid));
    InitLights(map);
}

std::uint8_t Navaid_t::LightColor() const {
    const bool hasSector = !mLights.empty() && !mLights.front().sectors.empty();
    return hasSector ? mLights.front().sectors.front().colour : 0;
}

bool Navaid_t::LessThan(const Navaid_t& other) const {
    return std::pair(mReference, LightColor()) < std::pair(other.mReference, other.LightColor());
}

void Navaid_t::InitLights(const Map_t& map) {
    // The count comes from mNavaid, so the constructor has to read that record before it calls
    // this.
    mLights.resize(mNavaid.light_cnt);
    unt::MDB_lcl_navaid_light_sws_type lights(mNavaid);
    for (Light_t& light : mLights) {
        MdbCheck(MDB_get_nxt_lcl_navaid_light(map.WorkArea(), lights, light));
        // sctr_cnt is known only once the light itself is read.
        light.sectors.resize(light.sctr_cnt);
        unt::MDB_lcl_navaid_light_sector_sws_type sectors(light);
        for (unt::MDB_lcl_navaid_light_sector_type& sector : light.sectors) {
            MdbCheck(MDB_get_nxt_lcl_navaid_light_sector(map.WorkArea(), sectors, sector));
        }
    }
}

}  // namespace mpl

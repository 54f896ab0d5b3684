#pragma once

#include <cstddef>
#include <cstdint>

#include "UNT/road/config/config.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/nod_work_area.h"

// What the searches ask of a link's routing attributes.
namespace unt {

constexpr bool HasMotor(std::uint8_t vehicleType) {
    return vehicleType != vehicle::gcPedestrian && vehicleType != vehicle::gcBicycle;
}

inline bool BarsThroughTraffic(const MDB_lnk_rte_info_ex_wa_t& link) {
    return Bit(link.lnk_class, 7);
}

// The index into `road_class_levels`.
std::size_t RoadCategoryOf(const MDB_lnk_rte_info_ex_wa_t& link, const MDB_nod_wa_type& nod);

// Whether the access classes are all but those for which a carpool lane is meant.
bool MakeCarpoolLane(std::uint16_t classes, std::uint16_t statedClasses);

// Whether the vehicle's bit is set among some access classes: those that a link is closed to, or
// those that are exempt from a restriction. One that may use carpool lanes is not among classes
// that only make such a lane.
bool IsVehicleAmong(const MDB_rte_cfg_type& cfg, std::uint16_t classes,
                    std::uint16_t statedClasses);

// A carpool lane is open too, unless the configuration avoids those.
bool IsOpenTo(const MDB_rte_cfg_type& cfg, std::uint16_t closedClasses, const MDB_nod_wa_type& nod);

}  // namespace unt

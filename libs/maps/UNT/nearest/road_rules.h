#pragma once

#include <cstddef>
#include <cstdint>

#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/nod_work_area.h"
#include "UNT/route/config/config.h"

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

// A carpool lane is open too, unless the configuration avoids those.
bool IsOpenTo(const MDB_rte_cfg_type& cfg, std::uint16_t closedClasses, const MDB_nod_wa_type& nod);

}  // namespace unt

#pragma once

#include "UDB/routes/route_preferences_intf.h"

namespace udb {

inline constexpr unsigned char gcNoVehicleSubType = 255;

// What the map engine calls a vehicle. For a number that is no vehicle both codes stay as they are.
void GetMdbVehicleType(const RoutePreferencesIntf_t::VehicleType_t& vehicle,
                       unsigned char& vehicleClass, unsigned char& subType);

}  // namespace udb

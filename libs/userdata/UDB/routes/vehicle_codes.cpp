#include "UDB/routes/vehicle_codes.h"

#include <iterator>

namespace udb {

namespace {

constexpr unsigned char cNone = gcNoVehicleSubType;

// By VehicleType_t.
constexpr struct {
    unsigned char vehicleClass;
    unsigned char subType;
} cCodes[] = {
    {0, cNone},  {1, cNone}, {2, cNone}, {3, cNone},  // automobiles
    {4, 0},                                           // pedestrian
    {5, 0},                                           // bicycle
    {6, cNone},                                       // truck
    {7, cNone},  {8, cNone}, {9, cNone},              // further automobiles
    {10, 0},                                          // motorcycle
    {4, 1},      {4, 2},                              // hiking, mountaineering
    {5, 1},      {5, 2},                              // tour bicycle, mountain bike
    {11, 0},     {11, 1},                             // all-terrain vehicle, dirt bike
    {6, cNone},                                       // recreational vehicle
    {11, cNone},                                      // off road
};

}  // namespace

void GetMdbVehicleType(const RoutePreferencesIntf_t::VehicleType_t& vehicle,
                       unsigned char& vehicleClass, unsigned char& subType) {
    if (const auto index = static_cast<std::size_t>(vehicle); index < std::size(cCodes)) {
        vehicleClass = cCodes[index].vehicleClass;
        subType = cCodes[index].subType;
    }
}

}  // namespace udb

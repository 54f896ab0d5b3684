#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "MPL/categories/items.h"

// The two trees as data, for trees.cpp.
namespace mpl::tree_tables {

// `types` is written as in MPL/type_list.h.
struct LeafRow_t {
    std::uint32_t id;
    std::string_view key;
    std::string_view types;
    unsigned int mask = 0;
};

struct Use_t {
    ItemComponent_t::ItemType_t type;
    ItemClass_t itemClass;
};
constexpr Use_t cPoints{ItemComponent_t::ItemType_t::Both, ItemClass_t::Points};
constexpr Use_t cLines{ItemComponent_t::ItemType_t::DisplayFilter, ItemClass_t::Lines};
constexpr Use_t cSurvey{ItemComponent_t::ItemType_t::Both, ItemClass_t::PublicLandSurvey};

struct CategoryRow_t {
    Use_t use;
    std::uint32_t id;
    std::string_view key;
    std::uint32_t allId;  // gcNoItem when its All node is among the leaves
    std::span<const LeafRow_t> leaves;
    // Each takes the place of the leaf with its id; one without types takes that away.
    std::span<const LeafRow_t> changes = {};
    bool isSearchOnly = false;  // so is its All node, which is then sorted; its leaves are not
};

constexpr LeafRow_t cAutoService[] = {
    {333, "IDS_MPL_431", "2F+110/13"},                     // Auto Club
    {335, "IDS_MPL_442", "2F+110/2"},                      // Auto Rental
    {336, "IDS_MPL_423", "2F+110/3"},                      // Auto Repair
    {338, "IDS_MPL_432", "2F+110/14"},                     // Car Wash
    {340, "IDS_MPL_426", "31 2F+110/7 137/8-10,20"},       // Auto Dealer
    {345, "IDS_MPL_429", "4D 2F+110/11,24 137/6,7"},       // Parking
    {349, "IDS_MPL_430", "4C,4E-51 2F+110/12 137/12,13"},  // Rest Area
    {352, "IDS_MPL_440", "2F+110/22"},                     // Truck Stop
    {354, "IDS_MPL_428", "2F+110/10"},                     // Towing Service
};

constexpr LeafRow_t cAttraction[] = {
    {280, "IDS_MPL_393", "2C+10D/1 2D+10E/8"},       // Amusement Park
    {281, "IDS_MPL_399", "2C+10D/8,19,22"},          // Arena
    {282, "IDS_MPL_400", "2C+10D/9"},                // Hall
    {283, "IDS_MPL_396", "52 2C+10D/4,7,18"},        // Landmark
    {285, "IDS_MPL_394", "2C+10D/2,17"},             // Museum
    {286, "IDS_MPL_398", "49,4A 2C+10D/0,6 64/14"},  // Park
    {289, "IDS_MPL_401", "2C+10D/10"},               // Winery
};

constexpr LeafRow_t cCommunity[] = {
    {284, "IDS_MPL_395", "2C+10D/3"},                 // Library
    {287, "IDS_MPL_402", "2C+10D/11,13-16,23 64/4"},  // Place of Worship
    {288, "IDS_MPL_397", "2C+10D/5,20,21 64/16"},     // School
    {290, "IDS_MPL_448", "30+111/3"},                 // City Hall
    {291, "IDS_MPL_450", "30+111/5,10,11"},           // Community Center
    {292, "IDS_MPL_449", "30+111/4"},                 // Courthouse
    {293, "IDS_MPL_452", "30+111/8"},                 // Fire Department
    {294, "IDS_MPL_451", "2F+110/26 30+111/0,7"},     // Government Office
    {295, "IDS_MPL_446", "30+111/1,9"},               // Police Station
    {347, "IDS_MPL_424", "2F+110/5 64/15"},           // Post Office
    {353, "IDS_MPL_439", "2F+110/21"},                // Utility
    {368, "IDS_MPL_471", "30+111/6"},                 // Border Crossing
};

constexpr LeafRow_t cEntertainment[] = {
    {282, "IDS_MPL_400", "2C+10D/9"},           // Hall
    {296, "IDS_MPL_404", "46 2D+10E/2,12-15"},  // Bar
    {298, "IDS_MPL_406", "2D+10E/4"},           // Casino
    {300, "IDS_MPL_403", "2D+10E/0,1,17"},      // Theater
    {301, "IDS_MPL_405", "2D+10E/3,16"},        // Movie Theater
};

constexpr LeafRow_t cFood[] = {
    {304, "IDS_MPL_375", "2A+10B/1,27 135/19 136/13"},         // American
    {305, "IDS_MPL_376", "2A+10B/2 135/7,9,18,23,26 136/15"},  // Asian
    {306, "IDS_MPL_377", "2A+10B/3"},                          // Barbecue
    {307, "IDS_MPL_388", "2A+10B/17 136/11"},                  // British Isles
    {308, "IDS_MPL_378", "2A+10B/4"},                          // Chinese
    {309, "IDS_MPL_379", "2A+10B/5"},                          // Deli
    {310, "IDS_MPL_381", "2A+10B/7"},                          // Fast Food
    {311, "IDS_MPL_386", "2A+10B/15,24"},                      // French
    {312, "IDS_MPL_387", "2A+10B/16"},                         // German
    {313, "IDS_MPL_380",
     "2A+10B/6,19-23,25,26,28-31 "
     "135/0-6,10-17,21,22,24,29-31 "
     "136/0-10,12,14,16-18"},                      // International
    {314, "IDS_MPL_382", "2A+10B/8"},              // Italian
    {315, "IDS_MPL_383", "2A+10B/9 135/20"},       // Mexican
    {316, "IDS_MPL_390", "45 2A+10B/0 135/8,25"},  // Other
    {317, "IDS_MPL_384", "2A+10B/11"},             // Seafood
    {318, "IDS_MPL_389", "2A+10B/18"},             // Specialty Food
    {319, "IDS_MPL_385", "2A+10B/12 135/27,28"},   // Steak
    {367, "IDS_MPL_524", "2A+10B/10"},             // Pizza
    {369, "IDS_MPL_523", "2A+10B/14"},             // Cafe
    {370, "IDS_MPL_522", "2A+10B/13"},             // Bagels and Donuts
};

constexpr LeafRow_t cFuel[] = {
    {334, "IDS_MPL_422", "44 2F+110/1"},  // Auto Fuel
    {352, "IDS_MPL_440", "2F+110/22"},    // Truck Stop
    {357, "IDS_MPL_416", "2E+10F/6"},     // Convenience Store
};

constexpr LeafRow_t cGeographicPoints[] = {
    {320, "IDS_MPL_457", "66"},  // Land Features
    {321, "IDS_MPL_458", "64"},  // Man-made Places
    {322, "IDS_MPL_459", "65"},  // Water Features
};

constexpr LeafRow_t cLodging[] = {
    {323, "IDS_MPL_392", "48 2B+10C/3,5"},  // Campground
    {324, "IDS_MPL_391", "2B+10C/0,1,4"},   // Hotel
    {371, "IDS_MPL_526", "2B+10C/2"},       // Bed and Breakfast
    {381, "IDS_MPL_527", "2B+10C/7"},       // Sporting Camp
    {382, "IDS_MPL_525", "2B+10C/6"},       // Lodging Park
};

constexpr LeafRow_t cMarine[] = {
    {325, "IDS_MPL_460", "105-108"},                       // Chart Information
    {326, "IDS_MPL_461", "62 103/1,2"},                    // Depth
    {327, "IDS_MPL_462", "41,47,109"},                     // Fishing
    {328, "IDS_MPL_463", "16-1B,5B,5D,5E,6E,6F,101,102"},  // Navigation Aid
    {329, "IDS_MPL_464", "1C,42,70,104"},                  // Marine Obstruction
    {330, "IDS_MPL_441", "12,13,5C,71"},                   // Other Services
    {331, "IDS_MPL_465", "1D/0-3,6"},                      // Tide Station
    {379, "IDS_MPL_497", "107/13"},                        // Other Chart Point
    {380, "IDS_MPL_506", "1D/4,5,7,8"},                    // Current Station
};

constexpr LeafRow_t cContourLine[] = {
    {383, "IDS_MPL_BATHYMETRIC_SUBTYPE", "23-25,43,4A"},  // Depth Contours
    {384, "IDS_MPL_TOPOGRAPHIC_SUBTYPE", "20-22,49"},     // Land Contours
};

constexpr LeafRow_t cGeographicLine[] = {
    {385, "IDS_MPL_INTERMITTENTSTREAM_SUBTYPE", "26"},  // Intermittent Streams
    {386, "IDS_MPL_RIVER_SUBTYPE", "1F"},               // Rivers
    {387, "IDS_MPL_SHORELINE_SUBTYPE", "15"},           // Shorelines
    {388, "IDS_MPL_STREAM_SUBTYPE", "18"},              // Streams
};

constexpr LeafRow_t cTransportationLine[] = {
    {389, "IDS_MPL_HIGHWAY_SUBTYPE", "01-03,08,09,0B 48/0-2,7,8"},  // Highways
    {390, "IDS_MPL_OTHER_SUBTYPE", "14,1A,1B,2F 48/17"},            // Other Ways
    {391, "IDS_MPL_ROAD_SUBTYPE", "04-07,0C-13 48/3-6,11"},         // Roads
    {392, "IDS_MPL_TRAIL_SUBTYPE", "16,2D,2E 48/12,15,16"},         // Trails
    {393, "IDS_MPL_UNPAVED_SUBTYPE", "0A"},                         // Unpaved Roads
};

constexpr LeafRow_t cRecreation[] = {
    {280, "IDS_MPL_393", "2C+10D/1"},              // Amusement Park
    {281, "IDS_MPL_399", "2C+10D/8"},              // Arena
    {286, "IDS_MPL_398", "49,4A 2C+10D/6 64/14"},  // Park
    {297, "IDS_MPL_409", "2D+10E/7"},              // Bowling
    {299, "IDS_MPL_407", "40 2D+10E/5,18"},        // Golf Course
    {302, "IDS_MPL_408", "53 2D+10E/6"},           // Ski Area
    {303, "IDS_MPL_410", "54,5C 2D+10E/8-10,19"},  // Sports
    {366, "IDS_MPL_470", "2D+10E/11"},             // Sport Airport
};

constexpr LeafRow_t cShopping[] = {
    {355, "IDS_MPL_417", "2E+10F/7"},                           // Apparel
    {356, "IDS_MPL_421", "2E+10F/11"},                          // Computers
    {357, "IDS_MPL_416", "2E/6 10F/6,14"},                      // Convenience Store
    {358, "IDS_MPL_411", "2E+10F/1"},                           // Department Store
    {359, "IDS_MPL_413", "2E+10F/0,3"},                         // General Store
    {360, "IDS_MPL_412", "2E+10F/2,19,31"},                     // Grocery
    {361, "IDS_MPL_419", "2E+10F/9,24,26"},                     // Home Furnishings
    {362, "IDS_MPL_418", "2E+10F/8,23"},                        // House and Garden
    {363, "IDS_MPL_415", "2E+10F/5"},                           // Pharmacy
    {364, "IDS_MPL_414", "2E+10F/4,13"},                        // Shopping Center
    {365, "IDS_MPL_420", "2E+10F/10,12,15-18,20-22,25,27-30"},  // Specialty Store
};

constexpr LeafRow_t cTransportation[] = {
    {332, "IDS_MPL_443", "59 2F+110/4"},          // Air Transportation
    {335, "IDS_MPL_442", "2F+110/2"},             // Auto Rental
    {342, "IDS_MPL_444", "2F+110/8,31 137/0-3"},  // Ground Transportation
    {351, "IDS_MPL_445", "2F+110/23 137/4,5"},    // Transit Service
};

constexpr LeafRow_t cOther[] = {
    {337, "IDS_MPL_435", "2F+110/17,27"},                 // Business Service
    {339, "IDS_MPL_436", "2F+110/18"},                    // Communications
    {341, "IDS_MPL_433", "2F+110/15"},                    // Brelko Dealer
    {343, "IDS_MPL_427", "43 2F+110/9"},                  // Marina
    {344, "IDS_MPL_441", "2F+110/0,27 137/12,13,22-26"},  // Other Services
    {346, "IDS_MPL_434", "2F+110/16,25,28 137/11"},       // Personal Service
    {348, "IDS_MPL_437", "2F+110/19"},                    // Repair Service
    {350, "IDS_MPL_438", "2F+110/20"},                    // Social Service
};

constexpr LeafRow_t cPublicLandSurvey[] = {
    {375, "IDS_MPL_481", "93/7"},  // Township
    {376, "IDS_MPL_482", "93/9"},  // Section
    {377, "IDS_MPL_483", "93/8"},  // Range
};

constexpr CategoryRow_t cOutdoorCategories[] = {
    {cPoints, 220, "IDS_MPL_368", 256, cAttraction},
    {cPoints, 221, "IDS_MPL_466", 250, cAutoService},
    {cPoints, 222, "IDS_MPL_369", 258, cEntertainment},
    {cPoints, 223, "IDS_MPL_366", 259, cFood},
    {cPoints, 224, "IDS_MPL_455", 260, cGeographicPoints},
    {cPoints, 225, "IDS_MPL_367", 261, cLodging},
    {cPoints, 226, "IDS_MPL_456", 262, cMarine},
    {cPoints, 228, "IDS_MPL_370", 264, cShopping},
    {cPoints, 229, "IDS_MPL_467", 251, cCommunity},
    {cPoints, 230, "IDS_MPL_468", 252, cFuel},
    {cPoints, 232, "IDS_MPL_469", 253, cRecreation},
    {cPoints, 233, "IDS_MPL_372", 254, cTransportation},
    {cPoints, 234, "IDS_MPL_390", 255, cOther},
    {cSurvey, 235, "IDS_MPL_484", 265, cPublicLandSurvey},
    {cLines, 239, "IDS_MPL_TRANSPORTILNE_TYPE", 267, cTransportationLine},
    {cLines, 241, "IDS_MPL_CONTOUR_TYPE", 269, cContourLine},
    {cLines, 242, "IDS_MPL_GEOGRAPHIC_TYPE", 270, cGeographicLine},
};

// The leaves directly below the root.
constexpr struct {
    Use_t use;
    LeafRow_t leaf;
} cTopLeaves[] = {
    {cPoints, {201, "IDS_MPL_453", "01-0D,114"}},         // Cities
    {cPoints, {202, "IDS_MPL_454", "00"}},                // All Points of Interest
    {cPoints, {227, "IDS_MPL_425", "2F+110/6,29,30"}},    // Bank
    {cPoints, {231, "IDS_MPL_447", "4B 30+111/2 64/8"}},  // Hospital
    {cLines, {237, "IDS_MPL_OTHERLINE_TYPE", "00,19,27-29,40,45,46,4C 4B/1"}},  // Other Lines
    {cLines, {238, "IDS_MPL_POLITICALLINE_TYPE", "1C-1E 4B/2-4"}},  // Political Boundaries
    {cLines, {240, "IDS_MPL_CUSTOMLINE_TYPE", "4E-6D"}},            // Custom Lines
};

// What the marine tree has in addition.

// Its All node is a leaf, since that asks for no service at all.
constexpr LeafRow_t cOffshoreServices[] = {
    {271, "IDS_MPL_374", "12"},                  // All
    {394, "IDS_MPL_468", "12", 0x180},           // Fuel
    {395, "IDS_MPL_REPAIRS", "12", 0x40},        // Repairs
    {396, "IDS_MPL_412", "12", 0x200},           // Grocery
    {397, "IDS_MPL_RESTROOMS", "12", 0x2000},    // Restrooms
    {398, "IDS_MPL_185", "12", 0x20},            // Ramp
    {399, "IDS_MPL_SLIPS_MOORINGS", "12", 0x6},  // Slips and Moorings
};

constexpr LeafRow_t cInlandServices[] = {
    {343, "IDS_MPL_427", "43 2F+110/9"},  // Marina
    {400, "IDS_MPL_MILE_MARKER", "5A"},   // Mile Marker
    {401, "IDS_MPL_185", "47"},           // Ramp
};

constexpr LeafRow_t cMarineLine[] = {
    {378, "IDS_MPL_496", "41/9"},  // Chart Outlines
};

// Types that belong to these services leave the categories that have them outdoors.
constexpr LeafRow_t cMarineChanges[] = {
    {327, "IDS_MPL_462", "41,109"},    // Fishing
    {330, "IDS_MPL_441", "13,5C,71"},  // Other Services
};
constexpr LeafRow_t cOtherChanges[] = {{343, "IDS_MPL_427", ""}};  // Marina

constexpr CategoryRow_t cMarineCategories[] = {
    {cPoints, 226, "IDS_MPL_456", 262, cMarine, cMarineChanges},
    {cPoints, 234, "IDS_MPL_390", 255, cOther, cOtherChanges},
    {cLines, 236, "IDS_MPL_495", 266, cMarineLine},
    {cPoints, gcOffshoreMarineServices, "IDS_MPL_498", gcNoItem, cOffshoreServices},
    {cPoints, 244, "IDS_MPL_INLAND_MARINE_SERVICES", 272, cInlandServices, {}, true},
};

}  // namespace mpl::tree_tables

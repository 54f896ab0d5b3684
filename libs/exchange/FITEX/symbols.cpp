#include "FITEX/symbols.h"

#include <iterator>

namespace fitex {

namespace {

constexpr bool cOnlyRead = false;  // its symbol is written as another number

// By their numbers in FIT files.
constexpr struct {
    int symbol;
    bool isWritten = true;
} cSymbols[] = {
    {107},             // 0: Airport
    {73},              // 1: Amusement Park
    {0},               // 2: Anchor
    {55},              // 3: Ball Park
    {6},               // 4: Bank
    {13},              // 5: Bar
    {147},             // 6: Block, Blue
    {37},              // 7: Boat Ramp
    {74},              // 8: Bowling
    {93},              // 9: Bridge
    {94},              // 10: Building
    {38},              // 11: Campground
    {56},              // 12: Car
    {75},              // 13: Car Rental
    {76},              // 14: Car Repair
    {95},              // 15: Cemetery
    {96},              // 16: Church
    {71},              // 17: City (Large)
    {70},              // 18: City (Medium)
    {69},              // 19: City (Small)
    {97},              // 20: Civil
    {52},              // 21: Controlled Area
    {89},              // 22: Convenience Store
    {98},              // 23: Crossing
    {51},              // 24: Dam
    {14},              // 25: Skull and Crossbones
    {53},              // 26: Danger Area
    {87},              // 27: Department Store
    {4},               // 28: Diver Down Flag 1
    {5},               // 29: Diver Down Flag 2
    {41},              // 30: Drinking Water
    {141, cOnlyRead},  // 31: Flag, Blue
    {77},              // 32: Fast Food
    {7},               // 33: Fishing Area
    {78},              // 34: Fitness Center
    {105},             // 35: Forest
    {8},               // 36: Gas Station
    {113},             // 37: Glider Area
    {68},              // 38: Golf Course
    {59},              // 39: Lodging
    {57},              // 40: Hunting Area
    {44},              // 41: Information
    {90},              // 42: Live Theater
    {12},              // 43: Light
    {20},              // 44: Man Overboard
    {43},              // 45: Medical Facility
    {60},              // 46: Mine
    {79},              // 47: Movie Theater
    {80},              // 48: Museum
    {102},             // 49: Oil Field
    {115},             // 50: Parachute Area
    {46},              // 51: Park
    {45},              // 52: Parking Area
    {81},              // 53: Pharmacy
    {47},              // 54: Picnic Area
    {82},              // 55: Pizza
    {83},              // 56: Post Office
    {84},              // 57: RV Park
    {10},              // 58: Residence
    {54},              // 59: Restricted Area
    {11},              // 60: Restaurant
    {39},              // 61: Restroom
    {91},              // 62: Scales
    {48},              // 63: Scenic Area
    {85},              // 64: School
    {19},              // 65: Shipwreck
    {58},              // 66: Shopping Center
    {112},             // 67: Short Tower
    {40},              // 68: Shower
    {49},              // 69: Skiing Area
    {86},              // 70: Stadium
    {106},             // 71: Summit
    {50},              // 72: Swimming Area
    {111},             // 73: Tall Tower
    {42},              // 74: Telephone
    {92},              // 75: Toll Booth
    {61},              // 76: Trail Head
    {62},              // 77: Truck Stop
    {103},             // 78: Tunnel
    {114},             // 79: Ultralight Area
    {88},              // 80: Zoo
    {117},             // 81: Geocache
    {118},             // 82: Geocache Found
    {141},             // 83: Flag, Blue
    {144},             // 84: Pin, Blue
    {149},             // 85: Bike Trail
    {153},             // 86: Ice Skating
    {49, cOnlyRead},   // 87: Skiing Area
    {156},             // 88: Beacon
    {9},               // 89: Horn
    {104},             // 90: Beach
    {17},              // 91: Buoy, White
    {154},             // 92: Wrecker
    {21},              // 93: Navaid, Amber
    {22},              // 94: Navaid, Black
    {23},              // 95: Navaid, Blue
    {26},              // 96: Navaid, Green/White
    {24},              // 97: Navaid, Green
    {25},              // 98: Navaid, Green/Red
    {27},              // 99: Navaid, Orange
    {29},              // 100: Navaid, Red/Green
    {30},              // 101: Navaid, Red/White
    {28},              // 102: Navaid, Red
    {31},              // 103: Navaid, Violet
    {32},              // 104: Navaid, White
    {33},              // 105: Navaid, White/Green
    {34},              // 106: Navaid, White/Red
    {141, cOnlyRead},  // 107: Flag, Blue
    {1},               // 108: Bell
    {148},             // 109: Block, Green
    {146},             // 110: Block, Red
    {238},             // 111: Food Source
    {238, cOnlyRead},  // 112: Food Source
    {238, cOnlyRead},  // 113: Food Source
    {238, cOnlyRead},  // 114: Food Source
    {238, cOnlyRead},  // 115: Food Source
    {142},             // 116: Flag, Green
    {140},             // 117: Flag, Red
    {145},             // 118: Pin, Green
    {143},             // 119: Pin, Red
    {232},             // 120: ATV
    {233},             // 121: Big Game
    {234},             // 122: Blind
    {235},             // 123: Blood Trail
    {236},             // 124: Cover
    {237},             // 125: Covey
    {238, cOnlyRead},  // 126: Food Source
    {239},             // 127: Furbearer
    {240},             // 128: Lodge
    {241},             // 129: Small Game
    {242},             // 130: Animal Tracks
    {243},             // 131: Treed Quarry
    {244},             // 132: Tree Stand
    {245},             // 133: Truck
    {246},             // 134: Upland Game
    {247},             // 135: Waterfowl
    {248},             // 136: Water Source
};

}  // namespace

udb::Symbol_t SymbolForNumber(std::uint16_t number) {
    return number < std::size(cSymbols) ? udb::Symbol_t{cSymbols[number].symbol}
                                        : udb::Symbol_t::BlueFlag;
}

const std::map<udb::Symbol_t, std::uint16_t>& SymbolImageMap() {
    static const auto& numbers = *[] {
        auto* map = new std::map<udb::Symbol_t, std::uint16_t>;
        for (std::uint16_t number = 0; number < std::size(cSymbols); ++number) {
            if (cSymbols[number].isWritten) {
                map->emplace(SymbolForNumber(number), number);
            }
        }
        return map;
    }();
    return numbers;
}

}  // namespace fitex

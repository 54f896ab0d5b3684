/*
 * Maps symbol numbers to the names that stand in GPX files and back. SymbolName looks in the table
 * and otherwise makes up a name from the number; SymbolForName recognises such a made-up name by
 * its prefix and hands the digits to SymbolForNumber, or else searches the table. Both directions
 * share the table and the prefix, so a change to either also changes how existing files are read.
 * Names that lead to no symbol end as the blue flag.
 */
#include "GPXEX/values/symbols.h"

#include <algorithm>
#include <cwchar>
#include <string_view>

namespace gpxex {

namespace {

// The space belongs to the prefix: what follows it must be digits and nothing else. No name in the
// table may begin with this, since SymbolForName would take it for a numbered one.
constexpr std::wstring_view cNumberedName = L"Symbol ";
// Keeps the number at 999 or less, far within the range of an int. A symbol from 1000 on would be
// written with its number but read as the blue flag.
constexpr std::size_t cMostDigits = 3;

struct NamedSymbol_t {
    int number;
    std::wstring_view name;
};

// Numbers and names must each be unique, because both searches stop at the first match. Gaps in
// the numbers are fine: 3 is not listed, so it is written as "Symbol 3".
constexpr NamedSymbol_t cNamedSymbols[] = {
    {0, L"Anchor"},
    {1, L"Bell"},
    {2, L"Diamond, Green"},
    {4, L"Diver Down Flag 1"},
    {5, L"Diver Down Flag 2"},
    {6, L"Bank"},
    {7, L"Fishing Area"},
    {8, L"Gas Station"},
    {9, L"Horn"},
    {10, L"Residence"},
    {11, L"Restaurant"},
    {12, L"Light"},
    {13, L"Bar"},
    {14, L"Skull and Crossbones"},
    {17, L"Buoy, White"},
    {19, L"Shipwreck"},
    {20, L"Man Overboard"},
    {21, L"Navaid, Amber"},
    {22, L"Navaid, Black"},
    {23, L"Navaid, Blue"},
    {24, L"Navaid, Green"},
    {25, L"Navaid, Green/Red"},
    {26, L"Navaid, Green/White"},
    {27, L"Navaid, Orange"},
    {28, L"Navaid, Red"},
    {29, L"Navaid, Red/Green"},
    {30, L"Navaid, Red/White"},
    {31, L"Navaid, Violet"},
    {32, L"Navaid, White"},
    {33, L"Navaid, White/Green"},
    {34, L"Navaid, White/Red"},
    {37, L"Boat Ramp"},
    {38, L"Campground"},
    {39, L"Restroom"},
    {40, L"Shower"},
    {41, L"Drinking Water"},
    {42, L"Telephone"},
    {43, L"Medical Facility"},
    {44, L"Information"},
    {45, L"Parking Area"},
    {46, L"Park"},
    {47, L"Picnic Area"},
    {48, L"Scenic Area"},
    {49, L"Skiing Area"},
    {50, L"Swimming Area"},
    {51, L"Dam"},
    {52, L"Controlled Area"},
    {53, L"Danger Area"},
    {54, L"Restricted Area"},
    {55, L"Ball Park"},
    {56, L"Car"},
    {57, L"Hunting Area"},
    {58, L"Shopping Center"},
    {59, L"Lodging"},
    {60, L"Mine"},
    {61, L"Trail Head"},
    {62, L"Truck Stop"},
    {68, L"Golf Course"},
    {69, L"City (Small)"},
    {70, L"City (Medium)"},
    {71, L"City (Large)"},
    {73, L"Amusement Park"},
    {74, L"Bowling"},
    {75, L"Car Rental"},
    {76, L"Car Repair"},
    {77, L"Fast Food"},
    {78, L"Fitness Center"},
    {79, L"Movie Theater"},
    {80, L"Museum"},
    {81, L"Pharmacy"},
    {82, L"Pizza"},
    {83, L"Post Office"},
    {84, L"RV Park"},
    {85, L"School"},
    {86, L"Stadium"},
    {87, L"Department Store"},
    {88, L"Zoo"},
    {89, L"Convenience Store"},
    {90, L"Live Theater"},
    {91, L"Scales"},
    {92, L"Toll Booth"},
    {93, L"Bridge"},
    {94, L"Building"},
    {95, L"Cemetery"},
    {96, L"Church"},
    {97, L"Civil"},
    {98, L"Crossing"},
    {102, L"Oil Field"},
    {103, L"Tunnel"},
    {104, L"Beach"},
    {105, L"Forest"},
    {106, L"Summit"},
    {107, L"Airport"},
    {111, L"Tall Tower"},
    {112, L"Short Tower"},
    {113, L"Glider Area"},
    {114, L"Ultralight Area"},
    {115, L"Parachute Area"},
    {117, L"Geocache"},
    {118, L"Geocache Found"},
    {140, L"Flag, Red"},
    {141, L"Flag, Blue"},
    {142, L"Flag, Green"},
    {143, L"Pin, Red"},
    {144, L"Pin, Blue"},
    {145, L"Pin, Green"},
    {146, L"Block, Red"},
    {147, L"Block, Blue"},
    {148, L"Block, Green"},
    {149, L"Bike Trail"},
    {153, L"Ice Skating"},
    {154, L"Wrecker"},
    {156, L"Beacon"},
    {232, L"ATV"},
    {233, L"Big Game"},
    {234, L"Blind"},
    {235, L"Blood Trail"},
    {236, L"Cover"},
    {237, L"Covey"},
    {238, L"Food Source"},
    {239, L"Furbearer"},
    {240, L"Lodge"},
    {241, L"Small Game"},
    {242, L"Animal Tracks"},
    {243, L"Treed Quarry"},
    {244, L"Tree Stand"},
    {245, L"Truck"},
    {246, L"Upland Game"},
    {247, L"Waterfowl"},
    {248, L"Water Source"},
};

udb::Symbol_t SymbolForNumber(const std::wstring& digits) {
    // These checks come before std::stoi, which throws on text without digits or on a number too
    // large, and would accept a sign or trailing letters. "Symbol 12a", "Symbol -1" and a bare
    // "Symbol " all stop here.
    if (digits.empty() || digits.size() > cMostDigits ||
        digits.find_first_not_of(L"0123456789") != digits.npos) {
        return udb::Symbol_t::BlueFlag;
    }
    const udb::Symbol_t symbol{std::stoi(digits)};
    // Three digits can still name a number that is no symbol, so the range is left to
    // udb::IsValid. Leading zeros do no harm: "007" is 7.
    return udb::IsValid(symbol) ? symbol : udb::Symbol_t::BlueFlag;
}

}  // namespace

std::wstring SymbolName(udb::Symbol_t symbol) {
    const int number = static_cast<int>(symbol);
    // The table is searched by its number member, entry by entry, so its order doesn't matter.
    const auto named = std::ranges::find(cNamedSymbols, number, &NamedSymbol_t::number);
    return named != std::end(cNamedSymbols) ? std::wstring(named->name)
                                            : std::wstring(cNumberedName) + std::to_wstring(number);
}

udb::Symbol_t SymbolForName(const std::wstring& name) {
    // The prefix is tried before the table. A listed symbol can thus be read by number too:
    // "Symbol 8" gives the same one as "Gas Station".
    if (name.starts_with(cNumberedName)) {
        return SymbolForNumber(name.substr(cNumberedName.size()));
    }
    // The comparison is exact, with case and punctuation: "gas station" is not found and gives the
    // blue flag.
    const auto named = std::ranges::find(cNamedSymbols, name, &NamedSymbol_t::name);
    return named != std::end(cNamedSymbols) ? udb::Symbol_t{named->number}
                                            : udb::Symbol_t::BlueFlag;
}

}  // namespace gpxex

// Positions as grids write them, and the datums they refer to.
#include <iterator>

#include "GEO/datums.h"
#include "GEO/line.h"
#include "GEO/magnetic_variation.h"
#include "GEO/settings.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// A name's index is the number of its grid in geo::Grids_t: BritNational is 0 and Mgrs is 19.
// ListGrids prints these pairs and GridOf casts the same numbers, so a name that is moved or put
// in at the wrong place would label other grids wrongly.
constexpr const char* cGridNames[] = {
    "BritNational",  "GaussKrueger",  "IndiaZone0",    "IndiaZoneIA",   "IndiaZoneIB",
    "IndiaZoneIIA",  "IndiaZoneIIB",  "IndiaZoneIIIA", "IndiaZoneIIIB", "IndiaZoneIVA",
    "IndiaZoneIVB",  "IndoEquatLCO",  "IndoIrianLCO",  "IndoSouthLCO",  "IrishTransMerc",
    "LatLonDegrees", "LatLonDegMins", "LatLonDMS",     "Maidenhead",    "Mgrs",
    "NewZealand",    "SwedishRT90",   "SwissCH1903",   "TaiwanUtm",     "Ups",
    "Utm",           "WestMalayRSO",  "UserGrid",      "DutchGrid",     "Finnish",
    "Qatar",         "LoranTD",       "SouthAfrican",  "HungarianGrid", "RT90",
    "IcelandicGrid", "Usng",          "SwedishRT99",   "NewZealandTM",  "Beijing54",
    "Xian80",        "IrishTM",       "GoogleDms",     "GoogleDmm",
};
// This catches a grid that was added without a name, or the reverse. It compares the counts and
// cannot notice a wrong order.
static_assert(std::size(cGridNames) == geo::gcGridCount);

// The numbers of one kind go from 0 to below the count.
template <typename Enumeration>
Enumeration OneOf(const std::string& word, int count) {
    // The upper limit is included, hence the count less one. With gcGridCount as the count, the
    // last grid is accepted and the next number is not.
    return static_cast<Enumeration>(SignedOf(word, 0, count - 1));
}

// With the parameters that the settings hold.
const geo::Grid_t& GridOf(const std::string& word) {
    return geo::Settings().FindGrid(OneOf<geo::Grids_t>(word, geo::gcGridCount));
}

const geo::Datum_t& DatumOf(const std::string& word) {
    return geo::Settings().FindDatum(OneOf<geo::Datums_t>(word, geo::gcDatumCount));
}

// Looks up a map from the value's side by walking through it, which is fast enough for small
// tables. If two keys had the same value, the lower key would win. A value that is not there
// counts as a wrong argument, so callers need no test of their own.
template <typename Key, typename Value>
Key KeyOf(const std::map<Key, Value>& names, const Value& name) {
    for (const auto& [key, known] : names) {
        if (known == name) {
            return key;
        }
    }
    throw WrongArguments_t();
}

void WriteGrid(const Arguments_t& arguments, Answer_t& answer) {
    const geo::Position_t position = PositionOf(arguments[2]);
    // The command names the grid before the datum, but Descriptor takes the datum first. ReadGrid
    // has the same change of order, and a mix-up would give one kind's number to the other.
    answer.Line(TextWord(position.Descriptor(DatumOf(arguments[1]), GridOf(arguments[0])).text));
}

void ReadGrid(const Arguments_t& arguments, Answer_t& answer) {
    // Only the text is filled in and the second member keeps its default. The position's
    // constructor reads the text by the rules of the datum and the grid.
    const geo::PosDescriptor_t descriptor{TextOf(arguments[2]), {}};
    answer.Line(
        PositionWord(geo::Position_t(descriptor, DatumOf(arguments[1]), GridOf(arguments[0]))));
}

void ListGrids(const Arguments_t&, Answer_t& answer) {
    for (int grid = 0; grid < geo::gcGridCount; ++grid) {
        answer.Line(NumberWord(grid), std::string(cGridNames[grid]));
    }
}

void ListDatums(const Arguments_t&, Answer_t& answer) {
    for (const auto& [datum, name] : geo::DatumDisplayNames()) {
        answer.Line(NumberWord(static_cast<int>(datum)), TextWord(name));
    }
}

// By way of WGS 84, as positions are kept.
void ShiftDatum(const Arguments_t& arguments, Answer_t& answer) {
    // The position is parsed as if it were WGS 84, but its numbers are then taken as coordinates
    // in the FROM datum.
    const geo::Position_t position = PositionOf(arguments[2]);
    // Both conversions work in radians and change this place in situ, so their order matters:
    // first out of the FROM datum, then into the TO datum. RadToSemi turns the result back into
    // the form that PositionWord takes.
    geo::FloatPosition_t place{position.LatRadians(), position.LonRadians()};
    // No altitude is given, so the shift is made for latitude and longitude alone. It is a named
    // variable since both calls are handed the same one.
    glo::Optional_t<double> noAltitude;
    DatumOf(arguments[0]).ConvertToWGS84(place, noAltitude);
    DatumOf(arguments[1]).ConvertFromWGS84(place, noAltitude);
    answer.Line(PositionWord(place.RadToSemi()));
}

void ListLoran(const Arguments_t&, Answer_t& answer) {
    using geo::LoranTD_t;
    // Each chain gives the line of its master first, then one line for each of its secondaries.
    // The chain's number is repeated in each line, so a line can be read by itself.
    for (const auto& [chain, number] : geo::ChainNumbers()) {
        answer.Line(NumberWord(number), std::string("M"),
                    PositionWord(LoranTD_t::MasterPosition(chain)));
        for (const auto& [station, name] : geo::StationNames()) {
            // The inner loop runs over all station names for each chain, though a chain need not
            // have them all. The test comes before SecondaryPosition so that it is asked just for
            // stations that exist.
            if (LoranTD_t::SecondaryStationExists(chain, station)) {
                answer.Line(NumberWord(number), TextWord(name),
                            PositionWord(LoranTD_t::SecondaryPosition(chain, station)));
            }
        }
    }
}

void WriteLoran(const Arguments_t& arguments, Answer_t& answer) {
    // The constructor wants enumeration keys, while the command gives the chain's number and the
    // stations' letters, so the three are found through their name tables. An unknown number or
    // letter ends in WrongArguments_t before a grid is made.
    const geo::LoranTD_t grid(KeyOf(geo::ChainNumbers(), NumberOf<int>(arguments[0])),
                              KeyOf(geo::StationNames(), TextOf(arguments[1])),
                              KeyOf(geo::StationNames(), TextOf(arguments[2])), 0, 0);
    answer.Line(TextWord(PositionOf(arguments[3]).Descriptor(geo::WGS84(), grid).text));
}

void WriteHeading(const Arguments_t& arguments, Answer_t& answer) {
    const geo::Heading_t& heading =
        geo::Settings().FindHeading(OneOf<geo::Headings_t>(arguments[0], geo::gcHeadingCount));
    // One vector serves both calls below, so the number and the text in the answer describe the
    // same bearing at the same place. The place matters because a heading may depend on where it
    // is taken.
    const geo::Vector_t vector(PositionOf(arguments[1]), 0, RealOf(arguments[2]));
    answer.Line(NumberWord(heading.Value(vector)), TextWord(heading.AsString(vector, 0)));
}

void MagneticVariation(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(NumberWord(geo::AutoMagVar(PositionOf(arguments[0]))));
}

// The two list commands with the empty second column, and "loran list", ignore their arguments;
// the other handlers index theirs without a check.
constexpr Verb_t cVerbs[] = {
    {"grid write", "GRID DATUM POS", "text", WriteGrid},
    {"grid read", "GRID DATUM TEXT", "position", ReadGrid},
    {"grid list", "", "number, name", ListGrids},
    {"datum list", "", "number, name", ListDatums},
    {"datum shift", "FROM TO POS", "the position, given in one datum, in the other", ShiftDatum},
    {"loran list", "", "a line a station: chain, letter (M for the master), position", ListLoran},
    {"loran write", "CHAIN LETTER LETTER POS", "text; CHAIN as in 9960", WriteLoran},
    {"heading write", "KIND POS BEARING", "number, text", WriteHeading},
    {"magvar", "POS", "degrees, east positive", MagneticVariation},
};

}  // namespace

std::span<const Verb_t> GridVerbs() {
    return cVerbs;
}

}  // namespace probe

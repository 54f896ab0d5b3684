// Positions as grids write them, and the datums they refer to.
#include "GEO/datums.h"
#include "GEO/magnetic_variation.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

constexpr const char* cGridNames[geo::gcGridCount] = {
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

const geo::Grid_t& GridOf(const std::string& word) {
    const auto grid = geo::GridTable().find(static_cast<geo::Grids_t>(NumberOf<int>(word)));
    if (grid == geo::GridTable().end()) {
        throw WrongArguments_t();
    }
    return *grid->second;
}

geo::Datum_t DatumOf(const std::string& word) {
    const auto id = static_cast<geo::Datums_t>(NumberOf<int>(word));
    for (const geo::Datum_t& datum : geo::PredefinedDatums()) {
        if (datum.id == id) {
            return datum;
        }
    }
    throw WrongArguments_t();
}

void WriteGrid(const Arguments_t& arguments, Answer_t& answer) {
    const geo::Position_t position = PositionOf(arguments[2]);
    answer.Line(TextWord(position.Descriptor(DatumOf(arguments[1]), GridOf(arguments[0])).text));
}

void ReadGrid(const Arguments_t& arguments, Answer_t& answer) {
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
    const geo::Position_t position = PositionOf(arguments[2]);
    geo::FloatPosition_t place{position.LatRadians(), position.LonRadians()};
    glo::Optional_t<double> noAltitude;
    DatumOf(arguments[0]).ConvertToWGS84(place, noAltitude);
    DatumOf(arguments[1]).ConvertFromWGS84(place, noAltitude);
    answer.Line(PositionWord(place.RadToSemi()));
}

void MagneticVariation(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(NumberWord(geo::AutoMagVar(PositionOf(arguments[0]))));
}

constexpr Verb_t cVerbs[] = {
    {"grid write", "GRID DATUM POS", "text", WriteGrid},
    {"grid read", "GRID DATUM TEXT", "position", ReadGrid},
    {"grid list", "", "number, name", ListGrids},
    {"datum list", "", "number, name", ListDatums},
    {"datum shift", "FROM TO POS", "the position, given in one datum, in the other", ShiftDatum},
    {"magvar", "POS", "degrees, east positive", MagneticVariation},
};

}  // namespace

std::span<const Verb_t> GridVerbs() {
    return cVerbs;
}

}  // namespace probe

/*
 * Converts between a place and the two time differences with which a chain's secondary stations
 * are heard after its master. Arc_t measures the way to one station, and TimeDifference_t combines
 * two of them into microseconds and slopes. Write uses the time directly; ToLatLon has no direct
 * formula and repeats the same calculation, moving the place along the slopes until the times fit.
 * Stations come from the table gChains by way of the Find functions, where a delay of 0 marks a
 * secondary that the chain does not have.
 */
#include "GEO/grids/loran_td.h"

#include <cmath>

#include "GEO/grids/fields.h"
#include "GEO/impl/loran_chains.h"
#include "GEO/radians.h"

namespace geo {

namespace {

using impl::Chain_t;
using impl::gChains;
using impl::Station_t;

constexpr double cMicrosecondsPerRadian = 21282.339000000004;  // along a great circle

// The enum's value is the index in the table. A cast can give it any number, so the range is
// checked before the access.
const Chain_t& Find(LoranChainType_t chain) {
    const int index = static_cast<int>(chain);
    if (index < 0 || index >= gcLoranChainCount) {
        throw ChainNumberNotFound_t(__FILE__, __LINE__);
    }
    return gChains[index];
}

// May return an entry with a delay of 0; FindExisting is for callers that need a real station.
const Station_t& Find(LoranChainType_t chain, LoranStationType_t station) {
    const int index = static_cast<int>(station);
    if (index < 0 || index >= gcLoranStationCount) {
        throw StationNameNotFound_t(__FILE__, __LINE__);
    }
    return Find(chain).secondaries[index];
}

const Station_t& FindExisting(LoranChainType_t chain, LoranStationType_t station) {
    const Station_t& found = Find(chain, station);
    if (found.delay == 0) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return found;
}

FloatPosition_t PlaceOf(const Station_t& station) {
    return {Radians(station.latitude), Radians(station.longitude)};
}

// The way from a place to a station: its length, and how that changes with the place's latitude and
// longitude. All in radians.
struct Arc_t {
    Arc_t(const FloatPosition_t& place, const FloatPosition_t& station) {
        // The slopes below are those of a sphere and leave out how this radius changes with
        // latitude. Newton's method only needs them to be close, since the times themselves are
        // calculated anew at each step.
        const double radius =
            gcEarthRadius * (1 - 0.0033471899950706582 * std::cos(2 * place.latitude));
        length = Distance(place.RadToSemi(), station.RadToSemi()) / radius;
        const double sine = std::sin(length);
        if (sine == 0) {  // at the station itself, where every way leads away from it
            return;
        }
        const double east = place.longitude - station.longitude;
        // These come from differentiating the cosine rule for sides on a sphere. For a place due
        // north of the station the result is 1: each radian further north makes the way a radian
        // longer.
        byLatitude = (std::sin(place.latitude) * std::cos(station.latitude) * std::cos(east) -
                      std::sin(station.latitude) * std::cos(place.latitude)) /
                     sine;
        byLongitude = std::cos(place.latitude) * std::cos(station.latitude) * std::sin(east) / sine;
    }

    // The zeros are what remains of the slopes when the constructor returns early.
    double length = 0;
    double byLatitude = 0;
    double byLongitude = 0;
};

// How much later a secondary station is heard than the master.
struct TimeDifference_t {
    TimeDifference_t(const FloatPosition_t& place, const Station_t& master,
                     const Station_t& secondary, double offset) {
        const Arc_t toMaster(place, PlaceOf(master));
        const Arc_t toSecondary(place, PlaceOf(secondary));
        // A place equally far from both stations gets just the delay and the offset. The offset is
        // in microseconds, and counts alike in writing and reading.
        microseconds = secondary.delay +
                       (toSecondary.length - toMaster.length) * cMicrosecondsPerRadian + offset;
        // Left as radians of way per radian of movement; ToLatLon brings in the microseconds when
        // it solves for the step.
        byLatitude = toSecondary.byLatitude - toMaster.byLatitude;
        byLongitude = toSecondary.byLongitude - toMaster.byLongitude;
    }

    double microseconds;
    double byLatitude;
    double byLongitude;
};

// Also for stations on both sides of the 180° meridian.
FloatPosition_t MiddleOf(const FloatPosition_t& a, const FloatPosition_t& b,
                         const FloatPosition_t& c) {
    // Averages the differences from the first longitude, not the longitudes. For 170°, 179° and
    // -178° they are 9 and 12, so the middle is 170 + 21/3 = 177°, where a plain mean would give
    // 57°.
    const double east =
        WrapLongitude(b.longitude - a.longitude) + WrapLongitude(c.longitude - a.longitude);
    return {(a.latitude + b.latitude + c.latitude) / 3, WrapLongitude(a.longitude + east / 3)};
}

// Takes off whole half turns until the angle is from -90° to below 90°: 100° becomes -80°.
double WrapLatitude(double latitude) {
    return latitude - gcPi * std::floor((latitude + gcPi / 2) / gcPi);
}

std::map<LoranChainType_t, int> MakeNumbers() {
    std::map<LoranChainType_t, int> numbers;
    for (int chain = 0; chain < gcLoranChainCount; ++chain) {
        numbers.emplace(static_cast<LoranChainType_t>(chain), gChains[chain].number);
    }
    return numbers;
}

std::map<LoranChainType_t, std::wstring> MakeNames() {
    std::map<LoranChainType_t, std::wstring> names;
    for (int chain = 0; chain < gcLoranChainCount; ++chain) {
        // The names have consecutive ids in the order of the chains, so the enum, gChains and
        // these strings must be kept in step.
        names.emplace(static_cast<LoranChainType_t>(chain),
                      win::ResourceString(L"geo", L"IDS_GEO_" + std::to_wstring(228 + chain),
                                          __FILE__, __LINE__));
    }
    return names;
}

// The next letter, but not that of the other station.
LoranStationType_t NextStation(LoranStationType_t station, LoranStationType_t other) {
    const auto next =
        static_cast<LoranStationType_t>((static_cast<int>(station) + 1) % gcLoranStationCount);
    // If the next letter is taken, goes on from that one, which leads past it. With V, W and X in
    // a row, moving on from V while W is taken gives X.
    return next == other ? NextStation(next, station) : next;
}

}  // namespace

// Made at the first call and kept until the program ends, so callers may hold on to the reference.
const std::map<LoranChainType_t, int>& ChainNumbers() {
    static const auto& numbers = *new std::map(MakeNumbers());
    return numbers;
}

const std::map<LoranChainType_t, std::wstring>& ChainNames() {
    static const auto& names = *new std::map(MakeNames());
    return names;
}

// Also the list of valid stations: GEO_vldt_scndry_td_stns and StationName check against it.
const std::map<LoranStationType_t, std::wstring>& StationNames() {
    static const auto& names =
        *new std::map<LoranStationType_t, std::wstring>{{LoranStationType_t::V, L"V"},
                                                        {LoranStationType_t::W, L"W"},
                                                        {LoranStationType_t::X, L"X"},
                                                        {LoranStationType_t::Y, L"Y"},
                                                        {LoranStationType_t::Z, L"Z"}};
    return names;
}

// Replaces stations that the chain does not have by the next ones that it has, in the caller's
// variables. Returns true if both could stay.
bool GEO_vldt_scndry_td_stns(LoranChainType_t chain, LoranStationType_t& first,
                             LoranStationType_t& second) {
    if (!StationNames().contains(first) || !StationNames().contains(second)) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    bool isUnchanged = true;
    const auto repair = [&](LoranStationType_t& station, LoranStationType_t other) {
        // Relies on the chain having a secondary besides the other one, as the search ends only at
        // a station that exists.
        while (!LoranTD_t::SecondaryStationExists(chain, station)) {
            station = NextStation(station, other);
            isUnchanged = false;
        }
    };
    repair(first, second);
    // The first station is settled by now, so the second is kept from moving onto its final value.
    repair(second, first);
    return isUnchanged;
}

// Looks nothing up: a chain or station that does not exist is noticed only when a place is written
// or read, by an exception.
LoranTD_t::LoranTD_t(LoranChainType_t chain, LoranStationType_t first, LoranStationType_t second,
                     double firstOffset, double secondOffset)
    : mChain(chain), mStations{first, second}, mOffsets{firstOffset, secondOffset} {}

int LoranTD_t::ChainNumber(LoranChainType_t chain) {
    return Find(chain).number;
}

const std::wstring& LoranTD_t::StationName(LoranStationType_t station) {
    const auto name = StationNames().find(station);
    if (name == StationNames().end()) {
        throw StationNameNotFound_t(__FILE__, __LINE__);
    }
    return name->second;
}

// False for a letter that the chain does not use, but a value outside the enum's range throws, as
// in Find.
bool LoranTD_t::SecondaryStationExists(LoranChainType_t chain, LoranStationType_t station) {
    return Find(chain, station).delay != 0;
}

Position_t LoranTD_t::MasterPosition(LoranChainType_t chain) {
    return PlaceOf(Find(chain).master).RadToSemi();
}

Position_t LoranTD_t::SecondaryPosition(LoranChainType_t chain, LoranStationType_t station) {
    return PlaceOf(FindExisting(chain, station)).RadToSemi();
}

std::wstring LoranTD_t::Write(const FloatPosition_t& place, const Datum_t&) const {
    const Station_t& master = Find(mChain).master;
    std::wstring letters;
    std::wstring times;
    for (int i = 0; i < 2; ++i) {
        // Throws if the chain lacks the station, so no text is made with a time for it.
        const TimeDifference_t time(place, master, FindExisting(mChain, mStations[i]), mOffsets[i]);
        // Kept apart from the times because the text has both letters before both times, the order
        // that Read expects.
        letters += L" " + StationName(mStations[i]);
        times += L" " + impl::Fixed(time.microseconds, 1);
    }
    return std::to_wstring(ChainNumber(mChain)) + letters + times;
}

FloatPosition_t LoranTD_t::Read(const std::wstring& text, const Datum_t&) const {
    impl::Fields_t fields(text);
    // The text must name this grid's own chain, and below its stations in the same order; others
    // are refused, not switched to.
    if (fields.Integer("IDS_GEO_263") != ChainNumber(mChain)) {
        impl::Refuse("IDS_GEO_263");
    }
    // The elements of a braced list are evaluated from left to right, so the letters come in the
    // order of the text.
    const std::wstring letters[] = {fields.Word("IDS_GEO_264"), fields.Word("IDS_GEO_264")};
    if (letters[0] != StationName(mStations[0]) || letters[1] != StationName(mStations[1])) {
        impl::Refuse("IDS_GEO_264");
    }
    // Taken in a statement of its own, since the order in which a call's arguments are evaluated
    // is not fixed and the northing of the pair could be read first.
    const double first = fields.First();
    return ToLatLon(first, fields.Second());
}

// By Newton's method, from the middle of the three stations.
FloatPosition_t LoranTD_t::ToLatLon(double firstTime, double secondTime) const {
    constexpr double cEnough = 0.01;   // microseconds
    constexpr double cLeast = 0.0625;  // where the lines of both stations run almost alike
    const Station_t& master = Find(mChain).master;
    const Station_t& first = FindExisting(mChain, mStations[0]);
    const Station_t& second = FindExisting(mChain, mStations[1]);
    FloatPosition_t place = MiddleOf(PlaceOf(master), PlaceOf(first), PlaceOf(second));
    // Usually ends early by the break. After eight steps the place reached so far is returned,
    // without an error.
    for (int i = 0; i < 8; ++i) {
        const TimeDifference_t a(place, master, first, mOffsets[0]);
        const TimeDifference_t b(place, master, second, mOffsets[1]);
        // How many microseconds the calculated times still lack at this place. The step should
        // make up for both at once, which gives two linear equations for north and east.
        const double missingA = firstTime - a.microseconds;
        const double missingB = secondTime - b.microseconds;
        if (std::abs(missingA) < cEnough && std::abs(missingB) < cEnough) {
            break;
        }
        double determinant = a.byLatitude * b.byLongitude - a.byLongitude * b.byLatitude;
        if (std::abs(determinant) <= cLeast) {
            // Keeps the sign but limits the step, which would otherwise throw the place far away.
            // A determinant of 0.01 is raised to 0.0625, so the step is 0.16 of the full one; 0
            // becomes -0.0625 and is never divided by.
            determinant = determinant > 0 ? cLeast : -cLeast;
        }
        const double scale = 1 / (determinant * cMicrosecondsPerRadian);
        // Cramer's rule for the two equations. The scale holds the microseconds per radian, so the
        // results are radians.
        const double north = (b.byLongitude * missingA - a.byLongitude * missingB) * scale;
        const double east = (a.byLatitude * missingB - b.byLatitude * missingA) * scale;
        // Both the step and the sum are wrapped, so that the next round starts from valid angles
        // even after a large step.
        place.latitude = WrapLatitude(place.latitude + WrapLatitude(north));
        place.longitude = WrapLongitude(place.longitude + WrapLongitude(east));
    }
    return place;
}

}  // namespace geo

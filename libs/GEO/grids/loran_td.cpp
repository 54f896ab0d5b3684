/*
 * Converts between positions and Loran time differences, the delays with which two secondary
 * stations of a chain are heard after its master. The stations come from a constant table indexed
 * by the chain and station enumerations. Writing computes both differences directly from the arcs
 * between the place and the stations. Reading goes the other way by iteration, using the same
 * TimeDifference_t for the error and for its slopes, so both directions share one model and the
 * same offsets.
 */
#include "GEO/grids/loran_td.h"

#include <cmath>

#include "GEO/grids/fields.h"
#include "GEO/radians.h"

namespace geo {

namespace {

struct Station_t {
    double latitude;  // degrees
    double longitude;
    // Zero doubles as the mark of an unused slot, so a real secondary must have a delay other than
    // 0.
    double delay = 0;  // microseconds from the master's signal to its own; 0 where there is none
};

struct Chain_t {
    int number;  // tens of microseconds from one group of signals to the next
    Station_t master;
    // Indexed by the number of LoranStationType_t; {} holds the place of a letter that the chain
    // does not use.
    Station_t secondaries[gcLoranStationCount];
};

// The position in this table is the number of LoranChainType_t, and also selects the name in
// MakeNames. A chain inserted or moved here must be moved in the enumeration and the resources as
// well. Each chain needs at least two secondaries, or the search in GEO_vldt_scndry_td_stns would
// not end.
constexpr Chain_t cChains[gcLoranChainCount] = {
    {5543,
     {21.485566, 86.921667},
     {{}, {22.171667, 88.206944, 18510.68}, {20.446667, 85.829722, 36542.75}, {}, {}}},
    {5930,
     {46.807585, -67.926989},
     {{},
      {},
      {41.253346, -69.977371, 13131.88},
      {46.775635, -53.174335, 28755.02},
      {52.376459, -55.707739, 41594.59}}},
    {5980,
     {53.129884, 157.695250},
     {{}, {52.828926, 173.180424, 14467.56}, {51.078556, 142.701375, 31506.50}, {}, {}}},
    {5990,
     {51.966354, -122.367135},
     {{},
      {},
      {55.439150, -131.255304, 13343.60},
      {47.063360, -119.744160, 28927.36},
      {50.608290, -127.357914, 42266.63}}},
    {6042,
     {23.003889, 71.527500},
     {{}, {20.951944, 70.336944, 13862.41}, {20.761111, 73.038056, 40977.61}, {}, {}}},
    {6731,
     {49.148673, -1.504730},
     {{},
      {},
      {43.739750, -1.380440, 13000.00},
      {52.584167, -9.818333, 27300.00},
      {54.808326, 8.293571, 42100.00}}},
    {6780,
     {23.967735, 111.719527},
     {{}, {}, {23.723873, 116.895785, 14464.69}, {22.543181, 107.222685, 26925.76}, {}}},
    {7001,
     {68.635060, 14.463153},
     {{}, {}, {70.914299, -8.732368, 14100.00}, {70.845282, 29.204440, 29100.00}, {}}},
    {7030,
     {20.467229, 44.581359},
     {{},
      {24.833786, 50.570159, 13620.00},
      {23.810264, 42.855051, 27265.00},
      {28.154444, 34.761261, 41414.00},
      {16.432230, 42.801357, 57554.00}}},
    {7270,
     {49.331547, -54.861825},
     {{}, {46.775635, -53.174335, 12037.49}, {52.376459, -55.707739, 26148.01}, {}, {}}},
    {7430,
     {37.064379, 122.323876},
     {{}, {}, {31.068871, 118.886007, 13459.70}, {42.719878, 129.107559, 30852.32}, {}}},
    {7499,
     {54.808326, 8.293571},
     {{}, {}, {49.148673, -1.504730, 14100.00}, {61.297065, 4.696283, 29500.00}, {}}},
    {7950,
     {51.078556, 142.701376},
     {{},
      {53.129884, 157.695250, 14506.50},
      {44.533251, 131.639834, 33678.00},
      {42.743671, 143.719377, 49104.15},
      {59.417236, 143.089699, 64102.05}}},
    {7960,
     {63.328579, -142.808707},
     {{},
      {},
      {57.438973, -152.369641, 13804.45},
      {55.439150, -131.255304, 29651.14},
      {65.244548, -166.886666, 47932.52}}},
    {7970,
     {62.299920, -7.073884},
     {{},
      {54.808323, 8.293574, 30065.64},
      {68.635058, 14.463209, 15048.10},
      {64.907402, -23.922554, 48944.53},
      {70.914628, -8.732816, 63216.30}}},
    {7980,
     {30.994131, -85.169096},
     {{},
      {30.725875, -90.828624, 12809.54},
      {26.531984, -97.833205, 27443.38},
      {27.032924, -80.114688, 45201.88},
      {34.062836, -77.912806, 61542.72}}},
    {7990,
     {38.872419, 16.718531},
     {{},
      {},
      {35.522476, 12.525222, 12755.98},
      {40.972518, 27.867243, 32273.29},
      {42.060175, 3.204463, 50999.71}}},
    {8000,
     {53.130722, 34.912444},
     {{},
      {61.759000, 33.694556, 13217.21},
      {53.132000, 25.396111, 27125.00},
      {44.889056, 33.875583, 53070.25},
      {53.288222, 48.114833, 67941.60}}},
    {8290,
     {48.744053, -109.981559},
     {{},
      {48.613874, -94.554976, 14786.56},
      {44.003140, -105.623304, 29084.44},
      {51.966354, -122.367135, 45171.62},
      {}}},
    {8390,
     {31.068871, 118.886007},
     {{}, {}, {23.723873, 116.895785, 13795.52}, {37.064379, 122.323876, 31459.70}, {}}},
    {8830,
     {23.810264, 42.855051},
     {{},
      {24.833786, 50.570159, 13645.00},
      {20.467229, 44.581359, 27265.00},
      {28.154444, 34.761262, 42645.00},
      {16.432230, 42.801357, 58790.00}}},
    {8930,
     {34.403318, 139.272076},
     {{},
      {26.606955, 128.149144, 15580.86},
      {24.285558, 153.981605, 36051.53},
      {42.743671, 143.719377, 53349.53},
      {36.184847, 129.340956, 73085.64}}},
    {8970,
     {39.852127, -87.486552},
     {{},
      {30.994131, -85.169098, 14355.11},
      {42.714088, -76.825919, 31162.06},
      {48.613874, -94.554976, 47753.74},
      {36.505773, -102.899858, 63669.46}}},
    {9007,
     {62.299954, -7.073911},
     {{},
      {70.914299, -8.732368, 14200.00},
      {68.635060, 14.463153, 28000.00},
      {61.297065, 4.696283, 41100.00},
      {52.584167, -9.818333, 55700.00}}},
    {9610,
     {36.505773, -102.899858},
     {{44.003140, -105.623304, 13884.48},
      {35.321751, -114.804689, 28611.81},
      {32.071703, -106.867886, 42044.93},
      {26.531984, -97.833205, 56024.80},
      {30.725875, -90.828624, 69304.00}}},
    {9930,
     {36.184847, 129.340956},
     {{},
      {35.039999, 126.540915, 11946.97},
      {26.606955, 128.149144, 25565.52},
      {34.403318, 139.272076, 40085.64},
      {44.533251, 131.639834, 54162.44}}},
    {9940,
     {39.551872, -118.832171},
     {{},
      {47.063360, -119.744160, 13796.90},
      {38.782531, -122.495549, 28094.50},
      {35.321751, -114.804689, 41967.30},
      {}}},
    {9960,
     {42.714088, -76.825919},
     {{},
      {46.807585, -67.926989, 13797.20},
      {41.253346, -69.977371, 26969.93},
      {34.062836, -77.912806, 42221.65},
      {39.852127, -87.486552, 57162.06}}},
    {9980,
     {64.907402, -23.922554},
     {{}, {59.988152, -45.174143, 15068.03}, {62.299920, -7.073884, 32944.54}, {}, {}}},
    {9990,
     {57.153431, -170.251735},
     {{},
      {},
      {52.828926, 173.180424, 14875.25},
      {65.244548, -166.886666, 32068.95},
      {57.438973, -152.369641, 46590.45}}},
};

// Turns a difference between two arcs into time: 0.001 radians are about 21.28 microseconds.
constexpr double cMicrosecondsPerRadian = 21282.339000000004;  // along a great circle

const Chain_t& Find(LoranChainType_t chain) {
    const int index = static_cast<int>(chain);
    // The value may have been cast from any integer, so it is checked before it becomes an index.
    if (index < 0 || index >= gcLoranChainCount) {
        throw ChainNumberNotFound_t(__FILE__, __LINE__);
    }
    return cChains[index];
}

// May return an empty slot, which lets SecondaryStationExists ask about it; code that needs a real
// station goes through FindExisting.
const Station_t& Find(LoranChainType_t chain, LoranStationType_t station) {
    const int index = static_cast<int>(station);
    if (index < 0 || index >= gcLoranStationCount) {
        throw StationNameNotFound_t(__FILE__, __LINE__);
    }
    return Find(chain).secondaries[index];
}

const Station_t& FindExisting(LoranChainType_t chain, LoranStationType_t station) {
    const Station_t& found = Find(chain, station);
    // Without this check an empty slot would pass for a station at latitude 0, longitude 0.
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
        // The radius varies with latitude: the factor is about 0.99665 at the equator, 1 at 45
        // degrees and 1.00335 at the poles.
        const double radius =
            gcEarthRadius * (1 - 0.0033471899950706582 * std::cos(2 * place.latitude));
        length = Distance(place.RadToSemi(), station.RadToSemi()) / radius;
        const double sine = std::sin(length);
        // The divisions below would have a zero divisor; both slopes keep their 0 instead.
        if (sine == 0) {  // at the station itself, where every way leads away from it
            return;
        }
        const double east = place.longitude - station.longitude;
        // Both slopes come from differentiating the spherical law of cosines for the length. With
        // the station due north of a place on the equator, byLatitude is -1: a step north shortens
        // the arc by just as much. With the station due west on the equator, byLongitude is 1.
        byLatitude = (std::sin(place.latitude) * std::cos(station.latitude) * std::cos(east) -
                      std::sin(station.latitude) * std::cos(place.latitude)) /
                     sine;
        byLongitude = std::cos(place.latitude) * std::cos(station.latitude) * std::sin(east) / sine;
    }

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
        // At a place equally far from both stations the arcs cancel, which leaves the secondary's
        // delay plus the offset.
        microseconds = secondary.delay +
                       (toSecondary.length - toMaster.length) * cMicrosecondsPerRadian + offset;
        // The slopes stay in radians of arc per radian of movement; ToLatLon applies
        // cMicrosecondsPerRadian itself. Delay and offset are constant and so do not appear.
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
    // Averages the distances from a, each wrapped first, instead of the longitudes. For chain
    // 9990, with the master at -170.25 and secondaries at 173.18 and -166.89 degrees, the
    // differences are -16.57 and 3.37, and the middle is -174.65. A plain average would give
    // -54.65.
    const double east =
        WrapLongitude(b.longitude - a.longitude) + WrapLongitude(c.longitude - a.longitude);
    return {(a.latitude + b.latitude + c.latitude) / 3, WrapLongitude(a.longitude + east / 3)};
}

double WrapLatitude(double latitude) {
    // Shifts by whole half-turns into the range from -90 up to, but not including, 90 degrees: 100
    // becomes -80, and 90 becomes -90.
    return latitude - gcPi * std::floor((latitude + gcPi / 2) / gcPi);
}

std::map<LoranChainType_t, int> MakeNumbers() {
    std::map<LoranChainType_t, int> numbers;
    for (int chain = 0; chain < gcLoranChainCount; ++chain) {
        numbers.emplace(static_cast<LoranChainType_t>(chain), cChains[chain].number);
    }
    return numbers;
}

std::map<LoranChainType_t, std::wstring> MakeNames() {
    std::map<LoranChainType_t, std::wstring> names;
    for (int chain = 0; chain < gcLoranChainCount; ++chain) {
        names.emplace(static_cast<LoranChainType_t>(chain),
                      win::ResourceString(L"geo", L"IDS_GEO_" + std::to_wstring(228 + chain),
                                          __FILE__, __LINE__));
    }
    return names;
}

// The next letter, but not that of the other station.
LoranStationType_t NextStation(LoranStationType_t station, LoranStationType_t other) {
    // The last letter is followed by the first.
    const auto next =
        static_cast<LoranStationType_t>((static_cast<int>(station) + 1) % gcLoranStationCount);
    // When the next letter is taken, one more step goes past it: from slot 1 with slot 2 taken,
    // the result is slot 3.
    return next == other ? NextStation(next, station) : next;
}

}  // namespace

const std::map<LoranChainType_t, int>& ChainNumbers() {
    static const auto& numbers = *new std::map(MakeNumbers());
    return numbers;
}

const std::map<LoranChainType_t, std::wstring>& ChainNames() {
    // The names are loaded from the resources once, at the first call, and kept until the process
    // ends.
    static const auto& names = *new std::map(MakeNames());
    return names;
}

const std::map<LoranStationType_t, std::wstring>& StationNames() {
    static const auto& names =
        *new std::map<LoranStationType_t, std::wstring>{{LoranStationType_t::V, L"V"},
                                                        {LoranStationType_t::W, L"W"},
                                                        {LoranStationType_t::X, L"X"},
                                                        {LoranStationType_t::Y, L"Y"},
                                                        {LoranStationType_t::Z, L"Z"}};
    return names;
}

// Moves stations that the chain lacks on to ones it has, and returns whether both could stay as
// they were. For chain 5543, which has slots 1 and 2, the pair 0 and 1 becomes 2 and 1, and the
// result is false.
bool GEO_vldt_scndry_td_stns(LoranChainType_t chain, LoranStationType_t& first,
                             LoranStationType_t& second) {
    // Checked first because the search below uses the values as indexes and steps on from them.
    if (!StationNames().contains(first) || !StationNames().contains(second)) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    bool isUnchanged = true;
    const auto repair = [&](LoranStationType_t& station, LoranStationType_t other) {
        while (!LoranTD_t::SecondaryStationExists(chain, station)) {
            station = NextStation(station, other);
            isUnchanged = false;
        }
    };
    // The order matters: the first station is settled while avoiding the second as given, then the
    // second avoids the settled first.
    repair(first, second);
    repair(second, first);
    return isUnchanged;
}

// Nothing is checked here; a chain or station that does not exist shows up as an exception from
// Write or Read.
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

bool LoranTD_t::SecondaryStationExists(LoranChainType_t chain, LoranStationType_t station) {
    // False means an empty slot; a chain or station number outside the table throws instead.
    return Find(chain, station).delay != 0;
}

Position_t LoranTD_t::MasterPosition(LoranChainType_t chain) {
    return PlaceOf(Find(chain).master).RadToSemi();
}

Position_t LoranTD_t::SecondaryPosition(LoranChainType_t chain, LoranStationType_t station) {
    // Unlike SecondaryStationExists, this throws for a letter that the chain does not use.
    return PlaceOf(FindExisting(chain, station)).RadToSemi();
}

// Gives the chain's number, both letters, then both times, in the order in which Read takes them.
// The datum has no influence.
std::wstring LoranTD_t::Write(const FloatPosition_t& place, const Datum_t&) const {
    const Station_t& master = Find(mChain).master;
    // Letters and times are collected apart because both letters come before the first time.
    std::wstring letters;
    std::wstring times;
    for (int i = 0; i < 2; ++i) {
        const TimeDifference_t time(place, master, FindExisting(mChain, mStations[i]), mOffsets[i]);
        letters += L" " + StationName(mStations[i]);
        times += L" " + impl::Fixed(time.microseconds, 1);
    }
    return std::to_wstring(ChainNumber(mChain)) + letters + times;
}

// Accepts only text for this grid's own chain and its two stations, in the same order as in
// mStations; the same letters swapped are refused.
FloatPosition_t LoranTD_t::Read(const std::wstring& text, const Datum_t&) const {
    impl::Fields_t fields(text);
    if (fields.Integer(L"IDS_GEO_263") != ChainNumber(mChain)) {
        impl::Refuse(L"IDS_GEO_263");
    }
    // The braces guarantee that the first word is read before the second.
    const std::wstring letters[] = {fields.Word(L"IDS_GEO_264"), fields.Word(L"IDS_GEO_264")};
    if (letters[0] != StationName(mStations[0]) || letters[1] != StationName(mStations[1])) {
        impl::Refuse(L"IDS_GEO_264");
    }
    // Read in a statement of its own, since the order in which a call's arguments are evaluated is
    // not fixed.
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
    // After eight rounds the last place is returned, even if the times still miss by more than
    // cEnough.
    for (int i = 0; i < 8; ++i) {
        const TimeDifference_t a(place, master, first, mOffsets[0]);
        const TimeDifference_t b(place, master, second, mOffsets[1]);
        const double missingA = firstTime - a.microseconds;
        const double missingB = secondTime - b.microseconds;
        if (std::abs(missingA) < cEnough && std::abs(missingB) < cEnough) {
            break;
        }
        double determinant = a.byLatitude * b.byLongitude - a.byLongitude * b.byLatitude;
        // Near zero the step would grow without bound, so the determinant is held at cLeast or
        // beyond with its sign kept; 0 itself counts as negative. A determinant of 0.01 becomes
        // 0.0625, which shortens the step to 0.16 of its full length.
        if (std::abs(determinant) <= cLeast) {
            determinant = determinant > 0 ? cLeast : -cLeast;
        }
        // Includes the change from microseconds to radians, as the gaps are times and the slopes
        // are plain ratios.
        const double scale = 1 / (determinant * cMicrosecondsPerRadian);
        // Cramer's rule for the two equations. With slopes of 1 and 0 for the first station, 0 and
        // 1 for the second, and a gap of 21.28 microseconds in the first time, north is about
        // 0.001 and east depends on the second gap alone.
        const double north = (b.byLongitude * missingA - a.byLongitude * missingB) * scale;
        const double east = (a.byLatitude * missingB - b.byLatitude * missingA) * scale;
        // The step is wrapped as well as the sum, so a huge step from a poor starting place still
        // ends at a valid latitude.
        place.latitude = WrapLatitude(place.latitude + WrapLatitude(north));
        place.longitude = WrapLongitude(place.longitude + WrapLongitude(east));
    }
    return place;
}

}  // namespace geo

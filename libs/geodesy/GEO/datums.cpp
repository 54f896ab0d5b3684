/*
 * Holds the table of predefined datums and builds three lookups from it and from the resources:
 * datums by number, display names by datum, and the datum that goes with a grid. Each lookup is
 * made on the first call of its accessor and then shared by all callers as a constant reference.
 * The numbers link everything: a row's id is cast to the enumeration, and the key of its name is
 * derived from the same number. A new datum therefore needs a row, a text under the right key and
 * a count that includes it.
 */
#include "GEO/datums.h"

#include "WIN/resource.h"

namespace geo {

namespace {

// The numbers are stored in settings. Some rows do not agree with what surveys publish today; they
// stay, so that positions come out as they always did.
constexpr struct {
    // The value of the datum in Datums_t, and the key under which it is found. The ids run from 0
    // to 131 without 127, which makes 131 rows. As they are written out, the order of the rows
    // doesn't matter, but an id must not be given to another datum.
    int id;
    Spheroid_t spheroid;
    // The shift leads from WGS 84 to the datum, so values published for the way to WGS 84 need
    // their signs turned before they are entered here.
    int dx;  // from WGS 84, in metres
    int dy;
    int dz;
} cDatums[] = {
    {0, gcClarke1880, 162, 12, -206},
    {1, gcKrassovsky, 43, 163, -45},
    {2, gcInternational, 150, 251, 2},
    {3, gcSouthAmerican1969, 491, 22, -435},
    {4, gcClarke1880, 143, 90, 294},
    {5, gcClarke1880, 160, 8, 300},
    {6, gcInternational, 207, -107, -52},
    {7, gcInternational, -114, 116, 333},
    {8, gcInternational, -145, -75, 272},
    {9, gcInternational, 320, -550, 494},
    {10, gcInternational, -124, 234, 25},
    {11, gcSouthAmerican1969, 133, 48, -148},
    {12, gcSouthAmerican1969, 134, 48, -149},
    {13, gcBessel1841, -594, -84, -471},
    {14, gcInternational, 55, -49, 158},
    {15, gcInternational, 127, 769, -472},
    {16, gcClarke1866, 73, -213, -296},
    {17, gcInternational, -307, -304, 318},
    {18, gcBessel1841, 384, -664, 48},
    {19, gcInternational, 104, 129, -239},
    {20, gcInternational, 148, -136, -90},
    {21, gcInternational, -298, 304, 375},
    {22, gcClarke1880, 136, 108, 292},
    {23, gcClarke1866, 2, -150, -181},
    {24, gcClarke1880, 263, -6, -431},
    {25, gcBessel1841, -674, -15, -405},
    {26, gcInternational, -175, 38, -113},
    {27, gcInternational, 134, -229, 29},
    {28, gcInternational, 206, -172, 6},
    {29, gcDanish, -662, -18, -734},
    {30, gcBessel1841, 377, -681, 50},
    {31, gcInternational, -230, 199, 752},
    {32, gcBessel1841, -593, -26, -478},
    {33, gcInternational, -211, -147, -111},
    {34, gcInternational, 87, 98, 121},
    {35, gcInternational, 86, 98, 119},
    {36, gcInternational, 78, 231, 97},
    {37, gcBessel1841, 403, -684, -41},
    {38, gcInternational, 133, 321, -50},
    {39, gcWGS84Spheroid, 0, 0, 0},
    {40, gcInternational, -84, 22, -209},
    {41, gcGRS80, -200, 75, 246},
    {42, gcClarke1866, 100, 248, -259},
    {43, gcInternational, -252, 209, 751},
    {44, gcInternational, 333, 222, -114},
    {45, gcInternational, 73, -46, 86},
    {46, gcInternational, 156, 271, 189},
    {47, gcInternational, 637, 549, 203},
    {48, gcEverest, -289, -734, -257},
    {49, gcEverest, -173, -750, -264},
    {50, gcEverest, -214, -836, -303},
    {51, gcGRS67, 3, -15, 0},
    {52, gcModifiedAiry, -506, 122, -611},
    {53, gcInternational, -208, 435, 229},
    {54, gcInternational, -191, 77, 204},
    {55, gcEverest, 97, -787, -86},
    {56, gcInternational, -145, 187, -103},
    {57, gcModifiedEverest, 11, -851, -5},
    {58, gcClarke1866, -42, -124, -147},
    {59, gcClarke1880, 90, -40, -88},
    {60, gcClarke1866, 133, 77, 54},
    {61, gcClarke1866, 133, 79, 72},
    {62, gcClarke1866, 133, 77, 51},
    {63, gcClarke1880, -41, 220, 134},
    {64, gcInternational, 289, 124, -60},
    {65, gcBessel1841, -639, -405, -60},
    {66, gcClarke1880, -31, -146, -47},
    {67, gcInternational, -912, 58, -1227},
    {68, gcClarke1880, 92, 93, -122},
    {69, gcClarke1866, 5, -135, -172},
    {70, gcClarke1866, 4, -154, -178},
    {71, gcClarke1866, 10, -158, -187},
    {72, gcClarke1866, 0, -125, -201},
    {73, gcClarke1866, 7, -152, -178},
    {74, gcClarke1866, 0, -125, -194},
    {75, gcClarke1866, 8, -160, -176},
    {76, gcClarke1866, 9, -152, -178},
    {77, gcClarke1866, -11, -114, -195},
    {78, gcClarke1866, 12, -130, -190},
    {79, gcClarke1866, -1, -140, -165},
    {80, gcGRS80, 0, 0, 0},
    {81, gcClarke1880, 247, 148, -369},
    {82, gcClarke1880, 231, 196, -482},
    {83, gcClarke1880, 249, 156, -381},
    {84, gcInternational, 2, -374, -172},
    {85, gcBessel1841, -578, -14, -459},
    {86, gcClarke1880, 168, 60, -320},
    {87, gcInternational, 262, -75, -25},
    {88, gcInternational, 425, 169, -81},
    {89, gcHelmert1906, 130, -110, 13},
    {90, gcInternational, -190, 230, 341},
    {91, gcInternational, -210, 230, 357},
    {92, gcClarke1866, -61, 285, 181},
    {93, gcInternational, -201, 224, 349},
    {94, gcClarke1880, 346, 1, -224},
    {95, gcAiry, -375, 111, -431},
    {96, gcInternational, 307, 92, -127},
    {97, gcInternational, -185, -165, -42},
    {98, gcInternational, 227, -98, -35},
    {99, gcBessel1841, -587, -16, -393},
    {100, gcInternational, 288, -175, 376},
    {101, gcInternational, -16, -196, -93},
    {102, gcClarke1866, -11, -72, 101},
    {103, gcInternational, 128, 283, -22},
    {104, gcInternational, -164, -138, 189},
    {105, gcInternational, -94, 948, 1262},
    {106, gcInternational, 225, 65, -9},
    {107, gcBessel1841, -499, 37, -563},
    {108, gcInternational, -170, -42, -84},
    {109, gcInternational, 203, -141, -53},
    {110, gcInternational, 355, -16, -74},
    {111, gcBessel1841Namibia, -616, -97, 251},
    {112, gcSouthAmerican1969, 57, -1, 41},
    {113, gcModifiedFischer, -7, 10, 26},
    {114, gcInternational, 499, 249, -314},
    {115, gcInternational, 104, -167, 38},
    {116, gcTaiwan, 767, 358, 176},
    {117, gcInternational, 189, 242, 91},
    {118, gcEverest, 689, -691, 46},
    {119, gcBessel1841, 128, -481, -664},
    {120, gcInternational, 632, -438, 609},
    {121, gcClarke1880, -51, -391, 36},
    {122, gcHough, -101, -52, 39},
    {123, gcWGS72, 0, 0, -5},
    {124, gcWGS84Spheroid, 0, 0, 0},
    {125, gcInternational, 155, -171, -37},
    {126, gcInternational, 265, -120, 358},
    {128, gcBessel1841, -675, 205, -475},
    {129, gcWGS84Spheroid, 0, 0, 0},
    {130, gcKrassovsky, 0, 0, 0},
    {131, gcXian1980, 0, 0, 0},
};

// Turns the rows into a set that is searched by id. Of two rows with the same id only the first
// would get in, without any error; the number of datums would then be less than the number of
// rows.
std::set<Datum_t> MakeDatums() {
    std::set<Datum_t> datums;
    for (const auto& [id, spheroid, dx, dy, dz] : cDatums) {
        // The casts are needed because braces don't allow an int that is known only at run time to
        // become a double.
        datums.insert({static_cast<Datums_t>(id), spheroid, static_cast<double>(dx),
                       static_cast<double>(dy), static_cast<double>(dz)});
    }
    return datums;
}

// Gives the resource key for a datum's name. Most keys are the datum's number plus 3, so 39
// becomes IDS_GEO_42. The datums with a case of their own have keys outside this rule, and without
// the case they would be looked up under the wrong one.
std::wstring NameKey(int datum) {
    switch (static_cast<Datums_t>(datum)) {
        case Datums_t::User:
            return L"IDS_GEO_199";
        case Datums_t::Yugoslavia:
            return L"IDS_GEO_222";
        case Datums_t::Sweden1999:
            return L"IDS_GEO_282";
        case Datums_t::Beijing1954:
            return L"IDS_GEO_BEIJING54";
        case Datums_t::Xian1980:
            return L"IDS_GEO_XIAN80";
        default:
            return L"IDS_GEO_" + std::to_wstring(datum + 3);
    }
}

std::map<Datums_t, std::wstring> MakeNames() {
    std::map<Datums_t, std::wstring> names;
    // Counts through all numbers instead of the rows above, so that the user's own datum gets a
    // name although it has no row. A number below the count must have a text in the resources.
    for (int datum = 0; datum < gcDatumCount; ++datum) {
        names.emplace(static_cast<Datums_t>(datum),
                      win::ResourceString(L"geo", NameKey(datum), __FILE__, __LINE__));
    }
    return names;
}

// The grids that were made for one datum.
constexpr std::pair<Grids_t, Datums_t> cTiedGrids[] = {
    {Grids_t::BritNational, Datums_t::GreatBritain1936},
    {Grids_t::GaussKrueger, Datums_t::Potsdam},
    {Grids_t::IrishTransMerc, Datums_t::Ireland1965},
    {Grids_t::NewZealand, Datums_t::NewZealand1949},
    {Grids_t::SwedishRT90, Datums_t::Sweden1990},
    {Grids_t::SwissCH1903, Datums_t::Ch1903},
    {Grids_t::DutchGrid, Datums_t::Netherlands},
    {Grids_t::Finnish, Datums_t::Finland},
    {Grids_t::Qatar, Datums_t::Qatar},
    {Grids_t::RT90, Datums_t::WGS84},
    {Grids_t::SwedishRT99, Datums_t::Sweden1999},
    {Grids_t::Beijing54, Datums_t::Beijing1954},
    {Grids_t::Xian80, Datums_t::Xian1980},
};

// Gives every grid a datum, in two passes whose order matters. The tied grids go in first; the
// second pass offers WGS 84 for all numbers, and insert leaves the entries that are already there
// alone. DutchGrid thus keeps Netherlands and is not free, while Utm gets WGS 84 and is. The other
// way round, all 44 would be free.
std::map<Grids_t, DatumInfo_t> MakeGridDatums() {
    std::map<Grids_t, DatumInfo_t> datums;
    for (const auto& [grid, datum] : cTiedGrids) {
        // RT90 is tied to WGS 84, so the datum alone doesn't tell whether a grid is free: look at
        // the flag.
        datums.insert({grid, {datum, false}});
    }
    for (int grid = 0; grid < gcGridCount; ++grid) {
        datums.insert({static_cast<Grids_t>(grid), {Datums_t::WGS84, true}});
    }
    return datums;
}

}  // namespace

const std::set<Datum_t>& PredefinedDatums() {
    // Allocated and never deleted, so that references stay valid even while other static objects
    // are destroyed at exit. The language makes sure that only one thread builds it when several
    // call at once.
    static const auto& datums = *new std::set(MakeDatums());
    return datums;
}

const std::map<Datums_t, std::wstring>& DatumDisplayNames() {
    // The texts are read once, so a language chosen after the first call doesn't change them.
    static const auto& names = *new std::map(MakeNames());
    return names;
}

// The reference points into the shared map and stays valid as long as the process runs. Numbers
// without a name, such as 132, end in the exception and never add an entry.
const std::wstring& DatumDisplayName(Datums_t datum) {
    const auto name = DatumDisplayNames().find(datum);
    if (name == DatumDisplayNames().end()) {
        throw DatumNameNotFound_t(__FILE__, __LINE__);
    }
    return name->second;
}

const std::map<Grids_t, DatumInfo_t>& GridDatumMap() {
    static const auto& datums = *new std::map(MakeGridDatums());
    return datums;
}

const DatumInfo_t& GetAssociatedDatumInfo(const Grids_t& grid) {
    const auto datum = GridDatumMap().find(grid);
    // All numbers from 0 to 43 are in the map, so only a value cast from some other number can
    // fail here. Check numbers that come from outside before the call.
    base::Assert(datum != GridDatumMap().end());
    return datum->second;
}

}  // namespace geo

/*
 * Checks the grids through their common interface, by turning places into texts and texts into
 * places, with the expected values, limits and messages in tables. Grid and Datum fetch the
 * objects to test, Read builds a Position_t from a text, and Message turns a refusal into the
 * words that the user sees. Round trips compare distances in metres, because a text holds a
 * rounded place. The tests of grid lines go through Lines, mostly by way of CheckedLabels, which
 * tests the points of the lines and hands back the labels.
 */
#include <gmock/gmock.h>

#include "GEO/box.h"
#include "GEO/datums.h"
#include "GEO/radians.h"
#include "GEO/testing.h"
#include "WIN/resource.h"

namespace {

using geo::Datums_t;
using geo::Grid_t;
using geo::Grids_t;
using geo::Position_t;
using geo::testing::At;
using geo::testing::Of;

const Grid_t& Grid(Grids_t type) {
    // The result refers to the grid that the table points to, so that grid has to outlive the
    // call. at() throws for a type that is not in the table, such as UserGrid.
    return *geo::GridTable().at(type);
}

geo::Datum_t Datum(Datums_t id) {
    // The search key has nothing but the number filled in, so this relies on datums being compared
    // by that alone. The number must be a predefined one, since the result is dereferenced at
    // once.
    return *geo::PredefinedDatums().find({id, {}, 0, 0, 0});
}

Position_t Read(Grids_t grid, const std::wstring& text, const geo::Datum_t& datum = geo::WGS84()) {
    return Position_t({text, {}}, datum, Grid(grid));
}

std::wstring Message(Grids_t grid, const std::wstring& text) {
    // An exception unrelated to InvalidUserInput_t passes through and fails the test that called.
    // A text that is read without complaint gives "none", which shows up in the failure of
    // ExpectMessage.
    try {
        Read(grid, text);
        return L"none";
    } catch (const base::except::InvalidUserInput_t& error) {
        return error.Message();
    }
}

void ExpectMessage(const wchar_t* key, Grids_t grid, const std::wstring& text) {
    SCOPED_TRACE(testing::PrintToString(text));
    // The expected words come from the table "geo", which Refuse uses too, so the tests depend on
    // the key and survive a rewording.
    EXPECT_EQ(win::ResourceString(L"geo", key, __FILE__, __LINE__), Message(grid, text));
}

TEST(Grids, AreFoundByTheirNumber) {
    for (const auto& [type, grid] : geo::GridTable()) {
        EXPECT_EQ(type, grid->GridType());
    }
    // Two lookups must lead to one object: callers keep references to grids, which a table built
    // afresh for a call would leave dangling.
    EXPECT_EQ(&Grid(Grids_t::Utm), &Grid(Grids_t::Utm));
    EXPECT_EQ(0u, geo::GridTable().count(Grids_t::UserGrid));  // belongs to the settings
    // So many of the grids in gcGridCount are left out of the table. A new grid that is counted
    // but not entered in the table makes the comparison below fail.
    constexpr int cOfSettings = 4;
    EXPECT_EQ(geo::gcGridCount - cOfSettings, std::ssize(geo::GridTable()));
}

// The numbers come from GeographicLib and PROJ, which may round the last digit another way.
TEST(Grids, WritePlaces) {
    constexpr Datums_t cWGS84 = Datums_t::WGS84;
    const struct {
        Grids_t grid;
        Datums_t datum;
        Position_t place;
        const wchar_t* text;
    } cases[] = {
        {Grids_t::LatLonDegrees, cWGS84, At(47.6, -122.3), L"N47.60000° W122.30000°"},
        {Grids_t::LatLonDegMins, cWGS84, At(47.6, -122.3), L"N47° 36.000' W122° 18.000'"},
        {Grids_t::LatLonDegMins, cWGS84, At(12.99999999, 0), L"N13° 00.000' W0° 00.000'"},
        {Grids_t::LatLonDMS, cWGS84, At(-7.0833, 0.5), L"S7° 04' 59.9\" E0° 30' 00.0\""},
        {Grids_t::GoogleDms, cWGS84, At(47.6, -122.3), L"47° 36' 00.0\" -122° 18' 00.0\""},
        {Grids_t::GoogleDmm, cWGS84, At(-47.6, 122.3), L"-47° 36.000' 122° 18.000'"},
        {Grids_t::Utm, cWGS84, At(48.8583, 2.2945), L"31 U 448252 5411944"},
        {Grids_t::Utm, cWGS84, At(-33.85678, 151.2153), L"56 H 334901 6252291"},
        {Grids_t::Utm, cWGS84, At(0, 0), L"31 N 166021 0"},
        {Grids_t::Utm, cWGS84, At(60, 4), L"32 V 221289 6661953"},
        {Grids_t::Utm, cWGS84, At(75, 10), L"33 X 355707 8329693"},
        {Grids_t::Utm, cWGS84, At(10, 180), L"1 P 171071 1106909"},
        {Grids_t::Ups, cWGS84, At(90, 0), L"Z 2000000 2000000"},
        {Grids_t::Mgrs, cWGS84, At(48.8583, 2.2945), L"31UDQ4825211944"},
        {Grids_t::Mgrs, cWGS84, At(-54.8, -68.3), L"19FEV4500027239"},
        {Grids_t::Usng, cWGS84, At(78.2, 15.6), L"33XWG1369780760"},
        {Grids_t::Mgrs, cWGS84, At(90, 0), L"ZAH0000000000"},
        {Grids_t::Maidenhead, cWGS84, At(48.8583, 2.2945), L"JN18DU"},
        {Grids_t::Maidenhead, cWGS84, At(90, 0), L"JR09AX"},
        {Grids_t::Finnish, Datums_t::Finland, At(60.1699, 24.9384), L"3385736 6674921"},
        {Grids_t::Qatar, Datums_t::Qatar, At(25.2867, 51.5333), L"231967 392643"},
        {Grids_t::IrishTM, cWGS84, At(53.3478, -6.2597), L"715872 734476"},
        {Grids_t::SwedishRT99, Datums_t::Sweden1999, At(59.3293, 18.0686), L"6580743 674572"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::PrintToString(c.text));
        const geo::Datum_t datum = Datum(c.datum);
        // Compared to the character, rounding included: 12.99999999° has to carry over to N13°
        // 00.000' instead of ending up as 60.000 minutes.
        EXPECT_EQ(c.text, c.place.Descriptor(datum, Grid(c.grid)).text);
        // Reading gives the middle of a Maidenhead field, so the way back may miss by kilometres.
        // Elsewhere the last digit written stands for a few metres at most.
        EXPECT_LT(geo::Distance(c.place, Read(c.grid, c.text, datum)),
                  c.grid == Grids_t::Maidenhead ? 5000 : 5);
    }
}

TEST(Grids, ReadTheirOwnTextsAllOverTheEarth) {
    const struct {
        Grids_t grid;
        double tolerance;  // metres
    } cases[] = {
        {Grids_t::LatLonDegrees, 1}, {Grids_t::LatLonDegMins, 1.5}, {Grids_t::LatLonDMS, 2.5},
        {Grids_t::GoogleDms, 2.5},   {Grids_t::GoogleDmm, 1.5},     {Grids_t::Mgrs, 1.5},
        {Grids_t::Usng, 1.5},        {Grids_t::Maidenhead, 5200},
    };
    // The tolerances follow from the last digit written. A thousandth of a minute is 1.85 m, and
    // rounding misses by up to half of that in both directions, together 1.31 m, which is within
    // 1.5. A Maidenhead field of 5 by 2.5 minutes has corners almost 5.2 km from its middle at the
    // equator.
    const geo::Datum_t datums[] = {geo::WGS84(), Datum(Datums_t::Nad27First),
                                   Datum(Datums_t::Potsdam)};
    for (int row = 0; row <= 150; ++row) {
        // The 151 rows run from pole to pole, and the longitudes below take in both -180° and
        // 180°.
        const double latitude = 1.2 * row - 90;
        for (double longitude = -180; longitude <= 180; longitude += 4.5) {
            const Position_t place = At(latitude, longitude);
            // Near the poles only WGS 84 is exact to the metre.
            const bool isPolar = std::abs(latitude) > 75;
            // Away from the poles the rows take turns with the three datums; index 0 is WGS 84.
            const geo::Datum_t& datum = datums[isPolar ? 0 : row % 3];
            for (const auto& [type, tolerance] : cases) {
                const std::wstring text = place.Descriptor(datum, Grid(type)).text;
                // ASSERT ends the test at the first miss, where EXPECT could report thousands of
                // places.
                ASSERT_LT(geo::Distance(place, Read(type, text, datum)), tolerance)
                    << latitude << ' ' << longitude << ' ' << testing::PrintToString(text);
            }
            // UTM reaches from 80° south to 84° north, which is 82° to either side of 2° north.
            // The limit is a little smaller, so a row at 84° itself goes to UPS.
            const Grids_t utmOrUps = std::abs(latitude - 2) < 81.99 ? Grids_t::Utm : Grids_t::Ups;
            const std::wstring text = place.Descriptor(geo::WGS84(), Grid(utmOrUps)).text;
            ASSERT_LT(geo::Distance(place, Read(utmOrUps, text)), 1.5)
                << latitude << ' ' << longitude << ' ' << testing::PrintToString(text);
        }
    }
    // So near to the equator that the northing is that of the equator itself.
    const Position_t place(-1, 0);
    // Band M lies south of the equator, where northings count up to 10000000 at the equator. In
    // band N the same line has the northing 0, as in "31 N 166021 0" above.
    EXPECT_LT(geo::Distance(place, Read(Grids_t::Utm, L"31 M 166021 10000000")), 1);
    EXPECT_EQ(L"31 M 166021 10000000", place.Descriptor(geo::WGS84(), Grid(Grids_t::Utm)).text);
}

// Signs for degrees may be missing, a comma may stand for the decimal point, and the direction may
// come before or behind. 36.2 minutes and 36' 12" must both lead to 47.603333°, as 36.2 / 60 is
// 0.603333. Three bare numbers are divided into one and two: 12 30 45 is 12° and 30° 45', or
// 30.75°.
TEST(Grids, ReadWhatPeopleType) {
    const struct {
        Grids_t grid;
        const wchar_t* text;
        Position_t place;
    } cases[] = {
        {Grids_t::LatLonDMS, L"N47 36.2 W122 19.8", At(47.603333, -122.33)},
        {Grids_t::LatLonDegrees, L"47 36.2N 122 19.8W", At(47.603333, -122.33)},
        {Grids_t::LatLonDegrees, L"  47 36.2 -122 19.8 ", At(47.603333, -122.33)},
        {Grids_t::LatLonDegrees, L"47° 36' 12\" -122° 19' 48\"", At(47.603333, -122.33)},
        {Grids_t::LatLonDegrees, L"-47.6 -122.3", At(-47.6, -122.3)},
        {Grids_t::LatLonDegrees, L"N47,5 E8,25", At(47.5, 8.25)},
        {Grids_t::LatLonDegrees, L"E122 N47", At(47, 122)},
        {Grids_t::LatLonDegrees, L"12 30 45", At(12, 30.75)},
        {Grids_t::LatLonDegrees, L"N90 E180", At(90, 180)},
        {Grids_t::Utm, L"31U 448252.0 5411944 m", At(48.8583, 2.2945)},
        {Grids_t::Utm, L"31U 448252 5411944,3 120 m", At(48.8583, 2.2945)},
        {Grids_t::Mgrs, L"31U DQ4825211944", At(48.8583, 2.2945)},
        {Grids_t::Mgrs, L"31UDQ4811", At(48.849790, 2.291186)},  // the corner, 448000 5411000
        {Grids_t::Mgrs, L"31U DQ4825211944 (WGS 84)", At(48.8583, 2.2945)},
        {Grids_t::Mgrs, L"7ZAH", At(90, 0)},
        {Grids_t::Maidenhead, L"JN18DUAB", At(48.854167, 2.291667)},
        {Grids_t::IrishTM, L"  715872.4   734476 ", At(53.3478, -6.2597)},
    };
    // JN18DUAB is expected in the middle of JN18DU, so its last two letters add no precision. The
    // 7 before ZAH makes no difference either: the pole is expected.
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::PrintToString(c.text));
        EXPECT_LT(geo::Distance(c.place, Read(c.grid, c.text)), 1);
    }
}

// Coordinates in groups need a message of their own, because 448 252 by itself would pass for a
// complete easting and northing and put the place far away.
TEST(Grids, TellWhatIsWrongWithAText) {
    const struct {
        const wchar_t* key;
        Grids_t grid;
        std::vector<const wchar_t*> texts;
    } cases[] = {
        {L"IDS_GEO_161", Grids_t::LatLonDegrees, {L"W122", L"E1 W2"}},
        {L"IDS_GEO_162", Grids_t::LatLonDegrees, {L"N47", L"N47 N48"}},
        {L"IDS_GEO_163", Grids_t::LatLonDegrees, {L"N47.5 30 E8", L"N1 E2 N3", L"N1 2 3 4 E5"}},
        {L"IDS_GEO_164", Grids_t::LatLonDegrees, {L"N47 E181", L"0 -180.1"}},
        {L"IDS_GEO_165", Grids_t::LatLonDegrees, {L"N91 E0"}},
        {L"IDS_GEO_166", Grids_t::LatLonDegrees, {L"N E8", L"N8 E"}},
        {L"IDS_GEO_167",
         Grids_t::LatLonDegrees,
         {L"47-30 122-15", L"N12°30' E8", L"N1.2.3 E8", L"- 5", L"N. E8", L"x 8"}},
        {L"IDS_GEO_186", Grids_t::LatLonDegrees, {L"", L"  ", L"47.5N 8.25"}},
        {L"IDS_GEO_169", Grids_t::Utm, {L"", L"U 448252 5411944"}},
        {L"IDS_GEO_202", Grids_t::Utm, {L"61 U 448252 5411944", L"0 U 1 1"}},
        {L"IDS_GEO_171", Grids_t::Utm, {L"31"}},
        {L"IDS_GEO_203", Grids_t::Utm, {L"31 UD 1 1"}},
        {L"IDS_GEO_204", Grids_t::Utm, {L"31 u 1 1", L"31 Z 1 1"}},
        {L"IDS_GEO_150", Grids_t::Utm, {L"32 U", L"32 U x"}},
        {L"IDS_GEO_151", Grids_t::Utm, {L"32 U -1 5"}},
        {L"IDS_GEO_152", Grids_t::IrishTM, {L"155000"}},
        {L"IDS_GEO_153", Grids_t::IrishTM, {L"155000 -463000"}},
        {L"IDS_GEO_148", Grids_t::Ups, {L""}},
        {L"IDS_GEO_183", Grids_t::Ups, {L"ZA 2000000 2000000"}},
        {L"IDS_GEO_198", Grids_t::Ups, {L"U 2000000 2000000", L"a 2000000 2000000"}},
        {L"IDS_GEO_169", Grids_t::Mgrs, {L"UDQ4811"}},
        {L"IDS_GEO_170", Grids_t::Mgrs, {L"61UDQ4811"}},
        {L"IDS_GEO_171", Grids_t::Mgrs, {L"31"}},
        {L"IDS_GEO_172", Grids_t::Mgrs, {L"31uBQ4811", L"31?DQ4811"}},
        {L"IDS_GEO_173", Grids_t::Mgrs, {L"31UD"}},
        {L"IDS_GEO_174", Grids_t::Mgrs, {L"31UD44811"}},
        {L"IDS_GEO_271",
         Grids_t::Utm,
         {L"31 U 448 252 5411 944", L"31 U 448252 5411 944", L"31 U 448252 5,411,944"}},
        {L"IDS_GEO_271", Grids_t::SwissCH1903, {L"683 304 247 926", L"683304 247 E 926 N"}},
        {L"IDS_GEO_271", Grids_t::Finnish, {L"3 385736 6674921"}},
        {L"IDS_GEO_176",
         Grids_t::Mgrs,
         {L"31UDQ48251 11944", L"31U DQ 4825 1194", L"31U DQ 48 11", L"ZAH 12 34"}},
        {L"IDS_GEO_178", Grids_t::Mgrs, {L"31UDQ4x11"}},
        {L"IDS_GEO_191", Grids_t::Maidenhead, {L"JN18D"}},
        {L"IDS_GEO_196", Grids_t::Maidenhead, {L"JN18du"}},
    };
    for (const auto& c : cases) {
        for (const std::wstring text : c.texts) {
            ExpectMessage(c.key, c.grid, text);
        }
    }
    // These two messages name the letter that is refused, so they are searched for it instead of
    // being compared with the bare text of the table.
    EXPECT_NE(std::wstring::npos, Message(Grids_t::Mgrs, L"31UIQ4811").find(L'I'));
    EXPECT_NE(std::wstring::npos, Message(Grids_t::Mgrs, L"ZVH4811").find(L'V'));
}

// UTM ends at 84° north and 80° south, and UPS takes over there, so 84.1° is too far for the one
// and 83.9° not far enough for the other.
TEST(Grids, RefusePlacesBeyondThem) {
    const struct {
        Grids_t grid;
        Position_t place;
    } cases[] = {
        {Grids_t::Utm, At(84.1, 0)},     {Grids_t::Utm, At(-80.1, 0)}, {Grids_t::Ups, At(83.9, 0)},
        {Grids_t::Qatar, At(21, 51)},     // its northings begin further north
        {Grids_t::IrishTM, At(53, -17)},  // west of its false easting
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(static_cast<int>(c.grid));
        EXPECT_THROW(c.place.Descriptor(geo::WGS84(), Grid(c.grid)), base::except::OutOfRange_t);
    }
    // A datum without an earth, as damaged settings may describe it.
    const geo::Datum_t nowhere{Datums_t::User, {0, 0}, 1, 1, 1};
    // Both a result and OutOfRange_t are accepted here; other exceptions fail the test. With a
    // spheroid of no size, divisions by a radius made from it, as in IndoEquat_t::ToLatLon, have
    // zero below the line.
    for (const auto& [type, grid] : geo::GridTable()) {
        try {
            const std::wstring text = At(47, 8).Descriptor(nowhere, *grid).text;
            // Not reached for a grid that already refuses to write, so reading is tried with the
            // texts that did come out.
            Read(type, text, nowhere);
        } catch (const base::except::OutOfRange_t&) {
        }
    }
    // Numbers that no place has.
    EXPECT_THROW(Read(Grids_t::Utm, L"31 U 1e300 1e300"), base::except::OutOfRange_t);
    EXPECT_THROW(Read(Grids_t::IrishTM, L"1e30 0"), base::except::OutOfRange_t);
    // These would lead round the earth, or to its other half.
    EXPECT_THROW(Read(Grids_t::Utm, L"31 U 500000 42000000"), base::except::OutOfRange_t);
    // The circle through both poles measures about 40,000 km. Without a limit, the northing
    // 42000000 above would come out near 18° north, a place that looks quite ordinary.
    EXPECT_THROW(Read(Grids_t::IndiaZone0, L"2153866 30000000"), base::except::OutOfRange_t);
}

// Positive means that the place lies east of the central meridian in the north, or west of it in
// the south. For 2.2945° in the zone around 3°, -0.7055° times the sine of 48.8583° gives
// -0.5313°. At the poles it is the longitude itself, with its sign changed in the south.
TEST(Grids, KnowWhereTheirNorthLies) {
    const struct {
        Grids_t grid;
        Position_t place;
        double degrees;  // by GeographicLib
    } cases[] = {
        {Grids_t::LatLonDMS, At(48.8583, 2.2945), 0},
        {Grids_t::Utm, At(48.8583, 2.2945), -0.531313},
        {Grids_t::Mgrs, At(-33.85678, 151.2153), 0.994515},
        {Grids_t::Mgrs, At(86, 30), 30},
        {Grids_t::Ups, At(-86, 30), -30},
        {Grids_t::IrishTM, At(53.3478, -6.2597), 1.396351},
    };
    for (const auto& c : cases) {
        EXPECT_NEAR(c.degrees, Grid(c.grid).Convergence(c.place, geo::WGS84()), 1e-5);
    }
}

geo::GridLines_t Lines(Grids_t grid, const geo::Box_t& box, double spacing,
                       const geo::Datum_t& datum = geo::WGS84()) {
    // Grids take the spacing as an angle, so metres are converted first; the cast drops a fraction
    // of a semicircle.
    const auto semicircles = static_cast<std::uint32_t>(spacing / geo::gcMetersPerSemicircle);
    return Grid(grid).GridLines(box, geo::Semidiff_t(semicircles), datum);
}

// The points of all lines, and the label of each line.
std::vector<std::wstring> CheckedLabels(Grids_t grid, const geo::Box_t& box, double spacing) {
    geo::Box_t around = box;
    // Lines may run a little past the box, and a fifth of its height and width is the allowance
    // for that.
    around.Expand(geo::Semidiff_t(box.Height() / 5), geo::Semidiff_t(box.Width() / 5));
    std::vector<std::wstring> labels;
    for (const auto& [line, label] : Lines(grid, box, spacing)) {
        labels.push_back(label);
        EXPECT_FALSE(line.empty());
        for (const Position_t& point : line) {
            EXPECT_TRUE(around.Contains(point)) << testing::PrintToString(label);
        }
    }
    return labels;
}

// Lines of latitude and longitude lie on multiples of the largest number of small steps that fits:
// 5.3 minutes for 10 km.
TEST(GridLines, CoverWhatIsShown) {
    using testing::ElementsAre;
    // E8° 28.800' is 508.8 minutes, or 96 steps of 5.3. The step after 34.100' would be 39.400',
    // past the eastern edge at 39'.
    EXPECT_THAT(CheckedLabels(Grids_t::LatLonDegMins, Of(47.55, 8.65, 47.45, 8.45), 10000),
                ElementsAre(L"E8° 28.800'", L"E8° 34.100'", L"N47° 31.400'"));
    // The view crosses the date line. 50 km make steps of 0.449°, and 400 of them reach 179.6° on
    // either side; one more would pass 180°.
    EXPECT_THAT(CheckedLabels(Grids_t::LatLonDegrees, Of(1.5, -179.5, 0.5, 179.5), 50000),
                ElementsAre(L"W179.60000°", L"E179.60000°", L"N0.89800°", L"N1.34700°"));
    // A spacing of 900 m is widened to whole kilometres, so that the lines carry round numbers.
    EXPECT_THAT(CheckedLabels(Grids_t::Utm, Of(48.87, 2.31, 48.85, 2.29), 900),
                ElementsAre(L"31 448000", L"31 449000", L"31 U 5412000", L"31 U 5413000"));
    // The same lines as in UTM, numbered within their square: the easting 448000 is 48000 in DQ.
    EXPECT_THAT(CheckedLabels(Grids_t::Mgrs, Of(48.87, 2.31, 48.85, 2.29), 900),
                ElementsAre(L"31U DQ 48000", L"31U DQ 49000", L"31U DQ 12000", L"31U DQ 13000"));
    // The next square begins at the edge, and has no lines there.
    EXPECT_THAT(CheckedLabels(Grids_t::Mgrs, Of(48.87, 3, 48.85, 2.98), 900),
                ElementsAre(L"31U DQ 99000", L"31U DQ 11000", L"31U DQ 12000", L"31U DQ 13000"));
}

// In a datum whose places lie further off than the whole view is wide: each line crosses the view,
// and its places have the number that stands on it.
TEST(GridLines, CoverCloseViewsInEveryDatum) {
    const geo::Datum_t datum = Datum(Datums_t{71});
    // The second centre lies on the border of UTM zones 31 and 32, the third on the equator and
    // the last on the date line, where a small shift of the datum changes the zone, the band or
    // the sign.
    for (const Position_t& centre : {At(47.6, -122.33), At(52, 6), At(0, 20.5), At(-16.8, 180)}) {
        // 6000 semicircles are about 56 m of latitude, so lines asked for at 25 m leave several in
        // view.
        const geo::Box_t view(centre, geo::Semidiff_t(6000), geo::Semidiff_t(6000));
        for (const Grids_t grid : {Grids_t::Utm, Grids_t::Mgrs, Grids_t::LatLonDMS}) {
            SCOPED_TRACE(geo::testing::Degrees(view) + ' ' + std::to_string(int(grid)));
            const geo::GridLines_t lines = Lines(grid, view, 25, datum);
            EXPECT_LT(3u, lines.size());
            for (const auto& [line, label] : lines) {
                const geo::Box_t extent(line);
                // A line placed without the shift between the datums would miss the view
                // altogether, since that shift is larger than the view.
                EXPECT_TRUE(view.Contains(extent.Center())) << testing::PrintToString(label);
                // A line is long in one direction and thin in the other, so the larger ratio tells
                // whether it crosses the view. It may fall short by a twentieth.
                EXPECT_LT(0.95, std::max(extent.Width() / double(view.Width()),
                                         extent.Height() / double(view.Height())));
                const std::wstring text = extent.Center().Descriptor(datum, Grid(grid)).text;
                // The last word of the label is its number: "31U DQ 48000" gives 48000, which has
                // to occur in the text of the point, as it does in 31UDQ4800011944. For degrees,
                // minutes and seconds that leaves the seconds.
                const std::wstring number = label.substr(label.rfind(L' ') + 1);
                EXPECT_NE(text.npos, text.find(number))
                    << testing::PrintToString(label) << testing::PrintToString(text);
            }
        }
    }
}

TEST(GridLines, AreThereAtTheEdgesOfTheWorld) {
    // The boxes end at the date line, begin there or cross it, cover the irregular UTM zones
    // around Norway and Svalbard, and reach past the southern end of UTM at 80°.
    for (const auto& box :
         {Of(1, 179.9, 0, 178), Of(1, 180, 0, 179), Of(1, -179, 0, 180), Of(1, -179, -1, 179),
          Of(84, 20, 79, 1), Of(64, 5, 60, 4), Of(-78, -60, -85, -70)}) {
        for (const Grids_t grid : {Grids_t::LatLonDMS, Grids_t::Utm, Grids_t::Mgrs}) {
            SCOPED_TRACE(geo::testing::Degrees(box));
            EXPECT_LT(3u, CheckedLabels(grid, box, 20000).size());
        }
    }
    for (const Grids_t grid : {Grids_t::LatLonDMS, Grids_t::Utm, Grids_t::Mgrs}) {
        EXPECT_TRUE(CheckedLabels(grid, Of(90, 179.9, -90, -180), 20000000).size() < 100);
        // A default box covers nothing, so no line may come back, however small the spacing.
        EXPECT_TRUE(Grid(grid).GridLines({}, geo::Semidiff_t(100), geo::WGS84()).empty());
    }
    // Lines at no distance would be endless.
    EXPECT_TRUE(Grid(Grids_t::LatLonDMS).GridLines(Of(1, 1, 0, 0), {}, geo::WGS84()).empty());
}

}  // namespace

/*
 * Checks the table of magnetic variation, the values and texts of all five kinds of heading, and
 * the sectors of the compass points. Most tests run through a list of cases; the variation is also
 * followed along circles of latitude to find jumps between neighbouring places.
 */
#include "GEO/heading.h"

#include <gtest/gtest.h>

#include "GEO/cardinal_direction.h"
#include "GEO/grids/utm.h"
#include "GEO/line.h"
#include "GEO/magnetic_variation.h"
#include "GEO/testing.h"

namespace {

using geo::testing::At;

// Entries of the table, and the middle between two of them.
TEST(MagneticVariation, ComesFromTheTable) {
    const struct {
        geo::Position_t place;
        double degrees;
    } cases[] = {
        {At(0, 0), -6.147},     {At(45, -75), -13.914}, {At(40, -105), 9.113},
        {At(-35, 20), -26.005}, {At(0, -177.5), 9.528}, {At(0, 180), 9.558},
    };
    for (const auto& c : cases) {
        EXPECT_NEAR(c.degrees, geo::AutoMagVar(c.place), 0.001);
    }
    EXPECT_EQ(glo::Time_t(2010, 1, 1), geo::MagVarDate());
}

// Round the magnetic poles the variation passes 180°; it must not jump through 0 there.
TEST(MagneticVariation, TurnsTheShortWay) {
    // Goes round each circle of latitude in steps of half a degree and compares each value with
    // the one before.
    for (double latitude = -89.5; latitude < 85; latitude += 0.5) {
        if (latitude > -65 && latitude < -60) {  // in the cell of the magnetic pole it must jump
            continue;
        }
        double last = geo::AutoMagVar(At(latitude, -180));
        for (double longitude = -179.5; longitude <= 180; longitude += 0.5) {
            const double next = geo::AutoMagVar(At(latitude, longitude));
            // The remainder takes the shorter way round: from 179 to -179 the plain difference is
            // -358, but this gives 2.
            EXPECT_LT(std::abs(std::remainder(next - last, 360)), 20)
                << latitude << ' ' << longitude;
            EXPECT_LE(std::abs(next), 180);
            last = next;
        }
    }
    // Next to the pole the variation must run smoothly into its value at the pole itself.
    EXPECT_NEAR(geo::AutoMagVar(At(89.9999, 10)), geo::AutoMagVar(At(90, 10)), 0.01);
}

TEST(Heading, ShowsABearingInEveryWay) {
    // The place used below lies on the central meridian of its UTM zone, 75° west, where grid
    // north is true north; so 90 stays 90.000.
    const geo::GridHeading_t grid(geo::WGS84(), geo::Utm());
    const geo::UserMagHeading_t userMagnetic(9.1);
    const struct {
        // Refers to temporaries in the list below. They live as long as the array, because it is
        // initialized directly with braces.
        const geo::Heading_t& heading;
        double bearing;
        int precision;
        const wchar_t* text;
        const char* enuText;
    } cases[] = {
        {geo::TrueHeading_t(), 45, 0, L"45° true", "45\xB0 true"},
        {geo::TrueHeading_t(), 359.7, 0, L"0° true", "0\xB0 true"},
        {geo::TrueHeading_t(), 359.7, 2, L"0.00° true", "0.00\xB0 true"},
        {geo::TrueHeading_t(), 123.456789, -1, L"123.457° true", "123.457\xB0 true"},
        {geo::AutoMagHeading_t(), 0, 1, L"13.9° mag", "13.9\xB0 mag"},
        {userMagnetic, 0, 1, L"350.9° mag", "350.9\xB0 mag"},
        {userMagnetic, 9.10005, 1, L"0.0° mag", "0.0\xB0 mag"},
        {grid, 90, 3, L"90.000° grid", "90.000\xB0 grid"},
        {geo::CardinalHeading_t(), 100, 3, L"E", "E"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.enuText);
        // The variation at this place is -13.914, which gives the 13.9 expected of the automatic
        // heading for a bearing of 0.
        const geo::Vector_t vector(At(45, -75), 0, c.bearing);
        EXPECT_EQ(c.text, c.heading.AsString(vector, c.precision));
        EXPECT_EQ(c.enuText, c.heading.AsEnuString(vector, c.precision));
        EXPECT_EQ(geo::HeadingDisplayNames().at(c.heading.HeadingType()), c.heading.DisplayName());
    }
    EXPECT_EQ(90, geo::CardinalHeading_t().Value({At(0, 0), 0, 100}));
    // This place lies 0.7055° west of the central meridian at 3° east, so the convergence is about
    // -0.531° and the grid bearing is larger than the true one.
    EXPECT_NEAR(89.46869, grid.Value({At(48.8583, 2.2945), 0, 88.9373736}), 1e-4);
}

TEST(CardinalDirection, HasItsSectors) {
    using geo::CardinalDirection_t;
    // Pairs on both sides of a border show that a sector includes its lower end: north runs from
    // 337 up to but not including 22, and northeast from 22 to 67. Angles below 0 or above 360
    // wrap round, so -23 counts as 337.
    const struct {
        double degrees;
        const char* direction;
    } cases[] = {{22, "NE"},   {21.99, "N"}, {337, "N"}, {336.99, "NW"}, {-23, "N"},
                 {66.9, "NE"}, {67, "E"},    {180, "S"}, {-90, "W"},     {720, "N"}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.direction, CardinalDirection_t(c.degrees).EnuAbbreviation()) << c.degrees;
    }
    EXPECT_EQ(L"Southwest", CardinalDirection_t(CardinalDirection_t::SW).Name());
    // Directions are numbered 0 to 7, so 8 is the first number to be refused, whether given as an
    // integer or cast to the enumeration.
    EXPECT_THROW(CardinalDirection_t(8), geo::CardinalDirectionsAbbreviationNotFound_t);
    EXPECT_THROW(CardinalDirection_t(CardinalDirection_t::CardinalDirections_t(8)),
                 geo::CardinalDirectionsAbbreviationNotFound_t);
    // NaN lies in no sector and must throw rather than yield some direction.
    EXPECT_THROW(CardinalDirection_t(double(NAN)), geo::CardinalDirectionsAbbreviationNotFound_t);
}

}  // namespace

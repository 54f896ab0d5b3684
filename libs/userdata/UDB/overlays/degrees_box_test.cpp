/*
 * Checks the box and corners derived from edges in degrees, turned and unturned, at the poles,
 * across the 180° meridian and without all edges, and the bytes they are stored as.
 */
#include "UDB/overlays/degrees_box.h"

#include <limits>

#include "UDB/overlays/testing.h"
#include "UDB/testing.h"

using namespace udb;
using namespace udb::testing;

namespace {

constexpr double cInfinity = std::numeric_limits<double>::infinity();

}  // namespace

TEST(DegreesBox, TurnsOnAMercatorMap) {
    const DegreesBox_t area(47, 46, 8, 7, 30);
    EXPECT_NEAR(area.northWest.Lat(), 557895937, 2);
    EXPECT_NEAR(area.northWest.Lon(), 79959376, 2);
    EXPECT_NEAR(area.southEast.Lat(), 551669849, 2);
    EXPECT_NEAR(area.southEast.Lon(), 98957745, 2);
    // Turned counter-clockwise by 30, each corner touches one side of the box: the north-east
    // corner is the northernmost, the south-east one the easternmost.
    EXPECT_TRUE(area.box.Equals({{area.northEast.Lat(), area.southEast.Lon()},
                                 {area.southWest.Lat(), area.northWest.Lon()}}));
    // Without a rotation only the fractions of 119304647.1 and 238609294.2 are dropped.
    EXPECT_EQ(DegreesBox_t(10, 0, 20, 0, {}).northEast, geo::Position_t(119304647, 238609294));
}

TEST(DegreesBox, CopesWithPolesAndThe180thMeridian) {
    // Each row gives north, south, east, west and the rotation, then the sides expected of the
    // box. With 380.1 and 10.1 the edges lie 370 degrees apart, so the box spans all longitudes;
    // the huge ones have an infinite difference, which counts as a full circle too.
    const struct {
        const char* what;
        DegreesBox_t area;
        double north, south, east, west;
    } cases[] = {
        {"up to 180", {10, 0, 180, 170, {}}, 10, 0, 180, 170},
        {"from 180", {10, 0, -170, 180, {}}, 10, 0, -170, -180},
        {"a line on 180", {10, 0, 180, 180, {}}, 10, 0, -180, -180},
        {"beyond 180", {10, 0, 190, 170, {}}, 10, 0, -170, 170},
        {"across 180, turned", {10, 0, -170, 170, 0}, 10, 0, -170, 170},
        {"across 180, upside down", {10, -10, -170, 170, 180}, 10, -10, -170, 170},
        {"wider than 180, turned", {10, 0, 100, -100, 0}, 10, 0, 100, -100},
        {"the earth, turned", {90, -90, 180, -180, 0}, 90, -90, 180, -180},
        {"more than the earth", {100, -100, 380.1, 10.1, {}}, 90, -90, 180, -180},
        {"south above north", {0, 10, 20, 0, {}}, 10, 0, 20, 0},
        {"infinite rotation", {10, 0, 20, 0, cInfinity}, 10, 0, 20, 0},
        {"huge edges", {1e308, -1e308, 1e308, -1e308, 0}, 90, -90, 180, -180},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // The tolerance covers the pole, which the projection moves by 0.0000001, and the last
        // semicircle, which falls short of 180° by about 0.00000008.
        EXPECT_NEAR(c.area.box.NE().LatDegrees(), c.north, 1e-6);
        EXPECT_NEAR(c.area.box.SW().LatDegrees(), c.south, 1e-6);
        EXPECT_NEAR(c.area.box.NE().LonDegrees(), c.east, 1e-6);
        EXPECT_NEAR(c.area.box.SW().LonDegrees(), c.west, 1e-6);
    }
}

TEST(DegreesBox, IsEmptyWithoutAllEdges) {
    // The first lacks its west edge, the second has an infinite north edge, which counts as
    // missing.
    for (const DegreesBox_t& area :
         {DegreesBox_t(10, 0, 20, {}, {}), DegreesBox_t(cInfinity, 0, 20, 0, 5)}) {
        EXPECT_TRUE(area.box.empty());
        EXPECT_EQ(area.northEast, geo::Position_t());
        EXPECT_THROW(GroundOverlay(area).BoundingBox(), base::except::OutOfRange_t);
    }
}

TEST(DegreesBox, StoresItsCornersByVersion) {
    // 45° and 90° are 2^29 and 2^30 semicircles, so truncation changes nothing.
    const DegreesBox_t area(45, 0, 90, 0, {});
    const std::string degrees =
        "01 0000000000804640 01 0000000000000000 01 0000000000805640 01 0000000000000000 00";
    const std::string nw = "00000020 00000000", ne = "00000020 00000040";
    const std::string sw = "00000000 00000000", se = "00000000 00000040";
    ExpectStoredAs(area, Bytes(degrees + nw + ne + sw + se + "00" + ne + sw));
    // At version 140 a 00 follows each position, also those of the box.
    EXPECT_EQ(Written(area, {140}), Bytes(degrees + nw + "00" + ne + "00" + sw + "00" + se + "00" +
                                          "00" + ne + "00" + sw + "00"));
    EXPECT_EQ(Written(area, {137}), Bytes(degrees));
    for (const unsigned short version : {137, 140}) {
        // Version 137 has the box derived again, 140 reads it, with the same result.
        EXPECT_TRUE(Read<DegreesBox_t>(Written(area, {version}), {version}).box.Equals(area.box));
    }
}

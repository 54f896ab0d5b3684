/*
 * Draws circles around centres from the equator to the poles and near 180 degrees, and checks that
 * the box of PlacesWithin() holds a place in each of 360 directions. The places are computed on a
 * sphere with formulas written out here, independent of Line_t.
 */
#include "GEO/places_within.h"

#include <gtest/gtest.h>

#include <cmath>

#include "GEO/testing.h"

TEST(PlacesWithin, HoldsEveryPlaceOfACircle) {
    constexpr double cAngle = 0.01;  // radians, 64 km
    // Rounded up, so that the box is not asked for less than the circle.
    const auto distance = static_cast<std::uint32_t>(std::ceil(cAngle / M_PI * (1u << 31)));
    for (const double latitude : {0.0, -47.0, 60.0, 89.0, -89.43, 89.5, 90.0}) {
        for (const double longitude : {8.0, 179.999, -180.0}) {
            const geo::Position_t centre = geo::testing::At(latitude, longitude);
            const geo::Box_t box = geo::PlacesWithin(distance, {centre, centre});
            // The radius is 0.573 degrees, or 0.577 with the allowance for the flattening, so from
            // about 89.423 degrees on the box reaches a pole and takes all longitudes.
            EXPECT_EQ(std::abs(latitude) > 89.42, box.Width() == UINT32_MAX) << latitude;
            for (int bearing = 0; bearing < 360; ++bearing) {
                const double course = bearing * M_PI / 180;
                const double from = centre.LatRadians();
                const double to = std::asin(std::sin(from) * std::cos(cAngle) +
                                            std::cos(from) * std::sin(cAngle) * std::cos(course));
                const double east = std::atan2(std::sin(course) * std::sin(cAngle) * std::cos(from),
                                               std::cos(cAngle) - std::sin(from) * std::sin(to));
                const double degrees = std::remainder(longitude + east * 180 / M_PI, 360);
                EXPECT_TRUE(box.Contains(geo::testing::At(to * 180 / M_PI, degrees)))
                    << latitude << ' ' << longitude << ' ' << bearing;
            }
        }
    }
    EXPECT_TRUE(geo::PlacesWithin(distance, {}).empty());

    const geo::Position_t equator;  // five degrees are fewer metres here than elsewhere
    const geo::Position_t north = geo::testing::At(5, 0);
    EXPECT_TRUE(geo::PlacesWithin({equator, north}, {equator, equator}).Contains(north));
}

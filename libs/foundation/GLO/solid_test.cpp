/*
 * Checks turning, moving, angles and normals on small figures whose results can be worked out by
 * hand.
 */
#include "GLO/solid.h"

#include <gmock/gmock.h>

using glo::Point3_t;
using glo::Vector3_t;
using testing::AllOf;
using testing::DoubleNear;
using testing::Field;

namespace {

template <typename Coordinates>
auto IsAt(double x, double y, double z) {
    // The tolerance absorbs rounding, such as a cosine of 90 degrees that is not exactly 0.
    return AllOf(Field(&Coordinates::x, DoubleNear(x, 1e-12)),
                 Field(&Coordinates::y, DoubleNear(y, 1e-12)),
                 Field(&Coordinates::z, DoubleNear(z, 1e-12)));
}

}  // namespace

TEST(Point3, TurnsAndMoves) {
    EXPECT_THAT((Point3_t{1, 0, 1}.RotateX(90)), IsAt<Point3_t>(1, -1, 0));
    EXPECT_DOUBLE_EQ(3, (Point3_t{1, 0, 1}.Distance({2, 2, 3})));

    // Turns x to y to z, and moves.
    const double matrix[16] = {0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 0, 10, 20, 30, 1};
    Point3_t moved{1, 2, 3};
    moved.Transform(matrix);
    // (1, 2, 3) turns to (3, 1, 2) and then moves by (10, 20, 30).
    EXPECT_THAT(moved, IsAt<Point3_t>(13, 21, 32));
    Point3_t turned{1, 2, 3};
    // This overload leaves the translation out, although all 16 numbers are there.
    turned.Transform(std::vector<double>(matrix, matrix + 16));
    EXPECT_THAT(turned, IsAt<Point3_t>(3, 1, 2));
}

TEST(Vector3, MeasuresAngles) {
    const Vector3_t x{1, 0, 0};
    EXPECT_NEAR(90, x.AngleDegrees({0, 1, 0}), 1e-12);
    // The shortened π puts the result about 2e-13 above 180, well within the tolerance.
    EXPECT_NEAR(180, x.AngleDegrees({-1, 0, 0}), 1e-12);
    EXPECT_EQ(0, (Vector3_t{0.1, 0.2, 0.3}.AngleDegrees({0.1, 0.2, 0.3})));
}

TEST(Vector3, IsNormalToPlanes) {
    Vector3_t normal;
    normal.Normal({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
    EXPECT_THAT(normal, IsAt<Vector3_t>(0, 0, -1));
    // The lines need not meet: their directions (1, 0, 0) and (0, 3, 0) alone make the product.
    normal.Normal({0, 0, 0}, {1, 0, 0}, {5, 5, 5}, {5, 8, 5});
    EXPECT_THAT(normal, IsAt<Vector3_t>(0, 0, 3));
    normal.Normalize();
    EXPECT_THAT(normal, IsAt<Vector3_t>(0, 0, 1));
    Vector3_t nothing;
    nothing.Normalize();
    EXPECT_THAT(nothing, IsAt<Vector3_t>(0, 0, 0));
}

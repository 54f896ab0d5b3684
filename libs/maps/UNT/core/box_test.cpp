/*
 * Checks the overlap test and the common part on pairs of boxes given in degrees, in both argument
 * orders because the functions choose the wider box themselves.
 */
#include "UNT/core/box.h"

#include <gtest/gtest.h>

#include <optional>

namespace unt {
namespace {

// West and east come first here, unlike in the box. The default latitudes let cases that differ
// only in longitude meet from north to south.
MDB_bbox_type Degrees(double west, double east, double south = 0, double north = 10) {
    const auto sc = geo::SemicirclesFromDegrees;
    return {sc(north), sc(east), sc(south), sc(west)};
}

TEST(Box, OverlapAndCommonPartHoldAcrossThe180thMeridian) {
    const struct {
        const char* what;
        MDB_bbox_type a, b;
        // Empty when the boxes must not overlap.
        std::optional<MDB_bbox_type> common;
    } cases[] = {
        {"side by side", Degrees(0, 10), Degrees(11, 20), {}},
        {"one above the other", Degrees(0, 10), Degrees(0, 10, 11, 20), {}},
        {"shared edge", Degrees(0, 10), Degrees(10, 30), Degrees(10, 10)},
        {"corners", Degrees(0, 10), Degrees(5, 30, 5, 20), Degrees(5, 10, 5, 10)},
        {"inside one across", Degrees(170, -170), Degrees(175, 179), Degrees(175, 179)},
        {"east end of one across", Degrees(170, -170), Degrees(-175, -160), Degrees(-175, -170)},
        {"opposite one across", Degrees(170, -170), Degrees(-10, 10), {}},
        {"the world", gcWorldBox, Degrees(170, -170), Degrees(170, -170)},
        {"the invalid box", gcWorldBox, MDB_invalid_bbox, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(c.common.has_value(), MDB_bbxs_ovrlp(c.a, c.b));
        EXPECT_EQ(c.common.has_value(), MDB_bbxs_ovrlp(c.b, c.a));
        // The common part is defined only for boxes that overlap, so the other cases end with the
        // overlap test.
        if (c.common) {
            EXPECT_EQ(*c.common, MDB_combine_bbxs(c.a, c.b));
            EXPECT_EQ(*c.common, MDB_combine_bbxs(c.b, c.a));
        }
    }
}

}  // namespace
}  // namespace unt

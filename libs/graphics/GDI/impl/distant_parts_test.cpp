/*
 * Checks that lines far outside a small area are dropped when they enclose nothing of it, and that
 * a huge rectangle keeps its exact elements.
 */
#include "GDI/impl/distant_parts.h"

#include <gtest/gtest.h>

#include <QPainterPath>
#include <QPolygonF>

namespace gdi::test {
namespace {

constexpr QRectF cArea(0, 0, 100, 100);

QPainterPath Through(const QPolygonF& points) {
    QPainterPath path;
    path.addPolygon(points);
    return path;
}

TEST(DistantParts, NothingIsLeftOfALineRoundTheArea) {
    // The path stays open: its ends at y 50 and 60 leave a gap far left of the area.
    const QPainterPath bay =
        Through({{-900, 50}, {-900, -900}, {900, -900}, {900, 900}, {-900, 900}, {-900, 60}});
    EXPECT_TRUE(impl::WithoutDistantLines(bay, cArea).isEmpty());
}

// Any other shape takes Qt a thousand times as long.
TEST(DistantParts, ARectangleStaysOne) {
    const QPainterPath field = Through({{9, 9}, {9e5, 9}, {9e5, 9e5}, {9, 9e5}, {9, 9}});
    EXPECT_EQ(field, impl::WithoutDetours(field, cArea));
}

}  // namespace
}  // namespace gdi::test

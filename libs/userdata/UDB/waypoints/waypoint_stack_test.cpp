/*
 * Checks that the box of a stack grows and shrinks with its members.
 */
#include "UDB/waypoints/waypoint_stack.h"

#include <gtest/gtest.h>

#include "UDB/waypoints/waypoint.h"

using namespace udb;

TEST(WaypointStack, ItsBoxFollowsItsMembers) {
    const WaypointId_t a(Name_t(L"A"), WaypointType_t::User);
    const WaypointId_t b(Name_t(L"B"), WaypointType_t::User);
    WaypointStack_t stack(100);
    stack.AddWaypoint(a, Waypoint_t(geo::Position_t(1, 4)));
    stack.AddWaypoint(b, Waypoint_t(geo::Position_t(3, 2)));
    stack.AddWaypoint(a, Waypoint_t(geo::Position_t(9, 9)));
    // The largest values come first, then the smallest: (1, 4) and (3, 2) give 3, 4, 1, 2. The
    // second position for "A" was ignored.
    EXPECT_EQ(geo::BoundingBox_t(stack.Box), geo::BoundingBox_t(3, 4, 1, 2));
    stack.RemoveWaypoint(b);
    EXPECT_EQ(geo::BoundingBox_t(stack.Box), geo::BoundingBox_t(1, 4, 1, 4));
    stack.RemoveWaypoint(a);
    EXPECT_TRUE(stack.Box.empty());
}

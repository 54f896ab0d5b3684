/*
 * Checks how a waypoint with ids of one map is matched to another. The tests build a small map
 * from text, call the matching on a waypoint near its features and compare the position, the
 * returned end and the ids. The first test takes each case through a fresh waypoint with ids of an
 * old map; the second takes one waypoint through states in which it must stay where it is.
 */
#include "ART/ground/map_matching.h"

#include <gtest/gtest.h>

#include "MPL/testing.h"

namespace {

using namespace mpl::testing;
using udb::MapIds_t;
using Type_t = udb::WaypointType_t::Type_t;

constexpr std::uint32_t cNewMap = 101, cOldMap = 9;

// Both roads list 100,0 as a shape point, which makes it their crossing. The inn lies two units
// from 101,101 but nine from 103,110, so the cases can tell near from far.
constexpr char cNewEdition[] = R"(leaf 1
tile TOWN id=101 format=2
level 0
region
point 0x2A label=INN 103,101
area 0x04 label=PARK 90,-200 200,-200 200,-90 90,-90
road 6 0,0 100,0 200,0 label="ELM ST" numbers=1-99/2-98,101-199/102-198
road 6 100,-50 100,0 100,50 label="OAK ST"
)";

MapIds_t IdsOnOldMap(std::uint16_t type) {
    return {type, 0, cOldMap, MapIds_t::gcNoId, 5, udb::ExtFeatureId_t()};
}

TEST(MapMatching, AWaypointGoesOverToTheFeatureOfItsKind) {
    const MadeFamily_t family(gcProduct + cNewEdition);
    const mpl::Map_t map = family.Open();
    const struct {
        const char* what;
        Type_t type;
        std::uint16_t feature;
        geo::Position_t before, after;
        bool hasDestination, hasShaping;
    } cases[] = {
        {"a point", Type_t::MapPoint, 0x2A, At(101, 101), At(103, 101), true, false},
        {"a point of another kind", Type_t::MapPoint, 0x2B, At(101, 101), At(101, 101), false,
         false},
        {"a point too far away", Type_t::MapPoint, 0x2A, At(103, 110), At(103, 110), false, false},
        {"an area", Type_t::MapArea, 0x04, At(120, -120), At(120, -120), true, false},
        {"a crossing", Type_t::MapIntersection, 0, At(102, 2), At(100, 0), false, true},
        {"an address", Type_t::MapAddress, 6, At(50, 3), At(50, 0), true, true},
        {"a road", Type_t::MapLine, 6, At(50, 3), At(50, 0), false, true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        udb::Waypoint_t waypoint(c.before);
        // Both sets start on the old map, so one that names the new map afterwards was written by
        // the call.
        waypoint.DestinationMapIds(IdsOnOldMap(c.feature));
        waypoint.ShapingMapIds(IdsOnOldMap(c.feature));
        const geo::Position_t end =
            art::UpdateWaypointMapMatching(map, {udb::Name_t(L"W"), c.type}, waypoint);
        EXPECT_GT(0.1, geo::Distance(c.after, waypoint.Position()));
        // The end must equal the moved position exactly, though the position itself may be off by
        // a little.
        EXPECT_EQ(waypoint.Position(), end);
        const auto isNew = [](const MapIds_t& ids) { return ids.mapId == cNewMap; };
        EXPECT_EQ(c.hasDestination, isNew(waypoint.DestinationMapIds()));
        EXPECT_EQ(c.hasShaping, isNew(waypoint.ShapingMapIds()));
    }
}

TEST(MapMatching, LeavesOtherWaypointsAlone) {
    const MadeFamily_t family(gcProduct + cNewEdition);
    const mpl::Map_t map = family.Open();
    udb::Waypoint_t own(At(101, 101));
    // Without ids of a map there is nothing to carry over, so the inn close by doesn't draw it.
    art::UpdateWaypointMapMatching(map, {udb::Name_t(L"W"), Type_t::MapPoint}, own);
    EXPECT_EQ(At(101, 101), own.Position());

    own.DestinationMapIds({0x2A, 0, cNewMap, MapIds_t::gcNoId, 0x100, udb::ExtFeatureId_t()});
    art::UpdateWaypointMapMatching(map, {udb::Name_t(L"W"), Type_t::MapArea}, own);
    EXPECT_EQ(At(101, 101), own.Position()) << "it is matched to this map already";

    own.FeatureId(0x12345678);  // of an earlier edition of the map
    EXPECT_EQ(At(101, 101),
              art::UpdateWaypointMapMatching(map, {udb::Name_t(L"W"), Type_t::MapPoint}, own));
}

}  // namespace

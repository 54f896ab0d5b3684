// The maps of a product are damaged in turn, and a route is calculated all the same.

#include <gtest/gtest.h>

#include "ART/testing.h"
#include "support/damaged_input.h"

namespace art::testing {
namespace {

using mpl::testing::At;

// The edge nodes X and Y share the position 126,-63, so OAK AVE runs on from the northern tile
// into the southern one. A route between FIRST ST and SECOND ST has to cross the border there.
constexpr char cProduct[] = R"(leaf 1
tile NORTH id=101 kind=20 format=2 kinds
level 0
region
area 0x4B -10,-63 260,-63 260,10 -10,10
node X 126,-63 edge
node B 126,0
road 6 0,0 B 252,0 label="FIRST ST" name=first exit=12A towards=OLATHE
road 9 B X label="OAK AVE" sign=first,0,0
point 0x2A label=INN 60,2
elevation 0 0,10 step=70
samples 1 2 3 4
samples 5 6 7 8
leaf 2
tile SOUTH id=102 kind=21
level 0
region
area 0x4B -10,-130 260,-130 260,-63 -10,-63
node Y 126,-63 edge
node D 126,-126
road 6 Y D label="OAK AVE"
road 6 0,-126 D 252,-126 label="SECOND ST"
)";

// How many points the route has; -1 after an error.
int Calculate(std::uint32_t product) {
    Trip_t trip({}, udb::gcDrivingProfile);
    // The first leg starts at the INN, whose number 0x2A in cProduct is given here as well.
    udb::Waypoint_t& inn = trip.Add(At(61, 2), udb::WaypointType_t::MapPoint);
    inn.DestinationMapIds({0x2A, 0, 9, udb::MapIds_t::gcNoId, 5, udb::ExtFeatureId_t()});
    trip.Add(At(189, -126), udb::WaypointType_t::User);
    trip.Add(At(63, 0), udb::WaypointType_t::User);
    geo::Polyline_t line;
    line.push_back(At(189, -126));
    line.push_back(At(126, -126));
    line.push_back(At(126, -80));
    line.push_back(At(63, 0));
    // The line has the same ends as the leg from the second waypoint to the third, so this leg has
    // a line to follow while the first one has none.
    trip.route.Via(1)->suggestedPolyline = line;
    try {
        return static_cast<int>(trip.Calculate(product).route->total_size());
    } catch (const base::except::Exception_t&) {
        return -1;
    }
}

TEST(Damage, FailsTheJobOrLeavesALegStraight) {
    const mpl::testing::MadeFamily_t family(gcProduct + cProduct);
    // An error gives -1 and fails here too, so the damage below starts from a product that yields
    // a full route.
    EXPECT_LT(8, Calculate(family.ProductId()));
    for (const auto& [name, sound] : family.made.files) {
        if (name.find("/0000000") == name.npos) {
            continue;
        }
        const std::string path = (family.folder / name).string();
        SCOPED_TRACE(name);
        ForEachDamaged(sound,
                       [&](const std::string& bytes) {
                           map_writer::WriteFiles({{name, bytes}}, family.folder);
                           // The result is ignored, as both a route and an error will do.
                           Calculate(family.ProductId());
                       },
                       {.cuts = 10, .mutations = 40, .places = {}, .largestAllocation = 65 << 20});
        // Restores the file, so that the next one is damaged on its own.
        map_writer::WriteFiles({{name, sound}}, family.folder);
    }
}

}  // namespace
}  // namespace art::testing

// Whole calculations and conversions over damaged tiles.
#include <gtest/gtest.h>

#include <vector>

#include "RTE/calculation/testing.h"
#include "RTE/records/money.h"
#include "RTE/tracks/conversion.h"
#include "RTE/tracks/testing.h"
#include "support/damaged_input.h"

namespace unt {
namespace {

using namespace testing;

// A town, a tile beyond its edge, and a base map.
std::string Recipe(const std::string& format) {
    // The rest of a tile's first line, the same for the three tiles but for the id and family put
    // before it. Node F is on the edge of tiles 1 and 2 at the same place, where the class 2 road
    // passes from one to the other.
    const std::string tile = " format=" + format + "\nlevel 0\n";
    return "tile 1 id=1 family=7" + tile + R"(
        node A 0,0
        node B 200,0
        node C 400,0 new-block
        node D 200,200
        node E 400,200
        node F 600,0 edge
        road 2 A B C F class=2 skips
        road 6 B 190,100 D one-way
        road 6 D E toll
        road 8 E C
        rule 5 B D E
        rule 8 B C speed=30
        rule 10 C F subtype=3 when=02800401
        tile 2 id=2 family=7)" +
           tile + R"(
        node F 600,0 edge
        node G 800,0
        road 2 F G class=2
        road 6 G 800,300
        tile 9 id=9 family=8)" +
           tile + "road 1 -100,-50 900,-50 class=4\n";
}

// Answers the two codes.
std::pair<RouteCode_t, RouteCode_t> CalculateAndConvert(FolderHost_t& host) {
    // One point lies on the road in tile 1 and the other beyond node F in tile 2, so the route has
    // to cross the edge between them.
    static constexpr MDB_rte_shape_point_type cVias[] = {{Place(300, 0), 0}, {Place(700, 0), 5000}};
    // Static, as this function runs anew for each damaged set of files.
    static const std::vector<scposn_type> track =
        Track_t(20, 1).To(200, 1, 60).Via().To(800, 1, 150).To(801, 200, 100).To(1000, 200, 100);
    const RoutableMaps_t maps(host, "9");
    RouteRequest_t request(maps, 200'000);
    MDB_rte_monetary_cost_wa_type money;
    request.money_ids = &money;
    request.via_points = cVias;
    const RouteCode_t calculated = request.Calculate(Place(50, 0), Place(800, 250));
    EXPECT_EQ(calculated == RouteCode_t::Ok, request.route != nullptr);

    // The conversion takes over the request as the calculation left it, so the check below also
    // shows that no earlier route remains after a failure.
    request.start_info.max_dist = 50;
    const RouteCode_t converted = MDB_trk_2_arte_opt(request, track.data(), track.size());
    EXPECT_EQ(converted == RouteCode_t::Ok, request.route != nullptr);
    return {calculated, converted};
}

class DamagedRoutes : public ::testing::TestWithParam<std::string> {};

TEST_P(DamagedRoutes, GiveACodeAndLeaveNoFileOpen) {
    const NamedFiles_t sound = map_writer::MakeFiles(Recipe(GetParam()));
    // The undamaged files have to give Ok twice at each page size first. Otherwise codes from
    // damaged ones would say little about the damage.
    for (const unsigned pageSize : FickleFile_t::cPageSizes) {
        FolderHost_t host(sound, pageSize);
        ASSERT_EQ(std::pair(RouteCode_t::Ok, RouteCode_t::Ok), CalculateAndConvert(host));
    }
    ForEachDamagedFile(sound,
                       [](const NamedFiles_t& files) {
                           CountingHost_t host(files);
                           const auto [calculated, converted] = CalculateAndConvert(host);
                           // Ok is allowed too, since damage may touch nothing that the route
                           // needs. The bound rejects codes that lie beyond those expected from a
                           // calculation; a conversion has its own.
                           EXPECT_LE(calculated, RouteCode_t::NoRoadAtVia);
                           EXPECT_LE(converted, RouteCode_t::NotFound);
                           // The request and its maps were local to CalculateAndConvert() and are
                           // gone by now, so a file still open here was left behind.
                           EXPECT_EQ(0, host.OpenFiles());
                       },
                       {.cuts = 10, .mutations = 60, .places = {}});
}

INSTANTIATE_TEST_SUITE_P(BothFormats, DamagedRoutes, ::testing::Values("1", "2"));

}  // namespace
}  // namespace unt

// Asks for the nearest road within 400 m of random positions, in a grid city of 51,200 lines with
// 200 to a region, read from files. Its peers hold all segments in memory and measure with the same
// function: a plain scan, and Boost's R-tree. The city of side 320 has one more level.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <boost/geometry.hpp>
#include <filesystem>
#include <random>
#include <stdexcept>

#include "UNT/core/math/geometry.h"
#include "UNT/nearest/lines/lines.h"
#include "UNT/nearest/measures.h"
#include "UNT/nearest/points.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/opening/open.h"
#include "UNT/tile/regions/walk.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

namespace {

using namespace unt;
using Segment_t = std::pair<scposn_type, scposn_type>;

constexpr int cBlock = 90;    // in the recipe's units, about 215 m
constexpr int cRegion = 10;   // crossings along its side
constexpr int cChildren = 4;  // regions along the side of their parent
constexpr std::uint32_t cRadius = RadiusOf(400);

// From each crossing a bent street runs east and another north, and a point lies beside it.
std::string Crossing(int east, int north) {
    const auto at = [=](int x, int y) {
        return " " + std::to_string(east + x) + "," + std::to_string(north + y);
    };
    // Both streets end cBlock away, on the spot where the next crossing begins, and the bends in
    // between make three segments of each.
    return "line 6" + at(0, 0) + at(30, 4) + at(60, -3) + at(cBlock, 0) + "\nline 5" + at(0, 0) +
           at(4, 30) + at(-3, 60) + at(0, cBlock) + "\npoint 42" + at(20, 20) + "\n";
}

// `sides`: for each level from the top, how many regions lie along the side of their parent.
std::string CityRecipe(const std::vector<int>& sides) {
    std::string recipe = "tile T\n";
    std::vector<std::pair<int, int>> cells{{0, 0}};
    for (std::size_t depth = 0; depth < sides.size(); ++depth) {
        // Levels count down to 0, so sides {4, 4} give level 1 and then level 0, while {2, 4, 4}
        // starts at level 2.
        const int level = sides.size() - 1 - depth, side = sides[depth];
        recipe += "level " + std::to_string(level) + (level > 0 ? " bits=18 inherited\n" : "\n");
        int parent = 0;
        // The exchange hands over the regions of the level above and leaves `cells` empty for
        // those of this one. Parents are numbered from 1 in the order in which the recipe listed
        // them, so `cells` must be filled in that same order.
        for (const auto& [column, row] : std::exchange(cells, {})) {
            ++parent;
            for (int i = 0; i < side * side; ++i) {
                const auto [x, y] =
                    cells.emplace_back(column * side + i % side, row * side + i / side);
                recipe += "region parent=" + std::to_string(parent) + "\n";
                // Only the regions of level 0 get content. In the region at column 6, row 1,
                // crossing 23 is at (6 * 10 + 3) * 90 = 5670 east and (1 * 10 + 2) * 90 = 1080
                // north.
                for (int k = 0; level == 0 && k < cRegion * cRegion; ++k) {
                    recipe += Crossing((x * cRegion + k % cRegion) * cBlock,
                                       (y * cRegion + k / cRegion) * cBlock);
                }
            }
        }
    }
    return recipe;
}

// A grid city that is written to a temporary folder, opened from there, and removed with the
// object. One work area and one line record serve its calls, so a call overwrites what the one
// before left in them, and two must not run at once.
class City_t {
public:
    // Of 160 or 320 crossings to a side.
    static City_t& OfSide(int side) {
        // The first call builds both cities, whichever is asked for. The benchmarks call this
        // ahead of their timed loops, so the building isn't measured.
        static City_t small({cChildren, cChildren}, 160), large({2, cChildren, cChildren}, 320);
        return side == 160 ? small : large;
    }
    ~City_t() { std::filesystem::remove_all(mFolder); }

    scposn_type RandomPosition(std::mt19937& random) const {
        // A recipe unit is 256 semicircles, so the range for 160 crossings ends at 160 * 90 * 256
        // = 3,686,400, the far edge of the city.
        std::uniform_int_distribution coordinate(0, mSide * cBlock * 256);
        return {coordinate(random), coordinate(random)};
    }

    std::uint32_t NearestRoad(const scposn_type& position) {
        MDB_nrst_linfo_type nearest;
        MDB_set_srch_bbox(wa, position, cRadius, 0);
        // The status can go unread: blocks are about 215 m wide, so a street lies within 400 m of
        // each position, also at the far corner, where the nearest one ends a block away.
        std::ignore =
            MDB_get_nrst_lines(wa, position, mLine, shape_mode::gcAllPoints, {&nearest, 1});
        return nearest.dist;
    }

    std::vector<Segment_t> Segments() {
        std::vector<Segment_t> segments;
        wa.srch_bbox = gcWorldBox;
        for (auto step = MDB_get_1st_line;
             step(wa, mLine, shape_mode::gcAllPoints, nullptr) == Status_t::Ok;
             step = MDB_get_nxt_line) {
            for (std::size_t i = 1; i < mLine.shape.points.size(); ++i) {
                segments.emplace_back(mLine.shape.points[i - 1], mLine.shape.points[i]);
            }
        }
        return segments;
    }

    MDB_work_area_type wa;

private:
    City_t(const std::vector<int>& sides, int side)
        : mSide(side),
          mFolder(std::filesystem::temp_directory_path() /
                  ("nearest-" + std::to_string(getpid()) + "-" + std::to_string(side))) {
        // The files must be there before the host and the work area open them. Process number and
        // side in the folder's name keep the two cities, and runs at the same time, apart.
        map_writer::WriteFiles(CityRecipe(sides), mFolder);
        if (MDB_open(wa, "T", "", mHost.emplace(mFolder)) != Status_t::Ok) {
            throw std::runtime_error("the city cannot be opened");
        }
    }

    int mSide;
    std::filesystem::path mFolder;
    std::optional<FolderHost_t> mHost;
    MDB_uline_type mLine;
};

std::uint32_t DistanceTo(const Segment_t& segment, const scposn_type& position,
                         std::int32_t cosLat) {
    scposn_type nearest{};
    return mdb_nearest_segpnt(segment.first, segment.second, position, nearest, cosLat);
}

// Afterwards the answers for some more positions must be the engine's.
template <typename Search>
void Measure(benchmark::State& state, City_t& city, Search search) {
    std::mt19937 random(1);
    for (auto _ : state) {
        benchmark::DoNotOptimize(search(city.RandomPosition(random)));
    }
    // The check runs outside the timed loop, so the engine's own searches don't count towards the
    // time of its peers.
    for (int i = 0; i < 50; ++i) {
        const scposn_type position = city.RandomPosition(random);
        if (search(position) != city.NearestRoad(position)) {
            state.SkipWithError("another distance than the engine's");
        }
    }
}

void NearestRoad(benchmark::State& state) {
    City_t& city = City_t::OfSide(state.range(0));
    Measure(state, city, [&](const scposn_type& position) { return city.NearestRoad(position); });
}
BENCHMARK(NearestRoad)->Arg(160)->Arg(320)->Unit(benchmark::kMicrosecond);

void PlainScan(benchmark::State& state) {
    City_t& city = City_t::OfSide(160);
    const std::vector<Segment_t> segments = city.Segments();
    Measure(state, city, [&](const scposn_type& position) {
        const std::int32_t cosLat = CosOfLatitude(position.lat);
        std::uint32_t least = gcNone;
        for (const Segment_t& segment : segments) {
            least = std::min(least, DistanceTo(segment, position, cosLat));
        }
        return least;
    });
}
BENCHMARK(PlainScan)->Unit(benchmark::kMicrosecond);

void BoostRTree(benchmark::State& state) {
    namespace bg = boost::geometry;
    using Point_t = bg::model::point<double, 2, bg::cs::cartesian>;
    using Box_t = bg::model::box<Point_t>;
    using Entry_t = std::pair<Box_t, Segment_t>;
    City_t& city = City_t::OfSide(160);
    // The tree copies the entries, so this vector can serve again below as the buffer for what a
    // query finds; clearing it keeps its memory.
    std::vector<Entry_t> entries;
    for (const auto& [a, b] : city.Segments()) {
        // Segments run either way, as a bend may go down again, so the corners are sorted: a box
        // needs its least coordinates first.
        entries.push_back({{Point_t(std::min(a.lon, b.lon), std::min(a.lat, b.lat)),
                            Point_t(std::max(a.lon, b.lon), std::max(a.lat, b.lat))},
                           {a, b}});
    }
    const bg::index::rtree<Entry_t, bg::index::rstar<16>> tree(entries);
    Measure(state, city, [&](const scposn_type& position) {
        const std::int32_t cosLat = CosOfLatitude(position.lat);
        const MDB_bbox_type box = MDB_calc_srch_bbox(position, cRadius, cosLat);
        entries.clear();
        // The tree compares boxes only, so it may also return segments that miss the circle or
        // even the search box. That costs a measurement but can't change the least distance.
        tree.query(bg::index::intersects(
                       Box_t(Point_t(box.west, box.south), Point_t(box.east, box.north))),
                   std::back_inserter(entries));
        std::uint32_t least = gcNone;
        for (const Entry_t& entry : entries) {
            least = std::min(least, DistanceTo(entry.second, position, cosLat));
        }
        return least;
    });
}
BENCHMARK(BoostRTree)->Unit(benchmark::kMicrosecond);

// Within a kilometre, which holds ten also in a corner of the city.
void TenNearestPoints(benchmark::State& state) {
    City_t& city = City_t::OfSide(state.range(0));
    std::mt19937 random(1);
    MDB_upnt_type point;
    std::array<MDB_nrst_pinfo_type, 10> results;
    for (auto _ : state) {
        const scposn_type position = city.RandomPosition(random);
        MDB_set_srch_bbox(city.wa, position, RadiusOf(1000), 0);
        // Slots fill from the front, so a reference in the last one shows that all ten are taken.
        if (MDB_get_nrst_pnts(city.wa, position, point, results) != Status_t::Ok ||
            results.back().pnt_ref == 0) {
            state.SkipWithError("fewer than ten points");
        }
    }
}
BENCHMARK(TenNearestPoints)->Arg(160)->Arg(320)->Unit(benchmark::kMicrosecond);

}  // namespace

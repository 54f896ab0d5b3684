// The spatial index against Boost's with the same parameters, side by side: a million small boxes
// entered one by one, and searches with windows of one degree among them. Neither should take more
// than 1.5 times as long as Boost's.
#include <benchmark/benchmark.h>

#include <boost/geometry.hpp>
#include <boost/geometry/index/rtree.hpp>
#include <random>
#include <vector>

#include "GEO/rtree.h"
#include "GEO/semicircle.h"

namespace {

constexpr int cCount = 1'000'000;

// With coordinates of type int Boost's areas would overflow.
namespace bg = boost::geometry;
using Point_t = bg::model::point<double, 2, bg::cs::cartesian>;
using BoostBox_t = bg::model::box<Point_t>;
using BoostTree_t =
    bg::index::rtree<std::pair<BoostBox_t, const void*>, bg::index::quadratic<8, 4>>;
using Tree_t = geo::RTree<const void*>;

// The count is also the seed, so a given count yields the same boxes on every run, and the million
// records and the 10000 windows come from different sequences. South stays within 88° and west
// within 178°, so that with sizes up to 1° the far edges end at 89° and 179° and no box crosses
// the 180° meridian.
std::vector<geo::BoundingBox_t> Boxes(int count, double sizeInDegrees) {
    std::mt19937 random(count);
    const auto within = [&](double least, double most) {
        return geo::SemicirclesFromDegrees(std::uniform_real_distribution(least, most)(random));
    };
    std::vector<geo::BoundingBox_t> boxes;
    for (int i = 0; i < count; ++i) {
        const int size = geo::SemicirclesFromDegrees(sizeInDegrees);
        const int south = within(-89, 88);
        const int west = within(-179, 178);
        boxes.emplace_back(south + size, west + size, south, west);
    }
    return boxes;
}

// Built once, at the first call. The trees hold pointers to these very boxes, so the vector must
// neither change nor move while a tree is in use.
const std::vector<geo::BoundingBox_t>& Records() {
    static const std::vector<geo::BoundingBox_t> records = Boxes(cCount, 0.01);
    return records;
}

void Insert(Tree_t& tree, const geo::BoundingBox_t& box) {
    tree.Insert(box, &box);
}

// The lesser corner comes first, with latitude as the first coordinate.
BoostBox_t ForBoost(const geo::BoundingBox_t& box) {
    return {Point_t(box.south, box.west), Point_t(box.north, box.east)};
}

void Insert(BoostTree_t& tree, const geo::BoundingBox_t& box) {
    tree.insert({ForBoost(box), &box});
}

// Like its counterpart for Boost, this gathers the hits in a vector before counting, so that
// handing them over is part of the measured time.
std::size_t Find(const Tree_t& tree, const geo::BoundingBox_t& window) {
    std::vector<const void*> found;
    tree.Search(window, [&](const void* item) {
        found.push_back(item);
        return true;
    });
    return found.size();
}

std::size_t Find(const BoostTree_t& tree, const geo::BoundingBox_t& window) {
    std::vector<BoostTree_t::value_type> found;
    tree.query(bg::index::intersects(ForBoost(window)), std::back_inserter(found));
    return found.size();
}

template <typename Tree>
void InsertAll(benchmark::State& state) {
    // Makes the boxes before the clock starts; otherwise the first pass would be charged for them.
    Records();
    for (auto _ : state) {
        Tree tree;
        for (const geo::BoundingBox_t& box : Records()) {
            Insert(tree, box);
        }
        state.PauseTiming();  // while the tree goes
        // The destructor runs after timing has resumed, so the full tree is replaced by an empty
        // one here.
        tree = Tree();
        state.ResumeTiming();
    }
}

template <typename Tree>
void Search(benchmark::State& state) {
    Tree tree;
    for (const geo::BoundingBox_t& box : Records()) {
        Insert(tree, box);
    }
    const std::vector<geo::BoundingBox_t> windows = Boxes(10000, 1);
    std::size_t found = 0;
    for (auto _ : state) {
        // Starts anew in each pass, so that the counter does not grow with the number of passes.
        found = 0;
        for (const geo::BoundingBox_t& window : windows) {
            found += Find(tree, window);
        }
    }
    state.counters["found"] = static_cast<double>(found);  // the same for both
}

BENCHMARK(InsertAll<Tree_t>)->Unit(benchmark::kMillisecond);
BENCHMARK(InsertAll<BoostTree_t>)->Unit(benchmark::kMillisecond);
BENCHMARK(Search<Tree_t>)->Unit(benchmark::kMillisecond);
BENCHMARK(Search<BoostTree_t>)->Unit(benchmark::kMillisecond);

}  // namespace

// Finds routes across three made grids of streets, and prints a table. Ours is a whole calculation
// from files, in 2 MiB. The peer is Boost.Graph's Dijkstra on a graph in memory, which is made from
// the same plan as the tiles, and stops at the destination. Times are the processor's.
//
// `route_benchmark town` runs just that grid.
#include <unistd.h>

#include <algorithm>
#include <boost/graph/compressed_sparse_row_graph.hpp>
#include <boost/graph/dijkstra_shortest_paths_no_color_map.hpp>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <future>
#include <map>
#include <numeric>
#include <optional>
#include <random>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

#include "support/map_writer/map_writer.h"
#include "support/map_writer/network.h"
#include "support/print_time.h"
#include "support/route_request.h"

namespace {

using namespace unt;
namespace fs = std::filesystem;

constexpr int gcTrips = 30;
constexpr std::size_t gcBufferSize = 2 << 20;
constexpr int gcRegionSide = 10;  // junctions
// The equator divided by 2^24, about 2.39 metres. Since a full turn has 2^32 semicircles, one unit
// is 256 of them.
constexpr double gcMetresPerUnit = 40076594.0 / (1 << 24);

// By level.
constexpr int gcStreetsApart[] = {1, 5, 25, 50, 100};
constexpr int gcLineTypes[] = {6, 4, 3, 2, 1};
constexpr int gcTenthsOfMetresPerSecond[] = {111, 156, 201, 259, 299};
constexpr int gcFirstSpeedClass = 2;

// `side` must be a multiple of `tileSide`, as their quotient is the number of tiles in a row. An
// even spacing keeps the middle of a block, where tiles meet, on a whole unit. The town's 42 units
// make blocks of about 100 metres.
struct Grid_t {
    const char* name;
    int side, tileSide;  // junctions
    int spacing;         // in units of 256 semicircles; even
};
constexpr Grid_t gcGrids[] = {
    {"town", 50, 50, 42}, {"region", 300, 100, 104}, {"country", 1000, 100, 210}};

struct Junction_t {
    int column = 0, row = 0;
};

double Milliseconds(const auto& work) {
    const std::clock_t start = std::clock();
    work();
    return 1000.0 * (std::clock() - start) / CLOCKS_PER_SEC;
}

// Takes a copy, so sorting leaves the caller's order alone. For an even count it is the upper of
// the two middle values: the 16th of 30.
double Median(std::vector<double> values) {
    std::ranges::sort(values);
    return values.empty() ? NAN : values[values.size() / 2];
}

int LevelOf(int street) {
    // Each distance divides the next, so the number of divisors gives the highest level. Street 7
    // has only 1 and gets level 0; street 50 has 1, 5, 25 and 50 and gets level 3; street 0 has
    // them all and gets level 4.
    return std::ranges::count_if(gcStreetsApart, [&](int n) { return street % n == 0; }) - 1;
}

// The streets, as recipes and as the seconds from each junction to the next. A link is five blocks
// long, and on a main road reaches the next road of its level. Tiles meet in the middle of a block.
class Streets_t {
public:
    // Every link draws its detour from a generator with a fixed seed, so the order of these calls
    // is part of the plan: another order gives other lengths. The recipes need their size first,
    // because AddLink() indexes them by tile.
    explicit Streets_t(const Grid_t& grid)
        : grid(grid), mSeconds(2 * grid.side * grid.side), mTiles(grid.side / grid.tileSide) {
        mRecipes.resize(mTiles * mTiles);
        for (int street = 0; street < grid.side; ++street) {
            AddStreet(street, false);
            AddStreet(street, true);
        }
    }

    void WriteTiles(const fs::path& folder) const {
        constexpr std::size_t cWriters = 4;
        fs::create_directories(folder);
        std::vector<std::future<void>> writers;
        for (std::size_t first = 0; first < cWriters; ++first) {
            writers.push_back(std::async(std::launch::async, [=, this] {
                // Each writer takes every fourth tile, so no tile has two writers, and the recipes
                // are only read. No lock is needed.
                for (std::size_t tile = first; tile < mRecipes.size(); tile += cWriters) {
                    map_writer::WriteFiles(RecipeOf(tile), folder);
                }
            }));
        }
        // get() waits for each writer and throws again here what went wrong in it.
        std::ranges::for_each(writers, [](auto& writer) { writer.get(); });
    }

    std::uint32_t VertexOf(Junction_t at) const { return at.row * grid.side + at.column; }
    std::uint32_t SecondsOnFrom(Junction_t at, bool northwards) const {
        // Two entries for each junction: the block to the east, then the one to the north. The
        // bool adds 0 or 1.
        return mSeconds[2 * VertexOf(at) + northwards];
    }
    scposn_type PositionOf(Junction_t at) const {
        return {at.row * grid.spacing * 256, at.column * grid.spacing * 256};
    }

    // Junction by junction. Between two of its nodes a route goes straight on.
    std::uint32_t SecondsOf(Junction_t at, std::span<const MDB_rte_node_id_type> nodes,
                            Junction_t destination) const {
        const int block = grid.spacing * 256;
        std::uint32_t seconds = 0;
        for (const MDB_rte_node_id_type& node : nodes) {
            const scposn_type& position = node.position;
            // Nodes where tiles meet lie half a block from a junction and leave a remainder, so
            // they are passed over. Their block is still counted, when the walk gets to the next
            // junction.
            if (position.lat % block == 0 && position.lon % block == 0) {
                seconds += GoTo(at, {position.lon / block, position.lat / block});
            }
        }
        // GoTo() moves `at` along, so this adds the stretch from the last junction among the
        // nodes, or from the start if there was none.
        return seconds + GoTo(at, destination);
    }

    const Grid_t grid;

private:
    struct Recipe_t {
        std::string edges;
        std::map<int, std::string> regions;
    };

    std::uint32_t GoTo(Junction_t& at, Junction_t to) const {
        // A straight stretch changes only the column or only the row. If both differ, a turn is
        // missing among the nodes and no time could be given.
        if (at.column != to.column && at.row != to.row) {
            throw std::runtime_error("a route is broken");
        }
        const bool northwards = at.row != to.row;
        // Starts at the western or southern end whatever the direction of travel, since a block's
        // time is stored there. From column 7 to column 4 it adds the eastward times of columns 4,
        // 5 and 6.
        Junction_t step{std::min(at.column, to.column), std::min(at.row, to.row)};
        std::uint32_t seconds = 0;
        // One of the two differences is 0, so the sum is the number of blocks. It is 0 when both
        // places are the same.
        for (int left = std::abs(at.column - to.column + at.row - to.row); left > 0; --left) {
            seconds += SecondsOnFrom(step, northwards);
            ++(northwards ? step.row : step.column);
        }
        at = to;
        return seconds;
    }

    // Places along a street count half blocks.
    bool IsEdge(int place) const { return (place + 1) % (2 * grid.tileSide) == 0; }

    // Even places are junctions, place 2n being junction n, and odd ones the middles of blocks, of
    // which only those between tiles are kept. A link ends at a multiple of `span`, at a tile's
    // edge or at the street's end. Street 0 of the region has a span of 200 half blocks and a last
    // place of 598, so its links end at 199, 200, 399, 400 and 598.
    void AddStreet(int street, bool northwards) {
        const int span = 2 * gcStreetsApart[std::max(LevelOf(street), 1)];
        const int last = 2 * (grid.side - 1);
        std::vector<int> places;
        for (int place = 0; place <= last; ++place) {
            if (place % 2 == 0 || IsEdge(place)) {
                places.push_back(place);
            }
            if (place != 0 && (place % span == 0 || IsEdge(place) || place == last)) {
                AddLink(street, northwards, places);
                // The next link begins at the place where this one ended, so the two share a node.
                places = {place};
            }
        }
    }

    void AddLink(int street, bool northwards, const std::vector<int>& places) {
        const auto junctionAt = [&](int along) {
            return northwards ? Junction_t{street, along} : Junction_t{along, street};
        };
        const auto positionAt = [&](int place) {
            const int along = place * grid.spacing / 2, across = street * grid.spacing;
            return northwards ? map_writer::Position_t{across, along}
                              : map_writer::Position_t{along, across};
        };
        const int level = LevelOf(street);
        const double airLine =
            map_writer::Distance(positionAt(places.front()), positionAt(places.back())) / 256;
        // One detour is drawn for the whole link. With a factor of at least 1.02 and rounding up,
        // a link is never shorter than its air line.
        const int metres = std::ceil(airLine * gcMetresPerUnit * mDetour(mRandom));
        // Shares the link's length among its pieces. With places 190, 192, 194, 196, 198 and 199,
        // the first four get 2/9 each and the last 1/9.
        for (std::size_t i = 1; i < places.size(); ++i) {
            const double share = 1.0 * (places[i] - places[i - 1]) / (places.back() - places[0]);
            // Added rather than set, because a block between two tiles gets its time from two
            // links: the pieces from 198 to 199 and from 199 to 200 both count for junction 99.
            mSeconds[2 * VertexOf(junctionAt(places[i - 1] / 2)) + northwards] +=
                SecondsFor(metres * share, level);
        }

        // Adding 1 sends a link that begins on an edge to the tile beyond it: place 199 gives
        // junction 100. An even place still gives its own junction.
        const Junction_t first = junctionAt((places.front() + 1) / 2);
        Recipe_t& recipe =
            mRecipes[first.row / grid.tileSide * mTiles + first.column / grid.tileSide];
        // VertexOf() serves here just to make one key of the region's column and row. Regions are
        // squares of ten by ten junctions, and a link goes to the one in which it begins.
        std::string& roads =
            recipe.regions[VertexOf({first.column / gcRegionSide, first.row / gcRegionSide})];
        roads += "road " + std::to_string(gcLineTypes[level]) +
                 " skips class=" + std::to_string(level) +
                 " speed=" + std::to_string(gcFirstSpeedClass + level) +
                 " length=" + std::to_string(metres);
        for (const int place : places) {
            const auto [east, north] = positionAt(place);
            const std::string word = " " + std::to_string(east) + "," + std::to_string(north);
            roads += word;
            // An edge place ends a link in one tile and begins one in the next, so both tiles list
            // a node at the same position.
            recipe.edges += IsEdge(place) ? "node edge" + word + "\n" : "";
        }
        roads += "\n";
    }

    // A tile stores whole units, and a search counts 1/1024 seconds a metre.
    static std::uint32_t SecondsFor(double metres, int level) {
        // Does the tile's rounding and then the search's, so that both sides of the comparison
        // count alike. At level 0, 100 metres become 42 units and again 100 metres; 10240 / 111 is
        // cut to 92, and (100 * 92 + 512) / 1024 gives 9 seconds. Adding 512 rounds to the nearest
        // second.
        const long stored = std::lround(std::round(metres / gcMetresPerUnit) * gcMetresPerUnit);
        return (stored * (10240 / gcTenthsOfMetresPerSecond[level]) + 512) / 1024;
    }

    // Numbers the tiles from 1. The edge nodes go into the text before the regions that hold the
    // roads, and the regions follow in the order of their keys.
    std::string RecipeOf(std::size_t tile) const {
        const std::string id = std::to_string(tile + 1);
        std::string text = "tile " + id + " id=" + id +
                           " family=1 format=2 edgelevel=2\nlevel 1 bits=18 inherited\nregion\n"
                           "level 0\n" +
                           mRecipes[tile].edges;
        for (const auto& [region, roads] : mRecipes[tile].regions) {
            text += "region\n" + roads;
        }
        return text;
    }

    std::vector<std::uint32_t> mSeconds;  // eastwards and northwards from each junction
    int mTiles;                           // in a row
    std::vector<Recipe_t> mRecipes;
    std::mt19937 mRandom{1};
    std::uniform_real_distribution<> mDetour{1.02, 1.30};
};

class Dijkstra_t {
public:
    explicit Dijkstra_t(const Streets_t& streets) : mGraph(GraphOf(streets)) {
        mSeconds.resize(num_vertices(mGraph));
    }

    // May be called again and again, as Boost sets all distances anew for each search. The
    // distances and `settled` belong to the object, so only one search can run at a time.
    std::uint32_t Search(std::uint32_t from, std::uint32_t to) {
        settled = 0;
        try {
            // This algorithm has no early end of its own, so the visitor throws to leave it. The
            // distance can be read afterwards because it lies in our vector, not in the algorithm.
            boost::dijkstra_shortest_paths_no_color_map(
                mGraph, from,
                boost::weight_map(get(boost::edge_bundle, mGraph))
                    .distance_map(mSeconds.data())
                    .visitor(Stop_t{{}, to, &settled}));
        } catch (const Stop_t&) {
        }
        return mSeconds[to];
    }

    // An edge has its target and time; a vertex its edges, distance and place in the heap.
    std::size_t Bytes() const { return 8 * num_edges(mGraph) + 16 * num_vertices(mGraph); }

    std::size_t settled = 0;

private:
    using Graph_t =
        boost::compressed_sparse_row_graph<boost::directedS, boost::no_property, std::uint32_t,
                                           boost::no_property, std::uint32_t, std::uint32_t>;

    // Both the visitor and the exception that it throws. Boost passes visitors by value, so the
    // count is kept behind a pointer; in a member it would be lost with the copy.
    struct Stop_t : boost::default_dijkstra_visitor {
        std::uint32_t destination;
        std::size_t* settled;

        void examine_vertex(std::uint32_t vertex, const Graph_t&) const {
            ++*settled;
            // A vertex is examined when it leaves the heap, and with no negative times its
            // distance is final by then.
            if (vertex == destination) {
                throw *this;
            }
        }
    };

    static Graph_t GraphOf(const Streets_t& streets) {
        const int side = streets.grid.side;
        std::vector<std::pair<std::uint32_t, std::uint32_t>> edges;
        std::vector<std::uint32_t> seconds;
        const auto join = [&](Junction_t from, Junction_t to) {
            // Each junction joins only its eastern and northern neighbour, so a block is added
            // once, as two directed edges. Those beyond the last row or column are dropped here.
            if (to.column < side && to.row < side) {
                edges.emplace_back(streets.VertexOf(from), streets.VertexOf(to));
                edges.emplace_back(streets.VertexOf(to), streets.VertexOf(from));
                // One time for each of the two edges just added; the graph pairs the two lists by
                // position, so they must grow in step.
                seconds.insert(seconds.end(), 2, streets.SecondsOnFrom(from, from.row != to.row));
            }
        };
        for (int row = 0; row < side; ++row) {
            for (int column = 0; column < side; ++column) {
                join({column, row}, {column + 1, row});
                join({column, row}, {column, row + 1});
            }
        }
        return Graph_t(boost::edges_are_unsorted_multi_pass, edges.begin(), edges.end(),
                       seconds.begin(), side * side);
    }

    Graph_t mGraph;
    std::vector<std::uint32_t> mSeconds;
};

struct Trip_t {
    Junction_t from, to;
    // Filled in by RunPeer() and read by RunOurs(), so the peer has to run first.
    std::uint32_t least = 0;  // seconds
};

// Their ends lie at least half the grid apart.
std::vector<Trip_t> TripsOn(const Grid_t& grid) {
    // A fixed seed gives the same trips in every run.
    std::mt19937 random(2);
    const auto any = [&] { return static_cast<int>(random() % grid.side); };
    std::vector<Trip_t> trips;
    while (trips.size() < gcTrips) {
        const Junction_t from{any(), any()}, to{any(), any()};
        // Pairs that are too close are drawn again. This also keeps `least` above 0, by which
        // RunOurs() divides.
        if (2 * std::hypot(from.column - to.column, from.row - to.row) >= grid.side) {
            trips.push_back({from, to});
        }
    }
    return trips;
}

std::vector<std::pair<std::string, double>> gTimes;  // printed below the table

void RunPeer(const Streets_t& streets, std::vector<Trip_t>& trips) {
    std::optional<Dijkstra_t> peer;
    // The graph is built inside the measured work, but its time is printed apart from that of the
    // searches.
    const double building = Milliseconds([&] { peer.emplace(streets); });
    std::vector<double> times, settled;
    for (Trip_t& trip : trips) {
        times.push_back(Milliseconds([&] {
            trip.least = peer->Search(streets.VertexOf(trip.from), streets.VertexOf(trip.to));
        }));
        settled.push_back(peer->settled);
    }
    gTimes.emplace_back(std::string("Dijkstra/") + streets.grid.name, Median(times));
    std::printf("| %s | Dijkstra | %.2f (graph: %.1f) | %.0f | %zu | | | |\n", streets.grid.name,
                Median(times), building, Median(settled), peer->Bytes() / 1024);
}

void RunOurs(const Streets_t& streets, const RoutableMaps_t& maps, const std::vector<Trip_t>& trips,
             const char* name, void configure(MDB_rte_cfg_type&)) {
    RouteRequest_t request(maps, gcBufferSize);
    std::vector<double> times, closed, bytes, excess;
    unsigned attempts = 0, gaps = 0;
    for (const Trip_t& trip : trips) {
        RouteCode_t code{};
        const auto calculate = [&] {
            // A calculation changes its configuration, so each trip begins with a fresh one, to
            // which `configure` then applies the variant's settings.
            configure(request.config = {});
            code = request.Calculate(streets.PositionOf(trip.from), streets.PositionOf(trip.to));
        };
        times.push_back(Milliseconds(calculate));
        if (code != RouteCode_t::Ok) {
            throw std::runtime_error("no route: " + std::to_string(static_cast<int>(code)));
        }
        const MDB_rte_stats_type& stats = request.stats;
        closed.push_back(stats.closed_nodes);
        // The sum is capped at the size of the buffer.
        bytes.push_back(std::min<std::size_t>(
            stats.open_bytes + stats.closed_bytes + stats.carved_bytes, gcBufferSize));
        // Timed by the plan from the nodes of the route, not by the search's own figure, so that
        // it can be compared with the peer's seconds.
        const double seconds = streets.SecondsOf(trip.from, request.Nodes(), trip.to);
        // `seconds` is a double, so a route below `least` gives a negative number and does not
        // wrap around. With 203 seconds against 200 the excess is 1.5 percent.
        excess.push_back(100 * (seconds - trip.least) / trip.least);
        attempts += request.attempts;
        gaps += stats.gap_searches;
    }
    // The peer's time is the minimum on the same plan. Anything below it means that the two sides
    // don't count alike, and the table would be worthless.
    if (std::ranges::min(excess) < 0) {
        throw std::runtime_error("a route is cheaper than the cheapest");
    }
    gTimes.emplace_back(std::string("Search/") + streets.grid.name + "/" + name, Median(times));
    // Counting exact zeros works, as equal whole seconds give a difference of exactly 0. The mean
    // divides by gcTrips, which is the number that TripsOn() makes.
    std::printf("| | %s | %.2f | %.0f | %.0f | %td | %.2f / %.2f | %u / %u |\n", name,
                Median(times), Median(closed), Median(bytes) / 1024, std::ranges::count(excess, 0),
                std::reduce(excess.begin(), excess.end()) / gcTrips, std::ranges::max(excess),
                attempts, gaps);
    std::fflush(stdout);
}

void Run(const Grid_t& grid, const fs::path& folder) {
    const Streets_t streets(grid);
    // The tiles must be in the folder before the maps are made from it.
    streets.WriteTiles(folder);
    FolderHost_t host(folder);
    const RoutableMaps_t maps(host);
    std::vector<Trip_t> trips = TripsOn(grid);
    RunPeer(streets, trips);
    RunOurs(streets, maps, trips, "plain", MakePlain);
    RunOurs(streets, maps, trips, "all costs", [](MDB_rte_cfg_type&) {});
    // Holds only for a grid of a single tile, which is the town.
    if (grid.side == grid.tileSide) {
        RunOurs(streets, maps, trips, "exact", MakeExact);
    }
}

}  // namespace

int main(int argc, char** argv) {
    // The process number keeps runs at the same time out of each other's folders.
    const fs::path folder = fs::temp_directory_path() / ("routes-" + std::to_string(getpid()));
    std::printf(
        "| Grid | Search | ms | Closed | KiB | Cheapest of %d | Excess %%, mean / worst | "
        "Attempts / gaps |\n|---|---|---|---|---|---|---|---|\n",
        gcTrips);
    int result = 0;
    for (const Grid_t& grid : gcGrids) {
        // Caught for each grid, so a failure sets the exit code but lets the other grids run.
        try {
            if (argc < 2 || argv[1] == std::string(grid.name)) {
                Run(grid, folder);
            }
        } catch (const std::exception& error) {
            std::fprintf(stderr, "%s: %s\n", grid.name, error.what());
            result = 1;
        }
        // Also after a failure, so that the next grid doesn't find tiles of this one.
        fs::remove_all(folder);
    }
    for (const auto& [name, milliseconds] : gTimes) {
        PrintTime(name, milliseconds);
    }
    return result;
}

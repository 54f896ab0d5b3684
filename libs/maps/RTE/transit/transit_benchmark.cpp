// Finds a trip from corner to corner of a made city of 100 x 100 junctions with 20 lines and 400
// stops, in 8 MiB. The peer reads the same streets and stops into a graph and runs Boost.Graph's
// Dijkstra on it; its rides leave at once. Times are the processor's, and medians.
#include <unistd.h>

#include <algorithm>
#include <array>
#include <boost/graph/compressed_sparse_row_graph.hpp>
#include <boost/graph/dijkstra_shortest_paths_no_color_map.hpp>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <stdexcept>
#include <unordered_map>
#include <utility>
#include <vector>

#include "RTE/transit/moves/adjacencies.h"
#include "RTE/transit/search/calculation.h"
#include "RTE/transit/solutions/solution.h"
#include "RTE/transit/tables/tables.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/tile/opening/open.h"
#include "support/map_writer/map_writer.h"
#include "support/print_time.h"
#include "support/route_request.h"
#include "support/transit_towns.h"

namespace {

using namespace unt;
namespace fs = std::filesystem;

// Odd, so that the median is one of the measured times: the fifth smallest of nine.
constexpr int gcRuns = 9;
constexpr std::size_t gcBufferSize = 8 << 20;

// Time that the process spends waiting, as for the disk, doesn't count, because std::clock
// measures only processor time.
double MedianMilliseconds(const auto& work) {
    std::vector<double> times;
    for (int run = 0; run < gcRuns; ++run) {
        const std::clock_t start = std::clock();
        work();
        times.push_back(1000.0 * (std::clock() - start) / CLOCKS_PER_SEC);
    }
    std::ranges::sort(times);
    return times[times.size() / 2];
}

// Nothing here catches the exception, so a failed read ends the program and is never timed as a
// quick success.
void Check(bool isSound) {
    if (!isSound) {
        throw std::runtime_error("the city can't be read");
    }
}

// One unit of the recipe is 256 of the map's, and the cast cuts off what is left: 1.5 becomes 384.
scposn_type PositionOf(map_writer::Position_t at) {
    return {static_cast<std::int32_t>(at.north * 256), static_cast<std::int32_t>(at.east * 256)};
}

// Has the signature that the route request calls back with. The goal and the number of the map are
// ignored, since the city has a single transit file; `user` must be the FolderHost_t.
Status_t OpenTables(const MDB_rte_goal_type*, std::uint32_t, _MDB_multi_nod_wa_type& tables,
                    void* user) {
    tables.file = static_cast<FolderHost_t*>(user)->OpenMapFile("CITY.MMR");
    return MDB_open_multimodal_wa(tables);
}

struct Trip_t {
    std::uint32_t seconds = 0;
    std::uint32_t first_node = 0, last_node = 0;  // on the roads of the two ends
};

// Does one whole search, and opening the transit file through the callback is part of it, so its
// time includes that. The request keeps the address of the local `cfg`, which is valid only until
// the return; each call therefore sets it again before routing.
Trip_t FindTrip(FolderHost_t& host, RouteRequest_t& request, const TransitTown_t& town) {
    _MDB_rte_multi_config_type cfg;
    MDB_rte_multi_init_config(cfg, {12, 28, 2026}, {8, 0, 0});
    request.config.vehicle_type = vehicle::gcPedestrian;
    request.start_info.posn = PositionOf(town.start);
    request.goal_posn = PositionOf(town.goal);
    request.multi_cfg = &cfg;
    request.open_multimodal = {OpenTables, &host};
    Check(MDB_multimodal_route(request) == RouteCode_t::Ok);
    const auto nodeOf = [](const MDB_rte_goal_type& end) {
        return end.NodeAt(end.node_a != gcNone);
    };
    return {request.solutions->total_time, nodeOf(request.start_goal), nodeOf(request.goal_goal)};
}

// All that can be reached from one road node, with the seconds between the places.
class Graph_t {
public:
    // Collects the graph by following moves outward from `firstNode`, which becomes vertex 0.
    // mPlaces is the list of results and the queue of work at once: reading one place appends
    // those not seen before, and the loop ends when no place adds another.
    Graph_t(FolderHost_t& host, std::uint32_t firstNode) {
        mCache.blocks.records = mBlocks;
        mCache.links.records = mLinks;
        MDB_work_area_type tile;
        Check(MDB_open(tile, "1", "", host) == Status_t::Ok &&
              MDB_open_rte_nod_work_area(tile, mMap, true) == Status_t::Ok &&
              OpenTables(nullptr, 1, mTables, &host) == Status_t::Ok);
        // Enters the first place by way of an edge from vertex 0 to itself. It takes 0 seconds, so
        // it changes no shortest time.
        Reach(0, {TransitPlace_t::Road, firstNode}, 0);
        for (std::uint32_t vertex = 0; vertex < mPlaces.size(); ++vertex) {
            // A copy, because Reach may append to mPlaces and move its elements while this place
            // is being read.
            const auto [kind, id] = mPlaces[vertex];
            kind == TransitPlace_t::Road ? ReadRoads(vertex, id) : ReadMoves(vertex, id, {});
        }
        // The edges may come in any order, but mSeconds has to run parallel to mEdges, since each
        // weight is matched to its edge by position.
        mGraph = Csr_t(boost::edges_are_unsorted_multi_pass, mEdges.begin(), mEdges.end(),
                       mSeconds.begin(), mPlaces.size());
    }

    std::size_t Size() const { return mPlaces.size(); }

    // Computes the times from vertex 0 to all places and then picks one; it doesn't stop early at
    // `node`. A node that the constructor never reached makes `at` throw.
    std::uint32_t SecondsTo(std::uint32_t node) const {
        std::vector<std::uint32_t> seconds(mPlaces.size());
        boost::dijkstra_shortest_paths_no_color_map(
            mGraph, 0,
            boost::weight_map(get(boost::edge_bundle, mGraph)).distance_map(seconds.data()));
        return seconds[mVertices.at(KeyOf({TransitPlace_t::Road, node}))];
    }

private:
    using Place_t = std::pair<TransitPlace_t, std::uint32_t>;
    using Csr_t =
        boost::compressed_sparse_row_graph<boost::directedS, boost::no_property, std::uint32_t,
                                           boost::no_property, std::uint32_t, std::uint32_t>;

    // The kind goes above the 32 bits of the number, so a road node 5 and a stop 5 stay apart. A
    // kind of value 2 with number 5 gives 0x200000005.
    static std::uint64_t KeyOf(const Place_t& place) {
        return std::uint64_t{static_cast<std::uint8_t>(place.first)} << 32 | place.second;
    }

    // A new place gets the present size of mPlaces as its vertex, which is the index where
    // push_back then puts it. A known place keeps its vertex and only gains an edge, so two places
    // may be joined by several edges, and the search takes the quickest.
    void Reach(std::uint32_t from, const Place_t& place, std::uint32_t seconds) {
        const auto [known, isNew] = mVertices.try_emplace(KeyOf(place), mPlaces.size());
        if (isNew) {
            mPlaces.push_back(place);
        }
        mEdges.emplace_back(from, known->second);
        mSeconds.push_back(seconds);
    }

    void ReadRoads(std::uint32_t vertex, std::uint32_t id) {
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = id};
        std::array<MDB_adj_node_info_type, gcMaxAdjacencies> roads;
        std::uint8_t count = 0;
        FilePos_t accesses = 0;
        // The order matters: the second call works on the block and node that the first has filled
        // in, and leaves in `accesses` what ReadMoves needs below.
        Check(MDB_get_node_info(mMap, block, node, &mCache) == Status_t::Ok &&
              rte_get_pedestrian_adjs(mMap, node, block, &mCache, roads, count, accesses) ==
                  Status_t::Ok);
        for (const MDB_adj_node_info_type& road : std::span(roads).first(count)) {
            Reach(vertex, {TransitPlace_t::Road, road.node},
                  mSpeeds[gcWalkingMode].SecondsFor(road.length_m));
        }
        // `block`, `node` and `accesses` are passed by address, so they must outlive this call.
        ReadMoves(vertex, id, {.block = &block, .node = &node, .access_pos = &accesses});
    }

    void ReadMoves(std::uint32_t vertex, std::uint32_t id, _RTE_multi_adj_wa_type places) {
        const TransitPlace_t kind = mPlaces[vertex].first;
        // `places` is the function's own copy. The caller fills in only what belongs to a road
        // node, and the tables and the map are added here.
        places.multi_wa = &mTables;
        places.map = &mMap;
        // Each of the four kinds tested here turns on one reader: roads their entrances, ways in
        // their stop, stops the segments of lines, and ways out the road nodes.
        const _RTE_multi_adj_filter filter{.mode_mask = gcAllTransitModes,
                                           .read_node_accesses = kind == TransitPlace_t::WayOut,
                                           .read_entrances = kind == TransitPlace_t::Road,
                                           .read_segments = kind == TransitPlace_t::Stop,
                                           .read_access_stop = kind == TransitPlace_t::WayIn};
        const _RTE_multi_adj_cost_type costs{.speeds = mSpeeds};
        std::array<_RTE_multimodal_adj_type, gcMaxTransitAdjacencies> moves;
        std::uint8_t count = 0;
        const Status_t status = RTE_get_multimodal_adjs(places, id, &filter, &costs, moves, count);
        // NotFound is no error here: a place may have no moves, and then it adds no edges.
        Check(status == Status_t::Ok || status == Status_t::NotFound);
        for (const _RTE_multimodal_adj_type& move : std::span(moves).first(count)) {
            Reach(vertex, {move.kind, move.target}, move.time);
        }
    }

    const ModeSpeeds_t mSpeeds = SpeedsOf({});
    MDB_rte_nod_wa_type mMap;
    _MDB_multi_nod_wa_type mTables;
    // As large as the search has them.
    MDB_rte_adj_link_cache_type mCache;
    std::array<MDB_rte_node_block_type, 5> mBlocks;
    std::array<MDB_rte_link_info_frmt2_type, 7> mLinks;
    std::vector<Place_t> mPlaces;
    // The inverse of mPlaces: from a place's key to its index there.
    std::unordered_map<std::uint64_t, std::uint32_t> mVertices;
    std::vector<std::pair<std::uint32_t, std::uint32_t>> mEdges;
    std::vector<std::uint32_t> mSeconds;
    Csr_t mGraph;
};

void Run(const fs::path& folder) {
    const TransitTown_t town = CityOfTwentyLines();
    map_writer::WriteFiles(town.recipe, folder);
    FolderHost_t host(folder);
    const RoutableMaps_t maps(host);
    RouteRequest_t request(maps, gcBufferSize);

    Trip_t trip;
    // The search has to come first, because it finds the road nodes at which the graph begins and
    // ends.
    const double ours = MedianMilliseconds([&] { trip = FindTrip(host, request, town); });
    const Graph_t graph(host, trip.first_node);
    // Builds and drops a whole graph in each run, apart from the one that is kept for the search
    // below. Our search reads its maps as it goes, so the peer's reading is added to its time.
    const double reading = MedianMilliseconds([&] { Graph_t(host, trip.first_node); });
    std::uint32_t seconds = 0;
    const double searching = MedianMilliseconds([&] { seconds = graph.SecondsTo(trip.last_node); });
    PrintTime("Search", ours);
    PrintTime("ReadingAndDijkstra", reading + searching);
    std::printf("The trip takes %u s; Dijkstra's %u, without waits, over %zu places\n",
                trip.seconds, seconds, graph.Size());
}

}  // namespace

int main() {
    // The process number keeps two runs at the same time out of each other's folder.
    const fs::path folder = fs::temp_directory_path() / ("city" + std::to_string(getpid()));
    Run(folder);
    // Run has returned by now, so its host and maps are destroyed before their files go.
    fs::remove_all(folder);
}

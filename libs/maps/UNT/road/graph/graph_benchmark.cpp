// Reads every node of a made city with its adjacencies, breadth first, through caches as large as
// the route search's. The peer is SQLite with the same adjacencies in a table that is ordered by
// node. Both read from files.
#include <benchmark/benchmark.h>
#include <sqlite3.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <new>
#include <optional>
#include <stdexcept>
#include <unordered_set>
#include <vector>

#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/tile/opening/open.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

namespace {

using namespace unt;
namespace fs = std::filesystem;

// Counted in the operator new below. Measure() takes the difference across its timed loop. The
// count is not atomic, so it holds while a single thread allocates. SQLite takes its memory from
// malloc() directly, which does not pass through here.
std::size_t gAllocations = 0;

void Check(bool succeeded) {
    if (!succeeded) {
        throw std::runtime_error("the benchmark's data cannot be made or read");
    }
}

// Writes a city's files, opens them and reads them through caches of its own. The constructor also
// finds the order in which Measure() visits the nodes, so that search is not timed.
class City_t {
public:
    // The process id keeps two running benchmarks apart. Cities of one process share the folder's
    // name, so one has to be gone before the next is made.
    City_t(const std::string& form, int side)
        : folder(fs::temp_directory_path() / ("roads-" + std::to_string(getpid()))) {
        const std::string crossings = std::to_string(side);
        map_writer::WriteFiles(
            "tile T linkshift=2 " + form + "\ncity " + crossings + " " + crossings + " roads",
            folder);
        // The files must be written before the host is made over their folder. mHost is declared
        // before mTile and therefore outlives it.
        Check(MDB_open(mTile, "T", "", mHost.emplace(folder)) == Status_t::Ok);
        Check(MDB_open_rte_nod_work_area(mTile, mMap) == Status_t::Ok);
        mCache.blocks.records = mBlocks;
        mCache.links.records = mLinks;
        mCache.nodes.records = mNodes;

        // `order` is both the result and the queue. The loop asks for its size each time and goes
        // by index, because push_back() may move the elements. If node 0 leads to 5 and 7, the
        // order grows to 0, 5, 7, and the way back from 5 to 0 adds nothing, as 0 is in `seen`
        // from the start.
        std::unordered_set<std::uint32_t> seen{0};  // a corner
        for (std::size_t i = 0; i < order.size(); ++i) {
            for (const MDB_adj_node_info_type& adj : Read(order[i])) {
                if (seen.insert(adj.node).second) {
                    order.push_back(adj.node);
                }
            }
        }
    }
    // This body runs before the members are destroyed, so files may still be open when they are
    // removed, which POSIX allows.
    ~City_t() { fs::remove_all(folder); }

    // Hands out the front part of mAdjs, which the next call overwrites. The node's record and its
    // block are read first, since the list is found from both.
    Adjacencies_t Read(std::uint32_t id) {
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = id};
        std::uint8_t count = 0;
        Check(MDB_get_node_info(mMap, block, node, &mCache) == Status_t::Ok);
        Check(MDB_rte_get_node_adj_list(mMap, &mCache, nullptr, node, block, mAdjs, count,
                                        nullptr) == Status_t::Ok);
        return std::span(mAdjs).first(count);
    }

    const fs::path folder;
    std::vector<std::uint32_t> order{0};

private:
    std::optional<FolderHost_t> mHost;
    MDB_work_area_type mTile;
    MDB_rte_nod_wa_type mMap;
    std::array<MDB_rte_node_block_type, 32> mBlocks;
    std::array<MDB_rte_link_info_frmt2_type, 32> mLinks;
    std::array<MDB_rte_node_info_type, 32> mNodes;
    MDB_rte_adj_link_cache_type mCache;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> mAdjs;
};

// Holds in SQLite what the city's own Read() returned, so both sides deliver the same adjacencies
// in the same record type.
class Peer_t {
public:
    explicit Peer_t(City_t& city) {
        Check(sqlite3_open((city.folder / "peer.db").c_str(), &mDatabase) == SQLITE_OK);
        // Without a rowid the table itself is ordered by its key, so a node's rows lie side by
        // side and a query reads one range. `place` tells apart two links that join the same pair
        // of nodes. One transaction spans the inserts, or each would be committed to disk by
        // itself.
        Run("CREATE TABLE adjacency(node, place, target, link, metres, flags, access, heading,"
            "end_heading, curve, PRIMARY KEY(node, place)) WITHOUT ROWID; BEGIN");
        for (const std::uint32_t node : city.order) {
            for (const MDB_adj_node_info_type& adj : city.Read(node)) {
                std::string row = "INSERT INTO adjacency VALUES(" + std::to_string(node);
                // The values must follow the order of the columns after `node`, from `place` to
                // `curve`.
                for (const std::uint32_t value : std::initializer_list<std::uint32_t>{
                         adj.list_pos, adj.node, adj.link_id, adj.length_m, adj.flags, adj.access,
                         adj.heading, adj.end_heading, adj.curve}) {
                    row += "," + std::to_string(value);
                }
                Run(row + ")");
            }
        }
        // VACUUM cannot run inside a transaction, hence the COMMIT before it. The last BEGIN stays
        // open until the database is closed.
        Run("COMMIT; VACUUM; BEGIN");  // or each query would lock the file anew
        Check(sqlite3_prepare_v2(mDatabase,
                                 "SELECT target, link, metres, flags, access, heading, end_heading,"
                                 "curve FROM adjacency WHERE node = ?",
                                 -1, &mQuery, nullptr) == SQLITE_OK);
    }
    // The statement goes first, as sqlite3_close() refuses a database that still has one. The
    // database lies in the city's folder, so the city must outlive its peer.
    ~Peer_t() {
        sqlite3_finalize(mQuery);
        sqlite3_close(mDatabase);
    }

    Adjacencies_t Read(std::uint32_t node) {
        std::size_t count = 0;
        sqlite3_bind_int64(mQuery, 1, node);
        // The rows of a node came from a list that fitted an array of this same size, so `count`
        // stays within mAdjs. Column numbers are those of the SELECT, which leaves out `place`, so
        // list_pos is not filled.
        while (sqlite3_step(mQuery) == SQLITE_ROW) {
            MDB_adj_node_info_type& adj = mAdjs[count++];
            adj.node = sqlite3_column_int64(mQuery, 0);
            adj.link_id = sqlite3_column_int64(mQuery, 1);
            adj.length_m = sqlite3_column_int64(mQuery, 2);
            adj.flags = sqlite3_column_int64(mQuery, 3);
            adj.access = sqlite3_column_int(mQuery, 4);
            adj.heading = sqlite3_column_int(mQuery, 5);
            adj.end_heading = sqlite3_column_int(mQuery, 6);
            adj.curve = sqlite3_column_int(mQuery, 7);
        }
        // A statement that was stepped must be reset before a new node can be bound to it.
        sqlite3_reset(mQuery);
        return std::span(mAdjs).first(count);
    }

private:
    void Run(const std::string& sql) {
        Check(sqlite3_exec(mDatabase, sql.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK);
    }

    sqlite3* mDatabase = nullptr;
    sqlite3_stmt* mQuery = nullptr;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> mAdjs;
};

// `city` gives the order of the nodes and `reader` their adjacencies. Engine() passes the same
// object for both.
void Measure(benchmark::State& state, const City_t& city, auto& reader) {
    std::uint64_t metres = 0;
    const std::size_t allocationsBefore = gAllocations;
    for (auto _ : state) {
        // Starting anew in each pass makes the counter the sum of one pass. Reporting it also
        // keeps the compiler from dropping the reads.
        metres = 0;
        for (const std::uint32_t node : city.order) {
            for (const MDB_adj_node_info_type& adj : reader.Read(node)) {
                metres += adj.length_m;
            }
        }
    }
    // A total over all iterations, not per pass. The right side is evaluated first, so the entry
    // made for the counter is not in it.
    state.counters["allocations"] = gAllocations - allocationsBefore;
    state.counters["metres"] = metres;
    // The rate is nodes times iterations by time, and inverting it gives the time for one node.
    // With 1000 nodes, 20 iterations and 0.1 s, that is 200000 a second, or 5 microseconds a node.
    state.counters["a_node"] =
        benchmark::Counter(city.order.size(), benchmark::Counter::kIsIterationInvariantRate |
                                                  benchmark::Counter::kInvert);
}

void Engine(benchmark::State& state, const char* form) {
    City_t city(form, state.range());
    Measure(state, city, city);
}

void Sqlite(benchmark::State& state) {
    // The table is filled from a format 1 city, so its metres should equal those of the format1
    // run of the same size.
    City_t city("format=1", state.range());
    Peer_t peer(city);
    Measure(state, city, peer);
}

void Sizes(benchmark::internal::Benchmark* run) {
    // The argument is the side of the city. A fixed number of iterations keeps the allocation
    // totals of different runs comparable.
    run->Arg(200)->Arg(400)->Iterations(20)->Unit(benchmark::kMillisecond);
}

BENCHMARK(Sqlite)->Apply(Sizes);
BENCHMARK_CAPTURE(Engine, format1, "format=1")->Apply(Sizes);
BENCHMARK_CAPTURE(Engine, format2_compact, "format=2 compact")->Apply(Sizes);
BENCHMARK_CAPTURE(Engine, format2_relative, "format=2")->Apply(Sizes);

}  // namespace

// Not inlined, or the compiler takes malloc() and delete for a mismatch.
[[gnu::noinline]] void* operator new(std::size_t size) {
    // The default operator new[] calls this one too, so arrays are counted as well.
    ++gAllocations;
    void* memory = std::malloc(size);
    return memory != nullptr ? memory : throw std::bad_alloc();
}

[[gnu::noinline]] void operator delete(void* memory) noexcept {
    std::free(memory);
}

// The compiler may choose this form where it knows the size. Like the one above, it has to give
// back what malloc() gave.
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}

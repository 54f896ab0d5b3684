// Reads the lines of a made city, all or those in a hundredth of its area. The peer is SQLite with
// the same shapes as blobs of plain coordinates, and its R-tree. Both read from files.
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <sqlite3.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <stdexcept>

#include "UNT/tile/features/features.h"
#include "UNT/tile/opening/open.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

namespace {

using namespace unt;
namespace fs = std::filesystem;

// The city has 158 crossings a side, so this is 3,640,320. It must match the size that Engine and
// Sqlite give to City_t, or cHundredth would cover another share of the city.
constexpr int cSide = 158 * 90 * 256;  // of the city, which has 49,928 lines
// North and east are at 1,820,160, south and west at 1,456,128. The gap of 364,032 is a tenth of
// the side each way, hence a hundredth of the area.
constexpr MDB_bbox_type cHundredth{cSide / 2, cSide / 2, cSide / 10 * 4, cSide / 10 * 4};

void Check(bool succeeded) {
    if (!succeeded) {
        throw std::runtime_error("the benchmark's data cannot be made or read");
    }
}

// Owns a folder of generated files and a work area opened on them. The folder's name holds the
// process id and the side, so parallel runs and cities of different sizes stay apart.
struct City_t {
    explicit City_t(int side)
        : folder(fs::temp_directory_path() /
                 ("city-" + std::to_string(getpid()) + "-" + std::to_string(side))) {
        const std::string crossings = std::to_string(side);
        map_writer::WriteFiles("tile T\ncity " + crossings + " " + crossings, folder);
        host.emplace(folder);
        Check(MDB_open(wa, "T", "", *host) == Status_t::Ok);
    }
    ~City_t() { fs::remove_all(folder); }

    // Sets the work area's search box and leaves it set. The visitor sees the one shape that the
    // next read reuses, so it must copy what it wants to keep.
    template <typename Visit>
    void ForEachLine(const MDB_bbox_type& box, Visit visit) {
        wa.srch_bbox = box;
        Status_t status = MDB_get_1st_line(wa, line, shape_mode::gcAllPoints);
        for (; status == Status_t::Ok;
             status = MDB_get_nxt_line(wa, line, shape_mode::gcAllPoints)) {
            visit(line.shape);
        }
    }

    fs::path folder;
    std::optional<FolderHost_t> host;
    MDB_work_area_type wa;
    MDB_uline_type line;
};

class Peer_t {
public:
    explicit Peer_t(City_t& city) {
        Check(sqlite3_open((city.folder / "peer.db").c_str(), &mDatabase) == SQLITE_OK);
        // One transaction spans all inserts, which would otherwise each commit on their own. The
        // R-tree wants its columns in pairs of minimum and maximum, and its i32 kind keeps
        // coordinates as exact integers.
        Run("BEGIN; CREATE TABLE line(id INTEGER PRIMARY KEY, type, label, points);"
            "CREATE VIRTUAL TABLE box USING rtree_i32(id, west, east, south, north)");
        city.ForEachLine(gcWorldBox, [this](const mdb_ual_type_tag& shape) { Add(shape); });
        Run("COMMIT");
    }
    // Statements must be finalized before this, as SQLite refuses to close a connection that still
    // has some. The city must outlive the peer, whose database lies in its folder.
    ~Peer_t() { sqlite3_close(mDatabase); }

    sqlite3_stmt* Prepare(const std::string& sql) {
        sqlite3_stmt* statement = nullptr;
        Check(sqlite3_prepare_v2(mDatabase, sql.c_str(), -1, &statement, nullptr) == SQLITE_OK);
        return statement;
    }

private:
    void Run(const std::string& sql) {
        Check(sqlite3_exec(mDatabase, sql.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK);
    }

    void Add(const mdb_ual_type_tag& shape) {
        using std::to_string;
        const std::string id = to_string(shape.feature_ref) + ",";
        sqlite3_stmt* const insert =
            Prepare("INSERT INTO line VALUES(" + id + to_string(shape.type) + "," +
                    to_string(shape.label_ref) + ",?)");
        // SQLITE_STATIC lets SQLite use the points in place, which holds because they stay
        // unchanged until the statement is finalized.
        sqlite3_bind_blob(insert, 1, shape.points.data(), shape.points.size() * sizeof(scposn_type),
                          SQLITE_STATIC);
        Check(sqlite3_step(insert) == SQLITE_DONE);
        sqlite3_finalize(insert);
        const MDB_bbox_type& box = shape.bbox;
        Run("INSERT INTO box VALUES(" + id + to_string(box.west) + "," + to_string(box.east) + "," +
            to_string(box.south) + "," + to_string(box.north) + ")");
    }

    sqlite3* mDatabase = nullptr;
};

void Engine(benchmark::State& state, MDB_bbox_type box) {
    City_t city(158);
    std::size_t points = 0;
    for (auto _ : state) {
        // Starting from zero on each pass leaves the count of a single pass in the counter.
        points = 0;
        city.ForEachLine(box,
                         [&](const mdb_ual_type_tag& shape) { points += shape.points.size(); });
    }
    state.counters["points"] = points;
}

void Sqlite(benchmark::State& state, MDB_bbox_type box) {
    using std::to_string;
    City_t city(158);
    Peer_t peer(city);
    // Two boxes meet when neither lies wholly beyond the other, and touching edges count. For
    // cHundredth this asks for east >= 1456128, west <= 1820160, north >= 1456128 and south <=
    // 1820160.
    const std::string inBox = " JOIN box USING(id) WHERE east >= " + to_string(box.west) +
                              " AND west <= " + to_string(box.east) +
                              " AND north >= " + to_string(box.south) +
                              " AND south <= " + to_string(box.north);
    sqlite3_stmt* const query =
        peer.Prepare("SELECT type, label, points FROM line" + (box == gcWorldBox ? "" : inBox));
    mdb_ual_type_tag shape;
    std::size_t points = 0;
    for (auto _ : state) {
        for (points = 0; sqlite3_step(query) == SQLITE_ROW; points += shape.points.size()) {
            shape.type = sqlite3_column_int(query, 0);
            shape.label_ref = sqlite3_column_int(query, 1);
            const std::size_t size = sqlite3_column_bytes(query, 2);
            shape.points.resize(size / sizeof(scposn_type));
            // SQLite's pointer is good only until the next step, so the bytes are copied out.
            std::memcpy(shape.points.data(), sqlite3_column_blob(query, 2), size);
        }
        sqlite3_reset(query);
    }
    sqlite3_finalize(query);
    state.counters["points"] = points;
}

// Adds the blocks that malloc maps separately to those in its arena, since large buffers would be
// missed otherwise.
double HeapInUse() {
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

// Neither time nor memory may depend on the size of the city, once it fills the files' caches.
void Open(benchmark::State& state) {
    City_t city(state.range());
    for (auto _ : state) {
        Check(MDB_open(city.wa, "T", "", *city.host) == Status_t::Ok);
    }
    // Closing first keeps the tile that the loop left open out of the baseline. Both counters are
    // measured from that baseline, so bytes_all_read includes bytes_open.
    Check(MDB_close(city.wa) == Status_t::Ok);
    const double heapBefore = HeapInUse();
    Check(MDB_open(city.wa, "T", "", *city.host) == Status_t::Ok);
    state.counters["bytes_open"] = HeapInUse() - heapBefore;
    city.ForEachLine(gcWorldBox, [](const mdb_ual_type_tag&) {});
    state.counters["bytes_all_read"] = HeapInUse() - heapBefore;
}

BENCHMARK_CAPTURE(Engine, whole_level, gcWorldBox)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Sqlite, whole_level, gcWorldBox)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Engine, hundredth, cHundredth)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(Sqlite, hundredth, cHundredth)->Unit(benchmark::kMicrosecond);
BENCHMARK(Open)->Arg(16)->Arg(158)->Arg(316)->Unit(benchmark::kMicrosecond);

}  // namespace

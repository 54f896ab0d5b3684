// A database of 100,000 waypoints against its peers. Compare processor times:
//
// - Open should take no longer than SQLite needs to fill a table, a name index and an R*Tree with
//   the same rows, and under 2 kB a waypoint. Save should take at most half of that.
// - A box search with about 100 hits should take at most twice as long as in Boost's R-tree.
// - Saving 2,000 new geocaches, each with a file for its logs, should take at most twice as long as
//   writing the same files and waiting once for the disk.
// - Merging ten times the records should take at most fifteen times as long.
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <malloc.h>
#include <sqlite3.h>
#include <unistd.h>

#include <boost/geometry.hpp>
#include <boost/geometry/index/rtree.hpp>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>

#include "UDB/database/database_file.h"
#include "UDB/database/merge.h"
#include "plat/fs.h"
#include "plat/utf8.h"
#include "support/keep_pages.h"

using namespace udb;

namespace {

constexpr int cCount = 100'000;
// Positions run from 0 to this value both ways, so adding a window's side to a corner gives at
// most 103,162,000, far within 32 bits.
constexpr geo::Semicircle_t cSide = 100'000'000;  // of the square that they lie in
// A window covers (3,162,000 / 100,000,000)², about a thousandth of the square, so about 100 of
// the 100,000 waypoints lie in it. Change one of the three constants and the others must follow to
// keep that number.
constexpr geo::Semicircle_t cWindowSide = 3'162'000;

geo::Position_t AnyPosition(std::mt19937& random) {
    std::uniform_int_distribution within(0, cSide);
    return {within(random), within(random)};
}

// Databases of different seeds have the same names in different places.
Database_t Sample(int count, unsigned int seed = 1) {
    // A fixed seed makes the same places in each run, so that times can be compared.
    std::mt19937 random(seed);
    Database_t database(Name_t(), 32);
    for (int i = 0; i < count; ++i) {
        Waypoint_t waypoint(AnyPosition(random));
        waypoint.Description(L"A place that is worth a visit");
        // Altitudes go from 0 to 2999 and then start again: waypoint 3000 has 0.
        waypoint.Altitude(i % 3000 * 1.0);
        database.wpt_insert({Name_t(L"Place " + std::to_wstring(i) + L"."), {}}, waypoint);
    }
    return database;
}

// Made at the first call and then shared by the benchmarks, which is why it is const. Callers
// fetch it before their timed loops, so making it isn't timed unless a loop is the first to ask.
const Database_t& Large() {
    static const Database_t database = Sample(cCount);
    return database;
}

// A saved database in a folder of its own, which goes with the object. The folder is named after
// the process, so two objects that live at once would share it, and the first to go would delete
// the other's files.
class SampleFile_t {
public:
    explicit SampleFile_t(const Database_t& database = Large()) {
        // Must come before the save, which makes no folder for a document.
        std::filesystem::create_directory(mFolder);
        SaveDatabase(database, Path());
    }
    ~SampleFile_t() { std::filesystem::remove_all(mFolder); }

    const std::filesystem::path& Folder() const { return mFolder; }
    std::wstring Path() const { return plat::ReadableWide((mFolder / "data").string()); }

private:
    std::filesystem::path mFolder =
        std::filesystem::temp_directory_path() / ("database-benchmark-" + std::to_string(getpid()));
};

void FillSqlite(benchmark::State& state) {
    struct Row_t {
        std::string name;
        std::string description;
        const Waypoint_t* waypoint;
    };
    // The texts are converted before the loop, so that only SQLite's work is timed. The rows must
    // also outlive the statements, because SQLITE_STATIC lets SQLite use their strings without a
    // copy.
    std::vector<Row_t> rows;
    for (const auto& [key, waypoint] : Large().Waypoints()) {
        rows.push_back({plat::ReadableUtf8(key.Name().Str()),
                        plat::ReadableUtf8(waypoint.Description()), &waypoint});
    }
    sqlite3* peer = nullptr;
    sqlite3_open(":memory:", &peer);
    // Good for one iteration: in a second one the tables would exist already. Each repetition
    // enters the function again and gets a new database in memory.
    for (auto _ : state) {
        sqlite3_exec(peer,
                     "CREATE TABLE waypoint(name TEXT UNIQUE COLLATE NOCASE, lat, lon, description,"
                     "  altitude);"
                     "CREATE VIRTUAL TABLE place USING rtree_i32(id, south, north, west, east);"
                     "BEGIN",
                     nullptr, nullptr, nullptr);
        sqlite3_stmt* record = nullptr;
        sqlite3_stmt* place = nullptr;
        // Latitude and longitude are ?1 and ?2 in both statements, so that one loop can bind them
        // for both.
        sqlite3_prepare_v2(peer, "INSERT INTO waypoint VALUES(?3, ?1, ?2, ?4, ?5)", -1, &record,
                           nullptr);
        // A point is stored as a box without extent, hence each coordinate twice. The id is that
        // of the row inserted last, so the record has to be stepped before its place.
        sqlite3_prepare_v2(peer, "INSERT INTO place VALUES(last_insert_rowid(), ?1, ?1, ?2, ?2)",
                           -1, &place, nullptr);
        bool isSound = true;
        for (const Row_t& row : rows) {
            sqlite3_bind_text(record, 3, row.name.c_str(), -1, SQLITE_STATIC);
            sqlite3_bind_text(record, 4, row.description.c_str(), -1, SQLITE_STATIC);
            sqlite3_bind_double(record, 5, row.waypoint->Altitude().GetValue());
            for (sqlite3_stmt* insert : {record, place}) {
                sqlite3_bind_int(insert, 1, row.waypoint->Position().Lat());
                sqlite3_bind_int(insert, 2, row.waypoint->Position().Lon());
                // The step stands left of && so that it still runs after an earlier row has
                // failed.
                isSound = sqlite3_step(insert) == SQLITE_DONE && isSound;
                sqlite3_reset(insert);
            }
        }
        sqlite3_exec(peer, "COMMIT", nullptr, nullptr, nullptr);
        sqlite3_finalize(record);
        sqlite3_finalize(place);
        if (!isSound) {
            state.SkipWithError("SQLite refused a row");
        }
    }
    sqlite3_close(peer);
}

void Open(benchmark::State& state) {
    const SampleFile_t file;
    // Taken after the sample file is made, so that the shared database is not counted as memory of
    // the opened one.
    const std::size_t before = mallinfo2().uordblks;
    // Declared outside the loop to be still in memory when the counter below is worked out.
    std::unique_ptr<Database_t> database;
    for (auto _ : state) {
        database = OpenDatabase(file.Path());
    }
    state.counters["bytes a waypoint"] =
        double(mallinfo2().uordblks - before) / database->Waypoints().size();
}

void Save(benchmark::State& state) {
    // The constructor has saved here already, so the timed save replaces a file and is not the
    // first in its folder.
    const SampleFile_t file;
    for (auto _ : state) {
        SaveDatabase(Large(), file.Path());
    }
}

// The files of a database are new only once.
Database_t Caches() {
    Database_t database = Sample(2000);
    for (int i = 0; i < 2000; ++i) {
        // The name must be spelled as in Sample(), full stop included, because the result is used
        // without a check.
        const auto entry = database.wpt_find({Name_t(L"Place " + std::to_wstring(i) + L"."), {}});
        GeocacheData_t cache;
        for (int log = 0; log < 5; ++log) {
            cache.AddLog(
                {L"2019-05-01", L"Found it", {{L"1", L"Ann"}}, {{L"Thanks", L""}}, {}, {}});
        }
        Waypoint_t waypoint = entry->second;
        waypoint.GeocacheData(cache);
        database.wpt_update(entry->first, waypoint, false);
    }
    return database;
}

void SaveCaches(benchmark::State& state) {
    // An empty database makes the folder but no logs, so that the timed save is the first to write
    // them. The braces matter: with parentheses, C++ would read this as the declaration of a
    // function.
    const SampleFile_t file{Database_t()};
    const Database_t database = Caches();
    for (auto _ : state) {
        SaveDatabase(database, file.Path());
    }
}

// The peer of SaveCaches: it saves the same geocaches untimed, reads all files back into memory,
// and then times writing them under new names.
void WriteFilesOfCaches(benchmark::State& state) {
    const SampleFile_t file(Caches());
    // Filled completely before the first write, so the walk through the folder can't meet the
    // copies.
    std::map<std::filesystem::path, std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(file.Folder())) {
        if (entry.is_regular_file()) {
            plat::fs::ReadFile(entry.path(), files[entry.path().string() + " again"]);
        }
    }
    const int folder = open(file.Folder().c_str(), O_RDONLY | O_DIRECTORY);
    for (auto _ : state) {
        for (const auto& [path, content] : files) {
            // The stream is a temporary, so it is closed at the end of this statement, before the
            // sync.
            std::ofstream(path, std::ios::binary) << content;
        }
        // One wait for the whole file system that holds the folder, instead of one for each file.
        syncfs(folder);
    }
    close(folder);
}

template <typename Find>
void SearchWindows(benchmark::State& state, Find find) {
    // Both searches start from the same seed and so ask for the same windows in the same order.
    std::mt19937 random(2);
    double hits = 0;
    for (auto _ : state) {
        const geo::Position_t corner = AnyPosition(random);
        hits += find(geo::Box_t({corner.Lat() + cWindowSide, corner.Lon() + cWindowSide}, corner))
                    .size();
    }
    // The library divides the sum by the number of iterations, which gives hits a search.
    state.counters["hits"] = {hits, benchmark::Counter::kAvgIterations};
}

void Search(benchmark::State& state) {
    const Database_t& database = Large();
    SearchWindows(state, [&](const geo::Box_t& box) { return database.wpt_find(box, Filter_t()); });
}

void SearchBoost(benchmark::State& state) {
    namespace bg = boost::geometry;
    using Point_t = bg::model::point<double, 2, bg::cs::cartesian>;
    using Entry_t = std::pair<Point_t, const WaypointId_t*>;
    const auto pointOf = [](const geo::Position_t& at) { return Point_t(at.Lat(), at.Lon()); };
    bg::index::rtree<Entry_t, bg::index::quadratic<8, 4>> tree;
    for (const auto& [key, waypoint] : Large().Waypoints()) {
        // The entries point at keys of the shared database, which outlives the tree.
        tree.insert({pointOf(waypoint.Position()), &key});
    }
    SearchWindows(state, [&](const geo::Box_t& box) {
        std::vector<Entry_t> found;
        tree.query(bg::index::intersects(bg::model::box(pointOf(box.SW()), pointOf(box.NE()))),
                   std::back_inserter(found));
        // Copying and sorting the ids is part of the peer's time.
        std::set<WaypointId_t> keys;
        for (const Entry_t& entry : found) {
            keys.insert(*entry.second);
        }
        return keys;
    });
}

// Half of the source's names are taken by other waypoints.
void Merge(benchmark::State& state) {
    // With 100,000 the source has places 0 to 99,999 and the destination 0 to 49,999, elsewhere
    // because of the other seed.
    Database_t source = Sample(state.range(), 1);
    Database_t destination = Sample(state.range() / 2, 2);
    for (auto _ : state) {
        MergeDatabase(source, destination, true);
    }
    state.counters["waypoints"] = destination.Waypoints().size();
}

// One iteration a run, because several loops change what they work on: a merge fills its
// destination, a save makes its files. The five repetitions each set everything up again.
void FiveTimes(benchmark::internal::Benchmark* run) {
    run->Iterations(1)->Repetitions(5)->DisplayAggregatesOnly()->Unit(benchmark::kMillisecond);
}

BENCHMARK(FillSqlite)->Apply(FiveTimes);
BENCHMARK(Open)->Apply(FiveTimes);
BENCHMARK(Save)->Apply(FiveTimes);
BENCHMARK(WriteFilesOfCaches)->Apply(FiveTimes);
BENCHMARK(SaveCaches)->Apply(FiveTimes);
BENCHMARK(SearchBoost)->Unit(benchmark::kMicrosecond);
BENCHMARK(Search)->Unit(benchmark::kMicrosecond);
// Runs with 10,000 and 100,000 waypoints, to show how the time grows over a factor of ten.
BENCHMARK(Merge)->Setup(KeepPages)->Arg(cCount / 10)->Arg(cCount)->Apply(FiveTimes);

}  // namespace

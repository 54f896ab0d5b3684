// Types street names letter by letter: each keystroke is a nearest search and 19 steps. The peer is
// SQLite with the same names in an indexed table. Then looks for a house number in tiles of two
// sizes. Times are the processor's.
#include <malloc.h>
#include <sqlite3.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <random>

#include "UNT/index/address/product_search.h"
#include "UNT/index/spell/streets.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"
#include "support/print_time.h"

namespace {

using namespace unt;
using Names_t = std::vector<std::string>;

// cListed has to equal the LIMIT in the peer's query, or the two sums of letters differ and
// MeasureTyping ends the program.
constexpr int cMaps = 200, cListed = 20, cTypedNames = 2000;

// The condition is evaluated in builds with NDEBUG too, unlike that of assert, so calls with
// effects, such as opening the index, can stand inside it.
void Check(bool condition) {
    if (!condition) {
        std::fputs("a call failed\n", stderr);
        std::exit(1);
    }
}

// The best of three runs, in microseconds for each of `count`.
template <typename Work>
double Measure(std::size_t count, Work work) {
    double best = 1e300;
    for (int run = 0; run < 3; ++run) {
        // The work runs three times and has to start afresh each time, which is why the lambdas
        // that add up letters first set their sum to 0.
        const std::clock_t start = std::clock();
        work();
        // The product is a double from the start, so no division drops a fraction. At a million
        // ticks a second, 50,000 ticks for 2000 items make 25 microseconds each.
        best = std::min(best, 1e6 * (std::clock() - start) / CLOCKS_PER_SEC / count);
    }
    return best;
}

// One in four occurs again in other maps.
Names_t RandomNames(int count, std::mt19937& random) {
    Names_t names;
    while (std::ssize(names) < count) {
        std::string name(6 + random() % 9, ' ');
        for (char& letter : name) {
            letter = 'A' + random() % 26;
        }
        // Such a name gets two to five copies side by side. RecipeOf gives neighbours to different
        // maps, so the copies of one draw do not meet in one map.
        names.insert(names.end(), random() % 4 == 0 ? 2 + random() % 4 : 1, name);
    }
    // The last draw can overshoot the count by up to four copies.
    names.resize(count);
    return names;
}

// Deals the names out in turn: name i goes to map i % cMaps, so name 405 is in T5, whose id is 6.
// TypeInPeer stores the same remainder with its rows.
std::string RecipeOf(const Names_t& names) {
    std::string recipe = "sort I order=\"A B C D E F G H I J K L M N O P Q R S T U V W X Y Z\"\n";
    for (int map = 0; map < cMaps; ++map) {
        recipe += "tile T" + std::to_string(map) + " id=" + std::to_string(map + 1) + "\n";
        for (std::size_t i = map; i < names.size(); i += cMaps) {
            recipe += "street " + names[i] + "\n";
        }
    }
    return recipe + "index I groups accelerator=3";
}

// Both add up the lengths of what they list.
double TypeInIndex(MDB_mdr_work_area_type& index, const Names_t& keystrokes, std::size_t& letters) {
    return Measure(keystrokes.size(), [&] {
        MDB_mdr_street_sws_type search;
        letters = 0;
        for (const std::string& text : keystrokes) {
            search.txt_elem_cnt = text.size();
            Status_t status = MDB_mdr_splfnd_nrst_street(index, text, search);
            // The nearest search has already found the first name, so the count starts at 1.
            for (int listed = 1; status == Status_t::Ok; ++listed) {
                letters += search.name.size();
                // After the twentieth name the status becomes NotFound without a further step, as
                // if the names had run out. Whatever else ends the loop is then a failure for the
                // Check below.
                status = listed < cListed ? MDB_mdr_splfnd_nxt_street(index, search)
                                          : Status_t::NotFound;
            }
            Check(status == Status_t::NotFound);
        }
    });
}

double TypeInPeer(const std::filesystem::path& file, const Names_t& names,
                  const Names_t& keystrokes, std::size_t& letters) {
    sqlite3* database = nullptr;
    sqlite3_stmt* statement = nullptr;
    const auto run = [&](const char* sql) {
        Check(sqlite3_exec(database, sql, nullptr, nullptr, nullptr) == SQLITE_OK);
    };
    Check(sqlite3_open(file.c_str(), &database) == SQLITE_OK);
    run("CREATE TABLE streets (name TEXT, map INTEGER); BEGIN");
    sqlite3_prepare_v2(database, "INSERT INTO streets VALUES (?, ?)", -1, &statement, nullptr);
    for (std::size_t i = 0; i < names.size(); ++i) {
        // With SQLITE_STATIC SQLite keeps the pointer and makes no copy, so the string has to stay
        // as it is until the step is done.
        sqlite3_bind_text(statement, 1, names[i].c_str(), -1, SQLITE_STATIC);
        sqlite3_bind_int(statement, 2, i % cMaps);
        Check(sqlite3_step(statement) == SQLITE_DONE);
        // A statement that has been stepped must be reset before it can take new values.
        sqlite3_reset(statement);
    }
    sqlite3_finalize(statement);
    // Building the index after the rows are in sorts them once instead of updating it with each
    // insert. The second BEGIN puts all the queries into one transaction, which spares a lock and
    // unlock of the file for each; closing the database ends it.
    run("CREATE INDEX by_name ON streets (name); COMMIT; BEGIN");
    // There is no test for a common beginning: the list goes on past the typed letters, as the
    // steps in the index do. DISTINCT is needed because a name can be in several maps, and would
    // otherwise use up several of the 20 places.
    sqlite3_prepare_v2(database,
                       "SELECT DISTINCT name FROM streets WHERE name >= ? ORDER BY name LIMIT 20",
                       -1, &statement, nullptr);
    const double time = Measure(keystrokes.size(), [&] {
        letters = 0;
        for (const std::string& text : keystrokes) {
            sqlite3_bind_text(statement, 1, text.c_str(), -1, SQLITE_STATIC);
            while (sqlite3_step(statement) == SQLITE_ROW) {
                letters += sqlite3_column_bytes(statement, 0);
            }
            sqlite3_reset(statement);
        }
    });
    // sqlite3_close refuses to close while a statement is left, so this comes first.
    sqlite3_finalize(statement);
    sqlite3_close(database);
    return time;
}

void MeasureTyping(const std::filesystem::path& folder, int count) {
    std::mt19937 random(1);
    const Names_t names = RandomNames(count, random);
    Names_t keystrokes;
    for (int i = 0; i < cTypedNames; ++i) {
        const std::string& name = names[random() % names.size()];
        // A name of six letters gives six keystrokes, from its first letter alone to the whole
        // name.
        for (std::size_t length = 1; length <= name.size(); ++length) {
            keystrokes.push_back(name.substr(0, length));
        }
    }
    map_writer::WriteFiles(RecipeOf(names), folder);
    FolderHost_t host(folder);
    MDB_mdr_work_area_type index;
    const std::size_t heap = mallinfo2().uordblks;
    const double opening = Measure(100, [&] {
        // The last of these openings stays in use for the searches below.
        for (int i = 0; i < 100; ++i) {
            Check(MDB_mdr_open(index, "I", "I", host) == Status_t::Ok);
        }
    });
    std::size_t ours = 0, theirs = 0;
    const double time = TypeInIndex(index, keystrokes, ours);
    // Taken before the peer runs, so that SQLite's memory is not counted. It includes what the
    // searches have left allocated.
    const std::size_t memory = mallinfo2().uordblks - heap;
    const double peer = TypeInPeer(folder / "peer.db", names, keystrokes, theirs);
    // Equal sums show that both listed names of the same total length. Typing must also get by on
    // the index alone, without opening a map.
    Check(ours == theirs && host.OpenedMaps() == 0);
    PrintTime("Keystroke/" + std::to_string(count), time / 1000);
    PrintTime("KeystrokeInSqlite/" + std::to_string(count), peer / 1000);
    PrintTime("Opening/" + std::to_string(count), opening / 1000);
    std::printf("An open index took %zu kB of memory\n", memory / 1024);
}

double FindHouse(FolderHost_t& host) {
    MDB_mdr_work_area_type index;
    MDB_mdr_street_sws_type street;
    street.txt_elem_cnt = 5;
    StreetMatches_t matches;
    std::vector<MDB_mdr_ainfo_type> results(50);
    Check(MDB_mdr_open(index, "I", "", host) == Status_t::Ok &&
          MDB_mdr_splfnd_nrst_street(index, "MAIN", street) == Status_t::Ok);
    return Measure(2000, [&] {
        for (int i = 0; i < 2000; ++i) {
            // Only MAIN has a number 15, as the other roads end at 9, so the result also shows
            // that the right street was searched.
            Check(MDB_mdr_get_street_mtch_list(index, street.rec_idx, {}, 1, matches) ==
                      Status_t::Ok &&
                  MDB_mdr_adr_srch(index, matches, "15", {}, gcNone, results) == Status_t::Ok &&
                  results[0].ainfo.number == 15);
        }
    });
}

// From files with their caches of twelve pages, and from memory.
void MeasureAddress(const std::filesystem::path& folder, int roads) {
    std::mt19937 random(2);
    std::string recipe = "tile T\nroad 6 label=MAIN numbers=1-99/2-98 0,-10 1000,-10\n";
    for (int i = 0; const std::string& name : RandomNames(roads, random)) {
        const std::string north = std::to_string(i);
        // A new region starts with each hundredth road, so 10,000 roads make 100 regions. The
        // increment waits until here because `north` needs the old value.
        recipe += std::string(i++ % 100 == 0 ? "region\n" : "") + "road 6 label=" + name +
                  " numbers=1-9/2-8 0," + north + " 90," + north + "\n";
    }
    // This line also writes the files, so it has to come before the host that reads them from the
    // folder.
    FolderHost_t memory(map_writer::WriteFiles(recipe + "index I groups", folder), 1 << 24);
    FolderHost_t files(folder);
    PrintTime("HouseNumber/" + std::to_string(roads), FindHouse(files) / 1000);
    PrintTime("HouseNumberFromMemory/" + std::to_string(roads), FindHouse(memory) / 1000);
}

}  // namespace

int main() {
    // The process id keeps two runs at the same time out of each other's files.
    const auto folder =
        std::filesystem::temp_directory_path() / ("index_benchmark" + std::to_string(getpid()));
    // Each size has its own folder, since CREATE TABLE fails on a peer.db that already has the
    // table.
    MeasureTyping(folder / "small", 10'000);
    MeasureTyping(folder / "large", 1'000'000);
    MeasureAddress(folder / "village", 100);
    MeasureAddress(folder / "city", 10'000);
    std::filesystem::remove_all(folder);
}

// Trims a search index to all of its maps. The measure is a plain pass that reads each record and
// its name once through the engine; the estimate of the size is measured by the trim. Then makes
// city indexes of trimmed ones, whose names come from the maps of an installed product. Times are
// the processor's.
#include <malloc.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <random>

#include "MIC/MD2/builder.h"
#include "MIC/MDR/trimmer.h"
#include "MPL/search/map_directory.h"
#include "MPL/sources/maps_database_bundle.h"
#include "MPL/testing.h"
#include "UNT/index/file/street_lists.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"
#include "support/print_time.h"

namespace {

using namespace unt;
using Index_t = MDB_mdr_work_area_type;

// Ends the program at the first failed call, so no time is printed for work that went wrong.
void Check(bool condition) {
    if (!condition) {
        std::fputs("a call failed\n", stderr);
        std::exit(1);
    }
}

// The best of three runs, in milliseconds.
template <typename Work>
double Measure(Work work) {
    // Larger than any run, so the first one replaces it. The best run is the one least disturbed
    // by the rest of the system.
    double best = 1e300;
    for (int run = 0; run < 3; ++run) {
        const std::clock_t start = std::clock();
        work();
        best = std::min(best, 1e3 * (std::clock() - start) / CLOCKS_PER_SEC);
    }
    return best;
}

constexpr char cSort[] = "sort I order=\"_ A B C D E F G H I J K L M N O P Q R S T U V W X Y Z\"\n";

// Each map has a state with four towns, and one street in four is in another map too. In a product
// each is a region.
std::string TilesOf(int streets, int maps, bool areRegions = false) {
    // The seed is fixed, and the standard lays down the numbers of mt19937, so each run of the
    // benchmark measures the same names.
    std::mt19937 random(1);
    std::string recipe, last;
    for (int map = 0; map < maps; ++map) {
        const std::string number = std::to_string(map);
        // Ids count from 1, as AllOf() counts them, and each map gets a region of its own when the
        // recipe is for a product.
        recipe += (areRegions ? "leaf " + std::to_string(map + 1) + "\n" : "") + "tile T" + number +
                  " id=" + std::to_string(map + 1) + "\npoint 1 0,0\nnation LAND\nstate S" +
                  number + " nation=1\n";
        for (const char* town : {"ABBOT", "BOLD", "CRAMP", "DELL"}) {
            recipe += std::string("town ") + town + " state=1\n";
        }
        // Rounds down: 1,000,000 streets in 2000 maps are 500 each.
        for (int street = 0; street < streets / maps; ++street) {
            // With a remainder of 0 the name before is used again, with a town drawn anew. It
            // outlives the loop over the maps, so the first street of a map can repeat the last
            // one of the map before. New names have 6 to 14 letters.
            if (last.empty() || random() % 4 != 0) {
                last.assign(6 + random() % 9, ' ');
                for (char& letter : last) {
                    letter = static_cast<char>('A' + random() % 26);
                }
            }
            recipe += "street " + last + " town=" + std::to_string(1 + random() % 4) + "\n";
        }
    }
    return recipe;
}

template <typename Record>
void ReadAll(Index_t& index, const Table_t& table,
             Status_t (*get)(const Index_t&, Record&, std::uint32_t)) {
    std::string name;
    // Records are numbered from 1, so the last is cnt itself.
    for (std::uint32_t number = 1; number <= table.cnt; ++number) {
        Record record;
        Check(get(index, record, number) == Status_t::Ok &&
              ReadName(index, record, name) == Status_t::Ok);
    }
}

// Their records may refer to those of another table.
void ReadStreets(Index_t& index, PlaceKind_t kind) {
    std::string name;
    StreetList_t list;
    list.place.csc_kind = kind;
    for (std::uint32_t number = 1; number <= StreetTable(index, kind).cnt; ++number) {
        MDB_mdr_ustreet_type street;
        Check(MDB_mdr_get_lloc_rec(index, list, number, street) == Status_t::Ok &&
              ReadName(index, street, name) == Status_t::Ok);
    }
}

void ReadPlainly(Index_t& index) {
    ReadAll(index, index.cities, MDB_mdr_get_city);
    for (const auto kind :
         {PlaceKind_t::None, PlaceKind_t::City, PlaceKind_t::State, PlaceKind_t::Country}) {
        ReadStreets(index, kind);
    }
    ReadAll(index, index.state_spl, MDB_mdr_get_state_alpha_spl);
    ReadAll(index, index.cntry_spl, MDB_mdr_get_cntry_alpha_spl);
}

std::vector<mic::TileId_t> AllOf(int maps) {
    std::vector<mic::TileId_t> ids;
    for (int map = 1; map <= maps; ++map) {
        ids.push_back(mic::TileId_t(map));
    }
    return ids;
}

std::string NameOf(int streets, int maps, int version) {
    return std::to_string(streets) + " streets in " + std::to_string(maps) + " maps, version " +
           std::to_string(version);
}

void MeasureTrim(const std::filesystem::path& folder, int streets, int maps, int version = 1) {
    map_writer::WriteFiles(
        cSort + TilesOf(streets, maps) + "index I accelerator=4 version=" + std::to_string(version),
        folder);
    // Gives memory that was freed after writing the files back to the system before the
    // measurements begin.
    malloc_trim(0);
    FolderHost_t host(folder);
    Index_t index;
    Check(MDB_mdr_open(index, "I", "I", host) == Status_t::Ok);
    const std::vector<mic::TileId_t> ids = AllOf(maps);
    const double pass = Measure([&] { ReadPlainly(index); });
    std::size_t heap = 0;
    const double trim = Measure([&] {
        // Taken anew in each run. The callback looks at the heap whenever the trim reports
        // progress, so the figure is the highest growth seen at those moments, over the three
        // runs.
        const std::size_t before = mallinfo2().uordblks;
        mdr::Trimmer_t(index).TrimMdr((folder / "new.MDR").wstring(), ids, [&](unsigned char) {
            heap = std::max(heap, mallinfo2().uordblks - before);
            return true;
        });
    });
    const double estimate = Measure([&] { mdr::Trimmer_t(index).EstimateSize(ids); });
    const std::string name = NameOf(streets, maps, version);
    PrintTime("Trim/" + name, trim);
    PrintTime("PlainPass/" + name, pass);
    PrintTime("Estimate/" + name, estimate);
    std::printf("Trimming took %zu kB of memory\n", heap / 1024);
}

void MeasureCityIndex(int streets, int maps, int version) {
    const mpl::testing::MadeFamily_t family(
        mpl::testing::gcProduct + TilesOf(streets, maps, true) +
        "directory\nindex I version=" + std::to_string(version) + "\n" + cSort);
    const std::filesystem::path folder = family.folder / "trimmed";
    std::filesystem::create_directory(folder);
    {
        // This trim is preparation and isn't timed; the three runs below build from the one
        // trimmed index.
        const auto whole = mpl::MapDirectory(family.id);
        mdr::Trimmer_t(whole->WorkArea()).TrimMdr((folder / "I.MDR").wstring(), AllOf(maps));
    }
    for (const auto& [path, bytes] : family.made.files) {
        // Puts the sort file beside the trimmed index, in the folder from which both are opened
        // below.
        if (path.ends_with("I.SRT")) {
            std::ofstream(folder / "I.SRT", std::ios::binary) << bytes;
        }
    }
    // Opens the trimmed index from its folder, yet under the family's id, by which the installed
    // maps that give the names are found.
    const mpl::MapsDatabase_t files(new mpl::MapsDatabaseBundle_t(folder.wstring() + L"/"));
    const mpl::MapDirectory_t index(family.id, files, L"I");
    PrintTime("CityIndex/" + NameOf(streets, maps, version), Measure([&] {
                  md2::builder_t(index.WorkArea()).build((folder / "I.MD2").wstring());
              }));
    std::filesystem::remove_all(folder);
}

}  // namespace

int main() {
    for (const int version : {1, 2}) {
        MeasureCityIndex(200'000, 20, version);
        MeasureCityIndex(200'000, 200, version);
    }
    // The process id keeps runs at the same time out of each other's folders.
    const auto folder =
        std::filesystem::temp_directory_path() / ("trim_benchmark" + std::to_string(getpid()));
    // The first two differ in streets alone, 500,000 against 1,000,000, and show how the time
    // grows with them. The third has as many streets as the second but in 2000 maps, thus 500 and
    // not 50,000 in each. The last two repeat the second and third with version 2.
    MeasureTrim(folder / "half", 500'000, 20);
    MeasureTrim(folder / "whole", 1'000'000, 20);
    MeasureTrim(folder / "many", 1'000'000, 2000);
    MeasureTrim(folder / "version2", 1'000'000, 20, 2);
    MeasureTrim(folder / "manyOfVersion2", 1'000'000, 2000, 2);
    std::filesystem::remove_all(folder);
}

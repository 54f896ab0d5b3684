// Takes trips through a made country with irregular roads, and prints a table: how much longer they
// are than the best, and whether a wish was broken in vain. The peer is Dijkstra's algorithm on a
// graph in memory. Times are the processor's.
//
// `country_benchmark 1000` makes it 1000 km wide; `country_benchmark 1000 split` leaves nothing
// between its halves, so that no trip from one to the other has a way.
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "RTE/calculation/country_trips.h"
#include "support/map_writer/map_writer.h"
#include "support/print_time.h"

namespace {

using namespace unt;
using testing::CountryTrips_t;
namespace fs = std::filesystem;

constexpr int gcTrips = 30;
constexpr int gcUsualSide = 200, gcTileSide = 25;  // km
constexpr double gcLengths[] = {1, 10, 100, 300, 1000};
constexpr double gcPrinted = 100;  // the length that ./bench shows
constexpr double gcMuch = 0.2;

double Milliseconds(const auto& work) {
    const std::clock_t start = std::clock();
    work();
    return 1000.0 * (std::clock() - start) / CLOCKS_PER_SEC;
}

struct Row_t {
    int found = 0, unreachable = 0, lost = 0, long_ways = 0, brokenInVain = 0;
    double worst = 0;
    std::vector<double> ours, peers;
};

Row_t Run(CountryTrips_t& trips, const testing::TripKind_t& kind, double leastKm, double mostKm) {
    Row_t row;
    for (int i = 0; i < gcTrips; ++i) {
        CountryTrips_t::Trip_t trip = trips.Choose(leastKm, mostKm);
        row.peers.push_back(Milliseconds([&] { trips.FindLeast(kind, trip); }));
        row.ours.push_back(Milliseconds([&] { trips.Take(kind, trip); }));
        if (!trip.least) {
            ++row.unreachable;
        } else if (trip.code != RouteCode_t::Ok) {
            ++row.lost;
        } else {
            ++row.found;
            row.worst = std::max(row.worst, trip.Excess());
            row.long_ways += trip.Excess() > gcMuch;
            row.brokenInVain += trip.hasBrokenWish;
        }
    }
    std::ranges::sort(row.ours);
    std::ranges::sort(row.peers);
    return row;
}

}  // namespace

int main(int argc, char** argv) {
    const int side = argc > 1 ? std::max(std::atoi(argv[1]), gcTileSide) : gcUsualSide;
    const bool isSplit = argc > 2 && argv[2] == std::string("split");
    const fs::path folder = fs::temp_directory_path() / ("country-" + std::to_string(getpid()));
    map_writer::Country_t country({.side = side, .tileSide = gcTileSide, .isSplit = isSplit});
    for (const std::string& recipe : country.Recipes("format=2 edgelevel=2")) {
        map_writer::WriteFiles(recipe, folder);
    }
    FolderHost_t host(folder);
    CountryTrips_t trips(country, host);
    std::vector<std::pair<std::string, double>> times;
    std::printf(
        "| Trip | km | Found | No way | Lost | Over 20 %% longer | Worst %% | Wish broken in vain "
        "| "
        "ms, median / longest | Dijkstra |\n|---|---|---|---|---|---|---|---|---|---|\n");
    for (const testing::TripKind_t& kind : testing::gcTripKinds) {
        for (std::size_t i = 1; i < std::size(gcLengths) && gcLengths[i - 1] < side; ++i) {
            const Row_t row = Run(trips, kind, gcLengths[i - 1], gcLengths[i]);
            std::printf(
                "| %s | %.0f to %.0f | %d | %d | %d | %d | %.0f | %d | %.0f / %.0f | %.0f |\n",
                kind.name, gcLengths[i - 1], gcLengths[i], row.found, row.unreachable, row.lost,
                row.long_ways, 100 * row.worst, row.brokenInVain, row.ours[gcTrips / 2],
                row.ours.back(), row.peers[gcTrips / 2]);
            std::fflush(stdout);
            if (gcLengths[i] == gcPrinted) {
                times.emplace_back(std::string("Trip/") + kind.name, row.ours[gcTrips / 2]);
                times.emplace_back(std::string("Dijkstra/") + kind.name, row.peers[gcTrips / 2]);
            }
        }
    }
    fs::remove_all(folder);
    for (const auto& [name, milliseconds] : times) {
        PrintTime(name, milliseconds);
    }
}

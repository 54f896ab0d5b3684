/*
 * Tests the Loran grid by way of texts: Descriptor writes a place as a chain number, two stations
 * and two times, and the constructor of Position_t reads such a text back. The first two tests go
 * through the table of chains, so that a chain added there is tested too. The others use fixed
 * cases: what a text looks like, why one is refused and how missing stations are replaced.
 */
#include "GEO/grids/loran_td.h"

#include <gtest/gtest.h>

#include <cmath>

#include "GEO/testing.h"
#include "WIN/resource.h"

namespace {

using geo::LoranChainType_t;
using geo::LoranStationType_t;
using geo::LoranTD_t;
using geo::Position_t;
using geo::testing::At;

// The texts below show it as 9960. It has the stations W to Z but no V.
constexpr LoranChainType_t cNortheastUsa{27};

// In the order of the enumeration, since the map is sorted by its keys.
std::vector<LoranStationType_t> StationsOf(LoranChainType_t chain) {
    std::vector<LoranStationType_t> stations;
    for (const auto& [station, name] : geo::StationNames()) {
        if (LoranTD_t::SecondaryStationExists(chain, station)) {
            stations.push_back(station);
        }
    }
    return stations;
}

// The first time of the text.
double TimeAt(const Position_t& place, LoranChainType_t chain, LoranStationType_t station) {
    // The same station twice, so that one is enough, and no offsets, so that the bare time is
    // written.
    const LoranTD_t grid(chain, station, station, 0, 0);
    const std::wstring text = place.Descriptor(geo::WGS84(), grid).text;
    // Four digits, two letters and three spaces make nine characters, as in "9960 W W ". std::stod
    // stops at the space after the first time.
    return std::stod(text.substr(9));
}

// A secondary sends a round number of microseconds after it has heard the master. So a time that is
// not round at its own place shows a wrong coordinate.
TEST(LoranTD, HasItsStationsWhereTheyAre) {
    int stations = 0;
    for (const auto& [chain, number] : geo::ChainNumbers()) {
        for (const LoranStationType_t station : StationsOf(chain)) {
            ++stations;
            const double time =
                TimeAt(LoranTD_t::SecondaryPosition(chain, station), chain, station);
            if (number != 6780) {  // whose delays are 12700 and 25300
                // The remainder lies between -250 and 250, so a time may miss a multiple of 500 on
                // either side: 13900 gives -100 and passes. 12700 would give 200.
                EXPECT_GT(111, std::abs(std::remainder(time, 500)))
                    << number << ' ' << static_cast<int>(station);
            }
        }
    }
    // Without this count the loop would not notice a station dropped from the table.
    EXPECT_EQ(93, stations);
    const double delays[] = {11000, 25000, 39000, 54000};
    for (int i = 0; i < 4; ++i) {
        // Begins at 1, which is W, since this chain has no V.
        const LoranStationType_t station{i + 1};
        EXPECT_NEAR(
            delays[i],
            TimeAt(LoranTD_t::SecondaryPosition(cNortheastUsa, station), cNortheastUsa, station),
            3);
    }
}

TEST(LoranTD, ReadsItsOwnTextsAmongItsStations) {
    for (const auto& [chain, number] : geo::ChainNumbers()) {
        const auto stations = StationsOf(chain);
        // Needs two stations in each chain. The offsets are not zero, so that reading must take
        // off what writing added.
        const LoranTD_t grid(chain, stations[0], stations[1], 10, -5);
        // Between the master and the middle of the two others.
        const Position_t a = LoranTD_t::SecondaryPosition(chain, stations[0]);
        const Position_t b = LoranTD_t::SecondaryPosition(chain, stations[1]);
        const Position_t master = LoranTD_t::MasterPosition(chain);
        // The sum of two vectors of equal length points midway between them; halving it would not
        // change the direction.
        const auto middle = [](const Position_t& from, const Position_t& to) {
            const glo::Vector3_t u = from.Cartesian();
            const glo::Vector3_t v = to.Cartesian();
            return Position_t(glo::Vector3_t{u.x + v.x, u.y + v.y, u.z + v.z});
        };
        const Position_t place = middle(master, middle(a, b));
        const std::wstring text = place.Descriptor(geo::WGS84(), grid).text;
        // Texts keep tenths of a microsecond, in which a signal travels some 30 m, so the place
        // comes back only roughly.
        EXPECT_LT(geo::Distance(place, Position_t({text, {}}, geo::WGS84(), grid)), 200)
            << number << testing::PrintToString(text);
    }
}

TEST(LoranTD, WritesAndReadsTexts) {
    const Position_t place = At(42, -71);
    const LoranTD_t grid(cNortheastUsa, LoranStationType_t::W, LoranStationType_t::X, 0, 0);
    const LoranTD_t shifted(cNortheastUsa, LoranStationType_t::W, LoranStationType_t::X, 10, -5);
    EXPECT_EQ(L"9960 W X 14134.8 25743.3", place.Descriptor(geo::WGS84(), grid).text);
    EXPECT_EQ(L"9960 W X 14144.8 25738.3", place.Descriptor(geo::WGS84(), shifted).text);

    // In the order of the parts of a text: the chain, the stations, the times. A missing part
    // brings the same message as a wrong one for the chain and the stations, and small letters are
    // refused.
    const struct {
        const wchar_t* key;
        const wchar_t* text;
    } cases[] = {
        {L"IDS_GEO_263", L""},
        {L"IDS_GEO_263", L"9940 W X 14134.8 25743.3"},
        {L"IDS_GEO_264", L"9960 w X 14134.8 25743.3"},
        {L"IDS_GEO_264", L"9960 W"},
        {L"IDS_GEO_150", L"9960 W X"},
        {L"IDS_GEO_153", L"9960 W X 1 -2"},
    };
    for (const auto& c : cases) {
        try {
            Position_t({c.text, {}}, geo::WGS84(), grid);
            ADD_FAILURE() << testing::PrintToString(c.text);
        } catch (const base::except::InvalidUserInput_t& error) {
            EXPECT_EQ(win::ResourceString(L"geo", c.key, __FILE__, __LINE__), error.Message());
        }
    }
    // The constructor accepts a station that the chain lacks; only writing throws.
    const LoranTD_t withoutStation(cNortheastUsa, LoranStationType_t::V, LoranStationType_t::X, 0,
                                   0);
    EXPECT_THROW(place.Descriptor(geo::WGS84(), withoutStation), base::except::OutOfRange_t);
    // 30 and 5 are the first values past the last chain and the last station.
    EXPECT_THROW(LoranTD_t::ChainNumber(LoranChainType_t(30)), geo::ChainNumberNotFound_t);
    EXPECT_THROW(LoranTD_t::StationName(LoranStationType_t(5)), geo::StationNameNotFound_t);
}

TEST(LoranTD, ChoosesStationsThatExist) {
    using enum LoranStationType_t;
    // A replacement must not repeat the other station: V beside X becomes W, but V beside W
    // becomes X. Chain 24 has a V, which therefore stays.
    const struct {
        int chain;
        LoranStationType_t first, second;
        LoranStationType_t newFirst, newSecond;
    } cases[] = {
        {27, V, X, W, X}, {27, V, W, X, W}, {27, Y, Z, Y, Z}, {0, Z, Y, W, X}, {24, V, Z, V, Z},
    };
    // A copy, since the call below changes both stations in place.
    for (auto c : cases) {
        const bool isGood = c.first == c.newFirst && c.second == c.newSecond;
        EXPECT_EQ(isGood,
                  geo::GEO_vldt_scndry_td_stns(LoranChainType_t(c.chain), c.first, c.second));
        EXPECT_EQ(c.newFirst, c.first);
        EXPECT_EQ(c.newSecond, c.second);
    }
}

}  // namespace

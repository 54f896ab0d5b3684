// Routes through networks that are too large to think through, seen through `probe`.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

#include "RTE/assembly/random_network.h"
#include "UNT/road/graph/testing.h"
#include "support/map_writer/map_writer.h"
#include "support/probe.h"

namespace {

using unt::CostType_t;
using unt::testing::Network_t;

struct Trip_t {
    int from, to;
    std::string settings;
};

// The first line of an answer fills the numbers, in the order in which Find reads them; the lines
// after it give the junctions. A code of 0 means that a route was found.
struct Answer_t {
    int code = 0, attempts = 0;
    unsigned relaxed = 0, cost = 0, metres = 0, seconds = 0, gaps = 0;
    std::vector<std::string> junctions;
};

// Make has to come before Find, and with the same network: it writes the map that the probe reads,
// and fills the names by which Find turns positions back into junctions.
class Networks : public testing::Test {
protected:
    void Make(const Network_t& network, const std::string& form) {
        // One test makes many networks in the same folder, so files of an earlier one must not
        // stay beside the new ones.
        std::filesystem::remove_all(mFolder);
        map_writer::WriteFiles(network.Recipe(form), mFolder);
        mNames.clear();
        for (int junction = 0; junction < network.Size(); ++junction) {
            mNames[PosOf(network, junction)] = Network_t::Name(junction);
        }
    }

    std::vector<Answer_t> Find(const Network_t& network, const std::vector<Trip_t>& trips) {
        std::vector<std::string> commands;
        for (const Trip_t& trip : trips) {
            commands.push_back("route find " + mFolder + " " + PosOf(network, trip.from) + " " +
                               PosOf(network, trip.to) + " exact " + trip.settings);
        }
        std::vector<Answer_t> answers;
        std::istringstream lines(ProbeAnswers(commands));
        for (std::string line; std::getline(lines, line);) {
            // A junction's line is known by the comma in its position, which stands behind the
            // last tab. It belongs to the answer begun last, so the numbers of a trip have to come
            // before its junctions.
            if (const std::size_t comma = line.find(','); comma != line.npos) {
                AddJunction(line.substr(line.rfind('\t') + 1), answers.back().junctions);
                continue;
            }
            Answer_t& answer = answers.emplace_back();
            std::istringstream(line) >> answer.code >> answer.attempts >> answer.relaxed >>
                answer.cost >> answer.metres >> answer.seconds >> answer.gaps;
        }
        EXPECT_EQ(trips.size(), answers.size());
        // Lets the tests index the answers by trip even when the count is wrong, which the check
        // above has already reported.
        answers.resize(trips.size());
        return answers;
    }

private:
    static std::string PosOf(const Network_t& network, int junction) {
        const auto& [east, north] = network.PlaceOf(junction);
        return RecipePos(east, north);
    }

    // One that lies in two tiles has an entry in each.
    void AddJunction(const std::string& pos, std::vector<std::string>& junctions) const {
        const auto found = mNames.find(pos);
        const std::string name = found != mNames.end() ? found->second : "?" + pos;
        // Only neighbours are merged: A, A, B, A becomes A, B, A, so a route that comes back to a
        // junction still shows it.
        if (junctions.empty() || junctions.back() != name) {
            junctions.push_back(name);
        }
    }

    const std::string mFolder = getenv("HOME") + std::string("/network");
    std::map<std::string, std::string> mNames;  // by position
};

// Where a one-way road begins or ends, an end of the trip may be put on that road, and not on the
// junction.
int PlainJunction(Network_t& network) {
    int junction = network.AnyJunction();
    // Draws until one fits, so the network needs at least one junction off the one-way roads.
    while (network.IsOnOneWayRoad(junction)) {
        junction = network.AnyJunction();
    }
    return junction;
}

TEST_F(Networks, AnExactRouteCostsWhatDijkstraFinds) {
    int found = 0, unreachable = 0;
    for (unsigned seed = 0; seed < 12; ++seed) {
        // The sides run from 4 to 14: seed 1 gives 4 + 7 = 11, seed 2 gives 4 + 14 % 11 = 7. Over
        // the 12 seeds each of the three forms gets two cut and two uncut networks.
        Network_t network(
            seed,
            {.side = 4 + static_cast<int>(seed * 7 % 11), .isTidy = false, .isCut = seed % 2 != 0});
        Make(network, unt::testing::gcGraphForms[seed % 3]);
        std::vector<Trip_t> trips;
        for (int i = 0; i < 12; ++i) {
            // Even trips ask for cost type 0, the distance, and odd ones for 1, the time; the
            // choice for LeastCost below has to follow the same parity.
            trips.push_back({PlainJunction(network), PlainJunction(network),
                             "cost_type=" + std::to_string(i % 2)});
        }
        const std::vector<Answer_t> answers = Find(network, trips);
        for (std::size_t i = 0; i < trips.size(); ++i) {
            SCOPED_TRACE(testing::Message() << "seed " << seed << ", trip " << i);
            const std::optional<std::uint32_t> least = network.LeastCost(
                trips[i].from, trips[i].to, i % 2 != 0 ? CostType_t::Time : CostType_t::Distance);
            if (least) {
                EXPECT_EQ(0, answers[i].code);
                EXPECT_EQ(*least, answers[i].cost);
            } else {
                EXPECT_TRUE(answers[i].code == 7 || answers[i].relaxed != 0) << answers[i].code;
            }
            ++(least ? found : unreachable);
        }
    }
    // Of the 144 trips more than 100 must have a way and at least one must have none, or a branch
    // above would hardly be tried.
    EXPECT_GT(found, 100);
    EXPECT_GT(unreachable, 0);
}

TEST_F(Networks, ALargeGridIsCrossedInEverLessMemoryOrAsksForMore) {
    constexpr int cOutOfMemory = 8, cTooSmallToBegin = 2, cSide = 100, cLast = cSide * cSide - 1;
    const Network_t network(1, {.side = cSide, .isTidy = true, .isCut = false});
    Make(network, "format=1");
    std::vector<Trip_t> trips;
    for (const char* size : {"1300000", "1160000", "250000", "60000", "10000", "1000"}) {
        trips.push_back({0, cLast, std::string("size=") + size});
    }
    int withGaps = 0, withoutMemory = 0;
    const std::vector<Answer_t> answers = Find(network, trips);
    for (const Answer_t& answer : answers) {
        // The index comes from the address, so the loop has to take the answers by reference.
        SCOPED_TRACE(trips[&answer - answers.data()].settings);
        if (answer.code != 0) {
            EXPECT_TRUE(answer.code == cOutOfMemory || answer.code == cTooSmallToBegin);
            ++withoutMemory;
            continue;
        }
        EXPECT_EQ(Network_t::Name(0), answer.junctions.front());
        EXPECT_EQ(Network_t::Name(cLast), answer.junctions.back());
        // Asks only that the junctions have a cost as a route, not that it is the least one, as
        // the test above does.
        EXPECT_TRUE(network.CostOf(answer.junctions, CostType_t::Time));
        withGaps += answer.gaps != 0;
    }
    // Whoever changes the sizes has to keep some that leave gaps and some that fail.
    EXPECT_GT(withGaps, 0);
    EXPECT_GT(withoutMemory, 0);
}

}  // namespace

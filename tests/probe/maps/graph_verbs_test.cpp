// The routing graph of a tile, seen through `probe`.
#include <algorithm>
#include <map>
#include <regex>
#include <sstream>

#include "support/probe.h"
#include "support/test_folder.h"

namespace {

// Starts with a line break, so that the words put before it in `SetUp` end the tile's own line.
const std::string cTown = R"(
    level 0
    region
    node A 0,0 edge
    node B 400,0
    node C 800,0 new-block
    node N 400,300 edge
    road 2 name=main label=MAIN class=3 speed=5 skips A B 600,20 C
    road 6 name=side one-way N B)";

class GraphVerbs : public TestFolder_t, public ::testing::WithParamInterface<const char*> {
protected:
    void SetUp() override {
        TestFolder_t::SetUp();
        const std::string recipe = Narrow(mFolder) + "recipe";
        // The stream is a temporary and is closed at the end of the statement, so the recipe is
        // complete when `tile make` reads it.
        std::ofstream(recipe) << "tile T edgelevel=2 " << GetParam() << cTown;
        std::istringstream made(ProbeAnswers({"tile make " + recipe + " " + Narrow(mFolder)}));
        for (std::string line, kind, tile, name, id; std::getline(made, line);) {
            // Lines with fewer than four words are passed over; the others give the id of a name.
            if (std::istringstream(line) >> kind >> tile >> name >> id) {
                mIds[name] = id;
            }
        }
    }

    // Names in braces stand for their ids.
    std::string WithIds(std::string text) const {
        for (const auto& [name, id] : mIds) {
            text = std::regex_replace(text, std::regex("\\{" + name + "\\}"), id);
        }
        return text;
    }

    // The answer has blanks between its fields.
    std::string Road(const std::string& verb, const std::string& arguments = {}) const {
        std::string answer =
            ProbeAnswers({"road " + verb + " " + Narrow(mFolder) + "T " + WithIds(arguments)});
        std::ranges::replace(answer, '\t', ' ');
        return answer;
    }

    std::map<std::string, std::string> mIds;
};

INSTANTIATE_TEST_SUITE_P(Town, GraphVerbs,
                         ::testing::Values("format=1", "format=1 container", "format=2",
                                           "format=2 compact container"));

TEST_P(GraphVerbs, ShowOneTownAlikeInEveryForm) {
    // The bend at 600,20 is no node and so is not listed.
    EXPECT_EQ(WithIds("{main} MAIN 3 5 {A} {B} {C}\n{side} none 0 2 {N} {B}\n"), Road("links"));
    // Headings count 256 to a circle: A lies due west at 192, and the way from A to here is 64,
    // due east. C is 960 metres away and not 956, as the road to it bends.
    EXPECT_EQ(WithIds("0.00000000,0.00858307\n"
                      "{C} {main} 960 60 3 1 true\n"
                      "{N} {side} 717 0 0 0 false\n"
                      "{A} {main} 956 192 3 0 true\n"),
              Road("node", "{B}"));
    // C is reached by way of B: 956 + 960 = 1916.
    EXPECT_EQ(WithIds("0.00000000,0.00000000\n"
                      "{B} {main} 956 64 0 1 true\n"
                      "{C} {main} 1916 64 3 1 true\n"),
              Road("node", "{A} all"));
    EXPECT_TRUE(Road("node", "99999").starts_with("error"));

    EXPECT_EQ(WithIds("{A}\n"), Road("edge", "0,0 3"));
    EXPECT_EQ(WithIds("{N}\n"), Road("edge", "0.00643730,0.00858307 1"));
    // N answers at level 1 but no longer at 2, while A above still does at 3.
    EXPECT_EQ("none\n", Road("edge", "0.00643730,0.00858307 2"));
    // B is not marked as an edge in the recipe, so even level 0 finds nothing.
    EXPECT_EQ("none\n", Road("edge", "0,0.00858307 0"));
}

}  // namespace

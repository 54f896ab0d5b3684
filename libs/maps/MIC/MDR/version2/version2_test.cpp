#include "MIC/MDR/version2/version2.h"

#include <gtest/gtest.h>

#include <random>

#include "MIC/MDR/answers.h"
#include "MIC/MDR/trimmer.h"
#include "UNT/index/testing.h"
#include "support/test_folder.h"

namespace mdr {
namespace {

using map_writer::Files_t;
using map_writer::MakeFiles;
using testing::Answers_t;
using unt::testing::MadeIndex_t;

class Version2 : public TestFolder_t {
protected:
    // The files with the index cut down to those maps.
    Files_t Trimmed(Files_t files, const std::vector<mic::TileId_t>& maps) {
        MadeIndex_t index(files);
        Trimmer_t(index).TrimMdr(mFolder + L"I.MDR", maps);
        files["I.MDR"] = Content(L"I.MDR");
        return files;
    }
};

// Of up to four letters, so that many begin alike.
std::string AnyName(std::mt19937& random) {
    std::string name(1 + random() % 4, ' ');
    std::ranges::generate(name, [&] { return "ABY"[random() % 3]; });
    return name;
}

// The towns EAST and WEST lie in every map, the others in one or two by chance.
std::string RandomTile(int id, std::mt19937& random) {
    const auto number = [&](int end) { return std::to_string(1 + random() % end); };
    std::string tile = "tile T" + std::to_string(id) + " id=" + std::to_string(id) + R"(
        point 4 0,0
        nation "LAND\x1dLND"
        nation PAYS alias language=1
        nation REICH
        nation UNION
        state NORTH nation=1
        state NORD alias nation=1 language=2
        state SOUTH nation=3
        town EAST state=1
        town WEST state=3
        town OUEST alias state=3 language=1
)";
    for (int i = 0; i < 12; ++i) {
        tile += "town " + AnyName(random) + " state=" + (random() % 2 == 0 ? "1" : "3") + "\n";
        tile += "code " + AnyName(random) + "\n";
    }
    for (int i = 0; i < 40; ++i) {
        tile += "street " + AnyName(random) + " town=" + number(2) + "," + number(14) + "\n";
    }
    for (int i = 0; i < 20; ++i) {
        tile += "feature " + AnyName(random) + " group=1 subtype=" + number(3) +
                " town=" + number(14) + "\n";
    }
    tile += "finder 1A 2B code=1 state=1 10,10 12,7\nfinder ZZ code=2 state=3 10,10\n";
    return tile;
}

// Without those from the table of all streets, which only the whole index has.
Answers_t AnswersOf(MadeIndex_t& index) {
    Answers_t answers(index);
    std::erase_if(answers.lines, [](const std::string& line) {
        return line.starts_with("streets ") && line.find(" of ") == std::string::npos;
    });
    return answers;
}

class SameAnswers : public Version2, public ::testing::WithParamInterface<const char*> {};

// As an index has that was made of the kept maps alone.
TEST_P(SameAnswers, AsForTheKeptMapsAlone) {
    std::mt19937 random(5);
    std::vector<std::string> tiles;
    std::string all = unt::testing::cSortRecipe;
    for (int id = 1; id <= 4; ++id) {
        tiles.push_back(RandomTile(id, random));
        all += tiles.back() + "feature HOTEL group=2\n";  // only the first group stays
    }
    const std::string index = std::string("index I version=2 ") + GetParam();
    const Files_t whole = MakeFiles(all + index);
    for (const unsigned choice : {0b0001, 0b1010, 0b1110, 0b1111}) {
        SCOPED_TRACE(choice);
        std::string kept = unt::testing::cSortRecipe;
        std::vector<mic::TileId_t> ids;
        for (unsigned map = 0; map < tiles.size(); ++map) {
            if (unt::Bit(choice, map)) {
                kept += tiles[map];
                ids.push_back(mic::TileId_t{map + 1});
            }
        }
        MadeIndex_t expected(MakeFiles(kept + index));
        MadeIndex_t trimmed(Trimmed(whole, ids));
        const Answers_t answers = AnswersOf(expected);
        EXPECT_LT(500u, answers.lines.size());
        EXPECT_EQ("", Differences(answers, AnswersOf(trimmed)));
    }
}

INSTANTIATE_TEST_SUITE_P(InEveryForm, SameAnswers,
                         ::testing::Values("", "by-country accelerator=2",
                                           "accelerator=3 blocked\nformat 7\nformat 8",
                                           "by-country\nzone UNION PAYS REICH"));

}  // namespace
}  // namespace mdr

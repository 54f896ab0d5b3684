// What a map view needs to draw maps.
#include <gmock/gmock.h>

#include <cstdint>
#include <set>

#include "GDI/images/image.h"
#include "support/probe.h"
#include "support/test_folder.h"

namespace {

using testing::Contains;
using testing::IsSupersetOf;
using testing::MatchesRegex;
using testing::Not;
using testing::SizeIs;

// `ProbeAnswers` hands back one text for a list of commands, and the tests compare it as a whole,
// so tabs and line ends count.
class DrawingVerbs : public TestFolder_t {};

TEST_F(DrawingVerbs, LookUpSymbolsAndPens) {
    // The answers come in the order of the commands, one line each. Pen 19 is asked for twice to
    // show that the last number changes the width, 5 at 826 and 10.636 at 100, but not the colour.
    EXPECT_EQ("86\t276\t273\n5\tfffff578\n10.636\tfffff578\n0.5\tffb99466\n",
              ProbeAnswers({"draw lookup symbol 258 20", "draw lookup pen 19 826",
                            "draw lookup pen 19 100", "draw lookup pen 5 100"}));
    EXPECT_THAT(ProbeAnswers({"draw lookup pen 131 100"}), testing::StartsWith("error"));
}

TEST_F(DrawingVerbs, TheLegendIsDrawn) {
    EXPECT_EQ("ok\n", ProbeAnswers({"draw legend " + Narrow(mFolder + L"legend.png")}));
    // Only the height is checked, so a legend that is cut short fails but a wrong colour does not.
    EXPECT_GT(gdi::CoreGraphicsImage_t(mFolder + L"legend.png", 0).Height(), 1000u);
}

// The products of tests/maps.
class MapPictures : public TestFolder_t {
protected:
    MapPictures() {
        for (const std::string recipe : {"town.txt", "harbour.txt"}) {
            Ask({"map make " MAP_RECIPES + recipe + " " + mPath + "Brelko/Maps"});
        }
    }
    // Each command of this class goes through here, so that map making, settings and drawing share
    // one data folder, which is the test's own.
    std::string Ask(const std::vector<std::string>& commands) const {
        return ProbeAnswers(commands, "XDG_DATA_HOME=" + mPath);
    }
    // The colours of the pixels that `draw map` makes of these arguments.
    std::set<std::uint32_t> Draw(const std::string& productAndPlace,
                                 const std::string& tile = "0") const {
        const std::string path = mPath + "map.png";
        const std::string answer =
            Ask({"draw map " + productAndPlace + " 400 300 " + path + " " + tile});
        EXPECT_THAT(answer, MatchesRegex("[0-9]+\t[0-9]+\t[0-9]+\t[0-9]+\n"));
        const gdi::CoreGraphicsImage_t image(mFolder + L"map.png", 0);
        const auto pixels = image.Picture()->Pixels();
        // The set drops repeats, so a test can ask which colours occur but not where or how often.
        return {pixels.begin(), pixels.end()};
    }

    // It is set before the constructor's body runs, which already needs it for `Ask`.
    const std::string mPath = Narrow(mFolder);
};

TEST_F(MapPictures, ATownLosesItsHighwayWhenThatIsHidden) {
    constexpr std::uint32_t cHighway = 0xFFFAAA2D, cTown = 0xFFEBEBEB;
    EXPECT_THAT(Draw("2818049 0,0.018 430"), IsSupersetOf({cHighway, cTown}));
    // The setting has to outlast this `Ask`, since the `Draw` below asks anew.
    Ask({"draw feature 1 239 389 false"});
    const std::set<std::uint32_t> colors = Draw("2818049 0,0.018 430");
    EXPECT_THAT(colors, Contains(cTown));
    EXPECT_THAT(colors, Not(Contains(cHighway)));
}

TEST_F(MapPictures, TheBaseMapShowsWhatIsTooSmallForOthers) {
    constexpr std::uint32_t cHighway = 0xFFFAAA2D;
    EXPECT_THAT(Draw("2818049 0,0 20000"), Contains(cHighway));
    // A single colour means that nothing stands out from the background at this place.
    EXPECT_THAT(Draw("2818049 1,0 430"), SizeIs(1));
}

TEST_F(MapPictures, AHarbourHasColouredLightsAndWhatItDrawsInItsOwnWay) {
    constexpr std::uint32_t cRed = 0xFFFF0000, cGreen = 0xFF00C800;
    constexpr std::uint32_t cSymbol = 0xFF961E90, cShore = 0xFF784400, cStrand = 0xFFDCD494;
    EXPECT_THAT(Draw("2883585 0.006,0 430", "2"),
                IsSupersetOf({cRed, cGreen, cSymbol, cShore, cStrand}));
    constexpr std::uint32_t cAnchorage = 0xFF7A1FA2;
    EXPECT_THAT(Draw("2883585 -0.006,0.009 430", "2"), Contains(cAnchorage));
}

TEST_F(MapPictures, TheTownIsFoundAsItIsDrawn) {
    // The pattern has to match the whole answer, so the order counts too: the crossing comes
    // before the area.
    EXPECT_THAT(Ask({"draw near 2818049 0,0 2560"}),
                MatchesRegex("crossing\tHigh Street & Station Road\t.*\narea\tMillbrook\t.*"));
    EXPECT_THAT(Ask({"draw near 2818049 0.0019,0.0035 512"}),
                MatchesRegex("area\tCity Park\t.*\narea\tMillbrook\t.*"));
}

}  // namespace

/*
 * Checks which page of the panel each feature leads to, and that HasProperties() agrees with what
 * is displayed. A fake panel writes the name of the page into a string, and the fixture connects
 * it to a display of its own, so that the tests compare short words. One test sets class fields on
 * bare points and lines, the next builds small maps from text and displays the feature found in
 * them, and the last calls the displays that take no feature.
 */
#include "MAP/results/properties_display.h"

#include <gtest/gtest.h>

#include "FIL/error.h"
#include "MPL/testing.h"

namespace fnd {
// Completes the class that the header only declares, so that a test can pass an empty result.
// Nothing here looks into it.
class YelpResult_t {};
}  // namespace fnd

namespace {

using namespace mpl::testing;
using Name_t = std::wstring;
using Field_t = unt::MDB_aux_info_type;
using Details_t = unt::MDB_upinfo_tag_type;

// Notes which page was shown last.
struct Panel_t : map::PropertiesDisplayProviderIntf_t {
    using Position_t = geo::Position_t;
    using Map_t = mpl::Map_t;

    void ShowAddress(const Name_t&, const Position_t&, const unt::MDB_nrst_adr_tag_type&,
                     const Map_t&) override {
        page = "address";
    }
    void ShowPlace(const Name_t&, const mpl::Point_t&, const Details_t&, const Map_t&) override {
        page = "place";
    }
    void ShowExit(const Name_t&, const Position_t&, const Details_t&, const Map_t&) override {
        page = "exit";
    }
    void ShowMarineServices(const Name_t&, const Position_t&, const Details_t&,
                            const Map_t&) override {
        page = "services";
    }
    void ShowTideStation(const Name_t&, const Position_t&, std::uint32_t, const Map_t&) override {
        page = "tide";
    }
    void ShowRecommendedRoute(const Name_t&, const Position_t&, const Field_t&,
                              const Map_t&) override {
        page = "route";
    }
    void ShowDepthOrHeight(const Name_t&, const Position_t&, const Field_t&,
                           const Map_t&) override {
        page = "depth";
    }
    void ShowDanger(const Name_t&, const Position_t&, bool, std::uint16_t, std::uint8_t,
                    const Field_t&) override {
        page = "danger";
    }
    void ShowLight(const Name_t&, const Position_t&, const Field_t&, const Map_t&) override {
        page = "light";
    }
    void ShowBuoy(const Name_t&, const Position_t&, const Field_t&, const Map_t&) override {
        page = "buoy";
    }
    void ShowFishingSpot(const Name_t&, const Position_t&, const Field_t&, const Map_t&) override {
        page = "fishing";
    }
    void ShowNotes(const Name_t&, const Position_t&, const Field_t&, const Map_t&) override {
        page = "notes";
    }
    void ShowChart(const Name_t&, const Position_t&, const Field_t&, const Map_t&) override {
        page = "chart";
    }
    void ShowPhoto(const Name_t&, const Position_t&, const Field_t&, const Map_t&) override {
        page = "photo";
    }
    void ShowNavaid(const Name_t&, const mpl::Point_t&, const Map_t&) override { page = "navaid"; }
    void ShowClearance(const Name_t&, const unt::MDB_lcl_clear_info_tag_type&,
                       const Position_t&) override {
        page = "clearance";
    }
    void ShowSurveyArea(const Name_t&, const Position_t&, const mpl::Area_t&) override {
        page = "survey";
    }
    void ShowPoint(const Name_t&, const Position_t&, std::uint16_t, std::uint8_t) override {
        page = "point";
    }
    void ShowText(const Name_t&, const Position_t&, const Name_t& text) override {
        // A text that stands for a failure: the panel throws before it touches the page, so the
        // former page name stays visible to the test.
        if (text == L"gone") {
            throw fil::MediaUnavailable_t(__FILE__, __LINE__, L"");
        }
        page = "text";
    }
    void ShowYelpResult(const fnd::YelpResult_t&) override { page = "yelp"; }
    void Hide() override { page = "hidden"; }

    // Overwritten by each call, so it tells the last page but not how many calls there were.
    std::string page;
};

// Gives each test a fresh panel and display. The panel is kept under its own type, since the
// interface has no way to read the page back.
class Properties : public ::testing::Test {
protected:
    // Both members are already built when this body runs, so the display can take the panel at
    // once.
    Properties() { mDisplay.Provider(mPanel); }

    // The page of a feature; "" when nothing is shown, and a mark behind it when HasProperties()
    // denies that.
    template <typename Feature, typename... Position>
    std::string PageOf(const Feature& feature, const mpl::Map_t& map, const Position&... position) {
        // Without this, a feature that shows nothing would seem to have the page of the feature
        // before it.
        mPanel->page.clear();
        mDisplay.DisplayProperties(L"", feature, map, position...);
        // A depth point gives "depth"; a point with only the fallback page gives "point-"; a line
        // that shows nothing gives "-". A page without the mark thus proves both answers at once.
        return mPanel->page + (mDisplay.HasProperties(feature, map) ? "" : "-");
    }

    const glo::SmartPtr_t<Panel_t> mPanel{new Panel_t};
    map::PropertiesDisplay_t mDisplay;
};

// Runs each kind through a point and a line, because some kinds have a page for points only.
TEST_F(Properties, AClassFieldHasItsPage) {
    using enum unt::ClassKind_t;
    const struct {
        unt::ClassKind_t kind;
        const char* ofPoint;
        const char* ofLine;
    } cases[] = {
        {Depth, "depth", "-"},
        {Height, "depth", "-"},
        {RecommendedRoute, "route", "route"},
        {Light, "light", "light"},
        {Buoy, "buoy", "buoy"},
        {IsolatedDanger, "danger", "danger"},
        {NumberLowBitsFirst, "fishing", "fishing"},
        {ChartId, "chart", "chart"},
        {Number, "notes", "notes"},
        {PointPhoto, "photo", "photo"},
        {Nibble, "point-", "-"},
    };
    for (const auto& c : cases) {
        mpl::Point_t point;
        mpl::Line_t line;
        // Only the kind is set and the map is an empty one, so the kind alone must decide the
        // page.
        point.aux.cls_kind = line.aux.cls_kind = c.kind;
        EXPECT_EQ(c.ofPoint, PageOf(point, {}));
        EXPECT_EQ(c.ofLine, PageOf(line, {}, geo::Position_t()));
        // The same class field no longer counts with this type: whatever page comes,
        // HasProperties() must be false for each kind in the table.
        point.type = 0x13B;  // only a label of its contour
        EXPECT_TRUE(PageOf(point, {}).ends_with('-'));
    }
}

// Covers the pages chosen by other data than a class field set by hand: labels, numbers, exits,
// extra fields and types. Pairs such as 0x2A with and without a street and number show which data
// makes the difference.
TEST_F(Properties, SoHasWhatAMapTellsBesideIt) {
    const struct {
        const char* feature;
        const char* page;
    } cases[] = {
        {"point 0x2A number=12 street=MAIN label=INN", "place"},
        {"point 0x20 label=12 exit=7", "exit"},
        {"point 0x12 label=PIER number=1", "services"},
        {"point 0x1D label=TIDE number=1", "tide"},
        {"point 0x2A label=INN", "point-"},
        {"point 0x103.1 field1=02080000090201", "clearance"},
        {"line 0x41.1 field1=02080000080201", "clearance"},
        {"line 6", "-"},
        {"area 0x87.1 class=05", "notes"},
        {"area 0x87.2 field1=02080000070201", "clearance"},
        {"area 0x93.10", "survey"},
        {"area 0x93.12", "-"},
    };
    for (const auto& c : cases) {
        const std::string feature = c.feature;
        // Each case gets a map of its own, with its feature as the last line of the source. A
        // point takes one position, "0,0"; lines and areas take the three positions "0,0 9,0 9,9".
        const mpl::Map_t map =
            MadeFamily_t(gcProduct +
                         "leaf 1 0,0 9,9\ntile T\nhighway I-5\ndeclare area 0 size=2\n"
                         "declare line 0 size=2\ndeclare point 0 size=1\n" +
                         feature + (feature.starts_with("point") ? " 0,0" : " 0,0 9,0 9,9"))
                .Open();
        // Stays only if the searches find nothing. No case expects it, so a feature lost while the
        // map was built fails the test, even where the expected result is "-".
        std::string page = "(no feature)";
        // The map has a feature of one kind, so only the loop for that kind is meant to set the
        // page.
        for (const mpl::Point_t& point : map.FindPoints({unt::gcFullResolution, unt::gcWorldBox})) {
            page = PageOf(point, map);
        }
        for (const mpl::Line_t& line : map.FindLines({unt::gcFullResolution, unt::gcWorldBox})) {
            page = PageOf(line, map, At(0, 0));
        }
        for (const mpl::Area_t& area : map.FindAreas({unt::gcFullResolution, unt::gcWorldBox})) {
            page = PageOf(area, map, At(0, 0));
        }
        // Names the feature in the message, as the loop would otherwise hide which case failed.
        EXPECT_EQ(c.page, page) << c.feature;
    }
}

// The order matters at the end: the page must be "hidden" before the failing text, so that an
// unchanged page can be told from a new one.
TEST_F(Properties, TheRestIsPassedOn) {
    mDisplay.DisplayProperties(L"", unt::MDB_nrst_adr_tag_type(), {}, {});
    EXPECT_EQ("address", mPanel->page);
    mDisplay.DisplayProperties(L"", L"a text", {});
    EXPECT_EQ("text", mPanel->page);
    mDisplay.DisplayYelpProperties({});
    EXPECT_EQ("yelp", mPanel->page);
    mDisplay.HideProperties();
    EXPECT_EQ("hidden", mPanel->page);
    // The panel throws here. The test goes on only if the display keeps the exception to itself.
    mDisplay.DisplayProperties(L"", L"gone", {});  // the card with the map was pulled
    EXPECT_EQ("hidden", mPanel->page);
    // The shared object was given no panel in this program, so this shows that hiding copes with
    // an empty pointer.
    map::PropertiesDisplay().HideProperties();  // without a panel
}

}  // namespace

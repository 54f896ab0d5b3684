/*
 * Checks how the settings of the map are read, repaired, stored and told to listeners, and how
 * hidden display features reach the exclusive filters. Tests plant raw values under the settings
 * key, then build a DisplaySettings_t on the same key and look at what its constructor made of
 * them. Changes are followed through a listener that notes a letter for each call. The features
 * are observed through their filters and their hash.
 */
#include "MAP/settings/display_settings.h"

#include <gmock/gmock.h>

#include <cmath>

#include "GLO/exception.h"
#include "MAP/settings/detail_levels.h"
#include "PRO/profile_manager.h"

namespace {

using map::DisplayFeature_t;
using map::DisplaySettings_t;
using ::testing::ElementsAre;

// Used below as item types: cRoads is the category of cHighways, and is an item itself when the
// category is left empty.
constexpr mpl::Items_t cRoads{239}, cHighways{389}, cCities{201};

const win::RegKey_t& Key() {
    return win::SettingsKey();
}

TEST(DetailLevels, IndicesAndLevels) {
    for (int index = -3; index <= 3; ++index) {
        const int level = map::MapDetailByIndex(index);
        EXPECT_EQ(index, map::IndexForMapDetail(level));
        EXPECT_TRUE(map::MapDetailTable().contains(level));
    }
    // Index 4 and level 5 have no partner and fall back to 0. A stored detail level of 5 is kept
    // all the same, as the next test shows.
    EXPECT_EQ(7, map::MapDetailByIndex(3));
    EXPECT_EQ(0, map::MapDetailByIndex(4));
    EXPECT_EQ(0, map::IndexForMapDetail(5));
    EXPECT_EQ(L"Normal", map::MapDetailTable().at(0));
}

TEST(DisplaySettings, WhatIsOutOfRangeIsRepaired) {
    const struct {
        // 8 and -5 are out of range and become 0, while 1, 3 and -3 move one step away from zero,
        // to 2, 4 and -4.
        int stored, read;
    } levels[] = {{8, 0}, {3, 4}, {1, 2}, {-3, -4}, {5, 5}, {-5, 0}, {-2, -2}};
    for (const auto& c : levels) {
        win::RegValue_t<int>(Key(), L"Detail").Set(c.stored);
        EXPECT_EQ(c.read, DisplaySettings_t(Key()).DetailLevel());
        // Read through a new value object, so the repair must have been written back to the key.
        EXPECT_EQ(c.read, win::RegValue_t<int>(Key(), L"Detail").Get());
    }
    const struct {
        // Both widths refuse 1.5 and 9 but have different defaults, 6 and 4. NaN has its own case
        // because every ordered comparison with it is false, so that a mere test for too small or
        // too large lets it pass.
        float stored, route, track;
    } widths[] = {{1.5f, 6, 4}, {8, 8, 8}, {9, 6, 4}, {std::nanf(""), 6, 4}};
    for (const auto& c : widths) {
        win::RegValue_t<float>(Key(), L"RouteLineWidth").Set(c.stored);
        win::RegValue_t<float>(Key(), L"TrackLineWidth").Set(c.stored);
        const DisplaySettings_t settings(Key());
        EXPECT_EQ(c.route, settings.RouteLineWidth());
        EXPECT_EQ(c.track, settings.TrackLineWidth());
    }
    win::RegValue_t<int>(Key(), L"IconSize").Set(4);
    win::RegValue_t<int>(Key(), map::gcServicesSetting).Set(5);
    // Made after the raw values are set, since the constructor does the repair. Icon size 4 is one
    // past Largest and becomes Normal, which leaves 16 unscaled.
    const DisplaySettings_t settings(Key());
    EXPECT_EQ(16, settings.ScaleToIconSize(16));
    EXPECT_EQ(DisplaySettings_t::Default, settings.Services());
    EXPECT_TRUE(settings.DemShading());
}

// Notes one letter for each event.
struct Log_t : map::DisplaySettingsListener_t {
    void DetailLevelChanged() override { events += 'l'; }
    void DisplaySettingsChanged() override {
        events += 'd';
        if (throws) {
            throw glo::Exception_t(__FILE__, __LINE__, L"");
        }
    }
    void OverlaySettingsChanged() override { events += 'o'; }
    // Empties the log, so that each expectation sees only what came after the one before.
    std::string Taken() { return std::exchange(events, {}); }

    std::string events;
    bool throws = false;
};

TEST(DisplaySettings, ListenersHearOnceOfABatch) {
    DisplaySettings_t settings(Key());
    Log_t log;
    settings.AddListener(&log);
    settings.IconSize(DisplaySettings_t::IconSize_t::Largest);
    EXPECT_EQ(24, settings.ScaleToIconSize(16));
    settings.TrackLineWidth(5);
    settings.TrackLineWidth(5);
    settings.InvertPitch(true);
    settings.DetailedMaps(false);
    settings.ElevationExaggeration(250);
    EXPECT_EQ(100, settings.ElevationExaggeration());
    // The letters stand for icon size, track width, detailed maps and elevation. The second width
    // of 5 changes nothing, and 250 is stored as 100 but still counts as a change.
    EXPECT_EQ("dodd", log.Taken());

    settings.BeginUpdate();
    settings.RenderingQuality(DisplaySettings_t::RenderingQuality_t::High);
    settings.Navaids(false);
    settings.TrackLineWidth(6);
    settings.DetailLevel(2);
    // The detail level is told inside the batch; the other three changes are owed until
    // EndUpdate().
    EXPECT_EQ("l", log.Taken());
    settings.EndUpdate();
    EXPECT_EQ("d", log.Taken());
    EXPECT_FALSE(settings.DisplayFeatures().PointExclusiveFilter().has(0x101, 0));
    settings.BeginUpdate();
    settings.EndUpdate();
    EXPECT_EQ("o", log.Taken());  // the overlay's change has waited

    log.throws = true;
    // The exception of a listener must not leave the setter, and the new value must stay. The
    // letter is noted before the throw, so the single "d" below comes from this call and none from
    // the one after the removal.
    settings.Sectors(false);
    EXPECT_FALSE(settings.Sectors());
    log.throws = false;
    settings.RemoveListener(&log);
    settings.Sectors(true);
    EXPECT_EQ("d", log.Taken());
    EXPECT_FALSE(DisplaySettings_t(Key()).Navaids());
}

TEST(DisplayFeatures, HiddenOnesAreExcluded) {
    const int profile = pro::ProfileManager().GetFirstValidProfile();
    pro::ProfileManager().CurrentProfile(profile);
    map::DisplayFeatureSettings_t features;
    EXPECT_TRUE(features.LineExclusiveFilter().empty());
    const std::wstring allShown = features.DisplayFeaturesHash();
    EXPECT_EQ(std::wstring::npos, allShown.find_first_not_of(L'f'));

    features.SetDisplay(DisplayFeature_t::Line, cRoads, cHighways, false, profile);
    // SetDisplay() alone leaves filters and hash as they were; BuildDisplayFeatures() brings them
    // up to date.
    EXPECT_EQ(allShown, features.DisplayFeaturesHash());
    features.BuildDisplayFeatures();
    EXPECT_FALSE(features.LineExclusiveFilter().has(1, 0));
    EXPECT_TRUE(features.LineExclusiveFilter().has(6, 0));
    EXPECT_NE(allShown, features.DisplayFeaturesHash());
    EXPECT_EQ(allShown.size(), features.DisplayFeaturesHash().size());

    // A category that has others below it hides nothing by itself.
    features.ResetDisplayFeaturesForProfile(profile);
    features.SetDisplay(DisplayFeature_t::Line, {}, cRoads, false, profile);
    features.SetDisplay(DisplayFeature_t::Point, {}, cCities, false, profile);
    features.BuildDisplayFeatures();
    EXPECT_TRUE(features.LineExclusiveFilter().empty());
    EXPECT_FALSE(features.PointExclusiveFilter().has(5, 0));

    constexpr int cNoProfile = 999;
    // cCities is hidden for the other profile only, so an unknown one still shows it and gets a
    // full list.
    EXPECT_TRUE(features.GetDisplay(DisplayFeature_t::Point, {}, cCities, cNoProfile));
    const auto others = features.DisplayFeaturesForProfile(cNoProfile);
    EXPECT_EQ(features.DisplayFeatureList().size(), others.size());
}

TEST(DisplayFeatures, EachHasTheSymbolOfItsPoints) {
    const map::DisplayFeatureSettings_t features;
    for (const auto& [item, image] : {std::pair{223u, 15}, {225u, 16}, {239u, 76}}) {
        const auto feature = std::ranges::find(features.DisplayFeatureList(), mpl::Items_t{item},
                                               &DisplayFeature_t::ItemType);
        ASSERT_NE(features.DisplayFeatureList().end(), feature);
        EXPECT_EQ(image, feature->ImageIndex()) << item;
    }
}

TEST(DisplayFeatures, ServicesCanBeHiddenTogether) {
    DisplaySettings_t settings(Key());
    settings.Services(DisplaySettings_t::Hidden);
    // No rebuild is asked for here: the setter has to bring the filter up to date itself.
    EXPECT_FALSE(settings.DisplayFeatures().PointExclusiveFilter().has(42, 0));
    settings.Services(DisplaySettings_t::Default);
    EXPECT_TRUE(settings.DisplayFeatures().PointExclusiveFilter().has(42, 0));
}

TEST(DisplayFeatures, TheMarineTreeHasItsOwn) {
    // Has to come before the features are made, as their list is expected to follow the marine
    // tree.
    mpl::AppUsesMarineSearchParameters();
    const map::DisplayFeatureSettings_t features;
    const auto services = std::ranges::find(
        features.DisplayFeatureList(), mpl::gcOffshoreMarineServices, &DisplayFeature_t::ItemType);
    ASSERT_NE(features.DisplayFeatureList().end(), services);
    EXPECT_FALSE(services->SubTypes().empty());
}

}  // namespace

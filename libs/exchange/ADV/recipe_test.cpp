/*
 * Checks the scores, the synopsis and the waypoints chosen for recipes, then the texts shown for
 * adventures and the paths of their bundles. Walk() and Add() make the data: a square walk of
 * about two kilometres that takes as long as the test asks, and waypoints with running numbers as
 * names. The expected scores are sums of single points, so changing one weight can upset several
 * of them.
 */
#include "ADV/recipe.h"

#include <gmock/gmock.h>

#include "ADV/activities.h"
#include "ADV/adventure.h"
#include "ADV/bundle.h"
#include "ADV/display.h"
#include "UDB/database/testing.h"

namespace adv {
namespace {

using namespace udb::testing;
using Type_t = udb::WaypointType_t;

// Round a square of 500 metres, with altitudes.
udb::Track_t Walk(long minutes) {
    udb::Track_t track;
    // Each side takes a quarter of the time, which is 15 seconds for each minute asked for.
    // Walk(60) has points at 1000, 1900, 2800, 3700 and 4600, which makes 3600 seconds in all.
    long quarter = 0;
    for (const auto& place :
         {At(0, 0), At(0, 0.0045), At(0.0045, 0.0045), At(0.0045, 0), At(0, 0)}) {
        track.push_back(
            udb::Trackpoint_t(place, glo::Time_t(1000 + minutes * 15 * quarter++), 10.0));
    }
    return track;
}

void Add(udb::Database_t& database, int count, Type_t::Type_t type,
         const geo::Position_t& place = {}) {
    for (int added = 0; added < count; ++added) {
        // The present count is the name, so the waypoints of a later call don't clash with earlier
        // ones.
        database.wpt_insert(Wpt(std::to_wstring(database.Waypoints().size()), type),
                            udb::Waypoint_t(place));
    }
}

TEST(Recipe, ScoresAndSumsUpWhatThereIsToSee) {
    udb::Database_t database;
    udb::Track_t linked = Walk(45);
    linked.Links(udb::Links_t({L"http://h/"}));
    database.trk_insert(Trk(L"Linked"), linked);
    database.trk_insert(Trk(L"Hour"), Walk(60));
    database.trk_insert(Trk(L"Longer"), Walk(64));
    Add(database, 3, Type_t::Photo);
    Add(database, 1, Type_t::Video);

    // The waypoints give 10 + 3 + 3 + 11 = 27. The track gives 45: 10 for the way, 10 for
    // altitudes, 20 for 45 minutes and 5 for the link.
    EXPECT_EQ(72u, DatabaseScore(database, Trk(L"Linked")));
    // Exactly an hour still falls in the 30 minute row: 10 + 10 + 20 + 27.
    EXPECT_EQ(67u, DatabaseScore(database, Trk(L"Hour")));
    EXPECT_EQ(27u, DatabaseScore(database, Trk(L"Missing")));
    // Only the end is compared, because the distance depends on the user's units.
    EXPECT_THAT(DatabaseSynopsis(database, Trk(L"Linked")),
                ::testing::EndsWith(L", duration 0:45:00, 3 photos, 1 video"));
    EXPECT_EQ(L"", DatabaseSynopsis(database, Trk(L"Missing")));

    Add(database, 60, Type_t::User);
    // Both parts are at their limit: 10 + 10 + 30 for the track, and 27 + 60 cut to 50 for the
    // waypoints.
    EXPECT_EQ(100u, DatabaseScore(database, Trk(L"Longer")));
}

TEST(Recipe, TakesTheUsersWaypointsBesideEachTrack) {
    udb::Database_t database;
    udb::Track_t recorded = Walk(90);
    recorded.DeviceName(std::wstring(L"Watch"));
    database.trk_insert(Trk(L"A"), recorded);
    database.trk_insert(Trk(L"C"), {});
    database.trk_insert(Trk(L"B"), TrackThrough({At(5, 5), At(5, 5.001)}));
    // About 89 metres south of the first side, so near enough.
    Add(database, 1, Type_t::Photo, At(-0.0008, 0.002));
    Add(database, 1, Type_t::User, At(0.00225, 0.00225));  // in the middle of the square
    Add(database, 1, Type_t::MapPoint);
    // At 70 degrees north a degree of longitude is about a third as long as at the equator, so the
    // search box must be wider in longitude to reach the waypoint below.
    database.trk_insert(Trk(L"North"), TrackThrough({At(70, 5), At(70.001, 5)}));
    Add(database, 1, Type_t::User, At(70.0005, 5.0024));  // 91 metres to the east

    std::set<AdventureRecipe_t> recipes;
    PossibleAdventures(database, recipes);
    std::wstring found;
    for (const AdventureRecipe_t& recipe : recipes) {
        found += recipe.MainTrackId().Name().Str() +
                 std::to_wstring(recipe.Database().Waypoints().size()) + recipe.DeviceName();
    }
    // B and C score 0 and go by name, North has 1 for its waypoint, and A has 50 + 10.
    EXPECT_EQ(L"B0C0North1A1Watch", found);
    EXPECT_THROW(PossibleAdventures(database, recipes, [] { return true; }), glo::Terminate_t);

    // A ends exactly at the limit and stays.
    TrimOldTracks(database, glo::Time_t(1000 + 90 * 60));
    EXPECT_EQ(1u, database.Tracks().size());
}

TEST(Display, CountsBytesAndKnowsActivities) {
    std::wstring message;
    EXPECT_TRUE(ValidateTitle(std::wstring(80, L'a'), message) && ValidateTag(L"", message));
    EXPECT_EQ(L"", message);
    // Three bytes each in UTF-8 make 81, one more than the 80 that pass above.
    EXPECT_FALSE(ValidateTitle(std::wstring(27, L'€'), message));
    EXPECT_EQ(L"The title is too long.", message);
    EXPECT_FALSE(ValidateType(L"", message));

    EXPECT_EQ(L"Extreme", StringForDifficulty(9));
    EXPECT_EQ(L"Off Roading", TypeOfLocalizedString(L"off ROADING"));
    EXPECT_EQ(L"Adv Activity Default.tiff", ActivityTypeImageName(L"hiking"));
    EXPECT_EQ(L"http://h/a/WebPreview/a%20b", CoverArtImageUrl(L"http://h/a", L"a b"));
    EXPECT_EQ(L",a,b", TagsString({L"", L"a", L"b"}));
    // The whole hours in 32 bits of seconds: 4294967295 / 3600 = 1193046.47.
    EXPECT_EQ(1193046u, MaxDurationHours());
}

TEST(Display, ShowsValuesInTheUsersUnits) {
    EXPECT_EQ(L"0.9 mi", LengthString(1500));
    EXPECT_EQ(L"39 ft", ElevationString(12.0));
    EXPECT_EQ(L"", ElevationString({}));
    EXPECT_EQ(L"1 h 30 min", DurationString(glo::TimeSpan_t(5400)));
    EXPECT_EQ(L"", DurationString({}));
    EXPECT_EQ(2668768u, MaxLengthMiles());
    EXPECT_EQ(L"Off Roading", LocalizeType(L"Off Roading"));
    EXPECT_EQ(L"off roading", LocalizeType(L"off roading"));

    const Adventure_t adventure(Trk(L"Main"), Walk(60), L"", "dated");
    EXPECT_EQ(DatePostedString(glo::Time_t(1000)), DateString(adventure));
    EXPECT_THAT(DateString(adventure), ::testing::HasSubstr(L"1970"));
    EXPECT_EQ(L"", DatePostedString({}));
}

TEST(Bundle, StaysInItsFolder) {
    // The dots and the extension make one plain name, which doesn't lead out of the root.
    EXPECT_EQ(RootAdventuresFolderPath() + L"...adb/",
              RoutalisAdventureBundlePath(L"/no/such", ".."));
    // The last one needs its length, or the text would end at the null character.
    for (const std::string& id :
         {std::string(), std::string("../a"), std::string("a\\b"), std::string("a\0b", 3)}) {
        EXPECT_THROW(RoutalisAdventureBundlePath(id), base::except::OutOfRange_t);
    }
}

}  // namespace
}  // namespace adv

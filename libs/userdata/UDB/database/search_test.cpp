// Finding records by area and text, and the stacks.
#include "UDB/database/testing.h"

using namespace udb;
using namespace udb::testing;

namespace {

// Hides one waypoint and lets no route or track pass, to show that the searches ask the filter.
struct WithoutLake_t : Filter_t {
    bool HasWaypoint(const WaypointId_t& key) const override { return key != Wpt(L"Lake"); }
    bool HasRoute(const RouteId_t&) const override { return false; }
    bool HasTrack(const TrackId_t&) const override { return false; }
};

class Search : public DatabaseFixture_t {
protected:
    const Filter_t mAll;
};

class Stacks : public DatabaseFixture_t {
protected:
    // Turns metres into the units of positions. The photos are placed along the equator, where a
    // unit of longitude is as long as one of latitude.
    static geo::Semicircle_t Meters(double meters) {
        return static_cast<geo::Semicircle_t>(meters / geo::gcMetersPerSemicircle);
    }
    void AddPhoto(const std::wstring& name, double metersEast) {
        AddWaypoint(name, {0, Meters(metersEast)}, Type_t::Photo);
    }

    // For each waypoint "T" or "c" and its stack, or "-".
    std::string Roles() const {
        // The waypoints come in the order of their keys, not of insertion. "T0c0-" means that the
        // first is the top of stack 0, the second is another member of it, and the third is in
        // none.
        std::string roles;
        for (const auto& [key, waypoint] : mDb.Waypoints()) {
            const auto id = waypoint.StackId();
            roles += !id.IsKnown()
                         ? "-"
                         : (waypoint.IsStackTop() ? "T" : "c") + std::to_string(id.GetValue());
        }
        return roles;
    }
};

}  // namespace

TEST_F(Search, AProximityAreaHoldsItsWaypointWhateverItsRadius) {
    // A kilometre is 0.009° of latitude, and at 60° north 0.018° of longitude.
    const struct {
        geo::Position_t position;
        double radius;
        // The first case shows that the area is a box and no circle: its corner at 0.0088° north
        // and 0.0178° east is about 1.4 kilometres away, yet inside. Later cases cross the date
        // line, hold a pole or span the globe, and have tiny, negative and infinite radii.
        std::vector<geo::Position_t> inside;
        std::vector<geo::Position_t> outside;
    } cases[] = {
        {At(60, 8),
         1000,
         {At(60.0088, 8.0178), At(59.9912, 7.9822)},
         {At(60.0092, 8), At(60, 7.9818)}},
        {At(60, 179.99), 1000, {At(60, -179.995)}, {At(60, -179.99), At(60, 0)}},
        {At(60, 8), 1e-9, {}, {At(60, 9)}},
        {At(60, 8), -1000, {}, {At(60.001, 8), At(60, 9)}},
        {At(89, 8), 200'000, {At(90, 0), At(88, -172)}, {At(87, 8)}},
        {At(-90, 8), 1000, {At(-89.995, 100)}, {At(-89.9, 8)}},
        {At(60, 8), 1e25, {At(-90, 0), At(90, 180), At(0, -100)}, {}},
        {At(60, 8), HUGE_VAL, {At(-90, 0)}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.radius);
        Waypoint_t waypoint(c.position);
        waypoint.Proximity(c.radius);
        mDb.clear();
        mDb.wpt_insert(Wpt(L"Rock"), waypoint);
        // This one has no proximity radius, so wpt_find must give both and wpt_findprox just the
        // other.
        AddWaypoint(L"Plain", c.position);
        EXPECT_EQ(NamesIn(mDb.wpt_find({c.position, c.position}, mAll)), "Plain,Rock");
        EXPECT_EQ(NamesIn(mDb.wpt_findprox({c.position, c.position}, mAll)), "Rock");
        for (const geo::Position_t& place : c.inside) {
            EXPECT_EQ(NamesIn(mDb.wpt_findprox({place, place}, mAll)), "Rock");
            // The place is in the area but not at the waypoint, so a plain search must not find
            // it.
            EXPECT_EQ(NamesIn(mDb.wpt_find({place, place}, mAll)), "");
        }
        for (const geo::Position_t& place : c.outside) {
            EXPECT_EQ(NamesIn(mDb.wpt_findprox({place, place}, mAll)), "");
        }
    }
    EXPECT_FALSE(mDb.prx_empty());
}

TEST_F(Search, WaypointsInCirclesAndRings) {
    AddWaypoint(L"Camp", At(0, 0));
    AddWaypoint(L"Lake", At(0, 0.005));        // 557 metres away
    // This is within 0.009° both ways, and so in the box around the large circle, but outside the
    // circle itself.
    AddWaypoint(L"Corner", At(0.008, 0.008));  // 1259
    const geo::Circle_t large = Circle({}, 1000);
    const geo::Circle_t small = Circle({}, 500);
    EXPECT_EQ(NamesIn(mDb.wpt_find(large, {}, mAll)), "Camp,Lake");
    EXPECT_EQ(NamesIn(mDb.wpt_find(large, {}, WithoutLake_t())), "Camp");
    // The second circle cuts a hole. Camp lies at the centre and drops out, and with two equal
    // circles below nothing is left.
    EXPECT_EQ(NamesIn(mDb.wpt_find(large, small, mAll)), "Lake");
    EXPECT_EQ(NamesIn(mDb.wpt_find(large, large, mAll)), "");
    // A hole wider than the circle is refused, and so is a box that was never set.
    EXPECT_THROW(mDb.wpt_find(small, large, mAll), base::except::OutOfRange_t);
    EXPECT_THROW(mDb.wpt_find(geo::Box_t(), mAll), base::except::OutOfRange_t);
}

// Ninety metres to the east or west, at every latitude and across the date line.
TEST_F(Search, CirclesAreRoundEverywhere) {
    for (const double latitude : {0.0, 47.0, -60.0, 70.0, 89.9}) {
        for (const double longitude : {10.0, 180.0}) {
            SCOPED_TRACE(latitude);
            mDb.fast_clear();
            // The degrees of longitude that make 90 metres at this latitude: about 0.0008 at the
            // equator and twice that at 60°.
            const double east =
                90 / (std::cos(latitude * M_PI / 180) * M_PI / 180 * geo::gcEarthRadius);
            const geo::Circle_t circle = Circle(At(latitude, longitude), 100);
            // At longitude 180 the sum passes the date line, and the remainder brings it back to
            // just above -180.
            AddWaypoint(L"East", At(latitude, std::remainder(longitude + east, 360)));
            AddWaypoint(L"West", At(latitude, longitude - east));
            // At 1.2 times 90 metres this is 108 metres away, just outside the circle of 100.
            AddWaypoint(L"Far", At(latitude, longitude - 1.2 * east));
            EXPECT_EQ(NamesIn(mDb.wpt_find(circle, {}, mAll)), "East,West");
            // The ends of the track are some 111 metres north and south of the nearest place and
            // so outside the circle. Just the line between them comes within 90 metres.
            const Track_t track = TrackThrough(
                {At(latitude - 0.001, longitude - east), At(latitude + 0.001, longitude - east)});
            mDb.trk_insert(Trk(L"Walk"), track);
            EXPECT_EQ(NamesIn(mDb.trk_find(circle, mAll)), "Walk");
            EXPECT_FALSE(track.ClosestPoint(circle).IsEnd());
        }
    }
}

TEST_F(Search, WaypointsByText) {
    Waypoint_t shop;
    shop.Description(L"Main Street");
    shop.AddLinks(Links_t({L"http://example.org/\u00e4pfel"}));
    mDb.wpt_insert(Wpt(L"Shop"), shop);
    // It has the same texts as the shop but is no waypoint of the user's, so none of the searches
    // below may give it.
    mDb.wpt_insert(Wpt(L"Turn", Type_t::MapPoint), shop);
    AddWaypoint(L"Buoy", {}, Type_t::DeviceClass13);
    GeocacheData_t listing;
    listing.name = L"Old Oak";
    listing.hints = L"roots";
    listing.placedBy = L"Ann";
    listing.shortDescriptions = {{L"brief"}};
    listing.longDescriptions = {{L"first"}, {L"second"}};
    Waypoint_t cache;
    // The key has the code C17, but the search goes by the listing: "oak" finds the cache and
    // "C17" does not.
    cache.GeocacheData(listing);
    mDb.wpt_insert(Wpt(L"C17", Type_t::Geocache), cache);

    const std::pair<const wchar_t*, const char*> cases[] = {
        {L"", "Buoy,C17,Shop"}, {L"main", "Shop"}, {L"\u00c4PF", "Shop"}, {L"uo", "Buoy"},
        {L"oak", "C17"},        {L"C17", ""},      {L"root", "C17"},      {L"ann", "C17"},
        {L"brief", "C17"},      {L"second", "C17"}};
    // An empty text finds all that may be found. Upper and lower case are the same, also beyond
    // ASCII, and "uo" shows that a match may begin inside a word.
    for (const auto& [text, found] : cases) {
        EXPECT_EQ(NamesIn(mDb.wpt_search_for(text, Circle({}, 10), {})), found) << text;
    }
}

TEST_F(Search, TooManyWaypointsAreThinned) {
    // Even numbers lie near the origin, odd ones a million units further both ways.
    for (int i = 0; i < 200; ++i) {  // in two clusters
        AddWaypoint(std::to_wstring(100 + i),
                    {i * 37 % 101 + i % 2 * 1'000'000, i + i % 2 * 1'000'000});
    }
    const geo::Box_t box = Around(0, 0, 1);
    bool isThinned = false;
    // The limit equals the number of waypoints, so nothing is left out. With 199 below, one too
    // many is enough to thin them to fewer than 20.
    EXPECT_EQ(mDb.wpt_find_distfiltered(box, 1000, 200, isThinned).size(), 200u);
    EXPECT_EQ(mDb.wpt_find_distfiltered(box, 1000, 200, {}, 0, isThinned, mAll).size(), 200u);
    EXPECT_FALSE(isThinned);

    const std::set<WaypointId_t> few = mDb.wpt_find_distfiltered(box, 1000, 199, isThinned);
    EXPECT_TRUE(isThinned);
    EXPECT_LT(few.size(), 20u);
    // The last digit of the name has the parity of i, and the code of a digit has the parity of
    // the digit, so an odd one means the far cluster.
    const auto isFar = [](const WaypointId_t& key) { return key.Name().Str().back() % 2 == 1; };
    // Both clusters must still be represented after the thinning.
    EXPECT_TRUE(std::ranges::any_of(few, isFar) && !std::ranges::all_of(few, isFar));

    // These stand for no cluster, since they are not the user's.
    std::set<WaypointId_t> preferred;
    for (const wchar_t* name : {L"Lake", L"P", L"Q", L"R"}) {
        AddWaypoint(name, {}, Type_t::MapPoint);
        preferred.insert(Wpt(name));
    }
    // Lake is filtered out and R is dropped, while P and Q stay beside at least one of the
    // numbered waypoints.
    EXPECT_THAT(
        NamesIn(mDb.wpt_find_distfiltered(box, 1000, 9, preferred, 1, isThinned, WithoutLake_t())),
        ::testing::MatchesRegex("[0-9,]+P,Q"));
}

TEST_F(Search, RoutesAndTracksByTheirLines) {
    AddWaypoint(L"A", At(0, 0));
    AddWaypoint(L"B", At(0, 1));
    AddWaypoint(L"C", At(1, 1));
    AddRoute(L"Trip", {L"A", L"B", L"C"});
    // With a single via point it has no step, so the search at its own waypoint must not give it.
    AddRoute(L"No legs", {L"A"});
    mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(0, 0), At(0, 1), At(1, 1)}));
    mDb.trk_insert(Trk(L"Empty"), {});
    const auto found = [&](const auto& area, const FilterIntf_t& filter) {
        return NamesIn(mDb.rte_find(area, filter)) + "/" + NamesIn(mDb.trk_find(area, filter));
    };
    EXPECT_EQ(found(Around(0, 0), mAll), "Trip/Walk");
    EXPECT_EQ(found(Around(0.5, 1), mAll), "Trip/Walk");
    EXPECT_EQ(found(Around(0.5, 1), WithoutLake_t()), "/");
    // The place is in the middle of the square, half a degree from the nearest line.
    EXPECT_EQ(found(Around(0.5, 0.5), mAll), "/");  // inside their boxes only
    // The centre is 0.005° or 557 metres north of the first leg, so a radius of 600 reaches it and
    // 500 does not.
    EXPECT_EQ(found(Circle(At(0.005, 0.5), 600), mAll), "Trip/Walk");
    EXPECT_EQ(found(Circle(At(0.005, 0.5), 500), mAll), "/");
    // The centre lies some 157 metres beyond the corner at B, past the end of one leg and before
    // the start of the other. The route is not found there, but the track is.
    EXPECT_EQ(found(Circle(At(-0.001, 1.001), 500), mAll), "/Walk");  // at the corner

    // A track of a single point is found at that point, and also by its starting line, which
    // crosses the date line at 180.
    Track_t race = TrackThrough({At(5, 5)});
    race.StartingLine({At(6, 179.9), At(6, -179.9)});
    race.Description(L"Regatta");
    race.AddLinks(Links_t({L"http://example.org/results"}));
    mDb.trk_insert(Trk(L"Race"), race);
    EXPECT_EQ(found(Around(5, 5), mAll), "/Race");
    EXPECT_EQ(found(Around(6, 180), mAll), "/Race");
    // An empty text gives the tracks that have points and leaves out the empty one.
    EXPECT_EQ(NamesIn(mDb.trk_search_for(L"", {})), "Race,Walk");
    // Both names contain the letter, but the race is not near the origin.
    EXPECT_EQ(NamesIn(mDb.trk_search_for(L"A", Around(0, 0))), "Walk");
    EXPECT_EQ(NamesIn(mDb.trk_search_for(L"GATT", {})), "Race");
    EXPECT_EQ(NamesIn(mDb.trk_search_for(L"result", {})), "Race");
}

TEST_F(Stacks, FollowTheChangesOfWaypoints) {
    AddPhoto(L"a", 0);
    AddPhoto(L"b", 10);
    AddWaypoint(L"plain");
    // A photo with a proximity radius stays out of the stacks, though it lies at the same place as
    // the first one.
    Waypoint_t alarm;
    alarm.Proximity(5.0);
    mDb.wpt_insert(Wpt(L"q", Type_t::Photo), alarm);
    Complete();
    mDb.WptStackDist(Meters(100));
    EXPECT_EQ(Roles(), "T0c0--");
    // The forming of stacks is not broadcast.
    EXPECT_EQ(Heard(), "");

    AddPhoto(L"c", 20);
    // This one is five kilometres off and stays alone until the update below moves "c" to within
    // ten metres of it. The two then form stack 1.
    AddPhoto(L"d", 5000);
    EXPECT_EQ(Roles(), "T0c0c0---");
    mDb.wpt_update(Wpt(L"c", Type_t::Photo), Waypoint_t({0, Meters(5010)}), true);
    EXPECT_EQ(Roles(), "T0c0T1c1--");
    // With "a" gone, "b" is alone. A single waypoint makes no stack, so stack 0 ends.
    mDb.wpt_erase(Wpt(L"a"));
    EXPECT_EQ(Roles(), "-T1c1--");
    EXPECT_EQ(mDb.stk_find(Circle({}, 6000), Meters(100)), std::set{1u});
    // A copy of the database does not take the stacks along.
    EXPECT_TRUE(Database_t(mDb).Stacks().empty());

    // After the clearing, a photo ten metres from another forms no stack.
    mDb.stk_clear();
    AddPhoto(L"a", 0);
    EXPECT_EQ(Roles(), "------");
}

TEST_F(Stacks, OfAnEarlierDistanceComeBack) {
    AddPhoto(L"b", 0);
    AddPhoto(L"c", 500);
    mDb.WptStackDist(Meters(1000));
    AddPhoto(L"a", 10);
    // The photo that was there first stays the top when another joins the stack.
    EXPECT_EQ(Roles(), "c0T0c0");
    mDb.WptStackDist(Meters(100));
    EXPECT_EQ(Roles(), "T1c1-");
    mDb.WptStackDist(Meters(1000));
    // The stack has its number 0 again and not a new one, but its top is now "a".
    EXPECT_EQ(Roles(), "T0c0c0");

    mDb.wpt_change_key(Wpt(L"a"), Wpt(L"z", Type_t::Photo));  // the stacks go on naming "a"
    mDb.WptStackDist(Meters(100));
    // Now "b" is left as the top of stack 1, and "z" is in none though it lies ten metres away.
    EXPECT_EQ(Roles(), "T1--");
}

// Stack 0 belongs to the distance of 1000 and holds "a" and "b". The erasure of "a" must not touch
// stack 1, which belongs to the distance of 100.
TEST_F(Stacks, OfAnotherDistanceEndAlone) {
    AddPhoto(L"a", 500);
    AddPhoto(L"b", 0);
    mDb.WptStackDist(Meters(1000));
    mDb.WptStackDist(Meters(100));
    AddPhoto(L"c", 10);
    EXPECT_EQ(Roles(), "-c1T1");
    mDb.wpt_erase(Wpt(L"a"));
    EXPECT_EQ(Roles(), "c1T1");
}

TEST_F(Stacks, ManyNodesOfTheIndexAreCombinedIntoOneForEachPlace) {
    for (int i = 0; i < 300; ++i) {
        // The offsets within a place stay below 300 units, less than three metres, while the
        // places are five kilometres apart. So each of the three gets 100 videos.
        AddWaypoint(std::to_wstring(i), {i * 37 % 101, i % 3 * Meters(5000) + i}, Type_t::Video);
    }
    mDb.WptStackDist(Meters(100));
    ASSERT_EQ(mDb.Stacks().size(), 3u);
    for (const auto& [id, stack] : mDb.Stacks()) {
        EXPECT_EQ(stack.Members.size(), 100u);
        int tops = 0;
        for (const auto& [key, position] : stack.Members) {
            const Waypoint_t& member = mDb.wpt_find(key)->second;
            // The members must agree with their stack both ways: they carry its number, and its
            // box holds their positions.
            EXPECT_TRUE(member.StackId().GetValue() == id && stack.Box.Contains(position));
            tops += member.IsStackTop();
        }
        EXPECT_EQ(tops, 1);
    }
}

/*
 * Checks how waypoints, routes and tracks get from GPX text into the database and back. Most tests
 * build a small text from Tag() and Point(), pass it to Read(), and then look at mDatabase or
 * search the text from Written() for pieces. Read() adds to what the database holds, so a test
 * that reads twice clears it in between, which the fixture's own readers do themselves. Tests of
 * odd input also fix what it turns into: a default, an unknown value or a numbered name.
 */
#include <gtest/gtest.h>

#include "GPXEX/testing.h"
#include "PRO/profile_manager.h"
#include "UDB/extensions/route_trail.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using CalcType_t = udb::Route_t::CalcType_t;

// "<a>inside</a>"
std::string Tag(const std::string& name, const std::string& inside = {}) {
    // `inside` goes in as it is, so markup nests, and a special character has to come as an
    // entity. The name is repeated in the closing tag and thus cannot carry attributes; elements
    // with attributes are spelled out or made by Point().
    return "<" + name + ">" + inside + "</" + name + ">";
}

// Whole degrees on the zero meridian are enough to tell points apart. The latitude is not checked,
// so that tests can ask for impossible ones such as 91 or 350.
std::string Point(const std::string& tag, const std::string& inside, int latitude = 45) {
    return "<" + tag + " lat='" + std::to_string(latitude) + "' lon='0'>" + inside + "</" + tag +
           ">";
}

// Keeps the order of the table, which is that of its keys and not of the file. The tests compare
// with ElementsAre, so they fix this order too.
template <typename Table>
std::vector<std::wstring> NamesIn(const Table& table) {
    std::vector<std::wstring> names;
    for (const auto& [key, record] : table) {
        names.push_back(key.Name().Str());
    }
    return names;
}

// Adds short ways to read one record and get at it. The references they return point into
// mDatabase and end with its next clear(), hence with the next call of one of these readers.
class GpxRecords : public GpxTest_t {
protected:
    // The type in the key is left at its default, and entries of type 17, 14 or 8 are found all
    // the same. The name must exist, since the result of the search is dereferenced at once.
    const std::pair<const udb::WaypointId_t, udb::Waypoint_t>& Entry(const std::wstring& name) {
        return *mDatabase.wpt_find({udb::Name_t(name), {}});
    }
    // `inside` is the content of one `wpt`. Without the clear() an earlier waypoint could come
    // first, and a repeated name would get a number.
    const udb::Waypoint_t& ReadWaypoint(const std::string& inside) {
        mDatabase.clear();
        return Read(Point("wpt", inside)).wpt_begin()->second;
    }
    // `inside` holds the route's points as well as its own elements. It needs at least one
    // `rtept`, since a route without points is not stored and there would be no first one to
    // return.
    const udb::Route_t& ReadRoute(const std::string& inside) {
        mDatabase.clear();
        return Read(Tag("rte", inside)).rte_begin()->second;
    }
    // Puts the extensions on the single point of a single segment, so the first point of the first
    // track is the one that was asked for.
    const udb::Trackpoint_t& ReadTrackpoint(const std::string& extensions) {
        mDatabase.clear();
        const std::string point = Point("trkpt", Tag("extensions", extensions));
        return *Read(Tag("trk", Tag("trkseg", point))).trk_begin()->second.begin();
    }
};

// A round trip would not notice two fields that are mixed up both ways.
TEST_F(GpxRecords, ValuesReachTheirFields) {
    Read(EveryExtension(TESTDATA));
    const udb::Waypoint_t& cafe = mDatabase.wpt_find({udb::Name_t(L"Café & <Bar> 😀"), {}})->second;
    // Positions are in semicircles, 2^31 of them to 180 degrees: 2^29 is 45 degrees north and
    // -2^30 is 90 degrees west. The two differ in size and sign, so swapped coordinates would
    // show.
    EXPECT_EQ(geo::Position_t(1 << 29, -(1 << 30)), cafe.Position());
    EXPECT_EQ(udb::Symbol_t{26}, cafe.Symbol());
    EXPECT_EQ(50.5, cafe.Proximity());
    EXPECT_EQ(-1.75, cafe.Temperature());
    EXPECT_EQ(L"1 High Street\nBack door", cafe.Address());
    EXPECT_EQ(glo::Time_t(1330837567), cafe.CreationTime());

    EXPECT_EQ(17, Entry(L"GC1").first.Type().Type());
    EXPECT_EQ(4, Entry(L"GC1").second.GeocacheData().GetValue().awesomeness);
    EXPECT_EQ(14, Entry(L"Photo").first.Type().Type());
    EXPECT_EQ(L"DCIM/1.jpg", Entry(L"Photo").second.PhotoPath());
    EXPECT_EQ(1, Entry(L"Photo").second.Links().size());
    EXPECT_EQ(8, Entry(L"Start").first.Type().Type());
    // The parts differ from one another, so two that change places are noticed. 0xFFFFFFFF uses
    // the full 32 bits, as does the road's number further down.
    EXPECT_EQ(
        udb::MapIds_t(5, 3, 0x11223344, 0x05060708, 0xFFFFFFFF,
                      udb::ExtFeatureId_t(udb::ExtFeatureId_t::Bytes_t{13, 2, 3, 4, 5, 6, 7, 8})),
        Entry(L"Start").second.BestMapIds());

    const udb::Route_t& route = mDatabase.rte_begin()->second;
    EXPECT_EQ(udb::Color_t::DarkGrey, route.Color());
    EXPECT_EQ(2, route.ProfileId());
    EXPECT_EQ(4294967295, route.Extensions().GetExtension<udb::RouteTrail_t>(0)->roadId);
    // The leg from one via point to the next is split into nodes, each with a path of its own.
    // Here the first leg has two, of 3 and 2 points, and the last path ends exactly on the
    // waypoint `Bend`.
    std::vector<std::size_t> lengths;
    for (const udb::RouteNode_t& node : route.via_begin().Nodes()) {
        lengths.push_back(node.path.Polyline().size());
    }
    EXPECT_THAT(lengths, ElementsAre(3, 2));
    EXPECT_EQ(Entry(L"Bend").second.Position(),
              route.via_begin().Nodes().back().path.Polyline().back());
    EXPECT_EQ(7, route.Via(1)->profileId);
    EXPECT_EQ(glo::TimeSpan_t(2700), route.Via(2)->stopDuration);

    const udb::Track_t& track = mDatabase.trk_begin()->second;
    EXPECT_EQ(-9, track.DeviceStats().GetValue().MinElevation);
    EXPECT_EQ(18, track[0].AirTemperature);
    EXPECT_EQ(101325.5, track[0].BPressure);
    EXPECT_EQ(-1, track[0].Accelerations.begin()->first);
    EXPECT_TRUE(track[2].NewSegment);
}

TEST_F(GpxRecords, PlainElementsOfAWaypoint) {
    EXPECT_EQ(L"c", ReadWaypoint(Tag("cmt", "c")).Description());
    // An empty `desc` still counts as present and hides the `cmt`, which is used only where `desc`
    // is missing.
    EXPECT_EQ(L"", ReadWaypoint(Tag("cmt", "c") + Tag("desc")).Description());
    // `note` becomes the `cmt` and `name` the `desc`. For the `Waypoint|` types both are kept,
    // `desc` first, unless the note is blank or one text begins with the other; then the longer
    // one is enough. Differences in white space do not count, but it is not simply dropped: "P 1"
    // would otherwise look like the start of "P10 has room". An empty `desc` gives an empty
    // description here too.
    const struct {
        const char* type;
        const char* note;
        const char* name;
        const wchar_t* description;
    } places[] = {
        {"Waypoint|Virtual Stage", "Count the windows", "Stage 1", L"Stage 1\nCount the windows"},
        {"Waypoint|Parking Area", "\n ", "Parking", L"Parking"},
        {"Waypoint|Parking Area", "Parking", "Parking at the mill", L"Parking at the mill"},
        {"Waypoint|Parking Area", "Parking at the mill", "Parking", L"Parking at the mill"},
        {"Waypoint|Parking Area", "Parking\nTwo cars", "Parking Two cars", L"Parking Two cars"},
        {"Waypoint|Parking Area", "P10 has room", "P 1", L"P 1\nP10 has room"},
        {"Waypoint|Parking Area", "Two cars", "", L""},
        {"Geocache|Traditional Cache", "Two  cars", "Two cars", L"Two cars"}};
    for (const auto& [type, note, name, description] : places) {
        EXPECT_EQ(
            description,
            ReadWaypoint(Tag("cmt", note) + Tag("desc", name) + Tag("type", type)).Description());
    }
    EXPECT_FALSE(ReadWaypoint(Tag("desc", "d")).CreationTime().IsKnown());
    // These are one instant: 10:00 at +01:30, 07:00 at -01:30 and so on are 08:30 UTC. A fraction
    // of a second is cut off, a time without an offset is taken as UTC, and 24:00 is the start of
    // the next day, to which -08:30 adds the rest.
    for (const char* time :
         {"2012-06-01T10:00:00.9+01:30", "2012-06-01T07:00:00-01:30", "2012-06-01T09:00:00+00:30",
          "2012-06-01T08:00:00-00:30", "2012-06-01T08:30:00", "2012-05-31T24:00:00-08:30"}) {
        EXPECT_EQ(L"2012-06-01T08:30:00Z",
                  ReadWaypoint(Tag("time", time)).CreationTime().GetValue().StrUtc())
            << time;
    }
    // An unknown name, a number that is too high, missing, negative or too long for 32 bits: each
    // ends at the same fallback symbol, and none makes the reading fail.
    for (const char* name :
         {"Dragon", "Symbol 300", "Symbol ", "Symbol 99999999999", "Symbol -1"}) {
        EXPECT_EQ(udb::Symbol_t{141}, ReadWaypoint(Tag("sym", name)).Symbol()) << name;
    }
    // Rounding goes to the nearest semicircle, so 0.6 becomes 1 and -1.4 becomes -1. Cutting off
    // would give 0 for the first, and rounding down -2 for the second.
    mDatabase.clear();  // 0.6 and -1.4 semicircles
    EXPECT_EQ(geo::Position_t(1, -1),
              Read("<wpt lat='0.00000005' lon='-0.00000012'/>").wpt_begin()->second.Position());
}

// As 1970 it would make the track last for decades.
TEST_F(GpxRecords, ATimeThatCannotBeKeptIsNone) {
    const auto timeRead = [&](const char* time) {
        mDatabase.clear();
        const std::string track = Tag("trk", Tag("trkseg", Point("trkpt", Tag("time", time))));
        return Read(track).trk_begin()->second.begin()->Time;
    };
    // Besides the years far too early, these lie just outside the range once the offset is
    // applied: one second before 1970, and the first moment after the year 9999. 67536 is 65536 +
    // 2000, so a year kept in 16 bits would pass for 2000.
    for (const char* time :
         {"0001-01-01T00:00:00Z", "-0044-03-15T00:00:00Z", "1970-01-01T00:59:59+01:00",
          "9999-12-31T23:00:00-01:00", "67536-01-01T00:00:00Z"}) {
        EXPECT_FALSE(timeRead(time).IsKnown()) << time;
    }
    // Both ends of the range belong to it. Second 0 is a real time and must not be confused with
    // an unknown one.
    EXPECT_EQ(glo::Time_t(0L), timeRead("1969-12-31T23:00:00-01:00"));
    EXPECT_EQ(L"9999-12-31T23:59:59Z", timeRead("9999-12-31T23:59:59Z").GetValue().StrUtc());
}

TEST_F(GpxRecords, OneGenerationHidesTheOthers) {
    // The prefix stands for the generation of the extension, and the same value can thus be
    // offered in several of them.
    const auto generation = [](const std::string& prefix, const std::string& root,
                               const std::string& member, const std::string& value) {
        return Tag(prefix + ":" + root, Tag(prefix + ":" + member, value));
    };
    const std::string v2 = generation("v2", "WaypointExtension", "Depth", "2");
    const std::string v3 = generation("gpxx", "WaypointExtension", "Depth", "3");
    EXPECT_EQ(2, ReadWaypoint(Tag("extensions", v2)).Depth());
    EXPECT_EQ(3, ReadWaypoint(Tag("extensions", v2 + v3)).Depth());
    // The empty `wptx1` element still hides the depth in `gpxx`. One generation is taken as a
    // whole; values it lacks are not filled in from another.
    EXPECT_FALSE(
        ReadWaypoint(Tag("extensions", v3 + Tag("wptx1:WaypointExtension"))).Depth().IsKnown());

    const std::string point2 = generation("v2", "TrackPointExtension", "Temperature", "2");
    const std::string point3 = generation("gpxx", "TrackPointExtension", "Temperature", "3");
    EXPECT_EQ(2, ReadTrackpoint(point2).Temperature);
    EXPECT_EQ(3, ReadTrackpoint(point2 + point3).Temperature);
    EXPECT_FALSE(ReadTrackpoint(point3 + Tag("gpxtpx:TrackPointExtension")).Temperature.IsKnown());

    // The points need names, because an automatically named route is called after them, as in "A
    // to B".
    const std::string points = Point("rtept", Tag("name", "A")) + Point("rtept", Tag("name", "B"));
    const std::string named = generation("gpxx", "RouteExtension", "IsAutoNamed", "false");
    const std::string automatic = generation("v2", "RouteExtension", "IsAutoNamed", "1");
    // The two flags contradict each other, and here `v2`, which comes second, decides against
    // `gpxx`. The route then loses "Mine" and gets a made name. "false" and "1" also cover both
    // spellings of a boolean.
    ReadRoute(Tag("name", "Mine") + Tag("extensions", named + automatic) + points);
    EXPECT_THAT(NamesIn(mDatabase.Routes()), ElementsAre(L"A to B"));
    EXPECT_TRUE(mDatabase.rte_begin()->first.IsAutoNamed());
}

TEST_F(GpxRecords, TheModeChoosesTheGenerations) {
    udb::Trackpoint_t point;
    point.Temperature = 7;
    point.APressure = 1;
    point.Power = 2;
    udb::Track_t track;
    track.Color(udb::Color_t::None);
    track.push_back(point);
    mDatabase.trk_insert({udb::Name_t(L"T"), {}}, track);
    // No clear() before this: the waypoint joins the track inserted above, so that one text shows
    // the extensions of both.
    Read(Point("wpt", ""));

    // The older mode has a place for the temperature in `gpxx` but none for the pressure, which is
    // left out. The power is written in either mode.
    EXPECT_THAT(Written(Mode_t::Version3),
                AllOf(HasSubstr("gpxx:WaypointExtension"), Not(HasSubstr("wptx1")),
                      HasSubstr("<gpxx:Temperature>7<"), Not(HasSubstr("gpxtpx")),
                      Not(HasSubstr("prs:")), HasSubstr("pwr:")));
    EXPECT_THAT(Written(Mode_t::Newer),
                AllOf(Not(HasSubstr("gpxx:")), HasSubstr("wptx1:WaypointExtension"),
                      HasSubstr("<gpxtpx:atemp>7<"), HasSubstr("prs:"), HasSubstr("pwr:")));
}

TEST_F(GpxRecords, ExtensionsComeBackAsTheyAreSpelled) {
    // Chosen to break a careless round trip: a number with 15 significant digits, exponents, the
    // lowest 32-bit integer, empty list entries, and text with leading blanks, a line break and
    // escaped characters. The quotation mark stays as it is inside an element.
    const std::string waypoint =
        Tag("wptx1:WaypointExtension",
            "<wptx1:Proximity>1.23456789012346e+17</wptx1:Proximity>"
            "<wptx1:Depth>-1e-07</wptx1:Depth><wptx1:DisplayMode>SymbolOnly</wptx1:DisplayMode>"
            "<wptx1:Categories><wptx1:Category/><wptx1:Category> &lt;a&gt;\n\"</wptx1:Category>"
            "</wptx1:Categories><wptx1:Address/><wptx1:PhoneNumber/>"
            "<wptx1:PhoneNumber Category=\"\">&amp;5</wptx1:PhoneNumber>"
            "<wptx1:Samples>-2147483648</wptx1:Samples>");
    ReadWaypoint(Tag("extensions", waypoint));
    // An empty address is the one thing that does not come back, unlike an empty category or phone
    // number. The pattern cannot run past a `<`, so it removes just that element.
    const std::string withoutAddress =
        std::regex_replace(waypoint, std::regex("<[^<]*Address/>"), "");
    EXPECT_THAT(Written(Mode_t::Newer), HasSubstr(withoutAddress));

    // The comparison is of text, so the elements must stand here in the order in which they are
    // written. Infinity is spelled INF, as XML Schema has it.
    const std::string point =
        Tag("gpxtpx:TrackPointExtension", Tag("gpxtpx:atemp", "INF") + Tag("gpxtpx:wtemp", "-INF") +
                                              Tag("gpxtpx:depth", "0.123456789012346") +
                                              Tag("gpxtpx:cad", "7")) +
        Tag("prs:PressureExtension", Tag("prs:bpres", "1e+21")) +
        Tag("acc:AccelerationExtension",
            "<acc:accel offset=\"65535\" x=\"1.5e-08\" y=\"INF\" z=\"123456\"/>");
    ReadTrackpoint(point);
    EXPECT_THAT(Written(Mode_t::Newer), HasSubstr(point));
}

TEST_F(GpxRecords, NumbersMayBeSpelledInOddWays) {
    // A leading zero does not mean octal: " 012\n" is 12 and not 10. White space around the number
    // is ignored.
    const std::pair<const char*, int> cases[] = {{"-0", 0}, {"+7", 7}, {" 012\n", 12}};
    for (const auto& [text, number] : cases) {
        SCOPED_TRACE(text);
        const udb::Trackpoint_t& point = ReadTrackpoint(
            Tag("gpxtpx:TrackPointExtension", Tag("gpxtpx:depth", text) + Tag("gpxtpx:hr", text)) +
            Tag("pwr:PowerInWatts", text));
        EXPECT_EQ(number, point.Depth);
        EXPECT_EQ(number, point.HeartRate);
        EXPECT_EQ(number, point.Power);
    }
}

TEST_F(GpxRecords, RecordsGetFreeKeys) {
    const auto named = [](const char* tag, const char* name, int latitude) {
        return Point(tag, Tag("name", name), latitude);
    };
    const std::string longName = "A name that is much longer than any name that a device can show";
    const std::string track = Tag("trk", Tag("name", "T") + Tag("trkseg", Point("trkpt", "")));
    // "a" collides with "A", as case does not count. Its first candidate "a1" is reserved for the
    // later "A1", so it becomes "a2". The route's "A" at latitude 2 matches that waypoint by the
    // name and place in the file. The one at 5 matches none and becomes "A3", and the third point
    // shares it. The route without points is dropped, while the track without points is kept and
    // named "1".
    Read(named("wpt", "A", 1) + named("wpt", "a", 2) + named("wpt", "A1", 3) +
         named("wpt", longName.c_str(), 4) + Tag("rte", Tag("name", "No points")) +
         Tag("rte", named("rtept", "A", 2) + named("rtept", "A", 5) + named("rtept", "A", 5)) +
         track + track + Tag("trk"));
    EXPECT_THAT(NamesIn(mDatabase.Waypoints()),
                ElementsAre(L"A", plat::ReadableWide(longName), L"A1", L"a2", L"A3"));
    // A name that occurs in the file stays with its owner, even if an earlier record needed a
    // number. The tolerance is for the rounding to semicircles.
    EXPECT_NEAR(3, Entry(L"A1").second.Position().LatDegrees(), 1e-6);
    EXPECT_THAT(NamesIn(mDatabase.Routes()), ElementsAre(L"1"));
    EXPECT_THAT(NamesIn(mDatabase.Tracks()), ElementsAre(L"1", L"T", L"T 001"));
    std::vector<std::wstring> vias;
    for (const udb::RouteWaypoint_t& via : mDatabase.rte_begin()->second.Vias()) {
        vias.push_back(via.key.Name().Str());
    }
    // Route points follow their waypoint to its new name, though the file calls it "A" each time.
    EXPECT_THAT(vias, ElementsAre(L"a2", L"A3", L"A3"));
}

TEST_F(GpxRecords, TextsAreMadeWritable) {
    udb::Waypoint_t waypoint;
    // Of three lines two can be written, so the third is joined to the second with a blank.
    waypoint.Address(L"A\nB\nC");
    // The length is given because the text contains a null character, at which the constructor
    // would otherwise stop. XML 1.0 cannot hold this character, nor \x1 or the bell in the name
    // below, so U+FFFD replaces each.
    waypoint.City(std::wstring(L"x\0y\x1", 4));
    // There is no infinite altitude in the file; it is left out and reads back as unknown. Showing
    // the name only cannot be expressed either, and comes back as symbol and name.
    waypoint.Altitude(std::numeric_limits<double>::infinity());
    waypoint.DisplayMode(udb::DisplayMode_t::NameOnly);
    mDatabase.wpt_insert({udb::Name_t(L"Bell\a!"), {}}, waypoint);
    const std::string written = Written();
    mDatabase.clear();
    const auto& [key, read] = *Read(written).wpt_begin();
    EXPECT_EQ(L"Bell\uFFFD!", key.Name().Str());
    EXPECT_EQ(L"x\uFFFDy\uFFFD", read.City());
    EXPECT_EQ(L"A\nB C", read.Address());
    EXPECT_FALSE(read.Altitude().IsKnown());
    EXPECT_EQ(udb::DisplayMode_t::SymbolAndName, read.DisplayMode());
}

TEST_F(GpxRecords, AMarkedWaypointIsWrittenOnlyInItsRoute) {
    // Same name and same position, so the route uses this waypoint and does not add one of its
    // own.
    Read(Point("wpt", Tag("name", "A")) + Tag("rte", Point("rtept", Tag("name", "A"))));
    mDatabase.SetReadOnly();
    mDatabase.wpt_block_redundant_copy(Entry(L"A").first);
    // The name is still found, which shows that the `rtept` is written although the `wpt` is not.
    EXPECT_THAT(Written(), AllOf(Not(HasSubstr("<wpt")), HasSubstr("<name>A</name>")));
}

TEST_F(GpxRecords, GeocachesMayHoldAnything) {
    // Three places that cannot be used: a latitude beyond the pole, one without coordinates, and a
    // longitude too large for a double. They are skipped, but the log they belong to stays.
    const std::string noPlaces = Point("groundspeak:log_wpt", "", 91) + Tag("groundspeak:log_wpt") +
                                 "<groundspeak:log_wpt lat='1' lon='1e999'/>";
    // The inner `name` comes first and belongs to the attributes; it must not be taken for the
    // cache's own, "Oak". The blank terrain reads as 0.
    const std::string cache = Tag(
        "groundspeak:cache", Tag("groundspeak:attributes", Tag("groundspeak:name", "no")) +
                                 Tag("unknown") + Tag("groundspeak:difficulty", "2") +
                                 Tag("groundspeak:terrain", " ") + Tag("groundspeak:name", "Oak") +
                                 Tag("groundspeak:logs", Tag("groundspeak:log", noPlaces)));
    const auto listing = [](const std::string& ratings) {
        return Tag("stashfield:stashfield", Tag("stashfield:ratings", ratings));
    };
    // An element where a number is expected makes this listing unusable as a whole, and the next
    // one is used in its place. Mere bad text does not: "3x" counts as 3 and an empty difficulty
    // as 0.
    const std::string unreadable = listing(Tag("stashfield:size", Tag("b")));
    const std::string readable =
        listing(Tag("stashfield:difficulty") + Tag("stashfield:size", "3x"));

    EXPECT_EQ(2, ReadWaypoint(Tag("extensions", cache)).GeocacheData().GetValue().difficulty);
    // The listing only adds to a `cache`. Without one there is no geocache, however readable the
    // listing is.
    EXPECT_FALSE(ReadWaypoint(Tag("extensions", readable)).GeocacheData().IsKnown());
    // The values of the listing replace those of the cache, so the difficulty falls from 2 to 0.
    const udb::GeocacheData_t data =
        ReadWaypoint(Tag("extensions", unreadable + readable + cache)).GeocacheData().GetValue();
    EXPECT_EQ(L"Oak", data.name);
    EXPECT_EQ(0, data.difficulty);
    EXPECT_EQ(0, data.terrain);
    EXPECT_EQ(3, data.sizeRating);
    ASSERT_EQ(1, data.Logs().size());
    EXPECT_TRUE(data.Logs().front().positions.empty());
    EXPECT_THAT(Written(), Not(HasSubstr("stashfield")));  // no link names the service
}

TEST_F(GpxRecords, ALegThatCannotBeReadIsDirect) {
    // One leg with a single inner point. If it is read, the route has 3 points in total, the two
    // via points included; if it is dropped, 2 are left.
    const auto leg = [](int latitude, const std::string& subclass) {
        return Tag("gpxx:RoutePointExtension",
                   Point("gpxx:rpt", Tag("gpxx:Subclass", subclass), latitude));
    };
    const auto read = [&](const std::string& extensions) {
        return ReadRoute(Point("rtept", Tag("extensions", extensions), 1) + Point("rtept", "", 2));
    };
    const std::string subclass(36, '1');
    EXPECT_EQ(3, read(leg(3, subclass)).total_size());
    // A subclass of 6 characters in place of 36, or a latitude out of range, spoils the leg. 350
    // is not wrapped round to -10.
    EXPECT_EQ(2, read(leg(3, "0AFF00")).total_size());
    EXPECT_EQ(2, read(leg(91, subclass)).total_size());
    EXPECT_EQ(2, read(leg(350, subclass)).total_size());
    // A leg that cannot be read does not end the search: the second extension of the same point is
    // used.
    EXPECT_EQ(3, read(leg(91, subclass) + leg(3, subclass)).total_size());
}

TEST_F(GpxRecords, OnlyInnerPointsWithoutAViaPointShape) {
    const std::string shaping = Tag("trp:ShapingPoint");
    const std::string point = Point("rtept", Tag("extensions", shaping));
    std::vector<int> types;
    for (const udb::RouteWaypoint_t& via :
         ReadRoute(point + point +
                   Point("rtept", Tag("extensions", shaping + Tag("trp:ViaPoint"))) + point)
             .Vias()) {
        types.push_back(static_cast<int>(via.type));
    }
    // All but the third ask only to shape the route. The first and last are its ends and stay via
    // points, and the third is also marked as a via point, which wins. That leaves the second.
    EXPECT_THAT(types, ElementsAre(0, 1, 0, 0));
}

TEST_F(GpxRecords, StopsKeepTheirLength) {
    // Lengths are written anew with the largest units that fit, so 26 hours become a day and 2
    // hours. Half seconds survive, and a stop of no length is still written.
    const std::pair<const char*, const char*> cases[] = {
        {"PT26H", "P1DT2H"}, {"PT90S", "PT1M30S"}, {"PT12.5S", "PT12.5S"}, {"P0Y", "P0Y"}};
    for (const auto& [read, written] : cases) {
        ReadRoute(
            Point("rtept", "") +
            Point("rtept", Tag("extensions", Tag("trp:ViaPoint", Tag("trp:StopDuration", read)))));
        EXPECT_EQ(written, Between(Written(), "<trp:StopDuration>", "<"));
    }
}

// The one that the user has fixed counts, and not the trip planner's.
TEST_F(GpxRecords, ARouteComesBackWithItsStays) {
    // A copy, so it can be changed here and is still there to compare with after the clear(). The
    // changes reach the database only through the update below.
    udb::Route_t route = ReadRoute(Point("rtept", "") + Point("rtept", ""));
    udb::RouteWaypoint_t& last = *std::prev(route.via_end());
    last.layover = glo::TimeSpan_t(7200);
    last.stopDuration = glo::TimeSpan_t(600);
    mDatabase.rte_update_noAutoname(udb::RouteId_t(mDatabase.rte_begin()->first), route);
    const std::string written = Written();
    // 7200 seconds are the layover; the 600 of the other stay would have given PT10M.
    EXPECT_EQ("PT2H", Between(written, "<trp:StopDuration>", "<"));
    mDatabase.clear();
    EXPECT_TRUE(Read(written).rte_begin()->second.Equals(route));
}

// It names map features that were erased meanwhile.
TEST_F(GpxRecords, ARouteIsWrittenWhole) {
    // No `wpt` exists for these, so the route makes its own waypoints, of the type MapPoint that
    // the erasing below has to name.
    ReadRoute(Point("rtept", Tag("name", "A"), 0) + Point("rtept", Tag("name", "B"), 45) +
              Point("rtept", Tag("name", "C"), 90));
    for (const wchar_t* name : {L"A", L"C"}) {
        mDatabase.wpt_erase({udb::Name_t(name), udb::WaypointType_t::MapPoint});
    }
    // Only B is left. The points for A and C must therefore come from what the route itself still
    // knows, their position and name.
    ASSERT_EQ(1u, mDatabase.Waypoints().size());
    const std::string written = Written();
    for (const char* point : {R"(<rtept lat="0" lon="0"><name>A<)", R"(<rtept lat="45" lon="0">)",
                              R"(<rtept lat="90" lon="0"><name>C<)"}) {
        EXPECT_THAT(written, HasSubstr(point));
    }
}

// Routes can look up profiles only while a manager is set. The setting is global, so the
// destructor takes it back; otherwise it would last into tests that expect none.
class GpxProfiles : public GpxRecords {
protected:
    GpxProfiles() { pro::UseManagerForRoutes(); }
    ~GpxProfiles() override { udb::UseProfiles(nullptr); }

    // `mode` says how the leg after this point is calculated, `own` by what means it is travelled.
    // An empty `own` still writes its elements, which then count as no choice.
    static std::string Via(const std::string& mode, const std::string& own = {}) {
        return Point("rtept",
                     Tag("extensions", Tag("trp:ViaPoint", Tag("trp:CalculationMode", mode)) +
                                           Tag("vptm:ViaPointTransportationMode",
                                               Tag("vptm:TransportationMode", own))));
    }
    // The profile of each via point's leg, or 0 for the route's.
    static std::vector<int> ProfilesOfLegs(const udb::Route_t& route) {
        std::vector<int> profiles;
        for (const udb::RouteWaypoint_t& via : route.Vias()) {
            profiles.push_back(via.profileId.IsKnown() ? via.profileId.GetValue() : 0);
        }
        return profiles;
    }
};

TEST_F(GpxProfiles, WordsChooseProfileAndPreferences) {
    // The fallback for a route whose words name no profile, as in the last case. The count shows
    // that unknown or odd words do not create profiles.
    pro::ProfileManager().CurrentProfile(4);
    const std::size_t profileCount = pro::ProfileManager().Profiles().size();
    // Words are matched without regard to case, outer blanks or a blank between the parts. A route
    // gets preferences of its own only if the calculation differs from what its profile does
    // anyway. "Direct" does not say how to calculate on roads, so the last point's word is then
    // asked: "ShorterDistance" becomes the desired type, a second "Direct" leaves none.
    const struct {
        const char* transportation;
        const char* calculation;
        const char* last;
        int profile;
        bool hasOwnPreferences;
        std::optional<CalcType_t> desired;
    } cases[] = {
        {"Automotive", "FasterTime", "ShorterDistance", 1, false, {}},
        {" offroad ", "Shorter Distance", "ShorterDistance", 14, false, {}},
        {"Automotive", " curvyroads ", "ShorterDistance", 1, true, CalcType_t::CurvyRoads},
        {"Automotive", "Direct", "Direct", 1, true, {}},
        {"Automotive", "Direct", "ShorterDistance", 1, true, CalcType_t::ShorterDistance},
        {"Flying", "Direct", "", 6, false, {}},
        {"", "", "", 4, false, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.transportation) + c.calculation);
        // The first leg has its own means of travel, so its "ShorterDistance" says nothing about
        // the route. The second leg is the one that decides.
        const udb::Route_t& route = ReadRoute(
            Tag("extensions", Tag("trp:Trip", Tag("trp:TransportationMode", c.transportation))) +
            Via("ShorterDistance", "Walking") + Via(c.calculation) + Via(c.last));
        EXPECT_EQ(c.profile, route.ProfileId());
        EXPECT_EQ(c.hasOwnPreferences, route.Preferences().IsKnown());
        EXPECT_EQ(route.DesiredCalcType(), c.desired);
    }
    EXPECT_EQ(profileCount, pro::ProfileManager().Profiles().size());
}

TEST_F(GpxProfiles, OneStraightLegLeavesTheOthersOnTheRoad) {
    pro::ProfileManager().CurrentProfile(1);
    // Hiking now goes in straight lines by itself, so a direct leg can keep this profile. A
    // walking leg cannot, and has to change to 6.
    pro::ProfileManager().Preferences(7).UseAutoroute(false);  // hiking
    const std::string shaping = Point("rtept", Tag("extensions", Tag("trp:ShapingPoint")));
    // While some leg needs a road, the route keeps profile 1 and the direct legs get 6. A shaping
    // point continues the leg before it, hence 6 twice in the second case. If the legs without
    // their own profile are all direct, the route itself becomes 6 and they need nothing, as in
    // the last two; the walking leg in between keeps its 3.
    const struct {
        std::string points;
        int profile;
        std::vector<int> legs;
    } cases[] = {
        {Via("Direct") + Via("FasterTime") + Via("FasterTime"), 1, {6, 0, 0}},
        {Via("FasterTime") + Via("Direct") + shaping + Via("FasterTime"), 1, {0, 6, 6, 0}},
        {Via("FasterTime") + Via("FasterTime", "Walking") + Via("Direct"), 1, {0, 3, 6}},
        {Via("FasterTime") + Via("Direct", "Walking") + Via("Direct", "Hiking"), 1, {0, 6, 7}},
        {Via("Direct") + shaping + Via("Direct"), 6, {0, 0, 0}},
        {Via("Direct") + Via("FasterTime", "Walking") + Via("Direct"), 6, {0, 3, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.points);
        const udb::Route_t read = ReadRoute(c.points);
        EXPECT_EQ(c.profile, read.ProfileId());
        EXPECT_FALSE(read.Preferences().IsKnown());
        EXPECT_EQ(c.legs, ProfilesOfLegs(read));

        // The profiles must survive a second reading, and the second text must equal the first, so
        // that repeated saving does not change a route step by step.
        const std::string written = Written();
        mDatabase.clear();
        EXPECT_EQ(c.legs, ProfilesOfLegs(Read(written).rte_begin()->second));
        EXPECT_EQ(written, Written());
    }
}

TEST_F(GpxProfiles, AProfileIsWrittenAsItsActivity) {
    // A profile that the user made has a name no other program knows. The file gets "Hiking" from
    // its vehicle type, not "Dog" or "Walking".
    const int own =
        pro::ProfileManager().CreateProfile(L"Dog", L"Walking", pro::ProfileVehicleType_t::Hiking);
    udb::Route_t route = ReadRoute(Point("rtept", ""));
    route.Extensions().AddOrReplaceExtension(std::make_shared<udb::RouteTrail_t>(L"N", 1, 2), 0);
    // Changes the copy and puts it back under the same key, so the road added above is part of
    // each text.
    const auto writtenWith = [&](int profile) {
        route.ProfileId(profile);
        mDatabase.rte_update_noAutoname(udb::RouteId_t(mDatabase.rte_begin()->first), route);
        return Written();
    };
    EXPECT_THAT(writtenWith(own), AllOf(HasSubstr("Mode>Hiking<"), HasSubstr("NamedRoad")));
    // The number after the newest profile stands for one that does not exist, and the trip is left
    // out.
    EXPECT_THAT(writtenWith(own + 1), Not(HasSubstr("trp:Trip")));
    // Straight lines are no means of travel in the file. They are written as "Direct" at the via
    // point, from which the reader finds profile 6 again.
    EXPECT_THAT(writtenWith(6),
                AllOf(Not(HasSubstr("trp:Trip")),
                      HasSubstr("<trp:ViaPoint><trp:CalculationMode>Direct</trp:CalculationMode>"
                                "</trp:ViaPoint>")));
}

}  // namespace

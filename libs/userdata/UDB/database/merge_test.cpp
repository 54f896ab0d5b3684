/*
 * Checks what merging one database into another leaves in both of them. Tables of cases write the
 * databases as short words, which Fill() turns into records and Words() turns back into text, so
 * that a whole result is one string to compare. ExpectMerges() also plays the journal back and
 * expects the old destination again. Tests on the fixture build what words can't tell, such as
 * time stamps, photos, logs, tracks and overlays, and several merge again and again to see that
 * the data comes to rest. At the end a random test checks places and ways rather than names.
 */
#include "UDB/database/merge.h"

#include <filesystem>
#include <random>
#include <sstream>

#include "UDB/database/database_file.h"
#include "UDB/database/keys_of.h"
#include "UDB/database/testing.h"
#include "UDB/overlays/testing.h"

using namespace udb;
using namespace udb::testing;

namespace {

// Waypoints and routes as a line of words. "A/8/2x" is the waypoint A of type 8 at latitude 2, with
// the description "x". "c" stands for the listing of a geocache. "R=A,B" is a route, and "=A,B" one
// with an automatic name.
void Fill(Database_t& database, const std::string& words) {
    // Blanks part the words, so neither names nor descriptions can have any. Words are stored in
    // their order, and the texts here put the waypoints before the routes through them.
    std::wistringstream in(plat::ReadableWide(words));
    for (std::wstring word; in >> word;) {
        // The first separator decides the kind of word: "A/8/2x" ends its name at 1 and leaves
        // "8/2x", while "=A,B" ends it at 0 and has an empty name.
        const std::size_t nameEnd = word.find_first_of(L"/=");
        const std::wstring name = word.substr(0, nameEnd);
        std::wistringstream rest(word.substr(nameEnd + 1));
        if (word[nameEnd] == L'=') {
            std::vector<std::wstring> vias;
            for (std::wstring via; std::getline(rest, via, L',');) {
                vias.push_back(via);
            }
            // With an empty name the insertion finds one from the ends of the route, so "=A,B" is
            // stored as "A to B", and a second one as "A to B 1". Expected texts need these full
            // names.
            RouteId_t key = Rte(name);
            database.rte_insert(key, RouteThrough(database, vias));
            continue;
        }
        int type = 0, latitude = 0;
        // For "8/2x" this reads 8, drops the slash, reads 2 and leaves "x". With "0/2" nothing is
        // left to read and the description stays empty. A description must not begin with a digit,
        // which would go to the latitude.
        std::wstring description;
        (rest >> type).ignore() >> latitude >> description;
        // The listing does not depend on the type: "G/17/1c" is a geocache, but "G/8/2c" is a map
        // feature that carries a listing, as a route's copy of a geocache does.
        const bool isListed = description == L"c";
        Waypoint_t waypoint(At(latitude, 0), isListed ? L"" : description, {}, {},
                            Symbol_t::BlueFlag);
        if (isListed) {
            waypoint.GeocacheData(GeocacheData_t());
        }
        database.wpt_insert(Wpt(name, static_cast<Type_t>(type)), waypoint);
    }
    database.transaction_complete();
}

// The same way, but with all names.
std::string Words(const Database_t& database) {
    // Waypoints come first and then routes, each in the order of their container. An expected text
    // has to keep to that order, whatever the order was in the text given to Fill().
    std::string words;
    for (const auto& [key, waypoint] : database.Waypoints()) {
        words += plat::ReadableUtf8(
            key.Name().Str() + L"/" + std::to_wstring(key.Type().Type()) + L"/" +
            std::to_wstring(std::lround(waypoint.Position().LatDegrees())) +
            waypoint.Description() + (waypoint.GeocacheData().IsKnown() ? L"c " : L" "));
    }
    for (const auto& [key, route] : database.Routes()) {
        words += plat::ReadableUtf8(key.Name().Str()) + "=" + NamesIn(route.Vias()) + " ";
    }
    // Drops the last blank. For an empty database size() - 1 wraps round to the largest number,
    // and substr(0, ...) of an empty string still gives an empty one.
    return words.substr(0, words.size() - 1);
}

// The texts `merged` and `theirsAfterwards` are compared with what Words() gives. The source has a
// text of its own because a merge renames there, too, what got a number in the destination: after
// "A/0/1" meets "A/0/2 R=A" the source reads "A1/0/2 R=A1". Null stands for a source that stays as
// it was.
struct Case_t {
    const char* what;
    const char* ours;
    const char* theirs;
    const char* merged;
    const char* theirsAfterwards = nullptr;  // when they change
    bool isOursReadOnly = false;
};

// Runs each case on new databases, so the cases don't depend on their order.
void ExpectMerges(const std::vector<Case_t>& cases) {
    for (const Case_t& c : cases) {
        SCOPED_TRACE(c.what);
        // The 8 limits the names of waypoints: a second "Campsite" has to lose a letter for its
        // number and becomes "Campsit1". Names of routes may be longer.
        Database_t ours(Name_t(L"WPT"), 8), theirs(Name_t(L"WPT"), 8);
        Fill(ours, c.ours);
        Fill(theirs, c.theirs);
        if (c.isOursReadOnly) {
            // The rules ask the keys of our records for this. Such records keep name and data, but
            // others may still be added beside them: "A/8/1" with "A/0/2" gives "A/8/1 A1/0/2".
            ours.SetReadOnly();
        }
        // Taken as text before the merge, since that may change both databases.
        const std::string oursBefore = Words(ours), theirsBefore = Words(theirs);
        jnl::Journal_t journal;
        ours.record_to(&journal);
        // The result tells whether the destination has changed. A case fits this table only if its
        // change shows in Words(); a new time stamp or link alone would make the two sides of this
        // line disagree.
        EXPECT_EQ(MergeDatabase(theirs, ours, true), oursBefore != c.merged);
        EXPECT_EQ(Words(ours), c.merged);
        EXPECT_EQ(Words(theirs), c.theirsAfterwards ? c.theirsAfterwards : theirsBefore);
        // Recording has to end before the playback, or the steps back would be recorded in the
        // very journal that is being read.
        ours.record_to(nullptr);
        ours.playback_from(journal);
        EXPECT_EQ(Words(ours), oursBefore);
    }
}

// The second gets the data of the first, and then sends all of its own back.
void MergeEachOther(Database_t& first, Database_t& second) {
    for (auto [from, to] : {std::pair(&first, &second), {&second, &first}}) {
        // MergeDatabase() renames in its source. The copy takes these new names, and the sender
        // keeps its own, like a computer that has only mailed its file.
        Database_t mailed(*from);
        MergeDatabase(mailed, *to, true);
    }
}

// A geocache whose listing has one log. The merge compares the dates as text, and an empty date
// comes before each other one.
Waypoint_t Cache(double latitude, const std::wstring& logDate) {
    GeocacheData_t::Log_t log;
    log.date = logDate;
    GeocacheData_t data;
    data.AddLog(log);
    Waypoint_t waypoint(At(latitude, 0));
    waypoint.GeocacheData(data);
    return waypoint;
}

// Most tests merge mSource into the fixture's mDb, whose changes Undo() can take back once
// Complete() has closed what came before.
class Merging : public DatabaseFixture_t {
protected:
    Database_t mSource{Name_t(L"WPT"), 8};
};

}  // namespace

// Type 18 arrives as type 0, because AsMerged() makes a user's waypoint of it, while C of type 5
// stays behind as a feature that no route needs. Where both have a waypoint of one name, the place
// decides: "A/0/1x" and "A/0/1y" are two states of one, but latitudes 1 and 2 are two waypoints,
// and theirs gets a number.
TEST(MergeRules, Waypoints) {
    // With "A/0/1 A1/0/3" and "A/0/2 A2/0/4", TakeFirstNumber() finds A1 taken and leaves A as a
    // clash. A2 is in use in the source for another place, so A is settled as A3. Where our
    // feature lies elsewhere, ours moves instead: "A/8/1 R=A" becomes "A1/8/1 R=A1", and the
    // user's A gets the plain name.
    ExpectMerges({
        {"only the user's come alone", "", "A/0/1 B/18/2 C/5/3 D/17/4", "A/0/1 B/0/2 D/17/4"},
        {"the same", "A/0/1", "a/0/1", "A/0/1"},
        {"the same, of another user type", "A/8/1 R=A", "A/15/1", "A/15/1 R=A"},
        {"the same, but theirs is a feature", "A/0/1", "A/8/1", "A/0/1"},
        {"the same, of another type, read-only", "A/0/1", "A/15/1", "A/0/1", nullptr, true},
        {"elsewhere", "A/0/1", "A/0/2 R=A", "A/0/1 A1/0/2 R=A1", "A1/0/2 R=A1"},
        {"elsewhere, of type 18", "A/0/1", "A/18/2", "A/0/1 A1/0/2", "A1/0/2"},
        {"a number that either side has", "A/0/1 A1/0/3", "A/0/2 A2/0/4",
         "A/0/1 A1/0/3 A2/0/4 A3/0/2", "A2/0/4 A3/0/2"},
        {"a long name", "Campsite/0/1", "Campsite/0/2", "Campsit1/0/2 Campsite/0/1",
         "Campsit1/0/2"},
        {"merged before", "A/0/1 A1/0/2", "A/0/2", "A/0/1 A1/0/2", "A1/0/2"},
        {"merged before, and twice in the source", "A/0/1 A1/0/2", "A/0/2 A1/0/2 R=A",
         "A/0/1 A1/0/2 R=A1", "A/0/2 A1/0/2 R=A1"},
        {"merged before, and once more as a device cuts it", "A/0/1 A1/0/2xyz", "A/0/2xyz A1/0/2x",
         "A/0/1 A1/0/2xyz"},
        {"elsewhere, and twice in the source", "A/0/1", "A/0/2 A1/0/2 R=A", "A/0/1 A1/0/2 R=A1",
         "A/0/2 A1/0/2 R=A1"},
        {"elsewhere, and again as type 18", "A/0/1", "A/0/2 A1/18/2", "A/0/1 A1/0/2",
         "A/0/2 A1/18/2"},
        {"a feature is no duplicate", "A/0/1 A1/8/2", "A/0/2", "A/0/1 A1/8/2 A2/0/2", "A2/0/2"},
        {"edited", "A/0/1x", "A/0/1y", "A/0/1y"},
        {"edited, and ours read-only", "A/0/1x", "A/0/1y A1/0/1z", "A/0/1x A1/0/1z A2/0/1y",
         "A/0/1y A1/0/1z", true},
        {"our feature, here", "A/8/1x R=A", "A/0/1y", "A/0/1y R=A"},
        {"our feature with a note, here", "A/8/1x R=A", "A/0/1", "A/0/1x R=A"},
        {"our feature, elsewhere", "A/8/1 R=A", "A/0/2", "A/0/2 A1/8/1 R=A1"},
        {"our feature, read-only", "A/8/1", "A/0/2", "A/8/1 A1/0/2", "A1/0/2", true},
        {"their feature, in no route", "A/0/1", "A/8/2", "A/0/1"},
    });
}

// Two listings of one code are merged even at latitudes 1 and 2. Neither has a log, and on such a
// tie MergedListing() takes theirs, so the geocache moves to 2. A plain waypoint elsewhere is
// numbered on whichever side it is.
TEST(MergeRules, Geocaches) {
    // When "G/0/2" meets "G/17/1c G1/0/2", MoveAside() may use G1, although the source has it,
    // since that is the same waypoint. At one place "G/0/1x" keeps its note, gets the listing and
    // then the type of theirs, which gives "G/17/1xc".
    ExpectMerges({
        {"a listing that has moved", "G/17/1c R=G", "G/17/2c", "G/17/2c R=G"},
        {"their waypoint, elsewhere", "G/17/1c", "G/0/2 R=G", "G/17/1c G1/0/2 R=G1", "G1/0/2 R=G1"},
        {"our waypoint, elsewhere", "G/0/2 R=G", "G/17/1c", "G/17/1c G1/0/2 R=G1"},
        {"both, and merged there before", "G/0/2", "G/17/1c G1/0/2", "G/17/1c G1/0/2"},
        {"as an older unit sends it", "G/17/1c", "G/0/1 N/0/2 R=G", "G/17/1c N/0/2 R=G"},
        {"as an older unit has sent it", "G/0/1x R=G", "G/17/1c", "G/17/1xc R=G"},
        {"a copy in their route, elsewhere", "G/0/1", "G/8/2c R=G", "G/0/1 G1/8/2c R=G1",
         "G1/8/2c R=G1"},
        {"a copy in their route is not our numbered place", "G/0/1 G1/8/2x Q=G1", "G/8/2c R=G",
         "G/0/1 G1/8/2x G2/8/2c Q=G1 R=G2", "G2/8/2c R=G2"},
        {"a copy in our route, elsewhere", "G/8/2c R=G", "G/0/1", "G/0/1 G1/8/2c R=G1"},
        {"a copy in their route, here", "G/0/1x", "G/8/1c R=G", "G/0/1x R=G"},
        {"a copy in our route, here", "G/8/1c R=G", "G/0/1x", "G/0/1x R=G"},
        {"our feature at their geocache", "G/8/1 R=G", "G/17/1c", "G/17/1c R=G"},
    });
}

// Features come over with the routes that need them, through MergeVia(). Which of two features
// called A keeps the name depends on their route: the named R keeps it and ours becomes A1 along
// with Q, but an automatic name may change, so there theirs becomes A1 and the route "A1 to A1".
TEST(MergeRules, TheWaypointsOfRoutes) {
    // A note on one side only is added to ours or kept there, without a second waypoint: "A/8/1
    // Q=A" with "A/8/1x R=A,A" gives one A with the note x for both routes.
    ExpectMerges({
        {"a feature comes with its route", "", "A/8/1 R=A,A", "A/8/1 R=A,A"},
        {"their feature at our waypoint", "A/0/1x", "A/8/1y R=A", "A/0/1x R=A"},
        {"their feature elsewhere", "A/0/1", "A/8/2 R=A", "A/0/1 A1/8/2 R=A1", "A1/8/2 R=A1"},
        {"our feature, without its note", "A/8/1x Q=A", "A/8/1 R=A,A", "A/8/1x Q=A R=A,A"},
        {"their feature, without its note", "A/8/1 Q=A", "A/8/1x R=A,A", "A/8/1x Q=A R=A,A"},
        {"two features, a named route", "A/8/1 Q=A", "A/8/2 R=A", "A/8/2 A1/8/1 Q=A1 R=A"},
        {"two features, an automatic name", "A/8/1 Q=A", "A/8/2 =A", "A/8/1 A1/8/2 A1 to A1=A1 Q=A",
         "A1/8/2 A1 to A1=A1"},
        {"two features, ours read-only", "A/8/1 Q=A", "A/8/2 R=A", "A/8/1 A1/8/2 Q=A R=A1",
         "A1/8/2 R=A1", true},
        {"two features, and ours took a number before", "A/8/2 A1/8/1 Q=A1 R=A", "A/8/1 Q=A",
         "A/8/2 A1/8/1 Q=A1 R=A", "A1/8/1 Q=A1"},
        {"the first note on a place of our route", "A/8/1 B/0/2 Q=A,B", "A/8/1x B/0/2 Q=A,B",
         "A/8/1x B/0/2 Q=A,B"},
        {"another note there", "A/8/1x B/0/2 Q=A,B", "A/8/1y B/0/2 Q=A,B", "A/8/1x B/0/2 Q=A,B"},
        {"a note there, and ours read-only", "A/8/1 Q=A", "A/8/1x Q=A", "A/8/1 Q=A", nullptr, true},
        {"one name and via point, two places", "A/0/1 R=A", "A/0/2 R=A", "A/0/1 A1/0/2 R=A R 1=A1",
         "A1/0/2 R 1=A1"},
    });
}

// Names are found without regard to capitals, so "r=A" is our R. Routes are numbered after a
// blank, as in "R 1", unlike waypoints. Where we have "A to A 1=A,A" from an earlier merge, their
// "A to A=A,A" is recognized as that and renamed in the source instead of stored once more.
TEST(MergeRules, Routes) {
    ExpectMerges({
        {"the same", "A/0/1 R=A", "A/0/1 r=A", "A/0/1 R=A"},
        {"the same, all in small letters", "A/0/1 B/8/2 R=A,B", "a/0/1 b/8/2 r=a,b",
         "A/0/1 B/8/2 R=A,B"},
        {"two named ones", "A/0/1 R=A", "A/0/1 R=A,A", "A/0/1 R=A R 1=A,A", "A/0/1 R 1=A,A"},
        {"both named after the user's waypoints", "A/0/1 =A", "A/0/1 =A,A",
         "A/0/1 A to A=A A to A 1=A,A", "A/0/1 A to A 1=A,A"},
        {"merged before", "A/0/1 =A =A,A", "A/0/1 =A,A", "A/0/1 A to A=A A to A 1=A,A",
         "A/0/1 A to A 1=A,A"},
        {"theirs is named after a feature", "A/8/1 =A", "A/8/1 =A,A", "A/8/1 A to A=A A to A 1=A,A",
         "A/8/1 A to A 1=A,A"},
    });
}

// Each has another "Port". The routes there are renamed with it on the other side.
TEST(MergeRules, AutomaticallyNamedRoutesComeToRest) {
    // Both ports are user's waypoints, at latitudes 2 and 3, so one of them gets a number on each
    // side and the automatic names of its routes change with it.
    Database_t laptop(Name_t(L"WPT"), 8), desktop(Name_t(L"WPT"), 8);
    Fill(laptop, "Lake/0/1 Port/0/2 =Lake,Port =Port,Lake,Port");
    Fill(desktop, "Lake/0/1 Port/0/3 =Lake,Port");
    std::string before;
    for (int week = 0; week < 4; ++week) {
        // Overwritten every week, so the comparison after the loop asks that the fourth week
        // changes nothing. The two computers need not agree with each other.
        before = Words(laptop) + Words(desktop);
        MergeEachOther(laptop, desktop);
    }
    EXPECT_EQ(Words(laptop) + Words(desktop), before);
    EXPECT_EQ(laptop.Routes().size(), 5u);
}

// CanStandFor(a, b) asks whether b tells nothing that a lacks, and so depends on the order: the
// planned tour covers the plain one, but not the other way round.
TEST_F(Merging, ATourThatLostItsStaysOnTheWayIsNoNews) {
    Fill(mDb, "A/0/1 B/0/2 Tour=A,B");
    Route_t planned = mDb.rte_find(Rte(L"Tour"))->second;
    const Route_t plain = planned;
    std::prev(planned.via_end())->layover = glo::TimeSpan_t(7200);
    planned.Description(L"Steep");
    // These copies have to be made before the colour is set below. `other` has the layover of 7200
    // seconds until it gets 60 instead, and two different layovers are news.
    Route_t described = plain, other = planned;
    described.Description(L"Bridge closed");
    std::prev(other.via_end())->layover = glo::TimeSpan_t(60);
    // Only `planned` becomes red, and it must still stand for `plain`: a route without a colour of
    // its own brings no news against a coloured one.
    planned.Color(Color_t::Red);
    EXPECT_TRUE(CanStandFor(planned, plain));
    EXPECT_FALSE(CanStandFor(plain, planned));
    EXPECT_FALSE(CanStandFor(planned, described));
    EXPECT_FALSE(CanStandFor(planned, other));
}

// Two computers merge each other week by week. In between, places get better names on the first.
TEST_F(Merging, ATourStaysOneWhenItsPlacesGetOtherNames) {
    Fill(mSource, "A/0/1 B/0/2 C/0/3 Tour=A,B,C");
    MergeDatabase(mSource, mDb, true);
    // One place is renamed per week. The other side still has the old name at that position, so
    // the tour arrives with a via point that is called otherwise there.
    for (const auto& [name, better] : {std::pair(L"A", L"Hut"), {L"B", L"Pass"}, {L"C", L"Lake"}}) {
        mSource.wpt_change_key(Wpt(name), Wpt(better));
        MergeEachOther(mSource, mDb);
        EXPECT_EQ(NamesIn(mDb.Routes()) + " " + NamesIn(mSource.Routes()), "Tour Tour");
    }
    // The better names have to survive what comes back from the other side.
    EXPECT_EQ(NamesIn(mSource.rte_begin()->second.Vias()), "Hut,Pass,Lake");
}

// Only one side has the photo, so each finds the other's hut under another name.
TEST_F(Merging, AReversedTourPastAPhotoComesToRest) {
    // Both tours have one name but run in opposite directions, so neither can stand for the other.
    Fill(mDb, "Hut/0/3 Lake/0/1 Tour=Hut,Lake");
    Fill(mSource, "Hut/0/3 Lake/0/1 Tour=Lake,Hut");
    Waypoint_t hut = mSource.wpt_find(Wpt(L"Hut"))->second;
    hut.PhotoPath(L"/a.jpg");
    mSource.wpt_update(Wpt(L"Hut"), hut, true);
    for (int week = 0; week < 10; ++week) {
        MergeEachOther(mDb, mSource);
    }
    // A limit and not an exact number: what matters is that ten weeks don't add a route each.
    EXPECT_LE(mDb.Routes().size(), 4u);
    EXPECT_LE(mSource.Routes().size(), 4u);
}

// One way their file has the colour, and another program's file that comes back has not.
TEST_F(Merging, AColouredTourStaysOneWhenTheOtherSideDropsColours) {
    Fill(mDb, "A/0/1 B/0/2 Tour=A,B");
    Fill(mSource, "A/0/1 B/0/2 Tour=A,B");
    const auto colour = [](Database_t& database, Color_t color) {
        // Goes over the keys, since the loop changes the routes themselves.
        for (const RouteId_t& key : KeysOf(database.Routes())) {
            Route_t route = database.rte_find(key)->second;
            route.Color(color);
            database.rte_update_noAutoname(key, route);
        }
    };
    colour(mSource, Color_t::Red);
    for (int week = 0; week < 4; ++week) {
        Database_t file(mSource);
        MergeDatabase(file, mDb, true);
        Database_t foreign(mDb);
        // The colour of a new route stands for a file that tells none.
        colour(foreign, Route_t().Color());
        MergeDatabase(foreign, mSource, true);
    }
    // Each side may have the tour twice, with the colour and without, but four weeks must not add
    // a third.
    EXPECT_EQ(NamesIn(mDb.Routes()) + " " + NamesIn(mSource.Routes()), "Tour,Tour 1 Tour,Tour 1");
}

// With the place under another name, only what the tour tells besides is news.
TEST_F(Merging, ATourThroughARenamedPlaceBringsItsNews) {
    // The first path has just its ends; the second has a line of its own between the same ends.
    const Path_t straight(At(1, 0), At(2, 0));
    const Path_t road(At(1, 0), At(2, 0), geo::Polyline_t(geo::Box_t(At(2, 1), At(1, 0))));
    const auto add = [](Database_t& database, const std::string& place, const Path_t& leg) {
        Fill(database, place + " Z/0/2");
        // The place of each case is called A or B and so sorts before Z, which makes it the first
        // waypoint. The leg set below is the one that leaves it.
        Route_t route = RouteThrough(database, {database.wpt_begin()->first.Name().Str(), L"Z"});
        route.via_begin()->path = leg;
        database.rte_insert_noAutoname(Rte(L"Tour"), route);
    };
    // Their tour is merged into ours if ours tells all of it. A line that ours has and theirs
    // lacks is no loss, but the reverse gives "Tour 1". The last rows set a feature of theirs
    // against our waypoint at latitude 1: its other name is no news, while its note x is.
    const struct {
        const char* what;
        const char* ours;
        Path_t ourLeg;
        const char* theirs;
        Path_t theirLeg;
        const char* merged;
    } cases[] = {
        {"the same way", "A/0/1", road, "B/0/1", road, "Tour"},
        {"back from a unit", "A/0/1", road, "B/0/1", straight, "Tour"},
        {"another way", "A/0/1", straight, "B/0/1", road, "Tour,Tour 1"},
        {"another place", "A/0/1", road, "B/0/3", road, "Tour,Tour 1"},
        {"a name that only the route has", "A/8/1", road, "B/8/1", road, "Tour,Tour 1"},
        {"its name for our waypoint", "A/0/1", road, "B/8/1", road, "Tour"},
        {"its note on our waypoint", "A/0/1", road, "B/8/1x", road, "Tour,Tour 1"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // New databases for each case, or a tour of an earlier one might be found to be the same.
        Database_t ours, theirs;
        add(ours, c.ours, c.ourLeg);
        add(theirs, c.theirs, c.theirLeg);
        MergeDatabase(theirs, ours, true);
        EXPECT_EQ(NamesIn(ours.Routes()), c.merged);
    }
}

// Our own line of a long straight leg has points between, and that from a GPX file only its ends.
TEST_F(Merging, ABoatTourThatComesBackByGpxIsNoNews) {
    const auto add = [](Database_t& database, const wchar_t* start, bool isFromGpx) {
        // The second leg runs along latitude 55 for 40 degrees, long enough for a line with points
        // between to differ clearly from one that has just the ends.
        const geo::Position_t ends[] = {At(50, 0), At(55, 0), At(55, 40)};
        database.wpt_insert(Wpt(start), Waypoint_t(ends[0]));
        database.wpt_insert(Wpt(L"Port"), Waypoint_t(ends[2]));
        RouteNode_t buoy;
        buoy.position = ends[1];
        Path_t legs[] = {{ends[0], ends[1]}, {ends[1], ends[2]}};
        for (int index = 0; isFromGpx && index < 2; ++index) {
            // The two pointers are a range of two positions: index 0 gives ends[0] and ends[1],
            // index 1 gives ends[1] and ends[2].
            legs[index].Polyline({ends + index, ends + index + 2});
        }
        Route_t route;
        // No leg leads to the first point, so its path is empty. The harbours have different names
        // at one place, which means that the tour must be recognized by its way.
        route.push_back({Wpt(start), {}}, {}, false);
        route.push_back(buoy, legs[0]);
        route.push_back({Wpt(L"Port"), {}}, legs[1], true);
        database.rte_insert_noAutoname(Rte(L"Tour"), route);
    };
    add(mDb, L"Old Harbour", false);
    add(mSource, L"Harbour", true);
    MergeDatabase(mSource, mDb, true);
    EXPECT_EQ(NamesIn(mDb.Routes()), "Tour");
}

// Equal but for the roads or the manner, they have names that differ only in their numbers.
TEST_F(Merging, TwoWaysBetweenTwoPlacesBothStay) {
    Fill(mSource, "A/0/1 B/0/2");
    Route_t route = RouteThrough(mSource, {L"A", L"B"});
    // `route` is captured by reference, so each call stores what it is by then. The key is made
    // anew each time, as an empty name is what brings the next automatic one.
    const auto add = [&] {
        RouteId_t key = Rte(L"");
        mSource.rte_insert(key, route);
    };
    add();
    // The third route keeps this profile and differs from the second by its line alone.
    route.ProfileId(4);
    add();
    route.via_begin()->path =
        Path_t(At(1, 0), At(2, 0), geo::Polyline_t(geo::Box_t(At(2, 1), At(1, 0))));
    add();
    MergeDatabase(mSource, mDb, true);
    EXPECT_EQ(NamesIn(mDb.Routes()), "A to B,A to B 1,A to B 2");
}

// Their "A to B" runs from B to A, so HaveSameEnds() is false. Ours ends at the feature B and has
// an automatic name, therefore DisplaceRoute() makes B1 of our feature, the route becomes "A to
// B1", and theirs gets the name together with its own B. Read-only routes can't give way, and
// theirs is numbered instead.
TEST_F(Merging, OurRouteGivesWayWhenItIsNamedAfterAFeature) {
    for (const bool isReadOnly : {false, true}) {
        mDb.fast_clear();
        mSource.fast_clear();
        Fill(mDb, "A/0/1 B/8/2 =A,B");
        Fill(mSource, "A/0/1 B/8/2");
        // Stored as a chosen name. With an automatic one the merge would simply give theirs
        // another name and never ask ours to move.
        mSource.rte_insert_noAutoname(Rte(L"A to B"), RouteThrough(mSource, {L"B", L"A"}));
        if (isReadOnly) {
            mDb.SetReadOnly();
        }
        MergeDatabase(mSource, mDb, true);
        EXPECT_EQ(Words(mDb), isReadOnly ? "A/0/1 B/8/2 A to B=A,B A to B 1=B,A"
                                         : "A/0/1 B/8/2 B1/8/2 A to B=B,A A to B1=A,B1");
    }
}

// Theirs has been found to be ours before that gives way.
TEST_F(Merging, TheirRoutesFollowAFeatureThatGivesWay) {
    // Their "Camp to F" comes first. Its F has the note y like our F1, so the merge notes that
    // their F is our F1. Then their "Home to F1", with other ends than ours, makes our F1 move
    // aside.
    Fill(mDb, "Home/0/2 Camp/0/3 F/8/1x F1/8/1y Walk=Home,F =Home,F1");
    Fill(mSource, "Home/0/2 Camp/0/3 F/8/1y =Camp,F Tour=Camp,F,Home");
    mSource.rte_insert_noAutoname(Rte(L"Home to F1"), RouteThrough(mSource, {L"Home", L"Camp"}));
    MergeDatabase(mSource, mDb, true);
    EXPECT_EQ(ViasOf(L"Home to F1"), "Home,Camp");
    // F1 with the number 1 is F11. DisplaceRoute() has to correct the noted name as well, or the
    // tour, which comes later, would look for an F1 that has gone.
    EXPECT_EQ(ViasOf(L"Tour"), "Camp,F11,Home");
}

// Units forget that the name was an automatic one.
TEST_F(Merging, OurRouteKeepsItsNameWhenTheirsWouldBeCalledSo) {
    Fill(mDb, "A/0/1 B/8/2 =A,B");
    Fill(mSource, "A/0/1 B/8/2");
    // Their route starts at A and ends at B as ours does, but passes A twice. Equal ends let ours
    // keep the name even though it is named after the feature B, and theirs gets the number.
    mSource.rte_insert_noAutoname(Rte(L"A to B"), RouteThrough(mSource, {L"A", L"A", L"B"}));
    MergeDatabase(mSource, mDb, true);
    EXPECT_EQ(Words(mDb), "A/0/1 B/8/2 A to B=A,B A to B 1=A,A,B");
}

// MergeDatabase() has settled these before it comes to the routes.
TEST_F(Merging, ARouteAloneBringsItsWaypoints) {
    // The four via points take four ways through MergeVia(). A is a user's waypoint on both sides,
    // so ours is used although it lies elsewhere. B is our feature at the same place and becomes
    // their waypoint. C is our feature elsewhere and moves to C1, with Q following. D is missing
    // and is added.
    Fill(mDb, "A/0/1 B/8/2x C/8/3 Q=B,C");
    Fill(mSource, "A/15/4 B/0/2y C/0/5 D/8/6 R=A,B,C,D");
    WaypointRenames_t renames;
    const Route_t route = mSource.rte_begin()->second;
    EXPECT_FALSE(Database_t::RouteWaypointChanged(renames, route));
    MergeRouteUniqueKey(Rte(L"R"), route, mSource, mDb, renames);
    EXPECT_EQ(Words(mDb), "A/0/1 B/0/2y C/0/5 C1/8/3 D/8/6 Q=B,C1 R=A,B,C,D");
    // True because of A: its key is among the renamed ones, even though our waypoint has the same
    // name.
    EXPECT_TRUE(Database_t::RouteWaypointChanged(renames, route));

    mSource.wpt_erase(Wpt(L"D"));
    // The route still passes D, which its own database has lost. A via point without a waypoint in
    // the source is an error and not left out.
    EXPECT_THROW(MergeRouteUniqueKey(Rte(L"S"), route, mSource, mDb, renames), KeyNotFound_t);
}

// Ours has the time 100. At one place it stays against 99, but theirs wins with an equal time or
// with none.
TEST_F(Merging, OfTwoStatesOfAWaypointTheNewerStays) {
    const struct {
        // The limit of one place lies between 325 and 326. A photo that only theirs has makes two
        // waypoints of them even at distance 0.
        int offset;  // in semicircles
        std::optional<long> theirTime;
        const wchar_t* theirPhoto;
        const char* merged;
    } cases[] = {{325, 99, L"", "A/0/0ours"},
                 {325, 100, L"", "A/0/0theirs"},
                 {325, {}, L"", "A/0/0theirs"},
                 {326, 99, L"", "A/0/0ours A1/0/0theirs"},
                 {0, 99, L"/p.jpg", "A/0/0ours A1/0/0theirs"}};
    for (const auto& c : cases) {
        Waypoint_t ours({}, L"ours", {}, {}, {}), theirs({0, c.offset}, L"theirs", {}, {}, {});
        ours.TimeStamp(glo::Time_t(100));
        theirs.TimeStamp(c.theirTime ? glo::Time_t(*c.theirTime) : Waypoint_t::Time_t());
        theirs.PhotoPath(c.theirPhoto);
        Database_t destination, source;
        destination.wpt_insert(Wpt(L"A"), ours);
        source.wpt_insert(Wpt(L"A"), theirs);
        MergeDatabase(source, destination, true);
        EXPECT_EQ(Words(destination), c.merged);
    }
}

// Our note is newer, so the description stays, but the link to the picture in the folder is added
// all the same. The web address of the older state is not.
TEST_F(Merging, APhotoThatADeviceHasLinkedArrivesBesideALaterNote) {
    Put(L"hut.jpg", "picture");
    Waypoint_t linked(At(1, 0), L"DIGITAL CAMERA", {}, {}, {}), ours(At(1, 0), L"Ring", {}, {}, {});
    linked.Links(Links_t({mFolder + L"hut.jpg", L"http://deleted.example"}));
    linked.TimeStamp(glo::Time_t(100));
    ours.TimeStamp(glo::Time_t(200));
    mDb.wpt_insert(Wpt(L"Hut"), ours);
    mSource.wpt_insert(Wpt(L"Hut"), linked);
    MergeDatabase(mSource, mDb, true);
    EXPECT_EQ(WaypointOf(L"Hut").Description(), L"Ring");
    EXPECT_EQ(WaypointOf(L"Hut").Links(), Links_t({mFolder + L"hut.jpg"}));
}

TEST_F(Merging, WhatADeviceCannotHoldStays) {
    Waypoint_t ours(At(1, 0), L"Straße am Fluß,\r\nim Winter zu", 50, DisplayMode_t::SymbolOnly,
                    Symbol_t{10});
    ours.Altitude(1200);
    ours.State(L"Bavaria");
    ours.Links(Links_t({L"http://hut.example"}));
    ours.ContactInfos({ContactInfo_t(L"+49 1", {})});
    ours.UserCategories({L"Huts"});
    ours.TimeStamp(glo::Time_t(100));
    mDb.wpt_insert(Wpt(L"A"), ours);
    Complete();
    const std::string before = BytesOf(mDb);

    // Newer than ours, but each difference is what a device does to the text, the number or the
    // symbol: capitals, SS for ß, a cut end, another line break. None of it may count as an edit.
    Waypoint_t returned(At(1, 0), L"STRASSE AM FLUSS,\nIM", 50.000001, {}, Symbol_t::Dot);
    returned.State(L"BA");
    returned.TimeStamp(glo::Time_t(200));
    mSource.wpt_insert(Wpt(L"A"), returned);
    // The bytes are compared, too, so that not even the time stamp changes unnoticed.
    EXPECT_FALSE(MergeDatabase(mSource, mDb, true));
    EXPECT_EQ(BytesOf(mDb), before);

    // Now the text is no cut form of ours and the symbol is a real one. These two and the time
    // come over, while altitude, state, links, contacts and categories stay as they were.
    returned.Description(L"ZU VERKAUFEN");
    returned.Symbol(Symbol_t{37});
    returned.TimeStamp(glo::Time_t(200));
    mSource.wpt_update(Wpt(L"A"), returned, false);
    EXPECT_TRUE(MergeDatabase(mSource, mDb, true));
    ours.Description(L"ZU VERKAUFEN");
    ours.Symbol(Symbol_t{37});
    ours.TimeStamp(glo::Time_t(200));
    EXPECT_EQ(Written(WaypointOf(L"A")), Written(ours));
    // Goes back over the second merge alone, since Complete() was called before the first, which
    // changed nothing.
    Undo();
    EXPECT_EQ(BytesOf(mDb), before);
}

// Nothing else tells these apart, so neither is newer.
TEST_F(Merging, AnAddressReachesTheOtherComputer) {
    // `full` is the older one by its time, yet what it tells and `plain` does not has to arrive.
    Waypoint_t plain(At(1, 0)), full(At(1, 0));
    plain.TimeStamp(glo::Time_t(200));
    plain.City(L"Lund");
    full = plain;
    full.Address(L"Storgatan 1");
    full.ContactInfos({ContactInfo_t(L"+46 1", {})});
    full.Proximity(50);
    full.Expiration(glo::Time_t(300));
    full.TimeStamp(glo::Time_t(100));
    mDb.wpt_insert(Wpt(L"A"), plain);
    mDb.wpt_insert(Wpt(L"B"), Waypoint_t(At(2, 0)));
    mDb.wpt_insert(Wpt(L"B1"), plain);
    mSource.wpt_insert(Wpt(L"A"), full);
    // Their B lies at latitude 1 and ours at 2, so it is no match. But B1 is the same place under
    // a number, and the details go there instead of into a new B2.
    mSource.wpt_insert(Wpt(L"B"), full);
    MergeDatabase(mSource, mDb, true);
    EXPECT_EQ(Words(mDb), "A/0/1 B/0/2 B1/0/1");
    // What is expected of ours: the address, contacts and proximity of theirs, but no expiration,
    // and its own times.
    full.Expiration({});
    full.TimeStamp(plain.TimeStamp());
    full.CreationTime(plain.CreationTime());
    EXPECT_EQ(Written(WaypointOf(L"A")), Written(full));
    EXPECT_EQ(Written(WaypointOf(L"B1")), Written(full));
    Complete();
    // Nothing is left to bring, although the time stamps of the two sides still differ.
    EXPECT_FALSE(MergeDatabase(mSource, mDb, true));
}

// The source has no visits, so the symbols alone decide. Both orders are tried, because the side
// with the later log gives the listing but must not take "found" away.
TEST_F(Merging, AGeocacheThatEitherSideHasFoundIsFound) {
    Waypoint_t found = Cache(1, L"2018"), other = Cache(1, L"2019");
    found.Symbol(Symbol_t::GeocacheFound);
    other.Symbol(Symbol_t::Geocache);
    for (const auto& [ours, theirs] : {std::pair(found, other), {other, found}}) {
        Database_t destination, source;
        destination.wpt_insert(Wpt(L"G", Type_t::Geocache), ours);
        source.wpt_insert(Wpt(L"G", Type_t::Geocache), theirs);
        MergeDatabase(source, destination, true);
        EXPECT_EQ(destination.wpt_begin()->second.Symbol(), Symbol_t::GeocacheFound);
    }
}

// The file that a photo was made from may be copied elsewhere, and lacks some of what is known.
TEST_F(Merging, APhotoThatComesAgainIsNoNews) {
    // Writes a picture and gives a waypoint that shows it. Content and file name are chosen apart,
    // since the content is what tells whether two photos are one.
    const auto photo = [&](const std::wstring& name, const std::string& content) {
        Put(name, content);
        Waypoint_t waypoint(At(1, 0));
        waypoint.PhotoPath(mFolder + name);
        return waypoint;
    };
    Waypoint_t ours = photo(L"gathered.jpg", "picture");
    ours.Altitude(300);
    const struct {
        const char* what;
        Waypoint_t theirs;
        const char* note;
        const char* merged;
        const wchar_t* ourNote = L"Sunset";
    } cases[] = {
        {"again", photo(L"a.jpg", "picture"), "", "A/14/1Sunset"},
        {"a note from elsewhere", photo(L"b.jpg", "picture"), "Dawn", "A/14/1Sunset A1/14/1Dawn"},
        {"another picture", photo(L"c.jpg", "Picture"), "", "A/14/1Sunset A1/14/1"},
        {"its first caption", photo(L"d.jpg", "picture"), "Dusk", "A/14/1Dusk", L""},
        {"both missing", Waypoint_t(At(1, 0)), "", "A/14/1Sunset A1/14/1"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Waypoint_t theirs = c.theirs;
        theirs.Description(plat::ReadableWide(c.note));
        if (theirs.PhotoPath().empty()) {
            theirs.PhotoPath(L"/missing/theirs.jpg");
            std::filesystem::remove(plat::ReadableUtf8(ours.PhotoPath()));
        }
        ours.Description(c.ourNote);
        Database_t destination;
        destination.wpt_insert(Wpt(L"A", Type_t::Photo), ours);
        // The second week has to find the A1 of the first and must not add an A2.
        for (int week = 0; week < 2; ++week) {
            Database_t source;
            source.wpt_insert(Wpt(L"A", Type_t::Photo), theirs);
            MergeDatabase(source, destination, true);
            EXPECT_EQ(Words(destination), c.merged);
        }
    }
}

// "SUN" is how our "Sunset" begins, without regard to capitals, and so a cut copy. "Dawn" is
// another note and makes a second waypoint. Our photo, which the place lacks, is no obstacle in
// the first case.
TEST_F(Merging, APhotoThatADeviceGivesBackAsAPlaceIsNoNews) {
    Waypoint_t photo(At(1, 0), L"Sunset", {}, {}, {});
    photo.PhotoPath(L"/a.jpg");
    mDb.wpt_insert(Wpt(L"A", Type_t::Photo), photo);
    for (const auto& [returned, merged] :
         {std::pair("A/0/1SUN", "A/14/1Sunset"), {"A/0/1Dawn", "A/14/1Sunset A1/0/1Dawn"}}) {
        Database_t device;
        Fill(device, returned);
        MergeDatabase(device, mDb, true);
        EXPECT_EQ(Words(mDb), merged);
    }
}

// The desktop's copy was changed while the laptop got the caption.
TEST_F(Merging, ACaptionReachesTheThirdComputer) {
    // Two files with the same content, so that the three copies are known as one photo by more
    // than their names.
    Put(L"a.jpg", "picture");
    Put(L"b.jpg", "picture");
    const auto add = [this](Database_t& database, const wchar_t* file, const wchar_t* caption,
                            int time) {
        Waypoint_t photo(At(1, 0), caption, {}, {}, {});
        photo.PhotoPath(mFolder + file);
        photo.TimeStamp(glo::Time_t(time));
        database.wpt_insert(Wpt(L"P", Type_t::Photo), photo);
    };
    Database_t laptop;
    add(mSource, L"b.jpg", L"Dusk", 300);
    add(laptop, L"a.jpg", L"", 100);
    add(mDb, L"a.jpg", L"", 200);
    // The laptop's own state, of time 100, is older than the desktop's of 200. The caption of 300
    // has to travel on through it.
    MergeDatabase(mSource, laptop, true);
    MergeDatabase(laptop, mDb, true);
    EXPECT_EQ(Words(mDb), "P/14/1Dusk");
}

TEST_F(Merging, AMapThatIsImportedAgainIsNoNews) {
    const auto add = [&](Database_t& database, const std::string& id, const std::wstring& file) {
        KmlGroundOverlay_t part = GroundOverlay();
        part.FilePath(mFolder + file);
        const KmlGroundOverlays_t parts{{KmlGroundOverlayId_t(id), part}};
        database.kovl_insert(Kml(L"Alps"), KmlOverlay(parts), parts);
    };
    Put(L"ours.kmz", "map");
    Put(L"again.kmz", "map");
    Put(L"other.kmz", "Map");
    // Each round below uses another id for the part of the map, so that equal ids can't be why it
    // is recognized.
    add(mDb, "1", L"ours.kmz");
    int id = 1;
    // mDb grows from round to round. The content "Map" differs from "map" and gives "Alps 1",
    // which the fourth round finds again. A missing file can't be compared, so that map counts as
    // another one.
    for (const auto& [file, merged] : {std::pair(L"again.kmz", "Alps"),
                                       {L"other.kmz", "Alps,Alps 1"},
                                       {L"again.kmz", "Alps,Alps 1"},
                                       {L"other.kmz", "Alps,Alps 1"},
                                       {L"missing.kmz", "Alps,Alps 1,Alps 2"}}) {
        Database_t source;
        add(source, std::to_string(++id), file);
        MergeDatabase(source, mDb, true);
        EXPECT_EQ(NamesIn(mDb.KmlOverlays()), merged);
    }
}

TEST_F(Merging, ARouteOfTheSourceGoesOnNamingItsWaypointAsThatIsStored) {
    Waypoint_t newer(At(1, 0), L"newer", {}, {}, {}), older(At(1, 0), L"older", {}, {}, {});
    newer.TimeStamp(glo::Time_t(100));
    older.TimeStamp(glo::Time_t(99));
    mDb.wpt_insert(Wpt(L"CAMP"), newer);
    mSource.wpt_insert(Wpt(L"Camp"), older);
    Fill(mSource, "R=Camp");
    MergeDatabase(mSource, mDb, true);
    // Ours is newer and keeps its text and its spelling, and the new route names it as ours is
    // written. The source keeps "Camp" in both its waypoint and its route.
    EXPECT_EQ(Words(mDb), "CAMP/0/1newer R=CAMP");
    EXPECT_EQ(Words(mSource), "Camp/0/1older R=Camp");
}

// Both lie at latitude 1, but MergeGeocache() calls them one place only if their photo is empty or
// is ours too. So the photo gets a number and the geocache keeps its code.
TEST_F(Merging, AGeocacheSwallowsNoPhoto) {
    mDb.wpt_insert(Wpt(L"G", Type_t::Geocache), Cache(1, {}));
    Waypoint_t photo(At(1, 0));
    photo.PhotoPath(L"/p.jpg");
    mSource.wpt_insert(Wpt(L"G", Type_t::Photo), photo);
    MergeDatabase(mSource, mDb, true);
    EXPECT_EQ(Words(mDb), "G/17/1c G1/14/1");
}

// All of ours have a log of 2018-12-31. Theirs is older for A, which stays at latitude 1, equal
// for B and later for C, which both move to 2. D is in the source alone.
TEST_F(Merging, AGeocacheTakesTheListingWithTheLatestLog) {
    for (const auto& [name, date] :
         {std::pair{L"A", L"2018-12-30"}, {L"B", L"2018-12-31"}, {L"C", L"2019-05-01"}}) {
        mDb.wpt_insert(Wpt(name, Type_t::Geocache), Cache(1, L"2018-12-31"));
        mSource.wpt_insert(Wpt(name, Type_t::Geocache), Cache(2, date));
    }
    mSource.wpt_insert(Wpt(L"D", Type_t::Geocache), Cache(3, {}));
    GeocacheVisit_t visit;
    visit.cacheCode = L"A";
    // This visit has no "found" in it, so A gets the plain symbol of a geocache. B has no visit
    // and keeps the symbol it had.
    mSource.visit_insert(1, visit);
    visit.cacheCode = L"D";
    visit.type = GeocacheVisit_t::VisitType_t::Found;
    mSource.visit_insert(2, visit);
    SaveDatabase(mDb, mFolder + L"data");
    const auto opened = OpenDatabase(mFolder + L"data");  // its logs are only on the disk
    jnl::Journal_t journal;
    opened->record_to(&journal);

    MergeDatabase(mSource, *opened, true);
    EXPECT_EQ(Words(*opened), "A/17/1c B/17/2c C/17/2c D/17/3c");
    EXPECT_EQ(opened->wpt_find(Wpt(L"A"))->second.Symbol(), Symbol_t::Geocache);
    EXPECT_EQ(opened->wpt_find(Wpt(L"B"))->second.Symbol(), Symbol_t::BlueFlag);
    EXPECT_EQ(opened->wpt_find(Wpt(L"D"))->second.Symbol(), Symbol_t::GeocacheFound);
    // Visits of the source set the symbols, but don't come over themselves.
    EXPECT_TRUE(opened->Visits().empty());
    const auto logOfC = [&] {
        return opened->wpt_find(Wpt(L"C"))->second.GeocacheData().GetValue().Logs().at(0).date;
    };
    EXPECT_EQ(logOfC(), L"2019-05-01");
    // The saved logs of A, B and C must stay on the disk after theirs have replaced them, because
    // the playback below needs our old log of C.
    EXPECT_EQ(Names(L"GeocacheLogs").size(), 3u);
    opened->record_to(nullptr);
    opened->playback_from(journal);
    EXPECT_EQ(logOfC(), L"2018-12-31");
}

// The source has the name that another of its tracks could get, with the very same points.
TEST_F(Merging, TracksThatMoveArriveAsCopiesWould) {
    const auto add = [](Database_t& database, const std::wstring& name, int variant) {
        database.trk_insert(Trk(name), TrackThrough({At(0, 0), At(variant, 1)}));
    };
    add(mDb, L"T", 1);
    for (const auto& [name, variant] : {std::pair(L"New", 3), {L"T", 2}, {L"T 001", 2}}) {
        add(mSource, name, variant);
    }
    // Copies for both ways are made first, since a merge renames in its source.
    Database_t copied(mDb), moved(mDb), source(mSource);
    MergeDatabase(mSource, copied, true);
    // A merge by copying leaves the points in the source. The one that moves takes each track out
    // of it, which is why both have to be compared.
    EXPECT_EQ(mSource.trk_find(Trk(L"New"))->second.size(), 2u);
    MergeDatabase(std::move(source), moved, true);
    EXPECT_EQ(NamesIn(copied.Tracks()), NamesIn(moved.Tracks()));
    for (const auto& [key, track] : copied.Tracks()) {
        EXPECT_TRUE(track.equal(moved.trk_find(key)->second)) << key.Name().Str();
    }
}

TEST_F(Merging, TracksAndOverlaysThatDifferAreNumbered) {
    // The variant changes the end of the track, the id of the map's part and the text of the
    // imagery, so equal variants are equal records.
    const auto add = [](Database_t& database, const std::wstring& name, int variant) {
        const KmlGroundOverlays_t parts{
            {KmlGroundOverlayId_t(std::to_string(variant)), GroundOverlay()}};
        database.trk_insert(Trk(name), TrackThrough({At(0, 0), At(variant, 1)}));
        database.kovl_insert(Kml(name), KmlOverlay(parts, name), parts);
        database.jovl_insert(Raster(name), RasterOverlay(name, std::to_wstring(variant)));
    };
    add(mDb, L"Same", 1);
    add(mSource, L"SAME", 1);
    add(mDb, L"T", 2);
    add(mSource, L"T", 3);
    add(mSource, L"New", 4);
    mSource.map_insert({1, L"Alps", 2, L"Topo", {}});
    // Copied before the first merge, so its T still has the old name when it arrives a second
    // time.
    Database_t again(mSource);

    EXPECT_TRUE(MergeDatabase(mSource, mDb, false));
    // The merge was told not to complete, so the caller still has the transaction to close.
    EXPECT_TRUE(mUndo.HasOpenTransaction());
    // Tracks are numbered with three digits, overlays with as many as the number needs. "SAME" is
    // found as our "Same", which keeps its spelling.
    EXPECT_EQ(NamesIn(mDb.Tracks()), "New,Same,T,T 001");
    EXPECT_EQ(NamesIn(mDb.KmlOverlays()), "New,Same,T,T 1");
    EXPECT_EQ(NamesIn(mDb.RasterOverlays()), "New,Same,T,T 1");
    EXPECT_EQ(mDb.GroundOverlays().size(), 4u);
    EXPECT_EQ(NamesIn(mSource.Tracks()) + " " + NamesIn(mSource.KmlOverlays()) + " " +
                  NamesIn(mSource.RasterOverlays()),
              "New,SAME,T 001 New,SAME,T 1 New,SAME,T 1");

    MergeDatabase(again, mDb, true);
    EXPECT_EQ(NamesIn(mDb.Tracks()), "New,Same,T,T 001");
    // The source learns the name of its track even if the destination had it before and nothing
    // was added.
    EXPECT_EQ(NamesIn(again.Tracks()), "New,SAME,T 001");

    // Maps are left to merge_maps(), and a second call of that adds no second "Alps".
    EXPECT_TRUE(mDb.Maps().empty());
    mDb.merge_maps(mSource);
    mDb.merge_maps(mSource);
    EXPECT_EQ(NamesIn(mDb.Maps()), "Alps");
}

// Each gets the other's, and once its own back under another name.
TEST_F(Merging, ImageryOfOneNameComesToRest) {
    mDb.jovl_insert(Raster(L"Sky"), RasterOverlay(L"a.jnx", L"summer"));
    mSource.jovl_insert(Raster(L"Sky"), RasterOverlay(L"b.jnx", L"winter"));
    for (int week = 0; week < 4; ++week) {
        MergeEachOther(mSource, mDb);
    }
    // Four weeks end with three on either side. A number that grew every week would show that the
    // names still chase each other.
    EXPECT_EQ(mDb.RasterOverlays().size(), 3u);
    EXPECT_EQ(mSource.RasterOverlays().size(), 3u);
}

// The first box is where our imagery lies. North 20 is elsewhere and gives "Home 1", down to 19.
// North 20.5 reaches down to 19.5 and overlaps that by half, so it is the same again.
TEST_F(Merging, ImageryOfAnotherPlaceIsNews) {
    mDb.jovl_insert(Raster(L"Home"), RasterOverlay(L"a.jnx", L"Home"));
    for (const auto& [north, names] :
         {std::pair(47.5, "Home"), {20, "Home,Home 1"}, {20.5, "Home,Home 1"}}) {
        Database_t source;
        const geo::Box_t box = BoxOfDegrees(north, north - 1, 8, 7);
        source.jovl_insert(Raster(L"Home"), RasterOverlay(L"b.jnx", L"Home", box));
        MergeDatabase(source, mDb, true);
        EXPECT_EQ(NamesIn(mDb.RasterOverlays()), names);
    }
}

// The device keeps the newest three. All have one name, so who reads them numbers them.
TEST_F(Merging, LogsAreFoundUnderTheNumbersOfEarlierWeeks) {
    for (int week = 0; week < 5; ++week) {
        Database_t device;
        for (int log = week; log < week + 3; ++log) {
            TrackId_t key = Trk(L"Log");
            // The first keeps "Log", the next get "Log 001" and "Log 002". In week 1 the device's
            // "Log" is thus the track that we have as "Log 001".
            if (log > week) {
                device.trk_unique_key(key);
            }
            device.trk_insert(key, TrackThrough({At(log, 0), At(log, 1)}));
        }
        MergeDatabase(device, mDb, true);
        // Each week repeats two tracks and brings one: logs 0 to 2 in week 0, then 3, which makes
        // 4 tracks in week 1.
        EXPECT_EQ(mDb.Tracks().size(), 3u + week);
    }
}

// People mail the one file that they see, and later bring the folders beside it, too.
TEST_F(Merging, ATrackIsMadeWholeByItsOwnFileAlone) {
    Track_t whole;
    whole.push_back(Trackpoint_t(At(1, 0), glo::Time_t(5), 300));
    whole.push_back(Trackpoint_t(At(2, 0), glo::Time_t(9), 400));
    mSource.trk_insert(Trk(L"Ride"), whole);
    SaveDatabase(mSource, mFolder + L"data");
    const std::string mail = plat::ReadableUtf8(mFolder) + "mail";
    std::filesystem::create_directory(mail);
    // Copies the one file into the new folder. The folders with the side files stay behind, so the
    // track opens with its positions but without times.
    std::filesystem::copy(plat::ReadableUtf8(mFolder) + "data", mail);
    MergeDatabase(*OpenDatabase(mFolder + L"mail/data"), mDb, true);
    Track_t hidden = mDb.trk_begin()->second;
    EXPECT_FALSE(hidden.begin()->Time.IsKnown());
    // A choice of the user, made on the poor track, that must survive when the track becomes
    // whole.
    hidden.IsDisplayed(false);
    mDb.trk_update(Trk(L"Ride"), hidden);
    Complete();
    const std::string before = BytesOf(mDb);

    // The same ride by another way. It may lack what the file will tell.
    Database_t other;
    // Equal points, but not from the file that our track came from, so it is stored beside ours.
    other.trk_insert(Trk(L"Ride"), whole);
    MergeDatabase(other, mDb, true);
    EXPECT_EQ(NamesIn(mDb.Tracks()), "Ride,Ride 001");
    Undo();

    MergeDatabase(*OpenDatabase(mFolder + L"data"), mDb, true);
    EXPECT_EQ(NamesIn(mDb.Tracks()), "Ride");
    // The original with its folders fills in the missing times under the same name instead of
    // adding a track, and leaves it hidden.
    EXPECT_TRUE(mDb.trk_begin()->second.begin()->Time.IsKnown());
    EXPECT_FALSE(mDb.trk_begin()->second.IsDisplayed());
    Undo();
    EXPECT_EQ(BytesOf(mDb), before);
}

TEST_F(Merging, ATrackThatCameBackFromADeviceIsNotCopiedAgain) {
    Track_t received = TrackThrough({At(0, 0), At(3, 1)});
    mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(0, 0), At(2, 1)}));
    mDb.trk_insert(Trk(L"Walk 001"), received);
    mSource.trk_insert(Trk(L"Walk"), received);
    mSource.trk_insert(Trk(L"Walk 001"), received);
    // Both of theirs are our "Walk 001". Their "Walk" clashes with ours by name, but is found
    // under the number, so nothing is added.
    MergeDatabase(mSource, mDb, true);
    EXPECT_EQ(NamesIn(mDb.Tracks()), "Walk,Walk 001");
    EXPECT_EQ(NamesIn(mSource.Tracks()), "Walk,Walk 001");

    received.Description(L"With Grandma");
    mSource.trk_update(Trk(L"Walk"), received);
    MergeDatabase(mSource, mDb, true);
    // The description makes it news, and 001 is in use, so it gets 002.
    EXPECT_EQ(NamesIn(mDb.Tracks()), "Walk,Walk 001,Walk 002");
    EXPECT_EQ(mDb.trk_find(Trk(L"Walk 002"))->second.Description(), L"With Grandma");

    Database_t friends;
    received.Description(L"Steep");
    friends.trk_insert(Trk(L"Walk 001"), received);
    MergeDatabase(friends, mDb, true);
    // The number is added to the whole name, even if that already ends in one.
    EXPECT_EQ(mDb.trk_find(Trk(L"Walk 001 001"))->second.Description(), L"Steep");
}

// What a GPX file or a document without its folder has kept of a track is no other track. In return
// the whole one is news.
TEST_F(Merging, WhatIsLeftOfATrackIsNoNews) {
    // Gives a copy with `change` applied to each point and leaves the original alone, so that all
    // cases can start from `whole`.
    const auto changed = [](const Track_t& track, auto change) {
        Track_t copy;
        for (Trackpoint_t point : track) {
            change(point);
            copy.push_back(point);
        }
        return copy;
    };
    Track_t whole;
    for (int index = 0; index < 3; ++index) {
        Trackpoint_t point(At(index, 0), glo::Time_t(index), 300);
        point.Temperature = 20.3;
        point.Depth = 1234.567;
        point.Speed = 1.5;
        point.NewSegment = index == 2;
        whole.push_back(point);
    }
    // The temperature moves to the other field, and exchange() empties the one it came from.
    const auto forgetSpeed = [](Trackpoint_t& point) {
        point.AirTemperature = std::exchange(point.Temperature, {});
        point.Speed = {};
    };
    const auto forgetAll = [](Trackpoint_t& point) {
        // Kept aside, because the new point on the next line knows just its position.
        const bool isMarked = point.NewSegment;
        point = Trackpoint_t(point.Position);
        point.NewSegment = isMarked;
    };
    // `isNews` says that the whole track can't stand for the poor one, `isWhole` that the poor one
    // can stand for the whole. The unit's numbers went through float, which has to count as equal
    // both ways. A track that lost its values may lack all of them, but an altitude on the last
    // point alone is news, and so is a missing break between segments.
    const struct {
        const char* what;
        Track_t poor;
        bool isNews;
        bool isWhole = false;
    } cases[] = {
        {"from GPX", changed(whole, forgetSpeed), false},
        {"without its folder", changed(whole, forgetAll), false},
        {"from a unit",
         changed(whole,
                 [](Trackpoint_t& point) {
                     point.Temperature = 20.3f;
                     point.Depth = 1234.567f;
                 }),
         false, true},
        {"colder", changed(whole, [](Trackpoint_t& point) { point.Temperature = 19; }), true},
        {"one altitude",
         changed(changed(whole, forgetAll),
                 [](Trackpoint_t& point) {
                     if (point.NewSegment) {
                         point.Altitude = 300;
                     }
                 }),
         true},
        {"split elsewhere",
         changed(changed(whole, forgetAll), [](Trackpoint_t& point) { point.NewSegment = false; }),
         true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(!CanStandFor(whole, c.poor), c.isNews);
        EXPECT_EQ(CanStandFor(c.poor, whole), c.isWhole);
    }
}

TEST_F(Merging, AnOverlayWhoseFilesCannotBeCopiedIsLeftOut) {
    // Fails for one key as a copy of files would. The merge calls this override, catches the
    // exception for that overlay and goes on to B.
    struct Picky_t : Database_t {
        jovl_iterator jovl_insert(const JnxOverlayDataId_t& key,
                                  const JnxOverlayData_t& overlay) override {
            if (key == Raster(L"A")) {
                throw FileCopyFailed_t(L"a", __FILE__, __LINE__);
            }
            return Database_t::jovl_insert(key, overlay);
        }
    } destination;
    mSource.jovl_insert(Raster(L"A"), {});
    mSource.jovl_insert(Raster(L"B"), {});
    MergeDatabase(mSource, destination, true);
    EXPECT_EQ(NamesIn(destination.RasterOverlays()), "B");
}

TEST_F(Merging, CopiesLeaveTheSideFilesOfTheirOriginals) {
    mSource.wpt_insert(Wpt(L"Cache", Type_t::Geocache), Cache(1, L"2019"));
    mSource.trk_insert(Trk(L"T"), TrackThrough({At(1, 0), At(2, 0)}));
    SaveDatabase(mSource, mFolder + L"data");
    // The plus turns the lambda into a plain function pointer, so that both entries of the list
    // have one type.
    for (const auto take : {MergeDatabase, +[](Database_t&from, Database_t&to, bool completes) {
                                return CopyDbIntoDestination(from, to, completes);
                            }}) {
        take(*OpenDatabase(mFolder + L"data"), mDb, true);
        EXPECT_TRUE(mDb.bulk_erase({Wpt(L"Cache")}, {}, {Trk(L"T")}, {}, {}));
        // The erased copies might still be held for an undo. Once that is gone, nothing but the
        // originals needs the files.
        mUndo.clear();
        // One file of logs and one of track points, both of the saved database, have to be there
        // after either way of copying.
        EXPECT_EQ(Names(L"GeocacheLogs").size() + Names(L"TrackSegments").size(), 2u);
    }
}

TEST_F(Merging, NoWaypointTakesThePlaceOfOneThatARouteHasLost) {
    Fill(mDb, "A/0/1 B/8/2 R=A,B");
    Fill(mSource, "A/0/1 B/0/3 C/8/4 Q=A,C");
    // R still passes B and, in the source, Q still passes C. Their B at latitude 3 is not the B
    // that R means, at 2.
    mDb.wpt_erase(Wpt(L"B"));
    mSource.wpt_erase(Wpt(L"C"));
    Complete();
    MergeDatabase(mSource, mDb, true);
    // Our lost B is back as B1 and R follows it; otherwise R would suddenly lead through latitude
    // 3. C is back as well, for Q.
    EXPECT_EQ(Words(mDb), "A/0/1 B/0/3 B1/8/2 C/8/4 Q=A,C R=A,B1");
    Undo();
    // One step back, to the state after the erasure and not before it, since Complete() lies
    // between.
    EXPECT_EQ(Words(mDb), "A/0/1 R=A,B");
}

TEST_F(Merging, CopyingTakesOnlyFreeKeys) {
    EXPECT_FALSE(CopyDbIntoDestination(mSource, mDb, true));
    EXPECT_FALSE(MergeDatabase(mSource, mDb, true));
    // A merge without anything to bring tells the listeners nothing, not even that it is complete.
    EXPECT_EQ(Heard(), "");

    Fill(mDb, "A/0/1 R=A");
    Fill(mSource, "A/0/2 B/8/3 R=B =A,B");
    const KmlGroundOverlays_t parts{{KmlGroundOverlayId_t("g"), GroundOverlay()}};
    mSource.kovl_insert(Kml(L"K"), KmlOverlay(parts), parts);
    mSource.jovl_insert(Raster(L"J"), {});
    Complete();
    // Copying numbers nothing: their A and R are left out because we have such keys. "A to B" is
    // free and comes with the B it needs, but now passes our A at latitude 1.
    EXPECT_TRUE(CopyDbIntoDestination(mSource, mDb, true));
    EXPECT_EQ(Heard(), "wpt_insert rte_insert jovl_insert kovl_insert transaction_complete");
    EXPECT_EQ(Words(mDb), "A/0/1 B/8/3 A to B=A,B R=A");
    EXPECT_FALSE(CopyDbIntoDestination(mSource, mDb, true));
}

// The twelve are all alike, and still each is copied, as the plain name and the numbers 1 to 11.
TEST_F(Merging, CopyingTakesElevenRoutesOfOneAutomaticName) {
    Fill(mSource, "A/0/1 B/0/2 =A,B =A,B =A,B =A,B =A,B =A,B =A,B =A,B =A,B =A,B =A,B =A,B");
    CopyDbIntoDestination(mSource, mDb, true);
    EXPECT_EQ(mDb.Routes().size(), 12u);
}

// "In" lies in the box, so "Through" comes with all its points, even Far at latitude 20. "Beyond"
// shares Far but has no point in the box and stays out.
TEST_F(Merging, ABoxTakesWholeRoutes) {
    Fill(mDb, "In/0/1 Far/8/20 Out/0/30 Through=In,Far Beyond=Far,Out");
    mDb.trk_insert(Trk(L"Near"), TrackThrough({At(1, 0), At(2, 0)}));
    mDb.trk_insert(Trk(L"Away"), TrackThrough({At(5, 0), At(6, 0)}));
    const Database_t part = DatabaseForBox(mDb, Around(1, 0));
    EXPECT_EQ(Words(part), "Far/8/20 In/0/1 Through=In,Far");
    EXPECT_EQ(NamesIn(part.Tracks()), "Near");
    mDb.wpt_erase(Wpt(L"Far"));
    // A route that the box takes must have all its waypoints; a lost one is an error here.
    EXPECT_THROW(DatabaseForBox(mDb, Around(1, 0)), KeyNotFound_t);
}

// Few names and places, so that nearly everything clashes.
TEST(MergeRules, NoPlaceOrWayIsLost) {
    // The fixed seed repeats the same cases on each run, so a failure can be looked into.
    std::mt19937 random(1);
    const auto pick = [&](const std::vector<std::string>& from) {
        return from[random() % from.size()];
    };
    const auto fill = [&](Database_t& database) {
        std::vector<std::string> names;
        for (const char* name : {"A", "A1", "B", "B1"}) {
            // The first name is taken in any case, so there is a waypoint for the routes to pass.
            if (names.empty() || random() % 3 != 0) {
                names.push_back(name);
                Fill(database,
                     name + (random() % 3 == 0
                                 ? pick({"/8/", "/17/"}) + pick({"1c", "2c", "3c"})
                                 : pick({"/0/", "/8/", "/15/"}) + pick({"1", "2", "2x", "2y"})));
            }
        }
        for (const char* name : {"R=", "=", "=", "="}) {
            // An empty text adds nothing, which leaves out about a third of the routes. The others
            // join two waypoints that exist.
            Fill(database, random() % 3 != 0 ? name + pick(names) + "," + pick(names) : "");
        }
    };
    // The latitudes of each user waypoint and along each route. A geocache lies where the `latest`
    // database has it.
    const auto addShapes = [](const Database_t& database, const Database_t& latest,
                              std::set<std::vector<int>>& shapes) {
        // Listings move, so the old position of a geocache is no loss if the other side has it
        // elsewhere.
        const auto latitude = [&](const WaypointId_t& key) {
            const wpt_iterator entry = database.wpt_find(key);
            const wpt_iterator other = latest.wpt_find(key);
            const bool isSameCache = other != latest.wpt_end() &&
                                     entry->first.Type() == Type_t::Geocache &&
                                     other->first.Type() == Type_t::Geocache;
            return (isSameCache ? other : entry)->second.Position().Lat();
        };
        for (const auto& [key, waypoint] : database.Waypoints()) {
            // Features count just as points of routes, since one that no route passes may stay
            // behind.
            if (key.Type().IsUser()) {
                shapes.insert({latitude(key)});
            }
        }
        for (const auto& [key, route] : database.Routes()) {
            std::vector<int> shape;
            for (const RouteWaypoint_t& via : route.Vias()) {
                shape.push_back(latitude(via.key));
            }
            // Every route here has two points, so its shape can't be mistaken for that of a single
            // waypoint. Equal shapes fall together in the set, which allows the merge to join
            // duplicates.
            shapes.insert(shape);
        }
    };
    const auto codes = [](const Database_t& database) {
        return database.WaypointsOfType(Type_t::Geocache);
    };
    for (int round = 0; round < 3000 && !HasFailure(); ++round) {
        Database_t ours, theirs;
        fill(ours);
        fill(theirs);
        SCOPED_TRACE(Words(ours) + "  with  " + Words(theirs));
        std::set<std::vector<int>> before, after;
        // Theirs is the latest for our geocaches: no listing has a log, and a tie goes to the
        // source.
        addShapes(ours, theirs, before);
        addShapes(theirs, theirs, before);
        std::set<WaypointId_t> caches = codes(ours);
        caches.merge(codes(theirs));
        EXPECT_NO_THROW(MergeDatabase(theirs, ours, true));
        addShapes(ours, ours, after);
        // Equal sets say more than that nothing is lost: the merge must not invent a place or a
        // way either.
        EXPECT_EQ(after, before) << Words(ours);
        // The codes have to be those of both sides together. A numbered one would be a geocache
        // that doesn't exist.
        EXPECT_EQ(NamesIn(codes(ours)), NamesIn(caches)) << Words(ours);
    }
}

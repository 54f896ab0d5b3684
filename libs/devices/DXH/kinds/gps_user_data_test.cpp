/*
 * Runs the transfers of Gps_t against a scripted unit, which answers from queued records and notes
 * what it hears. The tests check the order of requests, the resulting database, the message shown
 * and the exception that ends the call. Some feed the frames that the unit received back to it, to
 * see that data survives the round trip. The database, progress and message box belong to the
 * fixture, so what one transfer leaves there is still present for the next one in the same test.
 * The last test needs no unit and checks how links in received waypoints become paths.
 */
#include "DXH/kinds/scripted_gps.h"
#include "DXH/testing.h"
#include "DXH/transfer/received_data.h"
#include "DXH/transfer/xfer_types.h"
#include "IOL/exception.h"
#include "UDB/database/merge.h"
#include "UDB/waypoints/category_names.h"
#include "plat/bundle.h"
#include "plat/fs.h"

using namespace iox::testing;
using dxh::testing::ScriptedGps_t;

namespace {

class GpsUserData : public DatabaseFixture_t {
protected:
    // The cancel flag is the unit's own, so a test can count pauses on it or set it in the middle
    // of a transfer.
    dxh::TransferContext_t ContextFor(ScriptedGps_t& device) {
        return {device.unit.cancel, mProgress, mBox};
    }

    const dxh::XferTypes_t cAll{true};
    WatchedProgress_t mProgress;
    dxh::testing::KeptMessages_t mBox;
};

std::string ProductLines() {
    std::string content;
    plat::fs::ReadFile(*plat::Bundle::Main().Resource("products.txt"), content);
    return content;
}

// Waypoints, routes and tracks, each with layouts that can be read, but no A400 and so no
// proximity alarms.
constexpr char cAllKinds[] = "A100 D108 A201 D202 D108 D210 A301 D310 D300";

}  // namespace

TEST_F(GpsUserData, WhatIsReceivedIsStampedAndCanBeSentBack) {
    AddWaypoint(L"Old");
    udb::Route_t old = RouteThrough(mDb, {L"Old"});
    old.ProfileId(3);
    // Put in under a stale name on purpose. The reception is expected to rename it after its first
    // and last waypoint, which are both Old here, hence "Old to Old" below.
    mDb.rte_insert_noAutoname({udb::Name_t(L"A name that is outdated"), true}, old);

    ScriptedGps_t device(cAllKinds);
    // The number is the command that the answer belongs to: the unit hears 10=7 for waypoints,
    // 10=4 for routes and 10=6 for tracks.
    device.unit.Has(7, {D108(35, "Camp", 1)});
    device.unit.Has(4, {Record(29, "'Trip'"), D108(30, "Camp", 1)});
    device.unit.Has(6, {Record(99, "01 00 'Walk'"), FrameOf(34, 1, 2, 0, true)});
    device.ReceiveDatabase(mDb, cAll, ContextFor(device));
    EXPECT_EQ(device.unit.Heard(), "10=7 10=4 10=6");
    EXPECT_EQ(device.unit.cancel.pauses, 4)
        << "two among the waypoints, and one before each other kind";
    EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::End);
    EXPECT_EQ(NamesIn(mDb.Routes()), "Old to Old,Trip");
    EXPECT_EQ(mDb.rte_begin()->second.ProfileId(), udb::Profiles().CurrentProfileId());
    EXPECT_EQ(mDb.trk_begin()->second.DeviceName().GetValue(), L"Model X");
    EXPECT_EQ(mDb.trk_begin()->second.DevicePartNumber().GetValue(), L"006-B2413-00");

    device.SendDatabase(mDb, {false, true, false, false, true}, ContextFor(device));
    // Only what came since the last call of Heard is listed. Record 27 announces two records, the
    // waypoints Old and Camp follow as 35, and 12 closes with the command, 7. The track does the
    // same with 99, 34 and 6. Routes were not asked for, so no 29 appears.
    EXPECT_EQ(device.unit.Heard(), "27=2 35 35 12=7 27=2 99 34 12=6");
    EXPECT_EQ(device.unit.SendTimeouts().back(), 15000u);
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(GpsUserData, NothingMovesWhenNothingCan) {
    AddWaypoint(L"Camp");
    ScriptedGps_t mute("A600 D600");
    // Nothing can travel here either, yet the call returns normally: the unit offers nothing
    // unreadable, so there is no text to tell. Sending below does have something to name and
    // therefore throws.
    mute.ReceiveDatabase(mDb, cAll, ContextFor(mute));
    EXPECT_EQ(mBox.text, L"");
    EXPECT_THROW(mute.SendDatabase(mDb, cAll, ContextFor(mute)), glo::ExitThread_t);
    EXPECT_EQ(mBox.text, L"The device doesn't take this, so it was left out: waypoints");
    EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::End);
    EXPECT_EQ(mute.unit.Heard(), "");
}

// What each unit without a list of its own is sent comes back, but for what it has no place for.
// Only the first time is any of it new.
TEST_F(GpsUserData, EachKnownUnitGivesBackWhatItWasSent) {
    const std::vector<geo::Position_t> places{At(1, 1), At(2, 2), At(3, 3), At(4, 4)};
    // The three long names share their first ten letters, so shortening must number them to keep
    // them apart: East becomes LIGHT1, North LIGHT2 and West LIGHT3.
    for (const auto& [name, place] : {std::pair(L"Lighthouse East", 0),
                                      {L"Lighthouse North", 1},
                                      {L"Lighthouse West", 2},
                                      {L"Camp", 3}}) {
        udb::Waypoint_t waypoint(places[place]);
        waypoint.Description(L"SEEN FROM AFAR");
        // Only Lighthouse North has an alarm, so LIGHT2 is the one to look at for a radius that
        // came back.
        if (place == 1) {
            waypoint.Proximity(50.0);
        }
        mDb.wpt_insert(Wpt(name), waypoint);
    }
    AddRoute(L"Coast", {L"Lighthouse West", L"Lighthouse North", L"Lighthouse East"});
    AddRoute(L"From the camp to the lighthouse", {L"Camp", L"Lighthouse East"});
    mDb.trk_insert(Trk(L"Walk"), TrackThrough(places));

    int count = 0;
    std::istringstream lines(ProductLines());
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string protocols;
        int product = 0;
        int version = 0;
        // Lines that don't begin with two numbers are no products and aren't counted.
        if (!(words >> product >> version)) {
            continue;
        }
        std::getline(words, protocols);
        SCOPED_TRACE(line);
        ++count;
        // A plain text search, so "A400 D100" is found only where the layout directly follows its
        // protocol.
        const auto lists = [&](const char* entries) {
            return protocols.find(entries) != std::string::npos;
        };
        ScriptedGps_t device(protocols, "");
        const bool exchanges = lists("A010") && lists("A100");
        for (const dxh::Capability_t capability : {7, 8, 9, 10}) {
            EXPECT_EQ(device.Supports(capability), exchanges);
        }
        EXPECT_EQ(device.Supports(11), exchanges && lists("A300"));
        if (!exchanges) {
            continue;
        }
        // Layouts without a field for the radius, and one that nobody knows.
        const bool keepsAlarms =
            lists("A400") && !lists("A400 D100") && !lists("A400 D150") && !lists("A400 D450");
        // Builds the list in the order of the message. A unit with A400 D100 and no A300 gives
        // "proximity alarms, tracks"; with A400 D108 and no A300 it is "tracks" alone.
        std::wstring notSent = keepsAlarms ? L"" : L"proximity alarms";
        if (!lists("A300")) {
            notSent += notSent.empty() ? L"tracks" : L", tracks";
        }
        const auto exchange = [&](const udb::Database_t& sent, udb::Database_t& received) {
            device.SendDatabase(sent, cAll, ContextFor(device));
            // Taking the text out leaves the box empty, so the check after the reception can't see
            // the message of the sending.
            EXPECT_EQ(std::exchange(mBox.text, {}),
                      notSent.empty()
                          ? L""
                          : L"The device doesn't take this, so it was left out: " + notSent);
            // The unit repeats the very frames it was sent, so the reception reads what
            // SendDatabase wrote.
            for (const iol::Frame_t& frame : device.unit.Received()) {
                device.unit.Says(frame);
            }
            device.ReceiveDatabase(received, cAll, ContextFor(device));
            // Only the unknown layout D450 is told when receiving. D100 and D150 can be read and
            // merely lack the radius, so there the alarm is missing without a message.
            EXPECT_EQ(std::exchange(mBox.text, {}),
                      lists("D450")
                          ? L"The device has this in a form that can't be read here, so it was "
                            L"left out: proximity alarms"
                          : L"");
        };
        udb::Database_t received(udb::Name_t(), 8);
        exchange(mDb, received);
        EXPECT_EQ(NamesIn(received.Waypoints()), "CAMP,LIGHT1,LIGHT2,LIGHT3");
        const udb::Waypoint_t& north = received.wpt_find(Wpt(L"LIGHT2"))->second;
        EXPECT_EQ(north.Position(), places[1]);
        EXPECT_EQ(north.Description(), L"SEEN FROM AFAR");
        EXPECT_EQ(north.Proximity().IsKnown(), keepsAlarms);
        std::vector<std::string> ways;
        for (const auto& [key, route] : received.Routes()) {
            ways.push_back(NamesIn(route.Vias()));
        }
        EXPECT_THAT(ways, ::testing::UnorderedElementsAre("CAMP,LIGHT1", "LIGHT3,LIGHT2,LIGHT1"));
        EXPECT_EQ(received.Tracks().size(), lists("A300") ? 1u : 0u);

        udb::Database_t mine = mDb;
        udb::MergeDatabase(received, mine, true);
        // Taken after the first merge, so that whatever the first round added counts as known. Two
        // more rounds must then leave the names as they are; a name that came back changed would
        // show up as an extra entry.
        const std::string names = NamesIn(mine.Waypoints()) + ";" + NamesIn(mine.Routes());
        for (int again = 0; again < 2; ++again) {
            udb::Database_t back(udb::Name_t(), 8);
            exchange(mine, back);
            udb::MergeDatabase(back, mine, true);
            EXPECT_EQ(NamesIn(mine.Waypoints()) + ";" + NamesIn(mine.Routes()), names);
        }
    }
    // Keeps the loop from passing without having run, for instance on an empty list. Units that
    // exchange nothing are counted too, so the number must follow each product added to or taken
    // from products.txt.
    EXPECT_EQ(count, 58);
}

TEST_F(GpsUserData, WhatOneSideCannotTakeIsTold) {
    mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(1, 1)}));
    // A302 lets the unit give its tracks but not take any. The track is all that the database
    // holds, so leaving it out ends the thread.
    ScriptedGps_t giving("A302 D310 D300");
    EXPECT_FALSE(giving.Supports(11));
    EXPECT_TRUE(giving.Supports(12));
    EXPECT_THROW(giving.SendDatabase(mDb, cAll, ContextFor(giving)), glo::ExitThread_t)
        << "nothing was sent";
    EXPECT_EQ(std::exchange(mBox.text, {}),
              L"The device doesn't take this, so it was left out: tracks");

    // D999 is a layout that can't be read. It stands for the categories and inside the routes, so
    // both are named in the message, while the waypoints in D152 still travel and the call returns
    // normally.
    ScriptedGps_t strange("A100 D152 A101 D999 A201 D202 D999 D210");
    // Six letters and 117 zero bytes put the 5 at offset 123, the last of 124 bytes. Such a
    // waypoint is expected to be counted as locked and not stored.
    strange.unit.Has(7, {Frame(35, "SECRET" + std::string(117, '\0') + '\5')});
    strange.ReceiveDatabase(mDb, cAll, ContextFor(strange));
    EXPECT_EQ(
        std::exchange(mBox.text, {}),
        L"The device has this in a form that can't be read here, so it was left out: names of "
        L"waypoint categories, routes\n"
        L"Waypoints that are locked on the device, and were left out: 1");

    // The waypoint layout is readable, but with A011 in place of the usual commands no kind can
    // travel, so the reception ends the thread.
    ScriptedGps_t other("A100 D108", "A011");
    EXPECT_THROW(other.ReceiveDatabase(mDb, cAll, ContextFor(other)), glo::ExitThread_t);
    EXPECT_EQ(mBox.text,
              L"The device has this in a form that can't be read here, so it was left out: "
              L"waypoints");
}

TEST_F(GpsUserData, CategoriesAreRenamedWhenAllHasArrived) {
    const auto first = [] { return udb::WaypointCategoryNames().CategoryNames().front(); };
    const std::wstring before = first();
    ScriptedGps_t device("A100 D108 A101 D120 A300 D300");
    // No tracks are queued for the first attempt, so it fails after the category names have
    // arrived. The setting must then still have its old value, as the names are saved only at the
    // end of a reception.
    device.unit.Has(7, {});
    device.unit.Has(121, {Record(152, "'Huts'")});
    EXPECT_THROW(device.ReceiveDatabase(mDb, cAll, ContextFor(device)), glo::ExitThread_t);
    EXPECT_EQ(first(), before);

    // The first attempt used up the queued answers, so they are given again, this time with an
    // empty list of tracks.
    device.unit.Has(7, {});
    device.unit.Has(121, {Record(152, "'Huts'")});
    device.unit.Has(6, {});
    device.ReceiveDatabase(mDb, cAll, ContextFor(device));
    EXPECT_EQ(first(), L"Huts");
}

TEST_F(GpsUserData, ErrorsAreToldAndEndTheThread) {
    using Cause_t = iol::Abort_t::Cause_t;
    // The latitude 0x7FFFFFFF is no usable position. The records below write the same value with
    // the low byte first, as ffffff7f.
    const iol::Frame_t nowhere = FrameOf(34, 0x7FFFFFFF, 0, 0, true);
    const struct {
        std::string protocols;
        std::vector<iol::Frame_t> said;
        std::optional<Cause_t> abort;
        std::wstring message;
    } cases[] = {
        {"A100 D108", {}, {}, L"The device doesn't answer properly."},
        {"A100 D108", {}, Cause_t::ByDevice, L"The device stopped the transfer."},
        {"A100 D108", {}, Cause_t::Refused, L"The device refused the transfer."},
        {"A100 D105", {Record(35, "ffffff7f 00000000 0000 00")}, {}, L"A waypoint can't be"},
        {"A200 D202 D105",
         {Record(29, "e9 00"), Record(30, "ffffff7f 00000000 0000 00")},
         {},
         L"A route can't be transferred: é"},
        {"A301 D310 D300",
         {Record(99, "01 00 'Walk'"), nowhere},
         {},
         L"A track can't be transferred: Walk"},
        {"A300 D300", {nowhere}, {}, L"The track log on the device can't be read."},
    };
    for (const auto& c : cases) {
        ScriptedGps_t device(c.protocols);
        // Announces nine records, more than any case goes on to say. A case without a bad record
        // therefore runs into silence, which is an error of its own or, with abort set, the moment
        // when the exception is thrown.
        device.unit.Says(Record(27, "0900"));
        std::ranges::for_each(c.said, [&](const auto& frame) { device.unit.Says(frame); });
        if (c.abort) {
            device.unit.whenSilent = [&] { throw iol::Abort_t(__FILE__, __LINE__, *c.abort); };
        }
        EXPECT_THROW(device.ReceiveDatabase(mDb, cAll, ContextFor(device)), glo::ExitThread_t);
        EXPECT_THAT(std::exchange(mBox.text, {}), ::testing::StartsWith(c.message));
        // The link must be closed on the way out of a failure as well.
        EXPECT_EQ(device.unit.openLinks, 0);
    }
}

TEST_F(GpsUserData, ACancelIsNotTold) {
    ScriptedGps_t device(cAllKinds);
    device.unit.Has(4, {Record(29, "'Trip'"), D108(30, "Camp", 1)});
    mProgress.watchedStep = 1;
    // The cancel comes while the routes are being received, so the tracks are never requested and
    // only 10=4 is heard.
    mProgress.atThatStep = [&] { device.unit.cancel.Set(); };
    EXPECT_THROW(device.ReceiveDatabase(mDb, {false, false, false, true, true}, ContextFor(device)),
                 glo::ExitThread_t);
    EXPECT_EQ(device.unit.Heard(), "10=4");
    // The flag is still set, so sending is cancelled too, but it ends with Terminate_t because
    // SendDatabase doesn't translate it.
    EXPECT_THROW(device.SendDatabase(mDb, cAll, ContextFor(device)), glo::Terminate_t);
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(GpsUserData, LinksBecomePathsOnlyBelowTheFolder) {
    // These files exist, so a link to one of them that stays unchanged was turned down for its
    // form or place and not because nothing is there.
    for (const wchar_t* file : {L"card/photos/a.jpg", L"card/http:b", L"secret"}) {
        Put(file);
    }
    // Only the first becomes a path. The second reads as a web address though a file has that
    // name, the third has no file, and the last two climb out of card to the file secret beside
    // it.
    udb::Links_t links(
        {L"photos/a.jpg", L"http:b", L"missing", L"../secret", L"photos/../../secret"});
    udb::Waypoint_t waypoint;
    waypoint.Links(links);
    mDb.wpt_insert(Wpt(L"Camp"), waypoint);
    // A photo waypoint with the same links, which must keep them all as they are.
    mDb.wpt_insert(Wpt(L"View", Type_t::Photo), waypoint);
    dxh::FixReceivedWptLinks(mDb, mFolder + L"card/");
    EXPECT_EQ(WaypointOf(L"View").Links(), links);
    links[0] = mFolder + L"card/photos/a.jpg";
    EXPECT_EQ(WaypointOf(L"Camp").Links(), links);
}

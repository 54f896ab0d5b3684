#include "DXH/kinds/scripted_gps.h"
#include "DXH/testing.h"
#include "DXH/transfer/received_data.h"
#include "DXH/transfer/xfer_types.h"
#include "IOL/exception.h"

using namespace iox::testing;
using dxh::testing::ScriptedGps_t;

namespace {

class GpsUserData : public DatabaseFixture_t {
protected:
    dxh::TransferContext_t ContextFor(ScriptedGps_t& device) {
        return {device.unit.cancel, mProgress, mBox};
    }

    const dxh::XferTypes_t cAll{true};
    WatchedProgress_t mProgress;
    dxh::testing::KeptMessages_t mBox;
};

constexpr char cAllKinds[] = "A100 D108 A201 D202 D108 D210 A301 D310 D300";

}  // namespace

TEST_F(GpsUserData, WhatIsReceivedIsStampedAndCanBeSentBack) {
    AddWaypoint(L"Old");
    udb::Route_t old = RouteThrough(mDb, {L"Old"});
    old.ProfileId(3);
    mDb.rte_insert_noAutoname({udb::Name_t(L"A name that is outdated"), true}, old);

    ScriptedGps_t device(cAllKinds);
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
    EXPECT_EQ(device.unit.Heard(), "27=2 35 35 12=7 27=2 99 34 12=6");
    EXPECT_EQ(device.unit.SendTimeouts().back(), 15000u);
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(GpsUserData, NothingMovesWhenNothingCan) {
    AddWaypoint(L"Camp");
    ScriptedGps_t mute("A600 D600");
    mute.ReceiveDatabase(mDb, cAll, ContextFor(mute));
    mute.SendDatabase(mDb, cAll, ContextFor(mute));
    EXPECT_EQ(mProgress.Phase(), thr::TransferPhase_t::End);
    EXPECT_EQ(mute.unit.Heard(), "");
}

TEST_F(GpsUserData, ErrorsAreToldAndEndTheThread) {
    using Cause_t = iol::Abort_t::Cause_t;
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
        device.unit.Says(Record(27, "0900"));
        std::ranges::for_each(c.said, [&](const auto& frame) { device.unit.Says(frame); });
        if (c.abort) {
            device.unit.whenSilent = [&] { throw iol::Abort_t(__FILE__, __LINE__, *c.abort); };
        }
        EXPECT_THROW(device.ReceiveDatabase(mDb, cAll, ContextFor(device)), glo::ExitThread_t);
        EXPECT_THAT(std::exchange(mBox.text, {}), ::testing::StartsWith(c.message));
        EXPECT_EQ(device.unit.openLinks, 0);
    }
}

TEST_F(GpsUserData, ACancelIsNotTold) {
    ScriptedGps_t device(cAllKinds);
    device.unit.Has(4, {Record(29, "'Trip'"), D108(30, "Camp", 1)});
    mProgress.watchedStep = 1;
    mProgress.atThatStep = [&] { device.unit.cancel.Set(); };
    EXPECT_THROW(device.ReceiveDatabase(mDb, {false, false, false, true, true}, ContextFor(device)),
                 glo::ExitThread_t);
    EXPECT_EQ(device.unit.Heard(), "10=4");
    EXPECT_THROW(device.SendDatabase(mDb, cAll, ContextFor(device)), glo::Terminate_t);
    EXPECT_EQ(mBox.text, L"");
}

TEST_F(GpsUserData, LinksBecomePathsOnlyBelowTheFolder) {
    for (const wchar_t* file : {L"card/photos/a.jpg", L"card/http:b", L"secret"}) {
        Put(file);
    }
    udb::Links_t links(
        {L"photos/a.jpg", L"http:b", L"missing", L"../secret", L"photos/../../secret"});
    udb::Waypoint_t waypoint;
    waypoint.Links(links);
    mDb.wpt_insert(Wpt(L"Camp"), waypoint);
    mDb.wpt_insert(Wpt(L"View", Type_t::Photo), waypoint);
    dxh::FixReceivedWptLinks(mDb, mFolder + L"card/");
    EXPECT_EQ(WaypointOf(L"View").Links(), links);
    links[0] = mFolder + L"card/photos/a.jpg";
    EXPECT_EQ(WaypointOf(L"Camp").Links(), links);
}

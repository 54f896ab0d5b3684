// The small types that a waypoint and its key are made of.
#include <gmock/gmock.h>

#include "UDB/exception.h"
#include "UDB/testing.h"
#include "UDB/waypoints/contact_info.h"
#include "UDB/waypoints/display_mode.h"
#include "UDB/waypoints/symbol.h"
#include "UDB/waypoints/waypoint_id.h"
#include "WIN/resource.h"

using namespace udb;
using namespace udb::testing;
using Type_t = WaypointType_t::Type_t;

namespace {

struct Downgrade_t {
    int number;
    unsigned short version;
    int stored;
};

template <typename Value>
void ExpectRefused(Value target, std::initializer_list<int> numbers, const Form_t& form = {}) {
    const Value before = target;
    for (const int number : numbers) {
        EXPECT_FALSE(ReadInto(target, Written(number), form)) << number;
        EXPECT_EQ(target, before) << number;
    }
}

}  // namespace

TEST(WaypointId, GoesByItsNameAlone) {
    const WaypointId_t home(Name_t(L"Home"), Type_t::Photo, true);
    EXPECT_EQ(home, WaypointId_t(Name_t(L"HOME"), Type_t::User));
    EXPECT_LT(home, WaypointId_t(Name_t(L"hut"), Type_t::User));
    ExpectStoredAs(home, Bytes("'Home' 0e000000"));
    EXPECT_EQ(KeyExists_t(home, __FILE__, __LINE__).Reason(), L"Waypoint: Home already exists.");
}

TEST(WaypointId, MakesRoomForItsNumber) {
    const struct {
        const wchar_t* name;
        int number;
        unsigned int length;
        const wchar_t* numbered;
    } cases[] = {{L"Campsite", 12, 8, L"Campsi12"},
                 {L"Camp", 3, 32, L"Camp3"},
                 {L"Camp", 123, 2, L"123"},
                 {L"Camp", -1, 4, L"Ca-1"}};
    for (const auto& c : cases) {
        const auto key = NumberedWptKey({Name_t(c.name), Type_t::Video, true}, c.number, c.length);
        EXPECT_EQ(key.Name().Str(), c.numbered);
        EXPECT_TRUE(key.Type() == Type_t::Video && key.IsReadOnly());
    }
}

TEST(WaypointType, IsStoredAsOneThatTheReaderKnows) {
    for (const Downgrade_t c :
         {Downgrade_t{12, 108, 12}, {13, 108, 0}, {14, 109, 14}, {15, 154, 0}, {20, 155, 20}}) {
        ExpectStoredAs(WaypointType_t(Type_t(c.number)), Written(c.stored), {c.version});
    }
    ExpectRefused(WaypointType_t(Type_t::Photo), {21, -1});
}

TEST(WaypointType, TellsTheUsersOwnFromThoseOfDevices) {
    std::vector<int> usersOwn;
    for (int number = 0; number <= 20; ++number) {
        const WaypointType_t type{Type_t(number)};
        if (type.IsUser()) {
            usersOwn.push_back(number);
        }
        if (number <= 13) {
            EXPECT_FALSE(type.String().starts_with(L"IDS_")) << number;
        } else {
            EXPECT_THROW(type.String(), base::except::OutOfRange_t) << number;
        }
    }
    EXPECT_THAT(usersOwn, ::testing::ElementsAre(0, 14, 15, 16, 17, 19, 20));
}

TEST(DisplayMode, IsStoredAsOneThatTheReaderKnows) {
    for (const Downgrade_t c : {Downgrade_t{3, 109, 0}, {4, 109, 1}, {5, 109, 5}, {4, 110, 4}}) {
        ExpectStoredAs(DisplayMode_t{c.number}, Written(c.stored), {c.version});
        EXPECT_EQ(Read<DisplayMode_t>(Written(c.number), {c.version}), DisplayMode_t{c.stored});
    }
    ExpectRefused(DisplayMode_t{2}, {6, -1}, {109});
    ExpectRefused(DisplayMode_t{2}, {6, -1});
    EXPECT_EQ(DisplayModeTable().at(DisplayMode_t{2}), L"Symbol and Description");
}

TEST(Symbol, IsStoredAsOneThatTheReaderKnows) {
    for (const Downgrade_t c : {Downgrade_t{139, 105, 139},
                                {140, 105, 18},
                                {220, 106, 220},
                                {221, 108, 18},
                                {265, 109, 265},
                                {500, 109, 500},
                                {563, 188, 563}}) {
        ExpectStoredAs(Symbol_t{c.number}, Written(c.stored), {c.version});
    }
    ExpectRefused(Symbol_t{7}, {-1, 266, 499, 564});
}

TEST(Symbol, EachHasAName) {
    std::map<int, std::wstring> names;
    for (const auto& [symbol, key] : SymbolImageMap()) {
        const std::wstring name = win::ResourceString(L"udb", key, __FILE__, __LINE__);
        EXPECT_NE(name, key);
        names[static_cast<int>(symbol)] = name;
    }
    EXPECT_EQ(names.size(), 330u);
    for (int number = -1; number <= static_cast<int>(Symbol_t::LastCustom) + 1; ++number) {
        EXPECT_EQ(names.contains(number), IsValid(Symbol_t{number})) << number;
    }
    EXPECT_EQ(SymbolImageMap().at(Symbol_t{63}), L"IDS_UDB_84 ");
    const std::map<int, std::wstring> some = {
        {0, L"Anchor"},   {107, L"Airport"},      {141, L"Flag, Blue"},
        {156, L"Beacon"}, {232, L"ATV"},          {248, L"Water Source"},
        {255, L"Bank"},   {263, L"Parking Area"}, {264, L"Pay Parking"}};
    EXPECT_THAT(names, ::testing::IsSupersetOf(some));
}

TEST(ContactInfo, IsStoredAndOrderedByValueAndCategory) {
    const ContactInfo_t bare(L"1", {});
    const ContactInfo_t fax(L"1", std::wstring(L"fax"));
    ExpectStoredAs(fax, Bytes("'1' 01 'fax'"));
    ExpectStoredAs(bare, Bytes("'1' 00 ''"), {.headerVersion = 101});
    EXPECT_TRUE(bare.LessThan(fax) && !fax.LessThan(bare) && !bare.Equals(fax));
    EXPECT_TRUE(fax.LessThan({L"12", {}}));
}

TEST(ContactInfo, IsSortedIntoFields) {
    std::vector<ContactInfo_t> entries = {{L"0", {}}};
    for (const wchar_t* category :
         {L"PHONE", L"phone", L"phone", L"email", L"EMail", L"pager", L"ExtraInfo", L"homepage"}) {
        entries.emplace_back(std::to_wstring(entries.size()), std::wstring(category));
    }
    std::wstring fields[] = {L"", L"", L"kept", L"", L"", L""};
    ContactInfo(fields[0], fields[1], fields[2], fields[3], fields[4], fields[5], entries);
    EXPECT_THAT(fields, ::testing::ElementsAre(L"1", L"2", L"kept", L"5", L"8", L"7"));
}

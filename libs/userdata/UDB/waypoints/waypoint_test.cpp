#include "UDB/waypoints/waypoint.h"

#include <gmock/gmock.h>

#include <functional>

#include "UDB/extensions/adventure_metadata.h"
#include "UDB/legacy/waypoint_100to143.h"
#include "UDB/testing.h"

using namespace udb;
using namespace udb::testing;
using ::testing::ElementsAre;

namespace {

const MapIds_t cDestination(1, 2, 3, 4, 5, ExtFeatureId_t({3, 0, 0, 0, 0, 0, 0, 0}));
const MapIds_t cShaping(6, 7, 8, 9, 10, ExtFeatureId_t({13, 0, 0, 0, 0, 0, 0, 0}));
const std::string cDestinationBytes = Bytes("03000000 05000000 0300000000000000 0100 02 04000000");
const std::string cShapingBytes = Bytes("08000000 0a000000 0d00000000000000 0600 07 09000000");
const std::string cAdventure = Bytes("'id' 'About' 'Title' 'Hike' 03000000");

// A waypoint in which every field has a value of its own, as each version stores it.
std::string FullBytes(unsigned short version, const std::string& adventure = Bytes("00")) {
    const auto from = [version](unsigned short first, const std::string& bytes) {
        return version >= first ? bytes : "";
    };
    return Bytes(R"(e8030000 d0070000 'Hütte' 01 0000000000002440 02000000 07000000
                    'Street' 'City' 'State' 'Country' 'Code')") +
           from(154, "\x01") + cDestinationBytes + from(154, "\x01" + cShapingBytes) +
           Bytes(R"(01 0000000000005940 01 0000000000000040 01000000 'link' 01 0000000000003440
                    01 c8000000 00 00 01 09000000 01 2c010000 0180 01000000 '112' 01 'phone')") +
           from(158, Bytes("01 64000000")) + from(160, Bytes("'/a.jpg' '/a.mov'")) +
           from(161, Bytes("01 'aux'")) + (version < 188 ? from(174, adventure) : "") +
           from(184, Bytes("01000000 'Huts'")) +
           from(188, Bytes("0100000000000000 'kind' 0000000000000000 0100000000000000 ff"));
}

Waypoint_t Full() {
    return Read<Waypoint_t>(FullBytes(188));
}

using Change_t = std::function<void(Waypoint_t&)>;

}  // namespace

TEST(Waypoint, ANewOneIsStoredAsZerosButForModeAndSymbol) {
    std::string bytes(59, '\0');
    bytes[10] = '\x01';
    bytes[14] = '\x8d';
    ExpectStoredAs(Waypoint_t(), bytes);
    ExpectStoredAs(Waypoint_t(), bytes.substr(0, 48), {180});
    EXPECT_EQ(Written(Waypoint_t(), {153}).size(), 64u);

    // Fillers: four numbers, a count, three times, a text, and a geocache of 51 bytes.
    const std::size_t fillers = 4 * 8 + 4 + 3 * 4 + 1 + 51;
    ExpectStoredAs(Waypoint_t(),
                   bytes.substr(0, 9) + std::string(8, '\0') + bytes.substr(9) +
                       std::string(fillers - 8, '\0'),
                   {188, 101});
}

TEST(Waypoint, ReadsEachFieldFromItsPlace) {
    const Waypoint_t w = Full();
    EXPECT_EQ(w.Position(), geo::Position_t(1000, 2000));
    EXPECT_THAT((std::array{w.Description(), w.Address(), w.City(), w.State(), w.Country(),
                            w.PostalCode(), w.PhotoPath(), w.VideoPath(), w.AuxText().GetValue()}),
                ElementsAre(L"Hütte", L"Street", L"City", L"State", L"Country", L"Code", L"/a.jpg",
                            L"/a.mov", L"aux"));
    EXPECT_THAT((std::array{w.Proximity(), w.Altitude(), w.Depth(), w.Temperature()}),
                ElementsAre(10.0, 100.0, 2.0, 20.0));
    EXPECT_THAT((std::array{w.CreationTime(), w.TimeStamp(), w.Expiration()}),
                ElementsAre(glo::Time_t(100), glo::Time_t(200), glo::Time_t(300)));
    EXPECT_TRUE(w.DisplayMode() == DisplayMode_t{2} && w.Symbol() == Symbol_t{7});
    EXPECT_EQ(w.DestinationMapIds(), cDestination);
    EXPECT_EQ(w.ShapingMapIds(), cShaping);
    EXPECT_EQ(w.Samples().GetValue(), 9);
    EXPECT_THAT(w.CategoryNames(), ElementsAre(L"Category 1", L"Category 16"));
    EXPECT_THAT(w.UserCategories(), ElementsAre(L"Huts"));
    EXPECT_THAT(w.Links(), ElementsAre(L"link"));
}

TEST(Waypoint, IsStoredInEveryVersion) {
    for (unsigned short version = 144; version <= 188; ++version) {
        SCOPED_TRACE(version);
        ExpectStoredAs(Full(), FullBytes(version), {version});
        const Form_t withFillers{version, 101};
        const std::string bytes = Written(Waypoint_t(), withFillers);
        EXPECT_EQ(Written(Read<Waypoint_t>(bytes, withFillers), withFillers), bytes);
    }
}

TEST(Waypoint, MakesUpForWhatOldVersionsLack) {
    EXPECT_EQ(Read<Waypoint_t>(FullBytes(157), {157}).CreationTime(), glo::Time_t(200));

    Waypoint_t shaping;
    shaping.ShapingMapIds(cShaping);
    EXPECT_TRUE(Read<Waypoint_t>(Written(shaping, {153}), {153}).Equals(shaping));
    EXPECT_EQ(Read<Waypoint_t>(FullBytes(153), {153}).DestinationMapIds(), cDestination);

    const auto adventurous = Read<Waypoint_t>(FullBytes(187, "\x01" + cAdventure), {187});
    const auto upgraded = Read<Waypoint_t>(Written(adventurous));
    EXPECT_EQ(upgraded.Extensions().GetExtension<AdventureMetadata_t>(0)->title, L"Title");
}

TEST(Waypoint, OnlySomeSettersMoveTheTimeStamp) {
    const Change_t stamping[] = {[](auto& w) { w.Description(L""); },
                                 [](auto& w) { w.Links({}); },
                                 [](auto& w) { w.AddLinks({}); },
                                 [](auto& w) { w.RemoveLinks({}); },
                                 [](auto& w) { w.ReplaceLink(L"", L""); },
                                 [](auto& w) { w.ContactInfos({}); },
                                 [](auto& w) { w.AddContactInfos({}); },
                                 [](auto& w) { w.RemoveContactInfos({}); },
                                 [](auto& w) { w.UserCategories({}); },
                                 [](auto& w) { w.ShapingMapIds({}); },
                                 [](auto& w) { w.DestinationMapIds({}); },
                                 [](auto& w) { w.MapId(1); },
                                 [](auto& w) { w.LinkId(1); },
                                 [](auto& w) { w.FeatureId(1); },
                                 [](auto& w) { w.FeatureClass(1); },
                                 [](auto& w) { w.FeatureSubClass(1); },
                                 [](auto& w) { w.ExtFeatureId({}); }};
    const glo::Time_t start;
    for (const Change_t& change : stamping) {
        Waypoint_t old = Full();
        change(old);
        EXPECT_GE(old.TimeStamp().GetValue(), start) << &change - stamping;
        EXPECT_EQ(old.CreationTime(), glo::Time_t(100));
    }

    Waypoint_t fresh({}, L"new \t  ", {}, DisplayMode_t::SymbolOnly, Symbol_t::Dot);
    fresh.GeocacheData({});
    fresh.Thumbnail({});
    EXPECT_EQ(fresh.Description(), L"new \t");
    EXPECT_FALSE(fresh.TimeStamp().IsKnown());
    fresh.UpdateTimeStamp();
    EXPECT_EQ(fresh.CreationTime().GetValue(), fresh.TimeStamp().GetValue());
}

TEST(Waypoint, EditsItsLinksOneAtATime) {
    Waypoint_t waypoint;
    waypoint.Links(Links_t({L"a", L"b"}));
    waypoint.AddLinks(waypoint.Links());
    waypoint.RemoveLinks(Links_t({L"a", L"B"}));
    waypoint.ReplaceLink(L"b", L"c");
    EXPECT_THAT(waypoint.Links(), ElementsAre(L"c", L"a", L"b"));
    waypoint.RemoveLinks(waypoint.Links());
    EXPECT_TRUE(waypoint.Links().empty());
}

TEST(Waypoint, ReadsTheBestMapIdsAndWritesTheDestinations) {
    Waypoint_t waypoint;
    waypoint.ShapingMapIds(cShaping);
    waypoint.MapId(77);
    EXPECT_EQ(waypoint.MapId(), 8u);  // a map alone is not valid
    waypoint.FeatureId(78);
    EXPECT_EQ(waypoint.MapId(), 77u);
    EXPECT_EQ(waypoint.ShapingMapIds(), cShaping);
}

TEST(Waypoint, KeepsItsPlaceInAStackWhenAssigned) {
    Waypoint_t top;
    top.MakeStackTop(5);
    Waypoint_t child = Full();
    child.MakeStackChild(6);
    EXPECT_TRUE(Waypoint_t(child).IsStackChild());

    top = child;
    top = std::move(child);
    EXPECT_TRUE(ReadInto(top, FullBytes(188)));
    EXPECT_TRUE(top.IsStackTop() && top.StackId().Equal(5));
    top.ClearStackInfo();
    EXPECT_FALSE(top.IsStackTop() || top.StackId().IsKnown());
}

TEST(Waypoint, OffersItsTextsToASearch) {
    GeocacheData_t cache;
    cache.name = L"N";
    cache.placedBy = L"P";
    cache.shortDescriptions = {{L"S", false}};
    cache.longDescriptions = {{L"L", true}};
    cache.hints = L"secret";
    Waypoint_t waypoint = Full();
    waypoint.GeocacheData(cache);
    std::wstring text = L">";
    waypoint.SearchStr(text);
    EXPECT_EQ(text, L">HüttelinkHutsNPSL");
}

TEST(Waypoint, ComparesExactlyOrWithTolerance) {
    enum Likeness_t { Neither = 0, Equal = 1, Fuzzy = 2, Both = 3 };
    const struct {
        const char* what;
        Likeness_t likeness;
        Change_t change;
    } cases[] = {
        {"times", Both, [](auto& w) { w.UpdateTimeStamp(); }},
        {"geocache", Both, [](auto& w) { w.GeocacheData({}); }},
        {"a metre up", Both, [](auto& w) { w.Altitude(101.0); }},
        {"no aux text", Both, [](auto& w) { w.AuxText({}); }},
        {"other aux text", Equal, [](auto& w) { w.AuxText(std::wstring()); }},
        {"no video", Equal, [](auto& w) { w.VideoPath({}); }},
        {"near", Fuzzy,
         [](auto& w) {
             w.Position({1325, 1675});
         }},
        {"rounded", Fuzzy, [](auto& w) { w.Depth(2.00005); }},
        {"no proximity", Fuzzy, [](auto& w) { w.Proximity({}); }},
        {"no city", Fuzzy, [](auto& w) { w.City({}); }},
        {"no links", Fuzzy, [](auto& w) { w.Links({}); }},
        {"no categories", Fuzzy, [](auto& w) { w.Categories({}); }},
        {"no expiration", Fuzzy, [](auto& w) { w.Expiration({}); }},
        {"destination", Fuzzy, [](auto& w) { w.MapId(99); }},
        {"shaping", Fuzzy, [](auto& w) { w.ShapingMapIds({}); }},
        {"returns inside", Fuzzy, [](auto& w) { w.Description(L"\rHü\r\rtte"); }},
        {"return at the end", Neither, [](auto& w) { w.Description(L"Hütte\r"); }},
        {"no description", Neither, [](auto& w) { w.Description({}); }},
        {"too far north", Neither,
         [](auto& w) {
             w.Position({1326, 2000});
         }},
        {"too far west", Neither,
         [](auto& w) {
             w.Position({1000, 1674});
         }},
        {"too high", Neither, [](auto& w) { w.Altitude(101.5); }},
        {"no altitude", Neither, [](auto& w) { w.Altitude({}); }},
        {"proximity", Neither, [](auto& w) { w.Proximity(10.001); }},
        {"temperature", Neither, [](auto& w) { w.Temperature(20.001); }},
        {"mode", Neither, [](auto& w) { w.DisplayMode({}); }},
        {"symbol", Neither, [](auto& w) { w.Symbol({}); }},
        {"address", Neither, [](auto& w) { w.Address(L"x"); }},
        {"state", Neither, [](auto& w) { w.State(L"x"); }},
        {"country", Neither, [](auto& w) { w.Country(L"x"); }},
        {"postal code", Neither, [](auto& w) { w.PostalCode(L"x"); }},
        {"categories", Neither, [](auto& w) { w.Categories(1); }},
        {"user categories", Neither, [](auto& w) { w.UserCategories({L"x"}); }},
        {"contacts", Neither,
         [](auto& w) {
             w.AddContactInfos({{L"x", {}}});
         }},
        {"samples", Neither, [](auto& w) { w.Samples(1); }},
    };
    const Waypoint_t original = Full();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        Waypoint_t changed = original;
        c.change(changed);
        EXPECT_EQ(original.Equals(changed), (c.likeness & Equal) != 0);
        EXPECT_EQ(original.FuzzyEquals(changed), (c.likeness & Fuzzy) != 0);
        EXPECT_EQ(changed.FuzzyEquals(original), (c.likeness & Fuzzy) != 0);
    }
}

TEST(Waypoint, IsNearAnotherAcrossTheDateLine) {
    const Waypoint_t east({0, INT32_MAX - 100});
    EXPECT_TRUE(east.PositionFuzzyEquals(Waypoint_t({0, INT32_MIN + 224})));
    EXPECT_FALSE(east.PositionFuzzyEquals(Waypoint_t({0, INT32_MIN + 225})));
    EXPECT_FALSE(Waypoint_t({0, INT32_MIN}).PositionFuzzyEquals(Waypoint_t()));
}

TEST(Waypoint, IsMadeFromOneOfTheOldestFiles) {
    WaypointId100to143_t oldKey{Name_t(L"Old"),       WaypointType_t::User, L"Spare Land", 6, 8, 9,
                                cShaping.extFeatureId};
    Waypoint100to143_t old;
    old.position = geo::PositionWithAlt_t(1, 2, 30.0);
    old.time = glo::Time_t(5);
    old.city = L"City";
    old.spareCity = L"Spare City";
    old.spareAddress = L"Spare Street";
    old.featureSubClass = 7;
    old.featureId = 10;
    EXPECT_EQ(WaypointId_t(oldKey, old).Type(), WaypointType_t::User);

    GeocacheData100to143_t& oldCache = old.geocacheData.emplace();
    oldCache.difficulty = L"2.5";
    oldCache.terrain = L"steep";
    oldCache.logGroups = {{{L"May", {}, {}, {}, {old.position}, {}}}, {}, {{}}};
    oldCache.travelBugGroups = {{{{}, L"1", L"A"}}, {{L"Frog", L"2", L"B"}}};
    EXPECT_EQ(WaypointId_t(oldKey, old).Type(), WaypointType_t::Geocache);

    const Waypoint_t w(oldKey, old);
    EXPECT_THAT((std::array{w.Address(), w.City(), w.Country()}),
                ElementsAre(L"Spare Street", L"City", L"Spare Land"));
    EXPECT_TRUE(w.Altitude().Equal(30.0));
    EXPECT_TRUE(w.CreationTime() == old.time && w.TimeStamp() == old.time);
    EXPECT_EQ(w.ShapingMapIds(), cShaping);

    const GeocacheData_t& cache = w.GeocacheData().GetValue();
    EXPECT_TRUE(cache.difficulty == 2.5f && cache.terrain == 0);
    EXPECT_THAT(cache.Logs(), ElementsAre(GeocacheData_t::Log_t{L"May", {}, {}, {}, {{1, 2}}, {}},
                                          GeocacheData_t::Log_t{}));
    EXPECT_EQ(cache.TravelBugs().at(1).name, L"Frog");
}

/*
 * Checks the stored bytes of several small records along with the rules behind them: which ids
 * count as valid, where a map's list ends, and when a volume's label follows its maps. Expected
 * bytes are spelled out, so a change to the order or width of a field shows up here.
 */
#include "GEO/qmap_id.h"
#include "UDB/maps/maneuver.h"
#include "UDB/maps/map_ids.h"
#include "UDB/maps/volume.h"
#include "UDB/overlays/jnx_provider_layer.h"
#include "UDB/testing.h"
#include "UDB/tracks/track_line_point_block.h"

using namespace udb;
using namespace udb::testing;

namespace {

// Only the kind varies. The first two groups of four bytes read as 0x105 and 0x206, lowest byte
// first, and are expected as map and link id.
MapIds_t IdsOfKind(std::uint8_t kind) {
    return {0x0102, 3, 7,
            MDB_qmap_id_type::FromBytes({5, 1, 0, 0, 6, 2, 0, 0, kind, 9, 10, 11, 12, 13, 14, 15})};
}

}  // namespace

TEST(MapIds, TakeWhatTheKindOfKeyHolds) {
    const struct {
        std::uint8_t kind;
        std::uint32_t linkId;
        bool isShapingPoint;
        bool isRouteNode;
    } cases[] = {{1, 0x206, false, false},      {3, 0xFFFFFFFF, false, false},
                 {13, 0xFFFFFFFF, true, false}, {15, 0x206, true, false},
                 {31, 0xFFFFFFFF, false, true}, {33, 0xFFFFFFFF, false, true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(int{c.kind});
        const MapIds_t ids = IdsOfKind(c.kind);
        EXPECT_EQ(ids.mapId, 0x105u);
        EXPECT_EQ(ids.linkId, c.linkId);
        EXPECT_EQ(ids.IsShapingPoint(), c.isShapingPoint);
        EXPECT_EQ(ids.extFeatureId.IsRouteNode(), c.isRouteNode);
    }
}

TEST(MapIds, AreLeftOutWhenNotValidFromVersion154) {
    const std::string fields = Bytes("05010000 07000000 0f090a0b0c0d0e0f 0201 03 06020000");
    ExpectStoredAs(IdsOfKind(15), "\x01" + fields, {154});
    ExpectStoredAs(IdsOfKind(15), fields, {153});
    ExpectStoredAs(MapIds_t(), Bytes("00000000 ffffffff ffffffffffffffff 0000 00 ffffffff"), {153});
    // Map 5 without link or feature is not valid, nor is map 0 with both; a feature alone is
    // enough.
    ExpectStoredAs(MapIds_t(1, 1, 5, 0xFFFFFFFF, 0xFFFFFFFF, {}), Bytes("00"), {154});
    ExpectStoredAs(MapIds_t(1, 1, 0, 6, 7, {}), Bytes("00"), {154});
    EXPECT_TRUE(MapIds_t(1, 1, 5, 0xFFFFFFFF, 7, {}).IsValid());
}

TEST(Maneuver, TellsTheBitsOfItsTurn) {
    // 0xB4 is 101 10100 in binary: the low five bits give 20, the top three 5.
    EXPECT_EQ(Maneuver_t(0xB4).Turn(), 20);
    EXPECT_EQ(Maneuver_t(0xB4).MapJump(), 5u);
    // 0x4A and 0x8A differ in their top two bits only.
    EXPECT_TRUE(Maneuver_t(0x4A).RampIsLeft() && !Maneuver_t(0x4A).RampIsExit());
    EXPECT_TRUE(!Maneuver_t(0x8A).RampIsLeft() && Maneuver_t(0x8A).RampIsExit());
    ExpectStoredAs(Maneuver_t(0xB4), Bytes("b4"), {110});
    ExpectStoredAs(Maneuver_t(0xB4), "", {109});
}

TEST(Map, EndsAtAZeroOrBehindItsRegion) {
    // The blank behind North is gone in the stored name.
    Map_t map(2, L"North ", 1, L"Atlas", L"Alps");
    map.ExtraNumbers({7, 0, 8});
    const std::string texts = Bytes("01000000 02000000 'Atlas' 'North' 'Alps'");
    EXPECT_EQ(Written(map), texts + Bytes("07000000 00000000 08000000 00000000"));
    EXPECT_EQ(Read<Map_t>(Written(map)).ExtraNumbers(), std::vector<std::uint32_t>{7});
    EXPECT_EQ(Read<Map_t>(texts).String(), L"Map: North");

    // One record lacks the last byte of its region, the other the 0 behind its 7. Neither may
    // touch the target.
    for (const std::string& cut : {texts.substr(0, texts.size() - 1), texts + Bytes("07000000")}) {
        Map_t target;
        EXPECT_FALSE(ReadInto(target, cut));
        EXPECT_EQ(target.MapId(), 0u);
    }
}

TEST(Volume, FollowsItsMapsUntilItGetsALabel) {
    // Sorted by product, then map id: A is 1/3, B is 1/9 and C is 2/1.
    std::set<Map_t> maps = {{1, L"C", 2, {}, {}}, {9, L"B", 1, {}, {}}, {3, L"A", 1, {}, {}}};
    Volume_t volume;
    volume.AutoLabel(maps);
    ExpectStoredAs(volume, Bytes("'A, B, C' 01"));

    // Product 0 sorts first. Its 49 characters are below the limit, so ", A" is added, and the cut
    // at 50 leaves just the comma.
    maps.insert({0, std::wstring(49, L'x'), 0, {}, {}});
    volume.AutoLabel(maps);
    EXPECT_EQ(volume.Label(), std::wstring(49, L'x') + L",");

    volume.Label(std::wstring(60, L'y'));
    volume.AutoLabel(maps);
    EXPECT_EQ(volume.Label(), std::wstring(50, L'y'));
    EXPECT_EQ(Read<Volume_t>(std::string(60, 'y') + Bytes("00 00")).Label().size(), 60u);
}

TEST(SmallRecords, KeepTheOrderOfTheirFields) {
    ExpectStoredAs(JnxProviderLayer_t(L"a", L"b", L"ü", 4), Bytes("'a' 'b' 'ü' 04000000"));

    TrackLinePointBlock_t block;
    block.points.push_back({1, 2});
    block.box = geo::Box_t(block.points);
    ExpectStoredAs(block, Written(block.box) + Bytes("01000000 01000000 02000000"));
}

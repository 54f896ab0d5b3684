#include "UNT/core/lookup/map_id.h"

#include <gtest/gtest.h>

#include "UNT/core/testing.h"
#include "UNT/core/work_area.h"

namespace unt {
namespace {

using namespace testing;
using enum Status_t;

constexpr std::uint32_t cMap = 0x04030201;

std::string BytesIn(const MDB_qmap_id_type& id) {
    const MDB_qmap_id_type::Bytes_t bytes = id.Bytes();
    EXPECT_EQ(id, MDB_qmap_id_type::FromBytes(bytes));
    return {bytes.begin(), bytes.end()};
}

TEST(MapId, PacksEveryKindIntoItsStoredBytesAndUnpacksItAsFarAsTheyGo) {
    MDB_work_area_type withoutLinks;
    withoutLinks.cur_lvl = 3;
    const QmapFeature_t feature{cMap, {0x11223344, -0x100}, 0xA1B2C3D4, &withoutLinks, 0xF6};
    QmapRouteNode_t node{cMap, 0x234567, 0x1280, 0xABCDEF, 0x347F, 21};
    node.nf1 = node.nf3 = node.nf6 = node.nf7 = node.nf10 = true;
    node.nf_bits = 1;
    node.map_id_hi = 9;
    QmapRouteNode_t with8 = node, with9 = node;
    with8.nf8 = with8.nf11 = with8.nf2 = with9.nf9 = with9.nf4 = with9.nf5 = true;
    with8.node_id = -1;

    const struct {
        std::uint8_t kind;
        MDB_bld_qmap_id_input_type input;
        const char* bytes;
        const char* packedAgain = bytes;
    } cases[] = {
        {1, QmapLinePlace_t{cMap, {}, 0x1234567, 0xF3, 6, true, true, 0xBEEF, 0xE7654321, true},
         "01020304 674523c1 01 d3 efbe 21436517"},
        {3, feature, "01020304 d4c3b2a1 03 11 ff 00 3322 ffff"},
        {30, feature, "01020304 d4c3b2a1 0f 11 ff 36 3322 ffff",
         "01020304 d4c3b2a1 0f 11 ff 06 3322 ffff"},
        {20, feature, "01020304 d4c3b2a1 14 00 00 00 0000 0000"},
        {31, node, "01020394 67456359 1f 15 ab 00 efcd 1300"},
        {33, node, "01020394 67452359 21 15 00 00 3400 1300"},
        {31, with8, "01020394 6745a3f1 1f 15 00 00 3400 1300"},
        {33, with9, "01020304 674523df 21 15 00 00 3400 1300",
         "01020304 674523d7 21 15 00 00 3400 1300"},
        {43, QmapKind43_t{cMap, 0xFFF12345, 0xFFA1A2A3, 0x15, 5, 1, 0xB1B2B3},
         "01020304 452371ed 2b a1 b1 00 a3a2 b3b2", "01020304 4523516d 2b a1 b1 00 a3a2 b3b2"},
        {44, QmapKind44_t{cMap, 0xA1A2A3A4, 0xB1B2B3B4, 0xC1C2C3C4, 7},
         "01020304 b2b1a2a1 2c 07 a3 b3 c4c3c2c1"},
        {45, QmapKind45_t{cMap, 5, 4, 6, 0xA}, "01020304 05000000 2d a4 0000 06000000"},
        {45, QmapKind45_t{cMap, 5, 3, 6, 0xA}, "01020304 05000000 2d 03 0000 06000000"},
        {23, QmapKind23_t{cMap, 0xFFFFFF, 7, 8, 9, 10, true, false},
         "01020304 ffff7f80 17 07 08 09 0a000000", nullptr},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.bytes);
        MDB_qmap_id_type id;
        EXPECT_EQ(Ok, MDB_bld_qmap_id(c.kind, id, c.input));
        EXPECT_EQ(Hex(c.bytes), BytesIn(id));

        MDB_bld_qmap_id_input_type unpacked;
        ASSERT_EQ(c.packedAgain ? Ok : Failure, MDB_extract_qmap_id(unpacked, id));
        if (c.packedAgain) {
            EXPECT_EQ(Ok, MDB_bld_qmap_id(c.kind, id, unpacked));
            EXPECT_EQ(Hex(c.packedAgain), BytesIn(id));
        }
    }
}

TEST(MapId, AKindThatDoesNotFitTheInputGivesTheInvalidId) {
    for (const std::uint8_t kind : {2, 31}) {
        MDB_qmap_id_type id;
        EXPECT_EQ(Failure, MDB_bld_qmap_id(kind, id, QmapFeature_t{cMap}));
        EXPECT_EQ(Hex("00000000 ffffffff 00000000 00000000"), BytesIn(id));
    }
}

}  // namespace
}  // namespace unt

/*
 * Checks how stops and accesses are found by number, by offset and by point, and how they are
 * named. The first tests need only the key conversion and a small town whose transit file is
 * opened like any other. The rest share a fixture that writes seven stops, three accesses and two
 * maps byte by byte, so the expected numbers can be worked out from its tables. A test may change
 * the file before it calls Opened, because the layouts are copied into the work area on opening.
 */
#include "RTE/transit/tables/stops.h"

#include "RTE/transit/testing.h"
#include "UNT/road/graph/testing.h"
#include "UNT/tile/label_options.h"
#include "UNT/tile/labels.h"

namespace unt::testing {
namespace {

using enum Status_t;

TEST(TransitPoints, HaveAKey) {
    // The low 12 bits stay, the upper half 0x0012 moves down by four, and bit 15 becomes bit 31.
    EXPECT_EQ(0x80012005u, PointKeyOf(0x00128005));
    // Bits 12 to 14 are 0 in each of these, as the key has no room for them. The second has every
    // other bit set, the third has bit 15 clear.
    for (const std::uint32_t ref : {0x00128005u, 0xFFFF8FFFu, 0x00010001u}) {
        EXPECT_EQ(ref, FeatureRefOf(PointKeyOf(ref)));
    }
}

TEST(TransitPoints, AreCalledAsTheUserSpeaks) {
    Town_t town("format=2", R"(
        road 6 0,0 1000,0
        point 0x10B name=HALT label=HAUPTBAHNHOF aliases=1:GARE,4:STATION 5,10
        stop X 5,10 point=HALT
        stop Y 9,10 label=WEST
        entrance X 0,5 attributes=0xFFFF
        transit CITY.MMR)");
    _MDB_multi_nod_wa_type wa{.file = town.host.OpenMapFile("CITY.MMR")};
    ASSERT_EQ(Ok, MDB_open_multimodal_wa(wa));
    MDB_multi_node_info_type node;
    const auto name = [&] {
        std::array<char, 20> text{};
        EXPECT_EQ(Ok, MDB_get_lbl_id_ex(town, node.label_ref, text, lbl_option::gcRaw));
        return std::string(text.data());
    };
    const std::uint32_t halt = town.ids.at("T").points.at("HALT");
    ASSERT_EQ(Ok, MDB_get_multi_stop_for_poi(town, halt, wa, node));
    // STATION is the alias under 4, so it wins over both the label and the alias under 1. The
    // longitude is 5 * 256 because the file drops the lowest eight bits.
    EXPECT_EQ(std::tuple("STATION", halt, 5 * 256),
              std::tuple(name(), node.feature_ref, node.position.lon));
    // Which of the two stops comes first is left open; the other one is Y, which has only its
    // label.
    const std::uint32_t number = node.number;
    ASSERT_EQ(Ok, MDB_get_multi_node_info(town, number == 1 ? 2 : 1, town.map_id, wa, node, false));
    EXPECT_EQ("WEST", name());
    ASSERT_EQ(Ok, MDB_get_multi_node_info(town, 1, town.map_id, wa, node, true));
    // The entrance is written with 0xFFFF, and the upper seven bits are cut off.
    EXPECT_EQ(0x1FF, node.attribute);
    EXPECT_EQ(NotFound, MDB_get_multi_stop_for_poi(town, halt + 99, wa, node));
}

// Latitude, longitude, segments, point, segments in reverse; two bytes to spare.
std::string StoredStop(int place, int segments, int point, int reverse) {
    // The longitude is the negative of the latitude, so mixing them up would show. With the spare
    // bytes this makes 12, the record size given to the table.
    return Stored(place, 3) + Stored(-place, 3) + Stored(segments, 1) + Stored(point, 2) +
           Stored(reverse, 1) + "??";
}

class TransitStops : public ::testing::Test {
protected:
    TransitStops() {
        file.Put(StopLayout, Hex("14"));  // points of two bytes, and segments in reverse
        // Only the stops of one map are sorted by point: records 2 to 6 have 4, 7, 7, 7, 8, while
        // record 1 before them has 9.
        file.Table(Stops,
                   StoredStop(1, 0, 9, 0) + StoredStop(2, 3, 4, 2) + StoredStop(3, 1, 7, 1) +
                       StoredStop(4, 1, 7, 1) + StoredStop(5, 1, 7, 1) + StoredStop(6, 1, 8, 1) +
                       StoredStop(7, 1, 1, 1),
                   Stored(12, 2));
        // The units of the two segment tables differ, so that using the wrong one shows: stop 2
        // has (3 - 1) * 10 = 20 and (2 - 1) * 100 = 100.
        file.Put(126, Stored(10, 2));
        file.Put(160, Stored(100, 2));
        // Attributes, stop, metres, point, position.
        file.Put(AccessLayout, Hex("04"));
        // The layout gives the metres two bytes, the stop and the point one each.
        file.Table(Accesses,
                   Hex("E103 02 2C01 09 000001 000002") + Hex("0000 00 0000 09 000003 000004") +
                       Hex("0000 01 0000 09 000005 000006"),
                   Stored(12, 2));
        // Each map has its id, then start and length of its stops and of its accesses. Map 30
        // stands first though its records lie behind those of map 10, so nothing may count on an
        // order of maps. Its stops end at 12 + 60 = 72, which leaves the seventh without a map.
        file.Table(Maps, StoredMap(30, 12, 60, 12, 24) + StoredMap(10, 0, 12, 0, 12),
                   Stored(20, 2));
    }

    TransitFile_t file;
    _MDB_multi_stop_node_type stop;
    _RTE_multi_access_node_type access;
};

TEST_F(TransitStops, AreNumberedOverAllMaps) {
    const _MDB_multi_nod_wa_type wa = file.Opened();
    ASSERT_EQ(Ok, RTE_get_stop_info(wa, 1, stop));
    // Both references of stop 1 are 0, which means no segments.
    EXPECT_EQ(std::tuple(1u, 10u, gcNone, gcNone),
              std::tuple(stop.number, stop.map_id, stop.fwd_segments, stop.rev_segments));
    ASSERT_EQ(Ok, RTE_get_stop_info(wa, 2, stop));
    EXPECT_EQ(
        std::tuple(2u, 30u, 4u, 20u, 100u),
        std::tuple(stop.number, stop.map_id, stop.point_key, stop.fwd_segments, stop.rev_segments));
    EXPECT_EQ(std::pair(2 * 256, -2 * 256), std::pair(stop.position.lat, stop.position.lon));

    EXPECT_EQ(Ok, RTE_get_stop_info_by_offset(wa, 72, stop)) << "in no map";
    EXPECT_EQ(0, stop.number);
    // Stop 7 is in the table but in no map, and stop 8 would begin right at the table's end, at
    // 84.
    for (const std::uint32_t number : {0u, 7u, 8u, 0x80000000u, gcNone}) {
        EXPECT_EQ(Failure, RTE_get_stop_info(wa, number, stop)) << number;
    }
}

TEST_F(TransitStops, AreFoundByTheirPoints) {
    const _MDB_multi_nod_wa_type wa = file.Opened();
    ASSERT_EQ(Ok, RTE_get_stop_info_by_poi(wa, 7, 30, stop));
    EXPECT_EQ(std::pair(3u, 30u), std::pair(stop.number, stop.map_id)) << "the first of three";
    EXPECT_EQ(NotFound, RTE_get_stop_info_by_poi(wa, 9, 30, stop)) << "in the other map";
    EXPECT_EQ(NotFound, RTE_get_stop_info_by_poi(wa, 9, 20, stop)) << "no such map";
}

TEST_F(TransitStops, HaveNoReverseSegmentsUnlessTheLayoutSaysSo) {
    // Bit 4 is clear now, so the byte of the reverse reference counts as spare.
    file.Put(StopLayout, Hex("04"));
    EXPECT_EQ(Ok, RTE_get_stop_info(file.Opened(), 2, stop));
    EXPECT_EQ(std::pair(20u, gcNone), std::pair(stop.fwd_segments, stop.rev_segments));
}

TEST_F(TransitStops, AccessesAreNumberedWithinTheirMap) {
    const _MDB_multi_nod_wa_type wa = file.Opened();
    ASSERT_EQ(Ok, RTE_get_access_info(wa, 1, 10, access));
    // The attributes come out whole at this level, 0x3E1 and not cut to 0x1FF. Stop 2 has become
    // its offset, 12.
    EXPECT_EQ(std::tuple(0x3E1, 12u, 300u, 9u, 0x01000000, 0x02000000),
              std::tuple(access.access_attr, access.stop, access.access_value, access.point_key,
                         access.position.lat, access.position.lon));
    EXPECT_EQ(Failure, RTE_get_access_info(wa, 1, 30, access)) << "leads to no stop";
    EXPECT_EQ(std::tuple(1u, 30u, 0x03000000),
              std::tuple(access.number, access.map_id, access.position.lat));
    EXPECT_EQ(Ok, RTE_get_access_info(wa, 2, 30, access));
    EXPECT_EQ(Failure, RTE_get_access_info(wa, 2, 10, access)) << "lies in the other map";
    EXPECT_EQ(Failure, RTE_get_access_info(wa, 0, 10, access));
    EXPECT_EQ(NotFound, RTE_get_access_info(wa, 1, 20, access));

    EXPECT_EQ(Ok, rte_get_access_info_by_offset(wa, 24, access));
    // Here the stop is still the stored number 1, not the offset 0.
    EXPECT_EQ(std::tuple(2u, 30u, 1u), std::tuple(access.number, access.map_id, access.stop));
}

}  // namespace
}  // namespace unt::testing

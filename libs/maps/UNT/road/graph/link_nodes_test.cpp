// What the graph knows of a link: its nodes, classes and guidance.
#include "UNT/road/graph/link_nodes.h"

#include "UNT/core/testing.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/graph/testing.h"
#include "UNT/tile/features/records.h"

namespace unt::testing {
namespace {

// The segment points of `main` are A, three marks, B, two marks and C, and then one mark and D.
const std::string cTown = R"(
    node A 0,0
    node B 50,0
    node C 80,0 new-block
    node D 80,20
    road 8 name=main class=3 speed=5 one-way toll access=0x210 rush=1,4 marks=1,3,4,6,7,9 )"
                          R"(A 10,0 15,0 20,0 30,0 B 60,0 70,0 C 80,10 D
    road 12 name=round marks=1,2,3,4,5,6 D 81,21 82,22 83,23 84,24 85,25 86,26 90,30
    road 27 name=ferry B 50,-40)";

// Runs each test once for every form in gcGraphForms, so the same answers are expected of all of
// them. `main` is initialised from `town` and has to be declared after it.
class LinkNodes : public ::testing::TestWithParam<const char*> {
protected:
    Town_t town{GetParam(), cTown};
    MDB_ulnk_hdr_type main = town.Header("main");
};

INSTANTIATE_TEST_SUITE_P(Town, LinkNodes, ::testing::ValuesIn(gcGraphForms));

TEST_P(LinkNodes, AreFoundBySegmentPoint) {
    std::string atPoints;
    std::uint32_t node = 0, other = 0;
    // Goes one point too far on purpose: D is point 9, and point 10 must give gcNone and NotFound
    // like a point that is no node.
    for (std::uint16_t point = 0; point < 11; ++point) {
        const Status_t status = MDB_get_aseg_node(town, main, point, node);
        EXPECT_EQ(node == gcNone ? Status_t::NotFound : Status_t::Ok, status);
        atPoints += town.NodeName(node);
    }
    EXPECT_EQ("A---B--C-D-", atPoints);

    // An exclamation mark stands for a status other than Ok. The names are shown even then, as a
    // node that was found is given despite the failure.
    const auto around = [&](std::uint16_t start, std::uint16_t end) {
        const Status_t status = MDB_get_lnk_seg_nodes(town, main, start, end, node, other);
        return town.NodeName(node) + town.NodeName(other) + (status == Status_t::Ok ? "" : "!");
    };
    // From 3 to 8 the answer is A and D, since B at 4 and C at 7 lie inside the range. From 9 to
    // 10 D is found before the link ends, and a range that runs backwards finds nothing.
    EXPECT_EQ("AB AB BC AD CD D-! --!", around(0, 1) + " " + around(3, 4) + " " + around(4, 5) +
                                            " " + around(3, 8) + " " + around(8, 9) + " " +
                                            around(9, 10) + " " + around(2, 1));
}

TEST_P(LinkNodes, OfARange) {
    const auto range = [&](std::uint16_t from, std::uint16_t to, std::size_t room, bool widen) {
        std::vector<std::uint32_t> nodes(room);
        std::uint32_t count = 0;
        const Status_t status =
            MDB_lnk_all_seg_nodes(town, town.Link("main"), from, to, nodes, count, widen);
        std::string names;
        for (std::uint32_t i = 0; i < count; ++i) {
            names += town.NodeName(nodes[i]);
        }
        // The digit at the end is the status: 0 is Ok, 1 Failure, 2 Full and 3 NotFound.
        return names + std::to_string(static_cast<int>(status));
    };
    EXPECT_EQ("A---B--C-D0", range(0, 9, 10, false));
    EXPECT_EQ("-B-0", range(3, 5, 9, false));
    // Neither 3 nor 5 is a node, so widening goes back to A at 0 and on to C at 7, with B at 4
    // between them.
    EXPECT_EQ("ABC0", range(3, 5, 9, true));
    // Points 4 to 7 are four and the room is three, so C is dropped and the result is Full.
    EXPECT_EQ("B--2", range(4, 7, 3, false));
    EXPECT_EQ("-D-3", range(8, 10, 9, false));
    EXPECT_EQ("1", range(5, 3, 9, false));
}

TEST_P(LinkNodes, LieOnTheLinesOfTheirLink) {
    // `along` is the way from A in town units, as for D, 80 east and 20 north. The point numbers
    // count B and C along with the marks.
    const struct {
        const char* node;
        int east, north, along;
        std::uint16_t point, nodesBefore;
    } cases[] = {{"A", 0, 0, 0, 0, 0},
                 {"B", 50, 0, 50, 4, 1},
                 {"C", 80, 0, 80, 7, 2},
                 {"D", 80, 20, 100, 9, 3}};
    MDB_uline_type line;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.node);
        MDB_rte_aseg_info_tag_type info{.lnk_id = town.Link("main"), .node_id = town.Node(c.node)};
        // D is the case that needs the link's last line once more: eight marks are passed without
        // meeting point 9.
        ASSERT_EQ(Status_t::Ok, MDB_get_node_segpoint(town, line, shape_mode::gcAllPoints, info));
        // A town unit is 256 map units, and the latitude comes first.
        EXPECT_EQ((scposn_type{c.north * 256, c.east * 256}), info.posn);
        EXPECT_EQ(info.posn, line.shape.points.at(info.pnt_ndx));
        EXPECT_EQ(std::tuple(c.point, c.nodesBefore, 5),
                  std::tuple(info.seg_ndx, info.node_ndx, info.spd_class));
        EXPECT_NEAR(c.along * 256, info.len, 10);
    }
    // A is not on the ferry, so the walk runs off its end before any line is read.
    MDB_rte_aseg_info_tag_type info{.lnk_id = town.Link("ferry"), .node_id = town.Node("A")};
    EXPECT_EQ(Status_t::NotFound, MDB_get_node_segpoint(town, line, shape_mode::gcAllPoints, info));
}

TEST_P(LinkNodes, AndTheAttributesOfTheirLink) {
    std::uint8_t kind = 0, first = 0, second = 0;
    bool bothEnds = false;
    MDB_lnk_rte_info_ex_wa_t info{.lnk_kind_out = &kind, .both_ends_out = &bothEnds};
    ASSERT_EQ(Status_t::Ok, MDB_get_lnk_rte_info_ex(town, main, info));
    // The ramp comes from road type 8. A speed limit category of 7 means that there is none.
    EXPECT_EQ(std::tuple(3, 5, 7, 0x210, link_kind::gcRamp),
              std::tuple(info.road_class, info.spd_class, info.spd_cat_lmt, info.lnk_class, kind));
    EXPECT_TRUE(info.ri_b3 && info.ri_b7 && bothEnds);
    EXPECT_EQ(Status_t::Ok, MDB_get_lnk_rush_hour_info(town, main, first, second));
    EXPECT_EQ(std::tuple(1, 4), std::tuple(first, second));

    // The first has just eight segment points.
    for (const auto& [name, itsKind] :
         {std::pair{"round", link_kind::gcRoundabout}, {"ferry", link_kind::gcFerry}}) {
        MDB_ulnk_hdr_type link = town.Header(name);
        // Starts as true, so that the expected false has to be written by the call.
        bool isOneWay = true;
        EXPECT_EQ(Status_t::Ok,
                  MDB_get_lnk_rte_info(town, link, nullptr, nullptr, &kind, &bothEnds, &isOneWay));
        EXPECT_EQ(std::tuple(itsKind, true, false), std::tuple(kind, bothEnds, isOneWay));
    }
}

TEST(LinkAttributes, WithoutRoutingDataComeFromTheTypeOfLine) {
    const struct {
        const char* type;
        int roadClass, speedClass;
    } cases[] = {{"11", 4, 6}, {"5", 1, 3}, {"48", 0, 0}, {"20", 4, 0}};
    for (const auto& c : cases) {
        Town_t town("", "road " + std::string(c.type) + " name=it unrouted 0,0 9,9");
        MDB_ulnk_hdr_type link = town.Header("it");
        MDB_lnk_rte_info_ex_wa_t info;
        ASSERT_EQ(Status_t::Ok, MDB_get_lnk_rte_info_ex(town, link, info));
        EXPECT_EQ(std::pair(c.roadClass, c.speedClass),
                  (std::pair<int, int>(info.road_class, info.spd_class)));
        std::uint8_t first = 0, second = 0;
        // Without routing data there are no rush hours, and the ordinary class is given in their
        // place.
        EXPECT_EQ(Status_t::Ok, MDB_get_lnk_rush_hour_info(town, link, first, second));
        EXPECT_EQ(c.speedClass, second);
        // Neither class is asked for here, and the type of line cannot answer for the kind alone.
        EXPECT_EQ(Status_t::NotFound, MDB_get_lnk_rte_info(town, link, nullptr, nullptr, &first));
    }
}

// A link whose pointer and whose record in the NOD file are given.
struct LiteralLink_t : MDB_work_area_type {
    LiteralLink_t(const char* pointer, const char* record) {
        // The pointer byte is the first of the file. The length of the record bounds the pointer,
        // so one that is equal to it already fails.
        net_file = FileOf(Hex(pointer));
        nod_wa.nod_file = FileOf(Hex(record));
        nod_wa.lnk_nodes_len = Hex(record).size();
        link.has_nod = true;
    }

    MDB_ulnk_hdr_type link;
};

TEST(LinkAttributes, Format1OutOfLiteralBytes) {
    // 0x15 states kind 5 above its low two bits and a pointer of two bytes, which leads past the
    // filler ee. Nine points with the bits 01 01 have nodes at 0 and 8, both ends. Eight points
    // with 41 have them at 0 and 6, so the last is none, and the ff behind must not be read as its
    // bit.
    const struct {
        const char *pointer, *record;
        Status_t status;
        bool bothEnds;
    } cases[] = {
        {"15 0100", "ee 35 000000 0900 01 01", Status_t::Ok, true},
        {"17 01000000", "ee 35 000000 0800 41 ff", Status_t::Ok, false},
        {"16 010000", "ee 35 000000 0000 ff", Status_t::Ok, false},  // no points
        {"15 0100", "ee 34", Status_t::Ok, false},                   // no nodes
        {"14 0100", "ee 34", Status_t::Failure, false},
        {"15 0200", "ee 34", Status_t::Failure, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.record);
        LiteralLink_t wa(c.pointer, c.record);
        wa.net_lnk_flags = net_lnk_flag::gcKindInNodePointer;
        std::uint8_t roadClass = 0, speedClass = 0, kind = 0;
        // Starts as true, so the cases without nodes and the failures must all reset it.
        bool bothEnds = true;
        ASSERT_EQ(c.status,
                  MDB_get_lnk_rte_info(wa, wa.link, &roadClass, &speedClass, &kind, &bothEnds));
        EXPECT_EQ(c.bothEnds, bothEnds);
        if (c.status == Status_t::Ok) {
            EXPECT_EQ(std::tuple(3, 2, 5), std::tuple(roadClass, speedClass, kind));
        }
    }
}

TEST(SegmentGuidance, InItsThreeForms) {
    // The head 80 has guidance but no nodes, so the guidance starts at byte 1. With 81, three
    // bytes of node, two of count and two of bits for nine points come first, and it starts at
    // byte 8.
    const struct {
        const char* record;
        std::vector<int> attributes;  // of the segments from 0 on; -1: a failure
    } cases[] = {
        {"80 04 b2", {0, 0, 0x29, 0}},
        {"81 000000 0900 0101 0b 03ee 05eeee 01c3", {0, 0xC3, 0}},  // behind nodes and two blocks
        {"80 0c 09 4020 09 1b", {0, 1, 0, 0x81, 0}},                // counted by its size
        {"80 0c 7f e93f 0300 2201", {0, 0, 0x12, 0}},               // a count of two bytes
        {"80 0c 1b d83f 05 0800000000 1100000000", {1, 2, 0}},      // entries of five bytes
        {"80 0c 0b 1800 00 0000", {-1}},
        {"80 0c 03 0000 0000", {-1}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.record);
        LiteralLink_t wa("01 0000", c.record);
        FilePos_t pos = 0;
        std::uint8_t kind = 0;
        // Succeeds for the broken records too; their failure shows only when a segment's
        // attributes are read.
        ASSERT_EQ(Status_t::Ok, MDB_get_seg_guidance_offset(wa, wa.link, pos, kind));
        for (std::uint16_t segment = 0; segment < c.attributes.size(); ++segment) {
            // A value that no case expects, so a segment without attributes must really be set to
            // 0.
            std::uint8_t found = 99;
            const Status_t status = MDB_get_seg_guidance_attrs(wa, pos, kind, segment, found);
            EXPECT_EQ(c.attributes[segment], status == Status_t::Ok ? found : -1);
        }
    }
}

}  // namespace
}  // namespace unt::testing

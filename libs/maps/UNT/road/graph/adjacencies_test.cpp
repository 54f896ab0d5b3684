/*
 * Checks what a node's list of adjacencies reads as, in both storage formats. The first tests lay
 * a map out byte by byte, so that rare encodings and broken input can be put before the readers,
 * and compare the outcome with a line of text. The tests of EveryForm have one town written in
 * each form of the graph instead, and expect the same neighbours, filtering and link data from all
 * of them. The others turn to what format 2 adds, to caches that two maps share, and to the rule
 * for the vehicles that a road shuts out.
 */
#include "UNT/road/graph/adjacencies.h"

#include <array>

#include "UNT/core/testing.h"
#include "UNT/road/config/config.h"
#include "UNT/road/graph/testing.h"
#include "support/map_writer/bytes.h"

namespace unt::testing {
namespace {

using Adjacency_t = MDB_adj_node_info_type;
using std::to_string;

// Node 0 with a literal list. Its block has the links 7 and 9, and the external nodes 1000, 1001
// and so on. In format 2 node 32 lies 100 units to the east, and has no list worth reading.
struct Literal_t {
    Literal_t(int format, std::uint8_t nodeFlags, const std::string& list,
              std::uint32_t nodFlags = 0) {
        std::string bytes =
            (format == 1 ? Hex("00 40") : Stored(nodeFlags, 1)) + Stored(0, 3) + list;
        // The list begins at byte 5 in format 1 and at byte 4 in format 2. The reader reports its
        // end as a place in the file, and taking `start` off that gives the length of the list.
        const std::size_t start = bytes.size() - list.size();
        // The parts have fixed places: node 0 at 0, node 32 at 32, and the header at 64, which
        // makes it block 1, as 1 << 6 = 64. A list that ran past byte 32 would be cut short here.
        bytes.resize(32);
        bytes += Hex("00 640000");
        bytes.resize(64);
        // Both headers announce two links and 0x46 = 70 external nodes. The loop below has to
        // write just as many, or the reader would take the wrong bytes for what follows. Format 2
        // also states the width of a link record, 0x18 = 24 bits, and one link type.
        bytes += format == 1 ? Hex("00 000000 000000 02 46 0700002300 0900000a00")
                             : Stored(0, 14) + Hex("1800 02 46 01 237000 0a9000");
        for (int node = 1000; node < 1070; ++node) {
            bytes += Stored(node, 3);
        }
        MDB_rte_nod_wa_type map;
        MDB_nod_wa_type& nod = map.nod_wa;
        // The bytes 0600 are the link type that the header of format 2 expects behind the external
        // nodes. The 01 behind them is the whole location table, a single entry of one byte for
        // block 1. The section ends where that table begins.
        nod.nod_file = FileOf(bytes + Hex("0600 01"));
        (format == 1 ? nod.nod1_len : nod.nod2_len) = nod.blk_lctn_ofs = bytes.size() + 2;
        nod.blk_lctn_len = nod.blk_lctn_rec_sz = 1;
        nod.blk_shift = 6;
        nod.lnk_rec_sz = 5;
        nod.lnk_type_rec_sz = 2;
        nod.nod_flags = nodFlags;

        std::uint8_t count = 0;
        status = MDB_get_node_adj_list(map, 0, adjs, count, &size, {}, true);
        // The reader fills the places from the front and counts them. Cutting off the rest leaves
        // Text() with what was found.
        adjs.resize(count);
        size -= start;
    }

    // Target, link, length in units, headings and ratio.
    std::string Text() const {
        std::string text;
        for (const Adjacency_t& adj : adjs) {
            // The cast to int turns gcNone into -1. A unit of these lists is 256 semicircles, so a
            // length of 107264 is shown as 419.
            text += to_string(static_cast<int>(adj.node)) + " " +
                    to_string(static_cast<int>(adj.link_id)) + " " +
                    to_string(adj.length_units / 256) + " " + to_string(adj.heading) + ">" +
                    to_string(adj.end_heading) + " " + to_string(adj.curve) + ";";
        }
        // Adjacencies that were stored before a failure are not shown, so a broken list gives one
        // fixed text.
        return status == Status_t::Ok ? text : "failed";
    }

    Status_t status;
    // These are 30 elements, the most a node may have, and not one element made from 30: an int
    // does not convert to an adjacency.
    std::vector<Adjacency_t> adjs{30};
    FilePos_t size = 0;
};

// Values and their widths, lowest bit first.
std::string Packed(std::initializer_list<std::pair<int, int>> fields) {
    map_writer::Bits_t bits;
    for (const auto& [value, width] : fields) {
        bits.LowestFirst(value, width);
    }
    return bits.Bytes();
}

TEST(AdjacencyList, BothFormatsSayTheSameInSixBytes) {
    for (const Literal_t& list :
         {Literal_t(1, 0, Hex("4a801000a340")), Literal_t(2, 0x20, Hex("c200401b0d10"))}) {
        ASSERT_EQ("16 7 419 64>64 255;", list.Text());
        // SetLength() gives the metres: 419 units are 107264 semicircles, or 2001 half metres, and
        // (2001 + 1) / 2 = 1001.
        const Adjacency_t& adj = list.adjs[0];
        EXPECT_EQ(
            std::tuple(0, 2, true, 1001u, 6u),
            std::tuple(adj.link_idx, adj.RecordLevel(), adj.Direction(), adj.length_m, list.size));
    }
}

TEST(AdjacencyList, Format1InItsRarerForms) {
    // The curves go through ReadCurve(). The upper three bits of f3 are 7, so its heading is 0xf3
    // << 3, cut to a byte, 152, and its ratio 0x80 | 7 << 4 = 240. Those of 03 are 0, so the ratio
    // is 3 << 3 = 24, and the heading is the next byte, 0x21 = 33. External index 0x45 = 69 is the
    // last of the 70, and 0x46 is one too far. The low half of f1 announces 1 + 1 = 2 bytes of
    // optional data.
    const struct {
        const char* bytes;
        std::uint32_t nodFlags;
        const char* text;
    } cases[] = {
        {"78bf ff 00 05 02 40 f3", 0, "-1 7 261 64>152 240;"},       // long, curved; 1 back
        {"7880 10 00 85 02 40", 0, "16 7 133 64>64 255;"},           // long, straight
        {"7880 10 00 c5 0001 40 03 21", 0, "16 7 16389 64>33 24;"},  // longest, strongly curved
        {"4042 00 05 10 80ff 45 01 06 20", 0, "1002 7 5 16>16 255;1069 9 6 32>32 255;"},
        {"c000 10 00 05 c4 4000 11 02 0000 12 01 8080 13 01 01 0a", 0,  // half headings
         "16 7 5 64>64 255;17 7 7 64>64 255;18 7 1 192>192 255;19 9 1 160>160 255;"},
        {"4000 10 00 00 40 0080 11 03 c0", 4 << 5, "16 7 4 64>64 255;17 7 48 192>192 255;"},
        {"4080 10 00 05 40 eeee", 2 << 3, "16 7 5 64>64 255;"},
        {"4080 10 00 05 40 f1eeee", 3 << 3, "16 7 5 64>64 255;"},
        {"4080 10 02 05 40", 0, "failed"},  // no such link
        {"40ff 46 00 05 40", 0, "failed"},  // no such external node
    };
    for (const auto& c : cases) {
        const Literal_t list(1, 0, Hex(c.bytes), c.nodFlags);
        EXPECT_EQ(c.text, list.Text()) << c.bytes;
        // A reader that takes a byte too few or too many may still give the right text, so the end
        // of the list is compared as well. After a failure the end is not looked at.
        EXPECT_TRUE(list.status != Status_t::Ok || list.size == Hex(c.bytes).size()) << c.bytes;
    }
}

TEST(AdjacencyList, Format2InItsRarerForms) {
    constexpr std::uint8_t cCompact = 0x20, cWide = 0x40;
    // In the second case the curve is 0x0703 with its lowest byte first: 03 is a strong curve of
    // ratio 3 << 3 = 24, and 07 is its heading. The low half of e0 is 0, so one more byte, ee, is
    // passed over as optional data.
    const struct {
        const char* what;
        std::uint8_t nodeFlags;
        std::string bytes;
        // A road of 103 units to a node 100 units away has the ratio 100 * 256 / 103 = 248. Roads
        // without a target get a heading halfway between their neighbours: 130 between 10 and 250,
        // and between 250 and 10, which counts as 266, it is 258, or 2 in a byte.
        const char* text;
        std::uint32_t nodFlags = 0;
    } cases[] = {
        {"the longest length, the farthest target, a half heading", cCompact,
         Packed({{0xE0, 8}, {1, 8}, {3, 4}, {0, 1}, {15, 4}, {0x80001, 20}, {7, 3}, {0x1FFF, 14}}),
         "8191 9 524289 48>48 255;"},
        {"an external target, a curve, fine lengths, optional data", cCompact | cWide,
         Packed({{0x88, 8},
                 {0, 8},
                 {9, 8},
                 {6, 4},
                 {12, 4},
                 {1, 1},
                 {5, 8},
                 {0x0703, 16},
                 {0xEEE0, 16}}),
         "1005 7 24 9>7 24;", 1 << 13 | 2 << 5 | 3 << 3},
        {"straight to the east, then one that is longer by 3", 0,
         Packed({{0x48, 8},
                 {0, 8},
                 {0, 3},
                 {32, 7},
                 {0xF, 4},
                 {1, 8},
                 {60, 8},
                 {6, 8},
                 {0, 3},
                 {32, 7}}),
         "32 7 100 64>64 255;32 9 103 60>64 248;"},
        {"roads without a target lie between their neighbours", 0,
         Packed({{0x18, 8}, {10, 8}, {3, 4}, {1, 4}, {250, 8}, {0xB, 4}}),
         "-1 -1 0 10>10 255;-1 -1 0 130>130 255;-1 -1 0 250>250 255;-1 -1 0 2>2 255;"},
        {"the far end does not know the stretch", 0, Packed({{0x88, 8}, {0, 8}, {0, 3}, {32, 7}}),
         "failed"},
    };
    for (const auto& c : cases) {
        const Literal_t list(2, c.nodeFlags, c.bytes, c.nodFlags);
        EXPECT_EQ(c.text, list.Text()) << c.what;
        EXPECT_TRUE(list.status != Status_t::Ok || list.size == c.bytes.size()) << c.what;
    }
}

TEST(AdjacencyList, AFarEndInAnotherBlockKeepsTheLinkThere) {
    // Node 0 leads back to the external node 96, whose block lies 100 units to the west.
    std::string bytes = Hex("40 000000") + Packed({{0x80, 8}, {200, 8}, {1, 1}, {0, 8}});
    // With `blk_shift` 5 the headers of blocks 1 and 4 lie at 1 << 5 = 32 and 4 << 5 = 128. A node
    // belongs to the next header behind it, so node 0 is in block 1 and node 96 in block 4.
    bytes.resize(32);
    bytes += Stored(0, 14) + Hex("1800 01 01 01 237000 600000 0600");
    bytes.resize(96);
    bytes += Hex("40 000000") + Packed({{0xC0, 8}, {0, 8}, {1, 1}, {0, 8}});
    bytes.resize(128);
    // The longitude 0xffff9c00 is -25600 semicircles, which are 100 units of 256 to the west. This
    // block has link 9, while the one above has link 7.
    bytes += Hex("0000 009cffff") + Stored(0, 8) + Hex("1800 01 01 01 0a9000 000000 0600");
    MDB_rte_nod_wa_type map;
    // The location table is sorted by block id, as the search for a block needs it.
    map.nod_wa.nod_file = FileOf(bytes + Hex("01 04"));
    map.nod_wa.nod2_len = map.nod_wa.blk_lctn_ofs = bytes.size();
    map.nod_wa.blk_lctn_len = map.nod_wa.lnk_type_rec_sz = 2;
    map.nod_wa.blk_lctn_rec_sz = 1;
    map.nod_wa.blk_shift = 5;
    Adjacency_t adj;
    std::uint8_t count = 0;
    ASSERT_EQ(Status_t::Ok, MDB_get_node_adj_list(map, 0, {&adj, 1}, count));
    // Link 9 is in the record of block 4, so its id is given, but it has no index in the block of
    // node 0. The end heading 192 is due west, along the line between the nodes, and 200 is the
    // heading that node 0 states.
    EXPECT_EQ(std::tuple(96u, 9u, gcNoLinkIndex, 25600u, 200, 192),
              std::tuple(adj.node, adj.link_id, adj.link_idx, adj.length_units, adj.heading,
                         adj.end_heading));
}

// A unit is 2.389 m.
const std::string cTown = R"(
    node A 0,0
    node B 400,0
    node C 800,0
    node D 1200,0
    node N 400,300
    node S 800,-300
    road 2 name=main class=3 speed=5 toll access=0x210 skips A B C D
    road 10 name=north rush=1,3 B 600,150 N
    road 12 name=south class=1 one-way S C
    road 27 name=ferry length=90000 N D
    road 6 name=twin length=900 N 800,200 D
    road 6 name=ring S 800,-400 900,-400 S)";

// Each adjacency as its target and link, with a "+" for a continuation and "!" when it is closed.
std::string Neighbours(const Town_t& town, const char* node,
                       const MDB_rte_adj_filter_type& filter) {
    std::string text;
    // The order of the list is kept, so the expected texts fix that too. "C:main+B" means that C
    // is reached along the main road past B.
    for (const Adjacency_t& adj : town.Adjacencies(node, filter)) {
        text += (text.empty() ? "" : " ") + town.NodeName(adj.node) + ":" +
                town.LinkName(adj.link_id) +
                (adj.IsContinuation() ? "+" + town.NodeName(adj.first_node) : "") +
                ((adj.flags & adj_flag::gcClosedForward) != 0 ? "!" : "");
    }
    return text;
}

class EveryForm : public ::testing::TestWithParam<const char*> {};

INSTANTIATE_TEST_SUITE_P(Town, EveryForm, ::testing::ValuesIn(gcGraphForms));

TEST_P(EveryForm, HasItsNeighboursHoweverItIsPacked) {
    // These follow from the town's coordinates. A to B is 400 units, or 400 * 2.389 = 956 m, and
    // the road north has 250 + 250 units, or 1194 m. A heading is that of the first leg: from B
    // towards 600,150 it is 53.13 degrees, and 53.13 * 256 / 360 gives 38. The ring begins and
    // ends at S, and is listed there once for each end.
    const struct {
        const char* node;
        const char* neighbours;
        std::vector<int> metres, headings;
    } nodes[] = {
        {"A", "B:main", {956}, {64}},
        {"B", "C:main N:north A:main", {956, 1194, 956}, {64, 38, 192}},
        {"C", "D:main S:south! B:main", {956, 717, 956}, {64, 128, 192}},
        {"D", "N:twin N:ferry C:main", {900, 90000, 956}, {211, 207, 192}},
        {"N", "D:ferry D:twin B:north", {90000, 900, 1194}, {79, 74, 90}},
        {"S", "C:south S:ring S:ring", {717, 816, 816}, {0, 128, 96}},
    };
    for (const std::string packing :
         {"", "container", "blocknodes=1", "blocknodes=2 nodeshift=1 blockshift=3",
          "nodflags=0x0818", "half-headings nodflags=0x08"}) {
        const Town_t town(GetParam() + (" " + packing), cTown);
        for (const auto& expected : nodes) {
            SCOPED_TRACE(packing + " at " + expected.node);
            // This has to end the test when it fails, because the loop below takes an expected
            // length and heading for each adjacency that was found.
            ASSERT_EQ(expected.neighbours, Neighbours(town, expected.node, {}));
            const std::vector<Adjacency_t> adjs = town.Adjacencies(expected.node);
            for (std::size_t i = 0; i < adjs.size(); ++i) {
                EXPECT_NEAR(expected.metres[i], adjs[i].length_m, 2);
                // Half a heading is its upper four bits, in steps of 16, so it may be off by 8. In
                // the other packings it has to be exact.
                EXPECT_NEAR(expected.headings[i], adjs[i].heading,
                            packing.starts_with("half") ? 8 : 0);
            }
        }
    }
}

TEST_P(EveryForm, HigherLevelsSkipTheNodesOfLowerRoads) {
    const Town_t town(GetParam(), cTown);
    // With `all_segments` even level 4 holds back none of the main road, though its class is 3.
    // Without it, the stretch to the nearest node of the wanted level is left: from A that is C at
    // level 1 and D at level 2.
    EXPECT_EQ("B:main C:main+B D:main+B",
              Neighbours(town, "A", {.min_level = 4, .all_segments = true}));
    EXPECT_EQ("C:main+B", Neighbours(town, "A", {.min_level = 1}));
    EXPECT_EQ("D:main+B", Neighbours(town, "A", {.min_level = 2}));
    EXPECT_EQ("A:main+C", Neighbours(town, "D", {.min_level = 3}));
    EXPECT_EQ("D:main S:south! A:main+B", Neighbours(town, "C", {.min_level = 1}));
    EXPECT_EQ("", Neighbours(town, "N", {.min_level = 1}));
    for (const auto& [from, to] : {std::pair{"A", "D"}, {"D", "A"}}) {
        const auto far = town.Adjacencies(from, {.all_segments = true, .node = town.Node(to)});
        ASSERT_EQ(1u, far.size());
        // The three stretches make 1200 units in a single adjacency, and 1200 * 2.389 = 2867 m.
        EXPECT_NEAR(2867, far[0].length_m, 1);
        EXPECT_EQ(far[0].Direction() ? 64 : 192, far[0].heading);
    }
}

TEST_P(EveryForm, IsFiltered) {
    const Town_t town(GetParam(), cTown);
    EXPECT_EQ("D:main B:main", Neighbours(town, "C", {.link_id = town.Link("main")}));
    // These run against their link: the main road comes to C from B, and the one-way road from S.
    EXPECT_EQ("S:south! B:main", Neighbours(town, "C", {.direction = false}));
    EXPECT_EQ("", Neighbours(town, "C", {.access_bit = true}));
    const auto one = town.Adjacencies("C", {.node = town.Node("D"), .direction = true});
    ASSERT_EQ(1u, one.size());
    EXPECT_NEAR(956, one[0].length_m, 1);

    std::array<Adjacency_t, 3> room;
    std::uint8_t count = 0;
    EXPECT_EQ(Status_t::Ok, MDB_get_node_adj_list(town.map, town.Node("C"), room, count));
    // C has three adjacencies, so the array above just suffices. With room for two the answer is
    // Full, and the two that fitted stay counted.
    EXPECT_EQ(Status_t::Full,
              MDB_get_node_adj_list(town.map, town.Node("C"), std::span(room).first(2), count));
    EXPECT_EQ(2, count);
}

TEST_P(EveryForm, TellsWhatItsLinksAre) {
    const Town_t town(GetParam(), cTown);
    const Adjacency_t main = town.Adjacencies("A")[0];
    EXPECT_EQ(
        std::tuple(3, 0, 5, 7, 0x210, adj_flag::gcToll),
        std::tuple(main.LinkLevel(), main.RecordLevel(), main.SpeedPair().speed_class,
                   main.SpeedPair().step, main.AccessClasses(), main.flags & adj_flag::gcToll));
    // The mask takes both one-way bits. From S the road is left in its own direction, so the
    // forward search may use it.
    EXPECT_EQ(adj_flag::gcClosedBackward, town.Adjacencies("S")[0].flags & 0b11);
    EXPECT_EQ(link_type::gcRoundabout, town.Adjacencies("S")[0].LinkType());
    EXPECT_EQ(link_type::gcFerry, town.Adjacencies("N")[0].LinkType());

    // It is 500 units long, and its ends lie 300 apart.
    for (const auto& [north, chord] :
         {std::pair{town.Adjacencies("B")[1], 0}, {town.Adjacencies("N")[2], 128}}) {
        EXPECT_EQ(link_type::gcUnpaved, north.LinkType());
        EXPECT_NE(0u, north.flags & adj_flag::gcCurved);
        EXPECT_EQ(chord, north.end_heading);
        // The ratio is 300 * 256 / 500 = 153. A slight curve stores it in steps of 16, so 144 or
        // 160 may come back, at most 9 away.
        EXPECT_NEAR(153, north.curve, 9);
    }
    MDB_rte_cfg_type cfg;
    // The road's own class comes first. Raising `rush_hour` then selects the 1 and the 3 of
    // `rush=1,3`.
    for (const int speedClass : {2, 1, 3}) {
        EXPECT_EQ(speedClass, town.Adjacencies("N", {}, &cfg)[2].SpeedPair().speed_class);
        ++cfg.rush_hour;
    }
}

TEST(AdjacencyList, Format2KnowsMoreOfALink) {
    const Town_t town("format=2", R"(node A 0,0
        road 9 name=ramp controlled urban limit=12 preferred=0x80000001 access=0xDCF A 50,0
        road 22 name=trail barred=5,2 attrs=0x60300000 A 0,50)");
    const Adjacency_t ramp = town.Adjacencies("A", {.access_bit = true, .ramp = true}).at(0);
    // The limit of 12 fills the speed step and the mph bit, 4 | 1 << 3. Of the access classes
    // 0xDCF the low ten bits go into `flags`, and the rest, 0xDCF >> 10 = 3, into the low bits of
    // `level_ext`.
    EXPECT_EQ(std::tuple(8 << 10 | 1 << 9 | 1 << 5 | 12, 9 << 8 | 3, 4, 0x80000001),
              std::tuple(ramp.access, ramp.level_ext, ramp.adj_lnk_byte2, ramp.adj_prfrd_mask));
    MDB_rte_cfg_type cfg;
    cfg.vehicle_type = vehicle::gcBicycle;
    // Of these three activities just 1 sets bit 15, gcClosedToActivity.
    for (const std::uint8_t activity : {0, 1, 255}) {
        cfg.vehicle_subtype = activity;
        const Adjacency_t trail = town.Adjacencies("A", {.ramp = false}, &cfg).at(0);
        EXPECT_EQ(
            std::tuple((activity == 1) << 15 | 14 << 10 | 7, 0x8040, 1, 0x40u),
            std::tuple(trail.access, trail.level_ext, trail.adj_lnk_byte2, trail.flags & 0x40));
    }
}

TEST_P(EveryForm, ReadsAlikeThroughCachesThatTwoMapsShare) {
    // Both towns have a node A. Their map ids have to differ, since records of the two maps lie
    // side by side in the shared cache.
    const Town_t towns[] = {{GetParam() + std::string(" id=1 blocknodes=2"), cTown},
                            {GetParam() + std::string(" id=2"), "node A 5,5\nroad 6 A 9,9"}};
    std::array<MDB_rte_node_block_type, 2> blocks;
    std::array<MDB_rte_link_info_frmt2_type, 3> links;
    std::array<MDB_rte_node_info_type, 3> nodes;
    MDB_rte_adj_link_cache_type cache;
    cache.blocks.records = blocks;
    cache.links.records = links;
    cache.nodes.records = nodes;
    for (const auto& [which, name] :
         {std::pair{0, "A"}, {1, "A"}, {0, "C"}, {0, "A"}, {0, "N"}, {1, "A"}, {0, "A"}}) {
        const Town_t& town = towns[which];
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = town.Node(name)};
        std::vector<Adjacency_t> adjs(town.Adjacencies(name).size());
        std::uint8_t count = 0;
        // This call comes first because it completes the node and its block, from which the list
        // is then read.
        ASSERT_EQ(Status_t::Ok, MDB_get_node_info(town.map, block, node, &cache));
        ASSERT_EQ(Status_t::Ok, MDB_rte_get_node_adj_list(town.map, &cache, nullptr, node, block,
                                                          adjs, count, nullptr));
        const Adjacency_t plain = town.Adjacencies(name).back();
        EXPECT_EQ(std::tuple(plain.node, plain.link_id, plain.flags),
                  std::tuple(adjs.back().node, adjs.back().link_id, adjs.back().flags));
    }
    // The seven look-ups ask for four different nodes, and there is room for three. Four misses
    // are first readings, and the fifth is a node that had been pushed out.
    EXPECT_EQ(2u, cache.nodes.counts.hits);
    EXPECT_EQ(5u, cache.nodes.counts.misses);
}

TEST(LinkAccess, IsGuessedForClassesThatTheMapLacks) {
    constexpr std::uint16_t cCars = 1 << 0, cTrucks = 1 << 6;
    // 0x3FF states classes 0 to 9, and 0x13FF class 12 too. Vehicle 5 goes by its own bit where
    // that is stated, else by the bit of cars. On a road closed to trucks, vehicle 12 is shut out
    // from a weight of 350 where its class is not stated, and from 750 where it is. A weight of 0
    // does not pass as a light one.
    const struct {
        std::uint8_t vehicle;
        std::uint16_t weight, closedTo, stated;
        bool isClosed;
    } cases[] = {
        {4, 0, 1 << 4, 0x3FF, true},
        {4, 0, 0xFFFF, 0, false},
        {9, 0, 0xFFFF, 0, false},
        {11, 0, 0, 0x3FF, true},
        {5, 0, cCars, 0, true},
        {5, 0, cCars, 0x3FF, false},
        {12, 349, cTrucks, 0x3FF, false},
        {12, 350, cTrucks, 0x3FF, true},
        {12, 749, cTrucks, 0x13FF, false},
        {12, 750, cTrucks, 0x13FF, true},
        {12, 0, cTrucks, 0x13FF, true},
        {200, 0, cCars, 0xFFFF, true},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.isClosed,
                  mdb_is_access_flag_set_with_weight(c.vehicle, c.weight, c.closedTo, c.stated))
            << &c - cases;
    }
}

}  // namespace
}  // namespace unt::testing

// Each kind of file is read whole into a text. That is compared for a sound file, through pages of
// every size, and only has to come to an end for damaged ones.
#include <gtest/gtest.h>

#include <sstream>

#include "UNT/core/subfile.h"
#include "UNT/core/testing.h"
#include "UNT/core/text/srt_work_area.h"
#include "UNT/side/marine/lights.h"
#include "UNT/side/marine/navaids.h"
#include "UNT/side/marine/sea_graph.h"
#include "UNT/side/stable_ids.h"
#include "UNT/side/traffic_file.h"
#include "UNT/side/types/display_types.h"
#include "UNT/tile/opening/map_info.h"
#include "UNT/tile/opening/open.h"
#include "support/damaged_input.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

namespace unt {
namespace {

using enum Status_t;
using map_writer::MakeFiles;
using testing::Hex;

// Collects what a reader finds as one line of text: values are followed by blanks, and a group of
// them by a bar. The unary plus makes an int of small integer types, so that a std::uint8_t of 65
// is written as 65 and not as the letter A.
struct Notes_t : std::ostringstream {
    template <typename... Values>
    void operator()(Values... values) {
        ((*this << +values << ' '), ...);
        *this << "| ";
    }
    // Notes a status other than Ok.
    bool Is(Status_t status) {
        // An Ok leaves no trace in the text. In the expected texts !1 is therefore a Failure and
        // !3 a NotFound, which is how a walk usually ends.
        if (status != Ok) {
            *this << '!' << static_cast<int>(status) << ' ';
        }
        return status == Ok;
    }
};

// `read` is a plain function pointer, so the lambdas given here cannot capture anything: whatever
// they use has to come through the host, and whatever they find has to go into the notes.
void ExpectReading(const NamedFiles_t& files, void (*read)(FolderHost_t&, Notes_t&),
                   const std::string& expected) {
    const auto notesOn = [&](const NamedFiles_t& these, unsigned page) {
        // Each run gets its own host and notes, so nothing that was loaded with one page size can
        // help the next run.
        FolderHost_t host(these, page);
        Notes_t notes;
        read(host, notes);
        return notes.str();
    };
    // Pages of 1 and 3 bytes make longer fields run across the border between pages. ASSERT_EQ
    // leaves this function at the first difference, so the damaged files are tried only once the
    // sound ones read right with all four sizes.
    for (const unsigned page : {1, 3, 512, 4096}) {
        ASSERT_EQ(expected, notesOn(files, page));
    }
    // The text is dropped here, since the values that a damaged file leads to are not predictable.
    ForEachDamagedFile(files, [&](const NamedFiles_t& damaged) { notesOn(damaged, 512); });
}

// Loads the palette and the rows of an image, then turns them into pixels, and notes the first
// three. A failing step leaves its status in place of the pixels, and a failed load keeps the
// second step from running on arrays that were not filled.
void NoteImage(const MDB_typ_wa_type& wa, const MDB_typ_cpnt_info_type& info, bool day,
               Notes_t& note) {
    std::array<std::uint32_t, 4> palette{}, pixels{};
    // The arrays are small on purpose: the symbol that is marked as too large below gets a status
    // twice, for day and for night, and no pixels.
    std::array<std::uint8_t, 4> rows{};
    MDB_typ_image_type image{palette, rows};
    if (note.Is(MDB_typ_get_cpnt_sym(wa, info, image, day)) &&
        note.Is(MDB_typ_expand_cpnt_info(info, image, day, pixels))) {
        note(pixels[0], pixels[1], pixels[2]);
    }
}

TEST(SideFiles, PointSymbols) {
    const auto read = [](FolderHost_t& host, Notes_t& note) {
        MDB_typ_wa_type wa;
        MDB_typ_item_type item;
        // The flag stays set on the stream, so colours, and statuses too, are noted in hexadecimal
        // for the rest of this reading.
        note << std::hex;
        note.Is(MDB_typ_open(wa, "A", host));
        while (note.Is(MDB_typ_get_nxt(wa, TypKind_t::Point, item))) {
            // Asking for point symbols has to give this alternative of the variant; with another
            // one std::get would throw and end the test.
            NoteImage(wa, std::get<MDB_typ_cpnt_info_type>(item.info), true, note);
            NoteImage(wa, std::get<MDB_typ_cpnt_info_type>(item.info), false, note);
        }
    };
    // Each symbol gives two groups, day before night. Without a night palette both are the same,
    // as for symbol 1; symbol 2 gives 11 by day and 22 by night. The closing !3 is the end of the
    // walk.
    ExpectReading(MakeFiles(R"(types A
        style point 1 01020202100000ff00ff000402
        style point 2 0201010100110000000100220000              # a night palette
        style point 3 03020100100900000900000500000220010000280000f001  # true colour; alpha
        style point 0x104 0105010000010000020000030000040000050000  # too large)"),
                  read,
                  "ff0000 ff00 ff000000 | ff0000 ff00 ff000000 | 11 0 0 | 22 0 0 | ff000000 5 0 | "
                  "ff000002 80000001 0 | !2 !2 !3 ");
}

TEST(SideFiles, AreasLinesAndLayers) {
    const auto read = [](FolderHost_t& host, Notes_t& note) {
        MDB_typ_wa_type wa;
        MDB_typ_carea_tag_type area;
        std::array<std::uint32_t, 1024> pixels{};
        note.Is(MDB_typ_open(wa, "A", host));
        note.Is(MDB_typ_get_carea_info(wa, 133, 3, area));
        note.Is(MDB_typ_expand_carea_info(area, false, pixels));
        // The last of the 1024 pixels is noted, so a pattern that is filled only in part would
        // show.
        note(pixels[1023], area.text_size, area.day_text_clr);
        for (const int language : {4, 9}) {
            std::array<char, 8> name{};
            note.Is(MDB_typ_get_desc(wa, area.lbl_pos, language, name));
            note << name.data() << ' ';
        }
        // The pair 1 and 2 meets the style with qualifiers=0x0201, whose pixels are noted. With 7
        // the lookup still succeeds, but by the style without qualifiers, and that one has no
        // pixels to expand: the text gets !1 and then the widths 3 and 5.
        for (const int q1 : {1, 7}) {
            MDB_typ_cline_tag_type line;
            note.Is(MDB_typ_get_cline_info_ex(wa, 6, 0, q1, 2, line));
            note.Is(MDB_typ_expand_cline_info(line, true, pixels))
                ? note(pixels[0], pixels[1])
                : note(line.line_width, line.border_width);
        }
        // The second pass goes backwards, in the layers and within a layer: the line "layer 1 2"
        // has type 1 in front at first, and type 2 when reversed. The call itself moves `at` on,
        // and each pass starts it at 0 again.
        for (const bool reverse : {false, true}) {
            std::array<std::uint16_t, 4> types{};
            std::array<std::uint32_t, 4> masks{};
            std::size_t count = 0;
            for (FilePos_t at = 0;
                 note.Is(MDB_typ_read_area_lyrs(wa, at, types, masks, count, reverse));) {
                note(count, types[0], masks[0]);
            }
        }
    };
    const auto files = MakeFiles(R"(types A header=200
        style area 133 subtype=3 370100000200000d0261000462000a090000
        style line 6 00000100000200000305
        style line 6 qualifiers=0x0201 080001000002000001000000
        layer 1 2
        layer 133 mask=8)");
    // Looks at the input and not at the reader: these bytes must be in the written file, or the
    // reading below would not cover them.
    EXPECT_NE(std::string::npos, files.at("A").find(Hex("a32000")));
    ExpectReading(
        files, read,
        "2 2 9 | b a 1 2 | !1 3 5 | 2 1 4294967295 | 1 133 8 | !3 1 133 8 | 2 2 4294967295 | !3 ");
}

TEST(SideFiles, Brands) {
    const auto read = [](FolderHost_t& host, Notes_t& note) {
        MDB_typ_wa_type wa;
        MDB_srt_wa_tag_type srt;
        MDB_typ_image_info_type info;
        std::array<std::uint8_t, 2> block{};
        srt.code_page = 1252;
        note.Is(MDB_typ_open(wa, "A", host));
        note.Is(MDB_typ_get_cbrand_image_info(300, wa, info, false, 2, 2));
        NoteImage(wa, info, true, note);
        note.Is(MDB_typ_get_cbrand_image_info(300, wa, info, true, 0, 0));
        // The same info is filled again, now for the other form of the logo. Its block is given
        // out as it stands in the file, so block[1] is its last byte, 2a, which is 42.
        note.Is(MDB_typ_get_cbrand_svgz_image(wa.file, info, block));
        note(block[1]);
        // Brand 300 has a name for language 2. It has none for 9, which gets INN, the one marked
        // as default.
        for (const int language : {2, 9}) {
            std::array<char, 6> name{};
            note.Is(MDB_typ_find_brand_label_ex2(wa, 300, name, false, language));
            note << name.data() << ' ';
        }
        // INN is searched for twice with the same arguments, because the first pass runs before
        // wa.srt is set and gives !1. After that the exact search finds 300 alone, so ids[1] keeps
        // its 0, while the inexact one finds INNS as well and gives 7 and 300.
        for (const auto& [name, exact] :
             {std::pair{"INN", true}, {"INN", true}, {"INN", false}, {"N", false}}) {
            std::array<std::uint32_t, 2> ids{};
            std::size_t count = 0;
            if (note.Is(MDB_typ_find_brand_ids(wa, name, exact, ids, count))) {
                note(ids[0], ids[1]);
            }
            // From the second pass on, the searches have a sort table to compare names with.
            wa.srt = &srt;
        }
    };
    ExpectReading(MakeFiles(R"(types A
        logo 300 010101010001000000 01020201000700000000 041010051f2a
        brand 7 INNS
        brand 300 NEST language=2
        brand 300 INN language=3 default)"),
                  read, "7 7 7 | 42 | NEST INN !1 300 0 | 7 300 | !2 ");
}

TEST(SideFiles, Traffic) {
    const auto read = [](FolderHost_t& host, Notes_t& note) {
        TRF_wa_type wa;
        note.Is(TRF_open(wa, "A", host));
        // The index in the record is the input of the call, and the loop raises it by one until a
        // status other than Ok ends the walk. For a sound file this is the !3 behind the second
        // country.
        for (trf_cntry_tbl_rec_type c; note.Is(trf_get_cntry_rec(wa, c)); ++c.cntry_idx) {
            note(c.cntry_v1 >> 16, c.posn_bits, c.pnt_tbl_ofs, c.pnt_cnt, c.road_cnt, c.area_cnt);
        }
    };
    auto files =
        MakeFiles("traffic A\ncountry value=0xABC locations=40 roads=2 areas=3\ncountry areas=1");
    ExpectReading(files, read, "43968 24 73 40 2 3 | 0 24 372 0 0 1 | !3 ");
    // Opening still succeeds, as it leaves nothing in the text; it is the first country's record
    // that is refused, so no values are noted at all.
    files["A"][73 + 302 + 10] = 9;  // the locations begin behind the roads
    ExpectReading(files, read, "!1 ");
}

TEST(SideFiles, StableIds) {
    const auto read = [](FolderHost_t& host, Notes_t& note) {
        // Stands in for a program that has two files to offer. The first request gets B and a
        // retry gets A, unless the work area has already moved on from B, whose base is 6; then
        // there is nothing more to offer. Without that end, a search for a map in neither file,
        // such as 7, would ask again and again.
        const auto provide = [](MDB_g2s_wa_type& wa, G2sRequest_t request, void* data) {
            const std::string name = request == G2sRequest_t::First ? "B" : "A";
            const bool isLast = request == G2sRequest_t::Retry && wa.map_id_base != 6;
            return isLast
                       ? NotFound
                       : MDB_g2s_open_wa(static_cast<FolderHost_t*>(data)->OpenMapFile(name), wa);
        };
        const G2sProvider_t provider{provide, &host};
        // The work area starts without a file, so the lookups below depend on the provider to open
        // one, and to change it when the map changes.
        MDB_g2s_wa_type wa;
        // Link 1 has ids for one direction only. Asked for the other way, it gives them in reverse
        // order with the direction bit set: first 1001 with a share of 16384, then 70000000000
        // with 49151, which add up to 65535. Link 2 has an id of its own for the way back, so 1004
        // comes without the bit.
        for (const auto& [map, link, wanted] :
             {std::tuple{5, 1, true}, {6, 1, true}, {5, 1, false}, {5, 2, false}, {7, 1, true}}) {
            MDB_adjacency_ssids_type r;
            if (note.Is(MDB_g2s_get_ssids_for_adjacency(wa, provider, map, link, true, wanted, 8, 9,
                                                        0, r))) {
                // The id and its top bit are noted apart, since together they would make a number
                // that is hard to recognise.
                note(r.count, r.ssids[0] & ~gcSsidDirection, r.ssids[0] >> 63, r.shares[0]);
            }
        }
        // Only the first reference belongs to a line. Each of the others differs from it in a
        // single hexadecimal digit, and gives !3.
        for (const std::uint32_t ref : {0x32001, 0x32000, 0x22001, 0x30001}) {
            MDB_line_ssids_type r;
            if (note.Is(MDB_g2s_get_ssids_for_line(wa, provider, 5, ref, false, r))) {
                // The subtraction also checks the direction: the result is 1005 only if the bit
                // was set.
                note(r.against.ssids[0] - gcSsidDirection, r.along.start[0], r.along.len[0],
                     r.along.end);
            }
        }
        HtfPartNumber_t part{};
        std::uint16_t partCursor = 0;
        std::uint32_t map = 0, mapCursor = 0;
        // By now the work area holds A again, because the lines were looked up in map 5; hence its
        // part number and map.
        note.Is(MDB_g2s_htf_part_number_get_first(wa, part, partCursor));
        note.Is(MDB_g2s_map_info_get_first(wa, map, mapCursor));
        note << part.data() << ' ' << map;
    };
    ExpectReading(MakeFiles(R"(stable A map=5 region=3 part=ABCDEFGHIJKL
        adjacency link=1 from=8 to=9 1001 70000000000
        adjacency link=2 from=8 to=9 1003 back 1004
        roadline 1005 1006
        stable B map=6
        adjacency link=1 from=8 to=9 2000)"),
                  read,
                  "2 1001 0 16384 | 1 2000 0 65535 | 2 70000000000 1 49151 | 1 1004 0 65535 | !3 "
                  "1005 64 16384 64 | !3 !3 !3 ABCDEFGHIJKL 5");
}

TEST(SideFiles, StableIdsTurnRoundWithTheirExtrasAndTheOldestBlockIsForgotten) {
    const auto files = MakeFiles(R"(stable A map=5 blocks=33 extras=100
        adjacency link=1 from=8 to=9 direction=1 1001 1002 1003
        stable B map=6)");
    MDB_g2s_wa_type wa;
    MDB_adjacency_ssids_type r;
    // No provider is given, so a lookup can use only the open file and what the work area
    // remembers. The link is asked for from 9 to 8, the reverse of how it is stored.
    const auto lookUp = [&](std::uint32_t block) {
        return MDB_g2s_get_ssids_for_adjacency(wa, {}, 5, 1, false, true, 9, 8, block, r);
    };
    ASSERT_EQ(Ok, MDB_g2s_open_wa(testing::FileOf(files.at("A")), wa));
    // Fills the memory of the work area: it keeps 32 blocks, and the file has 33.
    for (std::uint32_t block = 0; block < 32; ++block) {
        ASSERT_EQ(Ok, lookUp(block));
    }
    // Using block 0 once more makes block 1 the one that has gone unused for longest, so it is
    // block 1 that has to make room for block 32.
    EXPECT_EQ(Ok, lookUp(0));
    EXPECT_EQ(Ok, lookUp(32));
    // B has no adjacencies. What is still found after this can come only from memory, which shows
    // that opening another file does not clear it.
    ASSERT_EQ(Ok, MDB_g2s_open_wa(testing::FileOf(files.at("B")), wa));
    EXPECT_EQ(NotFound, lookUp(1));
    // This lookup comes last because its result, left in `r`, is what is compared below.
    ASSERT_EQ(Ok, lookUp(0));
    // Turned round, the ids 1001, 1002, 1003 begin with 1003, and the extras move with them: 102
    // comes first and 100 last. The link is stored with direction=1, so turning it clears the bit,
    // and 1003 stands alone.
    EXPECT_EQ(std::tuple(3, 1003ul, 102u, 100u, 0x7FFF),
              std::tuple(+r.count, r.ssids[0], r.extras[0], r.extras[2], +r.shares[0]));
}

TEST(SideFiles, MarkersAreNoPartOfASeaNodesFields) {
    using enum MarkerKind_t;
    // Each case has two nodes, but only the first is read: a count is the difference to the second
    // one's field. With "418205 438400" the first adjacency is 0x41 without the marker bit 0x40,
    // so 1, and the next node begins at 3, which makes 2. In the last case the field falls from 3
    // to 1, and the reading fails.
    const struct {
        MarkerKind_t kind;
        bool hasSecond;
        const char* twoNodes;
        const char* expected;
    } cases[] = {{Radius, false, "0102ff 030400", "1 0 1 2 2 2 4294967295 | "},
                 {BackAdjacency, true, "418205 438400", "1 1 1 2 2 2 5 | "},
                 {Adjacency, true, "01400205 03c00400", "0 1 1 2 2 2 5 | "},
                 {None, false, "030205 010400", "!1 "}};
    for (const auto& c : cases) {
        const std::string nodes = Hex(c.twoNodes);
        mdb_mar_wa_t wa;
        wa.file = testing::FileOf(nodes);
        wa.cur_lyr.marker_kind = c.kind;
        wa.cur_lyr.has_marker2 = c.hasSecond;
        // Half of the bytes is the size of one node, 3 or 4 here, so the table has exactly two of
        // them.
        wa.cur_lyr.node = TableOf(0, nodes.size() / 2, nodes.size());
        Notes_t note;
        if (mdb_mar_node_t n; note.Is(mdb_mar_read_node(wa, n))) {
            note(n.marker, n.marker2, n.adj_first, n.adj_cnt, n.bk_first, n.bk_cnt, n.rad_pos);
        }
        EXPECT_EQ(c.expected, note.str());
    }
}

TEST(SideFiles, SeaGraphAndChartDate) {
    const auto read = [](FolderHost_t& host, Notes_t& note) {
        MDB_work_area_type tile;
        MDB_map_info_tag_type info;
        if (note.Is(MDB_open(tile, "T", "", host)) && note.Is(MDB_get_map_info(tile, info))) {
            note(info.info_w44 >> 24, info.date_code);
        }
        mdb_mar_wa_t wa;
        note.Is(mdb_mar_read_header(wa, "T", host, 1));
        // The layers have depths 1 and 5, so depth 3 opens the second, which is the one with the
        // havens.
        note.Is(mdb_mar_open_layer_at_depth(wa, 3));
        // The index in the walk's node counts the nodes. Reading past the table ends the loop with
        // !1; the limit of 9 bounds it for damaged files that claim many more nodes.
        for (mdb_mar_adj_read_wa_t walk;
             walk.node.node_ndx < 9 && note.Is(mdb_mar_read_node(wa, walk.node));
             ++walk.node.node_ndx) {
            std::uint8_t radius = 0;
            std::uint32_t height = 0;
            note.Is(mdb_mar_read_radius(wa, walk.node, 0, radius));
            note.Is(mdb_mar_read_bridge_height(wa, walk.node.node_ndx, height));
            note(walk.node.marker, radius, height);
            mdb_mar_adj_t adj;
            // The first step starts the walk, and later ones continue it through the same
            // signature. The walk needs walk.node as mdb_mar_read_node() filled it in the loop's
            // condition.
            for (auto step = mdb_mar_read_frst_adj; step(wa, walk, adj) == Ok;
                 step = mdb_mar_read_nxt_adj) {
                // The vertices come in the order in which this node meets them. Node 0 sees its
                // own passage begin at 10, but the passage from node 1 at 40, its far end in the
                // file. Node 1 sees the same two begin at 30 and at 20.
                note(adj.other_node, adj.vtx[0].lon / 256);
            }
        }
    };
    ExpectReading(MakeFiles("tile T container kind=18\npoint 1 0,0\nchart " + std::string(74, '0') +
                            R"(ddc70510
        sea 1
        sea 5
        haven radius=3
        haven marked bridge=700
        passage 0 1 10,1 20,2
        passage 1 0 30,3 40,4)"),
                  read, "1 1820 | !3 0 51 0 | 1 10 | 1 40 | 1 255 700 | 0 30 | 0 20 | !1 ");
}

// Reads a single record from the start of a file of its own. EXPECT_EQ is used because ASSERT_EQ
// cannot stand in a function that returns a value; the text behind it tells which record failed.
MDB_aux_info_type Decoded(MDB_work_area_type& wa, FeatureKind_t kind, int type, int subtype,
                          const std::string& hex) {
    wa.rgn_file = testing::FileOf(Hex(hex));
    FilePos_t pos = 0;
    MDB_aux_info_type aux;
    EXPECT_EQ(Ok, mdb_get_class_flds(wa, kind, type, subtype, pos, &aux)) << hex;
    return aux;
}

TEST(SideFiles, MarineValues) {
    using enum FeatureKind_t;
    MDB_work_area_type wa;
    // The cases go from a value within one byte to two values with a unit. A value of all ones, as
    // in a3ffff, is read as gcNone and not as 65535.
    for (const auto& [hex, unit, low, high] : {std::tuple{"05", 0, 5u, 0u},
                                               {"9102", 2, 258, 0},
                                               {"a3ffff", 0, gcNone, 0},
                                               {"a42143", 0, 0x21, 0x43},
                                               {"f8 09 0100 0200", 3, 1, 2}}) {
        const auto depth = std::get<ClassDepth_t>(Decoded(wa, Point, 0x103, 1, hex).values);
        EXPECT_EQ(std::tuple(unit, low, high),
                  std::tuple(+depth.dh_unit, depth.dh_value, depth.dh_value2));
    }
    const auto danger = std::get<ClassDanger_t>(Decoded(wa, Point, 0x104, 0, "a7 0a 2c").values);
    EXPECT_EQ(std::tuple(2, 1, 44u), std::tuple(+danger.id_a, +danger.id_d, danger.id_value));
    const auto buoy =
        std::get<ClassBuoy_t>(Decoded(wa, Point, 0x102, 0, "e0 09 8500 c3 04").values);
    EXPECT_EQ(std::tuple(5, 2, 260),
              std::tuple(+buoy.by_buoy_colour, +buoy.by_light_colour, +buoy.by_light_period));
    EXPECT_EQ(
        258,
        std::get<ClassRecommendedRoute_t>(Decoded(wa, Line, 0x41, 8, "c0 10 05 01").values).rr_d);
    EXPECT_EQ(0x102u, std::get<ClassChartId_t>(Decoded(wa, Area, 0x81, 4, "8102").values).chart_id);
    // Decoded() expects Ok here too: a record without usable values is no error, and shows only in
    // its kind.
    EXPECT_EQ(ClassKind_t::Unusable, Decoded(wa, Line, 0x44, 0, "a00000").cls_kind);
}

TEST(SideFiles, MarineFieldsWithEveryOption) {
    const auto read = [](FolderHost_t& host, Notes_t& note) {
        MDB_work_area_type wa;
        wa.rgn_file = host.OpenMapFile("RGN");
        // The records lie one behind the other and share this position, so a wrong length for one
        // of them spoils those that follow.
        FilePos_t pos = 0;
        MDB_aux_info_type aux;
        // Returns the address of the variant because std::get_if takes a pointer, and gives null
        // for another kind instead of throwing; damaged files get that far. The next call
        // overwrites the values, so each result is used up before it.
        const auto next = [&](FeatureKind_t kind, int type, int subtype) {
            note.Is(mdb_get_class_flds(wa, kind, type, subtype, pos, &aux));
            return &aux.values;
        };
        if (const auto* l = std::get_if<ClassLight_t>(next(FeatureKind_t::Point, 0x101, 0))) {
            note(l->lt_char, l->lt_range1, l->lt_range2, l->lt_period, l->lt_v1, l->lt_v2, l->lt_v3,
                 l->lt_dir, l->lt_d, l->lt_e, l->flash_cnt, l->lt_colour);
        }
        if (const auto* b = std::get_if<ClassBuoy_t>(next(FeatureKind_t::Point, 0x102, 0))) {
            note(b->by_light_colour, b->by_b, b->by_light_period, b->flash_cnt);
        }
        if (const auto* r =
                std::get_if<ClassRecommendedRoute_t>(next(FeatureKind_t::Line, 0x41, 8))) {
            note(r->rr_code, r->rr_d, r->rr_e, r->rr_f, r->rr_g);
        }
        if (const auto* r = std::get_if<ClassMarineRoute_t>(next(FeatureKind_t::Area, 0x8D, 3))) {
            note(r->route_val);
        }
    };
    const std::string light = "ee 31 c587 84 0201 07 04 010000 020000 030000 64f0 f9 3f02 05 01 f8";
    const std::string buoy = "e4 13 0522 090000 41 2c01 02";
    const std::string routes = "e4 0f 10 07 0501 0900 52   e0 09 01000001";
    ExpectReading({{"RGN", Hex(light + buoy + routes)}}, read,
                  "5 258 7 260 1 2 3 100 9 33 5 8 | 8 9 300 2 | 272 258 9 2 5 | 16777217 | ");
}

TEST(SideFiles, LightsAndNavaids) {
    const auto read = [](FolderHost_t& host, Notes_t& note) {
        MDB_work_area_type wa;
        wa.rgn_file = host.OpenMapFile("RGN");
        FilePos_t pos = 0;
        MDB_aux_info_type aux;
        note.Is(mdb_get_class_flds(wa, FeatureKind_t::Point, 0x101, 0, pos, &aux));
        MDB_light_sctr_sws_type sectors;
        MDB_light_sctr_type s;
        // Here and for the flashes, the light's fields in `aux` start the walk, and the state
        // object carries it on. The last sector ends at 100, where the first begins, so together
        // they close the circle.
        for (auto status = MDB_get_1st_light_sctr(wa, aux, sectors, s); note.Is(status);
             status = MDB_get_nxt_light_sctr(wa, sectors, s)) {
            note(s.start, s.end, s.colour);
        }
        MDB_light_flash_sws_type flashes;
        MDB_light_flash_type f;
        for (auto status = MDB_get_1st_light_flash(wa, aux, flashes, f); note.Is(status);
             status = MDB_get_nxt_light_flash(wa, flashes, f)) {
            note(f.on, f.off);
        }
        MDB_lcl_navaid_type aid;
        // Starts where the light's record ended.
        note.Is(MDB_get_lcl_navaid(wa, pos, aid));
        note(aid.nav_buoy_colour, aid.nav_text.data(), aid.nav_tail);
        MDB_lcl_navaid_light_type light;
        for (MDB_lcl_navaid_light_sws_type lights(aid);
             note.Is(MDB_get_nxt_lcl_navaid_light(wa, lights, light));) {
            // A light without sectors of its own still gives one, from 0 to 3600, in the light's
            // colour; the second light gives its two.
            MDB_lcl_navaid_light_sector_type t;
            for (MDB_lcl_navaid_light_sector_sws_type state(light);
                 MDB_get_nxt_lcl_navaid_light_sector(wa, state, t) == Ok;) {
                note(t.start, t.end, t.colour);
            }
        }
    };
    const std::string navaid =
        "3b 81220000 06 c1c2c344 0b 01000000 03 17 02000000 41 09 0a00 02 1400 0700";
    const std::string rest =
        "!3 3 1 | 3 1 | 68 1 | !3 6 ABC 7 | 0 3600 3 | 10 20 1 | 20 10 2 | !1 ";
    ExpectReading({{"RGN", Hex("e0 1d 0009 00 641000 d0a700 83 433f05 81" + navaid)}}, read,
                  "100 2000 1 | 2000 100 2 | " + rest);
    // This light is two bytes longer and differs only in the colours of its sectors, 8 and 5. That
    // the rest stays the same shows that the navaid is found behind a record of either length.
    ExpectReading({{"RGN", Hex("e0 21 0089 00 641000 d0a700 83 433f05 81 01 58" + navaid)}}, read,
                  "100 2000 8 | 2000 100 5 | " + rest);
}

}  // namespace
}  // namespace unt

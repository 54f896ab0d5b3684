// Everything that reads a tile, over one that has some of everything.
#include <gtest/gtest.h>

#include <array>
#include <sstream>

#include "UNT/tile/entry_points.h"
#include "UNT/tile/exits.h"
#include "UNT/tile/extended/aliases.h"
#include "UNT/tile/extended/extended_records.h"
#include "UNT/tile/extended/field_values.h"
#include "UNT/tile/extended/point_fields.h"
#include "UNT/tile/features/point_type_index.h"
#include "UNT/tile/labels.h"
#include "UNT/tile/opening/map_info.h"
#include "UNT/tile/regions/walk.h"
#include "UNT/tile/testing.h"
#include "support/damaged_input.h"

namespace unt::testing {
namespace {

// Two levels. The detailed region has standard and extended features and road references, all
// refined, and the tile has lists of types with classes, aliases, a point type index and exits.
Tile_t RichTile() {
    Tile_t tile = ExtendedTile();
    // Must be taken before the tables below are set, while these twelve bytes are still the last
    // of the subfile.
    const std::string extendedSizes = tile.tre.bytes.substr(tile.tre.bytes.size() - 12);
    // Six bytes in front replace the first four of VillageData(), so what follows lies two bytes
    // further on than it does there.
    const std::string data =
        Hex("1600 2600 3800") + VillageData().substr(4) + Hex("0b 01 09 01 2122");
    tile.rgn.Table(21, data);
    tile.tre.Table(33, Hex("8110 0100  0018 0100"));
    // The last value closes the list with the end of the data. It is computed, so that it follows
    // when `data` changes.
    tile.tre.Table(41, Region(0, 0, 0, 9 | cLastChild, 9, 2) +
                           Region(0xE0000000, 0, 0, 1000 | cLastChild, 1000 | 0x8000) +
                           Stored(data.size(), 4));
    // One record of 12 + 1 + 24 + 4 = 41 bytes.
    const std::string offsets =
        std::string(12, '\0') + "\xFF" + std::string(24, '\0') + Stored(1, 4);
    // Three records: `offsets` twice, then 12 + 25 + 4 = 41 bytes with the sizes saved above. The
    // record size is that of `offsets`, so both sums must stay equal when either is changed.
    tile.tre.Table(124, offsets + offsets + extendedSizes + std::string(25, '\0') + Stored(3, 4),
                   Stored(offsets.size(), 2) + Stored(0x3D7C7, 4));
    tile.tre.Table(49, Hex("010000"), Hex("0300"));
    tile.tre.Table(74, Hex("060001"), Hex("0300"));
    tile.tre.Table(88, Hex("500001"), Hex("0300"));
    tile.tre.Table(102, Hex("04000001 2a000002"), Hex("0400"));
    tile.tre.Table(138, Hex("04000301 07000101 0d001601"), Hex("0400 0100 0100 0100"));
    tile.tre.Table(174, Hex("2a00"), Hex("0200"));
    tile.rgn.Table(Tile_t::cExtension + 2, Hex("07 010203 07 010203"), Hex("01"));
    tile.rgn.Table(Tile_t::cExtension + 22, Hex("04001311 2a1c0223"), Hex("0400 69060000"));
    tile.rgn.Table(Tile_t::cExtension + 130, Hex("00050002 00000000"));
    tile.rgn.Table(Tile_t::cExtension + 138, Hex("00060001 03480000 03000000"));
    tile.rgn.Table(Tile_t::cExtension + 172, Hex("08000000 01020304"));
    tile.lbl.Table(21, std::string(9, '\0') + Hex("34124e01353f") + std::string(30, '\x3f'),
                   Hex("0006"));
    tile.lbl.Table(128, Hex("090000 010000"), Hex("0600"));
    tile.lbl.Table(142, Hex("010000 0000 020080 4309"), Hex("0500"));
    return tile;
}

// Adds a NET subfile made of nothing but what Subfile_t builds. Its name has to match the "T" that
// Survey_t opens.
FolderHost_t::Files_t WithRoads(const Tile_t& tile) {
    FolderHost_t::Files_t files = tile.Files();
    files["T.NET"] = Subfile_t("NET", 100).bytes;
    return files;
}

// Reads all there is, and writes down the answers.
class Survey_t {
public:
    // The whole survey runs here, and Answers() only returns its text. A map that does not open
    // leaves its status as the only answer, which is a valid result for a damaged file.
    Survey_t(const FolderHost_t::Files_t& files, unsigned pageSize) : mHost(files, pageSize) {
        if (!Note(MDB_open(wa, "T", "", mHost))) {
            return;
        }
        wa.nod_wa.blk_lctn_len = wa.nod_wa.blk_lctn_rec_sz = 1;  // so that road references are read
        wa.bldg_hgt_fltr_on = true;
        ReadTables();
        // Step 0 comes last, so the direct and the filtered readings below go on with it.
        for (const int step : {1, 0}) {
            MDB_set_rsltn(wa, gcFullResolution, step);
            ReadFeatures();
        }
        ReadDirectly();
        // The filters are set only after an unfiltered reading, so the answers hold both what the
        // map has and what the filters leave of it.
        wa.area_fltr = mpl::Filter_t(mpl::Filter_t::Exclusive, 1, 9);
        wa.line_fltr = wa.pnt_fltr = mpl::Filter_t(mpl::Filter_t::Inclusive, 4, 0x48);
        wa.pnt_fltr.insert(0x10D, 0x19);
        ReadFeatures();
    }

    std::string Answers() const { return mAnswers.str(); }

private:
    // Writes down failures as well as successes, so that two surveys differ as soon as one call
    // ends differently.
    bool Note(Status_t status) {
        mAnswers << static_cast<int>(status);
        return status == Status_t::Ok;
    }

    void ReadFeatures() {
        for (const std::string& feature : AllFeatures(wa)) {
            // The line break in front lets a test look for the start of a feature's line, as in
            // "\n80.0 #27".
            mAnswers << "\n" << feature;
        }
    }

    void ReadTables() {
        MDB_map_info_tag_type info;
        std::array<std::uint32_t, 2> copyrights{};
        Note(MDB_get_map_info(wa, info, copyrights));
        MDB_ex_rd_type road{.hwy_ndx = 1};
        MDB_ex_srvc_type service{.srvc_ndx = 2};
        std::uint16_t count = 0;
        // Has to precede the reading of the label below, which uses the `hwy_lbl` of `road`.
        Note(MDB_get_road_exit_list(wa, road));
        Note(MDB_get_exit_srvc(wa, service));
        Note(MDB_get_n_exit_srvcs(wa, 1, count));
        // Filled with zeros, so that it can be printed even if no label is written to it.
        std::array<char, 64> text{};
        Note(mdb_get_lbl_offset(wa, road.hwy_lbl, text, lbl_option::gcRaw));
        mAnswers << info.info_flags << text.data();

        TypeList_t types;
        MDB_pti_sws_type state;
        PointRange_t range;
        Note(MDB_pti_get_types_in_bbox(wa, types, 9, gcWorldBox));
        // `state` carries the walk from call to call. The status that ends it is noted too.
        while (Note(mdb_pti_get_next_point_range(wa, mpl::Filter_t(), state, range))) {
            MDB_upnt_type point;
            // The offset only says where to read, so the point gets its reference from the range
            // first.
            MDB_init_pnt(point, range.first_ref);
            Note(MDB_get_pnt_at_offset(wa, point, nullptr, range.offset));
        }
    }

    void ReadDirectly() {
        // Each reference is read as an area, a line and a point, whichever it belongs to. The
        // objects are made anew each time, so nothing is carried over from the reference before.
        for (const std::uint32_t ref : {0x20002, 0x22002, 0x28004, 0x28001, 0x2AFFF}) {
            MDB_aux_info_type aux;
            mdb_ual_type_tag area;
            MDB_uline_type line;
            MDB_upnt_type point;
            area.feature_ref = line.shape.feature_ref = point.feature_ref = ref;
            Note(MDB_get_area(wa, area, shape_mode::gcFirstPoint, &aux));
            Note(MDB_get_line(wa, line, shape_mode::gcAllPoints | shape_mode::gcKeepExtraBits,
                              &aux));
            Note(MDB_get_pnt(wa, point, &aux));
            // The position is used whatever the status above was, so a failed reading still leads
            // on to the field readers.
            ReadAsEveryField(area.local_fields.hgt_depth_pos);
            ReadAsEveryField(line.shape.local_fields.hgt_depth_pos);
            ReadAsEveryField(point.local_fields.ext_info_pos);
        }
    }

    // Deduces the result's type from the getter. Only the status is noted, so a difference in the
    // decoded value alone does not show in the answers.
    template <typename Result>
    void Get(Status_t (*get)(const MDB_work_area_type&, std::uint32_t, Result&),
             std::uint32_t pos) {
        Result result{};
        Note(get(wa, pos, result));
    }

    // A damaged declaration can make any bytes any field.
    void ReadAsEveryField(std::uint32_t pos) {
        Get(MDB_get_lcl_clear_info, pos);
        Get(MDB_get_lcl_txtfnt, pos);
        Get(MDB_get_lcl_airptdat, pos);
        Get(MDB_get_lcl_resodisp, pos);
        Get(MDB_get_lcl_marine_restriction_info, pos);
        Get(MDB_get_lcl_landmark_info, pos);
        Get(MDB_get_lcl_name_info, pos);
        Get(MDB_get_lcl_pnt_symbol, pos);
        Get(MDB_get_lcl_line_genlvl, pos);
        std::array<MDB_lcl_labelvertex_type, 3> vertices;
        Note(MDB_get_lcl_labelvertex_recs(wa, pos, vertices));
        // The plus promotes the index to an int, so that one of a byte's width is written as a
        // number and not as a character.
        mAnswers << +mdb_get_alias_idx(wa, pos, 9, 10);

        MDB_lcl_yellow_pages_wa_type pages;
        MDB_lcl_yellow_pages_desc_text_type text;
        Note(MDB_get_lcl_pnt_yellow_pages_init(wa, pages, pos));
        // Called even when the opening call failed, so that a work area left by a failure is tried
        // as well. The same holds for the relations below.
        Note(MDB_get_lcl_pnt_yellow_text_info(wa, pages, 1, text));
        MDB_lcl_poi_to_poi_wa_type table;
        std::vector<MDB_lcl_poi_to_poi_rel_type> relations;
        Note(MDB_get_lcl_pnt_poi_to_poi_open_wa(wa, table, pos));
        Note(MDB_get_lcl_pnt_poi_to_poi_info(wa, table, relations));

        MDB_entry_pnt_sws_type entrances;
        // The offset is unsigned: a position below 12 wraps round to one near the top of 32 bits.
        entrances.pinfo = {.flags = 0x71, .location = 8, .offset = pos - 12};
        // The first call starts the walk in `entrances` and the others continue it, until a status
        // other than Ok is noted.
        for (bool more = Note(MDB_get_1st_entry_point(wa, entrances)); more;) {
            more = Note(MDB_get_nxt_entry_point(wa, entrances));
        }
    }

    // Declared before the work area, so that the host is built before it and outlives it.
    FolderHost_t mHost;
    MDB_work_area_type wa;
    std::ostringstream mAnswers;
};

TEST(DamagedTile, TheSoundOneAnswersAlikeThroughAnyBuffer) {
    const FolderHost_t::Files_t files = WithRoads(RichTile());
    const std::string answers = Survey_t(files, 4096).Answers();
    // Checked before the comparison, because surveys that all stopped early would be equal too.
    for (const char* part : {"MAIN ST", "\n80.0 #27", "\n72.3 ", "\n135.1 #27", "\n269.22"}) {
        EXPECT_NE(answers.npos, answers.find(part)) << part << " is not in\n" << answers;
    }
    EXPECT_EQ(answers.npos, answers.find("failed")) << answers;
    // The answers through pages of 4096 bytes are the measure for every other page size.
    for (const unsigned pageSize : FickleFile_t::cPageSizes) {
        EXPECT_EQ(answers, Survey_t(files, pageSize).Answers());
    }
}

// Demands no particular status of a damaged file, only the same answers for both page sizes. Pages
// of 3 bytes are shorter than a u32, so such fields cannot lie within a single page.
TEST(DamagedTile, EndsInAStatusThatNoBufferChanges) {
    ForEachDamagedFile(WithRoads(RichTile()),
                       [](const NamedFiles_t& files) {
                           EXPECT_EQ(Survey_t(files, 4096).Answers(), Survey_t(files, 3).Answers());
                       },
                       {.cuts = 100, .mutations = 400, .places = {}});
}

TEST(DamagedTile, AnyBytesMayBeAClassField) {
    const std::string sound = Hex("e0 2b 0102030405060708090a0b0c0d0e0f101112131415");
    const struct {
        FeatureKind_t kind;
        std::uint16_t type;
        std::uint8_t subtype;
    } features[] = {{FeatureKind_t::Point, 0x107, 13}, {FeatureKind_t::Point, 0x109, 3},
                    {FeatureKind_t::Point, 0x13D, 0},  {FeatureKind_t::Area, 0x85, 8},
                    {FeatureKind_t::Area, 0x86, 19},   {FeatureKind_t::Area, 0x92, 0},
                    {FeatureKind_t::Area, 0x93, 7},    {FeatureKind_t::Line, 0x71, 0}};
    // Each damaged copy is the whole RGN file of a fresh work area, and so the fields start at
    // position 0.
    ForEachDamaged(sound, [&](const std::string& bytes) {
        MDB_work_area_type wa;
        wa.rgn_file = FileOf(bytes);
        for (const auto& [kind, type, subtype] : features) {
            FilePos_t crossed = 0, decoded = 0;
            MDB_aux_info_type aux;
            // Decodes with `aux` and then crosses the same bytes without it. Where decoding
            // succeeds, crossing must succeed too and stop at the same place, or whatever is read
            // next would start at the wrong byte. Nothing is asked of crossing when decoding
            // fails.
            if (mdb_get_class_flds(wa, kind, type, subtype, decoded, &aux) == Status_t::Ok) {
                EXPECT_EQ(Status_t::Ok,
                          mdb_get_class_flds(wa, kind, type, subtype, crossed, nullptr));
                EXPECT_EQ(crossed, decoded);
            }
        }
    });
}

}  // namespace
}  // namespace unt::testing

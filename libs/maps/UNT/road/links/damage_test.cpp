// Everything that reads links, their shapes and their addresses, over tiles of both formats.
#include <gtest/gtest.h>

#include <sstream>

#include "UNT/road/addresses/address_header.h"
#include "UNT/road/addresses/street_index.h"
#include "UNT/road/along/cross_references.h"
#include "UNT/road/along/link_points.h"
#include "UNT/road/along/net_lines.h"
#include "UNT/road/links/link_records.h"
#include "UNT/road/links/link_shapes.h"
#include "UNT/road/links/testing.h"
#include "support/damaged_input.h"

namespace unt::testing {
namespace {

// The text begins with a space because the fixture puts "tile T format=1" or "tile T format=2"
// directly in front of it. `main`, `ring` and `side` are the links that the survey visits, B is
// the node to which it measures, and area 0x87.1 is the feature that the first test looks for.
constexpr char cTown[] = R"( huffman
    town A
    town B
    code 1234
    level 2 bits=16 inherited
    region
    level 1 bits=20
    region
    level 0
    node B 400,300
    node C 800,300 new-block
    road 6 0,0 100,0 400,0 B 600,310 C 800,-200 name=main label=MAIN label2=HIGH marks=1 lines=3 top=1 one-way next=side numbers=1-9/2-8,none,/30-10 towns=1,1/2 codes=1 lists=09,140001 extended=0801ce17 masks=4109 points=01130305aaaa03bb0559cc
    road 12 B 300,400 400,500 500,400 B name=ring nodebits stretches one-way barred=5,2
    road 5 C 900,350 1000,300 name=side label=ELM marks=1 tunnel towns=2
    area 0x87.1 400,100 700,100 700,400)";

constexpr std::uint16_t cMode = shape_mode::gcAllPoints;

// Writes down all answers.
class Survey_t {
public:
    // The whole survey runs here, so a finished object only has to hand out its text. Two surveys
    // of the same tile can be compared as plain strings, since each makes the same calls in the
    // same order.
    Survey_t(const NamedFiles_t& files, const map_writer::Ids_t& ids, unsigned pageSize)
        : mHost(files, pageSize) {
        // A damaged tile may not even open. The one status written so far is then the complete
        // answer, and the calls below, which need an open work area, are left out.
        if (!Note(MDB_open(wa, "T", "", mHost))) {
            return;
        }
        // Level 0 comes last on purpose of the loops below: `cur_lvl` stays 0, so the places and
        // ways are searched on the lowest level.
        for (const std::uint8_t level : {1, 0}) {
            wa.cur_lvl = level;
            for (const std::string& feature : AllFeatures(wa)) {
                mAnswers << feature;
            }
            for (const auto& [name, id] : ids.at("T").links) {
                ReadRecord(id);
            }
        }
        for (const auto& [name, id] : ids.at("T").links) {
            FindPlaces(id);
            WalkWays(id, ids.at("T").nodes.at("B"));
        }
    }

    std::string Answers() const { return mAnswers.str(); }

private:
    // Failure is written as a word, so that a test can search the answers for it, while other
    // statuses appear as numbers. The points of the shared `line` follow after each call, so a
    // difference in the shape shows even where the statuses agree.
    bool Note(Status_t status) {
        mAnswers << (status == Status_t::Failure ? "failed" : std::to_string(int(status)));
        mAnswers << Described(line.shape.points) << "\n";
        return status == Status_t::Ok;
    }

    // The header is read in reverse, so the walk over the link's lines starts at the last one. If
    // it can't be read, the other questions about this link are skipped. Of the label, net id and
    // line lookups only the statuses are written down, not the contents of `values`.
    void ReadRecord(std::uint32_t id) {
        MDB_ulnk_hdr_type link{.lnk_id = id};
        if (!Note(MDB_get_lnk_hdr(wa, link, true, &line, cMode))) {
            return;
        }
        std::array<std::uint32_t, 4> values{};
        std::uint16_t kind = 0;
        bool isDrawn = false;
        MDB_rte_link_activity_info_type activities;
        Splits_t splits;
        Note(ForEachLinkLine(wa, link, line, cMode, [](int) { return Status_t::Ok; }));
        Note(MDB_lnk_has_geo_at_lvl(wa, link, isDrawn));
        Note(mdb_lnk2lbl_id(wa, id, gcNone, gcAllLinkLabels, values, &kind));
        Note(mdb_lnk2net_id(wa, id, gcNone, gcAllLinkLabels, values));
        Note(mdb_lnk2line_id(wa, id, values[0]));
        Note(mdb_get_link_base_id(wa, id, values[0]));
        Note(MDB_rte_get_link_activities(wa, id, activities));
        mAnswers << int(MDB_get_2d_line_splits(wa, id, splits));  // any bytes may be splits
        ReadAddresses(link);
    }

    // A street entry that isn't found doesn't stop the reading, but a missing address header does,
    // because the lists and streams below start from it. All of them share the buffer `in`, and
    // each carries its own progress in the header.
    void ReadAddresses(const MDB_ulnk_hdr_type& link) {
        mdb_lnk_loc_type entry;
        mdb_uadr_hdr_type header;
        Note(FindStreetEntry(wa, link, entry));
        if (!Note(mdb_get_adr_hdr(wa, link, header))) {
            return;
        }
        mdb_fbuf_type in{wa.net_file};
        for (int node = 0; node < 4; ++node) {
            // The lists are taken by pointer so that each of the four rounds advances the header's
            // own list and not a copy.
            for (auto* list : {&header.city_list, &header.pcode_list, &header.xlists[1].list}) {
                Note(mdb_get_nxt_list_item(*list, in));
                mAnswers << list->val_a;
            }
            for (mdb_strm_state_type& stream : header.strm) {
                // The last argument is false for the first stream and true for the others;
                // comparing addresses tells which one it is.
                Note(mdb_get_nxt_anum_rng(wa, stream, in, &stream != &header.strm.front()));
                mAnswers << stream.end_b;
            }
            Note(mdb_get_nxt_lbl_mask(header, in, link.LabelCount()));
        }
    }

    // Both kinds of search, by position and by distance, run twice with the same cache. The first
    // round finds it empty and the second as the first left it, so both cases get into the
    // answers.
    void FindPlaces(std::uint32_t id) {
        const scposn_type position = At(450, 320);
        const std::uint32_t distance = 9999;
        std::vector<mdb_line_cache_type> cache;
        mdb_link_pnt_info_tag_type point;
        for (int round = 0; round < 2; ++round) {
            Note(mdb_get_link_points(wa, line, cMode, id, {.positions = {&position, 1}},
                                     {&point, 1}, &cache));
            Note(mdb_get_link_points(wa, line, cMode, id, {.distances = {&distance, 1}},
                                     {&point, 1}, &cache));
        }
        MDB_nrst_linfo_type nearest{.net_ofs = id};
        MDB_nrst_aseg_type segmentPoint;
        std::vector<scposn_type> points;
        Note(MDB_get_lnk_xref(wa, position, line, cMode, nearest));
        Note(MDB_get_lnk_xref_aseg(wa, position, line, cMode, nearest, &segmentPoint));
        Note(MDB_get_link_aseg_line(wa, id, 0, 1, true, points));
        if (!wa.nod_wa.IsFormat2()) {
            Note(MDB_xref_line(wa, FeatureRef(2, 1), position, line, cMode, nearest));
        }
    }

    // `way` points to `sublink` and `links`, so what a search stores in `sublink` is seen by the
    // walk that follows without being copied.
    void WalkWays(std::uint32_t id, std::uint32_t node) {
        SublinkEnds_t ends{At(820, 310), At(350, 330)};
        MDB_sublink_type sublink;
        const std::uint32_t links[] = {id, id | gcLinkIsWalkedBackwards};
        MDB_lnk_dscrptr_type way{.start_posn = ends[0],
                                 .end_posn = ends[1],
                                 .lnk_id = id,
                                 .sublink = &sublink,
                                 .links = links};
        // The search is an argument, so it has finished before the walk begins. A search that
        // isn't Ok ends the walk at once; otherwise net lines are fetched until the first status
        // other than Ok. Each walk gets a fresh `ws`, which carries the state from the first line
        // to the next ones.
        const auto walk = [&](Status_t found) {
            MDB_netline_ws_type ws;
            bool more =
                Note(found) && Note(MDB_get_1st_net_line(wa, line, cMode | gcWithSplits, way, ws));
            while (more) {
                more = Note(MDB_get_nxt_net_line(wa, line, cMode, way, ws));
            }
        };
        walk(MDB_get_sublink(wa, line, cMode, id, ends, 0, sublink));
        walk(MDB_get_sublink(wa, line, cMode, id, ends, sublink_flag::gcWholeLink, sublink));
        walk(MDB_get_sublink_nodes(wa, line, cMode, id, ends, {gcNone, node}, sublink));
        walk(MDB_get_sublink_aseg_idxs(wa, line, cMode, id, {1, 0}, ends, sublink));
        // The four walks above use the kind that `way` has by default. From here it is a list,
        // whose two entries are the same link forwards and backwards.
        way.kind = MDB_lnk_dscrptr_type::Kind_t::List;
        MDB_nrst_nlinfo_type along{.nrst_pnt = ends[0]};
        line.net_ofs = id;
        walk(get_dist_along_net(wa, line, cMode, way, along));
    }

    // Declared before `wa`, so the host is built first and destroyed after the work area that was
    // opened through it.
    FolderHost_t mHost;
    MDB_work_area_type wa;
    // One line serves all calls, and `Note` prints its points, so what one call leaves in it can
    // show in the next answer.
    MDB_uline_type line;
    std::ostringstream mAnswers;
};

class DamagedLinks : public ::testing::TestWithParam<const char*> {
protected:
    // This has to stay above `sound`, whose initializer fills it through the pointer.
    map_writer::Ids_t ids;
    const NamedFiles_t sound =
        map_writer::MakeFiles(std::string("tile T ") + GetParam() + cTown, &ids);
};

INSTANTIATE_TEST_SUITE_P(, DamagedLinks, ::testing::Values("format=1", "format=2"));

// The answers with page size 4096 are the reference for the other sizes. 0x87 is 135, so "135.1"
// is the area of the recipe, and finding it shows that the features were really read. No call may
// end in Failure here, not even one that doesn't suit the format.
TEST_P(DamagedLinks, TheSoundTileAnswersAlikeThroughAnyBuffer) {
    const std::string answers = Survey_t(sound, ids, 4096).Answers();
    EXPECT_NE(answers.npos, answers.find("135.1 #0 400,100 700,100 700,400"));
    EXPECT_EQ(answers.npos, answers.find("failed")) << answers;
    for (const unsigned pageSize : FickleFile_t::cPageSizes) {
        EXPECT_EQ(answers, Survey_t(sound, ids, pageSize).Answers());
    }
}

// Whether a damaged tile can be read is left open; the test only demands that page sizes 4096 and
// 3 lead to the same answers.
TEST_P(DamagedLinks, EndInAStatusThatNoBufferChanges) {
    NamedFiles_t read = sound;
    std::erase_if(read,
                  [](const auto& file) { return file.first == "T.LBL" || file.first == "T.TRE"; });
    ForEachDamagedFile(read,
                       [&](NamedFiles_t files) {
                           // Puts back the two files that were taken out above. A name that is
                           // already there keeps its damaged content.
                           files.insert(sound.begin(), sound.end());
                           EXPECT_EQ(Survey_t(files, ids, 4096).Answers(),
                                     Survey_t(files, ids, 3).Answers());
                       },
                       {.cuts = 20, .mutations = 200, .places = {}});
}

}  // namespace
}  // namespace unt::testing

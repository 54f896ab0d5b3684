// All readers of the routing graph, over damaged files and through small buffers.
#include <array>
#include <sstream>

#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/graph/node_extras.h"
#include "UNT/road/graph/testing.h"
#include "UNT/route/graph/access.h"
#include "UNT/route/graph/straight.h"
#include "UNT/tile/features/records.h"
#include "support/damaged_input.h"
#include "support/fickle_file.h"

namespace unt::testing {
namespace {

const std::string cRoads = R"(
    node A 0,0 height0=100 height1=3 height2=9
    node B 40,0 height0=90
    node C 80,0
    node D 120,0 new-block edge
    node N 40,30
    road 2 name=main class=3 toll access=0x210 skips marks=2 guidance=3,094020091b A B 60,0 C D
    road 10 name=north rush=1,3 limit=9 urban preferred=5 barred=5,2 unmarked=4,1 B 60,15 N
    road 12 name=round class=1 one-way C 80,-30 90,-30 C
    road 27 name=ferry length=9000 controlled N D)";

// Everything that the graph says of the nodes and links that the sound tile has.
class Survey_t {
public:
    Survey_t(const NamedFiles_t& files, const map_writer::TileIds_t& ids, unsigned pageSize)
        : mHost(files, pageSize) {
        mCfg.rush_hour = 1;
        mCfg.vehicle_type = vehicle::gcBicycle;
        mCfg.vehicle_subtype = 1;
        mSearch->cfg = &mCfg;
        mSearch->link_cache.blocks.records = mBlocks;
        mSearch->link_cache.links.records = mLinks;
        if (!Note(MDB_open(mTile, "T", "", mHost)) ||
            !Note(MDB_open_rte_nod_work_area(mTile, mMap))) {
            return;
        }
        for (const auto& [name, id] : ids.nodes) {
            VisitNode(id);
        }
        for (const auto& [name, id] : ids.links) {
            VisitLink(id, ids.nodes.at("C"));
        }
    }

    std::string Answers() const { return mAnswers.str(); }

private:
    bool Note(Status_t status) {
        mAnswers << (status == Status_t::Failure ? " failed " : " ");
        return status == Status_t::Ok;
    }

    void VisitNode(std::uint32_t id) {
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = id};
        if (!Note(rte_get_node_info_ex(mMap, block, node, mSearch.get()))) {
            return;
        }
        std::int16_t elevation = 0;
        Note(MDB_get_node_elev(mMap, id, 2, elevation));
        mAnswers << node.posn.lon << ',' << node.posn.lat << ',' << elevation;
        std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
        std::uint8_t count = 0;
        Note(rte_get_node_adj_list_ex(mMap, mSearch.get(), node, block, adjs, count, nullptr,
                                      {.all_segments = true}));
        for (const MDB_adj_node_info_type& adj : std::span(adjs).first(count)) {
            MDB_adjacency_segs_type segs;
            RoadAhead_t ahead{adj.link_id, id, adj.node};
            Note(rte_get_segs_for_adjacency(nullptr, mMap, node, adj, segs));
            Note(FollowRoad(mTile, 300, ahead));
            mAnswers << adj.node << ',' << adj.length_m << ',' << adj.flags << ',' << adj.access
                     << ',' << +segs.count << ',' << ahead.node << ','
                     << RTE_get_link_id_from_node(nullptr, mMap, id, adj.link_idx);
        }
    }

    void VisitLink(std::uint32_t id, std::uint32_t node) {
        MDB_ulnk_hdr_type link;
        if (!Note(ReadLink(mTile, id, link))) {
            return;
        }
        std::uint8_t kind = 0, first = 0, second = 0, form = 0, guidance = 0;
        bool bothEnds = false;
        MDB_lnk_rte_info_ex_wa_t info{.lnk_kind_out = &kind, .both_ends_out = &bothEnds};
        Note(MDB_get_lnk_rte_info_ex(mTile, link, info));
        Note(MDB_get_lnk_rush_hour_info(mTile, link, first, second));
        FilePos_t pos = 0;
        if (Note(MDB_get_seg_guidance_offset(mTile, link, pos, form)) && form != 0) {
            Note(MDB_get_seg_guidance_attrs(mTile, pos, form, 3, guidance));
        }
        std::array<std::uint32_t, 8> nodes{};
        std::uint32_t count = 0;
        Note(MDB_lnk_all_seg_nodes(mTile, id, 0, 1, nodes, count, true));
        Note(MDB_get_lnk_seg_nodes(mTile, link, 0, 1, nodes[0], nodes[1]));
        MDB_uline_type line;
        MDB_rte_aseg_info_tag_type place{.lnk_id = id, .node_id = node};
        Note(MDB_get_node_segpoint(mTile, line, shape_mode::gcAllPoints, place));
        mAnswers << +info.road_class << +kind << bothEnds << +first << +guidance << ',' << nodes[1]
                 << ',' << place.len;
    }

    FolderHost_t mHost;
    MDB_work_area_type mTile;
    MDB_rte_nod_wa_type mMap;
    MDB_rte_cfg_type mCfg;
    std::array<MDB_rte_node_block_type, 2> mBlocks;
    std::array<MDB_rte_link_info_frmt2_type, 2> mLinks;
    std::unique_ptr<RTE_wa_type> mSearch = std::make_unique<RTE_wa_type>();
    std::ostringstream mAnswers;
};

class DamagedGraph : public ::testing::TestWithParam<const char*> {
protected:
    std::string Answers(const NamedFiles_t& files, unsigned pageSize) const {
        return Survey_t(files, town.ids.at("T"), pageSize).Answers();
    }

    const Town_t town{GetParam(), cRoads};
};

INSTANTIATE_TEST_SUITE_P(Town, DamagedGraph, ::testing::ValuesIn(gcGraphForms));

TEST_P(DamagedGraph, TheSoundOneAnswersAlikeThroughAnyBuffer) {
    const std::string answers = Answers(town.files, 4096);
    EXPECT_EQ(answers.npos, answers.find("failed")) << answers;
    EXPECT_NE(answers.npos, answers.find(",287,")) << answers;
    for (const unsigned pageSize : FickleFile_t::cPageSizes) {
        EXPECT_EQ(answers, Answers(town.files, pageSize));
    }
}

TEST_P(DamagedGraph, EndsInAStatusThatNoBufferChanges) {
    for (const auto& [name, mutations] : {std::pair{"T.NOD", 700u}, {"T.NET", 150u}}) {
        NamedFiles_t files = town.files;
        ForEachDamaged(town.files.at(name),
                       [&](const std::string& bytes) {
                           files[name] = bytes;
                           EXPECT_EQ(Answers(files, 4096), Answers(files, 3));
                       },
                       {.cuts = 60, .mutations = mutations, .places = {}});
    }
}

}  // namespace
}  // namespace unt::testing

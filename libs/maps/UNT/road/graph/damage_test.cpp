// All readers of the routing graph, over damaged files and through small buffers.
#include <array>

#include "UNT/road/config/config.h"
#include "UNT/road/graph/damaged_roads.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/graph/node_extras.h"
#include "UNT/tile/features/records.h"

namespace unt::testing {
namespace {

// Everything that the graph says of the nodes and links that the sound tile has.
class Survey_t {
public:
    // Opens the tile and its graph, then asks about each id in turn. The ids come from the sound
    // tile, so a damaged one gets the same questions and the answers can be compared as text. If
    // opening fails, only the statuses noted so far remain.
    Survey_t(const NamedFiles_t& files, const map_writer::TileIds_t& ids, unsigned pageSize)
        : mHost(files, pageSize) {
        mCfg.rush_hour = 1;
        mCfg.vehicle_type = vehicle::gcBicycle;
        mCfg.vehicle_subtype = 1;
        // The cache needs its records before the first visit, since VisitNode() passes it on.
        mCache.blocks.records = mBlocks;
        mCache.links.records = mLinks;
        if (!Note(MDB_open(mTile, "T", "", mHost)) ||
            !Note(MDB_open_rte_nod_work_area(mTile, mMap))) {
            return;
        }
        for (const auto& [name, id] : ids.nodes) {
            VisitNode(id);
        }
        // Each link is asked about the same node, so the town must have one named C, or at()
        // throws.
        for (const auto& [name, id] : ids.links) {
            VisitLink(id, ids.nodes.at("C"));
        }
    }

    std::string Answers() const { return mAnswers.str(); }

private:
    // True lets the caller go on to use what the call has filled in.
    bool Note(Status_t status) { return mAnswers.Note(status); }

    // MDB_get_node_info() has to come first, because it fills the `block` and `node` that the
    // adjacency list is read with.
    void VisitNode(std::uint32_t id) {
        MDB_rte_node_block_type block;
        MDB_rte_node_info_type node{.node_id = id};
        if (!Note(MDB_get_node_info(mMap, block, node, &mCache))) {
            return;
        }
        std::int16_t elevation = 0;
        Note(MDB_get_node_elev(mMap, id, 2, elevation));
        mAnswers << node.posn.lon << ',' << node.posn.lat << ',' << elevation;
        std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
        std::uint8_t count = 0;
        Note(MDB_rte_get_node_adj_list(mMap, &mCache, &mCfg, node, block, adjs, count, nullptr,
                                       {.all_segments = true}));
        // Only the first `count` entries are looked at. It starts at 0, so a call that sets
        // nothing yields no adjacencies.
        for (const MDB_adj_node_info_type& adj : std::span(adjs).first(count)) {
            mAnswers << adj.node << ',' << adj.length_m << ',' << adj.flags << ',' << adj.access
                     << ',' << RTE_get_link_id_from_node(nullptr, mMap, id, adj.link_idx);
        }
    }

    void VisitLink(std::uint32_t id, std::uint32_t node) {
        MDB_ulnk_hdr_type link;
        if (!Note(ReadLink(mTile, id, link))) {
            return;
        }
        // These values are written out even when a call fails, so they need a fixed start for the
        // text to be the same in each run.
        std::uint8_t kind = 0, first = 0, second = 0, form = 0, guidance = 0;
        bool bothEnds = false;
        MDB_lnk_rte_info_ex_wa_t info{.lnk_kind_out = &kind, .both_ends_out = &bothEnds};
        Note(MDB_get_lnk_rte_info_ex(mTile, link, info));
        Note(MDB_get_lnk_rush_hour_info(mTile, link, first, second));
        FilePos_t pos = 0;
        // The attributes are read only with a place that was found and a `form` other than 0.
        if (Note(MDB_get_seg_guidance_offset(mTile, link, pos, form)) && form != 0) {
            Note(MDB_get_seg_guidance_attrs(mTile, pos, form, 3, guidance));
        }
        std::array<std::uint32_t, 8> nodes{};
        std::uint32_t count = 0;
        Note(MDB_lnk_all_seg_nodes(mTile, id, 0, 1, nodes, count, true));
        // Writes into the first two places of the list read just before, so `nodes[1]` below need
        // not be the list's own.
        Note(MDB_get_lnk_seg_nodes(mTile, link, 0, 1, nodes[0], nodes[1]));
        MDB_uline_type line;
        MDB_rte_aseg_info_tag_type place{.lnk_id = id, .node_id = node};
        Note(MDB_get_node_segpoint(mTile, line, shape_mode::gcAllPoints, place));
        // The plus signs turn the one-byte values into int, which prints as a number and not as a
        // character.
        mAnswers << +info.road_class << +kind << bothEnds << +first << +guidance << ',' << nodes[1]
                 << ',' << place.len;
    }

    // Declared first and so destroyed last, after the work areas that were opened through it.
    FolderHost_t mHost;
    MDB_work_area_type mTile;
    MDB_rte_nod_wa_type mMap;
    MDB_rte_cfg_type mCfg;
    std::array<MDB_rte_node_block_type, 2> mBlocks;
    std::array<MDB_rte_link_info_frmt2_type, 2> mLinks;
    MDB_rte_adj_link_cache_type mCache;
    Answers_t mAnswers;
};

class DamagedGraph : public DamagedRoads_t {
    // A new Survey_t for each call keeps the caches and work areas of one set of files from
    // reaching the next.
    std::string Answers(const NamedFiles_t& files, unsigned pageSize) const override {
        return Survey_t(files, town.ids.at("T"), pageSize).Answers();
    }
};

INSTANTIATE_TEST_SUITE_P(Town, DamagedGraph, ::testing::ValuesIn(gcGraphForms));

TEST_P(DamagedGraph, TheSoundOneAnswersAlikeThroughAnyBuffer) {
    CheckSoundRoads(",287,");
}

TEST_P(DamagedGraph, EndsInAStatusThatNoBufferChanges) {
    CheckDamagedRoads();
}

}  // namespace
}  // namespace unt::testing

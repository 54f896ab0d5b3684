// Walks along roads, over damaged files and through small buffers.
#include <array>
#include <memory>

#include "RTE/graph/access.h"
#include "RTE/graph/straight.h"
#include "UNT/road/graph/damaged_roads.h"

namespace unt::testing {
namespace {

// From every node along each of its adjacencies.
class DamagedWays : public DamagedRoads_t {
    // When either work area fails to open, its status is the last thing in the text and no walk is
    // made. Two runs are alike when their texts are.
    std::string Answers(const NamedFiles_t& files, unsigned pageSize) const override {
        FolderHost_t host(files, pageSize);
        MDB_work_area_type tile;
        MDB_rte_nod_wa_type map;
        Answers_t answers;
        if (answers.Note(MDB_open(tile, "T", "", host)) &&
            answers.Note(MDB_open_rte_nod_work_area(tile, map))) {
            // The ids come from the town's own table, not from the files just opened, so the same
            // nodes are asked for whatever those files hold.
            for (const auto& [name, id] : town.ids.at("T").nodes) {
                Walk(tile, map, id, answers);
            }
        }
        return answers.str();
    }

    static void Walk(MDB_work_area_type& tile, const MDB_rte_nod_wa_type& map, std::uint32_t id,
                     Answers_t& answers) {
        std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;
        std::uint8_t count = 0;
        // The status is noted but does not end the walk: as many adjacencies as `count` says are
        // followed all the same.
        answers.Note(MDB_get_node_adj_list(map, id, adjs, count, nullptr, {}, true));
        for (const MDB_adj_node_info_type& adj : std::span(adjs).first(count)) {
            MDB_adjacency_segs_type segs;
            // The walk starts at the far end of the adjacency, so the 300 m do not include its own
            // length.
            RoadAhead_t ahead{adj.link_id, id, adj.node};
            answers.Note(rte_get_segs_for_adjacency(nullptr, map, {.node_id = id}, adj, segs));
            answers.Note(FollowRoad(tile, 300, ahead));
            answers << adj.length_m << ',' << +segs.count << ',' << ahead.node;
        }
    }
};

INSTANTIATE_TEST_SUITE_P(Town, DamagedWays, ::testing::ValuesIn(gcGraphForms));

TEST_P(DamagedWays, TheSoundOnesAnswerAlikeThroughAnyBuffer) {
    // The text is what Walk() writes for one adjacency: 287 m long and made of three segments.
    CheckSoundRoads(" 287,3,");  // from A to D
}

TEST_P(DamagedWays, EndInAStatusThatNoBufferChanges) {
    CheckDamagedRoads();
}

}  // namespace
}  // namespace unt::testing

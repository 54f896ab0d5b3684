/*
 * Checks, on a small invented town, when leaving a motorway and coming back to it counts as a
 * detour. Paths are strings of node letters. The fixture turns them into search entries, sets the
 * detour depth from entry to entry, and asks either about one search that goes on to a last node
 * or about two halves that meet. The main test varies just the road between B and D.
 */
#include "RTE/costs/detours.h"

#include "RTE/costs/testing.h"

namespace unt {
namespace {

//   A==B==C==D==E    a motorway, and a way round that leaves it at B and comes back at D
//      |     |
//      F-----G
struct Bypass_t : testing::SearchedTown_t {
    explicit Bypass_t(const std::string& middle, const MDB_rte_cfg_type& config = {})
        : SearchedTown_t(R"(
            node A 0,0
            node B 100,0
            node C 200,0
            node D 300,0
            node E 400,0
            node F 100,-100
            node G 300,-100
            road 1 A B
            road 1 D E
            road 6 B F G D
        )" + middle,
                         config, "format=2 compact") {}

    // Goes from the start of the path to its end, because each child's depth is set from its
    // parent's entry.
    RTE_olist_entry_type& PathWithDepths(const std::string& nodes) {
        const std::size_t first = entries.size();
        RTE_olist_entry_type& last = Path(nodes);
        for (std::size_t i = 1; i < nodes.size(); ++i) {
            RTE_olist_entry_type& entry = entries[first + i];
            entry.link_attrs.avoidable_detour =
                RTE_is_adj_avoid_detour(wa, Adjacency(nodes[i - 1], nodes[i]));
            rte_set_avoid_detour_depth(entries[first + i - 1], entry);
        }
        return last;
    }

    // The last letter is where the path would go on: for "ABFGDE" the entries are those of ABFGD,
    // and the adjacency asked about is D to E.
    bool IsDetour(const std::string& path, RTE_srch_wa_type& search) {
        bool isDetour = false;
        EXPECT_EQ(Status_t::Ok, rte_is_avoidable_detour(
                                    wa, search, PathWithDepths(path.substr(0, path.size() - 1)),
                                    Adjacency(path[path.size() - 2], path.back()), isDetour));
        return isDetour;
    }

    // Both strings end at the node where the halves meet, F for "ABF" and "EDGF". Depths are set
    // for the forward half alone.
    bool IsDetour(const std::string& forwardHalf, const std::string& backwardHalf) {
        RTE_clist_entry_type closed;
        static_cast<RTE_list_entry_base_type&>(closed) = Path(backwardHalf);
        bool isDetour = false;
        EXPECT_EQ(Status_t::Ok, rte_is_sol_avoidable_detour(wa, wa.fwd, PathWithDepths(forwardHalf),
                                                            closed, isDetour));
        return isDetour;
    }
};

// The lengths 5995 and 6005 lie on either side of the limit.
TEST(Detours, AreAvoidableWhenTheFastRoadIsShortAndOpen) {
    const struct {
        const char* middle;
        bool isDetour;
    } cases[] = {
        {"road 1 B C D", true},
        {"road 1 B C D one-way", true},
        {"road 1 D C B one-way", false},
        {"road 1 B C D length=5995", true},
        {"road 1 B C D length=6005", false},
        {"road 1 B C D access=1", false},
        {"road 1 B C D\nrule 5 A B C", false},
        {"road 1 B C D\nroad 1 C 200,100", false},
        {"road 1 B C D\nroad 6 C 200,100", true},
        {"road 1 B C\nroad 2 C D speed=4", false},
        {"road 1 B C\nroad 2 C D speed=5", true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.middle);
        Bypass_t town(c.middle);
        // Both searches must agree, so a one-way road is judged by the way of travel, not of the
        // search.
        EXPECT_EQ(c.isDetour, town.IsDetour("ABFGDE", town.wa.fwd));
        EXPECT_EQ(c.isDetour, town.IsDetour("EDGFBA", town.wa.bwd));
        EXPECT_EQ(c.isDetour, town.IsDetour("ABF", "EDGF"));
        EXPECT_EQ(c.isDetour, town.IsDetour("AB", "EDGFB"));
        EXPECT_EQ(c.isDetour, town.IsDetour("ABFGD", "ED"));
        EXPECT_FALSE(town.IsDetour("ABC", "EDC"));
        EXPECT_FALSE(town.IsDetour("FGDE", town.wa.fwd));
    }
    Bypass_t off("road 1 B C D", {.detour_enabled = false});
    EXPECT_FALSE(off.IsDetour("ABFGDE", off.wa.fwd));
}

TEST(Detours, TurningRoundIsNone) {
    Bypass_t town("road 1 B C D");
    // The path has come from C to B, so staying on the motorway towards D would mean turning round
    // at B.
    EXPECT_FALSE(town.IsDetour("CBFGDC", town.wa.fwd));
    EXPECT_FALSE(town.IsDetour("CBFGDE", town.wa.fwd));
}

}  // namespace
}  // namespace unt

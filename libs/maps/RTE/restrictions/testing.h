#pragma once

#include "RTE/records/work_area.h"
#include "RTE/restrictions/node_site.h"
#include "RTE/travel/speeds.h"
#include "UNT/road/graph/testing.h"

// For tests only: a search that stands at A, on a road to B of 2.7 km and 110 km/h, which goes on
// to C. It holds the recipe's `rules`.
namespace unt::testing {

struct RuledRoad_t : Town_t {
    explicit RuledRoad_t(const std::string& rules, const MDB_rte_cfg_type& config = {},
                         const std::string& tileOptions = {}, const std::string& roadOptions = {})
        : Town_t("format=2 " + tileOptions,
                 "node A 0,0\nnode B 1130,0\nnode C 1130,100\nroad 6 B C name=bc\n"
                 "road 2 A B name=ab speed=6 limit=2 " +
                     roadOptions + "\n" + rules),
          cfg(config) {
        search.cfg = &cfg;
        search.pos_factor = PositionFactorAt(0);
        rte_fill_speed_tables(search);
        std::uint8_t count = 0;
        EXPECT_EQ(Status_t::Ok, ReadNodeSite(map, nullptr, Node("A"), {}, site, {&adj, 1}, count));
        RestrictionWalk_t walk;
        EXPECT_EQ(Status_t::Ok, MDB_rte_get_first_restr_all_levels(
                                    map, site.restr_pos, site.block, walk, first, nullptr,
                                    MDB_rte_restr_type_mask_all, site.HasLinkRestrictions()));
        EXPECT_EQ(Status_t::Ok, ReadRestrictionDetails(cfg, map, first, details));
    }

    MDB_rte_cfg_type cfg;
    RTE_wa_type search;
    NodeSite_t site;
    MDB_adj_node_info_type adj;
    MDB_rte_restriction_type first;  // of those at A
    RestrictionDetails_t details;
};

}  // namespace unt::testing

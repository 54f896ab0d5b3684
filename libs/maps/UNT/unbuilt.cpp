#include "UNT/unbuilt.h"

#include "UNT/nearest/lines/lines.h"
#include "UNT/nearest/snapping/snapping.h"

namespace unt {

Status_t MDB_get_nrst_net_line(MDB_work_area_type&, const scposn_type&, MDB_uline_type&,
                               std::uint16_t, MDB_nrst_linfo_type&, const MDB_lnk_dscrptr_type&) {
    return Status_t::NotFound;
}

Status_t mdb_init_or_skip_lpl_traversal(MDB_work_area_type&, MDB_upnt_type&, MDB_aux_info_type*,
                                        FilePos_t) {
    return Status_t::NotFound;
}

Status_t MDB_get_nrst_nodes(MDB_work_area_type&, const MDB_rte_start_info_type&, MDB_uline_type&,
                            std::uint16_t, MDB_nrst_linfo_type&, MDB_rte_goal_type&) {
    return Status_t::NotFound;
}

bool rte_clist_prune_deadends(RTE_wa_type&, RTE_srch_wa_type&, bool) {
    return false;
}

bool rte_clist_prune_frontier(RTE_wa_type&, RTE_srch_wa_type&, std::uint8_t) {
    return false;
}

Status_t MDB_is_multi_rte_map(_MDB_multi_nod_wa_type&, std::uint32_t, bool& covers) {
    covers = false;
    return Status_t::NotFound;
}

Status_t RTE_get_multimodal_adjs(const _RTE_multi_adj_wa_type&, std::uint32_t,
                                 const _RTE_multi_adj_filter*, const _RTE_multi_adj_cost_type*,
                                 std::span<_RTE_multimodal_adj_type>, std::uint8_t& count) {
    count = 0;
    return Status_t::NotFound;
}

}  // namespace unt

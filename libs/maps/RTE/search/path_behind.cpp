#include "RTE/search/path_behind.h"

#include "RTE/graph/access.h"

namespace unt {

// The way back is not asked for by its node, because only one of the two may list the other.
Status_t ReadWayBackBetween(RTE_wa_type& wa, const MDB_rte_nod_wa_type& map, std::uint32_t from,
                            std::uint32_t to, std::uint32_t link, MDB_adj_node_info_type& back) {
    MDB_adj_node_info_type taken;
    UNT_TRY(rte_get_node_adjacency_ex(&wa, map, from, to, link, false, taken));
    return TurnBack(wa, map, from, to, link, !taken.Direction(), back);
}

}  // namespace unt

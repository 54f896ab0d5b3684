#pragma once

#include <cstdint>
#include <span>

#include "UNT/core/file.h"
#include "UNT/core/status.h"
#include "UNT/transit/adjacency.h"

// What the engine calls but does not have yet. Each answers NotFound or false, as it would for a
// tile without such data. Whoever builds one moves it to its topic.
namespace unt {

struct _MDB_multi_nod_wa_type;
struct mdb_extract_adr_type;
struct MDB_nrst_adrs_type;
struct mdb_uadr_hdr_type;
struct MDB_uline_type;
struct MDB_ulnk_hdr_type;
struct MDB_work_area_type;
struct RTE_srch_wa_type;
struct RTE_wa_type;

// The search index and addresses.

// Fills in the numbers and positions of the point address that `request.pnt_ndx` names. `header`
// stands before the link's first node.
Status_t mdb_extract_point_addr(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                const mdb_uadr_hdr_type& header, MDB_uline_type& line,
                                std::uint16_t mode, const mdb_extract_adr_type& request,
                                MDB_nrst_adrs_type& address);

// The route search. Each answers whether it has freed any closed entry.

bool rte_clist_prune_deadends(RTE_wa_type& wa, RTE_srch_wa_type& direction, bool all);
bool rte_clist_prune_frontier(RTE_wa_type& wa, RTE_srch_wa_type& direction, std::uint8_t mode);

// Transit routes.

Status_t MDB_is_multi_rte_map(_MDB_multi_nod_wa_type& network, std::uint32_t mapId, bool& covers);
Status_t RTE_get_multimodal_adjs(const _RTE_multi_adj_wa_type& wa, std::uint32_t node,
                                 const _RTE_multi_adj_filter* filter,
                                 const _RTE_multi_adj_cost_type* costs,
                                 std::span<_RTE_multimodal_adj_type> adjs, std::uint8_t& count);

}  // namespace unt

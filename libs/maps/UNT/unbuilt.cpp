#include "UNT/unbuilt.h"

#include "UNT/road/graph/adjacencies.h"

namespace unt {

Status_t mdb_rte_get_rel_draw_adj(mdb_lnk_draw_wa_type&) {
    return Status_t::NotFound;
}

Status_t mdb_rte_get_abs_draw_adj(mdb_lnk_draw_wa_type&) {
    return Status_t::NotFound;
}

Status_t mdb_init_or_skip_lpl_traversal(MDB_work_area_type&, MDB_upnt_type&, MDB_aux_info_type*,
                                        FilePos_t) {
    return Status_t::NotFound;
}

}  // namespace unt

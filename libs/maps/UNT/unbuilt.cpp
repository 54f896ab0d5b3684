#include "UNT/unbuilt.h"

namespace unt {

Status_t mdb_init_or_skip_lpl_traversal(MDB_work_area_type&, MDB_upnt_type&, MDB_aux_info_type*,
                                        FilePos_t) {
    return Status_t::NotFound;
}

}  // namespace unt

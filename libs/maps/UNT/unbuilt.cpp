#include "UNT/unbuilt.h"

namespace unt {

Status_t mdb_fetch_link_geo_feature_frmt2(MDB_work_area_type&, MDB_uline_type&, std::uint16_t,
                                          MDB_uline_optional_info_type*) {
    return Status_t::NotFound;
}

Status_t mdb_fetch_aux_huff_geo_frmt2(MDB_work_area_type&, const scposn_type&, const Stream_t&,
                                      std::uint16_t, mdb_ual_type_tag&) {
    return Status_t::NotFound;
}

Status_t mdb_init_or_skip_lpl_traversal(MDB_work_area_type&, MDB_upnt_type&, MDB_aux_info_type*,
                                        FilePos_t) {
    return Status_t::NotFound;
}

}  // namespace unt

/*
 * Resets or copies a work area by assigning it as a whole.
 */
#include "UNT/core/work_area.h"

namespace unt {

void MDB_init_work_area(MDB_work_area_type& wa) {
    wa = {};
}

void MDB_copy_work_area(MDB_work_area_type& to, const MDB_work_area_type& from) {
    to = from;
}

}  // namespace unt

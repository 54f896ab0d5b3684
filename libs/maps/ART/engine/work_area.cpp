/*
 * Opens a routing work area on the map's own and turns engine errors into exceptions.
 */
#include "ART/engine/work_area.h"

#include "MPL/exception.h"

namespace art {

void OpenRteNodWorkArea(const mpl::Map_t& map, unt::MDB_rte_nod_wa_type& workArea, bool ownFiles) {
    mpl::MdbCheck(MDB_open_rte_nod_work_area(map.WorkArea(), workArea, ownFiles, ownFiles));
}

}  // namespace art

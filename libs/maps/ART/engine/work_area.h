#pragma once

#include "MPL/map/map.h"
#include "UNT/road/rte_work_area.h"

namespace art {

// Opens the map's routing data. With `ownFiles` they outlast the map, and the engine may close them
// for a while. Throws mpl::MdbException_t.
void OpenRteNodWorkArea(const mpl::Map_t& map, unt::MDB_rte_nod_wa_type& workArea, bool ownFiles);

}  // namespace art

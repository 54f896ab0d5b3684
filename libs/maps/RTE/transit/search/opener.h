#pragma once

#include <cstdint>

#include "RTE/records/hooks.h"

namespace unt {

struct _MDB_multi_nod_wa_type;
struct MDB_rte_goal_type;

// Opens the transit file that covers a map, with MDB_open_multimodal_wa(). NotFound, or Ok without
// an open file, when there is none. `origin` is where the trip begins; null before that is
// known, and when a solution is validated.
using TransitOpener_t = Hook_t<Status_t(const MDB_rte_goal_type* origin, std::uint32_t mapId,
                                        _MDB_multi_nod_wa_type& tables, void* user)>;

// Asks the opener, which may be missing. Ok only with an open file.
Status_t OpenTransitTables(const TransitOpener_t& opener, const MDB_rte_goal_type* origin,
                           std::uint32_t mapId, _MDB_multi_nod_wa_type& tables);

}  // namespace unt

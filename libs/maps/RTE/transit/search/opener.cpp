/*
 * Reduces a missing opener, and one that answers Ok without an open file, to the same NotFound for
 * callers.
 */
#include "RTE/transit/search/opener.h"

#include "RTE/transit/tables/tables.h"

namespace unt {

Status_t OpenTransitTables(const TransitOpener_t& opener, const MDB_rte_goal_type* origin,
                           std::uint32_t mapId, _MDB_multi_nod_wa_type& tables) {
    UNT_TRY(opener ? opener(origin, mapId, tables) : Status_t::NotFound);
    return tables.IsOpen() ? Status_t::Ok : Status_t::NotFound;
}

}  // namespace unt

#pragma once

#include <cstdint>

#include "UNT/core/box.h"
#include "UNT/core/status.h"

namespace unt {

class HostIntf_t;
struct MDB_rte_cfg_type;

// What a toll costs the route's vehicle at its time of departure, from the newest of the host's
// toll databases that covers the place and the date. Fee and currency are as stored.
//
// NotFound when none covers them, with the outputs untouched; and when one does but lacks the toll,
// with a fee of -1. Failure without a date and a time, or for a database that can't be read.
Status_t MDB_dtf_get_fee(HostIntf_t& host, const MDB_rte_cfg_type& request, std::int32_t tollId,
                         const scposn_type& position, std::int32_t& fee, std::int16_t& currency);

}  // namespace unt

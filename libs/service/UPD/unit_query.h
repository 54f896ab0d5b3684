#pragma once

#include <vector>

#include "UPD/unit_update.h"

namespace upd {

class ServerSession_t;

// Asks the update server what the products should run: one answer for each that it knows. Only the
// first region of a product is asked about, so each must have one. Throws what the session throws.
std::vector<UnitFirmwareUpdate_t> GetFirmwareUpdates(ServerSession_t& session,
                                                     const std::vector<UnitProduct_t>& products);

}  // namespace upd

#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "UNT/core/host.h"
#include "UNT/core/work_area.h"

namespace unt {

// Opens the tile `name` in place of what the work area held. `sortName` names its sort file, or is
// empty. Both are without extension, and only their first ten characters count.
//
// Then the search box is the world, the level is the most detailed, and the filters pass all. A
// tile may lack roads, routing and elevation. A failure leaves the work area closed.
Status_t MDB_open(MDB_work_area_type& wa, std::string_view name, std::string_view sortName,
                  HostIntf_t& host);

// Failure when it was not open.
Status_t MDB_close(MDB_work_area_type& wa);

// The standard line types that are roads; zeros end the list.
inline constexpr std::array<std::uint16_t, 32> MDB_rd_line_typs = {
    1, 2, 3, 4, 5, 6, 8, 9, 11, 10, 12, 7, 13, 14, 15, 16, 17, 18, 19, 22, 27, 44, 45, 46, 47, 48};

constexpr const std::array<std::uint16_t, 32>& MDB_get_rd_line_typs() {
    return MDB_rd_line_typs;
}

}  // namespace unt

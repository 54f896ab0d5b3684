#pragma once

#include <cstdint>
#include <span>

#include "UNT/core/box.h"
#include "UNT/core/status.h"

// The postal-code finder of a tile locates codes without the help of streets. One of its records
// stands for several codes, the sub-entries: each adds a suffix to a postal code of the tile.
namespace unt {

struct MDB_work_area_type;

struct FinderEntry_t {
    scposn_type posn{};  // 0,0 in a finder without positions
    std::uint32_t pcode_ndx = 0;
    bool has_label = false;  // roads carry that postal code
};

// `record` is a byte of the finder's section, and sub-entries count from 0. Unless `name` is empty
// it gets the whole code, as a label with these options.
Status_t MDB_get_pcode_fndr_info(MDB_work_area_type& wa, std::uint32_t record,
                                 std::uint32_t subEntry, FinderEntry_t& entry,
                                 std::span<char> name = {}, std::uint32_t options = 0);

}  // namespace unt

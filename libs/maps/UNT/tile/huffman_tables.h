#pragma once

#include <cstdint>

#include "UNT/core/bits/huffman.h"

// The Huffman tables of a tile. Their records lie one after the other in RGN, counted from 0.
// NotFound means that there is no whole record of that number.
namespace unt {

struct MDB_work_area_type;

// `size` and `pos` include the record's length field.
Status_t mdb_get_huffman_rec_info(const MDB_work_area_type& wa, std::uint32_t index,
                                  std::uint32_t& size, FilePos_t& pos);

// The work area keeps the first four records once they are loaded.
Status_t mdb_get_huffman_buffer(MDB_work_area_type& wa, std::uint32_t index, SharedBytes_t& record);

// The table stays good when the tile is closed.
Status_t mdb_get_huffman_tbl(MDB_work_area_type& wa, std::uint32_t index,
                             MDB_huffman_tbl_type& table);

}  // namespace unt

#pragma once

#include <cstdint>

#include "UNT/core/file.h"

namespace unt {

// The routing graph of a tile, its NOD subfile. So far only what the tile's own readers look at.
struct MDB_nod_wa_type {
    File_t nod_file, nod_file2;  // the same file twice, for readers that take turns
    std::uint32_t nod_flags = 0;
    std::uint32_t lnk_ext_flags = 0;

    // The table that tells where each node block lies.
    std::uint32_t blk_lctn_len = 0;
    std::uint16_t blk_lctn_rec_sz = 0;
};

inline void MDB_init_node_work_area(MDB_nod_wa_type& nod) {
    nod = {};
}

// The two share their files.
inline void MDB_copy_node_work_area(MDB_nod_wa_type& to, const MDB_nod_wa_type& from) {
    to = from;
}

}  // namespace unt

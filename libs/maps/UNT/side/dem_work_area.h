#pragma once

#include <cstdint>

#include "UNT/core/file.h"

namespace unt {

// The elevation data of a tile, its DEM subfile. So far only what opening the tile needs.
struct MDB_dem_wa_type {
    File_t dem_file;
    std::uint32_t dem_base = 0;
    std::uint8_t flags = 0;
};

inline void MDB_init_dem_work_area(MDB_dem_wa_type& dem) {
    dem = {};
}

}  // namespace unt

#pragma once

#include <array>
#include <cstdint>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/box.h"
#include "UNT/core/subfile_fields.h"
#include "UNT/side/elevation/jpeg_ls.h"

namespace unt {

// A raster of elevations, cut into tiles that are numbered row by row from the north-west.
struct MDB_dem_layer_info_t {
    std::uint32_t tile_w = 0, tile_h = 0;  // in samples
    std::uint32_t last_w = 0, last_h = 0;  // of the last column and the last row of tiles
    std::uint32_t cols = 0, rows = 0;      // of tiles
    std::uint16_t near = 0;                // by how much a decoded sample may be off
    std::uint16_t ndx_flags = 0;
    std::uint16_t ndx_rec_sz = 0;
    std::uint32_t ndx_ofs = 0, data_ofs = 0;
    MDB_bbox_type box;  // reaches one step beyond the last samples in the east and south
    std::int32_t lat_step = 0, lon_step = 0;
    std::int16_t lowest = 0, highest = 0;  // in the file's unit

    bool HasRaster() const { return ndx_rec_sz != 0; }
    std::uint64_t Width() const { return std::uint64_t{tile_w} * (cols - 1) + last_w; }
    std::uint64_t Height() const { return std::uint64_t{tile_h} * (rows - 1) + last_h; }
    bool SpansGlobe() const { return box.west == gcWestmost && box.east == gcEastmost; }
};

// What the index says of a tile of the raster.
struct DemTile_t {
    std::uint32_t ofs = 0;    // of its stream, from the layer's `data_ofs`
    std::int32_t base = 0;    // added to every sample
    std::uint16_t range = 0;  // the highest sample
    std::uint8_t nodata = 0;  // each bit takes one of the highest samples for a "no data" code

    bool IsFlat() const { return range == 0; }
};

// Where reading stands.
struct DemReadState_t {
    std::uint8_t layer_kind = 0;
    std::uint8_t dem_level = gcLevelCount;  // gcLevelCount stands for none
    SharedBytes_t index;                    // of the layer being read; may be null
    std::uint32_t cache_tile = gcNone;      // the one that `tile` and `decoder` belong to
    DemTile_t tile;
    UTL_jls_expand_type decoder;
};

// The elevation data of a tile, its DEM subfile.
struct MDB_dem_wa_type : DemReadState_t {
    File_t dem_file;
    std::uint32_t dem_base = 0;
    bool dem_in_metres = true;  // or else in feet
    std::uint32_t dem_flags2 = 0;
    std::array<PerLevel_t<MDB_dem_layer_info_t>, 2> layers{};  // by kind and level
};

inline void MDB_init_dem_work_area(MDB_dem_wa_type& dem) {
    dem = {};
}

}  // namespace unt

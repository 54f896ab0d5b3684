#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>

#include "UNT/core/work_area.h"

// The height of the ground, in 1/256 metre. A tile may have a raster for each level, and a second
// kind of raster beside it. Choose one with MDB_dem_init_read(), then ask MDB_dem_get_pnt().
//
// The raster is compressed in small tiles, of which two rows are held at a time. Reading is fastest
// from north to south within a tile.
namespace unt {

inline constexpr std::int32_t gcNoElevation = std::numeric_limits<std::int32_t>::min();

// A place in the raster.
struct mdb_dem_read_struct {
    std::uint32_t tile = 0;
    std::uint32_t x = 0, y = 0;  // column and row in the tile, with 16 bits of fraction
};

// NotFound for a file without layers, or of a version or unit that we don't know.
Status_t mdb_dem_read_header(MDB_work_area_type& wa, bool firstLayerOnly);

// The smallest `memorySize` for the level; 0 when it has no raster.
std::uint32_t MDB_dem_get_min_mem_size(const MDB_work_area_type& wa, std::uint8_t level);

// Chooses the level's raster of the first kind; NotFound when it has none. The work area keeps its
// own memory, and the caller says how much: Full for too little, and with enough the index of the
// tiles is loaded. When that raster is the chosen one already, what is decoded stays.
Status_t MDB_dem_init_read(MDB_work_area_type& wa, std::uint8_t level, std::size_t memorySize,
                           std::uint32_t& memoryUsed);

// Kind 0 or 1, at the chosen level. NotFound when the file has no second kind.
Status_t mdb_dem_switch_lyr_typ(MDB_work_area_type& wa, std::uint8_t kind);

inline void MDB_dem_clr_read(MDB_dem_wa_type& dem) {
    static_cast<DemReadState_t&>(dem) = {};
}

// MDB_dem_get_pnt(), MDB_dem_get_area_elev_range() and mdb_dem_raster_to_geo() answer NotFound when
// no raster is chosen.

// The nearest sample, or a value between the four around the position; gcNoElevation where the
// raster has no data. NotFound outside it. Beyond its last column and row, those are repeated.
Status_t MDB_dem_get_pnt(MDB_work_area_type& wa, const scposn_type& position, bool interpolate,
                         std::int32_t& elevation);

// The highest and lowest elevation of the whole tiles that meet the box, from their index alone.
// NotFound when there are none.
Status_t MDB_dem_get_area_elev_range(const MDB_work_area_type& wa, const MDB_bbox_type& box,
                                     std::int32_t& highest, std::int32_t& lowest);

Status_t mdb_dem_raster_to_geo(const MDB_work_area_type& wa, const mdb_dem_read_struct& place,
                               scposn_type& position);

// A value of the file, in metres or feet, as an elevation.
std::int32_t ElevationOf(const MDB_dem_wa_type& dem, std::int32_t stored);

}  // namespace unt

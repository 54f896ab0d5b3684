#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"

// Each level of a tile is divided into regions, and every feature belongs to one. The work area
// holds one region at a time (RegionState_t).
namespace unt {

// Makes the region current and readies its section cursors, reading only what is not there yet.
// All that a reader of features needs; `wantPieces` asks for `cur_rgn_pieces` too.
Status_t LoadRegionSections(MDB_work_area_type& wa, std::uint16_t region, bool wantPieces);

// Makes the region current, without its section cursors.
Status_t LoadRegion(MDB_work_area_type& wa, std::uint16_t region, bool wantPieces);

Status_t MDB_get_rgn_bbox(MDB_work_area_type& wa, MDB_bbox_type& box, std::uint16_t region);

// Where an offset into the current region's standard data lies in RGN.
inline FilePos_t RegionDataPos(const MDB_work_area_type& wa, std::uint32_t offset) {
    return FilePos_t{wa.rgn_data_ofs} + wa.cur_rgn_ofs + offset;
}

// The single steps of making a region current: mdb_get_rlrec() reads its record,
// mdb_get_aux_lctn_rec() its extended-offsets record, and mdb_get_rrec() its table of sections.
// Failure for a region that the tile lacks; no region is current then.
Status_t mdb_get_rlrec(MDB_work_area_type& wa, std::uint16_t region, bool wantPieces);
Status_t mdb_get_aux_lctn_rec(MDB_work_area_type& wa, std::uint16_t region);
Status_t mdb_get_rrec(MDB_work_area_type& wa);

}  // namespace unt

#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/tile/features/records.h"

// The positions of the current region's features, standard or extended. At the most detailed level
// a tile may refine them by `xres_bits` further bits, which lie apart from the records.
namespace unt {

// Some bytes of RGN.
struct Stream_t {
    FilePos_t pos = 0;
    std::uint32_t size = 0;
};

// Gives the shape as many points as `mode` asks for, and their box.
Status_t DecodeShape(const MDB_work_area_type& wa, const scposn_type& first, Stream_t differences,
                     std::uint8_t dltFlags, std::uint16_t mode, mdb_ual_type_tag& shape);

// Every area and line has a refinement, in the order of the records. Finds the one at the cursor
// and moves the cursor on.
Status_t NextRefinement(const MDB_work_area_type& wa, MDB_finfo_type& cursor, Stream_t& refinement);

// Full when the refinement reaches no point; Failure for an unknown coding.
Status_t RefineShape(const MDB_work_area_type& wa, Stream_t refinement, mdb_ual_type_tag& shape);

// The refinements of points all have one size. `number` counts from 1.
Status_t RefinePoint(const MDB_work_area_type& wa, const MDB_finfo_type& refinements,
                     std::uint32_t number, scposn_type& position);

}  // namespace unt

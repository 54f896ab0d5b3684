#pragma once

#include <cstdint>

#include "UNT/road/links/nearest_line.h"
#include "UNT/tile/features/records.h"

// Where one line comes nearest to a position. Of equally near segments the first counts. `cosLat`
// is that of the position.
namespace unt {

// Looks among the segments whose boxes meet `box`, if that is given. False when there is none.
bool MDB_get_nrst_linfo(const scposn_type& position, std::int32_t cosLat, const MDB_bbox_type* box,
                        const MDB_uline_type& line, MDB_nrst_linfo_type& info);

// Looks among the segments within `radius`. On a one-way line those come first that head less than
// `limit` away from `bearing`; both are angles of which 2^32 are a full turn. The direction of a
// one-way line is left undetermined.
bool MDB_get_nrst_linfo_brg_lmt(const scposn_type& position, std::int32_t bearing,
                                std::int32_t cosLat, std::int32_t radius,
                                const MDB_uline_type& line, MDB_nrst_linfo_type& info,
                                std::int32_t limit);
// MDB_get_nrst_linfo_brg_lmt() with a limit of 135°.
bool MDB_get_nrst_linfo_brg(const scposn_type& position, std::int32_t bearing, std::int32_t cosLat,
                            std::int32_t radius, const MDB_uline_type& line,
                            MDB_nrst_linfo_type& info);

}  // namespace unt

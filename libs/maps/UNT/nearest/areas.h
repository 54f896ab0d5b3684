#pragma once

#include <cstdint>
#include <span>

#include "UNT/core/work_area.h"
#include "UNT/tile/extended/class_fields.h"
#include "UNT/tile/features/records.h"

// The areas of the current level at a position, or near it. `mode` is a shape_mode that asks for
// all points. The area filter holds.
namespace unt {

// By the even-odd rule. An edge through the position itself counts as lying east of it.
bool MDB_pnt_in_polygon(std::span<const scposn_type> points, const MDB_bbox_type& box,
                        const scposn_type& position);

// The areas that contain the position. NotFound at the end, and outside the search box.
Status_t MDB_get_1st_nrst_area(MDB_work_area_type& wa, const scposn_type& position,
                               mdb_ual_type_tag& area, std::uint16_t mode,
                               MDB_aux_info_type* aux = nullptr);
Status_t MDB_get_nxt_nrst_area(MDB_work_area_type& wa, const scposn_type& position,
                               mdb_ual_type_tag& area, std::uint16_t mode,
                               MDB_aux_info_type* aux = nullptr);

// Added to the mode of MDB_get_nrst_areas(): the nearest areas of the search box, nearest first.
inline constexpr std::uint16_t gcByDistance = 0x8000;
// The `cls_kind` of a slot that no area took.
inline constexpr auto gcNoArea = static_cast<ClassKind_t>(0xFF);

// Fills `ids` with the references of the areas that contain the position, and the rest of it with
// gcNone. `aux` may be empty, or else has a slot for each. NotFound when it took none: a failure
// and a cancel only end the search.
Status_t MDB_get_nrst_areas(MDB_work_area_type& wa, const scposn_type& position,
                            mdb_ual_type_tag& area, std::uint16_t mode,
                            std::span<std::uint32_t> ids, std::span<MDB_aux_info_type> aux = {});

// The first area that contains the position, in `area`.
Status_t MDB_get_nrst_area(MDB_work_area_type& wa, const scposn_type& position,
                           mdb_ual_type_tag& area, std::uint16_t mode,
                           MDB_aux_info_type* aux = nullptr);

// The background of the tile under the position, whatever level, box and filter are set.
Status_t MDB_get_nrst_clip_poly(MDB_work_area_type& wa, const scposn_type& position,
                                mdb_ual_type_tag& area, std::uint16_t mode,
                                MDB_aux_info_type* aux = nullptr);

}  // namespace unt

#pragma once

#include <cstdint>

#include "UNT/core/work_area.h"
#include "UNT/tile/extended/class_fields.h"
#include "UNT/tile/features/records.h"

// The records of a region's extended sections.
namespace unt {

// Takes an emptied record whose reference names a feature of the current region, with its pieces
// and sections loaded. NotFound when the section ends before that feature, or the feature is hidden
// or not wanted.
Status_t mdb_aux_get_common(MDB_work_area_type& wa, FeatureKind_t kind, mdb_ual_type_tag& shape,
                            std::uint16_t mode, MDB_aux_info_type* aux);
Status_t mdb_aux_get_pnt(MDB_work_area_type& wa, MDB_upnt_type& point, MDB_aux_info_type* aux);

// Hides a plain building that is lower than the work area asks for.
Status_t mdb_filter_building_by_height(const MDB_work_area_type& wa, const mdb_ual_type_tag& area,
                                       bool& visible);

// A few point types are hidden until `map_func_flags` switches them on.
bool mdb_map_func_is_pnt_enabled(const MDB_work_area_type& wa, std::uint16_t type);

// A stadium can stand for further subtypes, which its external information names. Bit n there, and
// in `ext_info_mode` for the whole tile, means entry n of this table.
inline constexpr std::uint8_t mdb_stadium_poi_flags_type_mappings[] = {0x18, 0x19, 0x1A};

constexpr bool IsStadium(std::uint16_t type, std::uint8_t subtype) {
    return type == 0x10D && subtype == 0x16;
}

// The subtypes, as a set, that bits of a stadium's external information stand for.
std::uint32_t StadiumSubtypes(std::uint32_t bits);

bool mdb_pnt_needs_external_info_check(const MDB_work_area_type& wa, const MDB_upnt_type& point);

// Whether the point passes the filter, by its own type or by one that it stands for.
Status_t mdb_pnt_is_in_filter_with_external_info(const MDB_work_area_type& wa,
                                                 const mpl::Filter_t* filter,
                                                 const MDB_upnt_type& point, bool& visible);

// NotFound, and 0, for a point that states none.
Status_t mdb_pnt_get_confidence(const MDB_work_area_type& wa, const MDB_upnt_type& point,
                                std::uint32_t& confidence);

}  // namespace unt

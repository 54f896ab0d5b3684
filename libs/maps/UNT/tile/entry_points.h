#pragma once

#include <cstdint>
#include <optional>

#include "UNT/core/work_area.h"

// The entrances of a point of interest.
namespace unt {

// What a point's details say of its entrances.
struct EntryPointsPlace_t {
    std::uint8_t flags = 0;     // of the first group
    std::uint8_t location = 0;  // bits 0-2: the bit in the first byte; bit 3: in RGN, not in LBL
    std::uint32_t offset = 0;
};

// An entrance. All but its position and number is delivered as it is stored, without being
// understood.
struct EntryPoint_t {
    std::int32_t lat = 0;
    std::int32_t lon = 0;
    std::uint32_t entry_no = 0;  // from 1
    std::uint32_t ep_ref = 0;
    std::uint8_t ep_cls = 0;
    std::uint8_t ep_ref_kind = 0;
    std::uint8_t ep_ref_kind2 = 0;
    bool lat_bit23_clear = true;
    std::int16_t ep_val16 = 0;
    std::uint8_t ep_val8 = 0;
    std::uint32_t ep_val32 = 0;
};

// The entrance read last, and where the reader stands. The caller sets only `pinfo`.
struct MDB_entry_pnt_sws_type : EntryPoint_t {
    std::optional<EntryPointsPlace_t> pinfo;

    std::uint8_t flags = 0;     // of the group
    std::uint32_t left = 0;     // entries of the group that are not begun
    bool is_continued = false;  // further references of this entry follow
    // In bits from the start of the file: the next entry, its further fields, the next group.
    std::uint64_t pos = 0, xpos = 0, next_grp = 0;
};

// An entrance with several references is delivered once for each, under the same number. NotFound
// after the last; Failure without `pinfo`.
Status_t MDB_get_1st_entry_point(const MDB_work_area_type& wa, MDB_entry_pnt_sws_type& state);
Status_t MDB_get_nxt_entry_point(const MDB_work_area_type& wa, MDB_entry_pnt_sws_type& state);

}  // namespace unt

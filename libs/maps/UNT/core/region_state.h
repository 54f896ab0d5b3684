#pragma once

#include <cstdint>

#include "UNT/core/box.h"
#include "UNT/core/file.h"
#include "UNT/core/status.h"

// Where the feature readers stand. Records are found by walking their section from its start, so
// the work area remembers one region and, for each of its sections, the next record.
namespace unt {

// The cursor of a section. Standard sections count from the start of the region's data, extended
// ones from the region's place in the extended data, refinements from `xres_ofs`.
struct MDB_finfo_type {
    std::uint32_t start = 0;
    std::uint32_t cur = 0;  // the next record
    std::uint16_t size = 0;
    std::uint16_t next_ndx = 1;  // of the record at `cur`

    // How far the cursor has come; right even where `start + size` wraps.
    std::uint32_t Passed() const { return cur - start; }
    bool AtEnd() const { return Passed() >= size; }
    void Rewind() {
        cur = start;
        next_ndx = 1;
    }
};

// Reads on until `readNext` has read record `index`. A reference may be older than the map, so the
// section can end before it.
template <typename ReadNext>
Status_t ScanTo(std::uint16_t index, MDB_finfo_type& section, ReadNext readNext) {
    if (index == 0) {
        return Status_t::NotFound;
    }
    while (section.next_ndx <= index) {
        if (section.AtEnd()) {
            return Status_t::NotFound;
        }
        UNT_TRY(readNext());
    }
    return Status_t::Ok;
}

// A region's share of data that all regions hold one after the other.
struct RegionPiece_t {
    std::uint32_t ofs = 0;
    std::uint32_t sz = 0;
};

// What the extended-offsets table says of a region.
struct RegionPieces_t {
    RegionPiece_t ext_area, ext_line, ext_pnt;
    std::uint32_t rgn_class_mask = 0;
    RegionPiece_t ext_area_xres, ext_line_xres, ext_pnt_xres, area_xres, line_xres, pnt_xres;
    RegionPiece_t pti;  // its first record in the point type index, from 1, and their number
};

// Bits of `cur_rgn_kinds`, in the order in which the sections lie.
namespace rgn_kind {
inline constexpr std::uint8_t gcPoints = 1u << 0;
inline constexpr std::uint8_t gcIndexedPoints = 1u << 1;
inline constexpr std::uint8_t gcLines = 1u << 2;
inline constexpr std::uint8_t gcAreas = 1u << 3;
inline constexpr std::uint8_t gcRoadRefs = 1u << 4;
}  // namespace rgn_kind

// The reader of a region's road references. Offsets count from the start of the region's data.
struct RoadRefReader_t {
    std::uint16_t rr_sect_start = 0;
    std::uint16_t rr_sect_size = 0;

    // The group that is open; none while `rr_cnt` is 0.
    std::uint32_t rr_before = 0;                      // references in earlier groups
    std::uint32_t rr_base = 0;                        // the node block of the group's links
    std::uint16_t rr_n8 = 0, rr_n10 = 0, rr_n16 = 0;  // references of each width
    std::uint32_t rr_cnt = 0;
    std::uint32_t rr_data = 0;
    std::uint32_t rr_grp_end = 0;

    // The reference that was read last.
    std::uint8_t rr_lo = 0;  // the reference's link in its block
    std::uint8_t rr_hi = 0;  // 0: the whole link; k: its k-th stretch between routing nodes
};

enum class Signs_t : std::uint8_t;

// How far the items of a point list have been read.
struct PointListWalk_t {
    FilePos_t body = 0;  // of the list; 0: none
    FilePos_t name_pos = 0, types_pos = 0, lpl_end = 0;
    std::uint64_t step_bit = 0;  // where the step to the next position begins
    std::uint32_t state = 0;
    std::uint32_t count = 0, next_item = 0;
    scposn_type posn{};  // of the item before
    Signs_t lat_signs{}, lon_signs{};
};

struct RegionState_t : RoadRefReader_t {
    std::uint16_t cur_rgn = 0;  // 0: none, and the fields below mean nothing
    std::uint8_t cur_rgn_lvl = 0;
    std::uint8_t cur_rgn_bits = 0;  // 1 to 32
    std::uint8_t xres_bits = 0;
    std::uint32_t cur_rgn_ofs = 0;
    std::uint16_t cur_rgn_size = 0;
    std::uint8_t cur_rgn_kinds = 0;
    bool cur_rgn_last = false;        // of its parent's children
    std::uint16_t cur_rgn_child = 0;  // the first, or 0
    std::int32_t cur_rgn_lat = 0;
    std::int32_t cur_rgn_lon = 0;
    MDB_bbox_type cur_rgn_bbox{};

    bool cur_rgn_ext_read = false;
    RegionPieces_t cur_rgn_pieces;

    std::uint16_t sect_rgn = 0;  // the region to which the cursors belong
    MDB_finfo_type pnt_sect, ipnt_sect, line_sect, area_sect;
    MDB_finfo_type ext_area_sect, ext_line_sect, ext_pnt_sect;
    MDB_finfo_type ext_area_xres, ext_line_xres, ext_pnt_xres, area_xres, line_xres, pnt_xres;
    PointListWalk_t lpl_walk;

    // The position that lies so many units of the level east and north of the region's centre.
    scposn_type FromCentre(std::int16_t east, std::int16_t north) const {
        const auto moved = [this](std::uint32_t centre, std::uint32_t units) {
            return static_cast<std::int32_t>(centre + (units << (32 - cur_rgn_bits)));
        };
        return {moved(cur_rgn_lat, north), moved(cur_rgn_lon, east)};
    }
};

}  // namespace unt

#pragma once

#include <cstdint>

#include "UNT/core/file.h"

// What routing and guidance need to know of a link. Format 1 keeps it in a record that the link
// points to, format 2 in the link's node block.
namespace unt {

struct MDB_ulnk_hdr_type;
struct MDB_work_area_type;

// Some values of a link's kind. A map may state others.
namespace link_kind {
inline constexpr std::uint8_t gcPlain = 0;
inline constexpr std::uint8_t gcRoundabout = 2;
inline constexpr std::uint8_t gcRamp = 3;
inline constexpr std::uint8_t gcFerry = 4;
}  // namespace link_kind

// Each answer is worked out only if its pointer is set. `bothEnds`: the first and the last point
// are nodes. A link without routing data takes its classes from the type of its lines; unless one
// of them is asked for, it is NotFound.
Status_t MDB_get_lnk_rte_info(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                              std::uint8_t* roadClass, std::uint8_t* speedClass,
                              std::uint8_t* kind = nullptr, bool* bothEnds = nullptr,
                              bool* oneWay = nullptr);

// `ri_bN` is bit N of the link record's `lnk_attrs`, and `ri_a2_bN` of its `lnk_attrs2`. Format 1
// has few of them. The functions below tell what they mean; a bit that has neither a function nor a
// comment is passed on without being understood.
struct MDB_lnk_rte_info_ex_wa_t {
    std::uint8_t road_class = 0, spd_class = 0;
    std::uint8_t spd_cat_lmt = 0;  // 7: none
    bool spd_cat_lmt_hi = false;   // it is in miles an hour
    std::uint8_t guid_attrs = 0;   // of the segment that was asked for

    bool ri_b3 = false, ri_b7 = false;
    bool ri_b12 = false, ri_b13 = false, ri_b14 = false;
    bool ri_b20x = false;  // a truck route; the bit as the block means it
    bool ri_b21 = false, ri_b22 = false, ri_b23 = false, ri_b24 = false;
    bool ri_b26 = false;  // urban
    bool ri_b27 = false, ri_b28 = false, ri_b29 = false, ri_b30 = false;
    bool blk_flag3_b6 = false;  // the block states `lnk_attrs2_lo`
    std::uint8_t lnk_attrs2_lo = 0;
    bool ri_a2_b2 = false, ri_a2_b3 = false, ri_a2_b4 = false;

    std::uint32_t prfrd_mask = 0;
    std::uint8_t veh_mod_ndx = 0, act_mrk_ndx = 0, lnk_flags2 = 0, lnk_byte = 0;
    std::uint16_t lnk_class = 0, lnk_extra = 0;
    std::uint32_t popularity_no = 0;

    // The caller's pointers, each of which may be null.
    std::uint8_t* lnk_kind_out = nullptr;
    bool* both_ends_out = nullptr;

    constexpr bool IsOneWay() const { return ri_b3; }
    constexpr bool IsToll() const { return ri_b7; }
    constexpr bool IsTunnel() const { return ri_b12; }
    constexpr bool HasControlledAccess() const { return ri_b13; }
    constexpr bool IsInNoThroughZone() const { return ri_b23; }  // in a map that marks such zones
    constexpr bool AllowsSharpTurns() const { return ri_b24; }
    constexpr bool HasLaneGuidance() const { return ri_a2_b2; }
    constexpr bool IsInAccessGroup() const { return ri_a2_b4; }

    constexpr bool KnowsSurface() const { return blk_flag3_b6; }
    constexpr std::uint8_t SurfaceClass() const { return lnk_attrs2_lo; }
};

Status_t MDB_get_lnk_rte_info_ex2(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                  std::uint16_t segment, MDB_lnk_rte_info_ex_wa_t& info);
inline Status_t MDB_get_lnk_rte_info_ex(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                        MDB_lnk_rte_info_ex_wa_t& info) {
    return MDB_get_lnk_rte_info_ex2(wa, link, 0, info);
}

// The type of the link's first line. A walk over its lines is not disturbed.
Status_t mdb_get_lnk_type(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint16_t& type);

// The speed classes for the two rush hours; the ordinary one in a map that has none.
Status_t MDB_get_lnk_rush_hour_info(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                    std::uint8_t& first, std::uint8_t& second);

// Where the guidance attributes of the link's segments lie, and in which of three forms; kind 0
// when it has none. `hasSigns` may be null.
Status_t MDB_get_seg_guidance_offset(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                                     FilePos_t& pos, std::uint8_t& kind, bool* hasSigns = nullptr);
// 0 for a segment that has none.
Status_t MDB_get_seg_guidance_attrs(const MDB_work_area_type& wa, FilePos_t pos, std::uint8_t kind,
                                    std::uint16_t segment, std::uint8_t& attributes);

}  // namespace unt

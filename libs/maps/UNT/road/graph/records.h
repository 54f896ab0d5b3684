#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "UNT/core/box.h"
#include "UNT/core/file.h"
#include "UNT/core/recent_records.h"

// The routing graph in memory. Its nodes lie in blocks, and a block has a record for each link
// that its nodes use. The ids of nodes and blocks are their places in the node section, shifted
// right.
namespace unt {

inline constexpr std::int32_t gcNoBlock = -1;
inline constexpr std::uint8_t gcNoLinkIndex = 255;

inline constexpr std::uint8_t gcElevationKinds = 3;

// In `blk_flags`: single bits as masks, fields by their first bit.
namespace blk_flag {
inline constexpr std::uint16_t gcLinkClasses = 1 << 11;
inline constexpr std::uint16_t gcOptionMask1 = 1 << 12;
inline constexpr std::uint16_t gcFlags2 = 1 << 15;

inline constexpr unsigned gcLinkIdWidthAt = 2;  // less 8
inline constexpr unsigned gcLinkIdWidthBits = 5;
inline constexpr unsigned gcBackOffsetWidthAt = 7;
inline constexpr unsigned gcBackOffsetWidthBits = 4;
inline constexpr unsigned gcSpeedLimitFormAt = 13;
inline constexpr unsigned gcSpeedLimitFormBits = 2;
}  // namespace blk_flag

// In `blk_flags2`: single bits as masks, fields by their first bit.
namespace blk_flag2 {
inline constexpr std::uint8_t gcPreferredMasks = 1 << 0;
inline constexpr std::uint8_t gcInvertsAttr20 = 1 << 4;  // that bit of each link's `lnk_attrs`
inline constexpr std::uint8_t gcLinkByte = 1 << 5;
inline constexpr std::uint8_t gcOptionMask2 = 1 << 6;
inline constexpr std::uint8_t gcFlags3 = 1 << 7;

inline constexpr unsigned gcPreferredIndexWidthAt = 1;  // less 1
inline constexpr unsigned gcPreferredIndexWidthBits = 3;
}  // namespace blk_flag2

// In `blk_flags3`.
namespace blk_flag3 {
inline constexpr std::uint8_t gcElevation0 = 1 << 2;
inline constexpr std::uint8_t gcElevation1 = 1 << 3;
inline constexpr std::uint8_t gcElevation2 = 1 << 4;
inline constexpr std::uint8_t gcVehicleModifiers = 1 << 5;
inline constexpr std::uint8_t gcLinkAttrs2 = 1 << 6;
inline constexpr std::uint8_t gcTail = 1 << 7;
}  // namespace blk_flag3

// A table of a block whose entries hold a value for some of 16 slots.
struct SlotTable_t {
    std::uint8_t cnt = 0;
    std::uint8_t bits = 0;   // of a value
    std::uint16_t mask = 0;  // the slots that are stored
    std::uint32_t pos = 0;
};

// The header of a node block. Members that end in `_pos` are places in the NOD file.
struct MDB_rte_node_block_type {
    std::int32_t blk_id = gcNoBlock;
    std::uint32_t map_id = 0;
    std::uint32_t blk_ndx = gcNone;  // in the location table, if it was asked for by that
    scposn_type posn{gcUnsetLat, 0};

    std::uint32_t lnk_info_pos = 0, ext_node_pos = 0;
    std::uint8_t lnk_info_cnt = 0, ext_node_cnt = 0;
    std::uint8_t frmt1_attr = 0;  // how many of the links are ferries; only of format 1
    std::uint32_t restr_area_pos = 0, restr_area_len = 0;  // what the block's nodes refer to

    // From here on all is format 2 only.
    std::uint16_t blk_flags = 0;
    std::uint8_t blk_flags2 = 0, blk_flags3 = 0;

    std::uint32_t lnk_type_pos = 0, lnk_class_pos = 0;
    std::uint8_t lnk_type_cnt = 0, lnk_class_cnt = 0;

    // How the link records are packed. The masks tell which optional bits they have.
    std::uint16_t lnk_info_bits = 0;
    std::uint32_t lnk_base = 0;  // of relative link ids
    std::uint8_t lnk_opt_mask1 = 0, lnk_opt_mask2 = 0, blk_attr3 = 0;
    bool blk_bool2 = false, blk_bool4 = false;

    bool blk_bool1 = false;
    bool blk_restr_flag = false;  // the restrictions of the whole block have a flag byte
    std::uint32_t blk_restr_pos = 0, blk_restr_len = 0;

    std::uint16_t prfrd_cnt = 0, prfrd_bits = 0;
    std::uint32_t prfrd_present_mask = 0, prfrd_pos = 0;
    SlotTable_t veh_mod{}, act_mrk{};

    // By kind.
    std::array<std::int16_t, gcElevationKinds> elev_base = {gcUnknownElevation, gcUnknownElevation,
                                                            gcUnknownElevation};

    constexpr bool LinksHaveExtra() const { return blk_bool2; }       // that is, `lnk_extra`
    constexpr bool LinksHavePopularity() const { return blk_bool4; }  // `popularity_no`
    constexpr bool LinkRestrictionsHaveFlags() const { return blk_bool1; }
};

// In a node's `flags`.
namespace node_flag {
inline constexpr std::uint8_t gcOnEdge = 1 << 3;  // of its map
inline constexpr std::uint8_t gcRestrictions = 1 << 4;
// Format 1.
inline constexpr std::uint8_t gcHighestLevel = 0b111;
// Format 2.
inline constexpr std::uint8_t gcExtraPrecision = 1 << 3;
inline constexpr std::uint8_t gcCompactList = 1 << 5;  // otherwise the relative encoding
inline constexpr std::uint8_t gcWideTargets = 1 << 6;  // its neighbours may lie in other blocks
inline constexpr std::uint8_t gcExtendedInfo = 1 << 7;
}  // namespace node_flag

struct MDB_rte_node_info_type {
    std::uint32_t node_id = gcNone;
    std::uint32_t map_id = 0;
    scposn_type posn{};
    scposn_type posn_rounded{};  // to the map's resolution
    std::int32_t blk_id = gcNoBlock;
    std::uint8_t flags = 0;
    std::uint8_t frmt1_n1 = 0;  // how far behind the node its block's header lies
    std::uint8_t hdr_len = 0;   // bytes before its adjacencies; 0: it has none

    constexpr bool Has(std::uint8_t flag) const { return (flags & flag) != 0; }
    constexpr bool HasRestrictions() const { return Has(node_flag::gcRestrictions); }
};

// What a block knows of a link, in both formats.
struct MDB_rte_link_info_frmt2_type {
    std::uint32_t map_id = 0;
    std::int32_t blk_id = gcNoBlock;
    std::uint32_t lnk_id = gcNone;  // in the NET file
    std::uint32_t lnk_attrs = 0, lnk_attrs2 = 0;
    std::uint32_t lnk_other_node = 0;  // where a link with a relative id starts
    std::uint32_t prfrd_mask = 0;
    std::uint32_t popularity_no = 0;
    std::uint16_t lnk_class = 0;  // a bit for each access class; set: closed
    std::uint16_t lnk_extra = 0;
    std::uint8_t lnk_ndx = gcNoLinkIndex;           // in the block
    std::uint8_t veh_mod_ndx = 0, act_mrk_ndx = 0;  // from 1; 0: none
    std::uint8_t lnk_flags2 = 0;
    std::uint8_t lnk_byte = 0;
};

// The nodes of a format-2 block lie from `first` to `last`, in bytes from the section's start.
struct BlockLocation_t {
    FilePos_t first = 0, last = 0;
    std::uint32_t ndx = 0;
    std::int32_t blk_id = gcNoBlock;
};

// The link records of a format-2 block from `first` to before `end` have this type.
struct LinkTypeRun_t {
    std::int32_t blk_id = gcNoBlock;
    std::uint8_t type = 0;
    std::uint8_t first = 0, end = 0;
};

// Records of one kind in the caller's memory.
template <typename Record>
struct CountedCache_t : RecentRecords_t<std::span<Record>> {
    CacheCounts_t counts;

    // Fills `record` from the first that matches, or else by `read(record)`, which answers a
    // status. What could not be read is neither kept nor counted.
    Status_t Get(const auto& matches, Record& record, const auto& read) {
        if (const Record* kept = this->Find(matches)) {
            ++counts.hits;
            record = *kept;
            return Status_t::Ok;
        }
        UNT_TRY(read(record));
        counts.misses += this->records.empty() ? 0 : 1;
        this->Add(record);
        return Status_t::Ok;
    }
};

// What a search keeps of all its maps, told apart by their ids. Give each part its `records`, or
// none to switch it off.
struct MDB_rte_adj_link_cache_type {
    CountedCache_t<MDB_rte_node_block_type> blocks;
    CountedCache_t<MDB_rte_link_info_frmt2_type> links;
    CountedCache_t<MDB_rte_node_info_type> nodes;
};

}  // namespace unt

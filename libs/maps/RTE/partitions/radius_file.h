#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "RTE/partitions/partition_file.h"
#include "RTE/partitions/recent_cache.h"

// A radius file (RLR) tells for each partition how far a search that begins there must go before it
// may leave each routing level. It has two variants of these radii, for both directions.
namespace unt {

struct rlr_header_type {
    FilePos_t radii_pos = 0;
    std::uint32_t record_size = 0;  // of a partition
    // The levels that are stored. Those below have the radius 0, and those above no limit.
    std::uint8_t first_level = 0, level_limit = 0;
    std::uint8_t radius_bits = 0;
};

struct RadiiKey_t {
    std::uint32_t partition = 0;
    std::uint8_t variant = 0;
    SearchDirection_t direction = SearchDirection_t::Forward;

    friend bool operator==(const RadiiKey_t&, const RadiiKey_t&) = default;
};

struct MDB_rlr_wa_type : PartitionFile_t {
    rlr_header_type header;
    RecentCache_t<RadiiKey_t, LevelRadii_t> cache;
    CacheCounts_t cache_counts;
};

// Only for a work area that is not open.
inline void MDB_rlr_init_work_area(MDB_rlr_wa_type& wa) {
    wa = {};
}

// Opens the first file that serves the trip, passing over those of an old version. NotFound when
// there is none. After a failure the work area is closed.
Status_t MDB_rlr_open_work_area(HostIntf_t& host, const Trip_t& trip, MDB_rlr_wa_type& wa);
Status_t MDB_rlr_open_work_area_from_sid(HostIntf_t& host, SidHandle_t handle, MDB_rlr_wa_type& wa);
Status_t MDB_rlr_close_work_area(MDB_rlr_wa_type& wa);

// Lets an open work area keep `capacity` sets of radii at the start of `memory`, which is aligned
// to four bytes. `size` tells how much that takes, also when the answer is Full.
Status_t MDB_rlr_create_cache(MDB_rlr_wa_type& wa, std::span<std::byte> memory,
                              std::uint16_t capacity, std::size_t& size);

// Outside the tree the radii are unlimited. A variant other than 0 or 1 is a Failure.
Status_t MDB_rlr_get_radii_for_partition(MDB_rlr_wa_type& wa, std::uint32_t partition,
                                         std::uint8_t variant, SearchDirection_t direction,
                                         LevelRadii_t& radii);
Status_t MDB_rlr_get_radii_for_point(MDB_rlr_wa_type& wa, const scposn_type& position,
                                     std::uint8_t variant, SearchDirection_t direction,
                                     LevelRadii_t& radii);
// For each level the largest radius among the partitions that meet the area.
Status_t MDB_rlr_get_radii_for_bbox(MDB_rlr_wa_type& wa, const MDB_bbox_type& area,
                                    std::uint8_t variant, SearchDirection_t direction,
                                    LevelRadii_t& radii);

}  // namespace unt

#pragma once

#include <cstdint>

#include "RTE/partitions/partition_file.h"
#include "RTE/partitions/recent_cache.h"

// A cost file (PPD) tells the least that it costs to get from one partition into another. The
// search takes that where it is more than its own estimate.
//
// Costs are read from the file when they are asked for. To or from gcNoPartition they are 0.
namespace unt {

inline constexpr std::uint32_t gcNoConnection = 0xFFFFFFFF;

// The matrix of costs is cut into square blocks. A block is a base, and then what each of its costs
// is more than that, row by row.
struct MDB_ppd_header_type {
    FilePos_t matrix_pos = 0;
    std::uint32_t block_side = 0;
    std::uint32_t block_size = 0;  // bytes
    std::uint8_t base_bytes = 0;
    std::uint8_t cost_bits = 0;
};

struct PartitionPair_t {
    std::uint32_t from = 0, to = 0;

    friend bool operator==(const PartitionPair_t&, const PartitionPair_t&) = default;
};

struct MDB_ppd_wa_type : PartitionFile_t {
    MDB_ppd_header_type header;
    RecentCache_t<PartitionPair_t, std::uint32_t> cache;  // give it records after opening
    std::uint32_t start_partition = gcNoPartition, goal_partition = gcNoPartition;
};

// Only for a work area that is not open.
inline void MDB_init_ppd_wa(MDB_ppd_wa_type& wa) {
    wa = {};
}

// Opens the file with the smallest area, the first of equals, among those that serve the trip and
// whose header can be read. NotFound when there is none. After a failure the work area is closed.
Status_t MDB_ppd_open_work_area(HostIntf_t& host, const Trip_t& trip, MDB_ppd_wa_type& wa);
Status_t MDB_close_ppd_wa(MDB_ppd_wa_type& wa);

// Borrows one file for a closed work area, without loading its tree.
Status_t MDB_read_ppd_header(HostIntf_t& host, SidHandle_t handle, MDB_ppd_wa_type& wa);

inline std::uint32_t MDB_ppd_find_partition(const MDB_ppd_wa_type& wa,
                                            const scposn_type& position) {
    return MDB_ntp_get_partition_from_point(wa.tree, position);
}

// The cost may be gcNoConnection. `counts` may be null.
Status_t MDB_ppd_get_cost(const MDB_ppd_wa_type& wa, std::uint32_t from, std::uint32_t to,
                          std::uint32_t& cost);
Status_t MDB_ppd_get_cost_from_cache(MDB_ppd_wa_type& wa, std::uint32_t from, std::uint32_t to,
                                     CacheCounts_t* counts, std::uint32_t& cost);
// The cost from the position to the trip's goal, or for the backward search from its start to the
// position.
Status_t MDB_ppd_get_cost_to_goal(MDB_ppd_wa_type& wa, const scposn_type& position,
                                  SearchDirection_t direction, CacheCounts_t* counts,
                                  std::uint32_t& cost);

}  // namespace unt

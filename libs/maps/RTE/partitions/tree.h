#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "UNT/core/box.h"
#include "UNT/core/file.h"

// Cuts an area into partitions, by splitting it again and again at a latitude or a longitude.
namespace unt {

// For a place outside the tree.
inline constexpr std::uint32_t gcNoPartition = 0xFFFFFFFF;

// What the header of a file says about its tree.
struct StoredTree_t {
    MDB_bbox_type area;
    std::uint32_t partition_count = 0;
    std::uint32_t coding = 0;
    std::uint32_t node_count = 0;
    FilePos_t pos = 0;
};

struct PartitionTree_t {
    enum class Kind_t : std::uint8_t { Leaf = 0, LatitudeSplit = 1, LongitudeSplit = 2 };

    struct Node_t {
        Kind_t kind = Kind_t::Leaf;
        std::int32_t split = 0;  // belongs to the upper side
        std::uint32_t partition = gcNoPartition;
    };

    MDB_bbox_type area;
    // Node i has its south or west side at 2i + 1 and the other at 2i + 2. Every split has both.
    std::vector<Node_t> nodes;
};

// A failure leaves the tree empty. A leaf that names no stored partition lies outside the tree.
Status_t MDB_npt_load_tree(const File_t& file, const StoredTree_t& stored, PartitionTree_t& tree);

std::uint32_t MDB_ntp_get_partition_from_point(const PartitionTree_t& tree,
                                               const scposn_type& position);

// NotFound when no leaf names it.
Status_t MDB_npt_get_bbox_for_partition(const PartitionTree_t& tree, std::uint32_t partition,
                                        MDB_bbox_type& box);

// The walk over the partitions that meet an area. It ends with NotFound.
struct PartitionWalk_t {
    const PartitionTree_t* tree = nullptr;  // null at the end
    MDB_bbox_type area;
    std::size_t leaf = 0;
};

Status_t MDB_npt_get_1st_bbox_partition(PartitionWalk_t& walk, const PartitionTree_t& tree,
                                        const MDB_bbox_type& area, std::uint32_t& partition);
Status_t MDB_npt_get_next_bbox_partition(PartitionWalk_t& walk, std::uint32_t& partition);

// Calls `visit` with each partition that meets the area, until it answers another status than Ok.
Status_t ForEachPartitionIn(const PartitionTree_t& tree, const MDB_bbox_type& area,
                            const auto& visit) {
    PartitionWalk_t walk;
    std::uint32_t partition = 0;
    Status_t status = MDB_npt_get_1st_bbox_partition(walk, tree, area, partition);
    for (; status == Status_t::Ok; status = MDB_npt_get_next_bbox_partition(walk, partition)) {
        UNT_TRY(visit(partition));
    }
    return Status_t::Ok;
}

}  // namespace unt

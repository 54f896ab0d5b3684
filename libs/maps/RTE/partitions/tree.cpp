#include "RTE/partitions/tree.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

using Kind_t = PartitionTree_t::Kind_t;
using Node_t = PartitionTree_t::Node_t;

constexpr std::int32_t gcSemicirclesPerSplitUnit = 16;

constexpr std::size_t Lower(std::size_t node) {
    return 2 * node + 1;
}
constexpr std::size_t Upper(std::size_t node) {
    return 2 * node + 2;
}
constexpr std::size_t Parent(std::size_t node) {
    return (node - 1) / 2;
}
constexpr bool IsLower(std::size_t node) {
    return node % 2 == 1;
}

// The nodes are stored depth first, the lower side first. Each begins with a header:
//
//     bits 0-1  its kind
//     bits 2-4  of a split: n, for a signed value of 4n + 4 bits
//     bit  5    of a split: behind the value come a size and that many bytes, which we don't know
//
// A leaf goes on with its partition, unless that is its place among the nodes of its depth.
struct Loader_t {
    // A stored split is the difference to the nearest one of its kind above it.
    struct Splits_t {
        std::int32_t lat = 0;
        std::int32_t lon = 0;
    };

    const StoredTree_t& stored;
    mdb_fbitbuf_tag_type reader{};
    std::vector<Node_t> nodes{};

    unsigned HeaderBits() const { return Bits(stored.coding, 0, 3) + 1; }
    unsigned PartitionBits() const { return Bits(stored.coding, 3, 3) * 4; }

    // The index doubles with each level, so this goes no deeper than 32.
    Status_t ReadSubtree(std::size_t index, Splits_t above) {
        if (index >= nodes.size()) {
            return Status_t::Failure;
        }
        std::uint32_t header = 0;
        UNT_TRY(mdb_fbitbuf_fetch(reader, header, HeaderBits()));
        const auto kind = static_cast<Kind_t>(Bits(header, 0, 2));
        if (kind == Kind_t::Leaf) {
            return ReadLeaf(index);
        }
        if (kind > Kind_t::LongitudeSplit) {
            return Status_t::Failure;
        }
        std::int32_t& split = kind == Kind_t::LatitudeSplit ? above.lat : above.lon;
        UNT_TRY(AddDifference(header, split));
        nodes[index] = {kind, split * gcSemicirclesPerSplitUnit};
        UNT_TRY(ReadSubtree(Lower(index), above));
        return ReadSubtree(Upper(index), above);
    }

    Status_t ReadLeaf(std::size_t index) {
        auto partition = static_cast<std::uint32_t>(index + 1 - std::bit_floor(index + 1));
        if (PartitionBits() != 0) {
            UNT_TRY(mdb_fbitbuf_fetch(reader, partition, PartitionBits()));
        }
        nodes[index].partition = partition < stored.partition_count ? partition : gcNoPartition;
        return Status_t::Ok;
    }

    Status_t AddDifference(std::uint32_t header, std::int32_t& split) {
        const unsigned width = Bits(header, 2, 3) * 4 + 4;
        std::uint32_t difference = 0;
        UNT_TRY(mdb_fbitbuf_fetch(reader, difference, width));
        split += SignExtended(difference, width);
        if (!Bit(header, 5)) {
            return Status_t::Ok;
        }
        std::uint32_t size = 0;
        UNT_TRY(mdb_fbitbuf_get_var_sz(reader, size));
        return mdb_fbitbuf_seek_bit_pos(reader,
                                        mdb_fbitbuf_tell_bit_pos(reader) + std::uint64_t{size} * 8);
    }
};

MDB_bbox_type BoxOf(const PartitionTree_t& tree, std::size_t node) {
    MDB_bbox_type box = tree.area;
    // Counted from 1, a node's number spells the way to it: a bit for each side taken.
    for (int below = std::bit_width(node + 1) - 1; below > 0; --below) {
        const std::size_t side = ((node + 1) >> (below - 1)) - 1;
        const Node_t& split = tree.nodes[Parent(side)];
        if (split.kind == Kind_t::LatitudeSplit) {
            (IsLower(side) ? box.north : box.south) = split.split;
        } else {
            (IsLower(side) ? box.east : box.west) = split.split;
        }
    }
    return box;
}

bool CrossesDateLine(const MDB_bbox_type& area) {
    return area.west > area.east;
}

// Whether the area reaches the side of its parent's split that the node is on.
bool Reaches(const PartitionWalk_t& walk, std::size_t node) {
    const Node_t& split = walk.tree->nodes[Parent(node)];
    const MDB_bbox_type& area = walk.area;
    if (split.kind == Kind_t::LatitudeSplit) {
        return IsLower(node) ? area.south < split.split : area.north >= split.split;
    }
    if (CrossesDateLine(area)) {
        return MDB_bbxs_ovrlp(area, BoxOf(*walk.tree, node));
    }
    return IsLower(node) ? area.west < split.split : area.east >= split.split;
}

void GoDownFrom(PartitionWalk_t& walk, std::size_t node) {
    while (walk.tree->nodes[node].kind != Kind_t::Leaf) {
        node = Reaches(walk, Lower(node)) ? Lower(node) : Upper(node);
    }
    walk.leaf = node;
}

void GoToNextLeaf(PartitionWalk_t& walk) {
    for (std::size_t node = walk.leaf; node != 0; node = Parent(node)) {
        if (IsLower(node) && Reaches(walk, node + 1)) {
            return GoDownFrom(walk, node + 1);
        }
    }
    walk.tree = nullptr;
}

// That of the present leaf, or of the next one that has one.
Status_t FindPartition(PartitionWalk_t& walk, std::uint32_t& partition) {
    for (; walk.tree != nullptr; GoToNextLeaf(walk)) {
        partition = walk.tree->nodes[walk.leaf].partition;
        if (partition != gcNoPartition) {
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

}  // namespace

Status_t MDB_npt_load_tree(const File_t& file, const StoredTree_t& stored, PartitionTree_t& tree) {
    tree = {};
    Loader_t loader{stored};
    // A lopsided tree has many empty places, which take no room in the file.
    constexpr std::uint32_t cMostEmptyPlaces = 1 << 16;
    const std::uint64_t leastNodes =
        stored.node_count - std::min(stored.node_count, cMostEmptyPlaces);
    const std::uint64_t leastBytes = leastNodes * loader.HeaderBits() / 8;
    if (stored.partition_count == 0 || !file.Holds(stored.pos, leastBytes)) {
        return Status_t::Failure;
    }
    UNT_TRY(mdb_fbitbuf_init(file, stored.pos, 0, loader.reader));
    loader.nodes.resize(stored.node_count);
    UNT_TRY(loader.ReadSubtree(0, {}));
    tree = {stored.area, std::move(loader.nodes)};
    return Status_t::Ok;
}

std::uint32_t MDB_ntp_get_partition_from_point(const PartitionTree_t& tree,
                                               const scposn_type& position) {
    if (tree.nodes.empty() || !MDB_pnt_in_bbx(tree.area, position)) {
        return gcNoPartition;
    }
    std::size_t index = 0;
    while (tree.nodes[index].kind != Kind_t::Leaf) {
        const Node_t& node = tree.nodes[index];
        const std::int32_t value = node.kind == Kind_t::LatitudeSplit ? position.lat : position.lon;
        index = value >= node.split ? Upper(index) : Lower(index);
    }
    return tree.nodes[index].partition;
}

Status_t MDB_npt_get_bbox_for_partition(const PartitionTree_t& tree, std::uint32_t partition,
                                        MDB_bbox_type& box) {
    const auto& nodes = tree.nodes;
    // Most trees are full, with their leaves in order in the second half.
    std::size_t leaf = nodes.size() / 2 + partition;
    if (leaf >= nodes.size() || nodes[leaf].partition != partition) {
        leaf = std::ranges::find(nodes, partition, &Node_t::partition) - nodes.begin();
    }
    if (leaf == nodes.size() || partition == gcNoPartition) {
        return Status_t::NotFound;
    }
    box = BoxOf(tree, leaf);
    return Status_t::Ok;
}

Status_t MDB_npt_get_1st_bbox_partition(PartitionWalk_t& walk, const PartitionTree_t& tree,
                                        const MDB_bbox_type& area, std::uint32_t& partition) {
    walk = {};
    if (!tree.nodes.empty() && MDB_bbxs_ovrlp(area, tree.area)) {
        walk = {&tree, area};
        GoDownFrom(walk, 0);
    }
    return FindPartition(walk, partition);
}

Status_t MDB_npt_get_next_bbox_partition(PartitionWalk_t& walk, std::uint32_t& partition) {
    if (walk.tree != nullptr) {
        GoToNextLeaf(walk);
    }
    return FindPartition(walk, partition);
}

}  // namespace unt

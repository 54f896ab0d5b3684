#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "RTE/records/work_area.h"
#include "UNT/road/rte_work_area.h"

// The restrictions on a path that is given as neighbouring nodes, in the order of travel. Only
// those are looked at that begin at one end of it, the anchor. All of these call the map cache.
namespace unt {

struct PathVerdict_t {
    bool restricted = false;
    std::uint32_t cost = 0;  // of the dearest restriction that does not forbid
};

// Looks at the path of the nodes from index `first` to `last`, at most 32. The anchor is at
// `first`, which may be the higher index. With `nodeOfInterest`, only restrictions that pass
// through that node have a cost.
Status_t rte_is_path_restricted(RTE_wa_type& wa, std::span<const std::uint32_t> nodeIds,
                                std::size_t first, std::size_t last, bool skipSingleLinks,
                                PathVerdict_t& verdict, std::uint32_t nodeOfInterest = gcNone);

struct PathNode_t {
    std::uint32_t map_id = 0;
    std::uint32_t node = gcNone;  // the map's own

    friend bool operator==(const PathNode_t&, const PathNode_t&) = default;
};

struct PathQuery_t {
    std::span<const PathNode_t> nodes;  // at least two
    bool forward = true;                // the anchor is the first node, or else the last
    bool skip_single_links = false;     // restrictions of two nodes don't count
    // Two indexes: one that a restriction must pass through to have a cost, and one that it must
    // have among its nodes to count at all.
    std::optional<std::size_t> of_interest{}, required{};
    scposn_type destination{};
    const RTE_position_factor_type* factor = nullptr;
};

// Looks at a path outside a search, so `wa` may be null. The cost is in seconds.
Status_t RTE_is_generic_path_restricted(const PathQuery_t& query, const MDB_rte_cfg_type& cfg,
                                        RTE_wa_type* wa, MapLookup_t lookup, void* user,
                                        PathVerdict_t& verdict);

// Whether the stretch from `previous` to `node` is one of a group that is priced together.
Status_t RTE_is_seg_in_restr_group(RTE_wa_type& wa, std::int16_t mapIndex, std::uint32_t node,
                                   std::uint32_t previous, std::uint32_t link, bool& inGroup);

}  // namespace unt

#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "RTE/guide/maneuver.h"
#include "RTE/records/work_area.h"
#include "RTE/restrictions/node_site.h"
#include "UNT/core/work_area.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/links/link_header.h"

namespace unt::guide {

using Adj_t = MDB_adj_node_info_type;
using Adjs_t = std::span<const Adj_t>;

// The attributes of a link's segments that guidance heeds.
inline constexpr std::uint8_t gcConnector = 1 << 0;  // it lies inside a junction
inline constexpr std::uint8_t gcKeepSegment = 1 << 4;
inline constexpr std::uint8_t gcCueSegment = 1 << 6;
inline constexpr std::uint8_t gcGuidanceMask = gcConnector | gcKeepSegment | gcCueSegment;

// A link by which a node is reached or left.
struct _guidance_link_info_type {
    std::uint32_t link_id = gcNone;
    std::uint32_t name = 0;
    bool direction = false;
    std::uint8_t kind = 0, speed_class = 0, road_class = 0;
    std::uint8_t guidance = 0;  // of its segment at the node
    bool is_tunnel = false;     // whose beginning and end are announced
    bool is_toll = false, is_carriageway = false, allows_sharp_turns = false;
    bool has_sign = false;
    bool ends_are_nodes = false;

    bool IsNamed() const { return name != 0 && name != gcNone; }
    bool IsRamp() const { return kind == link_kind::gcRamp; }
    bool IsRoundabout() const { return kind == link_kind::gcRoundabout; }
};

using Link_t = _guidance_link_info_type;

// At a node on the edge of its map, a road of a neighbouring one that begins there too. What the
// neighbour calls its links, nodes and names means nothing here, so `adj` has no node, and a link
// from gcFirstLinkBeyond on that stands for the road while the node is the current one. `link` has
// the name that this map would give it.
struct RoadBeyond_t {
    std::uint32_t map_id, link_id;  // its own
    Adj_t adj;
    Link_t link;
};

inline constexpr std::uint32_t gcFirstLinkBeyond = 1 << 24;

// What the maneuver pass has open: one map, and one of its nodes.
struct rte_maneuver_wa_type {
    struct ReadLink_t {
        MDB_ulnk_hdr_type header;
        Link_t link;
    };

    explicit rte_maneuver_wa_type(RTE_wa_type& itsSearch)
        : search(itsSearch), cfg(*itsSearch.cfg) {}

    RTE_wa_type& search;
    const MDB_rte_cfg_type& cfg;
    MDB_work_area_type own_tile, jump_tile;
    MDB_work_area_type* tile = nullptr;  // its own, or the search's base map
    MDB_rte_nod_wa_type map;             // a copy, which calls to the map cache leave alone
    RecentRecords_t<std::array<ReadLink_t, 4>> links;

    NodeSite_t site;
    std::array<Adj_t, gcMaxAdjacencies> adjs;
    std::uint8_t adj_count = 0;
    bool adjs_valid = false;
    std::optional<std::vector<RoadBeyond_t>> beyond;  // once they were asked for

    Adjs_t Adjs() const { return std::span(adjs).first(adj_count); }
    bool IsPedestrian() const { return cfg.vehicle_type == vehicle::gcPedestrian; }
    bool DrivesOnLeft() const { return map.nod_wa.HasFlag(graph_flag::gcDrivesOnLeft); }
    bool IsBaseMap(std::uint32_t mapId) const;
};

// Failure for a map that the search does not know.
Status_t open_maneuver_map(rte_maneuver_wa_type& mwa, std::uint32_t mapId);
// Makes a node of the open map the current one.
Status_t get_maneuver_adj(rte_maneuver_wa_type& mwa, std::uint32_t node);
// Opens the map of a route's node, and makes the node the current one.
Status_t GoTo(rte_maneuver_wa_type& mwa, const Node_t& node);

// The roads beyond the border at the current node. A neighbouring map that is missing or damaged
// has none.
std::span<const RoadBeyond_t> RoadsBeyond(rte_maneuver_wa_type& mwa);
// All roads that begin at the current node.
std::vector<Adj_t> AllAdjs(rte_maneuver_wa_type& mwa);

// Gives a node of the open map its elevation, if the search reads those and the map has it.
Status_t ReadElevation(const rte_maneuver_wa_type& mwa, Node_t& node);

// Describes a link of the open map. For gcNone it is a link without any attributes. It leaves
// `guidance` and `has_sign` clear. `header` may be null.
Status_t DescribeLink(rte_maneuver_wa_type& mwa, std::uint32_t id, bool direction, Link_t& link,
                      MDB_ulnk_hdr_type* header = nullptr);

// Null when there is none.
const Adj_t* FindAdjacency(Adjs_t adjs, std::uint32_t link, bool direction);
bool MayEnter(const MDB_rte_cfg_type& cfg, const Adj_t& adj);

// What a link tells of the stretch between two of its nodes.
struct SegmentGuidance_t {
    bool has_sign = false;
    std::uint16_t point = 0xFFFF, next_point = 0xFFFF;  // segment points of the two
    std::uint8_t at_node = 0, at_next = 0;              // attributes
};

Status_t is_guidance_seg(MDB_work_area_type& tile, MDB_ulnk_hdr_type& link, std::uint32_t node,
                         std::uint32_t next, std::uint8_t mask, SegmentGuidance_t& found);
Status_t get_guidance_seg(MDB_work_area_type& tile, std::uint32_t node, std::uint32_t farNode,
                          std::uint32_t linkId, std::uint8_t mask, std::uint8_t& attributes);

}  // namespace unt::guide

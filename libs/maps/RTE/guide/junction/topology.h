#pragma once

#include <optional>
#include <vector>

#include "RTE/guide/junction/work_area.h"
#include "RTE/guide/route_editor.h"

namespace unt::guide {

// The competitors on one side of the route's branch.
struct Side_t {
    std::uint8_t all = 0, ramps = 0, roundabouts = 0;
    bool goes_farther = false;  // another branch lies beyond, too far off to compete

    bool IsTaken() const { return all > 0 || goes_farther; }
};

// What a junction looks like from the route. "Other" branches may be entered, and are neither the
// arriving nor the leaving one. A competitor is one that a driver could take for the route's.
struct rte_topology_type {
    Adj_t straightest_branch{}, arriving_branch{}, leaving_branch{};
    std::uint32_t node_id = gcNone;
    std::uint32_t closest_competitor_node = gcNone,
                  closest_competitor_link = gcNone;  // to straight ahead
    std::uint8_t closest_competitor_road_type = 0, closest_competitor_deviation = 128;
    std::optional<std::uint8_t> closest_competitor_guidance{};  // of a road of another map
    bool arriving_found = false;
    bool has_alternative = false;  // there is a `straightest_branch`, which may be the route's
    bool no_other_entry = false, others_restricted = false;
    bool route_is_straightest = false, route_left_of_straightest = false,
         route_right_of_straightest = false;
    bool ramp_fork = false;         // all but the arriving branch are ramps
    bool is_t_junction = false;     // of divided roads; only with natural guidance
    std::uint8_t tie_count = 0;     // branches as straight as the straightest
    int lead = 128;                 // by how much the route goes straighter on than all others
    bool others_keep_name = false;  // another branch has the name of the arriving road
    std::uint8_t max_speed_category = 0, max_road_class = 0, min_road_class = 5;  // of the others
    std::uint8_t max_near_road_class = 0;
    std::uint8_t adjacency_count = 0;
    std::uint8_t branch_count = 0, enterable_count = 0;  // without the arriving one
    std::uint8_t ahead_count = 0, ahead_near_count = 0, ahead_wide_count = 0;
    std::uint8_t ramp_fork_count = 0;
    Side_t left{}, right{}, same_bearing{};
    std::uint8_t competitors = 0, ramp_competitors = 0, same_name_competitors = 0;
    std::uint8_t access_competitors = 0;  // carpool lanes

    // What restrictions say.
    bool forced = false, suppressed = false, toll_booth = false, span = false;
    std::uint8_t span_code = 0;
    std::uint32_t span_end = 0;  // the index of its last node

    // The keep away from the competitors, if they are all on one side.
    std::optional<Code_t> KeepAway() const {
        if (competitors > 0 && competitors == left.all && !right.goes_farther) {
            return KeepRight;
        }
        return competitors > 0 && competitors == right.all && !left.goes_farther
                   ? std::optional(KeepLeft)
                   : std::nullopt;
    }
};

struct has_lane_info_check_tag_type {
    bool matched = false;
    std::uint32_t further_nodes = 0;
};

// The passage through a node of the open map. Without a route, only those restrictions count that
// need none.
struct Passage_t {
    std::uint32_t node = gcNone;
    std::uint8_t turn = 0;
    Link_t arriving{}, leaving{};
    const RouteEditor_t* route = nullptr;
    std::size_t index = 0;
    bool natural_guidance = false;
};

// What a junction's restrictions give beside the topology.
struct Annotations_t {
    struct Landmark_t {
        GuidanceCue_t cue;
        std::uint32_t further_nodes;
    };

    has_lane_info_check_tag_type lanes;
    std::uint8_t junction_feature = 0;
    std::vector<Landmark_t> landmarks;
};

Status_t get_maneuver_topology(rte_maneuver_wa_type& mwa, const Passage_t& passage,
                               rte_topology_type& topology, Annotations_t& notes);

// Whether the route, which is at the restriction's second node, goes on to its last. `previous` and
// `next` are the node's neighbours on the two links.
Status_t route_follows_restriction(const MDB_rte_nod_wa_type& map, const Passage_t& passage,
                                   std::uint32_t previous, std::uint32_t next,
                                   const MDB_rte_restriction_type& restriction, bool& follows,
                                   std::uint32_t& furtherNodes);

}  // namespace unt::guide

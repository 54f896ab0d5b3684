/*
 * Reads back from the map what a search entry does not keep of its link: the adjacency in either
 * direction, the turn at its parent, and the attributes and elevations that belong to it. Node ids
 * carry both a map and an index, so the readers fetch the map through GetMapOf and then ask it
 * with the index alone. The entry tests share one signature, so that the walk at the end can take
 * them as function pointers while it follows a path and adds up metres.
 */
#include "RTE/search/entry_links.h"

#include <algorithm>

#include "RTE/costs/detours.h"
#include "RTE/graph/access.h"
#include "RTE/maps/map_cache.h"
#include "RTE/restrictions/node_site.h"
#include "RTE/restrictions/paths.h"
#include "RTE/travel/speeds.h"
#include "UNT/road/graph/node_extras.h"

namespace unt {
namespace {

using Adjacency_t = MDB_adj_node_info_type;
using Entry_t = RTE_list_entry_base_type;
using Map_t = MDB_rte_nod_wa_type;

// The curvy and restriction group tests hand the indexes of both nodes to a single map, so a step
// from one map into another must not count as a link here.
bool HasLinkFromParent(const RTE_wa_type& wa, const Entry_t& entry) {
    return entry.HasLink() && entry.parent != nullptr &&
           wa.MapOf(entry.parent->node_id) == wa.MapOf(entry.node_id);
}

void TurnRound(Adjacency_t& adj, std::uint32_t node) {
    using namespace adj_flag;
    const std::uint32_t closed = adj.flags & (gcClosedBackward | gcClosedForward);
    const bool isOneWay = closed == gcClosedBackward || closed == gcClosedForward;
    // Flipping both closed bits swaps them only when exactly one is set: closed backward alone
    // becomes closed forward alone. With none or both set the link looks the same from either end,
    // and a flip would open or close it altogether.
    adj.flags ^= gcDirection | (isOneWay ? gcClosedBackward | gcClosedForward : 0);
    adj.node = node;
    adj.heading = adj.end_heading = 0;
}

}  // namespace

Status_t GetMapOf(RTE_wa_type& wa, std::uint32_t nodeId, Map_t*& map) {
    map = RTE_get_map(wa, wa.MapOf(nodeId));
    return map != nullptr ? Status_t::Ok : Status_t::Failure;
}

Status_t ReadPosition(RTE_wa_type& wa, std::uint32_t nodeId, scposn_type& position) {
    Map_t* map = nullptr;
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type node{.node_id = wa.IndexOf(nodeId)};
    UNT_TRY(GetMapOf(wa, nodeId, map));
    UNT_TRY(rte_get_node_info_ex(*map, block, node, &wa));
    position = node.posn;
    return Status_t::Ok;
}

Status_t ReadElevation(RTE_wa_type& wa, std::uint32_t nodeId, std::int16_t& elevation) {
    elevation = gcUnknownElevation;
    // Elevations being switched off is no failure: the caller gets Ok and the unknown value.
    if (!wa.elev_on || !RTE_is_node_valid(wa, nodeId)) {
        return Status_t::Ok;
    }
    Map_t* map = nullptr;
    UNT_TRY(GetMapOf(wa, nodeId, map));
    const Status_t status =
        MDB_get_node_elev(*map, wa.IndexOf(nodeId), wa.cfg->elevation_source, elevation);
    // Whatever the call left in its output, the caller sees the unknown value for every status but
    // Ok.
    if (status != Status_t::Ok) {
        elevation = gcUnknownElevation;
    }
    return OkIfNotFound(status);
}

Status_t get_adjacency_between_list_entry_nodes(RTE_wa_type& wa, std::uint32_t from,
                                                std::uint32_t to, std::uint32_t link,
                                                Adjacency_t& adj) {
    // These tests come before the map is fetched, so that a step between maps gives NotFound and
    // not a failure. The reads below need both indexes to belong to one map.
    if (link == gcNoId24 || !RTE_is_node_valid(wa, from) || !RTE_is_node_valid(wa, to) ||
        wa.MapOf(from) != wa.MapOf(to)) {
        return Status_t::NotFound;
    }
    Map_t* map = nullptr;
    UNT_TRY(GetMapOf(wa, to, map));
    const std::uint32_t near = wa.IndexOf(from), far = wa.IndexOf(to);
    const Status_t status = rte_get_node_adjacency_ex(&wa, *map, near, far, link, false, adj);
    // Only NotFound leads to the second try from the other end; success and real failures are
    // returned as they are.
    if (status != Status_t::NotFound) {
        return status;
    }
    UNT_TRY(rte_get_node_adjacency_ex(&wa, *map, far, near, link, false, adj));
    // The record stored at the far end leads to the near node, so its node has to become the far
    // one.
    TurnRound(adj, far);
    return Status_t::Ok;
}

Status_t ReadLinkOf(RTE_wa_type& wa, const Entry_t& entry, Adjacency_t& adj) {
    const RTE_seg_id_type key = entry.Key();
    return get_adjacency_between_list_entry_nodes(wa, key.from_node_id, key.node_id, key.link_id,
                                                  adj);
}

Status_t ReadWayBackOf(RTE_wa_type& wa, const Entry_t& entry, Adjacency_t& adj) {
    Map_t* map = nullptr;
    Adjacency_t taken;
    // The link is read as it was taken first, because the way back carries the opposite direction.
    // An entry without a link ends here with NotFound.
    UNT_TRY(ReadLinkOf(wa, entry, taken));
    UNT_TRY(GetMapOf(wa, entry.node_id, map));
    return TurnBack(wa, *map, wa.IndexOf(entry.Key().from_node_id), wa.IndexOf(entry.node_id),
                    taken.link_id, !taken.Direction(), adj);
}

Status_t get_list_entry_parent_to_grandparent_adjacency(RTE_wa_type& wa, const Entry_t& entry,
                                                        Adjacency_t& adj) {
    return entry.parent != nullptr ? ReadWayBackOf(wa, *entry.parent, adj) : Status_t::NotFound;
}

Status_t get_clist_entry_turn_angle(RTE_wa_type& wa, const Entry_t& entry, bool forward,
                                    std::int8_t& angle) {
    angle = 0;
    Adjacency_t back, onward;
    UNT_TRY(get_list_entry_parent_to_grandparent_adjacency(wa, entry, back));
    UNT_TRY(ReadLinkOf(wa, entry, onward));
    // Both headings point away from the parent, so half a turn between them is straight on. With
    // 128 back and 64 on, 64 - 128 - 128 is -192, which wraps to 64, a quarter turn; a backward
    // search gets -64.
    angle = TurnBetween(back.heading, onward.heading, forward);
    return Status_t::Ok;
}

bool IsClosedToThroughTraffic(const MDB_rte_cfg_type& cfg, const Adjacency_t& adj) {
    return !IsOnFootOrBicycle(cfg) && Bit(adj.AccessClasses(), gcThroughTrafficClass);
}

bool IsInNoThroughZone(const Map_t& map, const Adjacency_t& adj) {
    // The adjacency's bit counts only in a map that declares such zones; in other maps it is
    // ignored.
    return map.nod_wa.HasFlag(graph_flag::gcNoThroughZones) && adj.Has(adj_access::gcNoThroughZone);
}

// For a long vehicle that is twice its length.
bool IsShort(const MDB_rte_cfg_type& cfg, const Adjacency_t& adj) {
    constexpr std::uint32_t cShort = 30;
    // Centimetres divided by 50 are twice the length in metres: 1650 cm give 33 m, which replaces
    // the 30, while 450 cm give 9 m and the 30 stays.
    const std::uint32_t forVehicle = cfg.has_dimensions ? cfg.length_cm / 50 : 0;
    return adj.length_m < std::max(cShort, forVehicle);
}

LinkAttrs_t AttributesOf(const RTE_wa_type& wa, const RTE_srch_wa_type& search,
                         const Adjacency_t& adj) {
    LinkAttrs_t attrs;
    attrs.SetSpeedPair(adj.SpeedPair());
    attrs.level = adj.LinkLevel();
    attrs.forward = wa.IsForward(search);
    attrs.direction = adj.Direction();
    // A roundabout link is not marked, however short, so the turns at its ends are not taken as
    // one.
    attrs.is_short = adj.HasLink() && IsShort(*wa.cfg, adj) && !IsRoundabout(adj);
    attrs.controlled_access = adj.Has(adj_access::gcControlledAccess);
    attrs.ramp = adj.LinkType() == link_type::gcRamp;
    attrs.no_through = IsClosedToThroughTraffic(*wa.cfg, adj);
    attrs.avoidable_detour = RTE_is_adj_avoid_detour(wa, adj);
    attrs.access_group = adj.IsInAccessGroup();
    return attrs;
}

Status_t rte_is_entry_hilly(RTE_wa_type& wa, const Entry_t& entry, const Adjacency_t& adj,
                            bool& passes) {
    passes = false;
    if (HasLinkFromParent(wa, entry)) {
        std::int16_t from = 0, to = 0;
        UNT_TRY(ReadElevation(wa, entry.parent->node_id, from));
        UNT_TRY(ReadElevation(wa, entry.node_id, to));
        // An elevation that is unknown is passed on as it is, so RTE_is_seg_hilly has to deal with
        // gcUnknownElevation at either end.
        passes = RTE_is_seg_hilly(*wa.cfg, from, to, adj.length_m);
    }
    return Status_t::Ok;
}

Status_t rte_is_entry_curvy(RTE_wa_type& wa, const Entry_t& entry, const Adjacency_t& adj,
                            bool& passes) {
    constexpr auto cMask = MDB_rte_restr_type_mask_create_for_single_type(restr_type::gcLinkMark);

    passes = false;
    if (!HasLinkFromParent(wa, entry)) {
        return Status_t::Ok;
    }
    const std::uint32_t parent = wa.IndexOf(entry.parent->node_id);
    Map_t* map = nullptr;
    NodeSite_t site;
    std::array<Adjacency_t, gcMaxAdjacencies> adjs;
    std::uint8_t count = 0;
    UNT_TRY(GetMapOf(wa, entry.node_id, map));
    // The marks are looked up at the parent, where the link begins, and not at the entry's own
    // node.
    UNT_TRY(ReadSiteOfRestrictions(*map, &wa, parent, {}, site, adjs, count));
    // A bend is one from either side, also where the mark is for one direction.
    return ForEachLinkRestriction(*map, &wa, site, cMask, [&](const auto& mark) {
        passes = mark.Joins(wa.IndexOf(entry.node_id), parent, entry.link_word.link_id) &&
                 !rte_ignore_restriction(*wa.cfg, mark, {}, &adj, *map, &wa.goal_pos);
        // Each call assigns the result anew, so a hit must end the loop, or the next mark could
        // overwrite it with false. The status other than Ok asks for that.
        return passes ? Status_t::NotFound : Status_t::Ok;
    });
}

Status_t rte_is_entry_urban(RTE_wa_type&, const Entry_t&, const Adjacency_t& adj, bool& passes) {
    passes = adj.IsUrban();
    return Status_t::Ok;
}

Status_t RTE_is_entry_in_restr_group(RTE_wa_type& wa, const Entry_t& entry, const Adjacency_t& adj,
                                     bool& passes) {
    passes = false;
    return HasLinkFromParent(wa, entry)
               ? RTE_is_seg_in_restr_group(wa, wa.MapOf(entry.node_id), wa.IndexOf(entry.node_id),
                                           wa.IndexOf(entry.parent->node_id), adj.link_id, passes)
               : Status_t::Ok;
}

Status_t RTE_is_entry_in_access_group(RTE_wa_type&, const Entry_t&, const Adjacency_t& adj,
                                      bool& passes) {
    passes = adj.IsInAccessGroup();
    return Status_t::Ok;
}

Status_t get_distance_to_youngest_ancestor_with_attr(RTE_wa_type& wa, const Entry_t& from,
                                                     AttributeWalk_t& walk) {
    // The limit is tested before a link is read, so the distance may end beyond it: with a limit
    // of 500 and links of 300 m, two links are read and the distance is 600. It is added to, not
    // reset, so a new walk has to start from 0.
    for (const Entry_t* entry = &from; walk.distance < walk.limit; entry = entry->*walk.step) {
        // The null test must come first, as the step at the end of the path yields null. An entry
        // flagged as a gap search's goal ends the walk before its own link is tested.
        walk.reached_end = entry == nullptr || entry->entry_flags.from_clist_goal;
        if (walk.reached_end) {
            break;
        }
        Adjacency_t link;
        const Status_t status = ReadLinkOf(wa, *entry, link);
        if (status == Status_t::NotFound) {
            // An entry without a link, such as a step between maps, is passed over without adding
            // metres. The loop still takes its step.
            continue;
        }
        UNT_TRY(status);
        UNT_TRY(walk.first_test(wa, *entry, link, walk.first_hit));
        if (walk.second_test != nullptr) {
            UNT_TRY(walk.second_test(wa, *entry, link, walk.second_hit));
        }
        if (walk.first_hit || walk.second_hit) {
            break;
        }
        walk.distance += link.length_m;
    }
    return Status_t::Ok;
}

}  // namespace unt

/*
 * Collects the administrative speeds and the environmental zone that the restrictions of a block
 * or a map state, and the zone stated for one stretch of a link. An AreaQuery_t carries the
 * arguments of one question and walks the restrictions of one level, adding those that hold to an
 * AreaRules_t. That AreaRules_t is what the levels share: whatever it holds when a level's walk
 * starts is left as it is, so the block has to be asked before the map. A zone on a link is looked
 * for first, and the areas are asked only when the link gave none.
 */
#include "RTE/restrictions/zones.h"

#include <algorithm>

#include "RTE/restrictions/in_force.h"

namespace unt {
namespace {

using Restriction_t = MDB_rte_restriction_type;

constexpr unsigned gcInsideBit = 4;  // in a zone's subtype

// Where, when and for whom the rules of an area are asked about.
struct AreaQuery_t {
    // The references are borrowed, which is enough because the functions below build the query as
    // a temporary that ends with the call.
    const MDB_rte_nod_wa_type& map;
    const RTE_wa_type* search;
    const MDB_rte_cfg_type* cfg;
    const NodeSite_t& site;
    bool windowed;
    const MDB_adj_node_info_type* adj;

    Status_t AddBlock(AreaRules_t& rules) const {
        AreaRestrictionWalk_t walk;
        Restriction_t first;
        UNT_TRY(MDB_rte_get_first_block_level_restr(map, site.block, walk, first));
        return AddFrom(first, walk, MDB_rte_get_next_block_level_restr, rules);
    }

    Status_t AddMap(AreaRules_t& rules) const {
        AreaRestrictionWalk_t walk;
        Restriction_t first;
        UNT_TRY(MDB_rte_get_first_nod_level_restr(map, walk, first));
        return AddFrom(first, walk, MDB_rte_get_next_nod_level_restr, rules);
    }

private:
    // Ends with NotFound, as the walk does.
    Status_t AddFrom(Restriction_t& restriction, AreaRestrictionWalk_t& walk, const auto& readNext,
                     AreaRules_t& rules) const {
        // Both wishes are settled before the walk, not during it. Two speeds in one block are thus
        // both added, although the first already sets has_admin_speed, while the map asked
        // afterwards adds none.
        const bool wantsSpeeds = !rules.has_admin_speed;
        // Within one level a later zone that holds replaces an earlier one, since this stays true
        // for the whole walk.
        const bool wantsZone = rules.zone == Zone_t::None;
        for (;;) {
            if ((wantsSpeeds && restriction.restr_type == restr_type::gcAdminSpeed) ||
                (wantsZone && restriction.restr_type == restr_type::gcEnvironmentalZone)) {
                UNT_TRY(Add(restriction, rules));
            }
            // This is the regular way out of the loop: the reader puts the next restriction into
            // the same variable until its status is no longer Ok.
            UNT_TRY(readNext(map, walk, restriction));
        }
    }

    Status_t Add(const Restriction_t& restriction, AreaRules_t& rules) const {
        // Without a configuration no conditions are looked at, so the restriction holds and its
        // speed goes to all slots.
        AdminSlot_t slot = AdminSlot_t::All;
        bool holds = cfg == nullptr;
        // A disqualified restriction leaves `holds` false and still returns Ok, so that the walk
        // goes on to the next one.
        if (cfg != nullptr && !rte_adj_disqualifies_restriction(*cfg, map, restriction, adj)) {
            UNT_TRY(DoConditionsHold(search, *cfg, map, restriction, site.node.posn, windowed, slot,
                                     holds));
        }
        if (holds && restriction.restr_type == restr_type::gcAdminSpeed) {
            rules.AddAdminSpeed(restriction, slot);
        } else if (holds) {
            // This branch may take the restriction for a zone only because AddFrom() lets no types
            // through but speeds and zones.
            rules.zone = ZoneOf(restriction);
        }
        return Status_t::Ok;
    }
};

Status_t FindZoneBy(const auto& find, const RTE_wa_type* search, const MDB_rte_cfg_type* cfg,
                    const MDB_rte_nod_wa_type& map, const NodeSite_t& site,
                    const MDB_adj_node_info_type* adj, Zone_t& zone) {
    // The speeds count as known from the start, so the walk passes them over and only the zone is
    // filled in.
    AreaRules_t rules = gcOnlyZoneWanted;
    const Status_t status = find(map, search, cfg, site, true, adj, rules);
    // The zone is handed over even if the walk failed, and then holds what was found up to that
    // point.
    zone = rules.zone;
    return status;
}

// A zone that does not concern the vehicle is as good as left.
Status_t FindZoneOnLink(RTE_wa_type* search, const MDB_rte_cfg_type* cfg,
                        const MDB_rte_nod_wa_type& map, const NodeSite_t& site,
                        const MDB_adj_node_info_type& adj, Zone_t& zone) {
    constexpr auto cZones =
        MDB_rte_restr_type_mask_create_for_single_type(restr_type::gcEnvironmentalZone);
    return ForEachLinkRestriction(map, search, site, cZones, [&](const Restriction_t& r) {
        if (r.Joins(site.node.node_id, adj.node, adj.link_id)) {
            // An ignored zone yields Outside and not None, because None would make
            // rte_find_env_zone_restr() go on to the block and the map.
            const bool ignored =
                cfg != nullptr && rte_ignore_restriction(*cfg, r, {}, &adj, map, nullptr);
            zone = ignored ? Zone_t::Outside : ZoneOf(r);
        }
        return Status_t::Ok;
    });
}

}  // namespace

Zone_t ZoneOf(const Restriction_t& restriction) {
    // A subtype of 16 has the bit and means inside, one of 15 lacks it and means outside, unless
    // the restriction is one of the whole map.
    const bool isInside = Bit(restriction.restr_subtype, gcInsideBit) ||
                          restriction.restr_level == RestrictionLevel_t::Map;
    return isInside ? Zone_t::Inside : Zone_t::Outside;
}

Status_t find_block_restrictions(const MDB_rte_nod_wa_type& map, const RTE_wa_type* search,
                                 const MDB_rte_cfg_type* cfg, const NodeSite_t& site, bool windowed,
                                 const MDB_adj_node_info_type* adj, AreaRules_t& rules) {
    // The walk ends with NotFound even after it has added rules, so that status becomes Ok here,
    // while other failures reach the caller.
    return OkIfNotFound(AreaQuery_t{map, search, cfg, site, windowed, adj}.AddBlock(rules));
}

Status_t find_nod_restrictions(const MDB_rte_nod_wa_type& map, const RTE_wa_type* search,
                               const MDB_rte_cfg_type* cfg, const NodeSite_t& site, bool windowed,
                               const MDB_adj_node_info_type* adj, AreaRules_t& rules) {
    return OkIfNotFound(AreaQuery_t{map, search, cfg, site, windowed, adj}.AddMap(rules));
}

Status_t FindAreaRules(const MDB_rte_nod_wa_type& map, const RTE_wa_type* search,
                       const MDB_rte_cfg_type* cfg, const NodeSite_t& site, bool windowed,
                       const MDB_adj_node_info_type* adj, AreaRules_t& rules) {
    // A zone or speed found here switches off the search for the same kind in the map, which gives
    // the block precedence.
    UNT_TRY(find_block_restrictions(map, search, cfg, site, windowed, adj, rules));
    return find_nod_restrictions(map, search, cfg, site, windowed, adj, rules);
}

Status_t rte_find_block_level_env_zone_restr(const RTE_wa_type* search, const MDB_rte_cfg_type* cfg,
                                             const MDB_rte_nod_wa_type& map, const NodeSite_t& site,
                                             const MDB_adj_node_info_type* adj, Zone_t& zone) {
    return FindZoneBy(find_block_restrictions, search, cfg, map, site, adj, zone);
}

Status_t rte_find_nod_level_env_zone_restr(const RTE_wa_type* search, const MDB_rte_cfg_type* cfg,
                                           const MDB_rte_nod_wa_type& map, const NodeSite_t& site,
                                           const MDB_adj_node_info_type* adj, Zone_t& zone) {
    return FindZoneBy(find_nod_restrictions, search, cfg, map, site, adj, zone);
}

Status_t rte_find_env_zone_restr(RTE_wa_type* search, const MDB_rte_nod_wa_type& map,
                                 const MDB_rte_cfg_type* cfg, std::uint32_t node,
                                 std::uint32_t farNode, std::uint32_t link,
                                 std::optional<bool> direction, Zone_t& zone) {
    // Set before anything is read, so that the early returns below leave None and no value of the
    // caller's.
    zone = Zone_t::None;
    NodeSite_t site;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> room;
    std::uint8_t count = 0;
    UNT_TRY(ReadNodeSite(map, search, node, {}, site, room, count));
    // Only the first `count` places of the room were filled in, and the rest must not be searched.
    const Adjacencies_t adjs = std::span(room).first(count);
    const auto adj = std::ranges::find_if(adjs, [&](const MDB_adj_node_info_type& a) {
        return a.link_id == link && (a.node == farNode || a.Direction() == direction);
    });
    if (adj == adjs.end()) {
        return adjs.empty() ? Status_t::Failure : Status_t::Ok;
    }
    UNT_TRY(FindZoneOnLink(search, cfg, map, site, *adj, zone));
    // Outside is an answer too: a link that says so keeps the block and the map from being asked.
    return zone == Zone_t::None ? FindZoneBy(FindAreaRules, search, cfg, map, site, &*adj, zone)
                                : Status_t::Ok;
}

}  // namespace unt

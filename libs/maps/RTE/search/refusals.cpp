/*
 * Decides whether a move is forbidden, by two tables of rules that are tried from the top until
 * one holds. FindRefusal needs only the link, the configuration and the state of the search, so it
 * can run before the move is priced. FindRefusalOfPriced reads what PriceMove has stored, such as
 * avoidance_cost, is_u_turn and next.cost, and must run after it. Both return the rule that held,
 * or null if the move may go ahead.
 */
#include <algorithm>
#include <span>

#include "RTE/costs/avoidance.h"
#include "RTE/lists/closed_list.h"
#include "RTE/search/entry_links.h"
#include "RTE/search/move.h"

// The rules that forbid a move. Their order decides which one a trace names.
namespace unt {
namespace {

// The strongest avoidance forbids, except on the way to a destination.
bool IsBanned(const Move_t& move, std::uint8_t level) {
    return level == avoidance::gcAvoidStrongly && !move.adj.destination_access;
}

// The fallback map draws both carriageways of a fast road as one link.
bool AreUTurnsAllowed(const Move_t& move) {
    // The speed class is that of the link just travelled, not of the one to be taken.
    constexpr unsigned cFastClass = 5;
    return move.cfg.allow_u_turns ||
           (move.from.IsInFallbackMap() && move.from.entry.link_attrs.speed_class >= cFastClass);
}

bool GoesBack(const Move_t& move) {
    return move.from.IsWayBack(move.adj) && !AreUTurnsAllowed(move);
}

bool LeadsNowhere(const Move_t& move) {
    return move.adj.node == gcNone;
}

bool IsRestricted(const Move_t& move) {
    return move.rules.cost == gcForbidden;
}

bool EntersNoThroughZone(const Move_t& move) {
    return move.cfg.BarsNoThroughZones() && move.from.search.zone_barred &&
           IsInNoThroughZone(*move.from.map, move.adj);
}

bool IsOfBannedType(const Move_t& move) {
    const std::uint8_t type = move.adj.LinkType();
    // The range test comes first because the type is used as an index. A type beyond the count has
    // no level and is let through.
    return type < link_type::gcCount && IsBanned(move, move.cfg.link_type_levels[type]);
}

bool IsTooNarrow(const Move_t& move) {
    return move.adj.is_narrow && IsBanned(move, move.cfg.narrow_level);
}

// The last of the levels is that of tunnels.
bool HasBannedSurface(const Move_t& move) {
    const auto& levels = move.cfg.surface_levels;
    const std::size_t surface = move.adj.SurfaceClass();
    // The last element is kept out of the surface lookup by the `+ 1`: with five levels, surfaces
    // 0 to 3 are looked up and 4 is not.
    return (surface + 1 < levels.size() && IsBanned(move, levels[surface])) ||
           (move.adj.Has(adj_access::gcTunnel) && IsBanned(move, levels.back()));
}

// One may stay on such a road. A ferry is no highway, whatever its level.
bool IsOfBannedCategory(const Move_t& move) {
    const MDB_rte_nod_wa_type& map = *move.from.map;
    const std::uint8_t category = RoadCategoryOf(map, move.adj);
    const LinkAttrs_t before = move.from.entry.link_attrs;
    // Compares with the category of the link just travelled, so entering such a road is refused
    // while going on along it is not.
    return IsBanned(move, move.cfg.road_class_levels[category]) &&
           category != RoadCategoryOf(map, before.level, before.controlled_access) &&
           !(IsFerry(move.adj) && category >= road_category::gcMajorHighway);
}

// A closed link is still tried while the entry's cost is within the ceiling. EndsAboveCeiling
// looks again once the cost of the far end is known.
bool IsClosedAndTooFar(const Move_t& move) {
    return !move.access.IsOpen() && move.from.search.cost_ceiling < move.from.entry.cost;
}

bool IsForResidents(const Move_t& move) {
    // A path that is already on a no-through link may go on, otherwise it could not get out of
    // such an area.
    return !move.from.entry.link_attrs.no_through && IsClosedToThroughTraffic(move.cfg, move.adj) &&
           move.cfg.limit_table[gcThroughTrafficClass + 1] != 0;
}

bool IsUnpaidToll(const Move_t& move) {
    // Having paid isn't enough by itself: the vignette must also be valid for this link.
    return move.adj.IsToll() && IsBanned(move, move.cfg.toll_level) &&
           !(move.cfg.toll_paid && move.rules.has_vignette);
}

bool IsForbiddenFerry(const Move_t& move) {
    return move.cfg.forbid_ferries && IsFerry(move.adj) && !move.adj.destination_access;
}

bool IsClosedToActivity(const Move_t& move) {
    return move.cfg.attr_link_level == avoidance::gcAvoidStrongly &&
           move.adj.Has(adj_access::gcClosedToActivity);
}

bool IsAgainstOneWay(const Move_t& move) {
    using namespace adj_flag;
    // A backward search travels the link against its own direction of expansion, so the other flag
    // applies.
    const std::uint32_t closed = move.from.IsForward() ? gcClosedForward : gcClosedBackward;
    return (move.adj.flags & closed) != 0 && move.cfg.vehicle_type != vehicle::gcPedestrian;
}

// By the route that a gap is searched in. The other direction sees its links the other way round.
bool IsTakenAlready(const Move_t& move) {
    RTE_wa_type& wa = move.from.wa;
    RTE_seg_id_type key = move.next.Key();
    // In the gap search's own direction the key fits as it is. From the other side the two nodes
    // are swapped and the shape stage is taken from the entry. With vias it is then shifted by
    // one, down when this search runs forward and up when it runs backward.
    if (wa.gap_srch != &move.from.search) {
        std::swap(key.node_id, key.from_node_id);
        key.shape_stage = move.from.entry.stage_byte.shape_stage;
        key.shape_stage += wa.shaped == nullptr ? 0 : move.from.IsForward() ? -1 : 1;
    }
    return RTE_clist_find_seg_in_lists(wa, EarlierListsOf(*wa.gap_srch), key) != nullptr;
}

bool IsSettled(const Move_t& move) {
    RTE_wa_type& wa = move.from.wa;
    const auto* const closed = RTE_clist_find_seg(wa, move.from.search, move.next.Key());
    // In a gap search a closed segment is final, whatever it cost. Otherwise it settles the move
    // only if it was closed at no more than this entry's cost: closed at 500, it stops an entry of
    // 500 but not one of 450.
    if (wa.gap_srch != nullptr) {
        return closed != nullptr || IsTakenAlready(move);
    }
    return closed != nullptr && closed->cost <= move.from.entry.cost;
}

// With vias the state is known only once the link has been tested against them.
bool IsSettledWithoutVias(const Move_t& move) {
    return move.from.wa.shaped == nullptr && IsSettled(move);
}
bool IsSettledWithVias(const Move_t& move) {
    return move.from.wa.shaped != nullptr && IsSettled(move);
}

bool IsAvoided(const Move_t& move) {
    return move.avoidance_cost == gcForbidden;
}

bool TurnsTooSharply(const Move_t& move) {
    // A vehicle with dimensions is refused a U-turn even where the configuration allows them.
    return move.is_u_turn && (move.cfg.has_dimensions || !AreUTurnsAllowed(move));
}

bool ReversesTruck(const Move_t& move) {
    return move.is_near_reversal && move.cfg.has_dimensions && !move.cfg.allow_u_turns;
}

bool IsTooLong(const Move_t& move) {
    // A way of exactly max_distance still passes.
    return move.cfg.cost_type == CostType_t::Distance &&
           move.cost_without_surcharges > move.cfg.max_distance;
}

bool EndsAboveCeiling(const Move_t& move) {
    // A term may be negative, so the next cost can be below the entry's; such a move isn't refused
    // here.
    return !move.access.IsOpen() && move.next.cost >= move.from.entry.cost &&
           move.next.cost > move.from.search.cost_ceiling;
}

// A rule without a trace event keeps the default of Refusal_t. Nothing here may read a result of
// PriceMove.
constexpr Refusal_t gcRefusals[] = {
    {"u-turn", GoesBack, TraceEvent_t::UTurn},
    {"dead-end", LeadsNowhere, TraceEvent_t::DeadEnd},
    {"restriction", IsRestricted},
    {"no-through-zone", EntersNoThroughZone, TraceEvent_t::NoThroughZone},
    {"link-type", IsOfBannedType},
    {"narrow", IsTooNarrow},
    {"surface", HasBannedSurface},
    {"road-class", IsOfBannedCategory},
    {"access", IsClosedAndTooFar, TraceEvent_t::OverCeiling},
    {"through-traffic", IsForResidents},
    {"toll", IsUnpaidToll, TraceEvent_t::Toll},
    {"ferry", IsForbiddenFerry, TraceEvent_t::Ferry},
    {"activity", IsClosedToActivity},
    {"one-way", IsAgainstOneWay, TraceEvent_t::OneWay},
    {"settled", IsSettledWithoutVias},
};

// IsAvoided must stay first. PriceMove stops early on a forbidden avoidance, so the values that
// the later rules read have not been worked out then.
constexpr Refusal_t gcRefusalsOfPriced[] = {
    {"avoided", IsAvoided, TraceEvent_t::Avoided},
    {"u-turn", TurnsTooSharply, TraceEvent_t::UTurn},
    {"near-reversal", ReversesTruck},
    {"max-distance", IsTooLong},
    {"access", EndsAboveCeiling, TraceEvent_t::OverCeiling},
    {"settled", IsSettledWithVias},
};

// The pointer leads into one of the constant tables above, so it stays valid and must not be
// freed.
const Refusal_t* FirstThatHolds(std::span<const Refusal_t> rules, const Move_t& move) {
    const auto found = std::ranges::find_if(rules, [&](const auto& r) { return r.holds(move); });
    return found != rules.end() ? &*found : nullptr;
}

}  // namespace

const Refusal_t* FindRefusal(const Move_t& move) {
    return FirstThatHolds(gcRefusals, move);
}

const Refusal_t* FindRefusalOfPriced(const Move_t& move) {
    return FirstThatHolds(gcRefusalsOfPriced, move);
}

}  // namespace unt

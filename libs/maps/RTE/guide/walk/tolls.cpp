/*
 * Walks a route's stretches one by one, works out which charges apply to each, and finally writes
 * the places where they begin into the route. `Visit` must run in route order, because it compares
 * each stretch with the one before, kept in `mBefore`. It gathers its charges through
 * `FindCharges`, which hands each restriction to `HeedBooth` or `HeedCharge`. Nodes are remembered
 * as marks and become indexes only in `Store`, which therefore belongs after the last visit.
 */
#include "RTE/guide/walk/tolls.h"

#include <algorithm>
#include <array>
#include <memory>

#include "RTE/restrictions/applies.h"
#include "RTE/restrictions/tolls.h"
#include "RTE/restrictions/zones.h"

namespace unt::guide {

namespace {

constexpr auto gcCharges = MDB_rte_restr_type_mask_create_for_type_array(
    std::array{restr_type::gcTollBooth, restr_type::gcReservedUse, restr_type::gcToll});

// The array ends where `top` stood and begins where it now stands: three 4-byte indexes move it
// down by 12 bytes.
template <typename Item>
Item* StoreBelow(std::byte*& top, const std::vector<Item>& items) {
    Item* const stored = reinterpret_cast<Item*>(top -= items.size() * sizeof(Item));
    std::uninitialized_copy(items.begin(), items.end(), stored);
    return stored;
}

}  // namespace

// The node must not be the route's last, since the one after it is read too.
Status_t Tolls_t::Visit(const Passage_t& passage) {
    rte_maneuver_wa_type& mwa = mPass.mwa;
    RouteEditor_t& nodes = mPass.nodes;
    const std::size_t index = passage.index;
    Zone_t zone = Zone_t::None;
    UNT_TRY(rte_find_env_zone_restr(&mwa.search, mwa.map, &mwa.cfg, passage.node,
                                    nodes[index + 1].node_id, passage.leaving.link_id, std::nullopt,
                                    zone));
    if (zone == Zone_t::Inside) {
        nodes[index].flags |= route_node_flag::gcInEnvironmentalZone;
        // Each node inside a zone gets the flag, but just the first is remembered.
        if (!mFirstEnvironmentalZone) {
            mFirstEnvironmentalZone = nodes.Mark(index);
        }
    }

    Charges_t charges;
    UNT_TRY(FindCharges(passage, charges));
    // An id is listed once, with the node where it was first met, even if the route leaves that
    // zone and comes back.
    if (charges.zone && std::ranges::count(mZoneIds, *charges.zone) == 0) {
        mZoneIds.push_back(*charges.zone);
        mZoneNodes.push_back(nodes.Mark(index));
    }

    // A route that starts under a congestion charge has not entered it, so at index 0 only a toll
    // counts. The next node doesn't count either, as `mBefore` then has the charge already.
    if (!mFirstToll && (charges.toll || (index > 0 && charges.congestion && !mBefore.congestion))) {
        mFirstToll = nodes.Mark(index);
    }
    if (mwa.cfg.toll_positions && index > 0 && BeginsAnew(charges)) {
        mPositions.push_back(nodes[index].position);
        mPositionNodes.push_back(nodes.Mark(index));
    }

    // Comes last, since the tests above need the charges of the stretch before. Index 0 is
    // recorded too, though it gives no position.
    mBefore = charges;
    return Status_t::Ok;
}

Status_t Tolls_t::Store(std::byte*& top) {
    MDB_rte_type& route = mPass.route;
    const RouteEditor_t& nodes = mPass.nodes;
    route.toll_entered = mFirstToll.has_value();
    route.toll_node_index = mFirstToll ? nodes.IndexOf(*mFirstToll) : gcNone;
    route.env_zone_entered = mFirstEnvironmentalZone.has_value();
    route.env_zone_node_index =
        mFirstEnvironmentalZone ? nodes.IndexOf(*mFirstEnvironmentalZone) : gcNone;
    if (MDB_rte_stats_type* const stats = mPass.mwa.search.stats) {
        stats->env_zone_entered = route.env_zone_entered;
    }

    // Each item needs room for itself and for its node's index, between the end of the nodes and
    // `top`. With 100 bytes left, zone ids take 4 + 4 each, so 12 fit.
    const auto fit = [&](const auto& items) {
        const std::size_t room = top - reinterpret_cast<std::byte*>(route.nodes + route.node_count);
        return items.size() <= room / (sizeof items[0] + sizeof(std::uint32_t));
    };

    const auto storeIndexes = [&](const std::vector<Mark_t>& marks) {
        std::vector<std::uint32_t> indexes;
        for (const Mark_t mark : marks) {
            indexes.push_back(nodes.IndexOf(mark));
        }
        return StoreBelow(top, indexes);
    };

    if (!fit(mPositions)) {
        return Status_t::Full;
    }
    if (!mPositions.empty()) {
        // Both arrays lower `top`, so the test for the zones below measures what the positions
        // have left.
        route.toll_node_indexes = storeIndexes(mPositionNodes);
        route.toll_positions = StoreBelow(top, mPositions);
        route.toll_position_count = mPositions.size();
    }

    // The zones are stored all together or not at all, and lacking room for them is no error.
    if (!mZoneIds.empty() && fit(mZoneIds)) {
        route.zone_node_indexes = storeIndexes(mZoneNodes);
        route.zone_ids = StoreBelow(top, mZoneIds);
        route.zone_count = mZoneIds.size();
    }

    return Status_t::Ok;
}

Status_t Tolls_t::FindCharges(const Passage_t& passage, Charges_t& charges) {
    rte_maneuver_wa_type& mwa = mPass.mwa;
    UNT_TRY(get_maneuver_adj(mwa, passage.node));
    // Adjacencies are seen from this node outwards, so the arriving link is looked up against its
    // direction of travel.
    const Adj_t* const back =
        FindAdjacency(mwa.Adjs(), passage.arriving.link_id, !passage.arriving.direction);
    const Adj_t* const onward =
        FindAdjacency(mwa.Adjs(), passage.leaving.link_id, passage.leaving.direction);
    if (onward == nullptr) {
        return Status_t::Ok;
    }
    UNT_TRY(ForEachLinkRestriction(
        mwa.map, &mwa.search, mwa.site, gcCharges, [&](const MDB_rte_restriction_type& rule) {
            RestrictionDetails_t details;
            bool isIgnored = false;
            UNT_TRY(IsRestrictionIgnored(mwa.cfg, mwa.map, rule, onward, DestinationOf(&mwa.search),
                                         details, isIgnored));
            if (isIgnored) {
                return Status_t::Ok;
            }
            if (rule.restr_type != restr_type::gcTollBooth) {
                return HeedCharge(*onward, rule, charges);
            }
            // A booth is judged by the way through the node, so it is passed over when the
            // arriving link is not among the adjacencies.
            return back != nullptr ? HeedBooth(passage, *back, *onward, rule, charges)
                                   : Status_t::Ok;
        }));
    // A zone outweighs a toll, even one that a booth has set before the zone was found. Without a
    // zone, the link's own toll mark is enough, with no restriction needed.
    charges.toll = !charges.zone && (charges.toll || onward->IsToll());
    return Status_t::Ok;
}

Status_t Tolls_t::HeedBooth(const Passage_t& passage, const Adj_t& back, const Adj_t& onward,
                            const MDB_rte_restriction_type& booth, Charges_t& charges) {
    rte_maneuver_wa_type& mwa = mPass.mwa;
    bool follows = false, isFree = false;
    std::uint32_t furtherNodes = 0;
    UNT_TRY(route_follows_restriction(mwa.map, passage, back.node, onward.node, booth, follows,
                                      furtherNodes));
    if (follows) {
        UNT_TRY(rte_is_non_costed_toll_booth(&mwa.search, mwa.cfg, mwa.map, booth, isFree));
        // Only ever sets the toll, so a free booth doesn't cancel one that must be paid.
        charges.toll |= !isFree;
    }
    return Status_t::Ok;
}

Status_t Tolls_t::HeedCharge(const Adj_t& onward, const MDB_rte_restriction_type& rule,
                             Charges_t& charges) {
    rte_maneuver_wa_type& mwa = mPass.mwa;
    if (!rule.HoldsFromTo(mwa.site.node.node_id, onward.node, onward.link_id)) {
        return Status_t::Ok;
    }
    if (rule.restr_type == restr_type::gcToll && rule.HasVignetteId()) {
        charges.zone = rule.VignetteId();
        return Status_t::NotFound;
    }
    // Once one congestion charge applies, further ones are not checked, so none can reset the
    // result.
    return IsCongestionCharge(rule) && !charges.congestion
               ? rte_check_congestion_toll_applicability(&mwa.search, mwa.cfg, rule, &onward,
                                                         mwa.site.node, mwa.map, charges.congestion)
               : Status_t::Ok;
}

// A toll right after a congestion charge begins nothing new, but a congestion charge after a toll
// does. Zone 5 followed by 7 begins anew, and so does 5 after a stretch without a zone, although
// `mZoneIds` lists it once.
bool Tolls_t::BeginsAnew(const Charges_t& charges) const {
    return (charges.toll && !mBefore.toll && !mBefore.congestion) ||
           (charges.zone && charges.zone != mBefore.zone) ||
           (charges.congestion && !mBefore.congestion);
}

}  // namespace unt::guide

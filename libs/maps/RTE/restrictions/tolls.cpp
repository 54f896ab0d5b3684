/*
 * Decides whether a congestion charge applies to a vehicle, and whether a toll booth costs nothing
 * of its own. For a booth, rte_is_non_costed_toll_booth goes over the stretches between its nodes,
 * and AddTollsOfStretch marks in one BoothTolls_t what the tolls there are. Each congestion charge
 * found goes through rte_check_congestion_toll_applicability. The marks only ever get set, so the
 * stretches add up.
 */
#include "RTE/restrictions/tolls.h"

#include <algorithm>
#include <array>

#include "RTE/restrictions/in_force.h"

namespace unt {
namespace {

using Restriction_t = MDB_rte_restriction_type;

constexpr auto gcTollTypes = MDB_rte_restr_type_mask_create_for_type_array(
    std::array{restr_type::gcReservedUse, restr_type::gcToll});

// What lies on the stretches of a booth.
struct BoothTolls_t {
    bool vignette = false;
    bool charge = false;
    bool chargeIsDue = false;

    // With all three marks set, further stretches cannot change the result.
    bool HasAll() const { return vignette && charge && chargeIsDue; }
};

Status_t AddTollsOfStretch(RTE_wa_type* search, const MDB_rte_cfg_type& cfg,
                           const MDB_rte_nod_wa_type& map, const Restriction_t& booth,
                           std::size_t stretch, BoothTolls_t& tolls) {
    const std::uint32_t from = booth.restr_nodes[stretch];
    const std::uint32_t to = booth.restr_nodes[stretch + 1];
    const std::uint32_t link = booth.restr_links[stretch];
    NodeSite_t site;
    std::array<MDB_adj_node_info_type, gcMaxAdjacencies> adjs;  // a ring leads there both ways
    std::uint8_t count = 0;
    const Status_t status = ReadNodeSite(
        map, search, from, {.all_segments = true, .node = to, .link_id = link}, site, adjs, count);
    // The tolls below use adjs[0], so a stretch without an adjacency has to end here.
    if (status != Status_t::Ok || count == 0) {
        return Status_t::Failure;
    }
    return ForEachLinkRestriction(map, search, site, gcTollTypes, [&](const Restriction_t& toll) {
        if (!toll.HoldsFromTo(from, to, link)) {
            return Status_t::Ok;
        }
        // A vignette frees the booth whatever else is found, so the other tolls of this stretch
        // need no look. It counts only if the configuration has `toll_paid`.
        if (cfg.toll_paid && toll.VignetteId() != 0) {
            tolls.vignette = true;
            return Status_t::NotFound;
        }
        bool isDue = false;
        // A toll of another kind sets no mark, so a booth with nothing else is not free.
        if (IsCongestionCharge(toll)) {
            tolls.charge = true;
            UNT_TRY(rte_check_congestion_toll_applicability(search, cfg, toll, &adjs[0], site.node,
                                                            map, isDue));
        }
        tolls.chargeIsDue = tolls.chargeIsDue || isDue;
        return Status_t::Ok;
    });
}

}  // namespace

bool PaysCongestionCharges(const MDB_rte_cfg_type& cfg) {
    constexpr std::uint8_t cExempt[] = {1, vehicle::gcPedestrian, vehicle::gcBicycle, 9};
    return std::ranges::count(cExempt, cfg.vehicle_type) == 0;
}

Status_t rte_check_congestion_toll_applicability(const RTE_wa_type* search,
                                                 const MDB_rte_cfg_type& cfg,
                                                 const Restriction_t& charge,
                                                 const MDB_adj_node_info_type* adj,
                                                 const MDB_rte_node_info_type& node,
                                                 const MDB_rte_nod_wa_type& map, bool& applies) {
    // Stays true for a charge that is not ignored when there is no departure date; with one, the
    // check of the times has the last word.
    applies = PaysCongestionCharges(cfg) &&
              !rte_ignore_restriction(cfg, charge, {}, adj, map, DestinationOf(search));
    return applies && cfg.depart_date != nullptr
               ? IsRestrictionInForce(search, cfg, map, charge, node.posn, true, applies)
               : Status_t::Ok;
}

Status_t rte_is_non_costed_toll_booth(RTE_wa_type* search, const MDB_rte_cfg_type& cfg,
                                      const MDB_rte_nod_wa_type& map, const Restriction_t& booth,
                                      bool& isFree) {
    isFree = false;
    BoothTolls_t tolls;
    // A booth of three nodes has stretches 0 and 1. With fewer than two nodes there is none, and
    // the booth is not free. Adding to `i` avoids taking 1 from a count of 0.
    for (std::size_t i = 0; i + 1 < booth.restr_node_cnt && !tolls.HasAll(); ++i) {
        UNT_TRY(AddTollsOfStretch(search, cfg, map, booth, i, tolls));
    }
    isFree = tolls.vignette || (tolls.charge && !tolls.chargeIsDue);
    return Status_t::Ok;
}

}  // namespace unt

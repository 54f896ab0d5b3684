/*
 * Decides whether a road restriction concerns the configured vehicle; the time at which it is in
 * force plays no part. A caller first has ReadRestrictionDetails() fetch the transport or propane
 * data that the restriction points at, then passes that record on with the same restriction and
 * configuration. One test weighs the configuration: the rule's type, what is switched off, and
 * limits the vehicle keeps. The other weighs exempt classes and the link. rte_ignore_restriction()
 * joins them for a caller that may have an adjacency, while RTE_restr_applies_to_cfg() finds one
 * itself and passes read errors up. No state is kept between calls.
 */
#include "RTE/restrictions/applies.h"

#include <algorithm>

#include "RTE/restrictions/vehicle.h"
#include "UNT/nearest/road_rules.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/restrictions/payloads.h"

namespace unt {
namespace {

using namespace restr_type;
using Restriction_t = MDB_rte_restriction_type;

// The thirteen low bits, which stand for classes. Complementing a restriction's flags also sets
// the bits above these, and the mask clears them again.
constexpr std::uint16_t gcRestrictionClasses = 0x1FFF;

// In `nod_flags`: what the map knows.
constexpr std::uint32_t gcKnowsUrbanRoads = 1 << 24;
constexpr std::uint32_t gcKnowsTruckTolls = 1 << 30;

// The subtype of an administrative speed without nodes says which roads it is for. Each pair of
// bits is one for the roads that have a property, and one for those that lack it.
constexpr unsigned gcForRuralBit = 5;
constexpr unsigned gcForUrbanBit = 6;
constexpr unsigned gcForControlledAccessBit = 7;
constexpr unsigned gcForOpenAccessBit = 8;
constexpr unsigned gcForRoadKindAt = 9;
// Cast straight from the two bits at gcForRoadKindAt, so the order of the values is part of the
// data format. A subtype of 0x3E0 has bits 5 to 8 set, which admits roads with or without either
// property, and kind 1, MarkedHighway.
enum class RoadKind_t { Interstate, MarkedHighway, UnmarkedHighway, Other };

// With `dimension_flag`, only these are of interest.
constexpr std::uint8_t gcKeptTrafficControls[] = {20, 27, 28, 29, 33, 42};
constexpr std::uint8_t gcKeptWarnings[] = {17, 18, 19, 20, 21, 23};
// And these are not.
constexpr std::uint8_t gcDroppedLoads[] = {
    transport_subtype::gcAnyHazard, transport_subtype::gcDangerousGoods,
    transport_subtype::gcOptionalLoad, transport_subtype::gcHazardClass};

bool IsOneOf(std::uint8_t value, std::span<const std::uint8_t> values) {
    return std::ranges::find(values, value) != values.end();
}

// Where the map does not know the property, the rule must be for both kinds of road.
bool IsForRoadsWhere(bool isKnown, bool hasProperty, bool forThoseWith, bool forThoseWithout) {
    // With only gcForRuralBit set, an urban road gives false where the map knows urban roads.
    // Where it does not, the result is false for every road, since that needs both bits.
    return isKnown ? (hasProperty ? forThoseWith : forThoseWithout)
                   : forThoseWith && forThoseWithout;
}

bool IsOfKind(const MDB_adj_node_info_type& adj, RoadKind_t kind) {
    using namespace link_type;
    const std::uint8_t type = adj.LinkType();
    const bool isHighway = type == gcMajorHighway || type == gcStateHighway;
    switch (kind) {
        case RoadKind_t::Interstate:
            return type == gcInterstate;
        case RoadKind_t::MarkedHighway:
            return isHighway && adj.IsMarked();
        case RoadKind_t::UnmarkedHighway:
            return isHighway && !adj.IsMarked();
        default:
            // A ferry, cable car or trail is of no kind at all, so an administrative speed without
            // nodes does not hold there, whatever its subtype.
            return type > gcStateHighway && type < link_type::gcCount && type != gcCableCar &&
                   type != gcFerry && type != gcTrail;
    }
}

bool IsForAnotherKindOfRoad(const MDB_nod_wa_type& nod, const Restriction_t& restriction,
                            const MDB_adj_node_info_type* adj) {
    // Without an adjacency the kind of road can't be judged, so the restriction is left standing
    // rather than dropped.
    if (restriction.restr_type != gcAdminSpeed || restriction.restr_node_cnt != 0 ||
        adj == nullptr) {
        return false;
    }
    const std::uint16_t subtype = restriction.restr_subtype;
    // All three properties must fit: access, urban or rural, and kind. One mismatch is enough to
    // make the rule one for other roads.
    return !IsForRoadsWhere(nod.HasFlag(graph_flag::gcKnowsControlledAccess),
                            (adj->access & adj_access::gcControlledAccess) != 0,
                            Bit(subtype, gcForControlledAccessBit),
                            Bit(subtype, gcForOpenAccessBit)) ||
           !IsForRoadsWhere(nod.HasFlag(gcKnowsUrbanRoads), adj->IsUrban(),
                            Bit(subtype, gcForUrbanBit), Bit(subtype, gcForRuralBit)) ||
           !IsOfKind(*adj, static_cast<RoadKind_t>(Bits(subtype, gcForRoadKindAt, 2)));
}

// The restriction must have at least two nodes and a link, so callers check restr_node_cnt first.
Status_t ReadFirstAdjacency(const MDB_rte_nod_wa_type& map, const Restriction_t& restriction,
                            MDB_adj_node_info_type& adj) {
    return RTE_get_node_adjacency(map, restriction.restr_nodes[0], restriction.restr_nodes[1],
                                  restriction.restr_links[0], false, adj);
}

// The link that is travelled, or the one on which a longer restriction begins.
bool IsOnClosedLink(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                    const Restriction_t& restriction, const MDB_adj_node_info_type* adj) {
    const auto isClosed = [&](const MDB_adj_node_info_type& link) {
        return IsVehicleAmong(cfg, link.AccessClasses(), map.nod_wa.access_mask);
    };
    if (adj != nullptr && isClosed(*adj)) {
        return true;
    }
    MDB_adj_node_info_type first;
    // With exactly two nodes there is no further link to read: only `adj` counts then. A failed
    // read counts as a link that is not closed, which lets the exemption stand.
    return restriction.restr_node_cnt > 2 &&
           ReadFirstAdjacency(map, restriction, first) == Status_t::Ok && isClosed(first);
}

// Walkers pay no toll, and a motor home none that is only for trucks.
bool IsTollIgnored(const MDB_rte_cfg_type& cfg, const MDB_nod_wa_type& nod,
                   const Restriction_t& restriction) {
    // Here the restriction's flags name the classes that are exempt. A toll that exempts cars but
    // not trucks is thus one for trucks only, and that conclusion is drawn only where the map
    // knows such tolls.
    const auto isExempt = [&](std::uint8_t vehicleType) {
        return mdb_is_access_flag_set_with_weight(vehicleType, 0, restriction.restr_flags,
                                                  nod.access_mask);
    };
    return (cfg.ped_restrictions && !cfg.toll_paid) ||
           (cfg.vehicle_type == vehicle::gcMotorHome && nod.HasFlag(gcKnowsTruckTolls) &&
            isExempt(vehicle::gcCar) && !isExempt(vehicle::gcTruck));
}

bool IsTypeIgnored(const MDB_rte_cfg_type& cfg, const MDB_nod_wa_type& nod,
                   const Restriction_t& restriction) {
    switch (restriction.restr_type) {
        case gcNotice:
            return !Bit(restriction.restr_subtype, 0);
        case gcReservedUse:
            // Other reserved uses are not ignored by type; only a congestion charge is treated
            // like a toll.
            return IsCongestionCharge(restriction) && IsTollIgnored(cfg, nod, restriction);
        case gcToll:
            return IsTollIgnored(cfg, nod, restriction);
        case gcSpeedLimit:
            return cfg.IgnoresSpeedLimits();
        case gcVehiclesOnlyNotice:
            return cfg.IgnoresVehicleNotices();
        case gcTrafficControl:  // is for guidance, but costs time too
            return false;
        default:
            return MDB_rte_restr_type_mask_guidance_only.Has(restriction.restr_type);
    }
}

bool IsDroppedByDimensionFlag(const Restriction_t& restriction,
                              const std::optional<MDB_rte_transport_type>& transport) {
    if (restriction.restr_type == gcTrafficControl) {
        return !IsOneOf(restriction.ControlKind(), gcKeptTrafficControls);
    }
    // The type comes from the restriction itself, so this works even when no transport details
    // were read.
    if (restriction.restr_type == gcTransportLimit &&
        TransportTypeOf(restriction) == transport_type::gcSpeed) {
        return true;
    }
    // Warnings go by a list of what is kept, everything else by a list of what is dropped: a
    // warning of subtype 21 stays and one of 22 goes. Without details nothing is dropped here.
    return transport && (transport->type == transport_type::gcWarning
                             ? !IsOneOf(transport->subtype, gcKeptWarnings)
                             : IsOneOf(transport->subtype, gcDroppedLoads));
}

// True also for a restriction that is not about propane.
Status_t ConcernsPropaneLoad(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                             const RestrictionDetails_t& details, bool& concerns) {
    concerns = true;
    return details.propane
               ? rte_does_rte_config_violate_propane_restr(cfg, map, *details.propane, concerns)
               : Status_t::Ok;
}

}  // namespace

Status_t ReadRestrictionDetails(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                                const Restriction_t& restriction, RestrictionDetails_t& details) {
    // Clears what an earlier restriction may have left in a record that is used again.
    details = {};
    if (cfg.has_dimensions && restriction.restr_xport_pos != 0) {
        // The optional is filled before the read, so having a value does not prove success; only
        // the status does. This return also means that propane data is not fetched for a
        // restriction with transport data.
        return MDB_rte_get_transport_info(map.nod_wa.nod_file, restriction,
                                          details.transport.emplace());
    }
    if (cfg.propane_flag && restriction.restr_type == gcPropane) {
        return MDB_get_propane_data(map, restriction, details.propane.emplace());
    }
    return Status_t::Ok;
}

bool rte_config_ignores_restriction(const MDB_rte_cfg_type& cfg, const Restriction_t& restriction,
                                    const RestrictionDetails_t& details,
                                    const MDB_rte_nod_wa_type& map,
                                    const scposn_type* destination) {
    if (IsTypeIgnored(cfg, map.nod_wa, restriction)) {
        return true;
    }
    if (cfg.has_dimensions && cfg.dimension_flag &&
        IsDroppedByDimensionFlag(restriction, details.transport)) {
        return true;
    }
    if (restriction.restr_type != gcTransportLimit) {
        return false;
    }
    // Without dimensions, or without the details, there is nothing to compare the limit with, so
    // it is ignored.
    return !cfg.has_dimensions || !details.transport ||
           KeepsTransportLimit(cfg, map.nod_wa, restriction, *details.transport, destination);
}

bool rte_adj_disqualifies_restriction(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                                      const Restriction_t& restriction,
                                      const MDB_adj_node_info_type* adj) {
    const MDB_nod_wa_type& nod = map.nod_wa;
    switch (restriction.restr_type) {
        case gcAccess:
            // The flags work the other way round here: they name the classes that are let through.
            // The rule therefore falls away when the vehicle is not among those shut out by it or
            // by the link.
            return !IsVehicleAmong(cfg, ClassesShutOutBy(restriction, adj), nod.access_mask);
        case gcAdminSpeed:
            // Exemption is judged with both masks joined, and a closed link does not cancel it as
            // it does in the default case.
            return IsVehicleAmong(cfg, restriction.restr_flags,
                                  nod.access_mask | nod.restr_access_mask) ||
                   IsForAnotherKindOfRoad(nod, restriction, adj);
        default:
            return IsVehicleAmong(cfg, restriction.restr_flags, nod.access_mask) &&
                   !IsOnClosedLink(cfg, map, restriction, adj);
    }
}

bool rte_ignore_restriction(const MDB_rte_cfg_type& cfg, const Restriction_t& restriction,
                            const RestrictionDetails_t& details, const MDB_adj_node_info_type* adj,
                            const MDB_rte_nod_wa_type& map, const scposn_type* destination) {
    // Propane is looked at only if neither of these tests drops the restriction.
    if (rte_adj_disqualifies_restriction(cfg, map, restriction, adj) ||
        rte_config_ignores_restriction(cfg, restriction, details, map, destination)) {
        return true;
    }
    // A rule that can't be read is not taken to be kept.
    bool concerns = true;
    return ConcernsPropaneLoad(cfg, map, details, concerns) == Status_t::Ok && !concerns;
}

Status_t RTE_restr_applies_to_cfg(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                                  const Restriction_t& restriction,
                                  const RestrictionDetails_t& details,
                                  const scposn_type* destination, bool& applies) {
    applies = false;
    if (rte_config_ignores_restriction(cfg, restriction, details, map, destination)) {
        return Status_t::Ok;
    }
    bool concerns = false;
    // Unlike in rte_ignore_restriction(), a failed propane check ends the call with its status,
    // and `applies` stays false.
    UNT_TRY(ConcernsPropaneLoad(cfg, map, details, concerns));
    if (!concerns) {
        return Status_t::Ok;
    }
    MDB_adj_node_info_type adj;
    const bool isOneStretch = restriction.restr_node_cnt == 2;
    // Read only after the configuration tests, so an ignored restriction gives Ok even if its link
    // can't be found. Longer restrictions pass null, and IsOnClosedLink() reads their first link
    // when it needs it. Those without nodes pass null too, so for an administrative speed the kind
    // of road remains untested.
    if (isOneStretch && ReadFirstAdjacency(map, restriction, adj) != Status_t::Ok) {
        return Status_t::Failure;
    }
    applies =
        !rte_adj_disqualifies_restriction(cfg, map, restriction, isOneStretch ? &adj : nullptr);
    return Status_t::Ok;
}

std::uint16_t ClassesShutOutBy(const Restriction_t& restriction,
                               const MDB_adj_node_info_type* adj) {
    // Flags of 0x0003 shut out 0x1FFC; a link whose own classes are 0x0001 makes that 0x1FFD.
    return (~restriction.restr_flags & gcRestrictionClasses) |
           (adj != nullptr ? adj->AccessClasses() : 0);
}

}  // namespace unt

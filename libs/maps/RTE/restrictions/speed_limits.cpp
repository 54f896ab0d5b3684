/*
 * Turns speed signs, transport limits and administrative speeds into a speed class and step for
 * one adjacency. rte_find_speed_restr_ex runs a LinkSpeeds_t over the link's restrictions:
 * Consider drops those that do not hold, Take writes the lowest limit that counts to the
 * adjacency, and administrative speeds are only gathered by slot. FindAreaRules is handed the same
 * slots, and TakeAdminSpeed comes last because it compares with the pair that the signs left.
 * RTE_get_speed_restr_typ_lmt_ex reads a single sign through the same cnvrt_speed and
 * SpeedAsDriven.
 */
#include "RTE/restrictions/speed_limits.h"

#include "RTE/records/work_area.h"
#include "RTE/restrictions/in_force.h"
#include "RTE/restrictions/zones.h"
#include "UNT/nearest/road_rules.h"
#include "UNT/road/restrictions/payloads.h"

namespace unt {
namespace {

using Restriction_t = MDB_rte_restriction_type;

constexpr auto gcSpeedTypes = MDB_rte_restr_type_mask_create_for_type_array(
    std::array{restr_type::gcSpeedLimit, restr_type::gcTransportLimit, restr_type::gcAdminSpeed});

// The subtype of a speed sign.
struct Sign_t {
    static constexpr std::uint8_t cAdvised = 0;
    // One bit for each class that counts without any times: 0 and 8.
    static constexpr std::uint16_t cAlwaysClasses = 1 << cAdvised | 1 << 8;
    // Classes 1, 4 and 5 count only when the caller of SpeedOfSign lets them.
    static constexpr std::uint16_t cAtTimesClasses = 1 << 1 | 1 << 4 | 1 << 5;

    std::uint16_t word;

    // Bits 0 to 3 are the class, 4 to 8 the speed in steps of 5, and bit 9 the unit. A word of 672
    // is 512 + 160: class 0, ten steps or 50, in mph.
    std::uint8_t Class() const { return Bits(word, 0, 4); }
    std::uint8_t Speed() const { return Bits(word, 4, 5) * gcSpeedStepSize; }  // 0: no limit
    bool IsMph() const { return Bit(word, 9); }
};

// On a road of this class or a lower one an advised speed is taken as it stands.
constexpr std::uint8_t gcFastestSlowClass = 3;

// This is 64/103 rounded up, the inverse of gcKphPer64Mph. Rounded down, 103 km/h would come out
// of the shift as 63 mph and not as 64.
constexpr std::uint64_t gcMphPerKph = 166794847;  // in 1/2^28
constexpr unsigned gcMphPerKphShift = 28;
constexpr unsigned gcKphPer64Mph = 103;

bool IsAdvised(const Restriction_t& restriction) {
    return restriction.restr_type == restr_type::gcSpeedLimit &&
           Sign_t{restriction.restr_subtype}.Class() == Sign_t::cAdvised;
}

bool IsSpeedForVehicles(const Restriction_t& restriction) {
    return restriction.restr_type == restr_type::gcTransportLimit &&
           TransportTypeOf(restriction) == transport_type::gcSpeed;
}

std::optional<SpeedPair_t> SpeedOfSign(Sign_t sign, bool countsAtTimes) {
    const std::uint16_t classes =
        Sign_t::cAlwaysClasses | (countsAtTimes ? Sign_t::cAtTimesClasses : 0);
    if (!Bit(classes, sign.Class())) {
        return std::nullopt;
    }
    // A speed code of 0 has to become gcUnlimitedSpeed, or it would sort below every real limit.
    return convert_admin_speed_to_speed_cat_lmt(sign.Speed() != 0 ? sign.Speed() : gcUnlimitedSpeed,
                                                sign.IsMph());
}

bool IsLess(const AdminSpeed_t& a, const AdminSpeed_t& b) {
    return is_speed_less_than(a.speed, a.mph, b.speed, b.mph);
}

bool LiesAlong(const Restriction_t& restriction, const MDB_rte_node_info_type& node,
               const MDB_adj_node_info_type& adj) {
    return restriction.HoldsFromTo(node.node_id, adj.first_node, adj.link_id);
}

// Gathers the speeds that hold on one adjacency.
struct LinkSpeeds_t {
    const MDB_rte_nod_wa_type& map;
    RTE_wa_type* search;
    const MDB_rte_cfg_type& cfg;
    const NodeSite_t& site;
    SpeedSearch_t how;
    MDB_adj_node_info_type& adj;

    // Read before a limit is written to the adjacency, so that the mean in SpeedAsDriven does not
    // depend on the order of the signs. `adj` must stay declared above it.
    std::uint8_t ownClass = adj.SpeedPair().speed_class;
    // Starts behind every pair and not at the link's own, so the first limit taken replaces the
    // link's speed even where it is higher.
    SpeedPair_t lowestTaken = gcNoRestrictedSpeed;
    RestrictedSpeeds_t found{};
    AreaRules_t area{};

    Status_t Consider(const Restriction_t& restriction) {
        if (!LiesAlong(restriction, site.node, adj) ||
            (restriction.restr_type == restr_type::gcTransportLimit &&
             !IsSpeedForVehicles(restriction))) {
            return Status_t::Ok;
        }
        RestrictionDetails_t details;
        bool ignored = false, holds = false;
        AdminSlot_t slot{};
        // Has to come before cnvrt_speed, which reads the transport limit from `details`. An
        // ignored restriction leaves `holds` false.
        UNT_TRY(IsRestrictionIgnored(cfg, map, restriction, &adj, DestinationOf(search), details,
                                     ignored));
        if (!ignored) {
            UNT_TRY(DoConditionsHold(search, cfg, map, restriction, site.node.posn, how.windowed,
                                     slot, holds));
        }
        if (!holds) {
            return Status_t::Ok;
        }
        if (restriction.restr_type == restr_type::gcAdminSpeed) {
            // Only stored for now, since the winning slot is not known until the area's rules are
            // in.
            area.AddAdminSpeed(restriction, slot);
        } else if (const auto speed = cnvrt_speed(restriction, details, cfg, map)) {
            Take(restriction, *speed);
        }
        return Status_t::Ok;
    }

    void Take(const Restriction_t& restriction, SpeedPair_t speed) {
        // The advised speed is reported as signed, even when `how` keeps it off the adjacency.
        if (IsAdvised(restriction) && IsLowerPair(speed, found.advised)) {
            found.advised = speed;
        }
        const SpeedPair_t driven = SpeedAsDriven(restriction, speed, ownClass);
        if ((how.apply_advised || !IsAdvised(restriction)) && IsLowerPair(driven, lowestTaken)) {
            lowestTaken = driven;
            SetAdjacencySpeed(search, cfg, driven, adj);
        }
    }

    void TakeAdminSpeed() {
        const AdminSpeed_t limit = area.admin_speeds.Effective();
        found.admin.mph = limit.mph;
        found.admin_flag = limit.flag;
        // Without a limit, found.admin keeps the class and step that come behind every pair,
        // though its unit and flag are already set.
        if (limit.speed >= gcUnlimitedSpeed) {
            return;
        }
        found.admin = convert_admin_speed_to_speed_cat_lmt(limit.speed, limit.mph);
        // The adjacency has the speed of its signs by now, so an administrative speed can lower it
        // but not raise it.
        if (how.apply_admin &&
            is_admin_speed_less_than_adj_speed(limit.speed, limit.mph, adj.SpeedPair())) {
            SetAdjacencySpeed(search, cfg, found.admin, adj);
        }
    }
};

}  // namespace

std::optional<SpeedPair_t> cnvrt_speed(const Restriction_t& restriction,
                                       const RestrictionDetails_t& details,
                                       const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                                       bool allowTimed) {
    if (IsVehicleAmong(cfg, restriction.restr_flags, map.nod_wa.access_mask)) {
        return std::nullopt;
    }
    if (restriction.restr_type == restr_type::gcSpeedLimit) {
        return SpeedOfSign({restriction.restr_subtype}, allowTimed || restriction.IsTimed());
    }
    // A transport limit sets a speed only if the configuration has the vehicle's dimensions and
    // the details were read beforehand.
    if (!IsSpeedForVehicles(restriction) || !cfg.has_dimensions || !details.transport) {
        return std::nullopt;
    }
    const std::uint8_t speed = MDB_get_transport_value_as_speed(*details.transport);
    if (speed == 0) {
        return std::nullopt;
    }
    return rte_convert_speed_to_spd_cat_lmt(speed, !details.transport->IsMetric());
}

SpeedPair_t SpeedAsDriven(const Restriction_t& restriction, SpeedPair_t speed,
                          std::uint8_t linkClass) {
    // The mean is rounded down: on a class 6 road an advised class 3 becomes 4, and a step of 5
    // becomes 2. On a class 5 road an advised class 4 has a mean of 4, which is no gain, so it
    // keeps its class and its full step.
    const std::uint8_t mean = (linkClass + speed.speed_class) / 2;
    if (IsAdvised(restriction) && linkClass > gcFastestSlowClass && mean > speed.speed_class) {
        speed.speed_class = mean;
        speed.step = speed.HasStep() ? speed.step / 2 : speed.step;
    }
    return speed;
}

void SetAdjacencySpeed(const RTE_wa_type* search, const MDB_rte_cfg_type& cfg, SpeedPair_t pair,
                       MDB_adj_node_info_type& adj) {
    adj.SetSpeedPair(pair);
    // A walker's speed does not follow the step of a limit, so it goes the way of a pair without
    // one.
    if (pair.HasStep() && cfg.vehicle_type != vehicle::gcPedestrian) {
        adj.speed = SpeedOfLimit(cfg, pair);
    } else {
        adj.speed = search != nullptr ? SpeedOf(*search, pair) : 0;
    }
}

AdminSpeed_t admin_speeds_type::Effective() const {
    // An approved speed goes before an unapproved one, even a lower one. With 80 for all and 60
    // approved the result is 60; with 50 for all it is 50. IsLess may not see an unset speed,
    // hence the tests in front of it. With no slot set, the result is unset too.
    const auto& [all, unapproved, approved] = slots;
    const AdminSpeed_t& special = approved.IsSet() ? approved : unapproved;
    return !special.IsSet() || (all.IsSet() && IsLess(all, special)) ? all : special;
}

// Its byte has the speed in steps of 5 in bits 0 to 4, the unit in bit 5 and the flag in bit 6.
void fetch_and_update_admin_speeds(const Restriction_t& restriction, admin_speeds_type& speeds,
                                   AdminSlot_t slot) {
    // A byte of 42 is 32 + 10: ten steps make 50, bit 5 makes it mph, and the flag is off. Zero
    // steps mean no limit.
    const std::uint8_t stored = restriction.SpeedCode();
    const std::uint8_t speed = Bits(stored, 0, 5) * gcSpeedStepSize;
    const AdminSpeed_t limit{speed != 0 ? speed : gcUnlimitedSpeed, Bit(stored, 5), Bit(stored, 6)};
    AdminSpeed_t& lowest = speeds.slots[static_cast<std::size_t>(slot)];
    // Of two equal speeds the first one stays, with its flag.
    if (!lowest.IsSet() || IsLess(limit, lowest)) {
        lowest = limit;
    }
}

bool is_speed_less_than(std::uint8_t a, bool aMph, std::uint8_t b, bool bMph) {
    MDB_utl_assert_impl(a != gcUnknownSpeedLimit && b != gcUnknownSpeedLimit);
    // gcUnlimitedSpeed has no unit to convert, so it is compared as a plain number.
    if (aMph == bMph || a == gcUnlimitedSpeed || b == gcUnlimitedSpeed) {
        return a < b;
    }
    return rte_convert_speed_to_dmps(a, aMph) < rte_convert_speed_to_dmps(b, bMph);
}

bool is_admin_speed_less_than_adj_speed(std::uint8_t speed, bool mph, SpeedPair_t adjSpeed) {
    if (speed >= gcUnlimitedSpeed) {
        return false;
    }
    // IsLowerPair ignores units, so the speed is first put in the adjacency's own: 50 mph becomes
    // 5150 / 64 = 80 km/h, and 100 km/h becomes 62 mph.
    if (mph != adjSpeed.mph) {
        speed = mph ? speed * gcKphPer64Mph / 64 : speed * gcMphPerKph >> gcMphPerKphShift;
    }
    return IsLowerPair(rte_convert_speed_to_spd_cat_lmt(speed, adjSpeed.mph), adjSpeed);
}

SpeedPair_t convert_admin_speed_to_speed_cat_lmt(std::uint8_t speed, bool mph) {
    MDB_utl_assert_impl(speed != gcUnknownSpeedLimit);
    return speed >= gcUnlimitedSpeed ? SpeedPair_t{gcTopSpeedClass, gcUnlimitedStep, mph}
                                     : rte_convert_speed_to_spd_cat_lmt(speed, mph);
}

Status_t rte_find_speed_restr_ex(const MDB_rte_nod_wa_type& map, RTE_wa_type* search,
                                 const MDB_rte_cfg_type& cfg, const NodeSite_t& site,
                                 SpeedSearch_t how, MDB_adj_node_info_type& adj,
                                 RestrictedSpeeds_t* found) {
    // Changes `adj` as it goes, so after a failure the adjacency may have a new speed while
    // `found` is untouched.
    LinkSpeeds_t speeds{map, search, cfg, site, how, adj};
    UNT_TRY(ForEachLinkRestriction(map, search, site, gcSpeedTypes,
                                   [&](const Restriction_t& r) { return speeds.Consider(r); }));
    UNT_TRY(FindAreaRules(map, search, &cfg, site, how.windowed, &adj, speeds.area));
    speeds.TakeAdminSpeed();
    if (found != nullptr) {
        *found = speeds.found;
    }
    return Status_t::Ok;
}

Status_t RTE_get_speed_restr_typ_lmt_ex(const MDB_rte_nod_wa_type& map,
                                        const MDB_rte_node_info_type& node,
                                        const Restriction_t& restriction,
                                        const MDB_adj_node_info_type& adj,
                                        const MDB_rte_cfg_type& cfg, bool withUntimed,
                                        SpeedSign_t& sign) {
    sign = {};
    if (restriction.restr_type != restr_type::gcSpeedLimit || !LiesAlong(restriction, node, adj) ||
        rte_ignore_restriction(cfg, restriction, {}, &adj, map, nullptr)) {
        return Status_t::NotFound;
    }
    // A timed sign starts as not counting, and only the check of its times can change that.
    // Without a departure date it ends as NotFound.
    bool counts = !restriction.IsTimed() && withUntimed;
    if (std::uint32_t pos = restriction.restr_dtm_pos; pos != 0 && cfg.depart_date != nullptr) {
        UNT_TRY(CheckDateTimeModsAfter(0, map, DepartureOf(cfg), pos, false, counts));
    }
    const std::optional<SpeedPair_t> speed = cnvrt_speed(restriction, {}, cfg, map, withUntimed);
    if (!counts || !speed) {
        return Status_t::NotFound;
    }
    const SpeedPair_t driven = SpeedAsDriven(restriction, *speed, adj.SpeedPair().speed_class);
    // Filled before the limit is known, so `sign` is complete only when the result is Ok.
    sign = {Sign_t{restriction.restr_subtype}.Class(), 0, driven.mph, restriction.IsTimed()};
    return MDB_get_speed_lmt(driven, sign.limit) == Status_t::Ok ? Status_t::Ok
                                                                 : Status_t::NotFound;
}

}  // namespace unt

/*
 * Decides whether a vehicle, as the configuration describes it, may pass a transport limit, and
 * whether the modifiers of a restriction hold for it. A limit goes to LimitTest_t, which picks a
 * test by the limit's type and brings imperial values to metric ones before it compares. Modifiers
 * are read one after another from the node file until one does not hold or the last is reached.
 * Both ways share the length conversion and the rule for which trailers count, and neither keeps
 * state between calls.
 */
#include "RTE/restrictions/vehicle.h"

#include "RTE/tuning/regions.h"
#include "UNT/road/estimates.h"
#include "UNT/road/restrictions/payloads.h"
#include "UNT/road/restrictions/reader.h"

namespace unt {
namespace {

using Restriction_t = MDB_rte_restriction_type;

// Imperial lengths are in hundredths of a foot, and weights in short tons. In 1/10000:
constexpr std::uint64_t gcScale = 10000;
constexpr std::uint64_t gcMetresPerFoot = 3048;
constexpr std::uint64_t gcTonnesPerTon = 9072;

// Gross weights are compared in tenths of a tonne, while limits and modifiers give whole ones.
constexpr std::uint64_t gcTenths = 10;

// Bit n stands for hazard class n + 2, so these are classes 2, 4 and 5. A load of class 3 alone is
// not dangerous in this sense.
constexpr std::uint16_t gcDangerousHazards = 0b1101;

// A smaller axle count is taken as not set, and limits that depend on axles then let the vehicle
// pass.
constexpr std::uint8_t gcLeastAxles = 2;

// The result is rounded down: 1350 hundredths of a foot are 411.48 cm, which gives 411.
std::uint64_t Centimetres(std::uint64_t length, bool isMetric) {
    return isMetric ? length : length * gcMetresPerFoot / gcScale;
}

// What a motor home tows counts only for speeds, and only in a map that has such for motor homes.
std::uint8_t TrailersThatCount(const MDB_rte_cfg_type& cfg, const MDB_nod_wa_type& nod,
                               const Restriction_t& restriction) {
    const bool counts = cfg.vehicle_type != vehicle::gcMotorHome ||
                        (restriction.restr_type == restr_type::gcAdminSpeed &&
                         Bit(nod.restr_access_mask, vehicle::gcMotorHome));
    return counts ? cfg.trailers : 0;
}

// Each function answers whether the vehicle may pass.
struct LimitTest_t {
    const MDB_rte_cfg_type& cfg;
    const MDB_nod_wa_type& nod;
    const Restriction_t& restriction;
    const MDB_rte_transport_type& limit;
    const scposn_type* destination;

    bool Passes() const {
        using namespace transport_type;
        // A type that has no case here and lies outside the range of truck bans does not let the
        // vehicle pass.
        switch (limit.type) {
            case gcHeight:
                return KeepsLength(cfg.height_cm);
            case gcWeight:
                return IsLocalTrafficInAustria() || !HasValue() || KeepsWeight(limit.value);
            case gcAxleWeight:
                return !HasValue() || Keeps(cfg.axle_weight, Metric(limit.value));
            case gcLength:
                return KeepsLength(cfg.length_cm);
            case gcWidth:
                return KeepsLength(cfg.width_cm);
            case gcLoad:
                return PassesWithLoad();
            case gcAxles:
                // A limit with value 4 stops vehicles of five axles or more; four axles still
                // pass.
                return !HasValue() || cfg.AxleCount() < gcLeastAxles ||
                       cfg.AxleCount() < (limit.value + 1) % 256;
            case gcWeightByAxles:
                return !HasValue() || !HasAxlesOfLimit() || KeepsWeight(limit.WeightByAxles());
            default:
                return gcFirstTruckBan <= limit.type && limit.type <= gcLastTruckBan && PassesBan();
        }
    }

private:
    bool HasValue() const { return HasTransportValue(restriction); }
    std::uint16_t Hazards() const { return MDB_rte_get_hazard_mask(cfg); }

    // The limit is for up to so many axles, or for any number.
    bool HasAxlesOfLimit() const {
        // The value is one less than the highest axle count meant: 4 covers two to five axles.
        return cfg.AxleCount() >= gcLeastAxles &&
               (cfg.AxleCount() <= limit.value + 1 || limit.HoldsForAnyAxles());
    }

    // The destination must be nearer to the limit's position than the configured distance. At
    // exactly that distance the vehicle is no longer local, so a distance of 0 spares nobody.
    bool IsLocalTraffic() const {
        return destination != nullptr && Bit(restriction.restr_flags, vehicle::gcLocalAccess) &&
               MDB_estimate_distance({limit.lat, limit.lon}, *destination) < cfg.local_access_dist;
    }

    bool IsLocalTrafficInAustria() const {
        // The local test must come before the region test, because it is what rules out a null
        // `destination`.
        return limit.subtype != transport_subtype::gcNoLocalExemption && IsLocalTraffic() &&
               rte_is_position_in_region(*destination, SearchRegion_t::Austria);
    }

    // Rounds to the nearest unit: 40 short tons come in as 400 tenths, are 362.88 in metric
    // tenths, and give 363.
    std::uint64_t Metric(std::uint64_t weight) const {
        return limit.IsMetric() ? weight : (weight * gcTonnesPerTon + gcScale / 2) / gcScale;
    }

    // A limit for dangerous goods is about the load alone, whatever value it has.
    bool IsForDangerousGoods() const {
        return limit.subtype == transport_subtype::gcDangerousGoods;
    }
    bool HasNoDangerousGoods() const { return (Hazards() & gcDangerousHazards) == 0; }

    bool Keeps(std::uint32_t own, std::uint64_t most) const {
        if (IsForDangerousGoods()) {
            return HasNoDangerousGoods();
        }
        // A value equal to the limit passes, while 0 means not set and fails. Local traffic is
        // spared here only if the restriction is timed, and then even with a value that is not set
        // or too high.
        return (own != 0 && own <= most) || (restriction.IsTimed() && IsLocalTraffic());
    }
    bool KeepsLength(std::uint16_t own) const {
        return !HasValue() || Keeps(own, Centimetres(limit.value, limit.IsMetric()));
    }
    bool KeepsWeight(std::uint32_t most) const {
        // A metric limit of 7 becomes 70 tenths, so 7.0 t passes and 7.1 t does not.
        return Keeps(WeightInTenths(cfg), Metric(most * gcTenths));
    }

    // Without a value a ban holds whatever the weight.
    bool PassesBan() const {
        // This must precede the weight test: a trailer ban does not touch a vehicle without
        // trailers that count, however heavy it is.
        if (limit.subtype == transport_subtype::gcTrailer &&
            TrailersThatCount(cfg, nod, restriction) == 0) {
            return true;
        }
        // With a value the ban is a weight limit. Without one it stops everyone, except that a ban
        // for dangerous goods spares vehicles that carry none.
        return HasValue() ? KeepsWeight(limit.value)
                          : IsForDangerousGoods() && HasNoDangerousGoods();
    }

    bool PassesWithLoad() const {
        using namespace transport_subtype;
        // Local traffic is spared for this range of subtypes alone, and before the load is looked
        // at, so even a hazardous one passes.
        if (gcAnyHazard <= limit.subtype && limit.subtype <= gcHazardClass && IsLocalTraffic()) {
            return true;
        }
        switch (limit.subtype) {
            case gcAnyHazard:
                return Hazards() == 0;
            case gcOptionalLoad:
                // This limit counts only if the configuration asks for the check, and is then
                // treated like a ban.
                return !cfg.kind11_weight_check || PassesBan();
            case gcHazardClass:
                return !HasValue() || PassesHazardClass();
            default:
                // A tunnel category as the subtype is waived for a vehicle that ignores tunnel
                // limits; for others it works as a ban.
                return (IsTunnelCategory(limit.subtype) && cfg.IgnoresTunnelLimits()) ||
                       PassesBan();
        }
    }

    // The value is either a tunnel category or a hazard class. Class 1 stands for all hazards and
    // so stops any hazardous load, while a class without a bit stops nobody.
    bool PassesHazardClass() const {
        if (!IsTunnelCategory(limit.value)) {
            return (Hazards() & MDB_rte_get_hazard_mask_from_type(limit.value)) == 0;
        }
        // Categories from this level upward are closed to the vehicle, and 0 means that none is.
        const std::uint8_t closedFrom = MDB_get_transport_tunnel_category_restriction_level(cfg);
        return closedFrom == 0 || limit.value < closedFrom;
    }
};

// For a motor home, no trailers means just that; otherwise it is the least number.
bool HasTrailers(const MDB_rte_cfg_type& cfg, const MDB_nod_wa_type& nod,
                 const Restriction_t& restriction, std::uint32_t count) {
    const std::uint8_t trailers = TrailersThatCount(cfg, nod, restriction);
    // A count of 0 would otherwise hold for everyone, as any number is at least 0. The trailers
    // compared are those that count, so a motor home that tows may still match 0.
    const bool isExact = count == 0 && cfg.vehicle_type == vehicle::gcMotorHome &&
                         restriction.restr_type == restr_type::gcAdminSpeed;
    return isExact ? trailers == 0 : trailers >= count;
}

bool Holds(const MDB_rte_trans_mod_type& modifier, const MDB_rte_cfg_type& cfg,
           const MDB_nod_wa_type& nod, const Restriction_t& restriction) {
    // Unlike Metric, the conversion below rounds down: 40 short tons give 362 tenths here, not
    // 363.
    const std::uint64_t tenths = modifier.value * gcTenths;
    switch (modifier.kind) {
        case ModifierKind_t::HigherThan:
            // The comparison is strict, so the modifier does not hold at the exact height, nor for
            // a height of 0, which is one that is not set.
            return cfg.height_cm > Centimetres(modifier.value, modifier.IsMetric());
        case ModifierKind_t::HeavierThan:
            return WeightInTenths(cfg) >
                   (modifier.IsMetric() ? tenths : tenths * gcTonnesPerTon / gcScale);
        case ModifierKind_t::Trailers:
            return HasTrailers(cfg, nod, restriction, modifier.value);
        case ModifierKind_t::Hazard:
            // With `dimension_flag` set, hazard modifiers never hold, and neither does a
            // restriction that has one.
            return !cfg.dimension_flag && (MDB_rte_get_hazard_mask(cfg) &
                                           MDB_rte_get_hazard_mask_from_type(modifier.value)) != 0;
        case ModifierKind_t::LongerThan:
            return cfg.length_cm > Centimetres(modifier.value, modifier.IsMetric());
        case ModifierKind_t::Approval:
            // A value of 0 asks for no approval and holds for every vehicle; the slot then tells
            // that the speed is meant for the unapproved.
            return modifier.value == 0 || MDB_rte_cfg_is_approval_set(cfg, modifier.value);
    }
    // A kind without a case above does not narrow the restriction.
    return true;
}

}  // namespace

bool KeepsTransportLimit(const MDB_rte_cfg_type& cfg, const MDB_nod_wa_type& nod,
                         const Restriction_t& restriction, const MDB_rte_transport_type& limit,
                         const scposn_type* destination) {
    return LimitTest_t{cfg, nod, restriction, limit, destination}.Passes();
}

Status_t get_transport_modifier_status(const Restriction_t& restriction,
                                       const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                                       AdminSlot_t& slot, bool& applies) {
    // Set before the loop, as a restriction without modifiers has position 0 and never enters it.
    slot = AdminSlot_t::All;
    applies = true;
    std::uint32_t pos = restriction.restr_mod_pos;
    // The loop ends at the first modifier that does not hold, or after the last one. Nothing but
    // the read can move `pos` on to the next.
    for (MDB_rte_trans_mod_type modifier; pos != 0 && applies && !modifier.IsLast();) {
        UNT_TRY(MDB_rte_get_trans_mod(pos, map.nod_wa.nod_file, modifier));
        applies = Holds(modifier, cfg, map.nod_wa, restriction);
        // The slot is set even if the approval does not hold, so it means something only when
        // `applies` is true. A later approval replaces the slot of an earlier one.
        if (modifier.kind == ModifierKind_t::Approval) {
            slot = modifier.value == 0 ? AdminSlot_t::Unapproved : AdminSlot_t::Approved;
        }
    }
    return Status_t::Ok;
}

}  // namespace unt

/*
 * Reads the propane rules stored for a restriction and tests the tanks of the vehicle's
 * configuration against them. MDB_get_propane_data() has to come first, as it yields the kind and
 * the place where the sets of conditions begin. The sets vary in length, so the walk keeps a bit
 * position and each set starts where the one before ended. The final check either runs through the
 * sets until one is met, or decides by the kind alone. Amounts in any unit are turned into grams
 * before they are compared.
 */
#include "RTE/restrictions/propane.h"

#include <algorithm>
#include <numeric>

#include "UNT/core/bits/bit_reader.h"

namespace unt {
namespace {

using Tanks_t = std::span<const std::uint32_t>;

// Four bits count to 15 at most, which is the room a PropaneConditionSet_t has, so a stored count
// can't overrun it.
constexpr unsigned gcCountBits = 4;

constexpr std::uint8_t gcTankCountUnit = 0;
constexpr std::uint8_t gcFirstTotalUnit = 5;
constexpr std::uint8_t gcLastUnit = 8;

// Grams in a tenth of the unit, as a fraction of whole numbers. A stored value has up to 14 bits,
// and 16383 times 477749 exceeds 32 bits, so the product needs 64. The quotient fits into 32
// again.
struct GramsPerUnit_t {
    std::uint64_t multiplier, divisor;
};
// In the order of units 1 to 4, which 5 to 8 repeat. Units 3 and 7 both use the third entry, where
// a value of 200, or 20 pounds, gives 9071 grams.
constexpr GramsPerUnit_t gcGramsPerUnit[] = {{493, 10}, {477749, 2560}, {116119, 2560}, {1000, 10}};

// Without the flag the list is empty even if tanks are set, so the checks find nothing to object
// to.
Tanks_t TanksOf(const MDB_rte_cfg_type& cfg) {
    const bool hasAny = cfg.propane_flag && cfg.propane_data != nullptr;
    return hasAny ? Tanks_t(cfg.propane_data, cfg.propane_tank_count) : Tanks_t();
}

// Four bits for the unit, two for n, and a value of 4n + 2.
Status_t ReadCondition(mdb_fbitbuf_tag_type& bits, PropaneCondition_t& condition) {
    std::uint32_t head = 0;
    UNT_TRY(mdb_fbitbuf_fetch(bits, head, 6));
    condition.unit = Bits(head, 0, 4);
    // The length is 2, 6, 10 or 14 bits. With n = 2 it is 10, for values up to 1023.
    return mdb_fbitbuf_fetch(bits, condition.value, Bits(head, 4, 2) * 4 + 2);
}

// The smallest tanks take the smallest limits that hold them.
bool DoAllTanksFit(Tanks_t tanks, const PropaneConditionSet_t& set) {
    // Each limit serves one tank, so more tanks than limits can't fit. This also keeps the tanks
    // within `sizes`.
    if (tanks.size() > set.count) {
        return false;
    }
    std::array<std::uint32_t, PropaneConditionSet_t::cMaxConditions> sizes{}, limits{};
    std::ranges::partial_sort_copy(tanks, sizes);
    std::ranges::transform(set.Conditions(), limits.begin(), convert_limit_to_grams);
    // Only the limits in use are sorted, or the zeros behind them would move to the front.
    std::ranges::sort(std::span(limits).first(set.count));
    std::size_t placed = 0;
    for (std::size_t i = 0; i < set.count && placed < tanks.size(); ++i) {
        // A limit too small for the smallest tank left holds none of the others either, so it can
        // be passed over. Tanks of 4000 and 9000 grams fit limits of 3000, 5000 and 10000: the
        // first is skipped, the others take one tank each. With 5000 and 8000 the second tank
        // stays unplaced.
        placed += sizes[placed] <= limits[i] ? 1 : 0;
    }
    return placed == tanks.size();
}

bool Meets(const MDB_rte_cfg_type& cfg, PropaneKind_t kind, const PropaneConditionSet_t& set) {
    if (kind == PropaneKind_t::TankByTank) {
        return DoAllTanksFit(TanksOf(cfg), set);
    }
    return std::ranges::none_of(set.Conditions(), [&](const PropaneCondition_t& condition) {
        return rte_does_rte_config_violate_propane_condition(cfg, condition);
    });
}

Status_t ViolatesEverySet(const MDB_rte_cfg_type& cfg, const MDB_rte_nod_wa_type& map,
                          const MDB_propane_data_type& data, bool& violated) {
    PropaneSetWalk_t walk;
    PropaneConditionSet_t set;
    Status_t status = MDB_get_1st_propane_condition_set(walk, map, data, set);
    while (status == Status_t::Ok && !Meets(cfg, data.kind, set)) {
        status = MDB_get_next_propane_condition_set(walk, map, data, set);
    }
    // The loop ends with Ok at the first set that is met, and with NotFound when none was. A list
    // of no sets therefore counts as violated. Any other status is a failure to read, and is
    // passed on.
    violated = status == Status_t::NotFound;
    return violated ? Status_t::Ok : status;
}

}  // namespace

//     0  the length of the rest
//     1  bits 0-1: bytes to pass over before the sets; bits 2-4: the kind; bits 5-6: the flag
Status_t MDB_get_propane_data(const MDB_rte_nod_wa_type& map,
                              const MDB_rte_restriction_type& restriction,
                              MDB_propane_data_type& data) {
    data = {};
    const std::uint32_t pos = restriction.restr_propane_pos;
    if (restriction.restr_type != restr_type::gcPropane || pos == gcNone) {
        return Status_t::Failure;
    }
    std::uint8_t head = 0;
    UNT_TRY(mdb_fread_number(map.nod_wa.nod_file, FilePos_t{pos} + 1, head));
    data.kind = static_cast<PropaneKind_t>(Bits(head, 2, 3));
    data.flag = Bits(head, 5, 2);
    // Other kinds keep gcNone as their position, by which HasConditions() tells them apart. With
    // `pos` 100 and one byte to pass over, the sets begin at 103.
    if (PropaneKind_t::OneSet <= data.kind && data.kind <= PropaneKind_t::TankByTank) {
        data.sets_pos = pos + 2 + Bits(head, 0, 2);
    }
    return Status_t::Ok;
}

Status_t MDB_get_1st_propane_condition_set(PropaneSetWalk_t& walk, const MDB_rte_nod_wa_type& map,
                                           const MDB_propane_data_type& data,
                                           PropaneConditionSet_t& set) {
    // Widened before the multiplication, as bit positions outgrow 32 bits from 512 MiB on. For a
    // kind without conditions the result means nothing, but the call below fails before using it.
    walk = {std::uint64_t{data.sets_pos} * 8, 1};
    if (data.kind == PropaneKind_t::AnyOfSets) {
        std::uint8_t first = 0;
        UNT_TRY(mdb_fread_number(map.nod_wa.nod_file, data.sets_pos, first));
        // The number of sets takes half a byte, so the first set begins in the middle of it.
        walk.sets_left = Bits(first, 0, gcCountBits);
        walk.bit_pos += gcCountBits;
    }
    return MDB_get_next_propane_condition_set(walk, map, data, set);
}

Status_t MDB_get_next_propane_condition_set(PropaneSetWalk_t& walk, const MDB_rte_nod_wa_type& map,
                                            const MDB_propane_data_type& data,
                                            PropaneConditionSet_t& set) {
    set.count = 0;
    if (!data.HasConditions()) {
        return Status_t::Failure;
    }
    if (walk.sets_left == 0) {
        return Status_t::NotFound;
    }
    mdb_fbitbuf_tag_type bits;
    std::uint32_t count = 0;
    UNT_TRY(mdb_fbitbuf_init(map.nod_wa.nod_file, walk.bit_pos / 8, walk.bit_pos % 8, bits));
    UNT_TRY(mdb_fbitbuf_fetch(bits, count, gcCountBits));
    for (; set.count < count; ++set.count) {
        UNT_TRY(ReadCondition(bits, set.conditions[set.count]));
    }
    // The walk moves on only after the whole set has been read, so a failure leaves it at the
    // start of the same set.
    walk.bit_pos = mdb_fbitbuf_tell_bit_pos(bits);
    --walk.sets_left;
    return Status_t::Ok;
}

std::uint32_t convert_limit_to_grams(const PropaneCondition_t& condition) {
    if (condition.unit == gcTankCountUnit || condition.unit > gcLastUnit) {
        return 0;
    }
    const GramsPerUnit_t grams = gcGramsPerUnit[(condition.unit - 1) % std::size(gcGramsPerUnit)];
    return static_cast<std::uint32_t>(condition.value * grams.multiplier / grams.divisor);
}

bool rte_does_size_violate_propane_condition(std::uint64_t grams,
                                             const PropaneCondition_t& condition) {
    // A tank exactly at the limit is still allowed.
    return grams > convert_limit_to_grams(condition);
}

bool rte_does_rte_config_violate_propane_condition(const MDB_rte_cfg_type& cfg,
                                                   const PropaneCondition_t& condition) {
    const Tanks_t tanks = TanksOf(cfg);
    const auto isTooMuch = [&](std::uint64_t grams) {
        return rte_does_size_violate_propane_condition(grams, condition);
    };
    if (condition.unit == gcTankCountUnit) {
        return tanks.size() > condition.value;
    }
    if (condition.unit < gcFirstTotalUnit) {
        return std::ranges::any_of(tanks, isTooMuch);
    }
    // A unit above 8 must be caught here, since it would convert to a limit of 0 grams. The sum
    // starts as 64 bits so that the tanks together can't wrap.
    return condition.unit <= gcLastUnit &&
           isTooMuch(std::accumulate(tanks.begin(), tanks.end(), std::uint64_t{0}));
}

Status_t rte_does_rte_config_violate_propane_restr(const MDB_rte_cfg_type& cfg,
                                                   const MDB_rte_nod_wa_type& map,
                                                   const MDB_propane_data_type& data,
                                                   bool& violated) {
    if (cfg.propane_flag && data.HasConditions()) {
        return ViolatesEverySet(cfg, map, data, violated);
    }
    const Tanks_t tanks = TanksOf(cfg);
    const auto isFilled = [](std::uint32_t grams) { return grams != 0; };
    // Two tanks of 0 grams pass where only empty tanks are allowed, but not where no tanks are. A
    // kind that is neither of these is not violated.
    violated = data.kind == PropaneKind_t::OnlyEmptyTanks
                   ? std::ranges::any_of(tanks, isFilled)
                   : data.kind == PropaneKind_t::NoTanks && !tanks.empty();
    return Status_t::Ok;
}

}  // namespace unt

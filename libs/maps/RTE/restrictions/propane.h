#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "UNT/road/config/config.h"
#include "UNT/road/restrictions/restriction.h"
#include "UNT/road/rte_work_area.h"

// Rules on the propane tanks that a vehicle may carry, as into a tunnel.
namespace unt {

enum class PropaneKind_t : std::uint8_t {
    OnlyEmptyTanks = 1,
    NoTanks = 2,
    OneSet = 3,      // all conditions of the set must be met
    AnyOfSets = 4,   // all conditions of one of the sets must be met
    TankByTank = 5,  // each tank needs a condition of its own
};

struct MDB_propane_data_type {
    PropaneKind_t kind{};
    std::uint8_t flag = 0;
    std::uint32_t sets_pos = gcNone;  // for a kind without conditions

    bool HasConditions() const { return sets_pos != gcNone; }
};

// Unit 0 limits the number of tanks. Units 1 to 4 limit each tank, and 5 to 8 all together, in
// tenths of a litre, a US gallon, a pound and a kilogram.
struct PropaneCondition_t {
    std::uint8_t unit = 0;
    std::uint32_t value = 0;
};

struct PropaneConditionSet_t {
    static constexpr std::size_t cMaxConditions = 15;

    std::uint8_t count = 0;
    std::array<PropaneCondition_t, cMaxConditions> conditions;

    std::span<const PropaneCondition_t> Conditions() const { return {conditions.data(), count}; }
};

struct PropaneSetWalk_t {
    std::uint64_t bit_pos = 0;  // of the next set
    std::uint8_t sets_left = 0;
};

// Failure for a restriction that has none.
Status_t MDB_get_propane_data(const MDB_rte_nod_wa_type& map,
                              const MDB_rte_restriction_type& restriction,
                              MDB_propane_data_type& data);

// NotFound behind the last. Failure for a kind without conditions.
Status_t MDB_get_1st_propane_condition_set(PropaneSetWalk_t& walk, const MDB_rte_nod_wa_type& map,
                                           const MDB_propane_data_type& data,
                                           PropaneConditionSet_t& set);
Status_t MDB_get_next_propane_condition_set(PropaneSetWalk_t& walk, const MDB_rte_nod_wa_type& map,
                                            const MDB_propane_data_type& data,
                                            PropaneConditionSet_t& set);

// 0 for a unit that is no amount.
std::uint32_t convert_limit_to_grams(const PropaneCondition_t& condition);
bool rte_does_size_violate_propane_condition(std::uint64_t grams,
                                             const PropaneCondition_t& condition);

// Without `propane_flag` nothing is violated.
bool rte_does_rte_config_violate_propane_condition(const MDB_rte_cfg_type& cfg,
                                                   const PropaneCondition_t& condition);
Status_t rte_does_rte_config_violate_propane_restr(const MDB_rte_cfg_type& cfg,
                                                   const MDB_rte_nod_wa_type& map,
                                                   const MDB_propane_data_type& data,
                                                   bool& violated);

}  // namespace unt

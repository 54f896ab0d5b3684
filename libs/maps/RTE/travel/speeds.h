#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "RTE/records/route.h"
#include "UNT/core/status.h"
#include "UNT/road/config/speed_classes.h"
#include "UNT/road/graph/adjacency.h"

// How fast a road is travelled, and how fast it may be. A speed without a unit is in tenths of a
// metre a second; a pace is in 1/1024 seconds a metre.
namespace unt {

struct MDB_rte_cfg_type;
struct RTE_wa_type;

// Works out the speeds of the classes, `min_time_factor` and the average fuel rates from `wa.cfg`.
// All that takes a work area here and in fuel.h needs that first.
void rte_fill_speed_tables(RTE_wa_type& wa);
// Puts `custom_speeds` in their place, to time a route that has been found.
void UseCustomSpeeds(RTE_wa_type& wa);

// How fast the search's vehicle goes. The pair must have a speed.
std::uint16_t SpeedOf(const RTE_wa_type& wa, SpeedPair_t pair);
// The speed of a vehicle that drives at the limit, as far as `max_speed` lets it. The pair must
// have a step too.
std::uint16_t SpeedOfLimit(const MDB_rte_cfg_type& cfg, SpeedPair_t pair);
void rte_assign_adj_speeds_from_speed_cat_lmt(const RTE_wa_type& wa,
                                              std::span<MDB_adj_node_info_type> adjacencies);

// Rounded, and no faster than the configuration's `max_speed`.
std::uint32_t SecondsFor(const RTE_wa_type& wa, std::uint32_t metres, std::uint16_t speed);

// The mean over two stretches, by the time that each takes. A speed of 0 is not known.
std::uint16_t rte_get_average_hist_speed(std::uint16_t speedA, std::uint32_t distanceA,
                                         std::uint16_t speedB, std::uint32_t distanceB);

// The speed of a pair in mph; none for a pair without one.
std::optional<std::uint8_t> rte_convert_spd_cat_lmt_to_speed(std::uint8_t speedClass,
                                                             std::uint8_t step);
SpeedPair_t rte_convert_speed_to_spd_cat_lmt(std::uint16_t speed, bool mph);
// Without a step, the configured speed of the class. The pair must have a speed.
std::uint8_t rte_speed_cat_lmt_to_mph_lmt(const RTE_wa_type& wa, SpeedPair_t pair);

inline constexpr std::uint8_t gcUnlimitedSpeed = 254;
inline constexpr std::uint8_t gcUnknownSpeedLimit = 255;

// In the pair's unit, or gcUnlimitedSpeed. Failure when the pair states no limit.
Status_t MDB_get_speed_lmt(SpeedPair_t pair, std::uint8_t& limit);

// The limits that hold on a link: its own, which is a range when only the class is known, and up to
// two of a speed restriction.
struct MDB_speed_lmt_info_type {
    std::uint8_t low = 0, high = gcUnknownSpeedLimit;
    bool mph = false;
    std::uint8_t second = gcUnknownSpeedLimit;
    bool second_mph = false;
    std::uint8_t third = gcUnknownSpeedLimit;
    bool third_mph = false;
    bool restriction_flag = false;
};

// Whether the slope between two elevations, up or down, reaches the configuration's `hilly_grade`.
// All three are metres, and an elevation may be gcUnknownElevation.
bool RTE_is_seg_hilly(const MDB_rte_cfg_type& cfg, std::int16_t from, std::int16_t to,
                      std::int32_t length);

}  // namespace unt

#pragma once

#include <cstddef>
#include <cstdint>

#include "UNT/core/math/dates.h"
#include "UNT/road/config/multimodal.h"

// Times and speeds as the transit search counts them: in whole seconds, and minutes of the day.
namespace unt {

inline constexpr std::uint32_t gcMinutesPerDay = 24 * 60;

// Days of the week count from 1, Sunday. `days` may be negative, down to a week.
constexpr std::uint8_t DayOfWeekAfter(unsigned dayOfWeek, int days) {
    constexpr int cDaysPerWeek = 7;
    return static_cast<std::uint8_t>((dayOfWeek - 1 + cDaysPerWeek + days) % cDaysPerWeek + 1);
}

// A minute that has begun counts.
constexpr std::uint32_t MinuteOfDay(const time_type& time) {
    return time.hours * 60u + time.minutes + (time.seconds != 0 ? 1 : 0);
}

// In centimetres a second, rounded down.
constexpr std::uint32_t SpeedFromMph(std::uint8_t mph) {
    return mph * 45800u / 1024;
}

struct ModeSpeed_t {
    std::uint32_t speed = 0;     // in any unit
    std::uint32_t factor = 100;  // of which there are so many to a metre a second

    // 0 without a speed.
    constexpr std::uint32_t SecondsFor(std::uint32_t metres) const {
        return speed == 0 ? 0
                          : static_cast<std::uint32_t>((std::uint64_t{2} * factor * metres + 1) /
                                                       (std::uint64_t{2} * speed));
    }
};

using ModeSpeeds_t = PerTransitMode_t<ModeSpeed_t>;

constexpr ModeSpeeds_t SpeedsOf(const _MDB_rte_multi_config_type& cfg) {
    ModeSpeeds_t speeds;
    for (std::size_t mode = 0; mode < speeds.size(); ++mode) {
        speeds[mode].speed = SpeedFromMph(cfg.mode_speed[mode]);
    }
    return speeds;
}

// Numbers of modes come from files, and one that is unknown counts as this.
inline constexpr std::size_t gcDefaultTransitMode = 2;
constexpr const ModeSpeed_t& SpeedOf(const ModeSpeeds_t& speeds, std::uint8_t mode) {
    return speeds[mode < speeds.size() ? mode : gcDefaultTransitMode];
}

}  // namespace unt

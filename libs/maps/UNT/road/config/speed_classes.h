#pragma once

#include <array>
#include <cstdint>

// How maps state speeds: a class, and steps of 5 above the base of that class, in km/h or mph.
namespace unt {

inline constexpr std::uint8_t gcSpeedClassCount = 8;
inline constexpr std::uint8_t gcTopSpeedClass = 7;
inline constexpr std::uint8_t gcNoSpeedClass = 8;  // no speed at all: no limit and no cost

inline constexpr std::uint8_t gcSpeedStepSize = 5;
inline constexpr std::uint8_t gcUnlimitedStep = 6;   // in the top class: the road has no limit
inline constexpr std::uint8_t gcClassSpeedStep = 7;  // only the class is known

template <typename Value>
using PerSpeedClass_t = std::array<Value, gcSpeedClassCount>;

inline constexpr PerSpeedClass_t<std::uint8_t> RTE_speed_base_kph = {0,  10, 30,  50,
                                                                     70, 90, 100, 130};
inline constexpr PerSpeedClass_t<std::uint8_t> RTE_speed_base_mph = {0, 5, 20, 30, 40, 55, 65, 80};

struct SpeedPair_t {
    std::uint8_t speed_class = 0;
    std::uint8_t step = 0;
    bool mph = false;

    constexpr bool HasSpeed() const { return speed_class < gcSpeedClassCount; }
    constexpr bool HasStep() const { return step < gcClassSpeedStep; }
    constexpr bool IsUnlimited() const {
        return speed_class == gcTopSpeedClass && step == gcUnlimitedStep;
    }

    // In the pair's unit, like Speed(), and only for a pair that has a speed.
    constexpr std::uint8_t Base() const {
        return (mph ? RTE_speed_base_mph : RTE_speed_base_kph)[speed_class];
    }
    constexpr std::uint8_t Speed() const {
        return static_cast<std::uint8_t>(Base() + gcSpeedStepSize * step);
    }

    friend bool operator==(const SpeedPair_t&, const SpeedPair_t&) = default;
};

// Into tenths of a metre a second.
constexpr std::uint16_t rte_convert_speed_to_dmps(std::uint16_t speed, bool mph) {
    constexpr std::uint32_t cPer1024Mph = 4580;
    constexpr std::uint32_t cPer1024Kph = 2850;
    return static_cast<std::uint16_t>(speed * (mph ? cPer1024Mph : cPer1024Kph) / 1024);
}

// In tenths of a metre a second.
using ClassSpeeds_t = PerSpeedClass_t<std::uint16_t>;

inline constexpr ClassSpeeds_t gcDefaultClassSpeeds = [] {
    ClassSpeeds_t speeds = {5, 13, 25, 35, 45, 58, 67, 80};  // mph
    for (std::uint16_t& speed : speeds) {
        speed = rte_convert_speed_to_dmps(speed, true);
    }
    return speeds;
}();

}  // namespace unt

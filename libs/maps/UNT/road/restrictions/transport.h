#pragma once

#include <cstdint>

namespace unt {

// Values of a transport limit's `type`.
namespace transport_type {
inline constexpr std::uint8_t gcHeight = 0;
inline constexpr std::uint8_t gcWeight = 1;
inline constexpr std::uint8_t gcAxleWeight = 2;
inline constexpr std::uint8_t gcLength = 3;
inline constexpr std::uint8_t gcWidth = 4;
inline constexpr std::uint8_t gcLoad = 5;
inline constexpr std::uint8_t gcFirstTruckBan = 6;  // for all trucks, or those above a weight
inline constexpr std::uint8_t gcLastTruckBan = 8;
inline constexpr std::uint8_t gcSpeed = 9;
inline constexpr std::uint8_t gcWarning = 10;
inline constexpr std::uint8_t gcAxles = 12;
inline constexpr std::uint8_t gcWeightByAxles = 13;
}  // namespace transport_type

// Values of its `subtype`.
namespace transport_subtype {
inline constexpr std::uint8_t gcNoLocalExemption = 1;
inline constexpr std::uint8_t gcTrailer = 8;
inline constexpr std::uint8_t gcAnyHazard = 9;
inline constexpr std::uint8_t gcDangerousGoods = 10;
inline constexpr std::uint8_t gcOptionalLoad = 11;  // counts with `kind11_weight_check`
inline constexpr std::uint8_t gcFirstTunnelCategory = 12;
inline constexpr std::uint8_t gcLastTunnelCategory = 15;
inline constexpr std::uint8_t gcHazardClass = 16;  // its value is the class, or a tunnel category
inline constexpr std::uint8_t gcFirstSlope = 17;
inline constexpr std::uint8_t gcLastSlope = 18;
}  // namespace transport_subtype

// A sign that limits what may be carried on a road.
struct MDB_rte_transport_type {
    std::uint32_t value = 0;        // MDB_get_transport_value_type() tells what it holds
    std::int32_t lat = 0, lon = 0;  // where the limit ends
    std::uint8_t type = 0;          // the kind of limit
    std::uint8_t subtype = 0;       // the kind of vehicle or load that it concerns
    std::uint8_t flag = 0;
    std::uint16_t value2 = 0;
    std::uint8_t flag2 = 0;

    constexpr bool IsMetric() const { return flag != 0; }

    // Of gcWeightByAxles, where the value is a number of axles: the weight that goes with it, and
    // whether that holds for any number.
    constexpr std::uint16_t WeightByAxles() const { return value2; }
    constexpr bool HoldsForAnyAxles() const { return flag2 != 0; }
};

enum class TransportValue_t : std::uint8_t {
    None = 0,
    Weight = 1,
    Length = 2,
    PackedHazard = 3,
    Speed = 4,
    Percent = 5,
    Axles = 6,
};

TransportValue_t MDB_get_transport_value_type(const MDB_rte_transport_type& transport);

// Weights are stored in tenths, and lengths in hundredths.
float MDB_get_transport_value_as_weight(const MDB_rte_transport_type& transport);
float MDB_get_transport_weight_per_num_axles_weight(const MDB_rte_transport_type& transport);
float MDB_get_transport_value_as_length(const MDB_rte_transport_type& transport,
                                        std::uint8_t* qualifier = nullptr);
std::uint8_t MDB_get_transport_value_as_speed(const MDB_rte_transport_type& transport,
                                              std::uint8_t* qualifier = nullptr);
std::int8_t MDB_get_transport_value_as_percent(const MDB_rte_transport_type& transport);
std::uint8_t MDB_get_transport_value_as_packed_hazard(const MDB_rte_transport_type& transport);

}  // namespace unt

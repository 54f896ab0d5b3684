#pragma once

#include <cstdint>

namespace unt {

// A sign that limits what may be carried on a road.
struct MDB_rte_transport_type {
    std::uint32_t value = 0;        // MDB_get_transport_value_type() tells what it holds
    std::int32_t lat = 0, lon = 0;  // where the limit ends
    std::uint8_t type = 0;          // the kind of limit
    std::uint8_t subtype = 0;       // the kind of vehicle or load that it concerns
    std::uint8_t flag = 0;          // the value is metric
    std::uint16_t value2 = 0;       // the weight that goes with a number of axles
    std::uint8_t flag2 = 0;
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

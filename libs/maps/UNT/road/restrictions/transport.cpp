/*
 * Tells what kind of value a transport limit holds, and turns its raw bits into a number. A caller
 * asks MDB_get_transport_value_type() first and then calls the getter that fits, because the
 * getters never look at the type and give a number for any limit. The functions keep no state, and
 * change nothing but the caller's qualifier.
 */
#include "UNT/road/restrictions/transport.h"

#include <iterator>

#include "UNT/core/bytes.h"

namespace unt {
namespace {

// Only these low bits count, and higher ones are dropped: 0x80FA is the weight 25.0, from 0xFA =
// 250 tenths.
constexpr unsigned gcWeightBits = 14;
constexpr unsigned gcLengthBits = 15;
constexpr unsigned gcSpeedBits = 7;

float WeightOf(std::uint32_t word) {
    return static_cast<float>(Bits(word, 0, gcWeightBits) / 10.0);
}

void TellQualifier(const MDB_rte_transport_type& transport, std::uint8_t* qualifier) {
    // Null is allowed, for a caller that has no use for the flag.
    if (qualifier != nullptr) {
        *qualifier = transport.flag;
    }
}

}  // namespace

TransportValue_t MDB_get_transport_value_type(const MDB_rte_transport_type& transport) {
    using enum TransportValue_t;
    // This has to come before the table, which would call every load a weight.
    if (transport.type == transport_type::gcLoad &&
        transport.subtype == transport_subtype::gcHazardClass) {
        return PackedHazard;
    }
    if (transport.type == transport_type::gcWarning &&
        transport.subtype >= transport_subtype::gcFirstSlope &&
        transport.subtype <= transport_subtype::gcLastSlope) {
        return Percent;
    }
    // Indexed by type, so the order must follow the numbers in transport_type. Types from 14 on
    // are past its end and give None.
    constexpr TransportValue_t cByType[] = {Length, Weight, Weight, Length, Length, Weight, Weight,
                                            Weight, Weight, Speed,  None,   None,   Axles,  Axles};
    return transport.type < std::size(cByType) ? cByType[transport.type] : None;
}

float MDB_get_transport_value_as_weight(const MDB_rte_transport_type& transport) {
    return WeightOf(transport.value);
}

float MDB_get_transport_weight_per_num_axles_weight(const MDB_rte_transport_type& transport) {
    return WeightOf(transport.WeightByAxles());
}

float MDB_get_transport_value_as_length(const MDB_rte_transport_type& transport,
                                        std::uint8_t* qualifier) {
    TellQualifier(transport, qualifier);
    return static_cast<float>(Bits(transport.value, 0, gcLengthBits) / 100.0);
}

std::uint8_t MDB_get_transport_value_as_speed(const MDB_rte_transport_type& transport,
                                              std::uint8_t* qualifier) {
    TellQualifier(transport, qualifier);
    return static_cast<std::uint8_t>(Bits(transport.value, 0, gcSpeedBits));
}

std::int8_t MDB_get_transport_value_as_percent(const MDB_rte_transport_type& transport) {
    // The low byte is signed: 0xFA gives -6.
    return static_cast<std::int8_t>(transport.value);
}

std::uint8_t MDB_get_transport_value_as_packed_hazard(const MDB_rte_transport_type& transport) {
    return static_cast<std::uint8_t>(transport.value);
}

}  // namespace unt

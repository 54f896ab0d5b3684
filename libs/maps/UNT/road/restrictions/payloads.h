#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "UNT/road/nod_work_area.h"
#include "UNT/road/restrictions/restriction.h"
#include "UNT/road/restrictions/transport.h"

// The data that some restrictions only point at.
namespace unt {

// Lanes count from 1.
struct LaneConnection_t {
    std::uint8_t from = 0, to = 0;

    friend bool operator==(const LaneConnection_t&, const LaneConnection_t&) = default;
};

// How a restriction's lane connections are stored: in pairs of two numbers of equal width.
struct LaneLayout_t {
    std::uint8_t width_code = 0;
    std::uint8_t count = 0;  // 0 for a restriction of another type

    // 0 when they are not stored, because each lane leads on to the one of the same number.
    constexpr unsigned PairBits() const { return width_code == 1 ? 4 : width_code == 2 ? 10 : 0; }
};

LaneLayout_t LaneLayoutOf(const MDB_rte_restriction_type& restriction);

struct LaneConnectionReader_t {
    LaneLayout_t layout;
    std::uint32_t pos = 0;
    std::uint8_t next = 0;
};

// NotFound for a restriction without lane connections. Full when some remain for another call.
Status_t mdb_init_lane_con_read(const MDB_rte_restriction_type& restriction,
                                LaneConnectionReader_t& reader);
Status_t mdb_get_lane_cons(const MDB_nod_wa_type& nod, LaneConnectionReader_t& reader,
                           std::span<LaneConnection_t> connections, std::size_t& count);
Status_t MDB_get_lane_cons_from_restriction(const MDB_nod_wa_type& nod,
                                            const MDB_rte_restriction_type& restriction,
                                            std::span<LaneConnection_t> connections,
                                            std::size_t& count);

struct LaneMarkingReader_t {
    std::uint32_t pos = 0;
    std::uint8_t remaining = 0;
};

// A byte for each lane. Failure for a restriction without markings; NotFound behind the last.
Status_t mdb_init_lane_marking_read(const MDB_rte_restriction_type& restriction,
                                    LaneMarkingReader_t& reader);
Status_t mdb_get_lane_marking(const MDB_nod_wa_type& nod, LaneMarkingReader_t& reader,
                              std::uint8_t& marking);
// All lane markings, in reverse order where traffic keeps left. Full unless there is room for just
// as many.
Status_t MDB_get_lane_markings_from_restriction(const MDB_nod_wa_type& nod,
                                                const MDB_rte_restriction_type& restriction,
                                                std::span<std::uint8_t> markings);

constexpr std::uint8_t MDB_get_nearby_poi_category_from_restriction(
    const MDB_rte_restriction_type& restriction) {
    return static_cast<std::uint8_t>(restriction.restr_subtype);
}

// Of a transport limit: the `type` that its record will have, and whether that holds a value.
constexpr std::uint8_t TransportTypeOf(const MDB_rte_restriction_type& restriction) {
    return Bits(restriction.restr_subtype, 4, 4);
}
constexpr bool HasTransportValue(const MDB_rte_restriction_type& restriction) {
    return Bit(restriction.restr_subtype, 8);
}

// NotFound for a restriction that is no transport limit. `end` is the first byte behind its data.
Status_t mdb_rte_get_transport_info_with_end_location(const File_t& file,
                                                      const MDB_rte_restriction_type& restriction,
                                                      MDB_rte_transport_type& transport,
                                                      FilePos_t& end);
Status_t MDB_rte_get_transport_info(const File_t& file, const MDB_rte_restriction_type& restriction,
                                    MDB_rte_transport_type& transport);

}  // namespace unt

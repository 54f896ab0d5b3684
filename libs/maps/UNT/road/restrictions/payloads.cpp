/*
 * Fetches what a restriction keeps elsewhere in the file: lane connections, lane markings and the
 * details of a transport limit. Lanes go through a small reader that an init call fills from the
 * restriction and later calls move on; the functions ending in `from_restriction` run both steps
 * at once. A transport limit is read in one go, first a head of fixed size and then values whose
 * bit widths depend on its type.
 */
#include "UNT/road/restrictions/payloads.h"

#include <algorithm>
#include <utility>

#include "UNT/core/bits/bit_reader.h"

namespace unt {
namespace {

using Restriction_t = MDB_rte_restriction_type;

// Differs from a position of 0, which stands for lanes that lead straight on: with this code there
// are no connections, whatever the count says.
constexpr std::uint8_t gcNoLanesCode = 3;
constexpr unsigned gcMarkingCountBits = 6;

constexpr std::size_t gcTransportHeadSize = 7;

Status_t ReadPair(const MDB_nod_wa_type& nod, const LaneConnectionReader_t& reader,
                  LaneConnection_t& connection) {
    const unsigned pairBits = reader.layout.PairBits();
    std::uint32_t from = reader.next, to = reader.next;
    if (reader.pos != 0) {
        // Each pair is found from its index alone, so a reader can resume at any pair. With ten
        // bits to a pair, pair 3 starts at bit 30, which is byte 3, bit 6.
        const unsigned at = reader.next * pairBits;
        mdb_fbitbuf_tag_type bits;
        UNT_TRY(mdb_fbitbuf_init(nod.nod_file, FilePos_t{reader.pos} + at / 8, at % 8, bits));
        UNT_TRY(mdb_fbitbuf_fetch(bits, from, pairBits / 2));
        UNT_TRY(mdb_fbitbuf_fetch(bits, to, pairBits / 2));
    }
    // The file counts lanes from 0. Without a position both numbers are still the index, so lane 1
    // leads to lane 1.
    connection = {static_cast<std::uint8_t>(from + 1), static_cast<std::uint8_t>(to + 1)};
    return Status_t::Ok;
}

// The widths of what follows the head of a transport limit, in this order.
struct ValueLayout_t {
    unsigned flag = 0, value = 0, value2 = 0, flag2 = 0;

    // Rounded up to whole bytes: a weight's 15 bits take 2, the 20 bits of a weight by axles take
    // 3.
    unsigned Size() const { return (flag + value + value2 + flag2 + 7) / 8; }
};

ValueLayout_t ValueLayoutOf(const MDB_rte_transport_type& transport) {
    switch (MDB_get_transport_value_type(transport)) {
        case TransportValue_t::Length:
            return {1, 15};
        case TransportValue_t::Weight:
            return {1, 14};
        case TransportValue_t::PackedHazard:
            return {0, 4};
        case TransportValue_t::Speed:
            return {1, 7};
        case TransportValue_t::Percent:
            return {0, 8};
        case TransportValue_t::Axles:
            return transport.type == transport_type::gcWeightByAxles ? ValueLayout_t{1, 4, 14, 1}
                                                                     : ValueLayout_t{1, 4};
        default:
            return {};
    }
}

Status_t ReadValues(const File_t& file, FilePos_t& pos, MDB_rte_transport_type& transport) {
    const ValueLayout_t layout = ValueLayoutOf(transport);
    std::uint32_t stored = 0;
    UNT_TRY(mdb_fread_number(file, pos, stored, layout.Size()));
    pos += layout.Size();
    // Each call cuts its bits off the low end, so the four calls below must keep the order of the
    // layout. For a weight by axles they take bit 0, bits 1 to 4, bits 5 to 18 and bit 19.
    const auto take = [&](unsigned width) {
        return Bits(std::exchange(stored, stored >> width), 0, width);
    };
    transport.flag = take(layout.flag);
    transport.value = take(layout.value);
    transport.value2 = take(layout.value2);
    transport.flag2 = take(layout.flag2);
    if (MDB_get_transport_value_type(transport) == TransportValue_t::PackedHazard) {
        ++transport.value;  // classes count from 1
    }
    return Status_t::Ok;
}

}  // namespace

LaneLayout_t LaneLayoutOf(const Restriction_t& restriction) {
    // The six bits tell the index of the last pair, so the count is 1 to 64 and 0 is left to mean
    // another type. A subtype of 0x21 gives code 1 and index 2: three pairs of four bits.
    const auto layout = [](unsigned word, unsigned lastPairAt) {
        return LaneLayout_t{static_cast<std::uint8_t>(Bits(word, 0, 2)),
                            static_cast<std::uint8_t>(Bits(word, lastPairAt, 6) + 1)};
    };
    switch (restriction.restr_type) {
        case restr_type::gcLaneConnections:
            return layout(restriction.restr_subtype, 4);
        case restr_type::gcGuidanceLanes:
            return layout(restriction.restr_lane_byte, 2);
        default:
            return {};
    }
}

Status_t mdb_init_lane_con_read(const Restriction_t& restriction, LaneConnectionReader_t& reader) {
    reader = {};
    const LaneLayout_t layout = LaneLayoutOf(restriction);
    if (layout.count == 0 || layout.width_code == gcNoLanesCode) {
        return Status_t::NotFound;
    }
    reader = {layout, restriction.restr_lane_pos};
    return Status_t::Ok;
}

Status_t mdb_get_lane_cons(const MDB_nod_wa_type& nod, LaneConnectionReader_t& reader,
                           std::span<LaneConnection_t> connections, std::size_t& count) {
    // The reader moves on only behind a pair that was read. Five pairs with room for two come as
    // Full, Full and Ok, with counts of 2, 2 and 1.
    for (count = 0; reader.next < reader.layout.count; ++count, ++reader.next) {
        if (count == connections.size()) {
            return Status_t::Full;
        }
        UNT_TRY(ReadPair(nod, reader, connections[count]));
    }
    return Status_t::Ok;
}

Status_t MDB_get_lane_cons_from_restriction(const MDB_nod_wa_type& nod,
                                            const Restriction_t& restriction,
                                            std::span<LaneConnection_t> connections,
                                            std::size_t& count) {
    count = 0;
    // Lost on return, so after Full the rest can't be fetched by another call; room for 64 is
    // enough for any restriction.
    LaneConnectionReader_t reader;
    UNT_TRY(mdb_init_lane_con_read(restriction, reader));
    return mdb_get_lane_cons(nod, reader, connections, count);
}

Status_t mdb_init_lane_marking_read(const Restriction_t& restriction, LaneMarkingReader_t& reader) {
    reader = {restriction.restr_b29_pos,
              static_cast<std::uint8_t>(Bits(restriction.restr_byte4, 0, gcMarkingCountBits))};
    // After Failure the reader may still have a count without a position, so it must not be used.
    return reader.pos != gcNone && reader.remaining != 0 ? Status_t::Ok : Status_t::Failure;
}

Status_t mdb_get_lane_marking(const MDB_nod_wa_type& nod, LaneMarkingReader_t& reader,
                              std::uint8_t& marking) {
    if (reader.remaining == 0) {
        return Status_t::NotFound;
    }
    UNT_TRY(mdb_fread_number(nod.nod_file, reader.pos, marking));
    ++reader.pos;
    --reader.remaining;
    return Status_t::Ok;
}

Status_t MDB_get_lane_markings_from_restriction(const MDB_nod_wa_type& nod,
                                                const Restriction_t& restriction,
                                                std::span<std::uint8_t> markings) {
    LaneMarkingReader_t reader;
    UNT_TRY(mdb_init_lane_marking_read(restriction, reader));
    // Too much room is refused as well, so the caller must take the size from the low six bits of
    // `restr_byte4`.
    if (markings.size() != reader.remaining) {
        return Status_t::Full;
    }
    for (std::uint8_t& marking : markings) {
        UNT_TRY(mdb_get_lane_marking(nod, reader, marking));
    }
    // Only here is the order turned; reading one marking at a time gives them as stored.
    if (nod.HasFlag(graph_flag::gcDrivesOnLeft)) {
        std::ranges::reverse(markings);
    }
    return Status_t::Ok;
}

//     0  u8   subtype
//     1  u24  latitude of its end
//     4  u24  longitude
//     7       the values, if it has any
Status_t mdb_rte_get_transport_info_with_end_location(const File_t& file,
                                                      const Restriction_t& restriction,
                                                      MDB_rte_transport_type& transport,
                                                      FilePos_t& end) {
    transport = {.type = TransportTypeOf(restriction)};
    end = restriction.restr_xport_pos;
    if (restriction.restr_type != restr_type::gcTransportLimit || end == 0) {
        return Status_t::NotFound;
    }
    std::array<std::uint8_t, gcTransportHeadSize> head;
    UNT_TRY(mdb_fread(file, end, head));
    end += head.size();
    transport.subtype = head[0];
    transport.lat = Coordinate24At(head, 1);
    transport.lon = Coordinate24At(head, 4);
    // Without a value the data ends behind the 7 bytes of the head; a weight by axles ends 3 bytes
    // later.
    return HasTransportValue(restriction) ? ReadValues(file, end, transport) : Status_t::Ok;
}

Status_t MDB_rte_get_transport_info(const File_t& file, const Restriction_t& restriction,
                                    MDB_rte_transport_type& transport) {
    FilePos_t end = 0;
    return mdb_rte_get_transport_info_with_end_location(file, restriction, transport, end);
}

}  // namespace unt

#pragma once

#include <array>
#include <cstdint>

#include "RTE/transit/tables/lines.h"

// A strand is one way that vehicles of a line go: its stops, in the order of riding.
namespace unt {

inline constexpr std::size_t gcMostStrandStops = 256;

struct _RTE_multi_strand_type {
    std::uint32_t strand = gcNone;
    std::uint32_t line = gcNone;
    std::uint16_t stop_count = 0;
    std::array<std::uint32_t, gcMostStrandStops> stops{};  // their offsets
};

// `next`, which may be null, receives the offset of the strand that follows in the table. NotFound
// at the end of the table, and Full for a strand with too many stops.
Status_t RTE_get_strand_info(std::uint32_t strand, const _MDB_multi_nod_wa_type& wa,
                             _RTE_multi_strand_type& info, std::uint32_t* next = nullptr);

// Finds the line of a strand without reading its stops.
Status_t FindLineOf(std::uint32_t strand, const _MDB_multi_nod_wa_type& wa,
                    MDB_multi_line_info_type& line);

// A strand with its line.
struct MDB_multi_link_info_type {
    struct Stop_t {
        std::uint32_t number = 0;
        std::uint32_t map_id = 0;
    };

    std::uint32_t strand = gcNone;
    std::uint16_t stop_count = 0;
    std::array<Stop_t, gcMostStrandStops> stops{};
    MDB_multi_line_info_type line;
};

Status_t MDB_get_multi_link_info(std::uint32_t strand, const _MDB_multi_nod_wa_type& wa,
                                 MDB_multi_link_info_type& info);

// The walk over all strands. `strand` moves on to the next with each call; NotFound at the end.
Status_t MDB_get_next_strand(const _MDB_multi_nod_wa_type& wa, std::uint32_t& strand,
                             MDB_multi_link_info_type& info);
inline Status_t MDB_get_first_strand(const _MDB_multi_nod_wa_type& wa, std::uint32_t& strand,
                                     MDB_multi_link_info_type& info) {
    return MDB_get_next_strand(wa, strand = 0, info);
}

}  // namespace unt

#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "UNT/core/box.h"
#include "UNT/core/file.h"

// The shapes of lines and areas: a first position, and a stream of bits with the differences from
// each position to the next. A second stream may refine the positions.
//
// A stream has no count. Decoding ends where its bits do, so spare bits in the last byte can make
// a further position. Each function answers Failure when the file lacks bytes of the stream or the
// resolution is impossible. The boxes are right across the 180° meridian.
namespace unt {

// All zeros without points.
MDB_bbox_type BoxAround(std::span<const scposn_type> points);

// Bits of `dlt_flags`. An extra value is a few bits that follow each position.
namespace dlt_flag {
inline constexpr std::uint8_t gcOneExtraBit = 1u << 0;
inline constexpr std::uint8_t gcKeepExtraBits = 1u << 1;       // in the low bits of the latitude
inline constexpr std::uint8_t gcExtraBitsDescribed = 1u << 2;  // by the stream's header
}  // namespace dlt_flag

struct MDB_unpck_dlts_ws_type {
    FilePos_t stream_pos = 0;
    std::uint32_t stream_size = 0;  // in bytes
    std::uint8_t rsltn = 0;         // bits of a coordinate, 1 to 32
    std::uint8_t dlt_flags = 0;
    scposn_type start{};  // not used for refining

    // What the decoder found.
    std::size_t count = 0;  // of positions that were decoded or refined
    MDB_bbox_type bbox{};   // around the positions that count
    bool has_xbits = false;
};

// Decodes a shape, which has its start at least. It replaces what `points` held; without them only
// the count and the box are found.
Status_t mdb_unpck_dlts(const File_t& file, MDB_unpck_dlts_ws_type& ws,
                        std::vector<scposn_type>* points);

// Adds a pair of differences to each of the points, as far as the stream goes.
Status_t mdb_unpck_dlt_er_dlts_pl(const File_t& file, MDB_unpck_dlts_ws_type& ws,
                                  std::vector<scposn_type>& points);

struct MDB_unpck_er_dlts_ws_type {
    FilePos_t stream_pos = 0;
    std::uint32_t stream_size = 0;
    std::uint8_t er_bits = 0;  // how many bits below the upper 24 are refined, at most 8

    MDB_bbox_type bbox{};  // around the refined points
};

// Refines the points by a stream without header, whose fields all have one width. Points that the
// stream does not reach are removed.
Status_t mdb_unpck_nbit_er_dlts(const File_t& file, MDB_unpck_er_dlts_ws_type& ws,
                                std::vector<scposn_type>& points);

}  // namespace unt

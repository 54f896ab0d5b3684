#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "UNT/core/box.h"

// A split is a place on a line where an attribute changes. These functions edit a line so that its
// splits stay where they are on the ground.
namespace unt {

// Places on a segment are counted in 255ths.
inline constexpr std::uint8_t gcWholeSegment = 255;

// A line's further splits are dropped.
inline constexpr std::size_t gcMaxSplits = 255;

struct MDB_2d_split_type {
    std::uint16_t seg = 0;  // the point at which its segment begins
    std::uint8_t frac = 0;
    std::uint8_t val = 0;  // of the attribute from here on

    friend bool operator==(const MDB_2d_split_type&, const MDB_2d_split_type&) = default;
};

using Splits_t = std::vector<MDB_2d_split_type>;  // in their order along the line

// A split that waits at the joint of two pieces, until the next point comes.
struct split_edge_type {
    bool pending = false;
    scposn_type edge_pos{};
    std::uint8_t edge_val = 0;
};

// The splits next to a point of the line, in the order of travel: one before the point and one
// after it. A position that was not found has gcUnsetLat.
struct split_spec_type {
    scposn_type pos1{gcUnsetLat, 0};
    std::uint32_t val1 = 0;
    scposn_type vtx_pos{gcUnsetLat, 0};
    scposn_type pos2{gcUnsetLat, 0};
    std::uint32_t val2 = 0;
    std::uint32_t vtx_val = 0;
};

// The line must have the split's segment.
scposn_type PlaceOfSplit(std::span<const scposn_type> line, const MDB_2d_split_type& split);

// Where b lies on the way from a over b to c: 1 to gcWholeSegment.
std::uint8_t get_splits_ratio(const scposn_type& a, const scposn_type& b, const scposn_type& c);

// Appends a point. A split on the last point moves along to the new one.
void lbuf_pushback(std::vector<scposn_type>& line, const scposn_type& point, Splits_t& splits,
                   split_edge_type& edge);

// Inserts a point before the one at `index`, or at the end.
void lbuf_pushinsert(std::vector<scposn_type>& line, std::size_t index, const scposn_type& point,
                     Splits_t& splits);

// Moves the first point, if there is one. When that cuts the first split off, it is removed.
void lbuf_front(std::vector<scposn_type>& line, const scposn_type& point, Splits_t& splits);

// The splits next to the point at `index`, for a travel that comes from `from`, passes the point
// and goes on to `to`.
split_spec_type splits_special(std::span<const scposn_type> line, std::size_t index,
                               const Splits_t& splits, const scposn_type& from,
                               const scposn_type& to);

}  // namespace unt

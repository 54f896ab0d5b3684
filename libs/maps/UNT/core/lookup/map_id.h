#pragma once

#include <cstdint>
#include <variant>

#include "GEO/position.h"
#include "GEO/qmap_id.h"
#include "UNT/core/status.h"

// Packs what names a feature, a place on it or a route node into the 16 bytes of an
// MDB_qmap_id_type, and unpacks it. User data stores these ids, so every bit stays where it is, and
// what packing loses stays lost. The `x` and `nf` fields mean something only to their callers.
namespace unt {

struct MDB_work_area_type;

namespace qmap_kind {
inline constexpr std::uint8_t gcPlaceOnLine = 1;
inline constexpr std::uint8_t gcArea = 3;
inline constexpr std::uint8_t gcAddress = 13;
inline constexpr std::uint8_t gcIntersection = 15;
inline constexpr std::uint8_t gcOtherIntersection = 30;  // is packed as gcIntersection
inline constexpr std::uint8_t gcRouteNode = 31;
inline constexpr std::uint8_t gcRouteTurn = 33;
}  // namespace qmap_kind

// What an id of kind gcPlaceOnLine packs.
struct QmapLinePlace_t {
    std::uint32_t map_id = 0;
    scposn_type posn{};    // is not packed
    std::uint32_t x1 = 0;  // 25 bits
    std::uint8_t x2 = 0;   // 5 bits
    std::uint8_t x3 = 0;   // 3 bits
    bool x4 = false, x5 = false;
    std::uint16_t x6 = 0;
    std::uint32_t x7 = 0;  // 28 bits
    bool x8 = false;
};

// What the ids of features pack. Areas, addresses and intersections keep the upper 24 bits of their
// position; points (kinds 5, 8, 12, 14, 18, 20 and 32) keep none.
struct QmapFeature_t {
    std::uint32_t map_id = 0;
    scposn_type posn{};
    std::uint32_t feature_ref = 0;

    // Only for intersections. Of a tile without road links the present level is packed too, and
    // comes back in the upper half of `lvl_hi`.
    const MDB_work_area_type* wa = nullptr;
    std::uint8_t lvl_lo = 0;  // 4 bits
    std::uint8_t lvl_hi = 0;
};

// What an id of kind 23 packs. It can't be unpacked.
struct QmapKind23_t {
    static constexpr std::uint8_t cKind = 23;

    std::uint32_t map_id = 0;
    std::uint32_t x1 = 0;  // 23 bits
    std::uint8_t x2 = 0, x3 = 0, x4 = 0;
    std::uint32_t x5 = 0;
    bool x6 = false, x7 = false;
};

// What the ids of kinds gcRouteNode and gcRouteTurn pack. Distances are rounded to multiples of
// 256. An id holds either a node or a distance along the link: a turn always the distance, a node
// only when it has no number, and that distance then comes back as its number.
struct QmapRouteNode_t {
    static constexpr std::int32_t cNoNode = -1;

    std::uint32_t map_id = 0;   // 28 bits
    std::uint32_t link_id = 0;  // 22 bits
    std::int32_t sublink_len = 0;
    std::int32_t node_id = 0;
    std::int32_t along_dist = 0;
    std::uint8_t maneuver = 0;
    // Known are nf1: the whole link; nf2: from the backward search; nf4: controlled access; nf5:
    // lane guidance; nf6: a toll; nf7: a junction view.
    bool nf1 = false, nf2 = false, nf3 = false, nf4 = false, nf5 = false;
    bool nf6 = false, nf7 = false;  // count only without nf8
    bool nf8 = false;
    bool nf9 = false;                 // counts only without nf8, and comes back with it
    bool nf10 = false, nf11 = false;  // count only with nf8
    std::uint8_t nf_bits = 0;         // 2 bits
    std::uint8_t map_id_hi = 0;       // 4 bits; not packed with nf9
};

struct QmapKind43_t {
    static constexpr std::uint8_t cKind = 43;

    std::uint32_t map_id = 0;
    std::uint32_t x1 = 0;  // 22 bits are packed, and 21 come back
    std::uint32_t x2 = 0;  // 24 bits
    std::uint8_t x3 = 0;   // 5 bits
    std::uint8_t x4 = 0;   // 3 bits
    std::uint8_t x5 = 0;   // 1 bit
    std::uint32_t x6 = 0;  // 24 bits
};

struct QmapKind44_t {
    static constexpr std::uint8_t cKind = 44;

    std::uint32_t map_id = 0;
    std::uint32_t x1 = 0, x2 = 0;  // the upper 24 bits of each
    std::uint32_t x3 = 0;
    std::uint8_t x4 = 0;
};

struct QmapKind45_t {
    static constexpr std::uint8_t cKind = 45;

    std::uint32_t map_id = 0;
    std::uint32_t x1 = 0;
    std::uint8_t x2 = 0;  // 4 bits
    std::uint32_t x3 = 0;
    std::uint8_t x4 = 0;  // 4 bits, only when x2 is 2 or 4
};

using MDB_bld_qmap_id_input_type =
    std::variant<std::monostate, QmapLinePlace_t, QmapFeature_t, QmapKind23_t, QmapRouteNode_t,
                 QmapKind43_t, QmapKind44_t, QmapKind45_t>;

// Failure when the kind is not one of the input's. The id is then invalid: all ones in `qid_w4`.
Status_t MDB_bld_qmap_id(std::uint8_t kind, MDB_qmap_id_type& id,
                         const MDB_bld_qmap_id_input_type& input);

// Failure, and an empty input, for a kind that can't be unpacked.
Status_t MDB_extract_qmap_id(MDB_bld_qmap_id_input_type& input, const MDB_qmap_id_type& id);

}  // namespace unt

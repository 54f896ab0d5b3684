#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "UNT/core/box.h"
#include "UNT/core/bytes.h"
#include "UNT/core/feature_ref.h"
#include "UNT/tile/extended/local_fields.h"

// Areas, lines and points as the readers deliver them. A record that is used again keeps the
// memory of its points.
namespace unt {

// How much of a shape is wanted: the `mode` of the readers. Any number above 1 asks for all, but a
// road of format 2 gives no more points than that number.
namespace shape_mode {
inline constexpr std::uint16_t gcNoPoints = 0;
inline constexpr std::uint16_t gcFirstPoint = 1;
inline constexpr std::uint16_t gcAllPoints = 257;
inline constexpr std::uint16_t gcEveryPoint = 0x7FFF;
// May be added to a mode: a line's extra bit for each point stays in the lowest bit of its
// latitude.
inline constexpr std::uint16_t gcKeepExtraBits = 0x8000;

constexpr std::uint16_t PointsWanted(std::uint16_t mode) {
    return mode & ~gcKeepExtraBits;
}
}  // namespace shape_mode

inline constexpr MDB_bbox_type gcUnsetBox{gcUnsetLat, 0, gcUnsetLat, 0};

// An area, or the shape of a line.
struct mdb_ual_type_tag {
    std::uint16_t type = 0;
    std::uint8_t subtype = 0;
    std::uint32_t feature_ref = 0;
    std::uint32_t label_ref = gcNone;
    MDB_bbox_type bbox = gcUnsetBox;
    MDB_lcl_field_type local_fields;
    bool extra_bits = false;  // the shape was stored with an extra bit for each point
    std::vector<scposn_type> points;

    geo::Box_t BoundingBox() const;
};

// What a line has beside its shape. The road fields come only from the routing graph.
struct LineAttributes_t {
    std::uint8_t road_flag0 = 0;  // the mark of which MDB_adj_node_info_type::IsMarked() tells
    bool one_way = false;
    std::uint8_t road_flag2 = 0;  // a tunnel
    // Whether access is controlled; the speed class (3 bits) and limit (4); the link's index in its
    // node block.
    std::array<std::uint8_t, 4> road_attrs{};
    std::uint32_t net_ofs = gcNone;  // its link in NET, which then has its labels
    std::uint32_t lnk_ref = gcNone;  // its splits, for MDB_get_2d_line_splits()

    constexpr bool IsTunnel() const { return road_flag2 != 0; }
    constexpr bool HasControlledAccess() const { return Bit(road_attrs[0], 0); }
};

struct MDB_uline_type : LineAttributes_t {
    mdb_ual_type_tag shape;
};

struct MDB_upnt_type {
    std::uint16_t type = 0;
    std::uint8_t subtype = 0;
    std::uint32_t feature_ref = 0;
    std::uint32_t label_ref = gcNone;
    scposn_type posn{gcUnsetLat, 0};
    MDB_lcl_field_type local_fields;
    std::uint32_t poi_ref = gcNone;  // its details, which then have its label

    // Only of extended points.
    std::uint32_t ext_poi_ref = gcNone;
    std::uint32_t ext_val = 0;
    std::uint16_t ext_type_alt = 0xFFFF;
    std::uint16_t ext_type_orig = 0;  // before a local field overrode it
    std::uint8_t ext_subtype_orig = 0;
};

// The routing nodes along a line, which the reader of the routing graph fills in.
struct MDB_uline_node_info_type {
    struct Node_t {
        std::uint32_t id = gcNone;
        std::uint16_t point = 0;  // of the line
    };

    std::vector<Node_t> nodes;
};

// What a caller may want to know of a line that comes from the routing graph.
struct MDB_uline_optional_info_type {
    std::uint8_t count = 0;                               // of the line's routing nodes
    std::unique_ptr<MDB_uline_node_info_type> node_info;  // present to ask for it
};

// Empties the record and names the feature that a direct read is to fetch.
void mdb_init_ual(mdb_ual_type_tag& shape, std::uint32_t ref, FeatureKind_t kind);
void MDB_init_area(mdb_ual_type_tag& area, std::uint32_t ref);
void MDB_init_line(MDB_uline_type& line, std::uint32_t ref);
void MDB_init_pnt(MDB_upnt_type& point, std::uint32_t ref);

inline void MDB_ual_copy(mdb_ual_type_tag& to, const mdb_ual_type_tag& from) {
    to = from;
}

inline void MDB_uline_optional_info_init(MDB_uline_optional_info_type& info) {
    info = {};
}
inline void MDB_uline_optional_info_set_fetch_node_info(MDB_uline_optional_info_type& info) {
    info.node_info = std::make_unique<MDB_uline_node_info_type>();
}
inline void MDB_uline_optional_info_free(MDB_uline_optional_info_type& info) {
    info = {};
}

}  // namespace unt

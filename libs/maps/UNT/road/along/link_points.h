#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "UNT/core/work_area.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/tile/features/records.h"

// Between positions and places on a link, at the current level. Distances are in semicircles.
// `line` is only room to work in, and `mode` a shape_mode that asks for all points.
namespace unt {

struct mdb_link_pnt_info_tag_type {
    static constexpr std::uint16_t cNoLine = 0xFFFF;
    static constexpr std::uint32_t cUnanswered = 0x7FFFFFFF;

    bool interp = false;  // it is not the point at which its segment ends
    std::uint8_t one_way = gcTwoWay;
    std::uint16_t line_ndx = cNoLine;
    std::uint16_t seg_ndx = 0;
    scposn_type posn{};
    std::int32_t heading = 0;
    std::uint32_t dist = cUnanswered;  // from the position that was asked for
    std::uint32_t along = 0;           // from the start of the link
};

// What a caller may keep of each line of a link, so that a later call reads few of them.
struct mdb_line_cache_type {
    MDB_bbox_type bbox;
    std::uint32_t len = 0;
    std::uint16_t line_ndx = mdb_link_pnt_info_tag_type::cNoLine;
};

// What is asked of a link. Each member is empty, or has an entry for each result.
struct LinkPointQueries_t {
    // The nearest points are wanted. Of two that are equally near, the later one.
    std::span<const scposn_type> positions{};
    // Without positions, the points so far along the link are wanted; beyond its end, that is the
    // last. With them, they choose between equally near points.
    std::span<const std::uint32_t> distances{};
    // Unless gcNone, a position is looked for only on this line.
    std::span<const std::uint32_t> line_refs{};
};

// NotFound for a link without lines. An empty `cache` is filled.
//
// With shape_mode::gcKeepExtraBits, the first two positions are a start and a goal: where both lie
// on a roundabout, and the start at its closing point, the start is taken from the beginning.
Status_t mdb_get_link_points(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                             std::uint32_t linkId, const LinkPointQueries_t& queries,
                             std::span<mdb_link_pnt_info_tag_type> results,
                             std::vector<mdb_line_cache_type>* cache = nullptr);

// How far along a link its point nearest to `position` lies, and how long the link is. At the most
// detailed level both are scaled to its stored length, which format 2 lacks.
Status_t mdb_get_distances(MDB_work_area_type& wa, std::uint32_t linkId,
                           const scposn_type& position, MDB_uline_type& line, std::uint16_t mode,
                           std::uint32_t& toNearest, std::uint32_t& length);

// Measures as mdb_get_distances() does, but never scales the two.
Status_t MeasureLink(MDB_work_area_type& wa, std::uint32_t linkId, const scposn_type& position,
                     MDB_uline_type& line, std::uint16_t mode, std::uint32_t& toNearest,
                     std::uint32_t& length);

}  // namespace unt

#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "UNT/core/work_area.h"
#include "UNT/road/links/link_header.h"
#include "UNT/tile/features/records.h"

namespace unt {

// The piece of a link between two points of one of its lines.
struct LinkSegment_t {
    std::uint32_t line_ndx = 0, seg_ndx = 0;
    scposn_type from{}, to{};
    std::int32_t cos_lat = 0;  // of its line
    bool one_way = false;
    std::uint32_t marks = 0;  // up to `from`: the segment point at or before it

    std::uint32_t LengthTo(const scposn_type& point) const;
    std::uint32_t Length() const { return LengthTo(to); }
};

// Walks the link from its start, until `visit` answers false; NotFound if it never does. `line`
// holds the segment's line meanwhile.
Status_t ForEachLinkSegment(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                            std::uint16_t mode,
                            const std::function<bool(const LinkSegment_t&)>& visit);

// All segments of the link, from its start.
Status_t ReadLinkSegments(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                          std::uint16_t mode, std::vector<LinkSegment_t>& segments);

}  // namespace unt

#pragma once

#include <cstdint>
#include <span>
#include <utility>

#include "UNT/core/work_area.h"
#include "UNT/road/links/link_header.h"

// The lines that draw a link. In format 1 they lie in RGN. In format 2 each stretch between two
// routing nodes is a line, of the most detailed level. `mode` is that of the line readers.
namespace unt {

// The segment points of a link are its ends and the points that its lines mark; only they can be
// routing nodes. With shape_mode::gcKeepExtraBits the mark is this bit of the latitude.
inline constexpr std::int32_t gcSegmentMark = 1;

constexpr bool IsSegmentPoint(const scposn_type& point) {
    return (point.lat & gcSegmentMark) != 0;
}
constexpr scposn_type Unmarked(const scposn_type& point) {
    return {point.lat & ~gcSegmentMark, point.lon};
}

// Makes the most detailed level the current one for as long as it lives.
class DetailedLevel_t {
public:
    explicit DetailedLevel_t(MDB_work_area_type& wa)
        : mCurrent(wa.cur_lvl), mFormer(std::exchange(wa.cur_lvl, wa.min_lvl)) {}
    ~DetailedLevel_t() { mCurrent = mFormer; }
    DetailedLevel_t(const DetailedLevel_t&) = delete;
    DetailedLevel_t& operator=(const DetailedLevel_t&) = delete;

private:
    std::uint8_t& mCurrent;
    const std::uint8_t mFormer;
};

// A classic record names a line by its index (u8) and its region (u16).
inline constexpr std::size_t gcLineRefSize = 3;
Status_t ReadLineRef(const NetFields_t& net, FilePos_t pos, std::uint32_t& featureRef);

// The node block of a format-2 link, as an index into the table of block locations. Failure, and
// gcNone, for a link that lies before the first block.
Status_t mdb_find_link_node_block_ndx(const MDB_work_area_type& wa, std::uint32_t linkId,
                                      std::uint32_t& blockIndex);

// Fills in `nod_blk_ndx` and `nod_lnk_info`, and CountLinkLines() also `lvl_line_cnt`, unless they
// are known. Neither does anything in format 1.
Status_t LocateLinkInGraph(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link);
Status_t CountLinkLines(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link);

// The next references of a classic link's lines, as many as `refs` holds, in the direction of the
// walk. NotFound when there are fewer.
Status_t MDB_get_lnk_lines(const MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                           std::span<std::uint32_t> refs);

// NotFound ends the walk. Its lines have no `feature_ref`, and keep their own direction when the
// walk is reversed.
Status_t MDB_get_lnk_1st_line(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                              std::uint16_t mode);
Status_t MDB_get_lnk_next_line(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                               MDB_uline_type& line, std::uint16_t mode);

// Reads each line into `line`, and calls `visit(index)`, which answers a status.
Status_t ForEachLinkLine(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                         std::uint16_t mode, auto visit) {
    std::uint16_t index = 0;
    Status_t status = MDB_get_lnk_1st_line(wa, link, line, mode);
    for (; status == Status_t::Ok; status = MDB_get_lnk_next_line(wa, link, line, mode)) {
        UNT_TRY(visit(index++));
    }
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

// `index` counts in the direction of the walk, which stays where it is.
Status_t MDB_get_line_from_lnk_feat_ndx(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                        std::uint32_t index, MDB_uline_type& line,
                                        std::uint16_t mode);

// `index` counts in the stored order, whatever the direction. Failure for a line of another link.
Status_t MDB_line_2_lnk_feat_ndx(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                 std::uint32_t featureRef, std::uint32_t& index);

// Whether the link is drawn at the current level.
Status_t MDB_lnk_has_geo_at_lvl(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, bool& isDrawn);

// The link that the first line of `linkId` names.
Status_t mdb_get_link_base_id(MDB_work_area_type& wa, std::uint32_t linkId, std::uint32_t& baseId);

}  // namespace unt

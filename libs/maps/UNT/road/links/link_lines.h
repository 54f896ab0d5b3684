#pragma once

#include <cstdint>
#include <span>

#include "UNT/road/links/link_header.h"

// The lines that draw a link. In format 1 they lie in RGN. In format 2 each stretch between two
// routing nodes is a line, of the most detailed level. `mode` is that of the line readers.
namespace unt {

// The node block of a format-2 link, as an index into the table of block locations. Failure, and
// gcNone, for a link that lies before the first block.
Status_t mdb_find_link_node_block_ndx(const MDB_work_area_type& wa, std::uint32_t linkId,
                                      std::uint32_t& blockIndex);

// Fill in `nod_blk_ndx` and `nod_lnk_info`, and the second also `lvl_line_cnt`, unless they are
// known. Both do nothing in format 1.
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

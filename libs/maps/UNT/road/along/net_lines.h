#pragma once

#include <cstdint>
#include <span>

#include "UNT/core/math/splits.h"
#include "UNT/road/along/sublinks.h"
#include "UNT/road/links/link_header.h"

// A way along the roads as lines to draw or to test: in the direction of travel, and cut at its
// two ends.
namespace unt {

// An entry of a list is a link's id, and above it this bit.
inline constexpr std::uint32_t gcLinkIsWalkedBackwards = 1u << 22;

struct MDB_lnk_dscrptr_type {
    enum class Kind_t : std::uint8_t { List = 0, Sublink = 1 };

    Kind_t kind = Kind_t::Sublink;
    scposn_type start_posn{}, end_posn{};

    std::uint32_t lnk_id = gcNone;  // gcNone: a straight line
    const MDB_sublink_type* sublink = nullptr;

    // Only of a list. The distances count from the beginning of the first and of the last link.
    std::span<const std::uint32_t> links{};
    std::uint32_t start_dist = 0, end_dist = 0;
};
using MDB_lnk_list_type = MDB_lnk_dscrptr_type;

struct MDB_netline_ws_type {
    bool use_srch_box = false;  // set by the caller: lines of a sublink outside it are left out

    bool first = false;         // no line has been found yet
    std::uint16_t lnk_pos = 0;  // the next link of a list
    std::uint16_t line_pos = 0,
                  line_cnt = 0;  // the next line of the link, and the end of those wanted
    scposn_type last_posn{};     // that was handed out
    MDB_ulnk_hdr_type hdr;

    // Only of a list, in the direction of travel on the link that is being walked.
    std::uint32_t dist = 0, start_dist = 0, end_dist = 0;

    Splits_t splits;
};

// May be added to the shape_mode of a sublink's lines. Each split becomes a point, and every point
// carries the value of the way that leads to it: the upper four bits in the low four of its
// latitude, the others in those of its longitude. With more points than the mode allows, all carry
// 0.
inline constexpr std::uint16_t gcWithSplits = 0x8000;

// NotFound after the last line.
Status_t MDB_get_1st_net_line(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                              const MDB_lnk_dscrptr_type& way, MDB_netline_ws_type& ws);
Status_t MDB_get_nxt_net_line(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                              const MDB_lnk_dscrptr_type& way, MDB_netline_ws_type& ws);

struct MDB_nrst_nlinfo_type {
    scposn_type nrst_pnt{};
    std::uint32_t dist = 0;  // from the position
    std::int32_t along = 0;  // from the start of the way
    std::uint16_t line_type = 0;
};

// The point of a way that is nearest to a position. Only a list tells `along`; a sublink gives the
// rest, and NotFound.
Status_t MDB_get_dist_along_net(MDB_work_area_type& wa, const scposn_type& position,
                                MDB_uline_type& line, std::uint16_t mode,
                                const MDB_lnk_dscrptr_type& way, MDB_nrst_nlinfo_type& result);

// Finds `along` for the `nrst_pnt` of the result, which lies on the link of `line`.
Status_t get_dist_along_net(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                            const MDB_lnk_list_type& list, MDB_nrst_nlinfo_type& result);

}  // namespace unt

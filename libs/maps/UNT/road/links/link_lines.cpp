/*
 * Finds the lines that draw a link and walks along them, forwards or in reverse. A classic link
 * has a list of line references in its record, while a format-2 link must first be located in the
 * routing graph, where its lines are the stretches between its nodes. Both share `cur_line` and
 * `lvl_line_cnt` of the link's header: the count has to be known before a walk starts, and each
 * step moves `cur_line` by one. Locating a link stores its block and record in the header, so that
 * later calls can skip the search.
 */
#include "UNT/road/links/link_lines.h"

#include <algorithm>
#include <utility>

#include "UNT/road/links/link_records.h"
#include "UNT/road/links/link_shapes.h"
#include "UNT/road/links/link_walk.h"
#include "UNT/road/links/shape_records.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/features/road_refs.h"
#include "UNT/tile/regions/region.h"

namespace unt {
namespace {

bool IsFormat2(const MDB_work_area_type& wa) {
    return wa.nod_wa.IsFormat2();
}

// Searches for the block only when the header does not know it yet. `nod_lnk_info` is set last, so
// after a failure it keeps its old value, and a negative one still tells LocateLinkInGraph() to
// search.
Status_t Locate(const MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint8_t* nodeCount) {
    if (link.nod_blk_ndx == gcNone) {
        UNT_TRY(mdb_find_link_node_block_ndx(wa, link.lnk_id, link.nod_blk_ndx));
    }
    std::uint8_t index = 0;
    UNT_TRY(mdb_get_lnk_node_info_frmt2(wa, link.lnk_id, link.nod_blk_ndx, index, nodeCount));
    link.nod_lnk_info = index;
    return Status_t::Ok;
}

// An iteration over the tile's lines may be under way, so its state is put back.
Status_t ReadStretch(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                     std::uint16_t mode) {
    const RoadRefReader_t iteration = wa;
    const mpl::Filter_t* const filter = std::exchange(wa.fltr_ptr, nullptr);
    // Stretches belong to the most detailed level, so that level is current until this function
    // returns.
    const DetailedLevel_t level(wa);
    wa.rr_base = link.nod_blk_ndx;
    wa.rr_lo = link.nod_lnk_info;
    // `rr_hi` counts stretches from 1, `cur_line` from 0. FindStretchOfRef() takes the 1 off
    // again.
    wa.rr_hi = link.cur_line + 1;
    // The status is kept rather than returned at once, so that the state is put back after a
    // failed read too.
    const Status_t status = mdb_fetch_link_geo_feature_frmt2(wa, line, mode, nullptr);
    static_cast<RoadRefReader_t&>(wa) = iteration;
    wa.fltr_ptr = filter;
    return status;
}

// Loads the region that `featureRef` names and compares the link behind that line with this one.
// The work area keeps the road reference read here, and `index` is written even when the line
// turns out to belong to another link.
Status_t FindStretchOfRef(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint32_t featureRef,
                          std::uint32_t& index) {
    UNT_TRY(LocateLinkInGraph(wa, link));
    UNT_TRY(LoadRegionSections(wa, RefRegion(featureRef), false));
    UNT_TRY(mdb_get_road_ref(wa, RefIndex(featureRef)));
    index = std::max(wa.rr_hi - 1, 0);
    const bool isOfLink = wa.rr_base == link.nod_blk_ndx && wa.rr_lo == link.nod_lnk_info;
    return isOfLink ? Status_t::Ok : Status_t::Failure;
}

}  // namespace

Status_t ReadLineRef(const NetFields_t& net, FilePos_t pos, std::uint32_t& featureRef) {
    std::array<std::uint8_t, gcLineRefSize> bytes{};
    UNT_TRY(mdb_fread(net.net_file, pos, bytes));
    featureRef = FeatureRef(U16At(bytes, 1), bytes[0]);
    return Status_t::Ok;
}

// The key of a block is the id of its first link plus 1. A block in which no link starts repeats
// the key before it.
Status_t mdb_find_link_node_block_ndx(const MDB_work_area_type& wa, std::uint32_t linkId,
                                      std::uint32_t& blockIndex) {
    const Table_t& table = wa.lnk_blk_ndx;
    if (linkId == gcNone || table.cnt == 0) {
        return Status_t::Failure;
    }
    const unsigned keySize = Bits(table.flags, 0, 2) + 1;
    // A binary search that needs the keys in ascending order. `low` ends as the number of keys
    // below `limit`, which is also the index of the first key not below it.
    const auto countKeysBelow = [&](std::uint64_t limit, std::uint32_t& low) {
        low = 0;
        for (std::uint32_t high = table.cnt; low < high;) {
            const std::uint32_t middle = low + (high - low) / 2;
            std::uint32_t key = 0;
            UNT_TRY(mdb_fread_number(wa.net_file, table.RecordPos(middle), key, keySize));
            if (key < limit) {
                low = middle + 1;
            } else {
                high = middle;
            }
        }
        return Status_t::Ok;
    };
    // From here on a failure leaves gcNone behind.
    blockIndex = gcNone;
    std::uint32_t count = 0, key = 0;
    // A key is the first id plus 1, so the block wanted has the last key of at most linkId + 1,
    // that is below linkId + 2. The sum is made in 64 bits so that it cannot wrap.
    UNT_TRY(countKeysBelow(std::uint64_t{linkId} + 2, count));
    if (count == 0) {
        return Status_t::Failure;
    }
    UNT_TRY(mdb_fread_number(wa.net_file, table.RecordPos(count - 1), key, keySize));
    // Of blocks with equal keys the first is the one in which the link starts, so a second search
    // goes back to it. With the keys 3, 3, 10, 10, 10, 20 and link 9, the first search counts 5
    // keys below 11, the last of them is 10, and the second search gives block 2.
    UNT_TRY(countKeysBelow(key, count));
    blockIndex = count;
    return Status_t::Ok;
}

Status_t LocateLinkInGraph(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link) {
    // A negative `nod_lnk_info` means that the link has not been located.
    return IsFormat2(wa) && link.nod_lnk_info < 0 ? Locate(wa, link, nullptr) : Status_t::Ok;
}

Status_t CountLinkLines(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link) {
    if (link.lvl_line_cnt != gcLinesNotCounted) {
        return Status_t::Ok;
    }
    LinkTrailer_t trailer;
    // Runs even for a link that is already located, because the number of nodes comes only from
    // this look at its record.
    UNT_TRY(Locate(wa, link, &trailer.count));
    link.lvl_line_cnt = trailer.Stretches();
    // A reversed walk starts at the last line, which is not known before the count is.
    link.Rewind();
    return Status_t::Ok;
}

Status_t MDB_get_lnk_lines(const MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                           std::span<std::uint32_t> refs) {
    std::ranges::fill(refs, gcNone);
    // Only a tile without a section of format-2 links has lists of references.
    const bool hasRefs = link.lnk_id != gcNone && wa.lnk2_sz == 0;
    // Going forwards, count - cur_line lines are left; in reverse, cur_line + 1. Nothing is read,
    // and the position stays, unless all of `refs` can be filled.
    if (!hasRefs || refs.empty() || link.cur_line >= link.lvl_line_cnt ||
        refs.size() > (link.reverse ? link.cur_line + 1u : link.lvl_line_cnt - link.cur_line)) {
        return Status_t::NotFound;
    }
    for (std::uint32_t& ref : refs) {
        UNT_TRY(ReadLineRef(wa, link.lvl_lines_pos + gcLineRefSize * link.cur_line, ref));
        link.cur_line += link.reverse ? -1 : 1;
    }
    return Status_t::Ok;
}

Status_t MDB_get_lnk_1st_line(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                              std::uint16_t mode) {
    link.Rewind();
    return MDB_get_lnk_next_line(wa, link, line, mode);
}

Status_t MDB_get_lnk_next_line(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                               MDB_uline_type& line, std::uint16_t mode) {
    UNT_TRY(CountLinkLines(wa, link));
    if (!IsFormat2(wa)) {
        // The reference passes through `line`, where MDB_get_line() finds it. It is cleared below,
        // so that lines of both formats look alike to the caller.
        UNT_TRY(MDB_get_lnk_lines(wa, link, {&line.shape.feature_ref, 1}));
        UNT_TRY(MDB_get_line(wa, line, mode));
    } else if (link.cur_line < link.lvl_line_cnt) {
        UNT_TRY(ReadStretch(wa, link, line, mode));
        // The position moves only after a successful read, so a failed stretch can be asked for
        // again.
        link.cur_line += link.reverse ? -1 : 1;
    } else {
        return Status_t::NotFound;
    }
    line.shape.feature_ref = gcNone;
    return Status_t::Ok;
}

Status_t MDB_get_line_from_lnk_feat_ndx(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                        std::uint32_t index, MDB_uline_type& line,
                                        std::uint16_t mode) {
    UNT_TRY(CountLinkLines(wa, link));
    if (index >= link.lvl_line_cnt) {
        return Status_t::NotFound;
    }
    // In reverse, index 0 is the last stored line: with 4 lines it becomes 4 - 0 - 1 = 3. The old
    // position is put back below, whether or not the read succeeds.
    const std::uint16_t next =
        std::exchange(link.cur_line, link.reverse ? link.lvl_line_cnt - index - 1 : index);
    const Status_t status = MDB_get_lnk_next_line(wa, link, line, mode);
    link.cur_line = next;
    return status;
}

Status_t MDB_line_2_lnk_feat_ndx(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                 std::uint32_t featureRef, std::uint32_t& index) {
    if (IsFormat2(wa)) {
        return FindStretchOfRef(wa, link, featureRef, index);
    }
    // What `index` holds when no line matches: the number of lines, or gcNone for a reversed link.
    index = link.reverse ? gcNone : link.lvl_line_cnt;
    for (std::uint32_t i = 0; i < link.lvl_line_cnt; ++i) {
        std::uint32_t ref = 0;
        UNT_TRY(ReadLineRef(wa, link.lvl_lines_pos + gcLineRefSize * i, ref));
        if (ref == featureRef) {
            index = i;
            return Status_t::Ok;
        }
    }
    return Status_t::Failure;
}

Status_t MDB_lnk_has_geo_at_lvl(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, bool& isDrawn) {
    // The most detailed level draws every link. Above it, a classic link is drawn up to `lnk_lvl`,
    // its highest level with lines, while format 2 has to look into the shape records.
    isDrawn = wa.cur_lvl == wa.min_lvl || (!IsFormat2(wa) && link.lnk_lvl >= wa.cur_lvl);
    if (wa.cur_lvl <= wa.min_lvl || !IsFormat2(wa)) {
        return Status_t::Ok;
    }
    mdb_lnk_draw_wa_type walk;
    ShapeRecords_t records;
    UNT_TRY(LocateLinkInGraph(wa, link));
    UNT_TRY(mdb_init_lnk_draw_frmt2(wa, link.nod_blk_ndx, link.nod_lnk_info, walk));
    UNT_TRY(records.Open(wa, walk.link));
    const Status_t status = records.GoUp(wa.cur_lvl - wa.min_lvl);
    isDrawn = status == Status_t::Ok;
    // NotFound on the way up means that the link is not drawn so high, which is an answer and no
    // error.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t mdb_get_link_base_id(MDB_work_area_type& wa, std::uint32_t linkId, std::uint32_t& baseId) {
    MDB_ulnk_hdr_type link;
    MDB_uline_type line;
    UNT_TRY(ReadLink(wa, linkId, link));
    // Only the line's `net_ofs` is wanted, so no points are read.
    UNT_TRY(MDB_get_lnk_1st_line(wa, link, line, shape_mode::gcNoPoints));
    baseId = line.net_ofs;
    return Status_t::Ok;
}

}  // namespace unt

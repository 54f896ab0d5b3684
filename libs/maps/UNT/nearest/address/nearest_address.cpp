/*
 * Works out number, street, city and postal code for both sides of a link, at a place given by a
 * match, a nearest point or a node that the caller already knows. For the first two it walks the
 * link's segments to find the place and to measure its node's stretch. Then it reads what the map
 * states for that node and interpolates along the stretch. The steps communicate through one
 * address structure, so their order matters: the node selects the ranges, the lengths scale the
 * number, and the street's slot decides which range applies.
 */
#include "UNT/nearest/address/nearest_address.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "UNT/core/math/geometry.h"
#include "UNT/index/address/point_addresses.h"
#include "UNT/index/address/point_table.h"
#include "UNT/nearest/address/house_numbers.h"
#include "UNT/nearest/address/node_addresses.h"
#include "UNT/nearest/link_segments.h"
#include "UNT/nearest/measures.h"
#include "UNT/nearest/restored.h"
#include "UNT/road/along/cross_references.h"
#include "UNT/tile/names/road_names.h"

namespace unt {
namespace {

using Request_t = mdb_extract_adr_type;

void PlaceOn(const LinkSegment_t& segment, const scposn_type& point, MDB_nrst_adrs_type& address) {
    address.node_ndx = segment.marks;
    address.line_posn = point;
    address.heading = HeadingOf(segment.from, segment.to, segment.cos_lat);
}

// Finds the place among the link's segments, and measures its node.
Status_t FindPlace(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, MDB_uline_type& line,
                   std::uint16_t mode, AddressMode_t how, const Request_t& request,
                   MDB_nrst_adrs_type& address) {
    // A point address has no distance yet, so its place starts out at the node's first point.
    const std::uint32_t along = request.pnt_ndx == gcNone ? request.along : 0;
    bool isPlaced = false;
    std::uint32_t node = 0, length = 0;
    const Status_t status = ForEachLinkSegment(wa, link, line, mode, [&](const LinkSegment_t& s) {
        // After the place is found the walk goes on to the end of its node, because `seg_len`
        // needs the whole stretch. The first segment of another node stops it before its length is
        // added.
        if (s.marks != node && isPlaced) {
            return false;
        }
        // `length` is what lies before this segment within its node. It goes back to 0 where a new
        // node begins, and the exchange notes that node in the same step.
        length = s.marks == std::exchange(node, s.marks) ? length : 0;
        if (how == AddressMode_t::Nearest && s.line_ndx == request.line_ndx &&
            s.seg_ndx == request.seg_ndx) {
            isPlaced = true;
            PlaceOn(s, request.posn, address);
            address.node_dist = length + s.LengthTo(request.posn);
        } else if (how == AddressMode_t::Match && node == request.node_ndx && length <= along) {
            isPlaced = true;
            // Each segment that begins at or before `along` places the match anew, so the last one
            // wins. With two segments of 50 and `along` at 80, the second replaces the first and
            // has the place 30 from its start. The condition also keeps the unsigned difference
            // from wrapping.
            PlaceOn(s, MDB_find_point_along_segment(s.from, s.to, along - length), address);
            address.node_dist = along;
        }
        length += s.Length();
        return true;
    });
    address.seg_len = length;
    // NotFound at the end of the walk does not matter once the place is known.
    return status == Status_t::NotFound && isPlaced ? Status_t::Ok : status;
}

void NameStreet(const MDB_ulnk_hdr_type& link, std::size_t slot, MDB_nrst_adr_tag_type& side) {
    side.lbl_slot = slot;
    // A slot beyond the link's labels is kept as it is, but gives no street.
    side.lbl_id = slot < link.lbl.size() ? link.lbl[slot].lbl_ref : gcNone;
}

Status_t NameLocalStreet(MDB_work_area_type& wa, std::uint32_t linkId,
                         MDB_nrst_adrs_type& address) {
    auto& [a, b] = address.side;
    // Both sides start with the same street. `PutNumber` may later rename either of them.
    UNT_TRY(mdb_get_local_name(wa, linkId, a.lbl_id, a.lbl_slot, false, false));
    b.lbl_id = a.lbl_id;
    b.lbl_slot = a.lbl_slot;
    return Status_t::Ok;
}

// Numbers of another of the link's names are none for a match. The nearest address takes that name.
void PutNumber(const MDB_ulnk_hdr_type& link, const NumberRange_t& range, AddressMode_t how,
               const MDB_nrst_adrs_type& place, MDB_nrst_adr_tag_type& side) {
    // Returning here leaves the number at 0, which means none.
    if (range.IsEmpty() || (how == AddressMode_t::Match && !range.BelongsTo(side.lbl_slot))) {
        return;
    }
    // The lowest set bit is the first name that the range belongs to: numbers of the second name
    // alone give slot 1. If the link has no such label, the side keeps its name and still gets the
    // number.
    if (const std::size_t slot = std::countr_zero(range.labels);
        !range.BelongsTo(side.lbl_slot) && slot < link.LabelCount()) {
        NameStreet(link, slot, side);
    }
    side.nmbr_fmt = range.format;
    // The distance of a match is taken as asked and may exceed the stretch. The smaller of the two
    // keeps the number from running past the end of its range.
    side.number = est_adr(range.start, range.end, static_cast<std::uint8_t>(range.scheme),
                          place.seg_len, std::min(place.node_dist, place.seg_len));
}

// Point addresses need a `line` to work in.
Status_t extract_adr_info(MDB_work_area_type& wa, MDB_uline_type* line, std::uint16_t mode,
                          AddressMode_t how, MDB_ulnk_hdr_type& link, const Request_t& request,
                          MDB_nrst_adrs_type& address) {
    // A nearest address never wants a point, which is why it can do without `line`. A match that
    // names a point on a link without point data goes on with the ranges.
    const bool wantsPoint = how == AddressMode_t::Match && line && request.pnt_ndx != gcNone;
    const AddressPointTable_t table(wantsPoint ? wa.user_hndl : nullptr, wa.map_id);
    mdb_uadr_hdr_type header;
    UNT_TRY(mdb_get_adr_hdr(wa, link, header, nullptr, table.Get()));
    const bool isPoint = wantsPoint && header.strm[adr_stream::gcPoints].HasData();
    if (isPoint) {
        UNT_TRY(mdb_extract_point_addr(wa, link, header, *line, mode, request, address));
    }
    std::array<NodeSide_t, 2> sides;
    UNT_TRY(ReadNodeSides(wa, link, header, address.node_ndx, request.xlist_ndx, sides));
    // `rng_ndx` counts from 1. With 0 the side's street slot picks the range.
    const bool namesRange = how == AddressMode_t::Match && request.rng_ndx > 0;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        MDB_nrst_adr_tag_type& side = address.side[i];
        // Point addresses take their city and postal code from here too; only their number is not
        // worked out from a range.
        side.city_idx = sides[i].city;
        side.pcode_idx = sides[i].postalCode;
        if (!isPoint) {
            PutNumber(link,
                      namesRange ? sides[i].ExtendedFrom(request.rng_ndx - 1)
                                 : sides[i].RangeFor(side.lbl_slot),
                      how, address, side);
        }
    }
    return Status_t::Ok;
}

// The status is an argument, so the work that writes to `address` is done before it is cleared
// here.
Status_t ClearedUnlessOk(Status_t status, MDB_nrst_adrs_type& address) {
    if (status != Status_t::Ok) {
        address = {};
    }
    return status;
}

Status_t ExtractAtNearest(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                          MDB_nrst_linfo_type nearest, MDB_nrst_adrs_type& address) {
    // `nearest` came by value, so the caller's search result stays as it was whatever the lookup
    // does. The request is built only after the lookup has succeeded.
    UNT_TRY(MDB_get_lnk_xref(wa, scposn_type(nearest.nrst_pnt), line, mode, nearest));
    const Request_t request{.lnk_ndx = nearest.net_ofs,
                            .line_ndx = static_cast<std::uint16_t>(nearest.feature_ref),
                            .seg_ndx = nearest.seg_ndx,
                            .posn = nearest.nrst_pnt};
    return mdb_extract_adr(wa, line, mode, AddressMode_t::Nearest, request, address);
}

Status_t ExtractAtNode(MDB_work_area_type& wa, std::uint32_t linkId, MDB_nrst_adrs_type& address) {
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, linkId, link));
    if (!link.has_adr) {
        return Status_t::Ok;
    }
    // Only the sides are emptied, as node, distance and length are the caller's input. This has to
    // follow the check above, since a link without addresses must leave the old sides alone.
    address.side = {};
    UNT_TRY(NameLocalStreet(wa, linkId, address));
    // The empty request is enough: the place is already in `address`, and this mode reads no other
    // field but `xlist_ndx`, which stays at gcNone.
    return extract_adr_info(wa, nullptr, 0, AddressMode_t::Nearest, link, {}, address);
}

}  // namespace

Status_t mdb_extract_adr(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                         AddressMode_t how, const mdb_extract_adr_type& request,
                         MDB_nrst_adrs_type& address) {
    address = {};
    // The guard has to take the caller's level before the next line replaces it.
    const Restored_t restored(wa.cur_lvl);
    wa.cur_lvl = wa.min_lvl;
    MDB_ulnk_hdr_type link;
    UNT_TRY(ReadLink(wa, request.lnk_ndx, link));
    if (how == AddressMode_t::Nearest) {
        UNT_TRY(NameLocalStreet(wa, request.lnk_ndx, address));
    } else {
        // A match shows the name that was searched for, even where the link has others.
        for (MDB_nrst_adr_tag_type& side : address.side) {
            NameStreet(link, request.lbl_slot, side);
        }
    }
    // This must come before the numbers are read, which need the node and both lengths.
    UNT_TRY(FindPlace(wa, link, line, mode, how, request, address));
    return link.has_adr ? extract_adr_info(wa, &line, mode, how, link, request, address)
                        : Status_t::Ok;
}

Status_t MDB_get_nrst_adr(MDB_work_area_type& wa, MDB_uline_type& line, std::uint16_t mode,
                          MDB_nrst_linfo_type nearest, MDB_nrst_adrs_type& address) {
    // The extraction can fail with names or a place already filled in, so the wrapper clears them.
    return ClearedUnlessOk(ExtractAtNearest(wa, line, mode, nearest, address), address);
}

Status_t MDB_extract_nrst_adr(MDB_work_area_type& wa, std::uint32_t linkId,
                              MDB_nrst_adrs_type& address) {
    return ClearedUnlessOk(ExtractAtNode(wa, linkId, address), address);
}

}  // namespace unt

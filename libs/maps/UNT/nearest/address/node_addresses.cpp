/*
 * Finds the city, the postal code and the house numbers for both sides of one numbered node of a
 * link. These lie in lists and streams that can only be read forwards, so ReadNodeSides reads from
 * the first node up to the wanted one and keeps what that one states. The read positions live in
 * the caller's header, which is why it can't serve for a second node afterwards. NodeSide_t then
 * picks among the ranges found.
 */
#include "UNT/nearest/address/node_addresses.h"

namespace unt {
namespace {

using Sides_t = std::array<NodeSide_t, 2>;

// A tagged value has its kind in its two low bits.
Status_t ReadList(mdb_list_state_type& list, bool isTagged, mdb_fbuf_type& in, std::uint16_t node,
                  std::uint32_t NodeSide_t::*value, Sides_t& sides) {
    // Node 0 takes one read, node 3 takes four. When the list is done earlier, the pair it holds
    // then serves for the later nodes too.
    for (std::uint32_t i = 0; i <= node && !list.done; ++i) {
        UNT_TRY(mdb_get_nxt_list_item(list, in));
    }
    // A tagged 0x1D, of kind 1, gives 7.
    sides[0].*value = list.val_a >> (isTagged ? 2 : 0);
    sides[1].*value = list.val_b >> (isTagged ? 2 : 0);
    return Status_t::Ok;
}

Status_t ReadBasicRanges(const MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                         mdb_uadr_hdr_type& header, std::uint16_t node, Sides_t& sides) {
    // Skipped nodes go through ReadNextBasicRange as well, so that the label masks keep step with
    // the ranges.
    for (std::uint32_t i = 0; i <= node; ++i) {
        UNT_TRY(ReadNextBasicRange(wa, link, header));
    }
    const auto [a, b] = RangesOf(header.strm[adr_stream::gcBasic]);
    sides[0].basic = a;
    sides[1].basic = b;
    return Status_t::Ok;
}

Status_t ReadExtendedRanges(const MDB_work_area_type& wa, mdb_strm_state_type& stream,
                            mdb_fbuf_type& in, std::uint16_t node, Sides_t& sides) {
    // A node can have several ranges, and `i` moves on only after the last of them. With two
    // ranges at node 0 and one at node 1, node 1 takes three reads, of which the first two are
    // dropped.
    for (std::uint32_t i = 0; i <= node && !stream.ended; i += stream.node_done) {
        UNT_TRY(mdb_get_nxt_anum_rng(wa, stream, in, true));
        if (i == node) {
            sides[0].extended.push_back(RangesOf(stream)[0]);
            sides[1].extended.push_back(RangesOf(stream)[1]);
        }
    }
    return Status_t::Ok;
}

}  // namespace

std::array<NumberRange_t, 2> RangesOf(const mdb_strm_state_type& stream) {
    return {{{stream.start_a, stream.end_a, stream.rng_scheme_a, stream.fmt_a, stream.lbl_mask},
             {stream.start_b, stream.end_b, stream.rng_scheme_b, stream.fmt_b, stream.lbl_mask}}};
}

Status_t ReadNextBasicRange(const MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                            mdb_uadr_hdr_type& header) {
    mdb_strm_state_type& stream = header.strm[adr_stream::gcBasic];
    mdb_fbuf_type in{wa.net_file};
    UNT_TRY(mdb_get_nxt_anum_rng(wa, stream, in, false));
    // The offset stays when the last mask has been read, whose run may go on.
    if (header.lbl_mask_ofs != 0) {
        UNT_TRY(mdb_get_nxt_lbl_mask(header, in, link.LabelCount()));
        stream.lbl_mask = Bits(header.lbl_mask, 0, gcLinkLabels);
    }
    return Status_t::Ok;
}

NumberRange_t NodeSide_t::ExtendedFrom(std::size_t index) const {
    // When no range with numbers is left, the answer is a default one, for which IsEmpty() is
    // true.
    while (index < extended.size() && extended[index].IsEmpty()) {
        ++index;
    }
    return index < extended.size() ? extended[index] : NumberRange_t();
}

NumberRange_t NodeSide_t::RangeFor(std::size_t slot) const {
    const NumberRange_t other = ExtendedFrom(0);
    // If basic is for label 0 and the extended range for label 1, slot 1 gives the extended one. A
    // slot that neither belongs to gives basic, unless that is empty.
    return basic.IsEmpty() || (!basic.BelongsTo(slot) && other.BelongsTo(slot)) ? other : basic;
}

Status_t ReadNodeSides(const MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                       mdb_uadr_hdr_type& header, std::uint16_t node, std::uint32_t extraList,
                       Sides_t& sides) {
    // Extended ranges are appended, so those of an earlier call have to go first.
    sides = {};
    mdb_fbuf_type in{wa.net_file};
    mdb_uadr_hdr_type::ExtraList_t cities{.list = header.city_list};
    if (extraList < header.xlist_cnt) {
        cities = header.xlists[extraList];
    }
    UNT_TRY(ReadList(header.pcode_list, false, in, node, &NodeSide_t::postalCode, sides));
    UNT_TRY(ReadList(cities.list, cities.tagged, in, node, &NodeSide_t::city, sides));
    UNT_TRY(ReadBasicRanges(wa, link, header, node, sides));
    return ReadExtendedRanges(wa, header.strm[adr_stream::gcExtended], in, node, sides);
}

}  // namespace unt

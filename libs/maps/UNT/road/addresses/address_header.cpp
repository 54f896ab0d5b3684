#include "UNT/road/addresses/address_header.h"

#include <algorithm>
#include <utility>

#include "UNT/core/capabilities.h"
#include "UNT/index/address/point_table.h"
#include "UNT/road/addresses/street_index.h"

namespace unt {
namespace {

using namespace adr_stream;

constexpr std::uint32_t cLongestList = 0x7FFF, cLongestStream = 0xFFFF;

// Notes that the next `size` bytes belong to a list or a stream, and passes over them.
template <typename State>
void Allot(mdb_fbuf_type& in, std::uint32_t size, State& state) {
    state.data_ofs = in.fbuf_pos;
    state.data_left = size;
    in.fbuf_pos += size;
}

// The same for bytes behind a size of `sizeBytes` bytes, and behind a var_fld size.
template <typename State>
Status_t AllotSized(mdb_fbuf_type& in, std::size_t sizeBytes, State& state) {
    std::uint32_t size = 0;
    UNT_TRY(mdb_fbuf_fetch(in, size, sizeBytes));
    Allot(in, size, state);
    return Status_t::Ok;
}

template <typename State>
Status_t AllotField(mdb_fbuf_type& in, std::uint32_t longest, State& state) {
    std::uint32_t size = 0;
    UNT_TRY(mdb_fbuf_get_var_fld_size(in, size));
    Allot(in, size, state);
    return size <= longest ? Status_t::Ok : Status_t::Failure;
}

// Reads a var_fld size, and tells where so many bytes end.
Status_t ReadEnd(mdb_fbuf_type& in, FilePos_t& end) {
    std::uint32_t size = 0;
    UNT_TRY(mdb_fbuf_get_var_fld_size(in, size));
    end = in.fbuf_pos + size;
    return Status_t::Ok;
}

Status_t CheckWithin(const mdb_fbuf_type& in, FilePos_t end) {
    return in.fbuf_pos <= end ? Status_t::Ok : Status_t::Failure;
}

void SetSingleValue(std::uint32_t value, std::int32_t nodes, mdb_list_state_type& list) {
    list.val_a = list.val_b = static_cast<std::int32_t>(value);
    list.repeat = nodes;
}

std::uint16_t WidthOfValues(std::uint64_t count) {
    return count <= 1u << 8 ? 1 : count <= 1u << 16 ? 2 : 3;
}

// An extra list begins with a byte. From its lowest bit: two bits of kind, then
//
//     0 vvvvv    one value less 1, whose upper bytes follow
//     1 0 ssss   a list of this size less 1
//     1 1 t sss  a list whose size goes on in the next byte; t: it is tagged
Status_t ReadExtraList(mdb_fbuf_type& in, std::uint64_t cities, std::int32_t nodes,
                       mdb_uadr_hdr_type::ExtraList_t& extra) {
    std::uint8_t lead = 0;
    UNT_TRY(mdb_fbuf_fetch(in, lead));
    const bool isList = Bit(lead, 2), isLong = Bit(lead, 3);
    extra.kind = Bits(lead, 0, 2);
    extra.tagged = isList && isLong && Bit(lead, 4);
    extra.list.item_width = WidthOfValues(cities << (extra.tagged ? 2 : isList ? 0 : 3));
    std::uint32_t upper = 0;
    if (!isList) {
        UNT_TRY(mdb_fbuf_fetch(in, upper, extra.list.item_width - 1));
        SetSingleValue((upper << 5 | Bits(lead, 3, 5)) + 1, nodes, extra.list);
        return Status_t::Ok;
    }
    UNT_TRY(FetchIf(isLong, in, upper, 1));
    Allot(in, (isLong ? upper << 3 | Bits(lead, 5, 3) : Bits(lead, 4, 4)) + 1, extra.list);
    return Status_t::Ok;
}

Status_t ReadExtraLists(mdb_fbuf_type& in, const LblFields_t& lbl, std::uint32_t count,
                        std::int32_t nodes, mdb_uadr_hdr_type& header) {
    for (; header.xlist_cnt < count; ++header.xlist_cnt) {
        UNT_TRY(ReadExtraList(in, lbl.city.cnt, nodes, header.xlists[header.xlist_cnt]));
    }
    return Status_t::Ok;
}

// Format 1:
//
//     with `has_adr`   u16: the nodes less 1 (10 bits), the forms of the postal codes and of the
//                      cities (2 each), the form of the basic stream (2); then those three
//     with `has_nod`   u8: the size of the pointer into NOD less 1 (2 bits), the link's kind (3),
//                      the number of extra lists (2), whether there is an extended block; then
//                      those
//     var_fld          label masks, when `lbl_info` names no label
//     u24              the next link, when `lbl_info` says so

// The forms below these are lists, with a size of one and two bytes.
constexpr std::uint32_t cSingleValue = 2, cNoValues = 3;

Status_t ReadClassicList(mdb_fbuf_type& in, std::uint32_t form, std::uint32_t places,
                         std::int32_t nodes, mdb_list_state_type& list) {
    list.item_width = std::min(BytesFor(places), 3u);
    if (form != cSingleValue) {
        return form == cNoValues ? Status_t::Ok : AllotSized(in, form + 1, list);
    }
    std::uint32_t value = 0;
    UNT_TRY(mdb_fbuf_fetch(in, value, list.item_width));
    SetSingleValue(value, nodes, list);
    return Status_t::Ok;
}

Status_t ReadClassicNumbers(mdb_fbuf_type& in, const LblFields_t& lbl, mdb_uadr_hdr_type& header) {
    std::uint16_t flags = 0;
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    const std::int32_t nodes = header.node_cnt = Bits(flags, 0, 10) + 1;
    UNT_TRY(ReadClassicList(in, Bits(flags, 10, 2), lbl.zip.cnt, nodes, header.pcode_list));
    UNT_TRY(ReadClassicList(in, Bits(flags, 12, 2), lbl.city.cnt, nodes, header.city_list));
    const bool hasStream = !Bit(flags, 15);
    return hasStream ? AllotSized(in, Bits(flags, 14, 1) + 1, header.strm[gcBasic]) : Status_t::Ok;
}

Status_t ReadExtendedBlock(mdb_fbuf_type& in, mdb_uadr_hdr_type& header) {
    FilePos_t end = 0;
    std::uint8_t flags = 0;
    UNT_TRY(ReadEnd(in, end));
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    if (Bit(flags, 0)) {
        UNT_TRY(AllotSized(in, Bits(flags, 1, 1) + 1, header.strm[gcExtended]));
    }
    in.fbuf_pos = end;
    return Status_t::Ok;
}

Status_t ReadBehindNodePointer(mdb_fbuf_type& in, const LblFields_t& lbl,
                               mdb_uadr_hdr_type& header) {
    std::uint8_t flags = 0;
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    const std::uint32_t pointerCode = Bits(flags, 0, 2);
    in.fbuf_pos += pointerCode != 0 ? pointerCode + 1 : 0;
    UNT_TRY(ReadExtraLists(in, lbl, Bits(flags, 5, 2), header.node_cnt, header));
    return Bit(flags, 7) ? ReadExtendedBlock(in, header) : Status_t::Ok;
}

Status_t ReadClassic(const MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                     mdb_uadr_hdr_type& header) {
    mdb_fbuf_type in{wa.net_file, link.adr_pos};
    if (link.has_adr) {
        UNT_TRY(ReadClassicNumbers(in, wa, header));
        header.hdr_len = in.fbuf_pos - link.adr_pos;
    }
    if (link.has_nod) {
        UNT_TRY(ReadBehindNodePointer(in, wa, header));
    }
    const std::uint8_t numberedLabels = Bits(link.lbl_info, 4, gcLinkLabels);
    if (link.has_adr && numberedLabels == 0) {
        UNT_TRY(mdb_fbuf_get_var_fld_size(in, header.lbl_mask_len));
        header.lbl_mask_ofs = in.fbuf_pos;
        in.fbuf_pos += header.lbl_mask_len;
    } else {
        header.strm[gcBasic].lbl_mask = numberedLabels;
        header.strm[gcExtended].lbl_mask = (1 << gcLinkLabels) - 1;
    }
    return FetchIf((link.lbl_info & lbl_info_bits::gcHasNextLink) != 0, in, header.adr_id24, 3);
}

// Format 2 has a var_fld size and a byte of flags. Its bits announce, from the lowest: postal
// codes, cities, the basic and the extended stream, each with a var_fld size; the number of extra
// lists (3 bits); point addresses.

Status_t ReadPackedList(mdb_fbuf_type& in, std::uint32_t places, std::uint32_t defaultValue,
                        mdb_list_state_type& list) {
    list.item_width = BytesFor(places);
    UNT_TRY(AllotField(in, cLongestList, list));
    return get_defaulted_first_list_item(list, in, static_cast<std::int32_t>(defaultValue));
}

Status_t ReadPointNumbers(mdb_fbuf_type& in, const NetFields_t& net, mdb_uadr_hdr_type& header) {
    const bool isWithheld = (net.net_lnk_flags & net_lnk_flag::gcPremiumPointAddresses) != 0 &&
                            !MDB_premium_pnt_addr_supported();
    mdb_strm_state_type stream = header.strm[gcPoints];
    UNT_TRY(AllotField(in, cLongestStream, stream));
    if (!isWithheld) {
        header.strm[gcPoints] = header.strm[gcPointTrails] = stream;
    }
    header.pnt_next_ofs = in.fbuf_pos;
    return ReadEnd(in, in.fbuf_pos);
}

Status_t ReadPointLabels(mdb_fbuf_type& in, mdb_uadr_hdr_type& header) {
    constexpr std::uint8_t cWidthsBits = 4, cLeastLabelBits = 8, cLanguageBits = 6;
    mdb_addr_pnt_lbl_state_type& labels = header.pnt_lbl;
    UNT_TRY(ReadEnd(in, labels.end_ofs));
    std::uint32_t widths = 0;
    UNT_TRY(mdb_fbitbuf_init(in.file, in.fbuf_pos, 0, header.pnt_lbl_reader));
    UNT_TRY(mdb_fbitbuf_fetch(header.pnt_lbl_reader, widths, cWidthsBits));
    labels.ofs = std::exchange(in.fbuf_pos, labels.end_ofs);
    labels.bit_pos = cWidthsBits;
    labels.lbl_bits = cLeastLabelBits + 2 * Bits(widths, 0, 3);
    labels.lang_bits = Bit(widths, 3) ? cLanguageBits : 0;
    return Status_t::Ok;
}

// A var_fld size, and a byte of flags: for numbers with positions, and for labels.
Status_t ReadPoints(mdb_fbuf_type& in, const NetFields_t& net, mdb_uadr_hdr_type& header) {
    header.pnt_file = in.file;
    FilePos_t end = 0;
    std::uint8_t flags = 0;
    UNT_TRY(ReadEnd(in, end));
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    if (Bit(flags, 0)) {
        UNT_TRY(ReadPointNumbers(in, net, header));
    }
    if (Bit(flags, 1)) {
        UNT_TRY(ReadPointLabels(in, header));
    }
    return CheckWithin(in, end);
}

Status_t ReadPointsOfTable(const mdb_apt_adr_srch_wa_type& table, std::uint32_t key,
                           const NetFields_t& net, mdb_uadr_hdr_type& header) {
    std::uint32_t offset = 0;
    UNT_TRY(mdb_apt_get_link_address_data_offset(table, key, offset));
    mdb_fbuf_type in{table.file, FilePos_t{table.data_ofs} + offset};
    FilePos_t end = 0;
    std::uint8_t flags = 0;
    UNT_TRY(ReadEnd(in, end));
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    if (Bit(flags, 0)) {
        UNT_TRY(ReadPoints(in, net, header));
    }
    return CheckWithin(in, end);
}

// A byte tells whether they follow, or else the size of the link's key in the table.
Status_t FindPoints(mdb_fbuf_type& in, const NetFields_t& net,
                    const mdb_apt_adr_srch_wa_type* table, mdb_uadr_hdr_type& header) {
    std::uint8_t flags = 0;
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    if (Bit(flags, 0)) {
        return ReadPoints(in, net, header);
    }
    std::uint32_t key = 0;
    UNT_TRY(mdb_fbuf_fetch(in, key, Bits(flags, 1, 3)));
    const bool canLookUp = table != nullptr && table->IsOpen();
    return canLookUp ? ReadPointsOfTable(*table, key, net, header) : Status_t::Ok;
}

Status_t ReadPacked(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                    const mdb_lnk_loc_type* entry, const mdb_apt_adr_srch_wa_type* table,
                    mdb_uadr_hdr_type& header) {
    mdb_fbuf_type in{wa.net_file, link.adr_pos};
    FilePos_t end = 0;
    std::uint8_t flags = 0;
    UNT_TRY(ReadEnd(in, end));
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    const bool hasCodes = Bit(flags, 0), hasCities = Bit(flags, 1);
    mdb_lnk_loc_type defaults = entry != nullptr ? *entry : mdb_lnk_loc_type();
    if (entry == nullptr && (hasCodes || hasCities)) {
        static_cast<void>(FindStreetEntry(wa, link, defaults));  // the numbers are good without
    }
    if (hasCodes) {
        UNT_TRY(ReadPackedList(in, wa.zip.cnt, defaults.zip_ndx, header.pcode_list));
    }
    if (hasCities) {
        UNT_TRY(ReadPackedList(in, wa.city.cnt, defaults.city_ndx, header.city_list));
    }
    for (const std::size_t stream : {gcBasic, gcExtended}) {
        if (Bit(flags, 2 + stream)) {
            UNT_TRY(AllotField(in, cLongestStream, header.strm[stream]));
        }
    }
    UNT_TRY(ReadExtraLists(in, wa, Bits(flags, 4, 3), mdb_list_state_type::cForAllNodes, header));
    if (Bit(flags, 7)) {
        UNT_TRY(FindPoints(in, wa, table, header));
    }
    return CheckWithin(in, end);
}

}  // namespace

Status_t mdb_get_adr_hdr(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link,
                         mdb_uadr_hdr_type& header, const mdb_lnk_loc_type* entry,
                         const mdb_apt_adr_srch_wa_type* table) {
    header = {};
    for (mdb_strm_state_type& stream : header.strm) {
        stream.lbl_width = link.LabelCount();
        if (link.lnk_flag_c) {
            std::swap(stream.scheme_a, stream.scheme_b);
        }
    }
    if (wa.lnk2_sz == 0) {
        return ReadClassic(wa, link, header);
    }
    header.adr_id24 = link.rel_lnk_id;
    return link.has_adr ? ReadPacked(wa, link, entry, table, header) : Status_t::Ok;
}

}  // namespace unt

// Behind its name, an item's segment has these bits:
//
//     1        the side of the road
//     2, 3     the slot of the road's name, and how many links of its chain to go on, where the
//              list leaves these to its items
//     1 to 4   the form of the house number, and then that
//     1 + 22   a second label, where the list allows one
//              the phone, the early and the late fields of DetailStream_t
#include "UNT/tile/details/list_items.h"

#include <algorithm>
#include <string>

#include "UNT/core/text/encoding.h"
#include "UNT/nearest/address/node_addresses.h"
#include "UNT/nearest/link_segments.h"
#include "UNT/nearest/restored.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/tile/details/address_line.h"
#include "UNT/tile/details/detail_stream.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/labels.h"
#include "UNT/tile/names/road_names.h"

namespace unt {
namespace {

constexpr std::size_t cLongestLine = 150;

// What an item has beside the fields of all details.
struct lpl_name_attr_t {
    std::uint32_t side = 0, name_idx = 0, hops = 0;
    std::uint32_t num_val = 0;  // an offset into the range; or a label, and 0 for no number
    bool num_is_lbl = true;
    std::uint32_t label2 = gcNone;
};

// The form is the count of ones before a zero; four of them say that there is no number.
Status_t ReadHouseNumber(DetailStream_t& stream, lpl_name_attr_t& attributes) {
    for (const unsigned width : {8u, 12u, 16u, gcLabelBits}) {
        bool isLater = false;
        UNT_TRY(stream.FetchFlag(isLater));
        if (!isLater) {
            attributes.num_is_lbl = width == gcLabelBits;
            return stream.Fetch(attributes.num_val, width);
        }
    }
    return Status_t::Ok;
}

Status_t OpenBehindName(MDB_work_area_type& wa, const MDB_upnt_type& item, DetailStream_t& stream) {
    NameSegment_t name;
    UNT_TRY(get_aseg_lbl_and_skip(wa, item.poi_ref, {item.ext_val}, name));
    UNT_TRY(name.rest != 0 ? mdb_fbitbuf_init(wa.rgn_file, name.rest, 0, stream.in)
                           : Status_t::Failure);
    mdb_fbitbuf_prepend(stream.in, name.spare, name.spare_bits);
    stream.end = name.end;
    return Status_t::Ok;
}

Status_t get_name_attr(MDB_work_area_type& wa, const MDB_upnt_type& item,
                       lpl_name_attr_t& attributes, MDB_upinfo_tag_type& info) {
    const ListState_t list{item.ext_val};
    DetailStream_t stream(wa, info);
    UNT_TRY(OpenBehindName(wa, item, stream));
    UNT_TRY(stream.Fetch(attributes.side, 1));
    attributes.name_idx = list.NameSlot();
    UNT_TRY(list.ItemsHaveNameSlots() ? stream.Fetch(attributes.name_idx, 2) : Status_t::Ok);
    UNT_TRY(list.ItemsHaveHops() ? stream.Fetch(attributes.hops, 3) : Status_t::Ok);
    UNT_TRY(ReadHouseNumber(stream, attributes));
    if (list.ItemsHaveSecondLabels()) {
        UNT_TRY(stream.FetchOptional(attributes.label2, gcLabelBits));
    }
    UNT_TRY(stream.ReadPhone());
    UNT_TRY(stream.ReadEarlyFields());
    return stream.ReadLateFields();
}

// The link that has the item's address, and the numbered node at which the list's line begins.
Status_t FindRoad(MDB_work_area_type& wa, const MDB_upnt_type& item, std::uint32_t hops,
                  MDB_ulnk_hdr_type& link, std::uint16_t& node) {
    const Restored_t restored(wa.cur_lvl);
    wa.cur_lvl = wa.min_lvl;
    const std::uint32_t road =
        FeatureRef(RefRegion(item.feature_ref), ListState_t{item.ext_val}.RoadIndex(), gcRefRoad);
    MDB_uline_type line;
    MDB_init_line(line, road);
    std::uint32_t place = 0;
    UNT_TRY(MDB_get_line(wa, line, shape_mode::gcNoPoints));
    UNT_TRY(ReadLink(wa, line.net_ofs, link));
    UNT_TRY(MDB_line_2_lnk_feat_ndx(wa, link, road, place));
    UNT_TRY(
        ForEachLinkSegment(wa, link, line, shape_mode::gcAllPoints, [&](const LinkSegment_t& s) {
            node = s.marks;
            return s.line_ndx < place;
        }));
    for (LinkChain_t chain; hops > 0; --hops) {
        UNT_TRY(chain.Next(wa, link));
    }
    return Status_t::Ok;
}

// `number` stays empty unless the item has an offset.
Status_t ReadRoadAddress(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link, std::uint16_t node,
                         const lpl_name_attr_t& attributes, MDB_upinfo_tag_type& info,
                         std::string& number) {
    if (!link.has_adr) {
        return attributes.num_is_lbl ? Status_t::Ok : Status_t::Failure;
    }
    mdb_uadr_hdr_type header;
    std::array<NodeSide_t, 2> sides;
    UNT_TRY(mdb_get_adr_hdr(wa, link, header));
    UNT_TRY(ReadNodeSides(wa, link, header, node, gcNone, sides));
    NodeSide_t& side = sides[attributes.side];
    info.city_idx = side.city;
    info.zip_idx = side.postalCode;
    if (!attributes.num_is_lbl) {
        std::erase_if(side.extended,
                      [&](auto range) { return !range.BelongsTo(attributes.name_idx); });
        const NumberRange_t range = side.RangeFor(attributes.name_idx);
        number = std::to_string(range.start <= range.end ? range.start + attributes.num_val
                                                         : range.start - attributes.num_val);
    }
    return Status_t::Ok;
}

Status_t ReadAddress(MDB_work_area_type& wa, const MDB_upnt_type& item,
                     const lpl_name_attr_t& attributes, std::uint32_t options,
                     MDB_upinfo_tag_type& info) {
    MDB_ulnk_hdr_type link;
    std::uint16_t node = 0;
    std::string number;
    UNT_TRY(FindRoad(wa, item, attributes.hops, link, node));
    UNT_TRY(ReadRoadAddress(wa, link, node, attributes, info, number));
    if (attributes.num_is_lbl) {
        UNT_TRY(ReadRawLabel(wa, attributes.num_val, cLongestLine + 1, number));
    }
    std::array<char, cLongestLine + 1> street{};
    info.street_lbl = link.lbl[attributes.name_idx].lbl_ref;
    if (info.street_lbl != gcNone) {
        UNT_TRY(MDB_get_lbl_id_ex(wa, info.street_lbl, street, options | lbl_option::gcRaw));
    }
    return PutExtendedAddress(mdb_split_epnt_addr(number), TextIn(street), cLongestLine,
                              wa.code_page, info);
}

}  // namespace

Status_t mdb_get_lpl_epnt_info(MDB_work_area_type& wa, const MDB_upnt_type& item,
                               MDB_upinfo_tag_type& info, std::uint32_t options) {
    mdb_init_upinfo(info, item.label_ref);
    lpl_name_attr_t attributes;
    UNT_TRY(get_name_attr(wa, item, attributes, info));
    UNT_TRY(ReadAddress(wa, item, attributes, options, info));
    if ((options & lbl_option::gcRaw) == 0) {
        mdb_cnvt_str_to_sys_frmt(info.phone_txt, wa.code_page);
    }
    if ((options & (lbl_option::gcRaw | lbl_option::gcPhonetic)) == 0) {
        mdb_cnvt_str_to_sys_frmt(info.street_txt, wa.code_page);
    }
    return Status_t::Ok;
}

Status_t mdb_get_lpl_brand_id(MDB_work_area_type& wa, const MDB_upnt_type& item,
                              std::uint32_t& brand) {
    lpl_name_attr_t attributes;
    MDB_upinfo_tag_type info;
    const Status_t status = get_name_attr(wa, item, attributes, info);
    brand = info.brand_id;
    return status;
}

}  // namespace unt

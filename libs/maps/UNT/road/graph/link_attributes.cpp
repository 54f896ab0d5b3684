/*
 * Answers what the road network says of a single link: its classes, kind, flags, access and
 * rush-hour categories. In format 2 most of this is one record in the link's own block, which is
 * copied out field by field. In format 1 it is gathered from the link's header, the record of its
 * nodes and the adjacency list of its first node. The public functions choose the path by the
 * format. Answers that cost extra reads, such as the kind and whether both ends are nodes, are
 * worked out when the caller passes a pointer for them.
 */
#include "UNT/road/graph/link_attributes.h"

#include <algorithm>
#include <type_traits>
#include <utility>

#include "UNT/nearest/road_types.h"
#include "UNT/road/graph/adjacencies.h"
#include "UNT/road/graph/blocks.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/graph/link_nodes_record.h"
#include "UNT/road/graph/nodes.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/road/links/link_records.h"
#include "UNT/tile/features/records.h"

namespace unt {
namespace {

using Info_t = MDB_lnk_rte_info_ex_wa_t;

// The highest value of the three bits that CopyRecord() takes for format 2. Format 1 answers get
// it for each link.
constexpr std::uint8_t cNoSpeedLimit = 7;

// A null pointer means that the caller does not want the value. `Value` is deduced from the
// pointer alone, so an argument of another arithmetic type is converted instead of making the call
// ambiguous.
template <typename Value>
void Give(Value* wanted, std::type_identity_t<Value> value) {
    if (wanted != nullptr) {
        *wanted = value;
    }
}

// Callers differ in what they want for the remaining types: format 1 passes the plain kind, format
// 2 the link's lnk_flag_e.
std::uint8_t KindOfType(std::uint16_t lineType, std::uint8_t otherwise) {
    switch (lineType) {
        case line_type::gcSlowRamp:
        case line_type::gcFastRamp:
            return link_kind::gcRamp;
        case line_type::gcRoundabout:
            return link_kind::gcRoundabout;
        case line_type::gcFerry:
            return link_kind::gcFerry;
        default:
            return otherwise;
    }
}

// Stands in for the record of a link's nodes when the link has none, going by the type of its
// first line.
Status_t GuessClasses(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint8_t* roadClass,
                      std::uint8_t* speedClass) {
    struct Row_t {
        std::uint16_t type;
        std::uint8_t road, speed;
    };
    // Type, road class, speed class. Type 5 gives road class 1 and speed class 3, while a type
    // that is not listed, such as 20, takes cOthers: 4 and 0.
    constexpr Row_t cRows[] = {{1, 4, 6},  {2, 3, 5},  {3, 2, 4}, {4, 2, 4}, {5, 1, 3},
                               {6, 0, 2},  {7, 0, 1},  {8, 4, 1}, {9, 4, 5}, {10, 0, 1},
                               {11, 4, 6}, {12, 4, 1}, {48, 0, 0}};
    constexpr Row_t cOthers = {0, 4, 0};

    std::uint16_t type = 0;
    UNT_TRY(mdb_get_lnk_type(wa, link, type));
    const auto found = std::ranges::find(cRows, type, &Row_t::type);
    const Row_t& row = found != std::end(cRows) ? *found : cOthers;
    Give(roadClass, row.road);
    Give(speedClass, row.speed);
    return Status_t::Ok;
}

Status_t ReadKind(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint8_t pointerByte,
                  std::uint8_t& kind) {
    // With this flag the byte that came with the pointer to the nodes holds the kind in bits 2 to
    // 4, so 0x0C means kind 3. Otherwise the link's first line has to be read for its type.
    if ((wa.net_lnk_flags & net_lnk_flag::gcKindInNodePointer) != 0) {
        kind = Bits(pointerByte, 2, 3);
        return Status_t::Ok;
    }
    std::uint16_t type = 0;
    UNT_TRY(mdb_get_lnk_type(wa, link, type));
    kind = KindOfType(type, link_kind::gcPlain);
    return Status_t::Ok;
}

Status_t ReadBothEnds(const MDB_nod_wa_type& nod, const LinkNodesRecord_t& record, bool& bothEnds) {
    // Without points there is no last one to subtract to, and the caller's false stands.
    if (record.point_count == 0) {
        return Status_t::Ok;
    }
    // There is one bit for each point, lowest first. With 10 points the last is number 9, which is
    // bit 1 of the second byte. A single point is both first and last.
    const unsigned last = record.point_count - 1;
    std::uint8_t firstBits = 0, lastBits = 0;
    UNT_TRY(mdb_fread_number(nod.nod_file, record.node_bits_pos, firstBits));
    UNT_TRY(mdb_fread_number(nod.nod_file, record.node_bits_pos + last / 8, lastBits));
    bothEnds = Bit(firstBits, 0) && Bit(lastBits, last % 8);
    return Status_t::Ok;
}

Status_t ReadFormat1Info(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint8_t* roadClass,
                         std::uint8_t* speedClass, std::uint8_t* kind, bool* bothEnds) {
    FilePos_t pos = 0;
    std::uint8_t pointerByte = 0;
    const Status_t status = mdb_get_lnk_nodes_offset(wa, link, pos, &pointerByte);
    // A link without nodes still gets classes if one is asked for. This returns before the kind
    // and the ends are looked at, so they keep the defaults that MDB_get_lnk_rte_info() gave them.
    // When neither class is wanted, NotFound goes to the caller.
    if (status == Status_t::NotFound && (roadClass != nullptr || speedClass != nullptr)) {
        return GuessClasses(wa, link, roadClass, speedClass);
    }
    UNT_TRY(status);
    if (kind != nullptr) {
        UNT_TRY(ReadKind(wa, link, pointerByte, *kind));
    }
    LinkNodesRecord_t record;
    UNT_TRY(ReadLinkNodesRecord(wa.nod_wa, pos, record));
    Give(roadClass, record.road_class);
    Give(speedClass, record.speed_class);
    return bothEnds != nullptr ? ReadBothEnds(wa.nod_wa, record, *bothEnds) : Status_t::Ok;
}

// Format 1 has the rest of a link's attributes only in the blocks of its nodes. NotFound when it
// has no node.
Status_t FindAdjacency(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                       MDB_rte_node_block_type& block, MDB_adj_node_info_type& adj) {
    // The walk's work area is used after FindFirstLinkNode() has run on it. `block` stays with the
    // caller, since ReadRushHours() needs it together with the entry.
    mdb_lnk_node_ws_type walk{.lnk_hdr = &link};
    MDB_rte_node_info_type node;
    UNT_TRY(FindFirstLinkNode(wa, walk, node.node_id));
    UNT_TRY(MDB_get_node_info(walk.rte_wa, block, node));
    std::uint8_t count = 0;
    // There is room for one entry, and the filter names this link.
    const Status_t status = RTE_get_node_adj_list(walk.rte_wa, node, block, {&adj, 1}, count,
                                                  nullptr, {.link_id = link.lnk_id});
    // An entry that was delivered counts, whatever the status says. An empty list that was read
    // without trouble becomes NotFound.
    return count > 0 ? Status_t::Ok : status == Status_t::Ok ? Status_t::NotFound : status;
}

Status_t ReadAllOfFormat1(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, Info_t& info) {
    info.spd_cat_lmt = cNoSpeedLimit;
    info.ri_b12 = link.rte_flag_a;
    info.ri_b14 = link.rte_flag_b;
    // This does not come back here, because MDB_get_lnk_rte_info() takes the other branch for
    // format 1. The one-way flag lands in ri_b3.
    UNT_TRY(MDB_get_lnk_rte_info(wa, link, &info.road_class, &info.spd_class, info.lnk_kind_out,
                                 info.both_ends_out, &info.ri_b3));
    MDB_rte_node_block_type block;
    MDB_adj_node_info_type adj;
    const Status_t status = FindAdjacency(wa, link, block, adj);
    if (status == Status_t::Ok) {
        info.lnk_class = adj.AccessClasses();
        info.ri_b7 = (adj.flags & adj_flag::gcToll) != 0;
    }
    // A link without an adjacency is no failure: lnk_class and ri_b7 keep what
    // MDB_get_lnk_rte_info_ex2() reset them to.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t ReadOwnBlock(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                      MDB_rte_node_block_type& block) {
    // The block's index is read from the link after it has been located. Callers likewise use
    // nod_lnk_info after this call.
    UNT_TRY(LocateLinkInGraph(wa, link));
    return mdb_get_blk_from_ndx_frmt2(wa.nod_wa, link.nod_blk_ndx, block);
}

void CopyRecord(const MDB_rte_link_info_frmt2_type& record, const MDB_rte_node_block_type& block,
                Info_t& info) {
    using Flag_t = std::pair<bool Info_t::*, unsigned>;
    // Each row pairs a member of the result with the number of its bit, counted from the lowest.
    constexpr Flag_t cAttrs[] = {
        {&Info_t::ri_b3, 3},    {&Info_t::ri_b7, 7},   {&Info_t::spd_cat_lmt_hi, 11},
        {&Info_t::ri_b12, 12},  {&Info_t::ri_b13, 13}, {&Info_t::ri_b14, 14},
        {&Info_t::ri_b20x, 20}, {&Info_t::ri_b21, 21}, {&Info_t::ri_b22, 22},
        {&Info_t::ri_b23, 23},  {&Info_t::ri_b24, 24}, {&Info_t::ri_b26, 26},
        {&Info_t::ri_b27, 27},  {&Info_t::ri_b28, 28}, {&Info_t::ri_b29, 29},
        {&Info_t::ri_b30, 30}};
    constexpr Flag_t cAttrs2[] = {
        {&Info_t::ri_a2_b2, 2}, {&Info_t::ri_a2_b3, 3}, {&Info_t::ri_a2_b4, 4}};

    for (const auto& [flag, bit] : cAttrs) {
        info.*flag = Bit(record.lnk_attrs, bit);
    }
    for (const auto& [flag, bit] : cAttrs2) {
        info.*flag = Bit(record.lnk_attrs2, bit);
    }
    // The block can turn the meaning of this bit around for its links: a stored 0 then reads as
    // true. It must follow the loop, which sets the plain value.
    info.ri_b20x ^= (block.blk_flags2 & blk_flag2::gcInvertsAttr20) != 0;
    info.blk_flag3_b6 = (block.blk_flags3 & blk_flag3::gcLinkAttrs2) != 0;
    info.road_class = Bits(record.lnk_attrs, lnk_attr::gcRoadClassAt, 3);
    info.spd_class = Bits(record.lnk_attrs, lnk_attr::gcSpeedClassAt, 3);
    info.spd_cat_lmt = Bits(record.lnk_attrs, lnk_attr::gcSpeedLimitAt, 3);
    // The two bits below those of cAttrs2. An lnk_attrs2 of binary 10110 gives 2 here, and sets
    // ri_a2_b2 and ri_a2_b4 but not ri_a2_b3.
    info.lnk_attrs2_lo = Bits(record.lnk_attrs2, 0, 2);
    info.prfrd_mask = record.prfrd_mask;
    info.veh_mod_ndx = record.veh_mod_ndx;
    info.act_mrk_ndx = record.act_mrk_ndx;
    info.lnk_flags2 = record.lnk_flags2;
    info.lnk_byte = record.lnk_byte;
    info.lnk_class = record.lnk_class;
    info.lnk_extra = record.lnk_extra;
    info.popularity_no = record.popularity_no;
}

Status_t WalkToBothEnds(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, bool& bothEnds) {
    mdb_lnk_node_walk_frmt2_type walk;
    std::uint32_t first = gcNone, last = gcNone;
    UNT_TRY(mdb_rte_get_1st_node_frmt2(wa, link, walk, first));
    Status_t status = Status_t::Ok;
    // The first round handles the node already found. `last` is taken at the top, so it keeps the
    // last node that was read successfully when the next step ends the walk.
    for (std::uint32_t node = first; status == Status_t::Ok;
         status = mdb_rte_get_nxt_node_frmt2(walk, node)) {
        last = node;
    }
    // NotFound is the regular end of the walk. What lies between the ends does not matter: 5,
    // gcNone, 9 gives true, but 5, 7, gcNone gives false. After another failure the answer is
    // false and the status is passed on.
    bothEnds = status == Status_t::NotFound && first != gcNone && last != gcNone;
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t ReadAllOfFormat2(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint16_t segment,
                          Info_t& info) {
    MDB_rte_node_block_type block;
    UNT_TRY(ReadOwnBlock(wa, link, block));
    // The link's number within its block. The same number finds its type below.
    MDB_rte_link_info_frmt2_type record{.lnk_ndx = static_cast<std::uint8_t>(link.nod_lnk_info)};
    UNT_TRY(mdb_get_link_info_frmt2(wa.nod_wa, block, record, true, false));
    CopyRecord(record, block, info);
    // `segment` matters for guidance alone. A link without it keeps the attributes that the reset
    // left.
    if (link.guid_kind != 0) {
        UNT_TRY(MDB_get_seg_guidance_attrs(wa, link.guid_pos, link.guid_kind, segment,
                                           info.guid_attrs));
    }
    if (info.lnk_kind_out != nullptr) {
        // Types are stored for runs of links, so the one that holds this link's number is looked
        // up.
        LinkTypeRun_t run;
        UNT_TRY(mdb_find_link_type_frmt2(wa.nod_wa, block, record.lnk_ndx, run));
        *info.lnk_kind_out = KindOfType(run.type, link.lnk_flag_e);
    }
    // This steps through the nodes of the whole link, so it is done on request.
    return info.both_ends_out != nullptr ? WalkToBothEnds(wa, link, *info.both_ends_out)
                                         : Status_t::Ok;
}

// Both formats look the categories up by block and link number. Format 2 has them from the link
// itself, format 1 from the block of its first node and the entry found there.
Status_t ReadRushHours(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint8_t& first,
                       std::uint8_t& second) {
    MDB_rte_node_block_type block;
    if (wa.nod_wa.IsFormat2()) {
        UNT_TRY(ReadOwnBlock(wa, link, block));
        return mdb_get_rushhour_cats(wa.nod_wa, block, link.nod_lnk_info, first, second);
    }
    MDB_adj_node_info_type adj;
    UNT_TRY(FindAdjacency(wa, link, block, adj));
    return mdb_get_rushhour_cats(wa.nod_wa, block, adj.link_idx, first, second);
}

}  // namespace

Status_t MDB_get_lnk_rte_info(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                              std::uint8_t* roadClass, std::uint8_t* speedClass, std::uint8_t* kind,
                              bool* bothEnds, bool* oneWay) {
    // These come first because later steps may leave them alone, as the guess for a link without
    // nodes does. The two classes have no default and are not written on failure.
    Give(kind, link_kind::gcPlain);
    Give(bothEnds, false);
    Give(oneWay, false);
    if (!wa.nod_wa.IsFormat2()) {
        UNT_TRY(ReadFormat1Info(wa, link, roadClass, speedClass, kind, bothEnds));
        Give(oneWay, link.lnk_flag_d);
        return Status_t::Ok;
    }
    // The two pointers travel within `info`, so the kind and the ends are written straight to the
    // caller. The other answers are copied afterwards, once the read has succeeded.
    Info_t info{.lnk_kind_out = kind, .both_ends_out = bothEnds};
    UNT_TRY(MDB_get_lnk_rte_info_ex(wa, link, info));
    Give(roadClass, info.road_class);
    Give(speedClass, info.spd_class);
    Give(oneWay, info.IsOneWay());
    return Status_t::Ok;
}

Status_t MDB_get_lnk_rte_info_ex2(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                  std::uint16_t segment, Info_t& info) {
    // Clears what an earlier call left, except the two pointers, which are the caller's input.
    // Members that a format does not supply are thus not left over from another link.
    info = {.lnk_kind_out = info.lnk_kind_out, .both_ends_out = info.both_ends_out};
    return wa.nod_wa.IsFormat2() ? ReadAllOfFormat2(wa, link, segment, info)
                                 : ReadAllOfFormat1(wa, link, info);
}

Status_t mdb_get_lnk_type(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link, std::uint16_t& type) {
    // Reading the first line moves the link's place among its lines. It is put back even on
    // failure, so a caller in the middle of a walk can go on. The type needs no points, hence the
    // mode.
    const std::uint16_t next = link.cur_line;
    MDB_uline_type line;
    const Status_t status = MDB_get_lnk_1st_line(wa, link, line, shape_mode::gcNoPoints);
    link.cur_line = next;
    type = line.shape.type;
    return status;
}

Status_t MDB_get_lnk_rush_hour_info(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link,
                                    std::uint8_t& first, std::uint8_t& second) {
    // The speed class goes into `first` and serves as both categories where nothing better is
    // stored: class 4 gives 4 and 4. Asking for it also brings in the guess for format 1 links
    // without nodes. A status other than Ok, NotFound included, ends as Failure.
    if (MDB_get_lnk_rte_info(wa, link, nullptr, &first) != Status_t::Ok) {
        return Status_t::Failure;
    }
    second = first;
    if (!wa.nod_wa.HasFlag(graph_flag::gcRushHours)) {
        return Status_t::Ok;
    }
    const Status_t status = ReadRushHours(wa, link, first, second);
    // A format 1 link without a node thus keeps its speed class in both.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

}  // namespace unt

// The header:
//
//      0  u16       length               86  u16, 2 × u32, u16  accesses: layout, table, record
//      size 2   10       signature            98  u16, 2 × u32       strands: layout, table
//     12  u16       version             108  2 × u32            schedules
//     14  u16, 5    stamps              116  u16, 2 × u32, u16  segments: layout, table, unit
//     21   12       part number         128  2 × u32, u16       maps: table, record size
//     33  2 × u8                        138  u16, u16, 2 × u32  labels: layout, a spare, table
//     35  u8        mask of labels      150  u16
//     36  u32                           152  2 × u32, u16       segments in reverse: table, unit
//     40  4 × s32   bounds              162  u16, 2 × u32       companies: layout, table
//     64  u16                           172  u16, 2 × u32       systems: layout, table
//     66  2 × u32   lines
//     74  u16, 2 × u32, u16   stops: layout, table, record size
#include "RTE/transit/tables/tables.h"

#include <algorithm>

#include "UNT/core/subfile.h"

namespace unt {
namespace {

constexpr std::size_t cHeaderLength = 182;
constexpr std::uint16_t cNewestVersion = 1;
constexpr std::uint32_t cMostMaps = 256;

// The bounds in a file without reverse segments are tighter, by 10 km on two sides.
constexpr std::size_t cOldHeaderLength = 150;
constexpr std::int32_t cBoundsMargin = 1070000;

Table_t TableWithoutRecords(const Header_t& header, std::size_t at) {
    return {.ofs = header.U32(at), .sz = header.U32(at + 4)};
}

void TakeLayouts(const Header_t& header, _MDB_multi_nod_wa_type& wa) {
    wa.stop_layout = header.U16(74);
    wa.access_layout = header.U16(86);
    wa.strand_layout = header.U16(98);
    wa.seg_layout = header.U16(116);
    wa.lbl_layout = header.U16(138);
    wa.company_layout = header.U16(162);
    wa.system_layout = header.U16(172);
}

void TakeTables(const Header_t& header, _MDB_multi_nod_wa_type& wa) {
    wa.line_tbl = TableWithoutRecords(header, 66);
    wa.stop_tbl = header.Table(76);
    wa.access_tbl = header.Table(88);
    wa.strand_tbl = TableWithoutRecords(header, 100);
    wa.sched_tbl = TableWithoutRecords(header, 108);
    wa.fwd_seg_tbl = TableWithoutRecords(header, 118);
    wa.fwd_seg_unit = header.U16(126);
    wa.map_tbl = header.Table(128);
    wa.lbl_tbl = TableWithoutRecords(header, 142);
    wa.rev_seg_tbl = TableWithoutRecords(header, 152);
    wa.rev_seg_unit = header.U16(160);
    wa.company_tbl = TableWithoutRecords(header, 164);
    wa.system_tbl = TableWithoutRecords(header, 174);
}

void TakeRest(const Header_t& header, _MDB_multi_nod_wa_type& wa) {
    wa.lbl_mask = header.U8(35);
    wa.extra36 = header.U32(36);
    header.Fill(40, wa.bounds);
    wa.extra64 = header.U16(64);
    wa.extra140 = header.U16(140);
    wa.extra150 = header.U16(150);
    if (header.Length() <= cOldHeaderLength) {
        wa.bounds[1] += cBoundsMargin;
        wa.bounds[3] -= cBoundsMargin;
    }
}

// What other readers divide by, and walk over.
bool IsSound(const _MDB_multi_nod_wa_type& wa) {
    const auto hasRecords = [](const Table_t& table) { return table.sz == 0 || table.rec_sz != 0; };
    return wa.map_tbl.rec_sz != 0 && wa.map_tbl.cnt <= cMostMaps && hasRecords(wa.stop_tbl) &&
           hasRecords(wa.access_tbl);
}

Status_t mdb_mmr_read_pckd_hdr(const File_t& file, Header_t& header) {
    return header.Read(file, 0, cHeaderLength);
}

// A shorter record lacks the last fields.
Status_t mdb_mmr_read_pckd_map_table(const _MDB_multi_nod_wa_type& wa, std::uint32_t index,
                                     _MDB_multi_map_table_type& map) {
    std::array<std::uint8_t, 20> record{};
    const std::size_t size = std::min<std::size_t>(wa.map_tbl.rec_sz, record.size());
    UNT_TRY(mdb_fread(wa.file, wa.map_tbl.RecordPos(index), std::span(record).first(size)));
    map = {U32At(record, 0), U32At(record, 4), U32At(record, 8), U32At(record, 12),
           U32At(record, 16)};
    return Status_t::Ok;
}

Status_t ReadHeader(_MDB_multi_nod_wa_type& wa) {
    Header_t header;
    UNT_TRY(mdb_mmr_read_pckd_hdr(wa.file, header));
    if (header.Version() > cNewestVersion) {
        return Status_t::Failure;
    }
    TakeLayouts(header, wa);
    TakeTables(header, wa);
    TakeRest(header, wa);
    if (!IsSound(wa)) {
        return Status_t::Failure;
    }
    const std::size_t count = std::min<std::size_t>(wa.map_tbl.cnt, wa.first_maps.size());
    for (std::size_t index = 0; index < count; ++index) {
        UNT_TRY(mdb_mmr_read_pckd_map_table(wa, index, wa.first_maps[index]));
    }
    return Status_t::Ok;
}

std::string TextAt(const Header_t& header, std::size_t at, std::size_t size) {
    std::string text;
    for (std::size_t i = at; i < at + size && header.U8(i) != 0; ++i) {
        text += static_cast<char>(header.U8(i));
    }
    return text;
}

}  // namespace

Status_t MDB_open_multimodal_wa(_MDB_multi_nod_wa_type& wa) {
    const Status_t status = ReadHeader(wa);
    if (status != Status_t::Ok) {
        wa = {};
    }
    return status;
}

Status_t MDB_close_multimodal_wa(_MDB_multi_nod_wa_type& wa) {
    wa = {};
    return Status_t::Ok;
}

Status_t MDB_get_multimodal_part_num(const File_t& file, MDB_multimodal_part_num_type& part) {
    part = {};
    Header_t header;
    UNT_TRY(mdb_mmr_read_pckd_hdr(file, header));
    part.signature = TextAt(header, 2, 10);
    part.version = header.Version();
    part.stamp_word = header.U16(14);
    header.Fill(16, part.stamp_bytes);
    part.part_number = TextAt(header, 21, 12);
    part.hdr_byte33 = header.U8(33);
    part.hdr_byte34 = header.U8(34);
    return Status_t::Ok;
}

Status_t MDB_get_multimodal_map_info(const _MDB_multi_nod_wa_type& wa,
                                     _MDB_multi_map_table_type& map, std::uint32_t index) {
    if (index >= wa.map_tbl.cnt) {
        return Status_t::NotFound;
    }
    if (index < wa.first_maps.size()) {
        map = wa.first_maps[index];
        return Status_t::Ok;
    }
    return mdb_mmr_read_pckd_map_table(wa, index, map);
}

Status_t MDB_is_multi_rte_map(const _MDB_multi_nod_wa_type& wa, std::uint32_t mapId, bool& covers) {
    _MDB_multi_map_table_type map;
    const Status_t status = FindTransitMap(
        wa, [&](const auto& each) { return each.map_id == mapId; }, map);
    covers = status == Status_t::Ok;
    return status;
}

}  // namespace unt

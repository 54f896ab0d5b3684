#include "UNT/tile/exits.h"

#include <array>
#include <limits>

namespace unt {
namespace {

constexpr unsigned cReferenceBits = 22;
constexpr unsigned cLastServiceBit = 23;
constexpr std::uint32_t cShortServiceRecords = 1u << 1;  // in the flags of the table

Status_t ReadRecord(const LblFields_t& lbl, const Table_t& table, std::uint32_t number,
                    std::span<std::uint8_t> record) {
    if (number < 1 || number > table.cnt) {
        return Status_t::NotFound;
    }
    return mdb_fread(lbl.lbl_file, table.RecordPos(number - 1), record);
}

//     0  u24  bits 0-21 the label
//     3  u24  bits 0-21 its first exit; it has all up to the first of the next highway
Status_t ReadHighway(const LblFields_t& lbl, std::uint32_t number, MDB_ex_rd_type& road) {
    std::array<std::uint8_t, 6> record{};
    UNT_TRY(ReadRecord(lbl, lbl.hwy, number, record));
    road.hwy_lbl = Bits(U24At(record, 0), 0, cReferenceBits);
    road.hwy_data_1st = Bits(U24At(record, 3), 0, cReferenceBits);
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_get_road_exit_list(const MDB_work_area_type& wa, MDB_ex_rd_type& road) {
    road = {.hwy_ndx = road.hwy_ndx};
    const std::uint32_t number = road.hwy_ndx;
    UNT_TRY(ReadHighway(wa, number, road));
    MDB_ex_rd_type next{.hwy_data_1st = wa.hwy_data.cnt + 1};
    if (number < wa.hwy.cnt) {
        UNT_TRY(ReadHighway(wa, number + 1, next));
    }
    road.hwy_data_cnt = next.hwy_data_1st - road.hwy_data_1st;
    return Status_t::Ok;
}

//     0  u24  bits 0-21 `srvc_ref`; bit 23: the last service of its exit
//     3  u8   bits 0-4 `srvc_sub`; bits 5-7 `srvc_cls`
//     4  u8   `srvc_extra`, unless the records are short
Status_t MDB_get_exit_srvc(const MDB_work_area_type& wa, MDB_ex_srvc_type& service) {
    service = {.srvc_ndx = service.srvc_ndx};
    std::array<std::uint8_t, 5> record{};
    const bool isShort = (wa.exit.flags & cShortServiceRecords) != 0;
    UNT_TRY(ReadRecord(wa, wa.exit, service.srvc_ndx, std::span(record).first(isShort ? 4 : 5)));
    service.srvc_ref = Bits(U24At(record, 0), 0, cReferenceBits);
    service.srvc_sub = Bits(record[3], 0, 5);
    service.srvc_cls = Bits(record[3], 5, 3);
    service.srvc_extra = record[4];
    return Status_t::Ok;
}

Status_t MDB_get_n_exit_srvcs(const MDB_work_area_type& wa, std::uint32_t first,
                              std::uint16_t& count) {
    for (count = 1;; ++count) {
        const std::uint32_t number = first + count - 1;
        std::array<std::uint8_t, 3> record{};
        UNT_TRY(ReadRecord(wa, wa.exit, number, record));
        if (Bit(U24At(record, 0), cLastServiceBit) || number == wa.exit.cnt ||
            count == std::numeric_limits<std::uint16_t>::max()) {
            return Status_t::Ok;
        }
    }
}

}  // namespace unt

/*
 * Reads one record of a tile's chart table and unpacks it into the caller's structure. The caller
 * sets `cm_index`, which counts from 1, and the other fields are filled from a zeroed buffer of
 * fixed size. Records may be shorter or longer than that buffer.
 */
#include "UNT/side/marine/chart_metadata.h"

#include <algorithm>
#include <array>

namespace unt {
namespace {

constexpr std::size_t cRecordSize = 46;
constexpr std::uint32_t cNoScale = 3;
constexpr std::uint32_t cDaysCountFromZero = 1u << 0;  // in the table's flags

std::uint32_t LabelAt(Bytes_t record, std::size_t at) {
    // Only the low 22 bits are the label; the upper two are dropped.
    return Bits(U24At(record, at), 0, 22);
}

date_type DateAt(Bytes_t record, std::size_t at, std::uint8_t day) {
    // For example, 0x57E4 is month 5 of the year 2020.
    const std::uint16_t word = U16At(record, at);
    return {.month = static_cast<std::uint8_t>(Bits(word, 12, 4)),
            .day = day,
            .year = static_cast<std::uint16_t>(Bits(word, 0, 12))};
}

}  // namespace

//      0  u8       bits 0-1 `cm_a`, 2-3 half the scale     35  3 × u16  year and month
//      1  2 × u24  labels                                  41  u8       day of the third date
//      7  6 × s24  coordinates                             42  u8
//     25  u32                                              43  u24
//     29  2 × u24  labels
Status_t MDB_get_chart_metadata(const MDB_work_area_type& wa, MDB_chart_meta_tag_type& chart) {
    const Table_t& table = wa.chart_meta;
    if (chart.cm_index == 0 || chart.cm_index > table.cnt) {
        return Status_t::NotFound;
    }
    std::array<std::uint8_t, cRecordSize> record{};
    // Fields beyond the end of a short record stay 0, and whatever a longer one has after 46 bytes
    // is not read.
    UNT_TRY(mdb_fread(wa.lbl_file, table.RecordPos(chart.cm_index - 1),
                      std::span(record).first(std::min<std::size_t>(table.rec_sz, cRecordSize))));
    const std::uint32_t scale = Bits(record[0], 2, 2);
    chart.cm_a = Bits(record[0], 0, 2);
    // The stored 0, 1 and 2 become 0, 2 and 4, while 3 also becomes 0.
    chart.cm_scale = scale != cNoScale ? 2 * scale : 0;
    chart.chart_name_lbl = LabelAt(record, 1);
    chart.chart_lbl2 = LabelAt(record, 4);
    chart.cm_c1 = Coordinate24At(record, 7);
    chart.cm_c2 = Coordinate24At(record, 10);
    chart.cm_c3 = Coordinate24At(record, 13);
    chart.cm_c4 = Coordinate24At(record, 16);
    chart.cm_c5 = Coordinate24At(record, 19);
    chart.cm_c6 = Coordinate24At(record, 22);
    chart.cm_u32 = U32At(record, 25);
    chart.chart_lbl3 = LabelAt(record, 29);
    chart.chart_lbl4 = LabelAt(record, 32);
    // The first two dates store no day, so they get the first of the month. The third has its own,
    // raised by one if the table counts days from zero.
    chart.cm_date1 = DateAt(record, 35, 1);
    chart.cm_date2 = DateAt(record, 37, 1);
    chart.cm_date3 = DateAt(record, 39, record[41] + ((table.flags & cDaysCountFromZero) != 0));
    chart.cm_b42 = record[42];
    chart.cm_tail = U24At(record, 43);
    return Status_t::Ok;
}

}  // namespace unt

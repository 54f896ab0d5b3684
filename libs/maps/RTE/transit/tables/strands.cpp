// A strand: a byte that nobody knows, its line, the size of its list of stops in bytes, and their
// numbers.
#include "RTE/transit/tables/strands.h"

#include "RTE/transit/tables/record.h"
#include "RTE/transit/tables/stops.h"

namespace unt {
namespace {

using Tables_t = _MDB_multi_nod_wa_type;

// Leaves the record at the list of stops.
std::uint32_t TakeLine(RecordReader_t& record, const Tables_t& wa) {
    record.Skip(1);
    return record.Take(WidthAt(wa.strand_layout, 0));
}

// A stop that lies in no map does not fail; it gets the number 0.
Status_t FindStop(const Tables_t& wa, std::uint32_t offset,
                  MDB_multi_link_info_type::Stop_t& stop) {
    _MDB_multi_stop_node_type stored;
    UNT_TRY(RTE_get_stop_info_by_offset(wa, offset, stored));
    stop = {stored.number, stored.map_id};
    return Status_t::Ok;
}

Status_t DescribeStrand(const Tables_t& wa, const _RTE_multi_strand_type& strand,
                        MDB_multi_link_info_type& info) {
    info.strand = strand.strand;
    info.stop_count = strand.stop_count;
    UNT_TRY(MDB_get_multi_line_info(strand.line, wa, info.line));
    // Entries behind `stop_count` keep what they held before, so readers must go by the count.
    for (std::size_t i = 0; i < strand.stop_count; ++i) {
        UNT_TRY(FindStop(wa, strand.stops[i], info.stops[i]));
    }
    return Status_t::Ok;
}

}  // namespace

Status_t RTE_get_strand_info(std::uint32_t strand, const Tables_t& wa, _RTE_multi_strand_type& info,
                             std::uint32_t* next) {
    // Asked before reading, so that the end of the table is NotFound, by which a walk knows it is
    // done, and not a failed read.
    if (strand >= wa.strand_tbl.sz) {
        return Status_t::NotFound;
    }
    const unsigned stopWidth = WidthAt(wa.strand_layout, 2);
    RecordReader_t record = TransitRecord(wa, wa.strand_tbl, strand);
    info.strand = strand;
    info.line = TakeLine(record, wa);
    const std::uint32_t size = record.TakeVarSize();
    // The size is in bytes: 6 with stops of two bytes are 3 stops. This must come before the list
    // is cut to that length.
    if (size / stopWidth > info.stops.size()) {
        return Status_t::Full;
    }
    info.stop_count = size / stopWidth;
    for (std::uint32_t& stop : std::span(info.stops).first(info.stop_count)) {
        // A single number that is 0 or beyond the table fails the whole strand.
        UNT_TRY(OffsetInTable(wa.stop_tbl, record.Take(stopWidth), stop));
    }
    // Bytes that make no whole stop still belong to the strand. Without this step `next` would
    // point into its tail.
    record.Skip(size % stopWidth);
    if (next != nullptr) {
        *next = record.Position() - wa.strand_tbl.ofs;
    }
    return record.Status();
}

Status_t FindLineOf(std::uint32_t strand, const Tables_t& wa, MDB_multi_line_info_type& line) {
    if (strand >= wa.strand_tbl.sz) {
        return Status_t::NotFound;
    }
    RecordReader_t record = TransitRecord(wa, wa.strand_tbl, strand);
    const std::uint32_t offset = TakeLine(record, wa);
    // The offset means nothing if the read failed, so this has to come before the line is looked
    // up.
    UNT_TRY(record.Status());
    return MDB_get_multi_line_info(offset, wa, line);
}

Status_t MDB_get_multi_link_info(std::uint32_t strand, const Tables_t& wa,
                                 MDB_multi_link_info_type& info) {
    _RTE_multi_strand_type stored;
    UNT_TRY(RTE_get_strand_info(strand, wa, stored));
    return DescribeStrand(wa, stored, info);
}

Status_t MDB_get_next_strand(const Tables_t& wa, std::uint32_t& strand,
                             MDB_multi_link_info_type& info) {
    _RTE_multi_strand_type stored;
    // `strand` goes in by value and is overwritten through the pointer, while `stored` keeps the
    // old offset. It has already moved on if DescribeStrand then fails, but stays put when the
    // strand has too many stops.
    UNT_TRY(RTE_get_strand_info(strand, wa, stored, &strand));
    return DescribeStrand(wa, stored, info);
}

}  // namespace unt

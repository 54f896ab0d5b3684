// A label is its length and its bytes, all masked. References to labels come in lists: their size
// in bytes, and then for each a tag (u8) and the reference.
//
//     line      u8 flags, u8 type, labels; then as the flags say
//               a label, three bytes, a company, a system
//     company   u8 flags, labels; as the flags say more labels
//     system    u8 flags, labels; as the flags say a company
#include "RTE/transit/tables/lines.h"

#include <algorithm>

#include "RTE/transit/tables/record.h"

namespace unt {
namespace {

using Tables_t = _MDB_multi_nod_wa_type;

namespace line_flag {
constexpr unsigned cExtraLabel = 0;
constexpr unsigned cTriplet = 1;
constexpr unsigned cCompany = 2;
constexpr unsigned cSystem = 3;
}  // namespace line_flag

// Of a company and of a system.
constexpr unsigned cHasMoreFlag = 0;

TransitLabel_t TakeLabel(RecordReader_t& record, const Tables_t& wa) {
    const std::uint8_t tag = record.Take(1);
    return {record.Take(WidthAt(wa.lbl_layout, 0)), tag};
}

// Keeps as many as there is room for, and answers how many there are.
std::uint32_t TakeLabels(RecordReader_t& record, const Tables_t& wa, TransitLabels_t& labels) {
    const std::uint32_t entrySize = WidthAt(wa.lbl_layout, 0) + 1;
    const std::uint32_t size = record.TakeVarSize();
    const std::uint32_t count = size / entrySize;
    const std::size_t kept = std::min<std::size_t>(count, labels.size());
    for (TransitLabel_t& label : std::span(labels).first(kept)) {
        label = TakeLabel(record, wa);
    }
    record.Skip(size - kept * entrySize);
    return count;
}

std::uint32_t TakeReferenceIf(bool isThere, RecordReader_t& record, std::uint16_t layout) {
    return record.TakeIf(isThere, WidthAt(layout, 0), gcNone);
}

}  // namespace

Status_t MDB_get_multi_line_info(std::uint32_t line, const Tables_t& wa,
                                 MDB_multi_line_info_type& info) {
    RecordReader_t record = TransitRecord(wa, wa.line_tbl, line);
    MDB_multi_line_info_type read{.line = line};
    read.line_flags = record.Take(1);
    read.line_type = record.Take(1);
    if (TakeLabels(record, wa, read.labels) > read.labels.size()) {
        return Status_t::Full;
    }
    if (Bit(read.line_flags, line_flag::cExtraLabel)) {
        read.extra_label = TakeLabel(record, wa);
    }
    for (std::uint8_t& value : read.line_triplet) {
        value = record.TakeIf(Bit(read.line_flags, line_flag::cTriplet), 1);
    }
    read.company =
        TakeReferenceIf(Bit(read.line_flags, line_flag::cCompany), record, wa.company_layout);
    read.system =
        TakeReferenceIf(Bit(read.line_flags, line_flag::cSystem), record, wa.system_layout);
    return record.Deliver(read, info);
}

Status_t MDB_get_multi_company_info(std::uint32_t company, const Tables_t& wa,
                                    MDB_multi_company_info_type& info) {
    if (company == gcNone || wa.company_tbl.ofs == 0) {
        return Status_t::NotFound;
    }
    RecordReader_t record = TransitRecord(wa, wa.company_tbl, company);
    MDB_multi_company_info_type read;
    read.company_flags = record.Take(1);
    TakeLabels(record, wa, read.labels);
    if (Bit(read.company_flags, cHasMoreFlag)) {
        TakeLabels(record, wa, read.more_labels);
    }
    return record.Deliver(read, info);
}

Status_t MDB_get_multi_system_info(std::uint32_t system, const Tables_t& wa,
                                   MDB_multi_system_info_type& info) {
    if (system == gcNone || wa.system_tbl.ofs == 0) {
        return Status_t::NotFound;
    }
    RecordReader_t record = TransitRecord(wa, wa.system_tbl, system);
    MDB_multi_system_info_type read;
    read.system_flags = record.Take(1);
    TakeLabels(record, wa, read.labels);
    read.company = TakeReferenceIf(Bit(read.system_flags, cHasMoreFlag), record, wa.company_layout);
    return record.Deliver(read, info);
}

Status_t MDB_get_multi_lbl(std::uint32_t label, const Tables_t& wa, std::span<char> text) {
    std::ranges::fill(text, '\0');
    RecordReader_t record = TransitRecord(wa, wa.lbl_tbl, label);
    const std::uint32_t length = record.Take(WidthAt(wa.lbl_layout, 2));
    if (length > text.size()) {
        return Status_t::Full;
    }
    for (char& character : text.first(length)) {
        character = static_cast<char>(record.Take(1) ^ wa.lbl_mask);
    }
    return record.Status();
}

}  // namespace unt

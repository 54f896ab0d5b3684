#pragma once

#include "GEO/position.h"
#include "RTE/transit/tables/tables.h"
#include "UNT/index/record_reader.h"

// How the records of a transit file are read. Their fields are whole bytes.
namespace unt {

// Reads a record from the offset on, at most to the end of the table. At or behind the end every
// read fails.
inline RecordReader_t TransitRecord(const _MDB_multi_nod_wa_type& wa, const Table_t& table,
                                    std::uint64_t offset) {
    return offset < table.sz
               ? RecordReader_t(wa.file, table.ofs, 8 * offset, 8 * (table.sz - offset))
               : RecordReader_t(wa.file, gcFilePosLimit, 0, 1);
}

// The upper 24 bits of each coordinate.
inline scposn_type TakePosition(RecordReader_t& record) {
    const std::uint32_t lat = record.Take(3) << 8, lon = record.Take(3) << 8;
    return {static_cast<std::int32_t>(lat), static_cast<std::int32_t>(lon)};
}

// Where a record lies in its table, whose records are numbered from 1. Failure outside the table.
inline Status_t OffsetInTable(const Table_t& table, std::uint32_t number, std::uint32_t& offset) {
    const std::uint64_t wanted = (std::uint64_t{number} - 1) * table.rec_sz;
    if (number == 0 || wanted >= table.sz) {
        return Status_t::Failure;
    }
    offset = static_cast<std::uint32_t>(wanted);
    return Status_t::Ok;
}

}  // namespace unt

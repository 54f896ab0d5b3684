#include "UNT/core/lookup/record_search.h"

#include <algorithm>

#include "UNT/core/lookup/range_search.h"

namespace unt {

Status_t FindRecords(const Table_t& table,
                     const std::function<Status_t(FilePos_t record, int& order)>& compare,
                     RecordRange_t& found) {
    using enum mdb_bscf_rslt_type;
    Status_t status = Status_t::Ok;
    const auto probe = [&](std::int32_t index) {
        int order = 0;
        status = compare(table.RecordPos(index), order);
        return status != Status_t::Ok ? Stop : order < 0 ? Before : order > 0 ? After : Match;
    };
    const auto last = static_cast<std::int32_t>(std::min<FilePos_t>(table.cnt, gcFilePosLimit) - 1);
    std::int32_t first = 0;
    found.count = mdb_binary_search(probe, 0, last, first);
    found.first = first;
    UNT_TRY(status);
    return found.count > 0 ? Status_t::Ok : Status_t::NotFound;
}

Status_t FindRecordsByKey(const File_t& file, const Table_t& table, unsigned keySize,
                          std::uint32_t key, RecordRange_t& found) {
    const auto compare = [&](FilePos_t record, int& order) {
        std::uint32_t stored = 0;
        UNT_TRY(mdb_fread_number(file, record, stored, keySize));
        order = (stored > key) - (stored < key);
        return Status_t::Ok;
    };
    return FindRecords(table, compare, found);
}

}  // namespace unt

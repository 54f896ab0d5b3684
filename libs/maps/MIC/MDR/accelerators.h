#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "MIC/MDR/output.h"
#include "UNT/index/file/work_area.h"

// The small tables of the first letters of names that let a search begin near its place. The format
// is told at UNT/index/file/accelerators.h.
namespace mdr {

// From this bit on, the flags of cities and of features tell the number of their accelerator.
inline constexpr unsigned gcAcceleratorBit = 5;

// The format word of a flat table whose record numbers go up to `lastRecord`.
std::uint16_t get_acc_flags(std::uint32_t lastRecord, unsigned keySize);

// How many letters tell enough records apart.
constexpr unsigned get_acc_elem_cnt_needed(std::uint32_t records) {
    return records < 70'000 ? 2 : records < 125'000 ? 3 : records < 2'000'000 ? 4 : 5;
}

// A length that tells by its low bits how many bytes it takes.
std::string form_var_sz_fld(std::uint32_t value);

// Gathers the entries of one flat table. Hand it the names of an indexed table in their order.
class AcceleratorEntries_t {
public:
    // An index whose characters may have several bytes gets no entries.
    AcceleratorEntries_t(const unt::MDB_mdr_work_area_type& source, unsigned keySize,
                         std::uint32_t lastRecord);

    // An entry is made when the name begins otherwise than that of the last entry, and always with
    // `beginsSlice`, where the names begin anew.
    void Add(std::string_view name, std::uint32_t record, bool beginsSlice = false);

    std::uint32_t size() const { return mCount; }
    const std::string& Table() const { return mTable; }  // empty without entries

private:
    const unt::MDB_mdr_work_area_type& mSource;
    unsigned mKeySize;
    unsigned mNumberSize;
    std::string mFormat, mTable;
    std::string mLastName;
    std::uint32_t mCount = 0;
};

class Accelerators_t {
public:
    // A table as it is stored behind its length: format words, and entries. Answers the number by
    // which the indexed table's flags name it; 0 for an empty one.
    std::uint32_t Add(std::string table);

    unt::Table_t pack_accel_tbls(Output_t& out) const;

private:
    std::vector<std::string> mTables;
};

}  // namespace mdr

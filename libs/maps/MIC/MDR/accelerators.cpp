/*
 * Builds tables that map the first letters of names to record numbers, and packs them for the new
 * index. AcceleratorEntries_t gathers one table from names in order; Accelerators_t numbers the
 * finished tables and writes each behind its length.
 */
#include "MIC/MDR/accelerators.h"

#include "MIC/MDR/exception.h"
#include "MIC/MDR/table_writer.h"
#include "UNT/core/text/collation.h"

namespace mdr {
namespace {

// The flags that name a table have three bits for its number.
constexpr std::size_t cMostTables = 7;

std::string LowBytes(std::uint32_t value, unsigned count) {
    std::string bytes;
    for (; bytes.size() < count; value >>= 8) {
        bytes += static_cast<char>(value);
    }
    return bytes;
}

}  // namespace

// For key size 2 and two-byte record numbers this is 1 + 2 + 16 + 256 = 0x113.
std::uint16_t get_acc_flags(std::uint32_t lastRecord, unsigned keySize) {
    const unsigned numberSize = unt::BytesFor(lastRecord);
    return static_cast<std::uint16_t>(1 | (numberSize - 1) << 1 | (keySize + numberSize - 2) << 3 |
                                      (keySize - 1) << 8);
}

// The lowest set bit tells the size: bit 0 for one byte, bit 1 for two, bit 2 for three, and none
// of these for four. Thus 5 becomes 0b, and 200 becomes 22 03.
std::string form_var_sz_fld(std::uint32_t value) {
    for (unsigned size = 1; size < 4; ++size) {
        if (value < 1u << 7 * size) {
            return LowBytes((value << 1 | 1) << (size - 1), size);
        }
    }
    Check(value < 1u << 29, L"an accelerator of the new index is too large");
    return LowBytes(value << 3, 4);
}

AcceleratorEntries_t::AcceleratorEntries_t(const unt::MDB_mdr_work_area_type& source,
                                           unsigned keySize, std::uint32_t lastRecord)
    : mSource(source),
      mKeySize(source.srt_wa.Mode() == unt::SortMode_t::SingleByte ? keySize : 0),
      mNumberSize(unt::BytesFor(lastRecord)),
      mFormat(LowBytes(get_acc_flags(lastRecord, keySize), 2)) {}

// With key size 0 the count stays 0, so nothing is ever compared or added.
void AcceleratorEntries_t::Add(std::string_view name, std::uint32_t record, bool beginsSlice) {
    const bool isNew = mCount == 0 || beginsSlice ||
                       mdb_chr_strncmp_lvls(mSource.srt_wa, mLastName, name, mKeySize, 0) != 0;
    if (mKeySize == 0 || !isNew) {
        return;
    }
    // The format goes in with the first entry, so a table without entries stays empty and
    // Accelerators_t gives it number 0.
    mTable += mCount++ == 0 ? mFormat : "";
    mTable += name.substr(0, mKeySize);
    // A short name is filled up with zeros: A with key size 2 and record 5 in one byte gives 41 00
    // 05.
    mTable.append(mKeySize - std::min<std::size_t>(name.size(), mKeySize), '\0');
    mTable += LowBytes(record, mNumberSize);
    mLastName = name;
}

std::uint32_t Accelerators_t::Add(std::string table) {
    if (table.empty()) {
        return 0;
    }
    Check(mTables.size() < cMostTables, L"the new index has too many accelerators");
    mTables.push_back(std::move(table));
    // Numbers begin at 1, because 0 says that there is no table.
    return static_cast<std::uint32_t>(mTables.size());
}

unt::Table_t Accelerators_t::pack_accel_tbls(Output_t& out) const {
    unt::Table_t all{.ofs = out.Position()};
    for (const std::string& table : mTables) {
        out.Append(form_var_sz_fld(static_cast<std::uint32_t>(table.size())));
        out.Append(table);
    }
    all.sz = out.Position() - all.ofs;
    return all;
}

}  // namespace mdr

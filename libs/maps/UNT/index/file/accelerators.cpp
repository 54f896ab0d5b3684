/*
 * Narrows a search in a sorted list to a short run of records, using small tables that pair the
 * beginnings of names with record numbers. A table is found by its number, its format word gives
 * the sizes in an entry, and the entries that match the text are turned into the run they stand
 * for. A region's list is searched the same way once its own share of the entries, or its own
 * block, has been picked. The sparse index has another entry layout but shares the same search.
 * Where there is nothing to narrow with, the run stays as wide as it was.
 */
#include "UNT/index/file/accelerators.h"

#include "UNT/core/text/collation.h"
#include "UNT/index/file/street_lists.h"
#include "UNT/index/record_reader.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;
using Accelerator_t = MDB_mdr_splfnd_tbl_type;
using Entry_t = MDB_mdr_splfnd_entry_type;

// From the lowest bit: flat (1 bit), number size less 1 (2), entry size less 2 (5), key size less
// 1 (4), significant size (3), blocked (1). 0x032D is a flat table with entries of 7 bytes, a key
// of 4 and a number of 3.
struct Format_t {
    std::uint16_t word;

    bool IsFlat() const { return Bit(word, 0); }
    bool IsBlocked() const { return Bit(word, 15); }
    unsigned NumberSize() const { return Bits(word, 1, 2) + 1; }
    unsigned EntrySize() const { return Bits(word, 3, 5) + 2; }
    unsigned KeySize() const { return Bits(word, 8, 4) + 1; }
    unsigned SignificantSize() const {
        // 0 means that the whole key counts. A stated size beyond the key is cut down to it.
        const unsigned stated = Bits(word, 12, 3);
        return stated != 0 ? std::min(stated, KeySize()) : KeySize();
    }
};

// A key that is filled up with zeros, and a record number.
Status_t ReadEntry(const Index_t& index, const Table_t& table, unsigned keySize,
                   unsigned numberSize, std::uint32_t number, Entry_t& entry) {
    RecordReader_t in(index.mdr_file, table, number);
    entry.prefix.resize(keySize);
    for (char& byte : entry.prefix) {
        byte = static_cast<char>(in.Take(1));
    }
    // Cuts the filling off, so that "AB" followed by two zeros is compared as "AB".
    entry.prefix.resize(TextIn(entry.prefix).size());
    entry.acc_rnum = in.Take(numberSize);
    return in.Status();
}

using GetEntry_t = std::function<Status_t(std::uint32_t number, Entry_t&)>;

// Each entry stands for the records up to the next one's. `reachesBack`: a key does not tell where
// the names that begin with it begin, only that they do so after the key before it.
Status_t SearchEntries(const Index_t& index, const GetEntry_t& get, RecordRun_t entries,
                       RecordRun_t covered, bool reachesBack, std::string_view text,
                       std::size_t length, RecordRun_t& records) {
    Entry_t entry;
    const auto compare = [&](std::uint32_t number, int& order) {
        UNT_TRY(get(number, entry));
        order = mdb_chr_strncmp_lvls(index.srt_wa, text, entry.prefix, length, 0);
        return Status_t::Ok;
    };
    // An entry's own number, or an end of the covered records if the entry lies outside the
    // table's run: before the first entry it is their start, after the last their end.
    const auto startOf = [&](std::uint32_t number, std::uint32_t& start) {
        start = number < entries.first ? covered.first : covered.End();
        if (entries.Contains(number)) {
            UNT_TRY(get(number, entry));
            start = entry.acc_rnum;
        }
        return Status_t::Ok;
    };
    RecordRun_t matches;
    std::uint32_t first = 0;
    std::uint32_t end = 0;
    UNT_TRY(FindRun(entries, compare, matches));
    // Take keys A, B and C with the numbers 1, 40 and 90, covering records 1 to 100. "B" gives 40
    // to 89, and with `reachesBack` 1 to 89, since names in B may begin before its entry. "C" has
    // no later entry and runs from 90 to 100. If no key matches, the run of entries is empty and,
    // without `reachesBack`, both ends come out the same.
    UNT_TRY(startOf(matches.first - (reachesBack ? 1 : 0), first));
    UNT_TRY(startOf(matches.End(), end));
    // The numbers come from the file, so the run is checked against the last covered record before
    // anyone uses it.
    return CheckedRun(first, end, covered.Last(), records);
}

Status_t SearchTable(const Index_t& index, const Accelerator_t& table, RecordRun_t entries,
                     RecordRun_t covered, std::string_view text, std::size_t length,
                     RecordRun_t& records) {
    // Without entries nothing can be ruled out, so the answer is all that is covered, not an empty
    // run.
    if (entries.IsEmpty()) {
        records = covered;
        return Status_t::Ok;
    }
    const auto get = [&](std::uint32_t number, Entry_t& entry) {
        return mdb_mdr_get_splfnd_entry(index, table, entry, number);
    };
    // The key says nothing beyond its significant part: with 2 significant, a length of 4 is
    // searched as 2, and the run is wider than the text alone would ask for.
    length = std::min<std::size_t>(length, Format_t{table.acc_fmt}.SignificantSize());
    return SearchEntries(index, get, entries, covered, false, text, length, records);
}

bool HasBlocks(const Index_t& index, PlaceKind_t kind) {
    return HasFlag(SpellingTable(index, kind), kind == PlaceKind_t::State
                                                   ? state_flag::gcAcceleratorFormat
                                                   : country_flag::gcAcceleratorFormat);
}

// Where the next spelling's part of the accelerator begins; `otherwise` when no later one has any.
Status_t FindNextSliceStart(const Index_t& index, const MDB_csc_type& region, std::uint32_t start,
                            std::uint32_t otherwise, std::uint32_t& next) {
    const auto startOf = [&](std::uint32_t number, std::uint32_t& first) {
        Spelling_t spelling;
        UNT_TRY(GetSpelling(index, region.csc_kind, number, spelling));
        // 0 marks a spelling that has no start to offer: it has no part, or none beyond this one.
        // After a start of 5, the values 0, 5 and 9 make 9 the next.
        first = spelling.spl_val > start ? spelling.spl_val : 0;
        return Status_t::Ok;
    };
    const RecordRun_t later =
        RecordRun_t::Between(region.csc_id + 1, SpellingTable(index, region.csc_kind).cnt + 1);
    return FindSliceEnd(later, startOf, otherwise - 1, next);
}

}  // namespace

// Each table follows its length, and begins with its format.
Status_t mdb_mdr_get_splfnd_tbl(const Index_t& index, unsigned number, std::uint32_t lastRecord,
                                Accelerator_t& table) {
    table = {.acc_last = lastRecord};
    const FilePos_t end = FilePos_t{index.accelerators.ofs} + index.accelerators.sz;
    FilePos_t pos = index.accelerators.ofs;
    std::uint32_t length = 0;
    // Each pass skips the table before and reads the length of the next one, which moves `pos` on
    // to its contents. For table 2 the first pass reads the length of table 1, the second skips
    // that table and reads its own.
    for (unsigned passed = 0; passed < number; ++passed) {
        pos += length;
        UNT_TRY(pos < end ? mdb_get_var_fld_size(index.mdr_file, pos, length) : Status_t::Failure);
    }
    if (pos + length > end) {
        return Status_t::Failure;
    }
    RecordReader_t in(index.mdr_file, pos, 0, std::uint64_t{8} * length);
    const Format_t format{static_cast<std::uint16_t>(in.Take(2))};
    // A table of neither kind is left without length and entries, and a search in it then gives
    // all the records.
    if (!format.IsFlat() && !format.IsBlocked()) {
        return in.Status();
    }
    const unsigned formatsSize = format.IsFlat() ? 2 : 4;
    table.acc_fmt = format.word;
    table.acc_fmt2 = in.Take(formatsSize - 2);
    // Has to be asked before the subtraction below, which would wrap around for a table shorter
    // than its formats.
    UNT_TRY(in.Status());
    table.acc_ofs = pos + formatsSize;
    table.acc_len = length - formatsSize;
    // A blocked table has no entries in common; they are counted for each region from its block.
    table.acc_cnt = format.IsFlat() ? table.acc_len / format.EntrySize() : 0;
    return format.IsFlat() && table.acc_cnt == 0 ? Status_t::Failure : Status_t::Ok;
}

Status_t mdb_mdr_get_splfnd_entry(const Index_t& index, const Accelerator_t& table, Entry_t& entry,
                                  std::uint32_t number) {
    const Format_t format{table.acc_fmt};
    const Table_t entries{
        .ofs = static_cast<std::uint32_t>(std::min(table.acc_ofs, gcFilePosLimit)),
        .rec_sz = format.EntrySize(),
        .cnt = table.acc_cnt};
    UNT_TRY(ReadEntry(index, entries, format.KeySize(), format.NumberSize(), number, entry));
    // In a region's block the numbers count from the region's first street: with a base of 200, a
    // stored 5 is record 205.
    entry.acc_rnum += table.acc_base;
    return Status_t::Ok;
}

Status_t mdb_mdr_accel_srch(const Index_t& index, const Accelerator_t& table, std::string_view text,
                            std::size_t length, RecordRun_t& records) {
    return SearchTable(index, table, {1, table.acc_cnt}, {1, table.acc_last}, text, length,
                       records);
}

Status_t mdb_mdr_csc_accel_srch(const Index_t& index, const Accelerator_t& table,
                                const MDB_csc_type& region, std::string_view text,
                                std::size_t length, RecordRun_t& records) {
    RecordRun_t slice;
    UNT_TRY(FindRegionStreets(index, region, slice));
    // A copy, because a region's block puts its own format, offset, count and base in place of the
    // table's.
    Accelerator_t part = table;
    RecordRun_t entries;
    if (table.acc_len != 0 && HasBlocks(index, region.csc_kind)) {
        mdb_mdr_accel_blk_info_type block;
        UNT_TRY(mdb_mdr_get_lloc_accel_block_info(index, region, table.acc_len, block));
        part.acc_fmt = block.blk_fmt;
        part.acc_ofs += block.blk_ofs;
        part.acc_cnt = entries.count = block.blk_cnt;
        part.acc_base = block.blk_first_lloc;
    } else if (table.acc_cnt != 0) {
        UNT_TRY(mdb_mdr_get_csc_acc_tbl_range(index, table.acc_cnt, region, entries));
    }
    return SearchTable(index, part, entries, slice, text, length, records);
}

Status_t Accelerate(const Index_t& index, unsigned number, const Table_t& indexed,
                    std::string_view text, std::size_t length, RecordRun_t& records) {
    // The caller must have set `records` beforehand, as they are left as they are when there is no
    // accelerator.
    if (number == 0) {
        return Status_t::Ok;
    }
    Accelerator_t table;
    UNT_TRY(mdb_mdr_get_splfnd_tbl(index, number, indexed.cnt, table));
    return mdb_mdr_accel_srch(index, table, text, length, records);
}

Status_t mdb_mdr_get_csc_acc_tbl_range(const Index_t& index, std::uint32_t entryCount,
                                       const MDB_csc_type& region, RecordRun_t& entries) {
    Spelling_t spelling;
    UNT_TRY(GetSpelling(index, region.csc_kind, region.csc_id, spelling));
    const Table_t& spellings = SpellingTable(index, region.csc_kind);
    if (!HasFlag(spellings, region.csc_kind == PlaceKind_t::State
                                ? state_flag::gcAcceleratorSlice
                                : country_flag::gcAcceleratorSlice)) {
        // Without parts the whole table can belong to one spelling only; with more there is no
        // telling whose entries they are.
        entries = {1, entryCount};
        return spellings.cnt == 1 ? Status_t::Ok : Status_t::Failure;
    }
    // A region without a part gets no entries, so SearchTable() answers with all of its streets.
    if (spelling.spl_val == 0) {
        entries = {};
        return Status_t::Ok;
    }
    std::uint32_t end = 0;
    UNT_TRY(FindNextSliceStart(index, region, spelling.spl_val, entryCount + 1, end));
    return CheckedRun(spelling.spl_val, end, entryCount, entries);
}

Status_t mdb_mdr_get_lloc_accel_block_info(const Index_t& index, const MDB_csc_type& region,
                                           std::uint32_t tableLength,
                                           mdb_mdr_accel_blk_info_type& block) {
    Spelling_t spelling;
    RecordRun_t slice;
    std::uint32_t end = 0;
    UNT_TRY(GetSpelling(index, region.csc_kind, region.csc_id, spelling));
    UNT_TRY(FindRegionStreets(index, region, slice));
    UNT_TRY(FindNextSliceStart(index, region, spelling.spl_val, tableLength, end));
    // Both offsets come from the file. A block must not be empty or end beyond the table, and the
    // length below relies on this order.
    if (end <= spelling.spl_val || end > tableLength) {
        return Status_t::Failure;
    }
    const std::uint32_t length = end - spelling.spl_val;
    const unsigned entrySize = Format_t{spelling.spl_u16}.EntrySize();
    block = {.blk_fmt = spelling.spl_u16,
             .blk_first_lloc = slice.first,
             .blk_ofs = spelling.spl_val,
             .blk_cnt = length / entrySize,
             .blk_len = length,
             .blk_last_lloc = slice.Last()};
    // A block must hold whole entries: 30 bytes with entries of 7 leave 2 over and fail.
    return length % entrySize == 0 ? Status_t::Ok : Status_t::Failure;
}

// Bits 8 to 15 of its flags hold the size of a key, and the record number takes the rest.
Status_t SearchSparseIndex(const Index_t& index, const Table_t& sparse, const Table_t& indexed,
                           std::string_view text, std::size_t length, RecordRun_t& records) {
    const unsigned keySize = Bits(sparse.flags, 8, 8);
    if (sparse.cnt == 0) {
        return Status_t::Ok;
    }
    // At least one byte of the record must be left for the number: records of 7 with a key of 4
    // have 3.
    if (keySize > gcLongestIndexName || keySize >= sparse.rec_sz) {
        return Status_t::Failure;
    }
    const auto get = [&](std::uint32_t number, Entry_t& entry) {
        return ReadEntry(index, sparse, keySize, sparse.rec_sz - keySize, number, entry);
    };
    return SearchEntries(index, get, RecordRun_t::Of(sparse), RecordRun_t::Of(indexed), true, text,
                         std::min<std::size_t>(length, keySize), records);
}

}  // namespace unt

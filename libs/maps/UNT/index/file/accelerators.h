#pragma once

#include <string>
#include <string_view>

#include "UNT/index/file/regions.h"

// Small sorted tables of the first bytes of names, each with the first record that begins so.
//
// They only narrow. What they answer is right for a text that their keys hold whole; a longer one
// lies somewhere in it. Searches hand it to FindRun() as a hint, so that keys which were cut inside
// a character can't change a result.
namespace unt {

// A format word:
//
//     bit   0      the table is flat
//     bits  1-2    the bytes of an entry's record number, less one
//     bits  3-7    the bytes of an entry, less two
//     bits  8-11   the bytes of its key, less one
//     bits 12-14   how many of them are significant; 0 for all
//     bit  15      unless flat: each region has a block of entries, with a format of its own
struct MDB_mdr_splfnd_tbl_type {
    FilePos_t acc_ofs = 0;  // of the first entry
    std::uint16_t acc_fmt = 0;
    std::uint16_t acc_fmt2 = 0;
    std::uint32_t acc_cnt = 0;
    std::uint32_t acc_last = 0;  // the last record that it leads to
    std::uint32_t acc_len = 0;   // of all entries, in bytes
    std::uint32_t acc_base = 0;  // is added to the entries' record numbers
};

struct MDB_mdr_splfnd_entry_type {
    std::uint32_t acc_rnum = 0;
    std::string prefix;
};

// Tables and entries count from 1. A table of an unknown format has no entries.
Status_t mdb_mdr_get_splfnd_tbl(const MDB_mdr_work_area_type& index, unsigned number,
                                std::uint32_t lastRecord, MDB_mdr_splfnd_tbl_type& table);
Status_t mdb_mdr_get_splfnd_entry(const MDB_mdr_work_area_type& index,
                                  const MDB_mdr_splfnd_tbl_type& table,
                                  MDB_mdr_splfnd_entry_type& entry, std::uint32_t number);

// The records that may begin with the first `length` collation elements of the text.
Status_t mdb_mdr_accel_srch(const MDB_mdr_work_area_type& index,
                            const MDB_mdr_splfnd_tbl_type& table, std::string_view text,
                            std::size_t length, RecordRun_t& records);
// The records of a state's or country's streets that may begin with the first `length` collation
// elements of the text.
Status_t mdb_mdr_csc_accel_srch(const MDB_mdr_work_area_type& index,
                                const MDB_mdr_splfnd_tbl_type& table, const MDB_csc_type& region,
                                std::string_view text, std::size_t length, RecordRun_t& records);

// Reads the table and searches it. With table number 0 `records` stays as it is.
Status_t Accelerate(const MDB_mdr_work_area_type& index, unsigned number, const Table_t& indexed,
                    std::string_view text, std::size_t length, RecordRun_t& records);

// A region's entries in a flat table of `entryCount`.
Status_t mdb_mdr_get_csc_acc_tbl_range(const MDB_mdr_work_area_type& index,
                                       std::uint32_t entryCount, const MDB_csc_type& region,
                                       RecordRun_t& entries);

// A region's block in a table of `tableLength` bytes.
struct mdb_mdr_accel_blk_info_type {
    std::uint16_t blk_fmt = 0;
    std::uint32_t blk_first_lloc = 0;  // its entries count from here, beginning with 0
    std::uint32_t blk_ofs = 0;
    std::uint32_t blk_cnt = 0;
    std::uint32_t blk_len = 0;
    std::uint32_t blk_last_lloc = 0;
};
Status_t mdb_mdr_get_lloc_accel_block_info(const MDB_mdr_work_area_type& index,
                                           const MDB_csc_type& region, std::uint32_t tableLength,
                                           mdb_mdr_accel_blk_info_type& block);
inline Status_t mdb_mdr_get_state_lloc_accel_block_info(const MDB_mdr_work_area_type& index,
                                                        std::uint32_t state,
                                                        std::uint32_t tableLength,
                                                        mdb_mdr_accel_blk_info_type& block) {
    return mdb_mdr_get_lloc_accel_block_info(index, {state, PlaceKind_t::State}, tableLength,
                                             block);
}
inline Status_t mdb_mdr_get_cntry_lloc_accel_block_info(const MDB_mdr_work_area_type& index,
                                                        std::uint32_t country,
                                                        std::uint32_t tableLength,
                                                        mdb_mdr_accel_blk_info_type& block) {
    return mdb_mdr_get_lloc_accel_block_info(index, {country, PlaceKind_t::Country}, tableLength,
                                             block);
}

// Searches an accelerator of the older kind, which `street_ndx` and `feat_ndx` are: a key for every
// few hundred records. With an empty one `records` stays as it is.
Status_t SearchSparseIndex(const MDB_mdr_work_area_type& index, const Table_t& sparse,
                           const Table_t& indexed, std::string_view text, std::size_t length,
                           RecordRun_t& records);

// Other products keep their features in a companion file. This one has none.
inline Status_t mdb_fbn_get_splfnd_tbl(const MDB_mdr_work_area_type&, unsigned, std::uint32_t,
                                       MDB_mdr_splfnd_tbl_type&) {
    return Status_t::Failure;
}
inline Status_t mdb_fbn_get_splfnd_entry(const MDB_mdr_work_area_type&,
                                         const MDB_mdr_splfnd_tbl_type&, MDB_mdr_splfnd_entry_type&,
                                         std::uint32_t) {
    return Status_t::Failure;
}
inline Status_t mdb_fbn_accel_srch(const MDB_mdr_work_area_type&, const MDB_mdr_splfnd_tbl_type&,
                                   std::string_view, std::size_t, RecordRun_t&) {
    return Status_t::Failure;
}

}  // namespace unt

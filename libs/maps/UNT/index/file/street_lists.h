#pragma once

#include <string_view>

#include "UNT/index/file/regions.h"

// The streets of the whole product, or of one city, state or country. A list's records may only
// refer on: a city's to the list of its state or country, and that to the table of all streets.
namespace unt {

// A city's streets as packed numbers, which count from the first street of its state or country.
struct MDB_mdr_city_lloc_blk_info_type {
    std::uint32_t blk_start = 0;  // in `city_lloc`, in bytes
    std::uint32_t csc_rnum = 0;   // the spelling of that state or country
    std::uint32_t blk_bytes = 0;
    std::uint8_t entry_bits = 0;
    std::uint32_t entry_cnt = 0;
    std::uint32_t base_rnum = 0;
};

// Failure in an index without such blocks.
Status_t MDB_mdr_get_city_lloc_blk_info(const MDB_mdr_work_area_type& index, std::uint32_t city,
                                        MDB_mdr_city_lloc_blk_info_type& block);

// Where the streets of a place are listed.
struct StreetList_t {
    MDB_csc_type place;  // of kind None for the table of all streets
    bool use_blk = false;
    MDB_mdr_city_lloc_blk_info_type blk = {};
    RecordRun_t slice = {};  // with `use_blk` these are the entries of the block
};

// A state or country of an index that has no lists for them gets all streets. NotFound for a place
// without streets.
Status_t OpenStreetList(MDB_mdr_work_area_type& index, const MDB_csc_type& place,
                        StreetList_t& list);

// A place's records in the table of its kind.
Status_t MDB_mdr_get_csc_lloc_range(MDB_mdr_work_area_type& index, const MDB_csc_type& place,
                                    RecordRun_t& slice);
// The records of a state, a country or a zone in the table of its kind.
Status_t FindRegionStreets(const MDB_mdr_work_area_type& index, const MDB_csc_type& region,
                           RecordRun_t& slice);

const Table_t& StreetTable(const MDB_mdr_work_area_type& index, PlaceKind_t kind);
// The kind of the lists that those of cities refer to.
inline PlaceKind_t KindAboveCities(const MDB_mdr_work_area_type& index) {
    return index.state_lloc.cnt != 0 ? PlaceKind_t::State : PlaceKind_t::Country;
}
// The kind of the table in which the records of a list end up, when all references are followed.
PlaceKind_t KindOfFullRecords(const MDB_mdr_work_area_type& index, PlaceKind_t kind);

// The full record behind a record of the list.
Status_t MDB_mdr_get_lloc_rec(const MDB_mdr_work_area_type& index, const StreetList_t& list,
                              std::uint32_t number, MDB_mdr_ustreet_type& street);

// The name of a record, in one of the street_form.
Status_t ReadStreetName(MDB_mdr_work_area_type& index, const StreetList_t& list,
                        std::uint32_t number, std::uint32_t form, std::string& name);

// 0 for a list without accelerator.
unsigned mdb_mdr_get_lloc_acc_tbl_num(const MDB_mdr_work_area_type& index, PlaceKind_t kind);

// Where in the list to look for bodies that begin with the text.
Status_t NarrowStreets(const MDB_mdr_work_area_type& index, const StreetList_t& list,
                       std::string_view text, std::size_t length, RecordRun_t& hint);

// Whether the list's own records mark where the names begin.
bool HasStreetGroupBits(const MDB_mdr_work_area_type& index, const StreetList_t& list);

// The records around `number` that have its very name, by the start-of-group bits. Failure without
// them.
Status_t mdb_mdr_find_exact_strt_mtch_msb(const MDB_mdr_work_area_type& index,
                                          const StreetList_t& list, std::uint32_t number,
                                          RecordRun_t& group);
// The records around `number` that have its very name. Without start-of-group bits it compares
// names.
Status_t FindStreetGroup(MDB_mdr_work_area_type& index, const StreetList_t& list,
                         std::uint32_t number, RecordRun_t& group);

// The records around `number` that have its body.
Status_t FindBodyRun(MDB_mdr_work_area_type& index, const StreetList_t& list, std::uint32_t number,
                     RecordRun_t& run);

}  // namespace unt

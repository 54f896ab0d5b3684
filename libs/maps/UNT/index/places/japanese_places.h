#pragma once

#include <cstdint>
#include <limits>

#include "UNT/index/record_run.h"

// The Japanese places of a tile: prefectures, their cities, and the cities' housing areas. Each has
// a name to display and one to search by, and children are stored in the order of the second. A
// parent's sort keys list them in the order of the first.
namespace unt {

struct MDB_work_area_type;

// A label that the table lacks is gcNone.
struct JapaneseNames_t {
    std::uint32_t disp_lbl = gcNone;
    std::uint32_t srch_lbl = gcNone;
};

struct JapaneseParent_t : JapaneseNames_t {
    RecordRun_t children;
    std::uint32_t skey_ofs = gcNone;  // in bytes; gcNone without sort keys
    std::uint32_t skey_len = 0;
};
struct MDB_unpacked_prefecture_type : JapaneseParent_t {};
struct MDB_unpacked_prefecture_city_type : JapaneseParent_t {};

inline constexpr std::int32_t gcNoCoordinate = std::numeric_limits<std::int32_t>::min();

struct MDB_unpacked_housing_area_type : JapaneseNames_t {
    std::int32_t coord_a = gcNoCoordinate, coord_b = gcNoCoordinate;
};

// Records count from 1. NotFound for one that the table lacks.
Status_t MDB_get_prefecture_rec(const MDB_work_area_type& wa, std::uint32_t number,
                                MDB_unpacked_prefecture_type& prefecture);
Status_t MDB_get_prefecture_city_rec(const MDB_work_area_type& wa, std::uint32_t number,
                                     MDB_unpacked_prefecture_city_type& city);
Status_t MDB_get_housing_area_rec(const MDB_work_area_type& wa, std::uint32_t number,
                                  MDB_unpacked_housing_area_type& area);

// Just the names of a record of one of the three tables.
Status_t GetJapaneseNames(const MDB_work_area_type& wa, const Table_t& table, std::uint32_t number,
                          JapaneseNames_t& names);

// The child that has this rank, from 0, by its displayed name. NotFound beyond the last.
Status_t GetChildByRank(const MDB_work_area_type& wa, const Table_t& sortKeys,
                        const JapaneseParent_t& parent, std::uint32_t rank, std::uint32_t& child);
Status_t MDB_get_pref_city_id_by_skey(const MDB_work_area_type& wa,
                                      const MDB_unpacked_prefecture_type& prefecture,
                                      std::uint32_t rank, std::uint32_t& city);
Status_t MDB_get_housing_area_id_by_skey(const MDB_work_area_type& wa,
                                         const MDB_unpacked_prefecture_city_type& city,
                                         std::uint32_t rank, std::uint32_t& area);

}  // namespace unt

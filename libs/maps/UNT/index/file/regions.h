#pragma once

#include <vector>

#include "UNT/index/file/names.h"
#include "UNT/index/places/places.h"

// From the spelling of a country or state to its slices of the other tables and to its maps, and
// from a place to what it lies in.
namespace unt {

// The spelling of a state or a country, by `kind`. Failure for another kind.
Status_t GetSpelling(const MDB_mdr_work_area_type& index, PlaceKind_t kind, std::uint32_t number,
                     Spelling_t& spelling);
inline const Table_t& SpellingTable(const MDB_mdr_work_area_type& index, PlaceKind_t kind) {
    return kind == PlaceKind_t::State ? index.state_spl : index.cntry_spl;
}

// Whether the place of a search's criteria is given.
constexpr bool IsGiven(const MDB_csc_type& place) {
    return place.csc_id != 0 && place.csc_id != gcNone;
}

// A spelling's slice of the table that its member `start` leads into. NotFound when it has none.
Status_t FindSpellingSlice(const MDB_mdr_work_area_type& index, const MDB_csc_type& region,
                           std::uint32_t Spelling_t::*start, const Table_t& table,
                           RecordRun_t& slice);
Status_t mdb_mdr_get_cntry_state_range(const MDB_mdr_work_area_type& index, std::uint32_t country,
                                       RecordRun_t& slice);

// The alpha records of a state.
Status_t mdb_mdr_get_state_spell_range(const MDB_mdr_work_area_type& index, std::uint32_t state,
                                       RecordRun_t& alphas);
// The alpha records of a country, or of all members of a zone, by map. NotFound for a zone without
// any.
Status_t mdb_mdr_get_cntry_alpha_range(const MDB_mdr_work_area_type& index, std::uint32_t country,
                                       std::vector<MDB_mdr_ucntry_alpha_type>& alphas);
// Those of the alpha records that belong to the map.
std::span<const MDB_mdr_ucntry_alpha_type> mdb_mdr_get_qmap_cntry_ids_for_maps(
    std::span<const MDB_mdr_ucntry_alpha_type> alphas, std::uint32_t map);

enum class MapTable_t { Cities, PostalCodes, StateAlphas, CountryAlphas };

// What a map calls a place.
struct PlaceInMap_t {
    std::uint32_t id = gcNone;  // gcNone when the map does not have the place
    bool ndx_flag = false;      // of a city
    RecordRun_t records;        // the id is that of the first
};
// `records` are those of one place, which are sorted by map.
Status_t mdb_mdr_get_qmap_id_for_map(const MDB_mdr_work_area_type& index, std::uint32_t map,
                                     MapTable_t table, RecordRun_t records, PlaceInMap_t& place);

// What a place lies in. Those that it lacks have no text.
struct Containers_t {
    MdrLabel_t city, state, country;
};

// The labels of what a region value of a map names. NotFound for a state or country that does not
// exist.
Status_t GetRegionLabels(MDB_mdr_work_area_type& index, std::uint32_t map, std::uint32_t region,
                         Containers_t& labels, std::uint32_t options = 0);

// The country of a map's state, as the map numbers both; 0 when it lies in none.
Status_t GetCountryOfState(MDB_mdr_work_area_type& index, std::uint32_t map, std::uint32_t state,
                           std::uint32_t& country);

// `value` is a feature's container in `map`, or with `isCityRecord` a city of the index. Of the
// options only lbl_option::gcUserLanguage counts.
Status_t MDB_mdr_get_city_st_cntry_ex(MDB_mdr_work_area_type& index, std::uint32_t map,
                                      std::uint32_t value, bool isCityRecord, Containers_t& labels,
                                      std::uint32_t options);
inline Status_t MDB_mdr_get_city_st_cntry(MDB_mdr_work_area_type& index, std::uint32_t map,
                                          std::uint32_t value, bool isCityRecord,
                                          Containers_t& labels) {
    return MDB_mdr_get_city_st_cntry_ex(index, map, value, isCityRecord, labels, 0);
}

}  // namespace unt

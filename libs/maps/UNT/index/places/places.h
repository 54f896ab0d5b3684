#pragma once

#include <cstdint>

#include "UNT/core/bytes.h"
#include "UNT/core/status.h"

// The countries, states and cities of one tile. Each kind counts from 1.
//
// A place with names in several languages has a record for each, one after the other: a chain.
namespace unt {

struct MDB_upnt_type;
struct MDB_work_area_type;

enum class PlaceKind_t : std::uint8_t { None = 0, City = 1, State = 2, Country = 3 };

// A place that a search is to keep to. For a search of the index `csc_id` is a record of the
// index, and for a search of a tile one of the tile.
struct MDB_csc_type {
    std::uint32_t csc_id = gcNone;
    PlaceKind_t csc_kind = PlaceKind_t::None;

    friend bool operator==(const MDB_csc_type&, const MDB_csc_type&) = default;
};

// A region value names what a place lies in: a state, with this bit a country, or 0 for neither.
inline constexpr std::uint32_t gcRegionIsCountry = 0x4000;

constexpr std::uint32_t RegionIndex(std::uint32_t region) {
    return region & (gcRegionIsCountry - 1);
}
constexpr bool IsCountry(std::uint32_t region) {
    return (region & gcRegionIsCountry) != 0;
}

enum class Chain_t : std::uint8_t { Alone, First, Inside, Last };

struct mdb_csc_rec_type {
    std::uint32_t csc_rnum = 0;
    PlaceKind_t csc_kind = PlaceKind_t::None;
    std::uint8_t name_hi = 0;
    std::uint8_t lang = 0;
    Chain_t chain = Chain_t::Alone;
    std::uint32_t lbl_id = gcNone;  // a city that has a point has no label of its own
    // Of a country the place of its details, of a state its country, of a city its point.
    std::uint32_t ref = gcNone;
    std::uint32_t city_flags = 0;  // a city's region value
    std::uint32_t iso_ref = 0;     // a city's region code

    bool BeginsChain() const { return chain == Chain_t::Alone || chain == Chain_t::First; }
    bool EndsChain() const { return chain == Chain_t::Alone || chain == Chain_t::Last; }
};

// Reads the record that `csc_rnum` and `csc_kind` name. NotFound when the table has no such.
Status_t mdb_csc_get_rec(const MDB_work_area_type& wa, mdb_csc_rec_type& record);

// Moves along the chain of a place's records. NotFound at its end.
Status_t mdb_csc_get_nxt_prv(const MDB_work_area_type& wa, mdb_csc_rec_type& record, bool forward);
Status_t mdb_csc_get_base_or_last_rec(const MDB_work_area_type& wa, mdb_csc_rec_type& record,
                                      bool toBase);

inline constexpr std::uint8_t gcUserLanguage = 0;

// Moves to the record of the chain that has the language, or else to its first.
Status_t mdb_csc_get_lang(const MDB_work_area_type& wa, mdb_csc_rec_type& record,
                          std::uint8_t language);

// A city with what it lies in. A state or country that it lacks has label 0.
struct MDB_ucity_type {
    std::uint32_t city_ndx = 0;
    std::uint32_t city_ref = gcNone;  // its point
    std::uint32_t city_lbl = gcNone;
    std::uint32_t state_lbl = 0;
    std::uint32_t cntry_lbl = 0;
};

// Fills in the city of `city_ndx`, but no label for a city that has a point.
Status_t mdb_csc_get_lang_lbl_ids(const MDB_work_area_type& wa, MDB_ucity_type& city,
                                  std::uint8_t language);
// Fills in the city of `city_ndx`, also the label of one that has a point. The language is that of
// this very record unless the user's is asked for.
Status_t MDB_get_city_info(MDB_work_area_type& wa, MDB_ucity_type& city, bool inUserLanguage);

// Reads the point of a city, which its `feature_ref` names, and finds its label.
Status_t ReadLabelOfPoint(MDB_work_area_type& wa, MDB_upnt_type& point, std::uint32_t& label);

// 0 for what the city does not lie in.
Status_t mdb_get_city_sc_info(const MDB_work_area_type& wa, std::uint32_t city,
                              std::uint16_t& state, std::uint16_t& country);

// Whether the city is the place or lies in it. City 0 or gcNone never does.
Status_t mdb_city_has_csc(const MDB_work_area_type& wa, std::uint32_t city,
                          const MDB_csc_type& place, bool& isMatch);

// The labels of a region value; 0 for what it does not name. NotFound, and gcNone as its label,
// for a state or country beyond its table.
Status_t mdb_get_st_cntry_ex(const MDB_work_area_type& wa, std::uint32_t region,
                             std::uint32_t& countryLabel, std::uint32_t& stateLabel,
                             bool inUserLanguage);
inline Status_t mdb_get_st_cntry(const MDB_work_area_type& wa, std::uint32_t region,
                                 std::uint32_t& countryLabel, std::uint32_t& stateLabel) {
    return mdb_get_st_cntry_ex(wa, region, countryLabel, stateLabel, false);
}

// What a map tells of a country. The engine hands it on without knowing what it means. What a
// record lacks is 0.
struct MDB_cntry_info_type {
    std::uint8_t ci_a = 0, ci_b = 0;
    bool ci_has_ext = false;
    std::uint16_t ci_c = 0;
    std::uint32_t ci_lbl = 0;
    std::uint8_t ci_ext1 = 0, ci_ext2 = 0;
    std::uint32_t ci_code3 = 0;
    std::uint16_t ci_code2 = 0;
    std::uint16_t ci_num = 0;
};

// `offset` is a country's `ref`. NotFound when it has no details.
Status_t MDB_csc_get_cntry_info(const MDB_work_area_type& wa, std::uint32_t offset,
                                MDB_cntry_info_type& info);

struct MDB_region_iso_code_rec_type {
    std::uint16_t low = 0;
    std::uint8_t high = 0;
};

// `number` is a city's `iso_ref`. NotFound for 0.
Status_t MDB_csc_get_region_iso_code(const MDB_work_area_type& wa, std::uint32_t number,
                                     MDB_region_iso_code_rec_type& code);

}  // namespace unt

/*
 * Resolves countries, states and cities of an index to their records in a given map and to the
 * labels that name them. One path goes from a spelling to its slice of the alpha records and
 * narrows that to one map, which yields the map's own number for the place. The other starts at a
 * city or region value and fills a Containers_t, from the index's own labels where it has them and
 * otherwise by asking the map through WithMap. A region value is 0 for none, a state number, or a
 * country number marked with gcRegionIsCountry, and both paths share that form.
 */
#include "UNT/index/file/regions.h"

#include <algorithm>
#include <set>
#include <utility>

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;
using CountryAlphas_t = std::vector<MDB_mdr_ucntry_alpha_type>;

// Every spelling has alpha records.
Status_t FindAlphas(const Index_t& index, const MDB_csc_type& region, const Table_t& table,
                    RecordRun_t& alphas) {
    // The slice starts at the spelling's alpha_rnum. An empty slice and every status other than Ok
    // come back as Failure, so callers never see NotFound from here.
    const Status_t status =
        FindSpellingSlice(index, region, &Spelling_t::alpha_rnum, table, alphas);
    return status == Status_t::Ok && !alphas.IsEmpty() ? Status_t::Ok : Status_t::Failure;
}

// Appends to what earlier members of a zone have already put into alphas. The size check after the
// loop therefore covers all members so far, and it stops slices that overlap from growing the list
// beyond the table.
Status_t AddAlphas(const Index_t& index, std::uint32_t country, CountryAlphas_t& alphas) {
    RecordRun_t run;
    UNT_TRY(FindAlphas(index, {country, PlaceKind_t::Country}, index.cntry_alpha, run));
    for (std::uint32_t number = run.first; number < run.End(); ++number) {
        UNT_TRY(MDB_mdr_get_cntry_alpha(index, alphas.emplace_back(), number));
    }
    // The runs of a sound index don't overlap.
    return alphas.size() <= index.cntry_alpha.cnt ? Status_t::Ok : Status_t::Failure;
}

// Collects the countries of a zone. Records (1, 2) and (1, 3) give members 2 and 3 for zone 1. The
// set drops repeated members, whose alpha records would otherwise be added twice. A zone without
// records is NotFound.
Status_t FindMembers(const Index_t& index, std::uint32_t zone, std::set<std::uint32_t>& members) {
    mdr_cntry_zone_type record;
    const auto compare = [&](std::uint32_t number, int& order) {
        UNT_TRY(MDB_mdr_get_cntry_zone(index, number, record));
        order = OrderOf(zone, record.zone_spl);
        return Status_t::Ok;
    };
    RecordRun_t run;
    UNT_TRY(FindRun(RecordRun_t::Of(index.cntry_zones), compare, run));
    for (std::uint32_t number = run.first; number < run.End(); ++number) {
        UNT_TRY(MDB_mdr_get_cntry_zone(index, number, record));
        members.insert(record.member_spl);
    }
    return members.empty() ? Status_t::NotFound : Status_t::Ok;
}

// Narrows a range of records to those of one map and takes the map's number for the place from the
// first of them. The getter and the member pointer make it serve four record types. A map without
// records still gives Ok, with an empty run and the id left as the caller set it.
template <typename Record, typename Id>
Status_t FindInMap(const Index_t& index, Status_t (*get)(const Index_t&, Record&, std::uint32_t),
                   Id Record::*id, std::uint32_t map, RecordRun_t records, PlaceInMap_t& place) {
    Record record;
    const auto compare = [&](std::uint32_t number, int& order) {
        UNT_TRY(get(index, record, number));
        order = OrderOf(map, record.map_rnum);
        return Status_t::Ok;
    };
    UNT_TRY(FindRun(records, compare, place.records));
    if (!place.records.IsEmpty()) {
        // The search leaves the record it compared last in the shared variable, which need not be
        // the first of the run, so that one is read again.
        UNT_TRY(get(index, record, place.records.first));
        place.id = record.*id;
        // Only some record types have ndx_flag; for the others this branch isn't compiled.
        if constexpr (requires { record.ndx_flag; }) {
            place.ndx_flag = record.ndx_flag;
        }
    }
    return Status_t::Ok;
}

// In the tables of countries and of states, which are sorted by map and number.
template <typename Record>
Status_t FindOfMap(const Index_t& index, const Table_t& table,
                   Status_t (*get)(const Index_t&, Record&, std::uint32_t),
                   std::uint16_t Record::*id, std::pair<std::uint32_t, std::uint32_t> key,
                   Record& record) {
    const auto compare = [&](std::uint32_t number, int& order) {
        UNT_TRY(get(index, record, number));
        // Pairs compare by map first and by number second, so (1, 9) comes before (2, 1), in step
        // with the order of the table.
        order = OrderOf(key, {record.map_rnum, record.*id});
        return Status_t::Ok;
    };
    RecordRun_t found;
    UNT_TRY(FindRun(RecordRun_t::Of(table), compare, found));
    // The record holds whatever the search read last, so the match is read again. After NotFound
    // its contents mean nothing.
    return found.IsEmpty() ? Status_t::NotFound : get(index, record, found.first);
}

bool InUserLanguage(std::uint32_t options) {
    return (options & lbl_option::gcUserLanguage) != 0;
}

// Both are needed: the table leads to a label number, and the label section holds its text. If
// either is absent, the map is asked.
bool HasOwnNames(const Index_t& index, const Table_t& table) {
    return index.labels.sz != 0 && table.cnt != 0;
}

// Writes only the in_map parts of the labels. That matters when state2lbl_id has already set
// state.mdr_lbl from the index and only the country has to come from the map.
Status_t AskMapForRegion(Index_t& index, std::uint32_t map, std::uint32_t region,
                         Containers_t& labels, std::uint32_t options) {
    return WithMap(index, map, [&](MDB_work_area_type& tile) {
        std::uint32_t state = 0;
        labels.country.in_map.map_rnum = map;
        UNT_TRY(mdb_get_st_cntry_ex(tile, region, labels.country.in_map.lbl_ref, state,
                                    InUserLanguage(options)));
        labels.state.in_map = {map, state};
        return Status_t::Ok;
    });
}

// Takes a plain country number. The map query needs a region value, so the country mark is put
// back on before asking.
Status_t cntry2lbl_id(Index_t& index, std::uint32_t map, std::uint32_t country,
                      Containers_t& labels, std::uint32_t options) {
    if (!HasOwnNames(index, index.countries)) {
        return AskMapForRegion(index, map, country | gcRegionIsCountry, labels, options);
    }
    MDB_mdr_ucountry_type record;
    UNT_TRY(FindOfMap(index, index.countries, MDB_mdr_get_country, &MDB_mdr_ucountry_type::cntry_id,
                      {map, country}, record));
    labels.country.mdr_lbl = record.mdr_lbl;
    return Status_t::Ok;
}

Status_t state2lbl_id(Index_t& index, std::uint32_t map, std::uint32_t state, Containers_t& labels,
                      std::uint32_t options) {
    if (!HasOwnNames(index, index.states)) {
        return AskMapForRegion(index, map, state, labels, options);
    }
    MDB_mdr_ustate_type record;
    UNT_TRY(FindOfMap(index, index.states, MDB_mdr_get_state, &MDB_mdr_ustate_type::state_id,
                      {map, state}, record));
    labels.state.mdr_lbl = record.mdr_lbl;
    // A state record names its country, so one lookup leads on to the next and both labels get
    // filled. Country 0 means there is none, and the state label stands alone.
    return record.cntry_id != 0 ? cntry2lbl_id(index, map, record.cntry_id, labels, options)
                                : Status_t::Ok;
}

// The region value of a city's spelling in its map; 0 when the map does not have that state.
Status_t FindRegionOfSpelling(const Index_t& index, const MDB_mdr_ucity_type& city,
                              std::uint32_t& region) {
    // Whether spl_rnum counts state or country spellings depends on the index: with a state
    // spelling table it is a state, without one a country.
    if (index.state_spl.cnt != 0) {
        RecordRun_t alphas;
        PlaceInMap_t state;
        UNT_TRY(mdb_mdr_get_state_spell_range(index, city.spl_rnum, alphas));
        UNT_TRY(mdb_mdr_get_qmap_id_for_map(index, city.map_rnum, MapTable_t::StateAlphas, alphas,
                                            state));
        // A map that lacks the state has no id here, and gcNone must not pass on as a region
        // value, where its bits would be read as a number or a mark.
        region = state.id != gcNone ? state.id : 0;
        return Status_t::Ok;
    }
    CountryAlphas_t alphas;
    UNT_TRY(mdb_mdr_get_cntry_alpha_range(index, city.spl_rnum, alphas));
    // Relies on the list being sorted by map, as mdb_mdr_get_cntry_alpha_range leaves it. If
    // several records belong to the map, the first is used.
    const auto ofMap = mdb_mdr_get_qmap_cntry_ids_for_maps(alphas, city.map_rnum);
    if (ofMap.empty()) {
        return Status_t::NotFound;
    }
    region = ofMap.front().cntry_id | gcRegionIsCountry;
    return Status_t::Ok;
}

// One query to the map answers for city, state and country together, so no separate region lookup
// follows.
Status_t AskMapForCity(Index_t& index, std::uint32_t map, std::uint32_t number,
                       Containers_t& labels, std::uint32_t options) {
    return WithMap(index, map, [&](MDB_work_area_type& tile) {
        MDB_ucity_type city{.city_ndx = number};
        UNT_TRY(MDB_get_city_info(tile, city, InUserLanguage(options)));
        labels.city.in_map = {map, city.city_lbl};
        labels.state.in_map = {map, city.state_lbl};
        labels.country.in_map = {map, city.cntry_lbl};
        return Status_t::Ok;
    });
}

// Picks one of three sources for the city's name. With both the region and the label flag, the
// record itself has everything. Otherwise, with ndx_flag set, lbl_ref is a label of the map and
// the region comes from the spelling. Failing both, city_ndx is the city's number in the map,
// which is asked for all the labels.
Status_t GetLabelsOfCity(Index_t& index, std::uint32_t number, Containers_t& labels,
                         std::uint32_t options) {
    MDB_mdr_ucity_type city;
    UNT_TRY(MDB_mdr_get_city(index, city, number));
    std::uint32_t region = city.region;
    if (HasFlag(index.cities, city_flag::gcRegion) && HasFlag(index.cities, city_flag::gcLabel)) {
        labels.city.mdr_lbl = city.mdr_lbl;
    } else if (city.ndx_flag) {
        labels.city.in_map = {city.map_rnum, TileLabel(city.lbl_ref)};
        UNT_TRY(FindRegionOfSpelling(index, city, region));
    } else {
        return AskMapForCity(index, city.map_rnum, city.city_ndx, labels, options);
    }
    return GetRegionLabels(index, city.map_rnum, region, labels, options);
}

}  // namespace

// Reads a state or a country spelling into the common form; any other kind is a Failure. The
// conversion comes after the status check, so only the record that was really read is converted.
Status_t GetSpelling(const Index_t& index, PlaceKind_t kind, std::uint32_t number,
                     Spelling_t& spelling) {
    MDB_mdr_ustate_alpha_spl_type state;
    MDB_mdr_ucntry_alpha_spl_type country;
    UNT_TRY(kind == PlaceKind_t::State     ? MDB_mdr_get_state_alpha_spl(index, state, number)
            : kind == PlaceKind_t::Country ? MDB_mdr_get_cntry_alpha_spl(index, country, number)
                                           : Status_t::Failure);
    spelling = kind == PlaceKind_t::State ? Spelling_t(state) : Spelling_t(country);
    return Status_t::Ok;
}

// A spelling stores just the first number of its slice. The callback can supply that number for
// any spelling, and table.cnt gives the limit of the records. The member pointer chooses which
// start is meant, so one function can serve several tables.
Status_t FindSpellingSlice(const Index_t& index, const MDB_csc_type& region,
                           std::uint32_t Spelling_t::*start, const Table_t& table,
                           RecordRun_t& slice) {
    const auto startOf = [&](std::uint32_t number, std::uint32_t& first) {
        Spelling_t spelling;
        UNT_TRY(GetSpelling(index, region.csc_kind, number, spelling));
        first = spelling.*start;
        return Status_t::Ok;
    };
    return FindSlice(SpellingTable(index, region.csc_kind), region.csc_id, startOf, table.cnt,
                     slice);
}

Status_t mdb_mdr_get_cntry_state_range(const Index_t& index, std::uint32_t country,
                                       RecordRun_t& slice) {
    const auto startOf = [&](std::uint32_t number, std::uint32_t& first) {
        MDB_mdr_ucntry_alpha_spl_type spelling;
        UNT_TRY(MDB_mdr_get_cntry_alpha_spl(index, spelling, number));
        // Spellings that aren't base give 0 instead of their start, except the one asked about. If
        // spelling 4 is not a base, a query for 4 uses its start, while a query for 3 sees 0
        // there.
        first = spelling.is_base || number == country ? spelling.state_tbl_rnum : 0;
        return Status_t::Ok;
    };
    return FindSlice(index.cntry_spl, country, startOf, index.cntry_states.cnt, slice);
}

Status_t mdb_mdr_get_state_spell_range(const Index_t& index, std::uint32_t state,
                                       RecordRun_t& alphas) {
    return FindAlphas(index, {state, PlaceKind_t::State}, index.state_alpha, alphas);
}

// The result is built in a local list and moved out at the end. With alphas cleared first, the
// caller gets either the complete list or an empty one.
Status_t mdb_mdr_get_cntry_alpha_range(const Index_t& index, std::uint32_t country,
                                       CountryAlphas_t& alphas) {
    alphas.clear();
    MDB_mdr_ucntry_alpha_spl_type spelling;
    UNT_TRY(MDB_mdr_get_cntry_alpha_spl(index, spelling, country));
    std::set<std::uint32_t> members;
    if (spelling.IsZone()) {
        UNT_TRY(FindMembers(index, country, members));
    } else {
        // An ordinary country is treated as a zone with itself as the only member, so the same
        // loop serves both.
        members.insert(country);
    }
    CountryAlphas_t found;
    for (const std::uint32_t member : members) {
        UNT_TRY(AddAlphas(index, member, found));
    }
    // Members are added one after another, each with its own maps. Maps 1, 4 of one member and 1,
    // 2 of the next become 1, 1, 2, 4, which the search by map needs. Being stable, the sort keeps
    // the members' order within a map.
    std::ranges::stable_sort(found, {}, &MDB_mdr_ucntry_alpha_type::map_rnum);
    alphas = std::move(found);
    return Status_t::Ok;
}

// The list must be sorted by map_rnum. The result is a view into the caller's records, valid only
// as long as they are, and empty if the map has none.
std::span<const MDB_mdr_ucntry_alpha_type> mdb_mdr_get_qmap_cntry_ids_for_maps(
    std::span<const MDB_mdr_ucntry_alpha_type> alphas, std::uint32_t map) {
    return std::ranges::equal_range(alphas, map, {}, &MDB_mdr_ucntry_alpha_type::map_rnum);
}

Status_t mdb_mdr_get_qmap_id_for_map(const Index_t& index, std::uint32_t map, MapTable_t table,
                                     RecordRun_t records, PlaceInMap_t& place) {
    // The reset makes a map without records recognisable, since the search then returns Ok and
    // doesn't touch the id.
    place = {};
    const auto find = [&](auto get, auto id) {
        return FindInMap(index, get, id, map, records, place);
    };
    switch (table) {
        case MapTable_t::Cities:
            return find(MDB_mdr_get_city, &MDB_mdr_ucity_type::city_ndx);
        case MapTable_t::PostalCodes:
            return find(MDB_mdr_get_pcode, &MDB_mdr_upcode_type::pcode_ndx);
        case MapTable_t::StateAlphas:
            return find(MDB_mdr_get_state_alpha, &MDB_mdr_ustate_alpha_type::state_id);
        case MapTable_t::CountryAlphas:
            return find(MDB_mdr_get_cntry_alpha, &MDB_mdr_ucntry_alpha_type::cntry_id);
    }
    return Status_t::Failure;
}

// Splits a region value: with the country mark it goes on as a bare country number, otherwise as a
// state number. A value of 0 is no error and leaves the labels as they are.
Status_t GetRegionLabels(Index_t& index, std::uint32_t map, std::uint32_t region,
                         Containers_t& labels, std::uint32_t options) {
    if (IsCountry(region)) {
        return cntry2lbl_id(index, map, RegionIndex(region), labels, options);
    }
    return region != 0 ? state2lbl_id(index, map, region, labels, options) : Status_t::Ok;
}

Status_t GetCountryOfState(Index_t& index, std::uint32_t map, std::uint32_t state,
                           std::uint32_t& country) {
    country = 0;
    // The index's table is enough here even without a label section, because only a number is
    // wanted. A state absent from that table is NotFound, and the map isn't asked in its place.
    if (index.states.cnt != 0) {
        MDB_mdr_ustate_type record;
        UNT_TRY(FindOfMap(index, index.states, MDB_mdr_get_state, &MDB_mdr_ustate_type::state_id,
                          {map, state}, record));
        country = record.cntry_id;
        return Status_t::Ok;
    }
    mdb_csc_rec_type record{.csc_rnum = state, .csc_kind = PlaceKind_t::State};
    UNT_TRY(WithMap(index, map,
                    [&](MDB_work_area_type& tile) { return mdb_csc_get_rec(tile, record); }));
    // Callers get 0 for a state without a country, whichever source answered.
    country = record.ref != gcNone ? record.ref : 0;
    return Status_t::Ok;
}

Status_t MDB_mdr_get_city_st_cntry_ex(Index_t& index, std::uint32_t map, std::uint32_t value,
                                      bool isCityRecord, Containers_t& labels,
                                      std::uint32_t options) {
    labels = {};
    // For a city record the value is its number in the index. The map argument goes unused, since
    // the record names its own map.
    if (isCityRecord) {
        return GetLabelsOfCity(index, value, labels, options);
    }
    // The bit that marks a city depends on the index. If it is 0x8000, then 0x8005 is city 5 and
    // 0x0005 a region value.
    const std::uint32_t cityBit = ContainerCityBit(index);
    if ((value & cityBit) == 0) {
        return GetRegionLabels(index, map, value, labels, options);
    }
    // The flag decides what the remaining number counts: city records of the index, or cities of
    // the given map.
    return HasFlag(index.features, feature_flag::gcCitiesOfIndex)
               ? GetLabelsOfCity(index, value & ~cityBit, labels, options)
               : AskMapForCity(index, map, value & ~cityBit, labels, options);
}

}  // namespace unt

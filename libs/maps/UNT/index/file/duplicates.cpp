/*
 * Finds the run of neighbouring records that stand for the same place as a given one. Each search
 * gives FindRunAround() or FindMarkedRun() a test that judges one record by its number. Cities go
 * by group marks where their table has them; otherwise the names of city, state and country are
 * compared, and the lists of streets serve when the key city's names can't be had. Postal codes
 * are compared by name alone. Records of one place must be adjacent, since the answer is a single
 * run.
 */
#include "UNT/index/file/duplicates.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;

// Where the index has labels of its own, each name is stored once, also apart from one that sorts
// like it.
Status_t IsSameName(Index_t& index, const MdrLabel_t& a, const MdrLabel_t& b, bool& answer) {
    // Offsets decide first, without reading any text: labels 40 and 52 differ, and so do a label
    // of the index and a gcNone. Only when both are gcNone are the names fetched and compared by
    // AreAlike().
    answer = a.mdr_lbl == b.mdr_lbl;
    if (answer && a.mdr_lbl == gcNone) {
        std::string nameOfA, nameOfB;
        UNT_TRY(ReadName(index, a, nameOfA));
        UNT_TRY(ReadName(index, b, nameOfB));
        answer = AreAlike(index, nameOfA, nameOfB);
    }
    return Status_t::Ok;
}

Status_t GetNamesOfCity(Index_t& index, std::uint32_t number, Containers_t& names) {
    MDB_mdr_ucity_type city;
    UNT_TRY(MDB_mdr_get_city(index, city, number));
    UNT_TRY(MDB_mdr_get_city_st_cntry(index, 0, number, true, names));
    names.city = {city.mdr_lbl, {city.map_rnum, city.lbl_ref}};
    return Status_t::Ok;
}

// All records of a city name the same list of streets.
Status_t FindCityGroupByStreets(const Index_t& index, std::uint32_t city, RecordRun_t& group) {
    MDB_mdr_ucity_type key;
    UNT_TRY(MDB_mdr_get_city(index, key, city));
    const auto isAlike = [&](std::uint32_t other, bool& answer) {
        MDB_mdr_ucity_type record;
        UNT_TRY(MDB_mdr_get_city(index, record, other));
        // List number 0 matches nothing, not even the key itself. Otherwise neighbouring cities
        // without a list would pass for one place.
        answer = key.city_rnum != 0 && record.city_rnum == key.city_rnum;
        return Status_t::Ok;
    };
    return FindRunAround(RecordRun_t::Of(index.cities), city, isAlike, group);
}

Status_t FindCityGroupByNames(Index_t& index, std::uint32_t city, RecordRun_t& group) {
    Containers_t key, names;
    const Status_t status = PassingOverMaps(index, GetNamesOfCity(index, city, key));
    if (status == Status_t::NotFound) {  // its map is damaged
        return FindCityGroupByStreets(index, city, group);
    }
    UNT_TRY(status);
    // Goes from city to state to country and stops at the first difference, so that no further
    // names are read, perhaps from maps, for a record that is already ruled out. `names` is kept
    // outside and overwritten by each call.
    const auto compare = [&](std::uint32_t other, bool& answer) {
        UNT_TRY(GetNamesOfCity(index, other, names));
        UNT_TRY(IsSameName(index, key.city, names.city, answer));
        UNT_TRY(answer ? IsSameName(index, key.state, names.state, answer) : Status_t::Ok);
        return answer ? IsSameName(index, key.country, names.country, answer) : Status_t::Ok;
    };
    const auto isAlike = [&](std::uint32_t other, bool& answer) {
        return PassingOverMaps(index, compare(other, answer));
    };
    return FindRunAround(RecordRun_t::Of(index.cities), city, isAlike, group);
}

}  // namespace

Status_t FindRunOfName(Index_t& index, RecordRun_t within, std::uint32_t number,
                       const ReadNameOfRecord_t& read, RecordRun_t& run) {
    std::string key, name;
    UNT_TRY(read(number, key));
    // A failure to read the key has already ended the search by now. One from another record goes
    // through PassingOverMaps() first.
    const auto isAlike = [&](std::uint32_t other, bool& answer) {
        UNT_TRY(PassingOverMaps(index, read(other, name)));
        answer = AreAlike(index, key, name);
        return Status_t::Ok;
    };
    return FindRunAround(within, number, isAlike, run);
}

Status_t MDB_mdr_find_exact_city_matches(Index_t& index, std::uint32_t city, RecordRun_t& group) {
    // Set before the first read, so that an early failure doesn't leave the caller's old run in
    // place.
    group = {city, 0};
    if (!HasFlag(index.cities, city_flag::gcGroupBits)) {
        return FindCityGroupByNames(index, city, group);
    }
    // With marks in `lbl_ref` the group follows from the city records alone; no name is read.
    const auto isMarked = [&](std::uint32_t number, bool& answer) {
        MDB_mdr_ucity_type record;
        UNT_TRY(MDB_mdr_get_city(index, record, number));
        answer = BeginsGroup(record.lbl_ref);
        return Status_t::Ok;
    };
    return FindMarkedRun(RecordRun_t::Of(index.cities), city, isMarked, group);
}

Status_t mdb_mdr_find_exact_pcode_matches(Index_t& index, std::uint32_t code, RecordRun_t& group) {
    // std::ref is needed because std::bind_front would otherwise store a copy of the index.
    return FindRunOfName(index, RecordRun_t::Of(index.pcodes), code,
                         std::bind_front(ReadPostalCodeName, std::ref(index)), group);
}

Status_t ReadCityName(Index_t& index, std::uint32_t city, std::string& name) {
    MDB_mdr_ucity_type record;
    UNT_TRY(MDB_mdr_get_city(index, record, city));
    return ReadName(index, record, name);
}

Status_t ReadPostalCodeName(Index_t& index, std::uint32_t code, std::string& name) {
    MDB_mdr_upcode_type record;
    UNT_TRY(MDB_mdr_get_pcode(index, record, code));
    return ReadName(index, record, name);
}

Status_t ReadRegionNames(Index_t& index, std::uint32_t city, std::string& state,
                         std::string& country) {
    Containers_t labels;
    // A label with neither an offset in the index nor a label in a map reads as empty text with
    // Ok, so a city need not have both regions.
    UNT_TRY(MDB_mdr_get_city_st_cntry(index, 0, city, true, labels));
    UNT_TRY(ReadName(index, labels.state, state));
    return ReadName(index, labels.country, country);
}

}  // namespace unt

#pragma once

#include <string>
#include <vector>

#include "UNT/index/file/regions.h"
#include "UNT/index/spell/spell_find.h"

// Which entries a search of the index wants.
namespace unt {

enum class PlaceFilterKind_t : std::uint8_t {
    None,
    CityById,  // only for features
    CityByName,
    StateById,  // each also asks for what it lies in
    CountryById,
    StateByName,
    CountryByName,
    CountriesByName,
};

struct PlaceFilter_t {
    PlaceFilterKind_t csc_fltr_type = PlaceFilterKind_t::None;

    // MdrLabel_t::Id() of what MDB_mdr_get_city_st_cntry() answers.
    std::uint32_t fltr_state_id = 0, fltr_cntry_id = 0;
    std::string fltr_city_name, fltr_state_name, fltr_cntry_name;
    std::vector<std::string> fltr_cntry_names;

    std::uint32_t fltr_city_id = 0;  // a record of the city table, of any of its names
    // The duplicates of that city, which the search fills in. For CityByName the caller may give
    // them, to spare the comparing of names.
    RecordRun_t fltr_cities;
    std::vector<RecordRun_t> fltr_base_cities;  // those of its base names; also filled in
};

// Whether a place passes the filter, by names and labels alone.
Status_t in_csc_fltr(MDB_mdr_work_area_type& index, const PlaceFilter_t& filter,
                     const Containers_t& labels, bool& passes);

// A name is shown when it is in the user's language or, unless the flags ask for that, one for all.
constexpr bool IsShownName(const NameForm_t& form, std::uint32_t flags, std::uint8_t language) {
    return ((flags & spell_flag::gcUserLanguage) == 0 && (form.is_base || form.name_flag)) ||
           (form.name_code != 0 && form.name_code == language);
}

inline Status_t GetUserLanguage(const MDB_mdr_work_area_type& index, std::uint8_t& language) {
    return index.usr_hndl ? MDB_get_language(*index.usr_hndl, language) : Status_t::Failure;
}

// A walk over a list of the index.
class IndexWalk_t : public NameWalk_t {
protected:
    IndexWalk_t(MDB_mdr_work_area_type& index, SpellState_t& state, bool wraps)
        : NameWalk_t(index.srt_wa, state, wraps), mIndex(index) {}

    Status_t Progress() override { return ReportProgress(mIndex); }
    Status_t PassingOver(Status_t status) override { return PassingOverMaps(mIndex, status); }
    bool NamesLieInMaps() const override { return mIndex.labels.sz == 0; }

    // Makes Ok of a failure that comes from a damaged map, for what an entry can do without.
    Status_t IfReadable(Status_t status) {
        status = PassingOver(status);
        return status == Status_t::NotFound ? Status_t::Ok : status;
    }

    // A group of alike records, of which one at least can be read, stands under its first such one.
    template <typename ReadName>
    Status_t BeginReadable(RecordRun_t& group, ReadName read) {
        std::string name;
        while (NamesLieInMaps() && group.count > 1) {
            const Status_t status = PassingOver(read(group.first, name));
            if (status != Status_t::NotFound) {
                return status;
            }
            group = RecordRun_t::Between(group.first + 1, group.End());
        }
        return Status_t::Ok;
    }

    MDB_mdr_work_area_type& mIndex;
};

}  // namespace unt

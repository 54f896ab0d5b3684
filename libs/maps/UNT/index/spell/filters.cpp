/*
 * Decides from a place's labels whether it passes the filter. The cases fall through from the
 * narrower place to the one it lies in: CityByName asks for the city, then the state, then the
 * country, and a mismatch spares the reading of further names.
 */
#include "UNT/index/spell/filters.h"

#include <algorithm>

#include "UNT/index/file/duplicates.h"

namespace unt {

Status_t in_csc_fltr(MDB_mdr_work_area_type& index, const PlaceFilter_t& filter,
                     const Containers_t& labels, bool& passes) {
    // Each name is read only while the place still passes.
    const auto require = [&](const MdrLabel_t& label, std::span<const std::string> anyOf) {
        if (passes) {
            std::string name;
            UNT_TRY(ReadName(index, label, name));
            // One match is enough, and an empty list of wanted names matches nothing.
            passes = std::ranges::any_of(
                anyOf, [&](const std::string& wanted) { return AreAlike(index, wanted, name); });
        }
        return Status_t::Ok;
    };
    passes = true;
    switch (filter.csc_fltr_type) {
        using enum PlaceFilterKind_t;
        case None:
            return Status_t::Ok;
        case StateById:
            passes = labels.state.Id() == filter.fltr_state_id;
            [[fallthrough]];
        case CountryById:
            passes = passes && labels.country.Id() == filter.fltr_cntry_id;
            return Status_t::Ok;
        case CityByName:
            UNT_TRY(require(labels.city, {&filter.fltr_city_name, 1}));
            [[fallthrough]];
        case StateByName:
            UNT_TRY(require(labels.state, {&filter.fltr_state_name, 1}));
            [[fallthrough]];
        case CountryByName:
            return require(labels.country, {&filter.fltr_cntry_name, 1});
        case CountriesByName:
            return require(labels.country, filter.fltr_cntry_names);
        // CityById ends up here, as labels alone don't settle it; PassesPlaces decides it by
        // record number without calling this.
        default:
            return Status_t::Failure;
    }
}

}  // namespace unt

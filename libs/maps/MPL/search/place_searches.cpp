/*
 * Carries criteria into the state of the engine's name searches and turns the record where such a
 * search stands into a result that can tell its name. AcceptCriteria() fills the search state, and
 * ProduceResult() later reads the current record numbers out of it, so a result means something
 * only after the engine has found an entry. Names of cities, streets and postal codes are asked
 * from the directory's labels first; where that text is empty, a second lookup goes by the record
 * itself. Features have no second lookup, so their names can stay empty.
 */
#include "MPL/search/place_searches.h"

#include <tuple>

#include "MPL/search/map_directory.h"
#include "UNT/tile/label_options.h"
#include "base/except.h"

namespace mpl {
namespace {

using namespace unt::lbl_option;

// The tuple holds references, so it must not outlive the filter. The kind is not among the fields,
// which is why Equals() checks it before comparing.
auto Fields(const unt::PlaceFilter_t& filter) {
    return std::tie(filter.fltr_city_id, filter.fltr_state_id, filter.fltr_cntry_id,
                    filter.fltr_state_name, filter.fltr_cntry_name);
}

}  // namespace

// Takes only the kinds that one number describes; a state needs two ids and has its own
// constructor.
CscFilterInfo_t::CscFilterInfo_t(Type_t type, std::uint32_t number) {
    base::Assert(type == Type_t::CityById || type == Type_t::CountryById);
    // The conditional below yields the field itself and not its value, so (CityById, 7) sets
    // fltr_city_id to 7 and doesn't touch fltr_cntry_id.
    csc_fltr_type = type;
    (type == Type_t::CityById ? fltr_city_id : fltr_cntry_id) = number;
}

CscFilterInfo_t::CscFilterInfo_t(std::uint32_t stateLabelId, std::uint32_t countryLabelId) {
    csc_fltr_type = Type_t::StateById;
    fltr_state_id = stateLabelId;
    fltr_cntry_id = countryLabelId;
}

// Names are cut to the longest that the index holds, counted in bytes. Two names that differ only
// behind that length therefore compare as equal.
CscFilterInfo_t::CscFilterInfo_t(const std::string& country) {
    csc_fltr_type = Type_t::CountryByName;
    fltr_cntry_name = country.substr(0, unt::gcLongestIndexName);
}

CscFilterInfo_t::CscFilterInfo_t(const std::string& country, const std::string& state)
    : CscFilterInfo_t(country) {
    // Replaces the kind CountryByName that the delegated constructor has just set.
    csc_fltr_type = Type_t::StateByName;
    fltr_state_name = state.substr(0, unt::gcLongestIndexName);
}

bool CscFilterInfo_t::Equals(const CscFilterInfo_t& other) const {
    base::Assert(Type() == other.Type() && Type() != Type_t::None);
    return Fields(*this) == Fields(other);
}

std::wstring FoundCity_t::Name(const MapDirectory_t& directory, std::uint32_t options) const {
    const unt::MDB_mdr_ucity_type city = directory.GetCityInfo(number);
    const std::wstring name = directory.GetLabel(city.mdr_lbl, options);
    return name.empty() ? directory.CityLabel(city, options) : name;
}

std::wstring FoundCity_t::DisplayName(const MapDirectory_t& directory) const {
    return Name(directory, gcTitleCase);
}

void CitySearch_t::AcceptCriteria(const CityCriteria_t& criteria,
                                  const unt::MDB_srt_wa_tag_type& order) {
    criteria.PutInto(*this, order);
    // The flag is added to those that are set already, so nothing after this line may assign
    // `flags` afresh.
    flags |= criteria.onlyWithStreets ? unt::spell_flag::gcWithStreets : 0;
    map_list.assign(criteria.maps.begin(), criteria.maps.end());
    // With a city as the place, the filter of the search state stays as it was, and the cities are
    // not narrowed.
    if (criteria.place.Type() != CscFilterInfo_t::Type_t::CityById) {
        // Assigns the base part alone; the rest of the search state, such as the map list filled
        // above, keeps its values.
        static_cast<PlaceFilter_t&>(*this) = criteria.place;
    }
}

FoundCity_t CitySearch_t::ProduceResult(const MapDirectory_t& directory) const {
    return {city_idx, canon_city_idx, directory.CityIsSuitableForAddressSearch(*this)};
}

// The three options added here go only to the label lookup; StreetLabel() gets just what the
// caller asked for.
std::wstring FoundStreet_t::Name(const MapDirectory_t& directory, std::uint32_t options) const {
    std::wstring name =
        directory.GetLabel(street, options | gcAbbreviated | gcShieldAsIcon | gcLocalName);
    if (name.empty()) {
        name = directory.StreetLabel(street, options);
    }
    return name;
}

std::wstring FoundStreet_t::DisplayName(const MapDirectory_t& directory) const {
    // Unlike Name(), this doesn't ask for the abbreviated form, and both lookups get the same
    // options.
    constexpr std::uint32_t cOptions = gcTitleCase | gcShieldAsIcon | gcLocalName;
    const std::wstring name = directory.GetLabel(street, cOptions);
    return name.empty() ? directory.StreetLabel(street, cOptions) : name;
}

void StreetSearch_t::AcceptCriteria(const StreetCriteria_t& criteria,
                                    const unt::MDB_srt_wa_tag_type& order) {
    criteria.PutInto(*this, order);
    map_list.assign(criteria.maps.begin(), criteria.maps.end());
    // Places of another kind are dropped without an error, so a street search for a country runs
    // as if no place were given.
    if (criteria.place.Type() == CscFilterInfo_t::Type_t::CityById) {
        loc = {criteria.place.fltr_city_id, unt::PlaceKind_t::City};
    }
}

FoundStreet_t StreetSearch_t::ProduceResult(const MapDirectory_t& directory) const {
    // `rec_idx` counts within `list`, so the two are used together here and go into the result
    // together.
    return {rec_idx, directory.GetStreetInfo(rec_idx, list), list};
}

std::wstring FoundPostalCode_t::DisplayName(const MapDirectory_t& directory) const {
    const std::wstring name = directory.GetLabel(code.mdr_lbl, 0);
    return name.empty() ? directory.PostalCodeLabel(code) : name;
}

void PostalCodeSearch_t::AcceptCriteria(const PostalCodeCriteria_t& criteria,
                                        const unt::MDB_srt_wa_tag_type& order) {
    criteria.PutInto(*this, order);
    map_list.assign(criteria.maps.begin(), criteria.maps.end());
}

std::wstring FoundEuroPostalCode_t::DisplayName(const MapDirectory_t& directory) const {
    const std::wstring name = directory.GetLabel(finder.mdr_lbl, 0);
    return name.empty() ? directory.EuroPostalCodeLabel(finder) : name;
}

std::wstring FoundFeature_t::Name(const MapDirectory_t& directory, std::uint32_t options) const {
    return directory.GetLabel(feature.mdr_lbl, options);
}

std::wstring FoundFeature_t::DisplayName(const MapDirectory_t& directory) const {
    return Name(directory, gcTitleCase | gcAbbreviated);
}

void FeatureSearch_t::AcceptCriteria(const FeatureCriteria_t& criteria,
                                     const unt::MDB_srt_wa_tag_type& order) {
    criteria.PutInto(*this, order);
    map_list.assign(criteria.maps.begin(), criteria.maps.end());
    classes.assign(criteria.types.begin(), criteria.types.end());
    // Here a place of any kind is taken over, a city too, unlike in CitySearch_t.
    static_cast<PlaceFilter_t&>(*this) = criteria.place;
}

FoundFeature_t FeatureSearch_t::ProduceResult(const MapDirectory_t& directory) const {
    FoundFeature_t found{.number = feat_idx, .feature = directory.GetFeatureInfo(feat_idx)};
    // Without types there is no current class, and indexing the empty vector would be undefined;
    // type and subtype then keep their 0.
    if (!classes.empty()) {
        found.type = classes[cur_class].grp_type;
        found.subtype = classes[cur_class].cur_sub;
    }
    return found;
}

}  // namespace mpl

// The records of a directory, and their labels.

#include <source_location>

#include "GLO/text.h"
#include "MPL/search/map_directory.h"
#include "MPL/text/title_case.h"
#include "UNT/index/file/duplicates.h"
#include "UNT/index/file/regions.h"
#include "UNT/tile/label_options.h"

namespace mpl {
namespace {

using Index_t = unt::MDB_mdr_work_area_type;
using unt::Status_t;
namespace lbl_option = unt::lbl_option;

// The engine's type number for a group of cities. HasFeatureCityTable and CityFeatureCount expect
// it in the first group header, and CityGroupIndexForString narrows its search to it.
constexpr std::uint8_t cGroupOfCities = 1;

// Fetches one record by number through the getter it is handed, and gives the status to MdbCheck
// before the record goes back. The default argument is evaluated where Read is called, so MdbCheck
// gets the place of that call and not a line in this template.
template <typename Record>
Record Read(const Index_t& index, Status_t (*get)(const Index_t&, Record&, std::uint32_t),
            std::uint32_t number, std::source_location caller = std::source_location::current()) {
    Record record;
    MdbCheck(get(index, record, number), 0, caller);
    return record;
}

// The same for getters that take the number before the record. The signature of the getter passed
// in selects the overload, so a call looks the same for both orders.
template <typename Record>
Record Read(const Index_t& index, Status_t (*get)(const Index_t&, std::uint32_t, Record&),
            std::uint32_t number, std::source_location caller = std::source_location::current()) {
    Record record;
    MdbCheck(get(index, number, record), 0, caller);
    return record;
}

// Title case is made here, on the wide text, so that it works in every code page.
std::uint32_t ForEngine(std::uint32_t options) {
    // All other options pass through unchanged: gcUserLanguage | gcTitleCase reaches the engine as
    // gcUserLanguage | gcRaw. A caller that wants title case must therefore test its own options,
    // not the result of this.
    return (options & ~lbl_option::gcTitleCase) | lbl_option::gcRaw;
}

}  // namespace

unt::MDB_mdr_ufeat_type MapDirectory_t::GetFeatureInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_feat, number);
}

// The number counts within the given list, so the two belong together: the same number in another
// list can be another street. The list is an extra argument, which is why this does not go through
// Read.
unt::MDB_mdr_ustreet_type MapDirectory_t::GetStreetInfo(std::uint32_t number,
                                                        const unt::StreetList_t& list) const {
    unt::MDB_mdr_ustreet_type street;
    MdbCheck(MDB_mdr_get_lloc_rec(mIndex, list, number, street));
    return street;
}

unt::MDB_mdr_ucity_type MapDirectory_t::GetCityInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_city, number);
}

unt::MDB_mdr_ustate_type MapDirectory_t::GetStateOldInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_state, number);
}

unt::MDB_mdr_ustate_alpha_type MapDirectory_t::GetStateAlphaInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_state_alpha, number);
}

unt::MDB_mdr_ustate_alpha_spl_type MapDirectory_t::GetStateSpellInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_state_alpha_spl, number);
}

unt::MDB_mdr_ucountry_type MapDirectory_t::GetCountryOldInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_country, number);
}

unt::MDB_mdr_ucntry_alpha_type MapDirectory_t::GetCountryAlphaInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_cntry_alpha, number);
}

unt::MDB_mdr_ucntry_alpha_spl_type MapDirectory_t::GetCountrySpellInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_cntry_alpha_spl, number);
}

unt::MDB_mdr_upcode_type MapDirectory_t::GetPostalCodeInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_pcode, number);
}

unt::MDB_mdr_pls_ustate_type MapDirectory_t::GetPlsStateInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_pls_state, number);
}

unt::MDB_mdr_pls_utownship_type MapDirectory_t::GetPlsTownshipInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_pls_township, number);
}

unt::MDB_mdr_pls_urange_type MapDirectory_t::GetPlsRangeInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_pls_range, number);
}

unt::MDB_mdr_pls_usection_type MapDirectory_t::GetPlsSectionInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_pls_section, number);
}

unt::MDB_mdr_pls_uobj_type MapDirectory_t::GetPlsObjectInfo(std::uint32_t number) const {
    return Read(mIndex, unt::MDB_mdr_get_pls_obj, number);
}

// Unlike the getters that use Read, this reports every status but Ok as false and leaves MdbCheck
// out. Use the finder only after true.
bool MapDirectory_t::GetEuroPostalCodeInfo(std::uint32_t number,
                                           unt::MDB_mdr_upcode_fndr_type& finder) const {
    return MDB_mdr_get_pcode_fndr(mIndex, finder, number) == Status_t::Ok;
}

unt::Containers_t MapDirectory_t::GetContainerLabels(std::uint32_t map,
                                                     std::uint32_t container) const {
    // The status of the lookup does not reach the caller. Parts that the engine could not fill
    // stay as this object was constructed.
    unt::Containers_t labels;
    Succeeded(
        MDB_mdr_get_city_st_cntry(mIndex, map, container, false, labels));  // or what was found
    return labels;
}

// One lookup serves all three ids, so they belong to the same container.
void MapDirectory_t::GetContainerLabelIds(std::uint32_t map, std::uint32_t container,
                                          std::uint32_t& city, std::uint32_t& state,
                                          std::uint32_t& country) const {
    const unt::Containers_t labels = GetContainerLabels(map, container);
    city = labels.city.Id();
    state = labels.state.Id();
    country = labels.country.Id();
}

// The flag is set in the number itself, which makes the container lookup take it for a country.
// Pass the plain number of the country, without the flag.
std::uint32_t MapDirectory_t::GetCountryLabelId(std::uint32_t map, std::uint32_t country) const {
    return GetContainerLabels(map, country | unt::gcRegionIsCountry).country.Id();
}

// The matches form one run of records, so the length of the run is the answer and no record has to
// be read.
std::uint32_t MapDirectory_t::GetCityNumMatches(std::uint32_t city) const {
    unt::RecordRun_t records;
    MdbCheck(Passed(MDB_mdr_find_exact_city_matches(mIndex, city, records)));
    return records.count;
}

// Its streets are listed under its main name.
bool MapDirectory_t::CityIsSuitableForAddressSearch(
    const unt::MDB_mdr_city_sws_type& search) const {
    // A copy, since the record of the main name may replace it below while the caller's search
    // stays as it is.
    unt::MDB_mdr_ucity_type city = search.city;
    // Only a name that is not the main one costs a second read. If that read fails, the city
    // counts as unsuitable and no error is raised.
    if (!city.is_base && MDB_mdr_get_city(mIndex, city, search.canon_city_idx) != Status_t::Ok) {
        return false;
    }
    unt::MDB_mdr_city_lloc_blk_info_type block;
    // A city_rnum other than zero settles it. Only when it is zero is the block of the main name
    // read, and that block must then have at least one entry.
    return city.city_rnum != 0 ||
           (MDB_mdr_get_city_lloc_blk_info(mIndex, search.canon_city_idx, block) == Status_t::Ok &&
            block.entry_cnt != 0);
}

// Looks at the first group header only. A header that cannot be read means no table, not an error.
bool MapDirectory_t::HasFeatureCityTable() const {
    unt::mdr_feat_grp_rec_type first;
    return MDB_mdr_get_feat_hdr_rec(mIndex, first, 1) == Status_t::Ok &&
           first.grp_type == cGroupOfCities;
}

std::uint32_t MapDirectory_t::CityFeatureCount() const {
    // The count is tested first because Read would ask for header 1 even in an index that has
    // none, and MdbCheck would get the failure. Headers are numbered from 1.
    if (mIndex.feat_hdrs.cnt == 0 ||
        Read(mIndex, unt::MDB_mdr_get_feat_hdr_rec, 1).grp_type != cGroupOfCities) {
        return 0;
    }
    unt::RecordRun_t cities;
    MdbCheck(FindFeatureGroup(mIndex, 1, cities));
    return cities.count;
}

std::uint32_t MapDirectory_t::CityFeatureIndex(std::uint32_t entry) const {
    // One bit of the stored value is not part of the index and is masked out; its place depends on
    // the record size of this table. If the bit is 0x8000, for example, a stored 0x8005 gives 5.
    return Read(mIndex, unt::MDB_mdr_get_feat_grp_rec, entry).grp_val &
           ~unt::TopBitOf(mIndex.feat_grps.rec_sz - 1);
}

// Searches the features by name among the cities alone, takes the first result, and has the engine
// translate its feature number into an entry of the group.
std::uint32_t MapDirectory_t::CityGroupIndexForString(const std::wstring& name) const {
    MdrFilter_t cities;
    cities.insert(cGroupOfCities);
    const auto found = FindFeatures({name, mEncoding, cities, {}, {}, gcFromNearestName});
    // The engine fills these two along with the entry; they are not used.
    std::uint8_t group = 0, subtype = 0;
    // Zero is also the answer when the search finds nothing, so callers must check for it before
    // they use the entry.
    std::uint32_t entry = 0;
    if (!found.empty()) {
        MdbCheck(MDB_mdr_get_grp_stype_for_feat_id(mIndex, found.begin()->number, group, subtype,
                                                   entry));
    }
    return entry;
}

// Reads the name in the encoding of the index, widens it, and only then changes its case. The text
// is assigned after the read, so a failed read leaves it as the caller passed it.
template <typename Record>
Status_t MapDirectory_t::ReadLabel(const Record& record, std::uint32_t options,
                                   std::wstring& text) const {
    std::string narrow;
    UNT_TRY(Passed(ReadName(mIndex, record, narrow, ForEngine(options))));
    text = glo::wstring(narrow, mEncoding);
    // Tests the caller's options, because ForEngine has removed the flag from those that the
    // engine got.
    if ((options & lbl_option::gcTitleCase) != 0) {
        TitleCase(text);
    }
    return Status_t::Ok;
}

// For labels that may be missing: the status is dropped, and a failed read gives an empty text.
// GetLabel hands the status to MdbCheck instead.
template <typename Record>
std::wstring MapDirectory_t::LabelIfAny(const Record& record, std::uint32_t options) const {
    std::wstring text;
    static_cast<void>(ReadLabel(record, options, text));
    return text;
}

std::wstring MapDirectory_t::GetLabel(std::uint32_t labelId, std::uint32_t options) const {
    std::wstring text;
    // An index without a label table, or the id gcNone, gives an empty text without asking the
    // engine.
    if (HasLabelTable() && labelId != unt::gcNone) {
        MdbCheck(ReadLabel(unt::MdrLabel_t{labelId}, options, text));
    }
    return text;
}

std::wstring MapDirectory_t::GetLabel(const unt::MDB_mdr_ustreet_type& street,
                                      std::uint32_t options) const {
    // Only an abbreviated label needs the whole street record; otherwise the label id is enough.
    // Without a label table GetLabel is called too, and returns the empty text.
    if (!HasLabelTable() || (options & lbl_option::gcAbbreviated) == 0) {
        return GetLabel(street.mdr_lbl, options);
    }
    std::wstring text;
    MdbCheck(ReadLabel(unt::TrimmedStreet_t{street}, options, text));
    return text;
}

// The second part of a label is its short form. When it is empty, a second read fetches the label
// in title case, so the result is empty only if both are.
std::wstring MapDirectory_t::GetLabelAbbrOrText(std::uint32_t labelId) const {
    using namespace lbl_option;
    const std::wstring abbreviation = GetLabel(labelId, gcUserLanguage | gcOnlySecondPart);
    return abbreviation.empty() ? GetLabel(labelId, gcUserLanguage | gcTitleCase) : abbreviation;
}

std::wstring MapDirectory_t::StateName(std::uint32_t labelId, std::uint32_t options) const {
    // Tests the single flag, so it wins over whatever else is set: GetLabelAbbrOrText uses options
    // of its own and the rest are ignored.
    return (options & lbl_option::gcOnlySecondPart) != 0 ? GetLabelAbbrOrText(labelId)
                                                         : GetLabel(labelId, options);
}

std::wstring MapDirectory_t::CountryName(std::uint32_t labelId, std::uint32_t options) const {
    // Compares the whole value, unlike StateName. The flag together with another option goes to
    // GetLabel as it is, without the fallback to the full name.
    return options == lbl_option::gcOnlySecondPart ? GetLabelAbbrOrText(labelId)
                                                   : GetLabel(labelId, options);
}

// The label number has a meaning only together with its map, so both must come from the same
// record. A label that cannot be read gives an empty text.
std::wstring MapDirectory_t::GetMapLabel(std::uint32_t map, std::uint32_t label,
                                         std::uint32_t options) const {
    return LabelIfAny(unt::MDB_mdr_qmap_lbl_info_type{map, label}, options);
}

// Writes into the caller's buffer and returns the status. The text stays narrow, in the encoding
// of the index, and gcTitleCase has no effect, since ForEngine removes it and nothing here makes
// up for it.
Status_t MapDirectory_t::GetQmapLabelString(std::span<char> text, std::uint32_t map,
                                            std::uint32_t label, std::uint32_t options) const {
    return Passed(MDB_mdr_get_lbl(mIndex, unt::MDB_mdr_qmap_lbl_info_type{map, label}, text,
                                  ForEngine(options)));
}

// Takes a number of the alphabetical table, not one for GetCountryOldInfo. The record goes through
// MdbCheck, but a missing label only gives an empty text.
std::wstring MapDirectory_t::CountryLabel(std::uint32_t alphaIndex, std::uint32_t options) const {
    const unt::MDB_mdr_ucntry_alpha_type country = GetCountryAlphaInfo(alphaIndex);
    return GetMapLabel(country.map_rnum, country.lbl_ref, options);
}

std::wstring MapDirectory_t::StateLabel(std::uint32_t alphaIndex, std::uint32_t options) const {
    const unt::MDB_mdr_ustate_alpha_type state = GetStateAlphaInfo(alphaIndex);
    return GetMapLabel(state.map_rnum, state.lbl_ref, options);
}

std::wstring MapDirectory_t::StreetLabel(const unt::MDB_mdr_ustreet_type& street,
                                         std::uint32_t options) const {
    return GetMapLabel(street.map_rnum, street.lbl_ref, options);
}

std::wstring MapDirectory_t::CityLabel(const unt::MDB_mdr_ucity_type& city,
                                       std::uint32_t options) const {
    return GetMapLabel(city.map_rnum, city.lbl_ref, options);
}

// Reads the record first, so a bad city number reaches MdbCheck, while a missing label does not.
std::wstring MapDirectory_t::CityLabel(std::uint32_t city, std::uint32_t options) const {
    return CityLabel(GetCityInfo(city), options);
}

std::wstring MapDirectory_t::PostalCodeLabel(const unt::MDB_mdr_upcode_type& code) const {
    // No options, so the code comes as it is stored, without title case.
    return LabelIfAny(code, 0);
}

std::wstring MapDirectory_t::EuroPostalCodeLabel(
    const unt::MDB_mdr_upcode_fndr_type& finder) const {
    return LabelIfAny(finder, 0);
}

}  // namespace mpl

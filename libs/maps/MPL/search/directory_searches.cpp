// The searches of a directory by name, and its walks through the survey grid.

#include <type_traits>

#include "GLO/text.h"
#include "MPL/impl/steps.h"
#include "MPL/search/map_directory.h"

namespace mpl {
namespace {

using Index_t = unt::MDB_mdr_work_area_type;
using unt::RecordRun_t;
using unt::Status_t;

// The engine's two steps for each kind of place.

Status_t Nearest(Index_t& index, const std::string& text, CitySearch_t& search) {
    // FindFirstByName calls Nearest for every kind of place, and the type of the search picks the
    // overload. A new kind needs both a Nearest and a Next.
    return MDB_mdr_splfnd_nrst_city(index, text, search);
}
// Takes no text: the engine goes on from what the search holds, so Nearest must have been called
// with the same search before.
Status_t Next(Index_t& index, CitySearch_t& search) {
    return MDB_mdr_splfnd_nxt_city(index, search);
}

Status_t Nearest(Index_t& index, const std::string& text, StreetSearch_t& search) {
    // Streets are the one kind whose first step takes an option.
    return MDB_mdr_splfnd_nrst_street(index, text, search, unt::street_option::gcBodyAsName);
}
Status_t Next(Index_t& index, StreetSearch_t& search) {
    return MDB_mdr_splfnd_nxt_street(index, search);
}

Status_t Nearest(Index_t& index, const std::string& text, PostalCodeSearch_t& search) {
    return MDB_mdr_splfnd_nrst_pcode(index, text, search);
}
Status_t Next(Index_t& index, PostalCodeSearch_t& search) {
    return MDB_mdr_splfnd_nxt_pcode(index, search);
}

Status_t Nearest(Index_t& index, const std::string& text, EuroPostalCodeSearch_t& search) {
    return MDB_mdr_splfnd_nrst_pcode_fndr(index, text, search);
}
Status_t Next(Index_t& index, EuroPostalCodeSearch_t& search) {
    return MDB_mdr_splfnd_nxt_pcode_fndr(index, search);
}

Status_t Nearest(Index_t& index, const std::string& text, FeatureSearch_t& search) {
    return MDB_mdr_splfnd_nrst_feat(index, text, search);
}
Status_t Next(Index_t& index, FeatureSearch_t& search) {
    return MDB_mdr_splfnd_next_feat(index, search);
}

// A record of the survey grid, and the engine's way to its children.
struct Parent_t {
    // Zero stands for no record, and FindFirstInSurvey then finds nothing.
    std::uint32_t number;
    // A plain function pointer, which fits the engine's functions as well as a lambda without
    // captures.
    Status_t (*findChildren)(const Index_t&, std::uint32_t, RecordRun_t&);
};

// States are the top of the grid and have no parent. The 1 only gets past the test for zero in
// FindFirstInSurvey; the lambda ignores it and returns the whole table of states.
Parent_t ParentIn(const PlsStateCriteria_t&) {
    return {1, [](const Index_t& index, std::uint32_t, RecordRun_t& states) {
                states = RecordRun_t::Of(index.pls_states);
                return Status_t::Ok;
            }};
}
// From here down, the criteria name the record one level up, and the engine function finds the run
// of its children: state to townships, township to ranges, range to sections, section to areas.
Parent_t ParentIn(const PlsTownshipCriteria_t& criteria) {
    return {criteria.state, unt::MDB_mdr_get_pls_state_range};
}
Parent_t ParentIn(const PlsRangeCriteria_t& criteria) {
    return {criteria.township, unt::MDB_mdr_get_pls_township_range};
}
Parent_t ParentIn(const PlsSectionCriteria_t& criteria) {
    return {criteria.range, unt::MDB_mdr_get_pls_range_range};
}
Parent_t ParentIn(const PlsAreaCriteria_t& criteria) {
    return {criteria.section, unt::MDB_mdr_get_pls_section_range};
}

}  // namespace

// Built on the first call and then kept. A table with an error is still returned, but the next
// call builds it again in the same place, so do not hold a reference to such a table across calls.
const RegionTables_t& MapDirectory_t::Countries() const {
    return mCountries && !mCountries->error
               ? *mCountries
               : mCountries.emplace(RegionTables_t::OfCountries(*this));
}

// Kept and rebuilt in the same way as the countries.
const RegionTables_t& MapDirectory_t::States() const {
    return mStates && !mStates->error ? *mStates : mStates.emplace(RegionTables_t::OfStates(*this));
}

// Sends a closed directory through HasStarted as a failure, so it throws the same exception as a
// search that the engine refuses, with the text in it.
void MapDirectory_t::RequireOpen(const std::string& text) const {
    HasStarted(IsOpen() ? Status_t::Ok : Status_t::Failure, text);
}

void MapDirectory_t::Begin(DirectorySearch_t& search, const std::string& text) const {
    RequireOpen(text);
    // Gives null when no shared_ptr owns the directory, where shared_from_this would throw. The
    // caller must then keep the directory alive during the search.
    search.directory = weak_from_this().lock();
}

// Separates nothing found, which is false, from a real failure, which throws with the text that
// was searched for. After false the search holds no result to read.
bool MapDirectory_t::HasStarted(Status_t status, const std::string& text) const {
    if (!Succeeded(status) && status != Status_t::NotFound) {
        throw SearchException_t(__FILE__, __LINE__, status, glo::wstring(text, mEncoding));
    }
    return status == Status_t::Ok;
}

template <typename Item, typename Search, typename Criteria>
glo::AutoPtr<Item> MapDirectory_t::FindFirstByName(Search& search, const Criteria& criteria) const {
    Begin(search, criteria.Name());
    // The criteria must be in the search before Nearest runs, since the engine works on that same
    // object.
    search.AcceptCriteria(criteria, SortWorkArea());
    Item_t<Item> item;
    if (HasStarted(Nearest(mIndex, criteria.Name(), search), criteria.Name())) {
        // Nearest has already placed the search on its first match, so the result is made without
        // a call of Next.
        impl::Refill(item, search.ProduceResult(*this));
    }
    return item;
}

// Moves the search one match further and replaces the item, or empties it at the end. An empty
// item is how the caller sees that the walk is over.
template <typename Item, typename Search>
void MapDirectory_t::FindNextByName(Item_t<Item>& item, Search& search) const {
    const Status_t status = Next(mIndex, search);
    // Handled before MdbFound, because running out of matches is the normal end of a search and
    // not an error.
    if (status == Status_t::NotFound) {  // the end, also where maps were passed over on the way
        mHost.indexedMapError = nullptr;
        return item.Reset();
    }
    if (!MdbFound(Passed(status))) {
        return item.Reset();
    }
    impl::Refill(item, search.ProduceResult(*this));
}

// The children of a record have consecutive numbers, so a walk needs only the run's bounds. This
// sets them and leaves the first step to FindNextInSurvey, so that the first result is chosen by
// the same rules as the later ones.
template <typename Item, typename Search, typename Criteria>
glo::AutoPtr<Item> MapDirectory_t::FindFirstInSurvey(Search& search,
                                                     const Criteria& criteria) const {
    const Parent_t parent = ParentIn(criteria);
    const std::string text = std::to_string(parent.number);
    Begin(search, text);
    // Only the search for areas has a description to compare. It must be set before the first step
    // below, which may already need it.
    if constexpr (std::is_same_v<Search, PlsAreaSearch_t>) {
        search.description = criteria.description;
    }
    Item_t<Item> item;
    // A parent number of zero is never passed to the engine. In that case, or when there are no
    // children, the item stays empty.
    if (RecordRun_t children;
        parent.number != 0 &&
        HasStarted(parent.findChildren(mIndex, parent.number, children), text)) {
        // One before the first child, since FindNext moves on before it looks. With children 12 to
        // 14, current starts at 11 and last is 14, so the first step comes to 12.
        search.current = children.first - 1;
        search.last = children.Last();
        FindNextInSurvey(item, search);
    }
    return item;
}

template <typename Item, typename Search>
void MapDirectory_t::FindNextInSurvey(Item_t<Item>& item, Search& search) const {
    // The result is complete before the item is touched. If ProduceResult throws, the item still
    // has its previous value.
    const std::optional<Item> found =
        search.FindNext() ? std::optional<Item>(search.ProduceResult(*this)) : std::nullopt;
    if (!found) {
        return item.Reset();
    }
    impl::Refill(item, *found);
}

std::vector<FoundCountry_t> MapDirectory_t::FindCountries(const CountryCriteria_t& criteria) const {
    // This does not go through Begin, so it checks for itself, and does so before Countries would
    // read its table from a closed directory.
    RequireOpen(glo::string(criteria.text, mEncoding));
    // The answer comes from the table in memory and is a complete list, not a walk with a search
    // to keep.
    return Countries().Find(criteria, {SortWorkArea(), mEncoding});
}

std::vector<FoundState_t> MapDirectory_t::FindStates(const StateCriteria_t& criteria) const {
    RequireOpen(glo::string(criteria.text, mEncoding));
    return States().Find(criteria, {SortWorkArea(), mEncoding});
}

auto MapDirectory_t::FindCities(const CityCriteria_t& criteria) const
    -> Found_t<FoundCity_t, CitySearch_t, CityCriteria_t> {
    // Neither template is given arguments here: the pointer types that Found_t expects select the
    // right instance for this kind of place.
    return {*this, criteria, &MapDirectory_t::FindFirstByName, &MapDirectory_t::FindNextByName};
}

auto MapDirectory_t::FindCities(const std::wstring& text) const
    -> Found_t<FoundCity_t, CitySearch_t, CityCriteria_t> {
    return FindCities(CityCriteria_t(text, {}, mEncoding, {}, gcOnlyMatchingNames, true));
}

auto MapDirectory_t::FindStreets(const StreetCriteria_t& criteria) const
    -> Found_t<FoundStreet_t, StreetSearch_t, StreetCriteria_t> {
    return {*this, criteria, &MapDirectory_t::FindFirstByName, &MapDirectory_t::FindNextByName};
}

auto MapDirectory_t::FindStreets(const std::wstring& text, const FoundCity_t& city) const
    -> Found_t<FoundStreet_t, StreetSearch_t, StreetCriteria_t> {
    // The base number, because streets are listed under the main name of a city. The number of
    // another of its names would not lead to them.
    const CscFilterInfo_t inCity(CscFilterInfo_t::Type_t::CityById, city.baseNumber);
    return FindStreets({text, mEncoding, inCity, {}, gcOnlyMatchingNames});
}

auto MapDirectory_t::FindPostalCodes(const PostalCodeCriteria_t& criteria) const
    -> Found_t<FoundPostalCode_t, PostalCodeSearch_t, PostalCodeCriteria_t> {
    return {*this, criteria, &MapDirectory_t::FindFirstByName, &MapDirectory_t::FindNextByName};
}

auto MapDirectory_t::FindEuroPostalCodes(const EuroPostalCodeCriteria_t& criteria) const
    -> Found_t<FoundEuroPostalCode_t, EuroPostalCodeSearch_t, EuroPostalCodeCriteria_t> {
    return {*this, criteria, &MapDirectory_t::FindFirstByName, &MapDirectory_t::FindNextByName};
}

auto MapDirectory_t::FindFeatures(const FeatureCriteria_t& criteria) const
    -> Found_t<FoundFeature_t, FeatureSearch_t, FeatureCriteria_t> {
    return {*this, criteria, &MapDirectory_t::FindFirstByName, &MapDirectory_t::FindNextByName};
}

auto MapDirectory_t::FindPlsStates(const PlsStateCriteria_t& criteria) const
    -> Found_t<FoundPlsState_t, PlsStateSearch_t, PlsStateCriteria_t> {
    // Survey searches use the other pair of steps, which walks numbers instead of names.
    return {*this, criteria, &MapDirectory_t::FindFirstInSurvey, &MapDirectory_t::FindNextInSurvey};
}

// The state comes from an earlier search; zero gives an empty result.
auto MapDirectory_t::FindPlsTownships(const PlsTownshipCriteria_t& criteria) const
    -> Found_t<FoundPlsTownship_t, PlsTownshipSearch_t, PlsTownshipCriteria_t> {
    return {*this, criteria, &MapDirectory_t::FindFirstInSurvey, &MapDirectory_t::FindNextInSurvey};
}

auto MapDirectory_t::FindPlsRanges(const PlsRangeCriteria_t& criteria) const
    -> Found_t<FoundPlsRange_t, PlsRangeSearch_t, PlsRangeCriteria_t> {
    return {*this, criteria, &MapDirectory_t::FindFirstInSurvey, &MapDirectory_t::FindNextInSurvey};
}

auto MapDirectory_t::FindPlsSections(const PlsSectionCriteria_t& criteria) const
    -> Found_t<FoundPlsSection_t, PlsSectionSearch_t, PlsSectionCriteria_t> {
    return {*this, criteria, &MapDirectory_t::FindFirstInSurvey, &MapDirectory_t::FindNextInSurvey};
}

// The lowest level, and the only one where the criteria can pass over children, by their
// description.
auto MapDirectory_t::FindPlsAreas(const PlsAreaCriteria_t& criteria) const
    -> Found_t<FoundPlsArea_t, PlsAreaSearch_t, PlsAreaCriteria_t> {
    return {*this, criteria, &MapDirectory_t::FindFirstInSurvey, &MapDirectory_t::FindNextInSurvey};
}

}  // namespace mpl

#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "GLO/found_items.h"
#include "MPL/exception.h"
#include "MPL/host.h"
#include "MPL/search/address_searches.h"
#include "MPL/search/place_searches.h"
#include "MPL/search/regions.h"
#include "MPL/search/survey.h"

namespace mpl {

// The search index (MDR) of one product family: its places by name, and the way from them to a
// position on its maps.
//
//     const auto directory = MapDirectory(familyId);
//     const CityCriteria_t named(L"be", {}, directory->Encoding(), {}, gcOnlyMatchingNames, true);
//     for (const FoundCity_t& city : directory->FindCities(named)) {
//         Show(city.DisplayName(*directory));
//     }
//
// It serves one thread at a time. Records count from 1; one that can't be read throws
// MdbException_t. An index need not hold its names, and then reads them from its maps: so nearly
// every member also throws what opening a map throws.
class MapDirectory_t : public std::enable_shared_from_this<MapDirectory_t>,
                       public glo::NonCopyable_t {
public:
    template <typename Item, typename State, typename Criteria>
    using Found_t = glo::FoundItems_t<MapDirectory_t, Item, State, Criteria>;

    // Opening (map_directory.cpp). `name` has no extension. The sort file is that of the same name,
    // or else the only one. After a failure the directory is closed.
    MapDirectory_t() = default;
    MapDirectory_t(std::uint16_t familyId, const MapsDatabase_t& database,
                   const std::wstring& name);
    void Open(std::uint16_t familyId, const MapsDatabase_t& database, const std::wstring& name);
    void Close();
    bool IsOpen() const { return mIndex.IsOpen(); }

    std::uint16_t FamilyId() const;  // it must be open
    const MapsDatabase_t& Database() const { return mHost.database; }
    unt::MDB_mdr_work_area_type& WorkArea() const { return mIndex; }
    const unt::MDB_srt_wa_tag_type& SortWorkArea() const { return mIndex.srt_wa; }
    unsigned int Encoding() const { return mEncoding; }  // of its texts; see WIN/encoding.h
    unsigned int Locale() const { return mEncoding; }
    void SetSearchProgressCallback(unt::SearchProgress_t callback, void* data) const {
        MDB_mdr_set_srch_prg_cb(mIndex, callback, data);
    }

    // The maps of the index. Results and criteria name them by their records.
    std::uint32_t MapCount() const { return mIndex.maps.cnt; }
    std::uint32_t ConvertMapRNumToId(std::uint32_t number) const;  // Exception_t for an id of 0
    std::uint32_t ConvertMapIdToRNum(std::uint32_t mapId) const;
    void GetMapIds(std::set<std::uint32_t>& ids) const;  // those that can be read

    // What it has; a closed one has nothing. An "old" table lists the countries or states of each
    // map. A "spell" table has each name once, and the "alpha" table lists that name's maps.
    bool HasLabelTable() const { return mIndex.labels.sz != 0; }
    bool HasFeatureTable() const { return mIndex.features.cnt != 0; }
    bool HasFeatureCityTable() const;
    bool HasAddressCityTable() const { return mIndex.cities.cnt != 0; }
    bool HasStreetTable() const;  // streets by city, state or country
    bool HasPostalCodeTable() const { return mIndex.pcodes.cnt != 0; }
    bool HasEuroPostalCodeTable() const { return mIndex.pcode_fndrs.cnt != 0; }
    bool HasPlsTable() const { return mIndex.pls_states.cnt != 0; }
    bool HasLevelAddressTable() const { return mIndex.japan_levels.cnt != 0; }
    std::uint32_t StateOldCount() const { return mIndex.states.cnt; }
    std::uint32_t StateAlphaCount() const { return mIndex.state_alpha.cnt; }
    std::uint32_t StateSpellCount() const { return mIndex.state_spl.cnt; }
    bool HasStateSpellTable() const { return StateSpellCount() != 0; }
    bool HasStateTable() const { return StateOldCount() != 0 || HasStateSpellTable(); }
    std::uint32_t CountryOldCount() const { return mIndex.countries.cnt; }
    std::uint32_t CountryAlphaCount() const { return mIndex.cntry_alpha.cnt; }
    std::uint32_t CountrySpellCount() const { return mIndex.cntry_spl.cnt; }
    bool HasCountrySpellTable() const { return CountrySpellCount() != 0; }
    bool HasCountryTable() const { return CountryOldCount() != 0 || HasCountrySpellTable(); }

    // Searches by name, and of the survey grid (directory_searches.cpp). Each makes its first step
    // at once, and throws SearchException_t when it can't start, as in a closed directory. A search
    // keeps a shared directory alive; one of the caller's own must outlive it.
    std::vector<FoundCountry_t> FindCountries(const CountryCriteria_t& criteria) const;
    std::vector<FoundState_t> FindStates(const StateCriteria_t& criteria) const;
    Found_t<FoundCity_t, CitySearch_t, CityCriteria_t> FindCities(
        const CityCriteria_t& criteria) const;
    Found_t<FoundStreet_t, StreetSearch_t, StreetCriteria_t> FindStreets(
        const StreetCriteria_t& criteria) const;
    Found_t<FoundPostalCode_t, PostalCodeSearch_t, PostalCodeCriteria_t> FindPostalCodes(
        const PostalCodeCriteria_t& criteria) const;
    Found_t<FoundEuroPostalCode_t, EuroPostalCodeSearch_t, EuroPostalCodeCriteria_t>
    FindEuroPostalCodes(const EuroPostalCodeCriteria_t& criteria) const;
    Found_t<FoundFeature_t, FeatureSearch_t, FeatureCriteria_t> FindFeatures(
        const FeatureCriteria_t& criteria) const;

    Found_t<FoundPlsState_t, PlsStateSearch_t, PlsStateCriteria_t> FindPlsStates(
        const PlsStateCriteria_t& criteria) const;
    Found_t<FoundPlsTownship_t, PlsTownshipSearch_t, PlsTownshipCriteria_t> FindPlsTownships(
        const PlsTownshipCriteria_t& criteria) const;
    Found_t<FoundPlsRange_t, PlsRangeSearch_t, PlsRangeCriteria_t> FindPlsRanges(
        const PlsRangeCriteria_t& criteria) const;
    Found_t<FoundPlsSection_t, PlsSectionSearch_t, PlsSectionCriteria_t> FindPlsSections(
        const PlsSectionCriteria_t& criteria) const;
    Found_t<FoundPlsArea_t, PlsAreaSearch_t, PlsAreaCriteria_t> FindPlsAreas(
        const PlsAreaCriteria_t& criteria) const;

    // The usual way to an address: whatever begins with the text, on all maps. The city is one that
    // has streets.
    Found_t<FoundCity_t, CitySearch_t, CityCriteria_t> FindCities(const std::wstring& text) const;
    Found_t<FoundStreet_t, StreetSearch_t, StreetCriteria_t> FindStreets(
        const std::wstring& text, const FoundCity_t& city) const;
    Found_t<unt::MDB_mdr_ainfo_type, AddressSearch_t, AddressCriteria_t> FindAddresses(
        const std::wstring& houseNumber, const FoundStreet_t& street,
        const FoundCity_t& city) const;

    // Searches that give positions (address_searches.cpp), at most 50. Damaged maps are passed
    // over, and the error of one is thrown when nothing is found in the others. A medium that has
    // gone gives none.
    Found_t<unt::MDB_mdr_ainfo_type, AddressSearch_t, AddressCriteria_t> FindAddresses(
        const AddressCriteria_t& criteria) const;
    Found_t<unt::MDB_mdr_ainfo_type, AddressSearch_t, EuroAddressCriteria_t> FindEuroAddresses(
        const EuroAddressCriteria_t& criteria) const;
    Found_t<unt::MDB_mdr_iinfo_type, IntersectionSearch_t, IntersectionCriteria_t>
    FindIntersections(const IntersectionCriteria_t& criteria) const;
    bool FindEuroPostalCodePosition(std::uint32_t number, EuroPostalCodePosition_t& found) const;

    // Records (directory_records.cpp).
    unt::MDB_mdr_ufeat_type GetFeatureInfo(std::uint32_t number) const;
    // A street of the list, or without one of the table of all streets.
    unt::MDB_mdr_ustreet_type GetStreetInfo(std::uint32_t number,
                                            const unt::StreetList_t& list = {}) const;
    unt::MDB_mdr_ucity_type GetCityInfo(std::uint32_t number) const;
    unt::MDB_mdr_ustate_type GetStateOldInfo(std::uint32_t number) const;
    unt::MDB_mdr_ustate_alpha_type GetStateAlphaInfo(std::uint32_t number) const;
    unt::MDB_mdr_ustate_alpha_spl_type GetStateSpellInfo(std::uint32_t number) const;
    unt::MDB_mdr_ucountry_type GetCountryOldInfo(std::uint32_t number) const;
    unt::MDB_mdr_ucntry_alpha_type GetCountryAlphaInfo(std::uint32_t number) const;
    unt::MDB_mdr_ucntry_alpha_spl_type GetCountrySpellInfo(std::uint32_t number) const;
    unt::MDB_mdr_upcode_type GetPostalCodeInfo(std::uint32_t number) const;
    bool GetEuroPostalCodeInfo(std::uint32_t number, unt::MDB_mdr_upcode_fndr_type& finder) const;
    unt::MDB_mdr_pls_ustate_type GetPlsStateInfo(std::uint32_t number) const;
    unt::MDB_mdr_pls_utownship_type GetPlsTownshipInfo(std::uint32_t number) const;
    unt::MDB_mdr_pls_urange_type GetPlsRangeInfo(std::uint32_t number) const;
    unt::MDB_mdr_pls_usection_type GetPlsSectionInfo(std::uint32_t number) const;
    unt::MDB_mdr_pls_uobj_type GetPlsObjectInfo(std::uint32_t number) const;

    // What a feature lies in, from its map and its `feat_val`. An id is 0 for what can't be found.
    unt::Containers_t GetContainerLabels(std::uint32_t map, std::uint32_t container) const;
    void GetContainerLabelIds(std::uint32_t map, std::uint32_t container, std::uint32_t& city,
                              std::uint32_t& state, std::uint32_t& country) const;
    std::uint32_t GetCountryLabelId(std::uint32_t map, std::uint32_t country) const;

    std::uint32_t GetCityNumMatches(std::uint32_t city) const;  // its records, one for each map
    bool CityIsSuitableForAddressSearch(const unt::MDB_mdr_city_sws_type& search) const;

    // The features that are cities form a list by name, whose entries count from 1.
    std::uint32_t CityFeatureCount() const;
    std::uint32_t CityFeatureIndex(std::uint32_t entry) const;  // the feature's number
    std::uint32_t CityGroupIndexForString(
        const std::wstring& name) const;  // the nearest entry, or 0

    // Labels (directory_records.cpp), of at most 150 bytes. The options are those of
    // unt::lbl_option.

    // A label of the index itself. Empty when it has none, and for unt::gcNone.
    std::wstring GetLabel(std::uint32_t labelId, std::uint32_t options) const;
    std::wstring GetLabel(const unt::MDB_mdr_ustreet_type& street, std::uint32_t options) const;
    std::wstring GetLabelAbbrOrText(std::uint32_t labelId) const;  // the text in title case
    // What GetLabelAbbrOrText() gives if lbl_option::gcOnlySecondPart is among the options, and
    // otherwise GetLabel().
    std::wstring StateName(std::uint32_t labelId, std::uint32_t options) const;
    // What GetLabelAbbrOrText() gives if lbl_option::gcOnlySecondPart is the only option, and
    // otherwise GetLabel().
    std::wstring CountryName(std::uint32_t labelId, std::uint32_t options) const;

    // A label of one of the index's maps. Empty when the engine can't read it.
    std::wstring GetMapLabel(std::uint32_t map, std::uint32_t label, std::uint32_t options) const;
    unt::Status_t GetQmapLabelString(std::span<char> text, std::uint32_t map, std::uint32_t label,
                                     std::uint32_t options) const;  // narrow
    std::wstring CountryLabel(std::uint32_t alphaIndex, std::uint32_t options) const;
    std::wstring StateLabel(std::uint32_t alphaIndex, std::uint32_t options) const;
    std::wstring StreetLabel(const unt::MDB_mdr_ustreet_type& street, std::uint32_t options) const;
    std::wstring CityLabel(const unt::MDB_mdr_ucity_type& city, std::uint32_t options) const;
    std::wstring CityLabel(std::uint32_t city, std::uint32_t options) const;
    std::wstring PostalCodeLabel(const unt::MDB_mdr_upcode_type& code) const;
    std::wstring EuroPostalCodeLabel(const unt::MDB_mdr_upcode_fndr_type& finder) const;

private:
    template <typename Item>
    using Item_t = glo::AutoPtr<Item>;

    // Every status of a call that may open a map goes through one of these, which throw what kept
    // it from opening. The engine itself would only say Failure, and NotFound when a search that
    // passed the map over has found nothing.
    unt::Status_t Passed(unt::Status_t status) const;
    bool Succeeded(unt::Status_t status) const { return Passed(status) == unt::Status_t::Ok; }

    template <typename Record>
    unt::Status_t ReadLabel(const Record& record, std::uint32_t options, std::wstring& text) const;
    template <typename Record>
    std::wstring LabelIfAny(const Record& record, std::uint32_t options) const;

    // They are built when first asked for, and kept only when whole.
    const RegionTables_t& Countries() const;
    const RegionTables_t& States() const;

    // `text` is what is searched for, for the error.
    void RequireOpen(const std::string& text) const;
    void Begin(DirectorySearch_t& search, const std::string& text) const;
    bool HasStarted(unt::Status_t status, const std::string& text) const;

    // The steps of the searches.
    template <typename Item, typename Search, typename Criteria>
    Item_t<Item> FindFirstByName(Search& search, const Criteria& criteria) const;
    template <typename Item, typename Search>
    void FindNextByName(Item_t<Item>& item, Search& search) const;
    template <typename Item, typename Search, typename Criteria>
    Item_t<Item> FindFirstInSurvey(Search& search, const Criteria& criteria) const;
    template <typename Item, typename Search>
    void FindNextInSurvey(Item_t<Item>& item, Search& search) const;

    Item_t<unt::MDB_mdr_ainfo_type> FindFirstAddress(AddressSearch_t& search,
                                                     const AddressCriteria_t& criteria) const;
    Item_t<unt::MDB_mdr_ainfo_type> FindFirstEuroAddress(
        AddressSearch_t& search, const EuroAddressCriteria_t& criteria) const;
    void FindNextAddress(Item_t<unt::MDB_mdr_ainfo_type>& item, AddressSearch_t& search) const;
    // Drops those that have no position. Whether any is left.
    bool ProcessAddressResults(AddressSearch_t& search) const;
    Item_t<unt::MDB_mdr_iinfo_type> FindFirstIntersection(
        IntersectionSearch_t& search, const IntersectionCriteria_t& criteria) const;
    void FindNextIntersection(Item_t<unt::MDB_mdr_iinfo_type>& item,
                              IntersectionSearch_t& search) const;
    unt::StreetMatches_t MatchStreet(std::uint32_t street, std::uint32_t city,
                                     std::span<const std::uint32_t> maps, std::size_t most) const;

    mutable MDB_user_hndl_type_struct mHost;  // which the work area points to
    mutable unt::MDB_mdr_work_area_type mIndex;
    unsigned int mEncoding = win::gcEncodingWindowsLatin1;
    mutable std::optional<RegionTables_t> mCountries, mStates;
};

// The calling thread's directory of a family (directory_table.cpp). It is a closed one when the
// family has no index or that does not open; the next call then tries again. Throws
// OutOfResources_t only.
//
// The thread keeps it open until it ends or a product of the family is removed, and whoever holds
// it for longer.
std::shared_ptr<const MapDirectory_t> MapDirectory(std::uint16_t familyId);
std::shared_ptr<const MapDirectory_t> MapDirectoryOfProduct(std::uint32_t productId);

// Whether the product's family has an index and a map index. It does not tell that they are sound.
bool MapDirectorySearchSupported(std::uint32_t productId);

}  // namespace mpl

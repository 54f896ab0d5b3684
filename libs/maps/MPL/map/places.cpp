// The addresses of a map, its cities and postal codes, and its Japanese places.

#include "MPL/map/places.h"

#include <array>

#include "GLO/text.h"
#include "MPL/impl/reason.h"
#include "MPL/impl/steps.h"
#include "MPL/map/map.h"
#include "MPL/search/name_comparison.h"
#include "MPL/text/title_case.h"
#include "UNT/core/text/encoding.h"
#include "UNT/index/places/postal_finder.h"
#include "UNT/nearest/address/house_numbers.h"
#include "UNT/nearest/address/nearest_address.h"
#include "UNT/tile/label_options.h"
#include "UNT/tile/labels.h"

namespace mpl {
namespace {

using unt::RecordRun_t;
using unt::Status_t;
using unt::lbl_option::gcTitleCase;
using Addresses_t = std::vector<FoundMdbJpnAddress_t>;

// Tables count from 1, and label 0 is no text.
bool IsGiven(std::uint32_t number) {
    return number != 0 && number != unt::gcNone;
}

// Only gcNone gives an empty text here. A label of 0 goes on to GetLabel, unlike in the places
// that ask IsGiven first.
std::wstring LabelIfAny(const Map_t& map, std::uint32_t label, std::uint32_t options) {
    return label != unt::gcNone ? map.GetLabel(label, options) : L"";
}

std::uint32_t LabelOfPlace(const Map_t& map, unt::PlaceKind_t kind, std::uint32_t number) {
    // The record works both ways: the number and the kind go in, and the label comes out. States
    // and countries are read by the same call, so a wrong kind would look up the number among the
    // wrong places.
    unt::mdb_csc_rec_type record{.csc_rnum = number, .csc_kind = kind};
    MdbCheck(mdb_csc_get_rec(map.WorkArea(), record), map.Id());
    return record.lbl_id;
}

// The engine goes on beyond the names that begin with the text, whatever the search type.
void TakeCity(glo::AutoPtr<FoundMdbCity_t>& item, Status_t status, const MdbCitySearch_t& search,
              const Map_t& map) {
    const bool mustMatch = search.Mode() == unt::SpellMode_t::MatchesOnly;
    // The status is tested first, because search.Label() is the name of a found city only after a
    // step that succeeded. With MatchesOnly and "Ber" typed, "Berlin" is kept, and the first name
    // that does not begin so, such as "Bonn", empties the item and ends the run.
    if (!MdbFound(status) ||
        (mustMatch && !NamePartialEqual_t{map.SortWorkArea()}(search.typedName, search.Label()))) {
        return item.Reset();
    }
    // Only the record number is kept; the names are read from the map when they are asked for.
    impl::Refill(item, {search.rec_idx});
}

// By sort keys the displayed name is the one that is typed; otherwise the record has another.
void TakeJapanese(glo::AutoPtr<FoundMdbJpnPlace_t>& item, Status_t status,
                  const unt::JapaneseSearch_t& search, std::uint32_t number, const Map_t& map,
                  const unt::Table_t& table) {
    if (!MdbFound(status)) {
        return item.Reset();
    }
    // The typed name starts out as the displayed one, so a search by sort keys needs no further
    // read and gives the same label twice.
    unt::JapaneseNames_t names{.srch_lbl = search.lbl};
    if (!search.use_skey) {
        MdbCheck(GetJapaneseNames(map.WorkArea(), table, number, names));
    }
    // The order is that of the members of FoundMdbJpnPlace_t: number, displayed label, typed
    // label. Both labels are plain numbers, so swapping them would compile and exchange the two
    // names.
    impl::Refill(item, {number, search.lbl, names.srch_lbl});
}

void AddAddressesOfCity(const Map_t& map, std::uint32_t prefecture, std::uint32_t city,
                        Addresses_t& addresses) {
    const RecordRun_t areas = map.GetJpnCityInfo(city).children;
    if (!areas.IsEmpty()) {
        map.GetJpnHousingAreaInfo(areas.Last());  // throws unless the file holds them all
    }
    // The loop itself reads no records, since the area numbers follow from the run. A city without
    // housing areas adds nothing, not even an entry with a housing area of 0.
    for (std::uint32_t area = areas.first; areas.Contains(area); ++area) {
        addresses.push_back({prefecture, city, area});
    }
}

void AddAddressesOfPrefecture(const Map_t& map, std::uint32_t prefecture, Addresses_t& addresses) {
    const RecordRun_t cities = map.GetJpnPrefectureInfo(prefecture).children;
    // Each city is read in turn by AddAddressesOfCity, so a city that cannot be read throws out of
    // the whole listing.
    for (std::uint32_t city = cities.first; cities.Contains(city); ++city) {
        AddAddressesOfCity(map, prefecture, city, addresses);
    }
}

}  // namespace

std::wstring FoundMdbCity_t::Name(const Map_t& map, std::uint32_t options) const {
    return LabelIfAny(map, map.GetCityInfo(number).city_lbl, options);
}

std::wstring FoundMdbCity_t::DisplayName(const Map_t& map) const {
    return Name(map, gcTitleCase);
}

std::wstring FoundMdbJpnPlace_t::Name(const Map_t& map, std::uint32_t /*options*/) const {
    // The typed name comes as it is stored, while DisplayName() uses the other label and asks for
    // title case.
    return LabelIfAny(map, nameLabel, 0);
}

std::wstring FoundMdbJpnPlace_t::DisplayName(const Map_t& map) const {
    return LabelIfAny(map, displayLabel, gcTitleCase);
}

std::wstring Map_t::MakeAddress(std::int32_t houseNumber, std::uint8_t format,
                                const std::wstring& street) const {
    std::array<char, 20> text{};
    unt::MDB_bld_adr_nmbr_str(text, houseNumber, format);
    const std::wstring number = glo::wstring(text.data(), Encoding());
    // With "12" as the number text and "Main St" as the street, this gives "Main St 12" where
    // numbers come after the street, and "12 Main St" elsewhere.
    return AddrNumberIsAfterStreet() ? street + L' ' + number : number + L' ' + street;
}

void Map_t::LocationInfo(const unt::MDB_upinfo_tag_type& details, std::wstring& street,
                         std::wstring& city, std::wstring& state, std::wstring& postalCode,
                         std::wstring& country, std::wstring& phone) const {
    // For other classes none of the six texts is touched, so what the caller had in them stays.
    if (details.poi_class != unt::PoiClass_t::Business) {
        return;
    }
    street = unt::SystemTextIn(details.street_txt);
    TitleCase(street);
    phone = unt::SystemTextIn(details.phone_txt);
    // Street and phone are texts in the record itself, but city and postal code are only numbers,
    // which the other overload looks up. The zip_idx goes in as its pcode_idx.
    LocationInfo({.city_idx = details.city_idx, .pcode_idx = details.zip_idx}, city, state,
                 postalCode, country);
}

void Map_t::LocationInfo(const unt::MDB_nrst_adr_tag_type& address, std::wstring& city,
                         std::wstring& state, std::wstring& postalCode,
                         std::wstring& country) const {
    // A number of 0 is turned into gcNone, for which GetCityInfo() reads nothing and returns its
    // defaults. The postal code does not depend on this: with a city_idx of 0 and a pcode_idx of
    // 5, PostalCode(5) is still looked up below.
    const unt::MDB_ucity_type labels =
        GetCityInfo(IsGiven(address.city_idx) ? address.city_idx : unt::gcNone);
    // Each text is written only if there is something for it; otherwise it keeps the value that
    // the caller passed in.
    if (IsGiven(labels.city_lbl)) {
        city = GetLabel(labels.city_lbl, gcTitleCase);
    }
    if (IsGiven(labels.state_lbl)) {
        state = GetLabelAbbrOrText(labels.state_lbl);
    }
    if (IsGiven(labels.cntry_lbl)) {
        country = GetLabelAbbrOrText(labels.cntry_lbl);
    }
    if (IsGiven(address.pcode_idx)) {
        postalCode = PostalCode(address.pcode_idx);
    }
}

// For gcNone this does not throw but returns a record with nothing but its number set. Other
// numbers are read, and a failed read throws.
unt::MDB_ucity_type Map_t::GetCityInfo(std::uint32_t number) const {
    unt::MDB_ucity_type city{.city_ndx = number};
    if (number != unt::gcNone) {
        MdbCheck(MDB_get_city_info(WorkArea(), city, true));
    }
    return city;
}

std::wstring Map_t::PostalCode(std::uint32_t number) const {
    std::uint32_t label = 0;
    MdbCheck(mdb_pcode2lbl_id(WorkArea(), number, label), Id());
    try {
        // Only this second step is in the try block, so the postal code number is added to errors
        // about the label. The catch is by reference and rethrows the same exception, so its type
        // and the added text both reach the caller.
        return GetLabel(label, 0);
    } catch (MdbException_t& error) {
        error.AppendToWhat(impl::Reason("mpl::Map_t::PostalCode\nPostalCodeId: ", number, "\n"));
        throw;
    }
}

std::wstring Map_t::EuroPostalCode(std::uint32_t finderRecord, std::uint16_t subEntry,
                                   geo::Position_t* position) const {
    // The engine fills bytes, so the room for gcLabelBufferSize wide characters is counted in
    // bytes.
    std::array<char, unt::gcLabelBufferSize * sizeof(wchar_t)> text{};
    unt::FinderEntry_t entry;
    // Unlike PostalCode(), this answers a failed read with an empty text and leaves the position
    // as it was.
    if (MDB_get_pcode_fndr_info(WorkArea(), finderRecord, subEntry, entry, text) != Status_t::Ok) {
        return {};
    }
    if (position != nullptr) {
        *position = ToPosition(entry.posn);
    }
    return unt::SystemTextIn(text);
}

std::uint32_t Map_t::GetStateLabelId(std::uint32_t number) const {
    return LabelOfPlace(*this, unt::PlaceKind_t::State, number);
}

std::uint32_t Map_t::GetCountryLabelId(std::uint32_t number) const {
    return LabelOfPlace(*this, unt::PlaceKind_t::Country, number);
}

std::wstring Map_t::StateName(std::uint32_t labelId, std::uint32_t options) const {
    // The options are compared as a whole and not bit by bit: the abbreviation is looked up only
    // for gcOnlySecondPart alone, and a combination with other options goes to GetLabel().
    return options == unt::lbl_option::gcOnlySecondPart ? GetLabelAbbrOrText(labelId)
                                                        : GetLabel(labelId, options);
}

auto Map_t::FindCities(const MdbCityCriteria_t& criteria) const
    -> Found_t<FoundMdbCity_t, MdbCitySearch_t, MdbCityCriteria_t> {
    return {*this, criteria, &Map_t::FindFirstCity, &Map_t::FindNextCity};
}

glo::AutoPtr<FoundMdbCity_t> Map_t::FindFirstCity(MdbCitySearch_t& search,
                                                  const MdbCityCriteria_t& criteria) const {
    criteria.PutInto(search, SortWorkArea());
    // The later steps get the search but not the criteria, so the typed text is kept here for
    // TakeCity to compare with.
    search.typedName = criteria.Name();
    Item_t<FoundMdbCity_t> city;
    // The engine call may stand among the arguments because search goes in by reference and is
    // read only inside TakeCity, after the call is done.
    TakeCity(
        city,
        MDB_splfnd_nrst_city(WorkArea(), criteria.Name(), true, unt::gcNone, unt::gcNone, search),
        search, *this);
    return city;
}

void Map_t::FindNextCity(Item_t<FoundMdbCity_t>& city, MdbCitySearch_t& search) const {
    TakeCity(city, MDB_splfnd_nxt_city(WorkArea(), search), search, *this);
}

// Bits 3 to 6 of the prefectures' flags tell of their sort keys.
bool Map_t::HasJpnAddressAlternateSearch() const {
    // One of these bits is enough. The flags are those of the prefecture section, yet the answer
    // also governs the searches for cities and housing areas.
    return unt::Bits(WorkArea().prefecture.flags, 3, 4) != 0;
}

unt::MDB_unpacked_prefecture_type Map_t::GetJpnPrefectureInfo(std::uint32_t number) const {
    unt::MDB_unpacked_prefecture_type prefecture;
    MdbCheck(MDB_get_prefecture_rec(WorkArea(), number, prefecture));
    return prefecture;
}

unt::MDB_unpacked_prefecture_city_type Map_t::GetJpnCityInfo(std::uint32_t number) const {
    unt::MDB_unpacked_prefecture_city_type city;
    MdbCheck(MDB_get_prefecture_city_rec(WorkArea(), number, city));
    return city;
}

unt::MDB_unpacked_housing_area_type Map_t::GetJpnHousingAreaInfo(std::uint32_t number) const {
    unt::MDB_unpacked_housing_area_type area;
    MdbCheck(MDB_get_housing_area_rec(WorkArea(), number, area));
    return area;
}

Addresses_t Map_t::FindJpnAddresses(const MdbJpnAddressCriteria_t& criteria) const {
    Addresses_t addresses;
    // The levels are tested from the top, and the first 0 decides. So {0, 7, 2} lists the whole
    // map, and {3, 0, 9} lists all of prefecture 3; the numbers below the 0 are ignored.
    if (criteria.prefecture == 0) {
        // Records count from 1, as 0 is the wildcard. The 64-bit counter can pass the largest
        // 32-bit number, so the loop would end even at that count.
        for (std::uint64_t prefecture = 1; prefecture <= WorkArea().prefecture.cnt; ++prefecture) {
            AddAddressesOfPrefecture(*this, prefecture, addresses);
        }
    } else if (criteria.city == 0) {
        AddAddressesOfPrefecture(*this, criteria.prefecture, addresses);
    } else if (criteria.housingArea == 0) {
        AddAddressesOfCity(*this, criteria.prefecture, criteria.city, addresses);
    } else {
        // Criteria without a 0 are already an address and are returned as they are, without a look
        // at the map.
        addresses.push_back(criteria);
    }
    return addresses;
}

auto Map_t::FindJpnPrefectures(const MdbJpnPrefectureCriteria_t& criteria) const
    -> Found_t<FoundMdbJpnPrefecture_t, MdbJpnPrefectureSearch_t, MdbJpnPrefectureCriteria_t> {
    return {*this, criteria, &Map_t::FindFirstJpnPrefecture, &Map_t::FindNextJpnPrefecture};
}

glo::AutoPtr<FoundMdbJpnPrefecture_t> Map_t::FindFirstJpnPrefecture(
    MdbJpnPrefectureSearch_t& search, const MdbJpnPrefectureCriteria_t& criteria) const {
    criteria.PutInto(search, SortWorkArea());
    // The step needs a statement of its own. TakeJapanese takes pref_idx by value, and the order
    // in which arguments are evaluated is not fixed, so a nested call could pass the index from
    // before the step.
    const Status_t status = MDB_splfnd_nrst_prefecture(WorkArea(), criteria.Name(), search,
                                                       HasJpnAddressAlternateSearch());
    Item_t<FoundMdbJpnPrefecture_t> place;
    TakeJapanese(place, status, search, search.pref_idx, *this, WorkArea().prefecture);
    return place;
}

void Map_t::FindNextJpnPrefecture(Item_t<FoundMdbJpnPrefecture_t>& place,
                                  MdbJpnPrefectureSearch_t& search) const {
    const Status_t status = MDB_splfnd_nxt_prefecture(WorkArea(), search);
    TakeJapanese(place, status, search, search.pref_idx, *this, WorkArea().prefecture);
}

auto Map_t::FindJpnCities(const MdbJpnCityCriteria_t& criteria) const
    -> Found_t<FoundMdbJpnCity_t, MdbJpnCitySearch_t, MdbJpnCityCriteria_t> {
    return {*this, criteria, &Map_t::FindFirstJpnCity, &Map_t::FindNextJpnCity};
}

glo::AutoPtr<FoundMdbJpnCity_t> Map_t::FindFirstJpnCity(
    MdbJpnCitySearch_t& search, const MdbJpnCityCriteria_t& criteria) const {
    criteria.PutInto(search, SortWorkArea());
    // The parent has to be in the search before the first step; later steps find it there, as they
    // do not get the criteria.
    search.parent_idx = criteria.parent;
    const Status_t status = MDB_splfnd_nrst_prefecture_city(WorkArea(), criteria.Name(), search,
                                                            HasJpnAddressAlternateSearch());
    Item_t<FoundMdbJpnCity_t> place;
    // The table tells GetJapaneseNames where cur_idx belongs, so it must be the one that was
    // searched: pref_city here, housing_area for the level below.
    TakeJapanese(place, status, search, search.cur_idx, *this, WorkArea().pref_city);
    return place;
}

void Map_t::FindNextJpnCity(Item_t<FoundMdbJpnCity_t>& place, MdbJpnCitySearch_t& search) const {
    const Status_t status = MDB_splfnd_nxt_prefecture_city(WorkArea(), search);
    TakeJapanese(place, status, search, search.cur_idx, *this, WorkArea().pref_city);
}

auto Map_t::FindJpnHousingAreas(const MdbJpnHousingAreaCriteria_t& criteria) const
    -> Found_t<FoundMdbJpnHousingArea_t, MdbJpnHousingAreaSearch_t, MdbJpnHousingAreaCriteria_t> {
    return {*this, criteria, &Map_t::FindFirstJpnHousingArea, &Map_t::FindNextJpnHousingArea};
}

glo::AutoPtr<FoundMdbJpnHousingArea_t> Map_t::FindFirstJpnHousingArea(
    MdbJpnHousingAreaSearch_t& search, const MdbJpnHousingAreaCriteria_t& criteria) const {
    criteria.PutInto(search, SortWorkArea());
    search.parent_idx = criteria.parent;
    const Status_t status = MDB_splfnd_nrst_housing_area(WorkArea(), criteria.Name(), search,
                                                         HasJpnAddressAlternateSearch());
    Item_t<FoundMdbJpnHousingArea_t> place;
    TakeJapanese(place, status, search, search.cur_idx, *this, WorkArea().housing_area);
    return place;
}

void Map_t::FindNextJpnHousingArea(Item_t<FoundMdbJpnHousingArea_t>& place,
                                   MdbJpnHousingAreaSearch_t& search) const {
    // As in the first step, the status is taken before cur_idx is read for the result.
    const Status_t status = MDB_splfnd_nxt_housing_area(WorkArea(), search);
    TakeJapanese(place, status, search, search.cur_idx, *this, WorkArea().housing_area);
}

}  // namespace mpl

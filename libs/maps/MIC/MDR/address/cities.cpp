/*
 * Writes the city table of the new index and gathers, for each state and country spelling, the new
 * numbers of the cities to list under it. CityPacker_t takes the kept records one at a time:
 * CityRegions_t tells what each lies in, and a comparison with the record before decides whether
 * another city begins. As only neighbours are compared, the records of one city must follow each
 * other. The names of the regions and the street lists must be complete beforehand, since their
 * new numbers decide what is written here.
 */
#include "MIC/MDR/address/cities.h"

#include <unordered_map>

#include "UNT/index/file/duplicates.h"
#include "UNT/index/places/places.h"

namespace mdr {
namespace {

constexpr unsigned cAcceleratorKey = 2;

struct NewCity_t {
    std::uint32_t map = 0, in_map = 0, label = 0, street = 0;
};

RecordForm_t<NewCity_t> FormOf(const Trim_t& trim, const KeptRecords_t& cities,
                               const KeptRecords_t& streets) {
    using namespace unt::city_flag;
    const unt::Table_t& source = trim.source.cities;
    const unsigned numberSize = NumberInMapSize(source);
    const bool hasStreets = HasFlag(source, gcStreetList) && !streets.empty();
    // With no street lists to point to, the column gets a width of 0 bits; otherwise it can hold
    // the larger of the two record counts.
    const unsigned streetSize =
        hasStreets ? unt::BytesFor(std::max(cities.size(), streets.size())) : 0;
    // The size of the number in the map is flagged less one: 1 byte gives 0, 2 bytes give 1.
    return RecordForm_t<NewCity_t>({
        {8 * trim.maps.Width(), &NewCity_t::map},
        {8 * numberSize, &NewCity_t::in_map, numberSize - 1},
        {24, &NewCity_t::label, gcGroupBits},
        {8 * streetSize, &NewCity_t::street, gcStreetList},
    });
}

// What a city lies in, by new spellings. A region without any is told apart by its names.
struct Containers_t {
    std::uint32_t state = 0, country = 0;
    // Stays 0 while a state or country spelling is known, so that it takes no part in the
    // comparison then.
    std::uint32_t names = 0;

    friend bool operator==(const Containers_t&, const Containers_t&) = default;
};

// Finds that for each region of each map once.
class CityRegions_t {
public:
    CityRegions_t(Source_t& source, const RegionNames_t& states, const RegionNames_t& countries)
        : mSource(source), mStates(states), mCountries(countries) {}

    const Containers_t& Of(const unt::MDB_mdr_ucity_type& city) {
        const std::uint32_t region = RegionOf(city);
        // The map fills the upper half of the key, as region numbers are only unique within a map.
        // Region 0 keeps the all-zero entry, so cities without a region are told apart by name
        // alone.
        const auto [known, isNew] = mKnown.try_emplace(std::uint64_t{city.map_rnum} << 32 | region);
        if (isNew && region != 0) {
            known->second = Find(city.map_rnum, region);
        }
        return known->second;
    }

private:
    // An index may leave it to the map.
    std::uint32_t RegionOf(const unt::MDB_mdr_ucity_type& city) {
        if (HasFlag(mSource.cities, unt::city_flag::gcRegion)) {
            return city.region;
        }
        // The lookup fills the record while the map is at hand, and the region comes back in its
        // city_flags.
        unt::mdb_csc_rec_type record{.csc_rnum = city.city_ndx, .csc_kind = unt::PlaceKind_t::City};
        Check(WithMap(mSource, city.map_rnum, [&](const unt::MDB_work_area_type& tile) {
            return mdb_csc_get_rec(tile, record);
        }));
        return record.city_flags;
    }

    // A country is looked up directly. A state first yields its own spelling and the number of its
    // country in the same map, which then leads to the spelling of the country.
    Containers_t Find(std::uint32_t map, std::uint32_t region) {
        const std::uint32_t number = unt::RegionIndex(region);
        Containers_t found;
        std::uint32_t country = number;
        if (!unt::IsCountry(region)) {
            const RegionNames_t::Region_t state = mStates.Find(map, number);
            found.state = state.spelling;
            country = state.country;
            // A state without a kept spelling has no country in mStates either, so the map itself
            // has to name it.
            if (state.spelling == 0) {
                Check(GetCountryOfState(mSource, map, number, country));
            }
        }
        found.country = mCountries.Find(map, country).spelling;
        if (found.state == 0 && found.country == 0) {
            found.names = NumberOfNames(map, region);
        }
        return found;
    }

    std::uint32_t NumberOfNames(std::uint32_t map, std::uint32_t region) {
        unt::Containers_t labels;
        std::string state, country;
        Check(GetRegionLabels(mSource, map, region, labels));
        Check(ReadName(mSource, labels.state, state));
        Check(ReadName(mSource, labels.country, country));
        // Numbers begin with 1, as 0 means that no names were needed. A pair seen before keeps its
        // number, so regions of two maps with the same names compare equal even if their numbers
        // differ.
        return mNames.try_emplace({state, country}, mNames.size() + 1).first->second;
    }

    Source_t& mSource;
    const RegionNames_t& mStates;
    const RegionNames_t& mCountries;
    std::unordered_map<std::uint64_t, Containers_t> mKnown;
    std::map<std::pair<std::string, std::string>, std::uint32_t> mNames;
};

// Whether a search of the source takes a city for the same as the one before it, although the two
// names are not stored as one. An index with start-of-group bits tells it by these.
bool IsTakenForSame(const Source_t& source, const unt::MDB_mdr_ucity_type& city,
                    const std::string& name, const std::string& nameBefore) {
    const bool beginsGroup =
        HasFlag(source.cities, unt::city_flag::gcGroupBits) && unt::BeginsGroup(city.lbl_ref);
    return !beginsGroup && AreAlike(source, name, nameBefore);
}

// Spellings count from 1 and lists from 0: spelling 3 goes to lists[2]. Spelling 0 means that the
// region has none, and the city is not listed there.
void AddTo(NumberLists_t& lists, std::uint32_t spelling, std::uint32_t city) {
    if (spelling != 0) {
        lists[spelling - 1].push_back(city);
    }
}

// Maps share a city when its name, its state and its country are the same. Their records follow
// each other, and only the first is listed by its state and country.
class CityPacker_t {
public:
    CityPacker_t(Trim_t& trim, const KeptRecords_t& cities, const PlaceLists_t& streets,
                 const RegionNames_t& states, const RegionNames_t& countries)
        : mTrim(trim),
          mStreets(streets),
          mRegions(trim.source, states, countries),
          mForm(FormOf(trim, cities, streets.Records())),
          mTable(trim.out),
          mKeys(trim.source, cAcceleratorKey, cities.size()),
          mLists{NumberLists_t(states.Spellings().size()),
                 NumberLists_t(countries.Spellings().size())} {}

    void Add(std::uint32_t number) {
        unt::MDB_mdr_ucity_type city;
        Check(MDB_mdr_get_city(mTrim.source, city, number));
        Check(!city.ndx_flag, L"only an index of the second version has postal codes as cities");
        // The count must grow before FollowsAnother, which knows the first record by a count of 1.
        // It is also the new number of this record, as used in the keys and lists below.
        ++mCount;
        const bool isOther = FollowsAnother(city);
        if (isOther) {
            mKeys.Add(mName, mCount);
            AddTo(mLists.of_states, mRegion.state, mCount);
            AddTo(mLists.of_countries, mRegion.country, mCount);
        }
        // Records of the same city in further maps are written too, but without the mark on their
        // label.
        mForm.Write({.map = mTrim.maps.Renumber(city.map_rnum),
                     .in_map = city.city_ndx,
                     .label = MarkedLabel(city.lbl_ref, isOther),
                     .street = mStreets.Find(city.city_rnum)},
                    mTable);
    }

    // To be called once, after the last Add: the lists are moved out, and the accelerator needs
    // all keys. Its number is put into the flags above those of the form.
    RegionCities_t Finish() {
        const std::uint32_t accelerator = mTrim.accelerators.Add(mKeys.Table());
        mTrim.index.cities =
            mTable.Finish(mForm.Bytes(), mForm.Flags() | accelerator << gcAcceleratorBit);
        return std::move(mLists);
    }

private:
    // Whether the record before this one, whose place it takes, was not of the same city.
    bool FollowsAnother(const unt::MDB_mdr_ucity_type& city) {
        // Replaces the remembered region, label and name as it compares, so it must run exactly
        // once for each record. Add relies on mName and mRegion being those of the current city
        // afterwards.
        const Containers_t lastRegion = std::exchange(mRegion, mRegions.Of(city));
        const bool hasOtherLabel = city.mdr_lbl != std::exchange(mLabel, city.mdr_lbl);
        const std::string lastName = mName;
        // An unchanged label means an unchanged name, which saves reading it again.
        if (hasOtherLabel) {
            Check(ReadName(mTrim.source, city, mName));
        }
        return mCount == 1 || mRegion != lastRegion ||
               (hasOtherLabel && !IsTakenForSame(mTrim.source, city, mName, lastName));
    }

    Trim_t& mTrim;
    const PlaceLists_t& mStreets;
    CityRegions_t mRegions;
    RecordForm_t<NewCity_t> mForm;
    TableWriter_t mTable;
    AcceleratorEntries_t mKeys;
    RegionCities_t mLists;

    // Of the last record.
    std::uint32_t mCount = 0;
    std::uint32_t mLabel = unt::gcNone;
    std::string mName;
    Containers_t mRegion;
};

}  // namespace

PlaceLists_t ListCityStreets(const Trim_t& trim, const KeptRecords_t& cities) {
    std::vector<std::uint32_t> starts;
    cities.ForEach([&](std::uint32_t number) {
        unt::MDB_mdr_ucity_type city;
        Check(MDB_mdr_get_city(trim.source, city, number));
        // Neighbouring cities may share one street list: starts 40, 40, 57 become 40, 57. Only
        // repeats in a row are dropped.
        if (starts.empty() || starts.back() != city.city_rnum) {
            starts.push_back(city.city_rnum);
        }
    });
    return {trim.maps.fetch_rnums(trim.source, RecordKind_t::CityStreets), std::move(starts)};
}

RegionCities_t pack_addr_city_tbl(Trim_t& trim, const KeptRecords_t& cities,
                                  const PlaceLists_t& streets, const RegionNames_t& states,
                                  const RegionNames_t& countries) {
    // Cities are told apart and sorted into the accelerator by name, so labels are required as
    // soon as one city is kept.
    if (!cities.empty() && !HasFlag(trim.source.cities, unt::city_flag::gcLabel)) {
        throw Assert_t(__FILE__, __LINE__, L"the index does not hold the names of its cities");
    }
    CityPacker_t packer(trim, cities, streets, states, countries);
    cities.ForEach([&](std::uint32_t number) { packer.Add(number); });
    return packer.Finish();
}

}  // namespace mdr

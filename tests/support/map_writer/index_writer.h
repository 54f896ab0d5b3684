#pragma once

#include <array>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "support/map_writer/index_names.h"

// What the sources of the search index share. Each adds the tables of its topic.
namespace map_writer {

using Records_t = std::vector<std::string>;

inline bool Any(std::int64_t flags, std::int64_t mask) {
    return (flags & mask) != 0;
}

inline std::string Joined(const Records_t& records) {
    std::string bytes;
    for (const std::string& record : records) {
        bytes += record;
    }
    return bytes;
}

// The block of cities' streets, which need not be a table of records.
inline constexpr std::size_t gcCityStreetsAt = 286;

inline constexpr char gcNoAliases[] = "version 1 has neither aliases nor zones";

// Lists that follow each other in one table.
class Slices_t {
public:
    // Adds a list, and gives where it begins; 0 for an empty one.
    std::size_t Add(const std::vector<int>& list) {
        entries.insert(entries.end(), list.begin(), list.end());
        return list.empty() ? 0 : entries.size() - list.size() + 1;
    }

    std::vector<int> entries;
};

// The tables of which each map lists its records, in the order of the lists.
enum Listed_t {
    Features,
    FeatureGroups,
    Streets,
    Cities,
    Codes,
    CityStreets,
    StateStreets,
    CountryStreets,
    Finders,
    gcListedKinds
};

// Each table is written as its flags say. The recipe's words choose them, and options may set them
// outright.
class IndexWriter_t {
public:
    IndexWriter_t(const Recipe_t& recipe, const Group_t& index);

    std::string Bytes() const { return mFile.Bytes(); }

private:
    // What the spellings of states or of countries say of their streets.
    struct RegionStreets_t {
        Slices_t slices;
        std::map<int, std::size_t> starts, acceleratorAt;  // by spelling
        int blockFormat = 0;
    };

    // Where the slices of each spelling begin, and the sizes of the fields for it.
    struct SpellingLists_t {
        struct Starts_t {
            std::size_t inMaps, cities, states, finders;
        };
        std::vector<Starts_t> starts;
        int inMapsSize = 0;
        std::size_t citySize = 0, stateSize = 0;
    };

    struct Listing_t {
        int count = 0;
        std::map<int, std::vector<int>> ofMaps;
    };

    // index.cpp
    void OmitTablesOfVersion();
    bool Omits(const std::string& table) const { return mOmitted.contains(table); }
    std::int64_t Flags(const std::string& table, std::int64_t otherwise) const {
        return mIndex.Value(table + "-flags", otherwise);
    }
    std::string Map(const Named_t& name) const {
        return Number(name.map, WidthFor(mNames.maps.size()));
    }
    std::string Label(const std::string& text, bool isThere = true) const {
        return isThere ? Number(mLabels.at(text), mLabelSize) : "";
    }
    // The spellings that cities and postal codes refer to.
    const std::vector<Spelling_t>& Regions() const {
        return mNames.HasStates() ? mNames.states : mNames.countries;
    }
    void AddTable(const std::string& table, const Records_t& records, std::int64_t flags = 0);
    void AddPacked(const std::string& table, const Bits_t& bits, std::size_t count, int width,
                   int flags);
    std::size_t AddList(const std::string& table, const Slices_t& list, std::size_t highest);
    void AddFinderList(const std::string& table, const Slices_t& list);
    void AddLabels();

    // index_maps.cpp
    // The next record of that table belongs to the map.
    void ListInMap(Listed_t kind, int map) {
        mListed[kind].ofMaps[map].push_back(++mListed[kind].count);
    }
    std::vector<int> RecordsOf(int map, Listed_t kind) const;
    std::string ListsOf(int map) const;
    std::string ZoneListOf(int map) const;
    void AddMaps();

    // index_accelerators.cpp
    int KeySize() const { return mIndex.Value("accelerator", 0); }
    int AcceleratorFormat(int numberSize) const;
    std::string AcceleratorEntries(const std::vector<std::string>& names, std::size_t first,
                                   int numberSize) const;
    int AddAccelerator(const std::string& table);
    int AddFlatAccelerator(const std::vector<std::string>& names);
    void AddSparseKeys(const std::string& table, const std::vector<std::string>& names);

    // index_streets.cpp
    bool HasGroups() const { return mIndex.Has("groups") || mVersion == 2; }
    bool HasParts() const { return mIndex.Has("parts") || mVersion == 2; }
    bool Lists(const std::string& form) const {
        const bool isSaid = mIndex.Has("lists");
        return isSaid ? mIndex.Text("lists") == form : mVersion == 2 && form == "regions";
    }
    std::vector<std::string> Bodies(const Streets_t& list) const;
    void AddFullStreets(const Streets_t& list, Records_t& records) const;
    std::int64_t AddStreetRecords(const Streets_t& list, bool refers, Records_t& records) const;
    void ListInMaps(Listed_t kind, const Streets_t& list);
    void AddStreets();
    RegionStreets_t AddRegionStreets(const std::string& kind,
                                     const std::vector<Spelling_t>& spellings);
    std::map<int, std::size_t> AddCityStreets();
    void AddTokens();

    // index_places.cpp
    void AddCities();
    void AddRegionsOfMaps();
    SpellingLists_t AddSpellingLists(const std::string& kind,
                                     const std::vector<Spelling_t>& spellings);
    std::string LaterFields(const Spelling_t& spelling, int blockFormat, std::size_t firstFinder,
                            std::size_t firstStreet, int streetSize, bool hasFormat) const;
    void AddSpellings(const std::string& kind, const std::vector<Spelling_t>& spellings,
                      const RegionStreets_t& streets);
    void AddZones();
    void AddAddressFormats();
    std::string AddressFormat(const Line_t& place, bool isThere) const;

    // index_codes.cpp
    void AddCodes();
    void AddFinders();

    // index_features.cpp
    void AddFeatures();
    void AddFeatureClasses();
    void AddFeatureTypes();

    const Group_t& mIndex;
    int mVersion;  // 0: all that readers know, but no lists of a map's records
    IndexNames_t mNames;
    std::set<std::string> mOmitted;
    Subfile_t mFile;
    bool mHasLabels;
    std::map<std::string, std::size_t> mLabels;
    int mLabelSize = 3;
    std::vector<std::string> mAccelerators;
    RegionStreets_t mStateStreets, mCountryStreets;
    std::size_t mCityStreetsCount = 0, mCityStreetsSize = 0;
    int mZoneStreetsCount = 0;  // the first of those of countries
    std::array<Listing_t, gcListedKinds> mListed;
};

// The language of a name, and whether it is shown in any and is the base name.
std::string FormOf(const Named_t& name);

}  // namespace map_writer

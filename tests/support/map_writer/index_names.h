#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "support/map_writer/texts.h"

// What the tiles of a recipe name, sorted as their search index lists it. Numbers count from 1.
namespace map_writer {

// A name in one map.
struct Named_t {
    const Line_t* line = nullptr;
    std::string text;  // in the index's code page
    std::string key;   // by which it is sorted
    int map = 0;
    int number = 0;  // among the tile's lines of its kind
    int base = 0;    // the same, of its first name
    std::uint32_t tileLabel = 0;

    bool IsBase() const { return number == base; }
};

// Streets are numbers in IndexNames_t::streets, rising.
using Streets_t = std::vector<int>;

struct Spelling_t {
    bool IsZone() const { return inMaps.empty() || !members.empty(); }

    std::string text, key;
    std::vector<Named_t> inMaps = {};
    int base = 0;                   // its own number unless it is an alias
    std::vector<int> members = {};  // of a zone
    Streets_t streets = {};
    std::vector<int> cities = {}, states = {}, finders = {};
};

struct City_t : Named_t {
    int state = 0, country = 0;  // spellings
    int first = 0;               // of its duplicates
    int baseCity = 0;
    Streets_t streets = {};  // only the first has them
};

struct Street_t : Named_t {
    std::string body = {}, fullKey = {};
    int skip = 0;
    int prefixCode = 0, suffixCode = 0;
    std::vector<int> towns = {};  // of its tile
};

struct Finder_t : Named_t {
    int block = 0;  // from 0
    int subEntry = 0;
};

struct FinderBlock_t {
    int map = 0;
    std::size_t offset = 0;
    int region = 0;  // a state's spelling; in an index without states, a country's
};

class IndexNames_t {
public:
    IndexNames_t(const Recipe_t& recipe, const Group_t& index);

    std::string KeyOf(const std::string& text) const;
    // All lines of a kind, by map.
    std::vector<Named_t> Gather(const std::string& command) const;
    // Whether cities are listed by state, and not only by country.
    bool HasStates() const { return !states.empty() && !mIndex.Has("by-country"); }
    // The record of a tile's town.
    int CityOf(int map, int town) const { return mCityNumbers.at({map, town}); }

    std::vector<const Tile_t*> maps;  // by id
    std::vector<Spelling_t> countries, states;
    std::vector<City_t> cities;
    std::vector<Street_t> streets;
    std::vector<Named_t> codes, features;
    std::vector<Finder_t> finders;
    std::vector<FinderBlock_t> finderBlocks;

private:
    using InMap_t = std::pair<int, int>;  // a map, and a number of its tile

    Named_t NameOf(const Line_t& line, const std::string& name, int map) const;
    std::vector<Spelling_t> Spell(const std::string& command, const std::vector<Line_t>& zones,
                                  std::map<InMap_t, int>& numbers) const;
    std::pair<int, int> RegionsOf(const Named_t& place) const;
    void ListRegions();
    std::vector<Spelling_t*> CountriesAround(int country);
    void ListCities();
    void AddStreet(const Named_t& name, const std::string& towns);
    void SortStreets();
    void ListStreets();
    void ListFinders();

    const Group_t& mIndex;
    std::optional<std::map<char, char>> mWeights;
    std::vector<Labels_t> mLabels;
    std::map<InMap_t, int> mCountryNumbers, mStateNumbers, mCityNumbers;
    std::map<InMap_t, int> mCountriesOfStates;
};

}  // namespace map_writer

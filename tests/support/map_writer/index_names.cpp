/*
 * Gathers the names of all maps of a recipe, sorts them and gives them the numbers by which the
 * tables of the index refer to each other. The constructor orders the maps and then lists regions,
 * cities, streets and finders, in that order because each step looks up numbers from the ones
 * before. Names start with numbers that count within their map, and member maps keyed by map and
 * number lead from these to the sorted ones. Numbers count from 1 and 0 means none, which explains
 * the many subtractions of 1. Sorted lists must not be reordered later, as others hold positions
 * in them.
 */
#include "support/map_writer/index_names.h"

#include <algorithm>
#include <iterator>
#include <sstream>
#include <tuple>

#include "support/map_writer/places.h"

namespace map_writer {
namespace {

// The parts before, between and behind the marks of the short form.
struct NameParts_t {
    explicit NameParts_t(const std::string& text) {
        // Without an opening mark the search answers npos, and adding 1 wraps it to 0, so the
        // prefix is empty. The marks themselves stay with the prefix and the suffix: "N", 0x1E,
        // "Main", 0x1F, "St" has the body "Main".
        const std::size_t start = text.find_first_of("\x1B\x1E") + 1;
        const std::size_t end = std::min(text.find_first_of("\x1C\x1F"), text.size());
        prefix = text.substr(0, start);
        body = text.substr(start, end - start);
        suffix = text.substr(end);
    }

    // Two of the marks vanish and the other two become spaces, so the example above reads "N Main
    // St".
    std::string Full() const {
        std::string full = prefix + body + suffix;
        std::erase_if(full, [](char c) { return c == '\x1B' || c == '\x1C'; });
        std::ranges::replace_if(
            full, [](char c) { return c == '\x1E' || c == '\x1F'; }, ' ');
        return full;
    }

    std::string prefix, body, suffix;
};

// Whatever is not a digit separates numbers, and zeros are dropped as they name no town: "3,5 0"
// gives 3 and 5.
std::vector<int> NumbersIn(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c < '0' || c > '9'; }, ' ');
    std::istringstream words(text);
    std::vector<int> numbers(std::istream_iterator<int>(words), {});
    std::erase(numbers, 0);
    return numbers;
}

// Compares just with the last number, so callers must add in rising order; a repeat that comes
// later would stay in.
void AddOnce(std::vector<int>& rising, int number) {
    if (rising.empty() || rising.back() != number) {
        rising.push_back(number);
    }
}

int CodeOf(std::vector<std::string>& seen, const std::string& part) {
    const int code = std::ranges::find(seen, part) - seen.begin();
    // Grows the list only for a new part, whose code is then its old size. The parts "", "N " and
    // "" get 0, 1 and 0.
    seen.resize(std::max<std::size_t>(seen.size(), code + 1), part);
    return code;
}

}  // namespace

IndexNames_t::IndexNames_t(const Recipe_t& recipe, const Group_t& index) : mIndex(index) {
    for (const Line_t& sort : recipe.sortFiles) {
        if (sort.Word(0) == index.Word(0)) {
            std::istringstream order(InCodePage(sort.Text("order"), sort));
            // The space sorts before the rest. Characters of one group share a weight, so the
            // order "aA bB" gives 2 to both forms of a and 3 to both of b.
            mWeights.emplace()[' '] = 1;
            char weight = 2;
            for (std::string group; order >> group; ++weight) {
                for (const char c : group) {
                    (*mWeights)[c] = weight;
                }
            }
        }
    }
    for (const Tile_t& tile : recipe.tiles) {
        maps.push_back(&tile);
    }
    // From here on a map's number is its position in this order plus 1. Maps with equal ids keep
    // the order of the recipe.
    std::ranges::stable_sort(maps, {}, [](const Tile_t* tile) { return tile->Value("id", 1); });
    for (const Tile_t* tile : maps) {
        // Follows the sorted maps, since NameOf takes a map's labels by its number.
        mLabels.emplace_back(*tile);
    }
    // Cities need the regions, streets need the cities, and finders need the regions.
    ListRegions();
    ListCities();
    ListStreets();
    ListFinders();
    codes = Gather("code");
    features = Gather("feature");
    std::ranges::stable_sort(codes, {}, &Named_t::key);
    std::ranges::stable_sort(features, {}, &Named_t::key);
}

std::string IndexNames_t::KeyOf(const std::string& text) const {
    if (!mWeights) {
        return text;
    }
    std::string key;
    for (const char c : text) {
        // Characters without a weight drop out, so names that differ only in these get the same
        // key.
        if (const auto weight = mWeights->find(c); weight != mWeights->end()) {
            key += weight->second;
        }
    }
    return key;
}

// Numbers count the lines of this command within one map and start again at 1 in the next. An
// alias gets a number of its own, but shares the base of the last line that is no alias.
std::vector<Named_t> IndexNames_t::Gather(const std::string& command) const {
    std::vector<Named_t> names;
    for (int map = 1; map <= std::ssize(maps); ++map) {
        int number = 0;
        int base = 0;
        for (const Line_t& line : maps[map - 1]->places.items) {
            if (line.command == command) {
                Named_t& name = names.emplace_back(NameOf(line, line.Word(0), map));
                name.number = ++number;
                name.base = base = line.Has("alias") ? base : number;
            }
        }
    }
    return names;
}

Named_t IndexNames_t::NameOf(const Line_t& line, const std::string& name, int map) const {
    const std::string text = InCodePage(name, mIndex);
    // Labels are looked up by the name as the recipe has it, not by its form in the code page. The
    // number and the base stay 0 here; Gather fills them in.
    const auto& labels = mLabels[map - 1].references;
    return {&line, text, KeyOf(text), map, 0, 0, labels.contains(name) ? labels.at(name) : 0};
}

// `numbers` gets the spelling of the first name of each line.
std::vector<Spelling_t> IndexNames_t::Spell(const std::string& command,
                                            const std::vector<Line_t>& zones,
                                            std::map<InMap_t, int>& numbers) const {
    // The map both merges names with equal keys, from whichever tile, and puts the spellings in
    // order. The first name met gives the text.
    std::map<std::string, Spelling_t> byKey;
    for (const Named_t& name : Gather(command)) {
        byKey.try_emplace(name.key, Spelling_t{name.text, name.key})
            .first->second.inMaps.push_back(name);
    }
    // Zones come after the names of the maps, so a name that is there already keeps its text.
    for (const Line_t& zone : zones) {
        const std::string text = InCodePage(zone.Word(0), mIndex);
        byKey.try_emplace(KeyOf(text), Spelling_t{text, KeyOf(text)});
    }
    std::vector<Spelling_t> spellings;
    for (const auto& [key, spelling] : byKey) {
        spellings.push_back(spelling);
        spellings.back().base = spellings.size();
        for (const Named_t& name : spelling.inMaps) {
            numbers[{name.map, name.number}] = spellings.size();
        }
    }
    for (Spelling_t& spelling : spellings) {
        for (const Named_t& name : spelling.inMaps) {
            spelling.base = numbers[{name.map, name.number}] = numbers.at({name.map, name.base});
        }
    }
    return spellings;
}

// The spellings of the state and the country that a line names; 0 for none.
std::pair<int, int> IndexNames_t::RegionsOf(const Named_t& place) const {
    // A place in a state takes its country from the state, and its own `nation` is not read. Both
    // numbers are local to the map until the last step turns them into spellings.
    const InMap_t state{place.map, place.line->Value("state", 0)};
    const int country =
        state.second != 0 ? mCountriesOfStates.at(state) : place.line->Value("nation", 0);
    return {state.second != 0 ? mStateNumbers.at(state) : 0,
            country != 0 ? mCountryNumbers.at({place.map, country}) : 0};
}

void IndexNames_t::ListRegions() {
    const std::vector<Line_t> zones = mIndex.All("zone");
    countries = Spell("nation", zones, mCountryNumbers);
    states = Spell("state", {}, mStateNumbers);
    const auto spellingOf = [&](const std::string& name) {
        const auto found =
            std::ranges::find(countries, KeyOf(InCodePage(name, mIndex)), &Spelling_t::key);
        Require(found != countries.end(), "no such nation: " + name);
        return found;
    };
    for (const Line_t& zone : zones) {
        // The first word is the zone and the rest are its members. Members are kept by their base,
        // so naming an alias counts for the country itself.
        for (std::size_t i = 1; i < zone.words.size(); ++i) {
            spellingOf(zone.Word(0))->members.push_back(spellingOf(zone.Word(i))->base);
        }
    }
    for (int number = 1; number <= std::ssize(states); ++number) {
        for (const Named_t& state : states[number - 1].inMaps) {
            const int country = state.line->Value("nation", 0);
            // Stored even if it is 0, as RegionsOf expects an entry for every state.
            mCountriesOfStates[{state.map, state.number}] = country;
            if (country != 0) {
                AddOnce(countries[mCountryNumbers.at({state.map, country}) - 1].states, number);
            }
        }
    }
}

// A country's own spelling, and those of its zones.
std::vector<Spelling_t*> IndexNames_t::CountriesAround(int country) {
    // Country 0 matches nothing and gives an empty list. A zone counts only if it names the
    // country directly; zones of zones are not followed. The pointers hold as long as `countries`
    // does not grow.
    std::vector<Spelling_t*> around;
    for (Spelling_t& other : countries) {
        if (&other - countries.data() + 1 == country ||
            std::ranges::count(other.members, country) != 0) {
            around.push_back(&other);
        }
    }
    return around;
}

void IndexNames_t::ListCities() {
    for (const Named_t& town : Gather("town")) {
        const auto [state, country] = RegionsOf(town);
        cities.push_back({town, state, country});
    }
    const auto place = [](const City_t& c) { return std::tie(c.key, c.state, c.country); };
    std::ranges::stable_sort(cities, {}, place);
    for (int number = 1; number <= std::ssize(cities); ++number) {
        City_t& city = cities[number - 1];
        const bool isFirst = number == 1 || place(cities[number - 2]) != place(city);
        // Cities with equal key, state and country are one place seen by several maps, and share
        // the number of the first. If they stand at 4 and 5, both have 4 as `first`, which AddOnce
        // then lists once.
        city.first = isFirst ? number : cities[number - 2].first;
        mCityNumbers[{city.map, city.number}] = number;
        if (city.state != 0) {
            AddOnce(states[city.state - 1].cities, city.first);
        }
        for (Spelling_t* const country : CountriesAround(city.country)) {
            AddOnce(country->cities, city.first);
        }
    }
    // Waits until every city has its number and its `first`, because a base may sort behind its
    // aliases.
    for (City_t& city : cities) {
        city.baseCity = cities[CityOf(city.map, city.base) - 1].first;
    }
}

void IndexNames_t::AddStreet(const Named_t& name, const std::string& towns) {
    const NameParts_t parts(name.text);
    Street_t& street = streets.emplace_back(Street_t{name});
    // Skipped characters do not count for the main order: "Rue Basse" with a skip of 4 sorts as
    // "Basse". They still count in the full key, which decides between equal bodies.
    street.skip = name.line->Value("skip", 0);
    street.body = parts.body.substr(street.skip);
    street.key = KeyOf(street.body);
    street.fullKey = KeyOf(parts.Full());
    street.towns = NumbersIn(towns);
}

// A name is listed once for each map.
void IndexNames_t::SortStreets() {
    const auto order = [](const Street_t& s) {
        return std::tie(s.key, s.fullKey, s.text, s.skip, s.map);
    };
    std::ranges::sort(streets, {}, order);
    std::vector<Street_t> merged;
    std::vector<std::string> prefixes, suffixes;
    for (Street_t& street : streets) {
        // The same street in the same map, often from several roads, becomes one entry with the
        // towns of all. Towns may repeat in it; AddOnce drops the repeats in ListStreets.
        if (!merged.empty() && order(merged.back()) == order(street)) {
            std::ranges::copy(street.towns, std::back_inserter(merged.back().towns));
            continue;
        }
        // Codes for prefixes and suffixes start again at 0 with each new key, so they tell apart
        // just the streets that share one.
        if (!merged.empty() && merged.back().key != street.key) {
            prefixes = suffixes = {};
        }
        const NameParts_t parts(street.text);
        // The skipped characters belong to the prefix here, as they are missing from the body.
        street.prefixCode = CodeOf(prefixes, parts.prefix + parts.body.substr(0, street.skip));
        street.suffixCode = CodeOf(suffixes, parts.suffix);
        merged.push_back(std::move(street));
    }
    streets = std::move(merged);
}

void IndexNames_t::ListStreets() {
    for (const Named_t& street : Gather("street")) {
        AddStreet(street, street.line->Text("town"));
    }
    for (int map = 1; map <= std::ssize(maps); ++map) {
        for (const Line_t& road : maps[map - 1]->roads) {
            // Each label of a road is a street name of its own, with all towns of the road.
            for (const std::string& label : road.Labels()) {
                if (!label.empty()) {
                    AddStreet(NameOf(road, label, map),
                              road.Text("towns") + " " + road.Text("town"));
                }
            }
        }
    }
    SortStreets();
    // Runs after the sort, when the numbers are final, and in rising order, as AddOnce needs.
    for (int number = 1; number <= std::ssize(streets); ++number) {
        for (const int town : streets[number - 1].towns) {
            // Goes from the town's city to its base and from there to the first of equal cities,
            // so the streets of an alias gather at one entry.
            City_t& city = cities[cities[CityOf(streets[number - 1].map, town) - 1].baseCity - 1];
            AddOnce(city.streets, number);
            if (city.state != 0) {
                AddOnce(states[city.state - 1].streets, number);
            }
            for (Spelling_t* const country : CountriesAround(city.country)) {
                AddOnce(country->streets, number);
            }
        }
    }
}

void IndexNames_t::ListFinders() {
    const std::vector<Named_t> records = Gather("finder");
    std::size_t offset = 0;
    for (const Named_t& record : records) {
        const Tile_t& tile = *maps[record.map - 1];
        const auto [state, country] = RegionsOf(record);
        // Places of records are relative to their map. Records of 10, 6 and 8 bytes begin at 0, 10
        // and 16; the size added is that of the record before, hence the 2 taken from a number
        // that counts from 1.
        offset = record.number == 1 ? 0 : offset + FinderRecords(tile)[record.number - 2].size();
        const std::string code =
            tile.places.All("code").at(record.line->Value("code", 1) - 1).Word(0);
        // Each word of the line is appended to the postal code and becomes a finder. The block is
        // numbered from 0, before it is added below, and blocks are not sorted, so the number
        // stays valid when the finders are.
        for (int sub = 0; sub < std::ssize(record.line->words); ++sub) {
            finders.push_back({NameOf(*record.line, code + record.line->Word(sub), record.map),
                               static_cast<int>(finderBlocks.size()), sub});
        }
        finderBlocks.push_back({record.map, offset, HasStates() ? state : country});
    }
    std::ranges::stable_sort(finders, {}, &Named_t::key);
    // Numbers are given after the sort. Each occurs once here, so no check for repeats is needed.
    for (int number = 1; number <= std::ssize(finders); ++number) {
        const auto [state, country] = RegionsOf(finders[number - 1]);
        if (state != 0) {
            states[state - 1].finders.push_back(number);
        }
        if (country != 0) {
            countries[country - 1].finders.push_back(number);
        }
    }
}

}  // namespace map_writer

// Cities, states and countries.
#include <algorithm>

#include "support/map_writer/index_writer.h"
#include "support/map_writer/places.h"

namespace map_writer {

// Writes the cities, states and countries of a search index, and the lists their spellings lead
// to. AddCities first has the cities' streets written, since each city record stores where its
// streets begin and the width of that field follows from their number or size. AddSpellings takes
// the region streets as finished input and calls AddSpellingLists before it builds a record,
// because that fixes both the starts and the widths. A record's number is its place in its table,
// counted from 1, so records must keep the order of the names they come from.
void IndexWriter_t::AddCities() {
    Require(!Lists("blocks") || HasGroups(), "blocks need groups");
    std::map<int, std::size_t> starts = AddCityStreets();
    const bool hasFormats = mVersion == 2 && !mIndex.All("format").empty();
    // Version 2 adds bits 9, 10 and 12 to the defaults. The records below are laid out by the
    // flags that come back, not by the defaults passed in, so both sides stay in step.
    const std::int64_t flags =
        Flags("city", (mVersion == 1 ? 0x5 : 0x1605) | mHasLabels << 3 | HasGroups() << 4 |
                          (Lists("blocks") ? 0x800 : 0x100) | hasFormats << 13);
    // The low two bits hold the size less one: both defaults have 1 there, for two bytes.
    const int indexSize = (flags & 3) + 1;
    // With lists of records the field holds a first street or, for an alias, the number of its
    // base city, so it must fit the larger of the two counts. With blocks it holds a byte position
    // instead. The counts are set by AddCityStreets, which must have run.
    const int streetsSize = Any(flags, 0x100)
                                ? WidthFor(std::max(mNames.cities.size(), mCityStreetsCount))
                                : Any(flags, 0x800) * WidthFor(mCityStreetsSize);
    Records_t records;
    std::vector<std::string> names;
    for (const City_t& city : mNames.cities) {
        Require(mVersion != 1 || city.IsBase(), gcNoAliases);
        // Compared before the record is added, so size plus 1 is this city's own number. True for
        // the first of a run of duplicates.
        const bool isFirst = city.first == std::ssize(records) + 1;
        // The top bit of the field tells a postal number from a city's number in its tile. With
        // two bytes, postal 5 becomes 0x8005. Without one, an alias gives the number of its first
        // name.
        const std::int64_t postalBit = std::int64_t{city.line->Has("postal")}
                                       << (8 * indexSize - 1);
        const std::int64_t inMap = city.line->Value("postal", city.base) | postalBit;
        // A width multiplied by Any is 0 when the flag is off, which drops the field. Duplicates
        // share the streets of their first city, hence the look-up by `first`; if the street lists
        // are omitted, the look-up yields 0.
        records.push_back(Map(city) + Number(inMap, indexSize) +
                          Number(city.tileLabel | (Any(flags, 0x10) && isFirst) << 23, 3) +
                          Number(RegionOf(*city.line), 2 * Any(flags, 4)) +
                          Label(city.text, Any(flags, 8)) +
                          Number(city.IsBase() ? starts[city.first] : city.baseCity, streetsSize) +
                          Number(mNames.HasStates() ? city.state : city.country,
                                 Any(flags, 0x400) * WidthFor(Regions().size())) +
                          (Any(flags, 0x1000) ? FormOf(city) : "") +
                          AddressFormat(*city.line, Any(flags, 0x2000)));
        names.push_back(city.text);
        ListInMap(Cities, city.map);
    }
    AddTable("cities", records, flags | AddFlatAccelerator(names) << 5);
}

// One record for each name in each map, numbered as in its tile; spellings are not merged here. A
// state without a nation gets 0.
void IndexWriter_t::AddRegionsOfMaps() {
    Records_t countries, states;
    for (const Named_t& country : mNames.Gather("nation")) {
        countries.push_back(Map(country) + Number(country.number, 2) + Label(country.text));
    }
    for (const Named_t& state : mNames.Gather("state")) {
        states.push_back(Map(state) + Number(state.number, 2) +
                         Number(state.line->Value("nation", 0), 2) + Label(state.text));
    }
    if (mHasLabels) {
        AddTable("countries", countries);
        AddTable("states", states);
    }
}

// What spellings lead to, but for their streets.
IndexWriter_t::SpellingLists_t IndexWriter_t::AddSpellingLists(
    const std::string& kind, const std::vector<Spelling_t>& spellings) {
    const bool isCountry = kind == "country";
    SpellingLists_t lists;
    Records_t inMaps;
    Slices_t cities, states, finders;
    for (const Spelling_t& spelling : spellings) {
        // Taken before this spelling's names are added, so it is the number of the first of them.
        // With two names and then one, the starts are 1 and 3; a spelling without names gets the
        // start of the next one.
        lists.starts.push_back({inMaps.size() + 1, cities.Add(spelling.cities),
                                states.Add(spelling.states), finders.Add(spelling.finders)});
        for (const Named_t& name : spelling.inMaps) {
            inMaps.push_back(Map(name) + Number(name.number, 2) +
                             Number(name.line->Value("nation", 0), isCountry ? 0 : 2) +
                             Number(name.tileLabel, 3));
        }
    }
    AddTable(kind + "-maps", inMaps);
    AddFinderList(kind + "-finders", finders);
    lists.inMapsSize = WidthFor(inMaps.size());
    lists.citySize = AddList(kind + "-cities", cities, mNames.cities.size());
    // Only countries lead to states. The 0 for other kinds also serves as the width of the field,
    // and clears its flag.
    lists.stateSize = isCountry ? AddList("country-states", states, mNames.states.size()) : 0;
    return lists;
}

// Version 1 ends its spellings with the place in the accelerator. Behind it, `streetSize` is that
// of a zone's first street, which only countries have.
std::string IndexWriter_t::LaterFields(const Spelling_t& spelling, int blockFormat,
                                       std::size_t firstFinder, std::size_t firstStreet,
                                       int streetSize, bool hasFormat) const {
    // The first name in a map decides the form; a spelling in no map gets 0x80 instead. The last
    // byte is 1 with cities, 2 with finders and 3 with both.
    return Number(blockFormat, blockFormat != 0 ? 2 : 0) +
           (spelling.inMaps.empty() ? Number(0x80, 1) : FormOf(spelling.inMaps[0])) +
           Number(firstFinder, WidthFor(mNames.finders.size())) +
           Number(spelling.IsZone() ? firstStreet : 0, streetSize) +
           (hasFormat ? AddressFormat(*spelling.inMaps[0].line, true) : "") +
           Number(!spelling.cities.empty() + 2 * !spelling.finders.empty(), 1);
}

// The flags of countries have one more bit in the middle, for their lists of states.
void IndexWriter_t::AddSpellings(const std::string& kind, const std::vector<Spelling_t>& spellings,
                                 const RegionStreets_t& streets) {
    const bool isCountry = kind == "country", isShort = mVersion == 1;
    const bool hasFormats = mVersion == 2 && !isCountry && !mIndex.All("format").empty();
    const SpellingLists_t lists = AddSpellingLists(kind, spellings);
    const std::size_t streetCount = streets.slices.entries.size();
    // From version 2 on, the field can also hold the base of an alias, so it has to fit the number
    // of spellings too.
    const int streetSize = WidthFor(std::max(streetCount, isShort ? 0 : spellings.size()));
    const int acceleratorSize = streets.acceleratorAt.empty() ? 0 : 3;
    // Answers 0 for a spelling without an entry, as when its street lists are omitted.
    const auto startIn = [](const std::map<int, std::size_t>& map, int number) {
        return map.contains(number) ? map.at(number) : 0;
    };

    Records_t records;
    for (const Spelling_t& spelling : spellings) {
        const int number = records.size() + 1;
        const bool isAlias = spelling.base != number;
        Require(!isShort || !(isAlias || spelling.IsZone()), gcNoAliases);
        const std::size_t firstStreet = startIn(streets.starts, number);
        const SpellingLists_t::Starts_t& start = lists.starts[number - 1];
        // The streets field has three uses: the base of an alias, 0 for a zone, or the first
        // street. A zone's own first street follows in LaterFields, where the width is 0 for
        // states.
        records.push_back(
            Number(start.inMaps, lists.inMapsSize) + Label(spelling.text, mHasLabels) +
            Number(isAlias             ? spelling.base
                   : spelling.IsZone() ? 0
                                       : firstStreet,
                   streetSize) +
            Number(start.cities, lists.citySize) + Number(start.states, lists.stateSize) +
            Number(startIn(streets.acceleratorAt, number), acceleratorSize) +
            (isShort ? ""
                     : LaterFields(spelling, streets.blockFormat, start.finders, firstStreet,
                                   isCountry ? WidthFor(streetCount) : 0, hasFormats)));
    }
    const int laterFlags =
        isShort ? 0
                : (streets.blockFormat != 0) << 2 | 0x18 | (isCountry || hasFormats) << 5 | 1 << 6;
    // The two accelerator bits and the later flags move up by one for countries, whose bit 3 is
    // taken by the list of states. An accelerator size of 3 gives 0x18 for states and 0x30 for
    // countries.
    AddTable(kind + "-names", records,
             mHasLabels | 2 | (lists.citySize != 0) << 2 | (lists.stateSize != 0) << 3 |
                 (acceleratorSize | laterFlags) << (3 + isCountry));
}

// Writes pairs of a zone and a member: zone 5 with members 2 and 3 gives (5, 2) and (5, 3).
// Countries without members add nothing, and an alias is entered under its base.
void IndexWriter_t::AddZones() {
    const int size = WidthFor(mNames.countries.size());
    std::string records;
    for (const Spelling_t& zone : mNames.countries) {
        for (const int member : zone.members) {
            records += Number(zone.base, size) + Number(member, size);
        }
    }
    if (!Omits("country-names")) {
        mFile.Table(644, records, Number(2 * size, 4) + Number(3, 4));
    }
}

// Places refer to these by their order in the recipe, counted from 1, so the order must be kept.
void IndexWriter_t::AddAddressFormats() {
    std::string records;
    for (const Line_t& format : mIndex.All("format")) {
        records += Number(NumberOf(format.Word(0)), 8);
    }
    mFile.Table(624, records, Number(8, 4) + Number(3, 4));
}

// The only format of an index is not stored.
std::string IndexWriter_t::AddressFormat(const Line_t& place, bool isThere) const {
    // With one format the width is 0 and nothing is written. With more, a place that names none
    // refers to the first.
    const std::size_t count = mIndex.All("format").size();
    return Number(place.Value("format", 1), isThere && count > 1 ? WidthFor(count) : 0);
}

}  // namespace map_writer

// Each table is written as its flags say. The recipe's words choose them, and options may set them
// outright.
#include "support/map_writer/index.h"

#include <algorithm>
#include <bit>
#include <numeric>

#include "support/map_writer/places.h"

namespace map_writer {
namespace {

using Records_t = std::vector<std::string>;

// Where the header tells of each table, by the name that `omit=` has for it.
const std::map<std::string, std::size_t> cTableAt = {
    {"maps", 29},
    {"cities", 85},
    {"codes", 99},
    {"streets", 113},
    {"street-keys", 127},
    {"groups", 141},
    {"features", 167},
    {"feature-keys", 181},
    {"states", 195},
    {"countries", 209},
    {"types", 258},
    {"type-members", 272},
    {"city-streets", 286},
    {"state-streets", 300},
    {"country-streets", 314},
    {"state-maps", 328},
    {"country-maps", 342},
    {"country-cities", 356},
    {"country-states", 370},
    {"state-cities", 384},
    {"state-names", 398},
    {"country-names", 412},
    {"feature-labels", 498},
    {"finders", 512},
    {"finder-blocks", 526},
    {"state-finders", 540},
    {"country-finders", 554},
};

std::string Joined(const Records_t& records) {
    std::string bytes;
    for (const std::string& record : records) {
        bytes += record;
    }
    return bytes;
}

bool Any(std::int64_t flags, std::int64_t mask) {
    return (flags & mask) != 0;
}

// Lists that follow each other in one table.
class Slices_t {
public:
    // Where it begins; 0 for an empty one.
    std::size_t Add(const std::vector<int>& list) {
        entries.insert(entries.end(), list.begin(), list.end());
        return list.empty() ? 0 : entries.size() - list.size() + 1;
    }

    std::vector<int> entries;
};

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

    bool Omits(const std::string& table) const {
        return ("," + mIndex.Text("omit") + ",").find("," + table + ",") != std::string::npos;
    }
    bool Lists(const std::string& form) const { return mIndex.Text("lists") == form; }
    std::int64_t Flags(const std::string& table, std::int64_t otherwise) const {
        return mIndex.Value(table + "-flags", otherwise);
    }
    std::string Map(const Named_t& name) const {
        return Number(name.map, WidthFor(mNames.maps.size()));
    }
    std::string Label(const std::string& text, bool isThere = true) const {
        return isThere ? Number(mLabels.at(text), mLabelSize) : "";
    }
    static std::string Form(const Named_t& name) {
        return Number(
            name.line->Value("language", 0) | name.line->Has("shown") << 6 | name.IsBase() << 7, 1);
    }

    void AddTable(const std::string& table, const Records_t& records, std::int64_t flags = 0);
    void AddPacked(const std::string& table, const Bits_t& bits, std::size_t count, int width,
                   int flags);
    std::size_t AddList(const std::string& table, const Slices_t& list, std::size_t highest);
    void AddFinderList(const std::string& table, const Slices_t& list);

    void AddLabels();
    int KeySize() const { return mIndex.Value("accelerator", 0); }
    int AcceleratorFormat(int numberSize) const;
    std::string AcceleratorEntries(const std::vector<std::string>& names, std::size_t first,
                                   int numberSize) const;
    int AddAccelerator(const std::string& table);
    int AddFlatAccelerator(const std::vector<std::string>& names);
    void AddSparseKeys(const std::string& table, const std::vector<std::string>& names);

    std::vector<std::string> Bodies(const Streets_t& list) const;
    void AddFullStreets(const Streets_t& list, Records_t& records) const;
    std::int64_t AddStreetRecords(const Streets_t& list, bool refers, Records_t& records) const;
    void AddStreets();
    RegionStreets_t AddRegionStreets(const std::string& kind,
                                     const std::vector<Spelling_t>& spellings);
    std::map<int, std::size_t> AddCityStreets();
    void AddCities();
    void AddRegionsOfMaps();
    void AddSpellings(const std::string& kind, const std::vector<Spelling_t>& spellings,
                      const RegionStreets_t& streets);
    void AddZones();
    void AddAddressFormats();
    void AddCodes();
    void AddFinders();
    void AddFeatures();
    void AddFeatureClasses();

    const Group_t& mIndex;
    IndexNames_t mNames;
    Subfile_t mFile;
    bool mHasLabels;
    std::map<std::string, std::size_t> mLabels;
    int mLabelSize = 3;
    std::vector<std::string> mAccelerators;
    RegionStreets_t mStateStreets, mCountryStreets;
    std::size_t mCityStreetsCount = 0, mCityStreetsSize = 0;
};

IndexWriter_t::IndexWriter_t(const Recipe_t& recipe, const Group_t& index)
    : mIndex(index),
      mNames(recipe, index),
      mFile("MDR", index.Value("header", 784)),
      mHasLabels(index.Text("labels") != "tiles") {
    mFile.Put(21, Number(index.Value("codepage", 1252), 2) + Number(index.Value("sort", 1), 2));
    Records_t maps;
    for (const Tile_t* tile : mNames.maps) {
        maps.push_back(Number(tile->Value("id", 1), 4));
    }
    AddTable("maps", maps);
    AddLabels();
    AddStreets();
    mStateStreets = AddRegionStreets("state", mNames.states);
    mCountryStreets = AddRegionStreets("country", mNames.countries);
    AddCities();
    AddRegionsOfMaps();
    AddSpellings("state", mNames.states, mStateStreets);
    AddSpellings("country", mNames.countries, mCountryStreets);
    AddZones();
    AddAddressFormats();
    AddCodes();
    AddFinders();
    AddFeatures();
    AddFeatureClasses();
    mFile.Table(246, Joined(mAccelerators));
    AddSurveyGrid(
        index, maps.size(),
        [&](const std::string& name) { return mLabels.at(InCodePage(name, index)); }, mFile);
    AddJapaneseAddresses(index, mNames, mFile);
    if (index.Has("delimiters")) {
        mFile.Put(620, Number(mFile.End(), 4));
        mFile.Append(index.Text("delimiters") + '\0');
    }
}

void IndexWriter_t::AddTable(const std::string& table, const Records_t& records,
                             std::int64_t flags) {
    if (!records.empty() && !Omits(table)) {
        mFile.Table(cTableAt.at(table), Joined(records),
                    Number(records[0].size(), 2) + Number(flags, 4));
    }
}

// Its size counts bits too.
void IndexWriter_t::AddPacked(const std::string& table, const Bits_t& bits, std::size_t count,
                              int width, int flags) {
    if (count != 0 && !Omits(table)) {
        mFile.Put(cTableAt.at(table), Number(mFile.End(), 4) + Number(count * width, 4) +
                                          Number(width, 2) + Number(flags, 4));
        mFile.Append(bits.Bytes());
    }
}

// Answers the size of an entry, which is also that of a reference to one.
std::size_t IndexWriter_t::AddList(const std::string& table, const Slices_t& list,
                                   std::size_t highest) {
    const int size = WidthFor(std::max(highest, list.entries.size()));
    Records_t records;
    for (const int entry : list.entries) {
        records.push_back(Number(entry, size));
    }
    AddTable(table, records);
    return records.empty() || Omits(table) ? 0 : size;
}

void IndexWriter_t::AddFinderList(const std::string& table, const Slices_t& list) {
    const int width = std::bit_width(mNames.finders.size());
    Bits_t bits;
    for (const int entry : list.entries) {
        bits.LowestFirst(entry, width);
    }
    AddPacked(table, bits, list.entries.size(), width, 0);
}

void IndexWriter_t::AddLabels() {
    std::vector<const std::string*> texts;
    const auto gather = [&](const auto&... lists) {
        (std::ranges::transform(lists, std::back_inserter(texts),
                                [](const auto& name) { return &name.text; }),
         ...);
    };
    gather(mNames.countries, mNames.states, mNames.cities, mNames.streets, mNames.codes,
           mNames.finders, mNames.features);
    // A map may write a name otherwise than the spelling that it sorts with.
    const std::vector<Named_t> nations = mNames.Gather("nation"), states = mNames.Gather("state");
    gather(nations, states);
    std::vector<std::string> surveys;
    for (const Line_t& survey : mIndex.All("survey")) {
        surveys.push_back(InCodePage(survey.Word(0), mIndex));
    }
    std::ranges::transform(surveys, std::back_inserter(texts),
                           [](const auto& name) { return &name; });

    const bool isCoded = mIndex.Text("labels") == "huffman";
    std::string all, block(1, '\0');
    for (const std::string* text : texts) {
        all += isCoded ? *text : "";
    }
    const Huffman_t huffman(all);
    for (const std::string* text : texts) {
        if (mLabels.try_emplace(*text, block.size()).second) {
            block += isCoded ? huffman.Coded(*text) : *text + '\0';
        }
    }
    if (mHasLabels) {
        mLabelSize = std::max(WidthFor(block.size()), 3);
        mFile.Table(223, block, Number(isCoded, 1));
        mFile.Table(232, isCoded ? huffman.Table() : "", Number(1, 2));
    }
}

int IndexWriter_t::AcceleratorFormat(int numberSize) const {
    return 1 | (numberSize - 1) << 1 | (KeySize() + numberSize - 2) << 3 | (KeySize() - 1) << 8 |
           mIndex.Value("significant", 0) << 12;
}

// `first` is the number of the first name.
std::string IndexWriter_t::AcceleratorEntries(const std::vector<std::string>& names,
                                              std::size_t first, int numberSize) const {
    std::string entries, lastKey;
    for (std::size_t i = 0; i < names.size(); ++i) {
        std::string start = names[i].substr(0, mIndex.Value("significant", KeySize()));
        if (const std::string key = mNames.KeyOf(start); i == 0 || key != lastKey) {
            start.resize(KeySize());
            entries += start + Number(first + i, numberSize);
            lastKey = key;
        }
    }
    return entries;
}

// Both answer its number; 0 for none.
int IndexWriter_t::AddAccelerator(const std::string& table) {
    mAccelerators.push_back(WithLength(table));
    return mAccelerators.size();
}

int IndexWriter_t::AddFlatAccelerator(const std::vector<std::string>& names) {
    const int numberSize = WidthFor(names.size());
    return KeySize() == 0 || names.empty()
               ? 0
               : AddAccelerator(Number(AcceleratorFormat(numberSize), 2) +
                                AcceleratorEntries(names, 1, numberSize));
}

void IndexWriter_t::AddSparseKeys(const std::string& table, const std::vector<std::string>& names) {
    constexpr int cKeySize = 4;
    Records_t records;
    for (std::size_t i = 0; mIndex.Has("sparse") && i < names.size();
         i += mIndex.Value("sparse", 1)) {
        records.push_back((names[i] + Number(0, cKeySize)).substr(0, cKeySize) +
                          Number(i + 1, WidthFor(names.size())));
    }
    AddTable(table, records, cKeySize << 8);
}

std::vector<std::string> IndexWriter_t::Bodies(const Streets_t& list) const {
    std::vector<std::string> bodies;
    for (const int number : list) {
        bodies.push_back(mNames.streets[number - 1].body);
    }
    return bodies;
}

// With `parts` a record has its `skip`, and two bytes of codes of which the prefix takes 7 bits.
void IndexWriter_t::AddFullStreets(const Streets_t& list, Records_t& records) const {
    const bool hasGroups = mIndex.Has("groups"), hasParts = mIndex.Has("parts");
    const Street_t* last = nullptr;
    for (const int number : list) {
        const Street_t& street = mNames.streets[number - 1];
        const bool beginsName = !last || last->text != street.text || last->skip != street.skip;
        const bool beginsBody = !last || last->key != street.key;
        records.push_back(
            Map(street) + Number(street.tileLabel | (hasGroups && beginsName) << 23, 3) +
            Label(street.text, mHasLabels) + Number(street.skip, hasParts) +
            Number(beginsBody | street.prefixCode << 1 | street.suffixCode << 8, 2 * hasParts));
        last = &street;
    }
}

// Of a place's list. Answers the table's flags, but for the one that says where it refers to.
std::int64_t IndexWriter_t::AddStreetRecords(const Streets_t& list, bool refers,
                                             Records_t& records) const {
    if (!refers) {
        AddFullStreets(list, records);
        return mHasLabels | mIndex.Has("groups") << 1 |
               (mIndex.Has("parts") ? 4 | 2 << 3 | 7 << 6 : 0);
    }
    for (const int number : list) {
        records.push_back(Number(number, 3));
    }
    return 0;
}

void IndexWriter_t::AddStreets() {
    Streets_t all(mNames.streets.size());
    std::iota(all.begin(), all.end(), 1);
    Records_t records;
    AddFullStreets(all, records);
    AddTable("streets", records,
             mHasLabels | mIndex.Has("groups") << 1 | AddFlatAccelerator(Bodies(all)) << 2 |
                 (mIndex.Has("parts") ? 0x20 | 2 << 6 | 7 << 9 : 0));
    AddSparseKeys("street-keys", Bodies(all));
}

// The lists of zones come first.
IndexWriter_t::RegionStreets_t IndexWriter_t::AddRegionStreets(
    const std::string& kind, const std::vector<Spelling_t>& spellings) {
    constexpr int cNumberSize = 3;
    RegionStreets_t region;
    if (Omits(kind + "-streets")) {
        return region;
    }
    const bool refers = Lists("streets") || Lists("regions"), isBlocked = mIndex.Has("blocked");
    Records_t records;
    std::int64_t flags = 0;
    for (const bool ofZones : {true, false}) {
        for (int number = 1; number <= std::ssize(spellings); ++number) {
            if (spellings[number - 1].inMaps.empty() == ofZones) {
                region.starts[number] = region.slices.Add(spellings[number - 1].streets);
                flags = AddStreetRecords(spellings[number - 1].streets, refers, records);
            }
        }
        if (ofZones && kind == "country") {
            mFile.Put(640, Number(records.size(), 4));
        }
    }
    if (KeySize() != 0 && !records.empty()) {
        std::string entries;
        for (const auto& [number, start] : region.starts) {
            region.acceleratorAt[number] = start == 0 ? 0
                                           : isBlocked
                                               ? entries.size()
                                               : entries.size() / (KeySize() + cNumberSize) + 1;
            entries += AcceleratorEntries(Bodies(spellings[number - 1].streets),
                                          isBlocked ? 0 : start, cNumberSize);
        }
        region.blockFormat = isBlocked ? AcceleratorFormat(cNumberSize) : 0;
        flags |= AddAccelerator(
                     (isBlocked ? Number(0x18000, 4) : Number(AcceleratorFormat(cNumberSize), 2)) +
                     entries)
                 << 13;
    }
    AddTable(kind + "-streets", records, flags | refers << 12);
    return region;
}

// Where the streets of each city begin: a record, or with blocks a byte.
std::map<int, std::size_t> IndexWriter_t::AddCityStreets() {
    const bool hasStates = !mStateStreets.slices.entries.empty();
    std::map<int, std::size_t> starts;
    Records_t records;
    std::string blocks;
    std::int64_t flags = 0;
    for (int number = 1; number <= std::ssize(mNames.cities) && !Omits("city-streets"); ++number) {
        const City_t& city = mNames.cities[number - 1];
        starts[number] = Lists("blocks")        ? blocks.size()
                         : city.streets.empty() ? 0
                                                : records.size() + 1;
        Streets_t list = city.streets;
        if (!list.empty() && (Lists("regions") || Lists("blocks"))) {
            const int region = hasStates ? city.state : city.country;
            Require(region != 0, "such lists need a region for every town with streets");
            const Streets_t& all =
                (hasStates ? mNames.states : mNames.countries)[region - 1].streets;
            Bits_t bits;
            for (int& street : list) {
                street = std::ranges::lower_bound(all, street) - all.begin();
                bits.LowestFirst(street, std::max<int>(std::bit_width(all.size() - 1), 1));
                street += (hasStates ? mStateStreets : mCountryStreets).starts.at(region);
            }
            blocks += bits.Bytes();
        }
        flags = AddStreetRecords(list, Lists("streets") || Lists("regions"), records);
    }
    if (Lists("blocks")) {
        mFile.Table(cTableAt.at("city-streets"), blocks, Number(0, 2) + Number(0x60000, 4));
        mCityStreetsSize = blocks.size();
    } else {
        AddTable("city-streets", records, flags | Lists("streets") << 11 | Lists("regions") << 17);
        mCityStreetsCount = records.size();
    }
    return starts;
}

void IndexWriter_t::AddCities() {
    Require(!Lists("blocks") || mIndex.Has("groups"), "blocks need groups");
    std::map<int, std::size_t> starts = AddCityStreets();
    const std::int64_t flags = Flags("city", 0x1605 | mHasLabels << 3 | mIndex.Has("groups") << 4 |
                                                 (Lists("blocks") ? 0x800 : 0x100));
    const int indexSize = (flags & 3) + 1;
    const int streetsSize = Any(flags, 0x100)
                                ? WidthFor(std::max(mNames.cities.size(), mCityStreetsCount))
                                : Any(flags, 0x800) * WidthFor(mCityStreetsSize);
    const bool hasStates = !mNames.states.empty();
    Records_t records;
    std::vector<std::string> names;
    for (const City_t& city : mNames.cities) {
        const bool isFirst = city.first == std::ssize(records) + 1;
        const std::int64_t postalBit = std::int64_t{city.line->Has("postal")}
                                       << (8 * indexSize - 1);
        const std::int64_t inMap = city.line->Value("postal", city.base) | postalBit;
        records.push_back(
            Map(city) + Number(inMap, indexSize) +
            Number(city.tileLabel | (Any(flags, 0x10) && isFirst) << 23, 3) +
            Number(RegionOf(*city.line), 2 * Any(flags, 4)) + Label(city.text, Any(flags, 8)) +
            Number(city.IsBase() ? starts[city.first] : city.baseCity, streetsSize) +
            Number(hasStates ? city.state : city.country,
                   Any(flags, 0x400) *
                       WidthFor((hasStates ? mNames.states : mNames.countries).size())) +
            (Any(flags, 0x1000) ? Form(city) : "") +
            Number(city.line->Value("format", 1),
                   Any(flags, 0x2000) && mIndex.All("format").size() > 1));
        names.push_back(city.text);
    }
    AddTable("cities", records, flags | AddFlatAccelerator(names) << 5);
}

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

// The flags of countries have one more bit in the middle, for their lists of states.
void IndexWriter_t::AddSpellings(const std::string& kind, const std::vector<Spelling_t>& spellings,
                                 const RegionStreets_t& streets) {
    const bool isCountry = kind == "country";
    Records_t inMaps;
    Slices_t cities, states, finders;
    struct Starts_t {
        std::size_t inMaps, cities, states, finders;
    };
    std::vector<Starts_t> starts;
    for (const Spelling_t& spelling : spellings) {
        starts.push_back({inMaps.size() + 1, cities.Add(spelling.cities),
                          states.Add(spelling.states), finders.Add(spelling.finders)});
        for (const Named_t& name : spelling.inMaps) {
            inMaps.push_back(Map(name) + Number(name.base, 2) +
                             Number(name.line->Value("nation", 0), isCountry ? 0 : 2) +
                             Number(name.tileLabel, 3));
        }
    }
    AddTable(kind + "-maps", inMaps);
    AddFinderList(kind + "-finders", finders);
    const std::size_t citySize = AddList(kind + "-cities", cities, mNames.cities.size());
    const std::size_t stateSize =
        isCountry ? AddList("country-states", states, mNames.states.size()) : 0;
    const std::size_t streetCount = streets.slices.entries.size();
    const int acceleratorSize = streets.acceleratorAt.empty() ? 0 : 3;
    const auto startIn = [](const std::map<int, std::size_t>& map, int number) {
        return map.contains(number) ? map.at(number) : 0;
    };

    Records_t records;
    for (const Spelling_t& spelling : spellings) {
        const int number = records.size() + 1;
        const bool isZone = spelling.inMaps.empty();
        const std::size_t firstStreet = startIn(streets.starts, number);
        const Starts_t& start = starts[number - 1];
        records.push_back(Number(start.inMaps, WidthFor(inMaps.size())) +
                          Label(spelling.text, mHasLabels) +
                          Number(spelling.base != number ? spelling.base
                                 : isZone                ? 0
                                                         : firstStreet,
                                 WidthFor(std::max(streetCount, spellings.size()))) +
                          Number(start.cities, citySize) + Number(start.states, stateSize) +
                          Number(startIn(streets.acceleratorAt, number), acceleratorSize) +
                          Number(streets.blockFormat, streets.blockFormat != 0 ? 2 : 0) +
                          (isZone ? Number(0x80, 1) : Form(spelling.inMaps[0])) +
                          Number(start.finders, WidthFor(mNames.finders.size())) +
                          Number(isZone ? firstStreet : 0, isCountry ? WidthFor(streetCount) : 0) +
                          Number(!spelling.cities.empty() + 2 * !spelling.finders.empty(), 1));
    }
    const int later =
        acceleratorSize | (streets.blockFormat != 0) << 2 | 0x18 | isCountry << 5 | 1 << 6;
    AddTable(
        kind + "-names", records,
        mHasLabels | 2 | (citySize != 0) << 2 | (stateSize != 0) << 3 | later << (3 + isCountry));
}

void IndexWriter_t::AddZones() {
    const int size = WidthFor(mNames.countries.size());
    std::string records;
    for (const Spelling_t& zone : mNames.countries) {
        for (const int member : zone.members) {
            records += Number(zone.base, size) + Number(member, size);
        }
    }
    mFile.Table(644, records, Number(2 * size, 4) + Number(3, 4));
}

void IndexWriter_t::AddAddressFormats() {
    std::string records;
    for (const Line_t& format : mIndex.All("format")) {
        records += Number(NumberOf(format.Word(0)), 8);
    }
    mFile.Table(624, records, Number(8, 4) + Number(3, 4));
}

void IndexWriter_t::AddCodes() {
    const std::int64_t flags = Flags("code", 1 | mHasLabels << 2);
    Records_t records;
    for (const Named_t& code : mNames.codes) {
        records.push_back(Map(code) + Number(code.number, (flags & 3) + 1) +
                          Label(code.text, Any(flags, 4)));
    }
    AddTable("codes", records, flags);
}

void IndexWriter_t::AddFinders() {
    constexpr int cOffsetBits = 20;
    const std::size_t blockCount = mNames.finderBlocks.size();
    const int blockBits = std::max<int>(std::bit_width(blockCount - 1), 1);
    const int labelBits = mHasLabels ? 8 * mLabelSize : 0;
    Bits_t finders;
    for (const Finder_t& finder : mNames.finders) {
        finders.LowestFirst(finder.block, blockBits);
        finders.LowestFirst(finder.subEntry, 8);
        finders.LowestFirst(mLabels.at(finder.text), labelBits);
    }
    AddPacked("finders", finders, mNames.finders.size(), blockBits + 8 + labelBits, mHasLabels);

    const int mapBits = std::bit_width(mNames.maps.size());
    const int regionBits =
        std::bit_width((mNames.states.empty() ? mNames.countries : mNames.states).size());
    Bits_t blocks;
    for (const FinderBlock_t& block : mNames.finderBlocks) {
        blocks.LowestFirst(block.map, mapBits);
        blocks.LowestFirst(block.offset, cOffsetBits);
        blocks.LowestFirst(block.region, regionBits);
    }
    AddPacked("finder-blocks", blocks, blockCount, mapBits + cOffsetBits + regionBits,
              (cOffsetBits - 1) | mNames.states.empty() << 5);
}

void IndexWriter_t::AddFeatures() {
    const std::int64_t flags = Flags("feature", 0x415 | mHasLabels << 1);
    const int containerSize = Any(flags, 1) ? (flags >> 2 & 3) + 2 : 0;
    const int labelSize = Any(flags, 0x200) ? 4 : 3;
    Records_t records, extensions;
    std::vector<std::string> names;
    for (const Named_t& feature : mNames.features) {
        const int town = feature.line->Value("town", 0);
        const std::int64_t city =
            town != 0 && Any(flags, 0x10) ? mNames.CityOf(feature.map, town) : town;
        const std::int64_t key = feature.line->Value("point", 0);
        extensions.push_back(Number(feature.tileLabel, labelSize) + Form(feature));
        records.push_back(
            Map(feature) +
            (Any(flags, 0x100) ? Number((key & 0xFFF) | key >> 16 << 12, 4)
                               : Number(key, 1) + Number(key >> 16, 2)) +
            Number(Any(flags, 0x800) ? extensions.size() | 1 << (8 * labelSize - 2)
                                     : feature.tileLabel,
                   labelSize) +
            Number(town != 0 ? city | std::int64_t{1} << 8 * containerSize >> 1
                             : RegionOf(*feature.line),
                   containerSize) +
            Label(feature.text, Any(flags, 2)) + (Any(flags, 0x400) ? Form(feature) : "") +
            Number(feature.line->Value("next", 0), flags >> 14 & 7) + Number(0, flags >> 17 & 7));
        names.push_back(feature.text);
    }
    AddTable("features", records, flags | AddFlatAccelerator(names) << 5);
    AddTable("feature-labels", Any(flags, 0x800) ? extensions : Records_t());
    AddSparseKeys("feature-keys", names);
}

// Groups 2 to 8 are the point types from 0x2A on.
void IndexWriter_t::AddFeatureClasses() {
    const int size = WidthFor(2 * mNames.features.size());
    std::map<int, std::vector<int>> groups, types;
    for (int number = 1; number <= std::ssize(mNames.features); ++number) {
        const Line_t& line = *mNames.features[number - 1].line;
        const int group = line.Value("group", 2);
        groups[group].push_back(number);
        if (group >= 2 && group <= 8) {
            types[2 << 13 | (0x28 + group) << 5 | line.Value("subtype", 0)].push_back(number);
        }
    }
    const auto write = [&](const auto& classes, int keySize, bool hasSubtypes, Records_t& members) {
        Records_t heads;
        for (const auto& [key, numbers] : classes) {
            heads.push_back(Number(key, keySize) + Number(members.size() + 1, size));
            const Named_t* last = nullptr;
            for (const int number : numbers) {
                const Named_t& feature = mNames.features[number - 1];
                const std::int64_t beginsName = !last || last->key != feature.key;
                members.push_back(Number(feature.line->Value("subtype", 0), hasSubtypes) +
                                  Number(number | beginsName << (8 * size - 1), size));
                last = &feature;
            }
        }
        return heads;
    };
    Records_t groupMembers, typeMembers;
    AddTable("groups", write(groups, 1, true, groupMembers));
    mFile.Table(155, Joined(groupMembers));
    Records_t typeHeads = write(types, 2, false, typeMembers);
    typeHeads.push_back(Number(0xFFFF, 2) + Number(typeMembers.size() + 1, size));
    AddTable("types", typeHeads, 3 + size);
    AddTable("type-members", typeMembers, size - 1);
}

}  // namespace

std::string IndexFile(const Recipe_t& recipe, const Group_t& index) {
    return IndexWriter_t(recipe, index).Bytes();
}

}  // namespace map_writer

// All streets, and the lists of those of a city, a state or a country.
#include <algorithm>
#include <bit>
#include <numeric>

#include "support/map_writer/index_writer.h"

namespace map_writer {

// Writes the table of all streets and the lists of those of each region and city, either as full
// records or as references into another list. The streets of states and countries must be written
// before those of cities, because AddCityStreets looks up each street in its region's list and
// adds the start that AddRegionStreets noted. Street numbers count from 1 and rise within a list,
// which the binary search for cities relies on. Bodies hands the accelerators their texts in the
// order of the list.
std::vector<std::string> IndexWriter_t::Bodies(const Streets_t& list) const {
    std::vector<std::string> bodies;
    for (const int number : list) {
        bodies.push_back(mNames.streets[number - 1].body);
    }
    return bodies;
}

// With `parts` a record has its `skip`, and two bytes of codes of which the prefix takes 7 bits.
void IndexWriter_t::AddFullStreets(const Streets_t& list, Records_t& records) const {
    const bool hasGroups = HasGroups(), hasParts = HasParts();
    const Street_t* last = nullptr;
    for (const int number : list) {
        const Street_t& street = mNames.streets[number - 1];
        // Marks where a run of equal names begins. It depends on the neighbours in this list, so
        // one street may be marked in a city's list and not in the full table; each call starts
        // afresh.
        const bool beginsName = !last || last->text != street.text || last->skip != street.skip;
        const bool beginsBody = !last || last->key != street.key;
        // Bit 0 marks a new body, the prefix has bits 1 to 7 and the suffix those from 8. A new
        // body with prefix 3 and suffix 2 gives 1 + 6 + 0x200 = 0x207.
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
        return mHasLabels | HasGroups() << 1 | (HasParts() ? 4 | 2 << 3 | 7 << 6 : 0);
    }
    // Three bytes each. What a number counts in, all streets or a region's list, is up to the
    // caller.
    for (const int number : list) {
        records.push_back(Number(number, 3));
    }
    return 0;
}

void IndexWriter_t::ListInMaps(Listed_t kind, const Streets_t& list) {
    for (const int number : list) {
        ListInMap(kind, mNames.streets[number - 1].map);
    }
}

void IndexWriter_t::AddStreets() {
    Streets_t all(mNames.streets.size());
    std::iota(all.begin(), all.end(), 1);
    ListInMaps(Streets, all);
    Records_t records;
    AddFullStreets(all, records);
    // The bits for the parts are those of AddStreetRecords three places higher, 0xEA0 against
    // 0x1D4, which leaves room for the accelerator from bit 2.
    AddTable("streets", records,
             mHasLabels | HasGroups() << 1 | AddFlatAccelerator(Bodies(all)) << 2 |
                 (HasParts() ? 0x20 | 2 << 6 | 7 << 9 : 0));
    AddSparseKeys("street-keys", Bodies(all));
}

// Of prefixes and of suffixes, in the recipe's own bytes.
void IndexWriter_t::AddTokens() {
    for (const Line_t& tokens : mIndex.All("tokens")) {
        // Any word but "prefix" counts as suffix. The second table of a kind lies 14 bytes behind
        // its first.
        const std::size_t at = tokens.Word(0) == "prefix" ? 426 : 448;
        mFile.Table(at, BytesOf(tokens.Word(1)), Number(tokens.Value("size", 2), 2) + Number(1, 4));
        mFile.Table(at + 14, BytesOf(tokens.Word(2)));
    }
}

// The lists of zones come first.
IndexWriter_t::RegionStreets_t IndexWriter_t::AddRegionStreets(
    const std::string& kind, const std::vector<Spelling_t>& spellings) {
    constexpr int cNumberSize = 3;
    RegionStreets_t region;
    // The empty result makes AddSpellings write 0 as first street and leave out the accelerator
    // field.
    if (Omits(kind + "-streets")) {
        return region;
    }
    const bool isCountry = kind == "country", isBlocked = mIndex.Has("blocked");
    const bool refers = Lists("streets") || Lists("regions");
    Records_t records;
    std::int64_t flags = 0;
    // Two passes over the same spellings put the zones' streets in front, while the starts stay
    // filed under the spelling's number. Slices and records get the same streets in step, so a
    // start found in one holds in the other.
    for (const bool ofZones : {true, false}) {
        for (int number = 1; number <= std::ssize(spellings); ++number) {
            if (const Spelling_t& spelling = spellings[number - 1]; spelling.IsZone() == ofZones) {
                region.starts[number] = region.slices.Add(spelling.streets);
                flags = AddStreetRecords(spelling.streets, refers, records);
                ListInMaps(isCountry ? CountryStreets : StateStreets, spelling.streets);
            }
        }
        // Between the passes the records are those of zones alone, so their number is the zones'
        // count.
        if (ofZones && isCountry) {
            mZoneStreetsCount = records.size();
            mFile.Put(640, Number(mZoneStreetsCount, 4));
        }
    }
    if (KeySize() != 0 && !records.empty()) {
        std::string entries;
        for (const auto& [number, start] : region.starts) {
            // Blocked accelerators are found by byte, others by entry from 1: with keys of 4 bytes
            // an entry takes 7, so behind 14 bytes comes entry 3. This loop goes by spelling
            // number, not zones first.
            region.acceleratorAt[number] = start == 0 ? 0
                                           : isBlocked
                                               ? entries.size()
                                               : entries.size() / (KeySize() + cNumberSize) + 1;
            entries += AcceleratorEntries(Bodies(spellings[number - 1].streets),
                                          isBlocked ? 0 : start, cNumberSize);
        }
        // With blocks the format is stored with each spelling, by way of LaterFields, and not in
        // the accelerator's header.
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
    // Regions are states if any state has streets listed, and countries otherwise.
    const bool hasStates = !mStateStreets.slices.entries.empty();
    std::map<int, std::size_t> starts;
    Records_t records;
    std::string blocks;
    std::int64_t flags = 0;
    for (int number = 1; number <= std::ssize(mNames.cities) && !Omits("city-streets"); ++number) {
        const City_t& city = mNames.cities[number - 1];
        // Noted before this city's own data is added. A byte position counts from 0; a record
        // counts from 1, so that 0 can mean no streets.
        starts[number] = Lists("blocks")        ? blocks.size()
                         : city.streets.empty() ? 0
                                                : records.size() + 1;
        // A copy, as the loop below replaces the numbers. The maps must be listed before that,
        // while they still are street numbers.
        Streets_t list = city.streets;
        ListInMaps(CityStreets, list);
        if (!list.empty() && (Lists("regions") || Lists("blocks"))) {
            const int region = hasStates ? city.state : city.country;
            Require(region != 0, "such lists need a region for every town with streets");
            const Streets_t& all =
                (hasStates ? mNames.states : mNames.countries)[region - 1].streets;
            Bits_t bits;
            for (int& street : list) {
                // Gives the place from 0 in the region's list, which must be sorted and contain
                // the street.
                street = std::ranges::lower_bound(all, street) - all.begin();
                // Just enough bits for the last place: a region with 5 streets takes 3, one with a
                // single street still 1.
                bits.LowestFirst(street, std::max<int>(std::bit_width(all.size() - 1), 1));
                // Turns the place into a number in the table of all regions' streets: place 2 in a
                // list starting at 11 is 13.
                street += (hasStates ? mStateStreets : mCountryStreets).starts.at(region);
            }
            blocks += bits.Bytes();
        }
        flags = AddStreetRecords(list, Lists("streets") || Lists("regions"), records);
    }
    // Each branch leaves behind the measure, bytes or records, from which AddCities takes the
    // width of its streets field.
    if (Lists("blocks")) {
        mFile.Table(gcCityStreetsAt, blocks, Number(0, 2) + Number(0x60000, 4));
        mCityStreetsSize = blocks.size();
    } else {
        AddTable("city-streets", records, flags | Lists("streets") << 11 | Lists("regions") << 17);
        mCityStreetsCount = records.size();
    }
    return starts;
}

}  // namespace map_writer

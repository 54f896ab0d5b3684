#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "MIC/MDR/address/streets.h"
#include "MIC/MDR/trim.h"
#include "UNT/index/file/regions.h"

// The states and the countries of the kept maps. The index has a spelling for each name, and for
// each spelling its "alpha" records: the maps that have such a region, and its number there.
namespace mdr {

struct KeptSpelling_t {
    std::uint32_t source = 0;       // its number there
    std::uint32_t first_alpha = 0;  // new number
    std::uint32_t street_list = 0;  // the first record, in the source
};

// A region as a map has it.
struct RegionAlpha_t {
    std::uint32_t map = 0, number = 0;  // both as in the source
    std::uint32_t country = 0;          // of a state, by its number in the map
    std::uint32_t label = 0;
};
RegionAlpha_t GetAlpha(const Source_t& source, unt::PlaceKind_t kind, std::uint32_t record);

class RegionNames_t {
public:
    RegionNames_t() = default;  // of an index without such regions
    // `kind` is State or Country.
    RegionNames_t(Trim_t& trim, unt::PlaceKind_t kind);

    const KeptRecords_t& Alphas() const { return mAlphas; }
    // The spellings that some kept map has. Their new numbers count from 1.
    const std::vector<KeptSpelling_t>& Spellings() const { return mSpellings; }
    std::vector<std::uint32_t> StreetLists() const;

    // A map's region, by its number there. Unknown ones have no spelling.
    struct Region_t {
        std::uint32_t spelling = 0;  // new number
        std::uint32_t country = 0;   // of a state, by its number in the map
    };
    Region_t Find(std::uint32_t map, std::uint32_t number) const;

    // Calls `use` with each kept alpha record and the new number of its spelling.
    template <typename Use>
    void ForEachAlpha(const Source_t& source, unt::PlaceKind_t kind, Use use) const {
        std::uint32_t count = 0;
        std::uint32_t spelling = 0;
        mAlphas.ForEach([&](std::uint32_t record) {
            ++count;
            spelling += spelling < mSpellings.size() && mSpellings[spelling].first_alpha == count;
            use(GetAlpha(source, kind, record), spelling);
        });
    }

private:
    void AddRegion(Source_t& source, unt::PlaceKind_t kind, const RegionAlpha_t& alpha,
                   const unt::Spelling_t& spelling);

    KeptRecords_t mAlphas;
    std::vector<KeptSpelling_t> mSpellings;
    std::unordered_map<std::uint64_t, Region_t> mRegions;  // by map and number
};

// Each kept alpha record, marked where another region's begin. `countries` are those of states.
unt::Table_t PackAlphas(Trim_t& trim, unt::PlaceKind_t kind, const RegionNames_t& names,
                        const RegionNames_t& countries);

// Lists of new record numbers, one for each spelling.
using NumberLists_t = std::vector<std::vector<std::uint32_t>>;

// In bytes: wide enough for what the lists hold, and for where they begin in their table.
unsigned WidthOf(const NumberLists_t& lists);
unt::Table_t PackLists(Trim_t& trim, const NumberLists_t& lists);
// Where the next list begins in the table of all; 0 for an empty one. `end` begins with 1.
std::uint32_t StartOfNext(const std::vector<std::uint32_t>& list, std::uint32_t& end);

// What the spellings of one kind lead to.
struct RegionLists_t {
    const PlaceLists_t& streets;
    const ListEntries_t& entries;  // in the accelerator of the streets
    const NumberLists_t& cities;
    const NumberLists_t& states;  // of countries, in an index that has both
};

// Writes all tables of the states but that of their streets.
void pack_state_tbls(Trim_t& trim, const RegionNames_t& states, const RegionNames_t& countries,
                     const RegionLists_t& lists);
// Writes all tables of the countries but that of their streets.
void pack_cntry_tbls(Trim_t& trim, const RegionNames_t& countries, const RegionLists_t& lists);

// The states of each country.
NumberLists_t ListStates(const Source_t& source, const RegionNames_t& states,
                         const RegionNames_t& countries);

}  // namespace mdr

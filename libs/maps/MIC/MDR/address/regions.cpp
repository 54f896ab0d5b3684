/*
 * Reduces the states and countries of an index to those that the kept maps have, gives their
 * spellings new numbers, and writes their tables. RegionNames_t scans the source once and
 * remembers the kept alpha records, the spellings and the way from a map's region to its spelling;
 * PackAlphas and ListStates then go through the same records again. Spelling rows hold only where
 * their lists begin, so PackSpellings and PackLists must go through the same lists in the same
 * order. The countries have to be scanned before the states are packed, because state records are
 * compared by the new spelling of their country.
 */
#include "MIC/MDR/address/regions.h"

#include <algorithm>

namespace mdr {
namespace {

using enum unt::PlaceKind_t;

const unt::Table_t& AlphaTable(const unt::IndexTables_t& index, unt::PlaceKind_t kind) {
    return kind == State ? index.state_alpha : index.cntry_alpha;
}

// Region numbers are only unique within a map, so the map goes into the upper 32 bits.
std::uint64_t KeyOf(std::uint32_t map, std::uint32_t number) {
    return std::uint64_t{map} << 32 | number;
}

// Whether a map calls its region by the spelling, rather than knowing it as another name.
bool IsMainName(Source_t& source, unt::PlaceKind_t kind, const RegionAlpha_t& alpha,
                const unt::Spelling_t& spelling) {
    // An alpha record holds the bare number. For a country the bit has to be added, or the number
    // would be looked up as that of a state.
    const std::uint32_t region = alpha.number | (kind == Country ? unt::gcRegionIsCountry : 0);
    unt::Containers_t labels;
    Check(GetRegionLabels(source, alpha.map, region, labels));
    const unt::MdrLabel_t& label = kind == State ? labels.state : labels.country;
    // The label in the index decides if there is one; otherwise the labels within the map are
    // compared.
    return label.mdr_lbl != unt::gcNone
               ? label.mdr_lbl == spelling.mdr_lbl
               : unt::TileLabel(label.in_map.lbl_ref) == unt::TileLabel(alpha.label);
}

// One row serves both kinds. Only countries can have a list of states, and 0 stands for an empty
// list.
struct NewSpelling_t {
    std::uint32_t alpha = 0, street = 0, city = 0, state = 0, entry = 0;
};

unt::Table_t PackSpellings(Trim_t& trim, unt::PlaceKind_t kind, const RegionNames_t& names,
                           const RegionLists_t& lists) {
    const bool hasStreets =
        HasFlag(SpellingTable(trim.source, kind), unt::spelling_flag::gcStreetList);
    // Only the entry under the last key sets the width, so entries must grow along with their
    // keys.
    const unsigned entrySize =
        lists.entries.empty() ? 0 : unt::BytesFor(lists.entries.rbegin()->second);
    // The size is shifted into the flags, by 3 for states and by 4 for countries: 2 bytes give 16
    // or 32. Below 4 it takes no more than two bits there.
    Check(entrySize < 4, L"the accelerator of the streets is too large");
    const RecordForm_t<NewSpelling_t> form({
        {8 * unt::BytesFor(names.Alphas().size()), &NewSpelling_t::alpha},
        {hasStreets ? 8 * unt::BytesFor(lists.streets.Records().size()) : 0, &NewSpelling_t::street,
         unt::spelling_flag::gcStreetList},
        {8 * WidthOf(lists.cities), &NewSpelling_t::city, unt::spelling_flag::gcCityList},
        {lists.states.empty() ? 0 : 8 * WidthOf(lists.states), &NewSpelling_t::state,
         unt::country_flag::gcStateList},
        {8 * entrySize, &NewSpelling_t::entry, entrySize << (kind == State ? 3 : 4)},
    });
    TableWriter_t table(trim.out);
    // Records count from 1, and both positions move on with each spelling. The loop must therefore
    // visit the spellings in their new order, where list i belongs to spelling i + 1.
    std::uint32_t cityEnd = 1;
    std::uint32_t stateEnd = 1;
    for (std::size_t i = 0; i < names.Spellings().size(); ++i) {
        const KeptSpelling_t& spelling = names.Spellings()[i];
        const std::uint32_t street = hasStreets ? lists.streets.Find(spelling.street_list) : 0;
        const auto entry = lists.entries.find(street);
        form.Write({.alpha = spelling.first_alpha,
                    .street = street,
                    .city = StartOfNext(lists.cities[i], cityEnd),
                    .state = lists.states.empty() ? 0 : StartOfNext(lists.states[i], stateEnd),
                    .entry = entry != lists.entries.end() ? entry->second : 0},
                   table);
    }
    return table.Finish(form.Bytes(), form.Flags());
}

}  // namespace

unt::Table_t PackAlphas(Trim_t& trim, unt::PlaceKind_t kind, const RegionNames_t& names,
                        const RegionNames_t& countries) {
    const RecordForm_t<RegionAlpha_t> form({
        {8 * trim.maps.Width(), &RegionAlpha_t::map},
        {16, &RegionAlpha_t::number},
        {kind == State ? 16u : 0, &RegionAlpha_t::country},
        {24, &RegionAlpha_t::label},
    });
    TableWriter_t table(trim.out);
    // Starts as a pair of zeros. Spellings count from 1, so the first record always differs from
    // it and gets the mark.
    std::pair<std::uint32_t, std::uint32_t> last;
    names.ForEachAlpha(trim.source, kind, [&](RegionAlpha_t alpha, std::uint32_t spelling) {
        // The country is found by the map's number in the source, so this must happen before the
        // map is renumbered below. A state name that occurs in two countries makes two regions:
        // spelling 4 in country 1 and then in country 2 is marked twice. For countries the second
        // part is always 0.
        const std::pair region(spelling, countries.Find(alpha.map, alpha.country).spelling);
        alpha.label = MarkedLabel(alpha.label, region != last);
        alpha.map = trim.maps.Renumber(alpha.map);
        form.Write(alpha, table);
        last = region;
    });
    return table.Finish(form.Bytes(), AlphaTable(trim.source, kind).flags);
}

// A list that is not empty begins at the count of all numbers at the latest, so the larger of that
// count and the highest number bounds both uses. Lists {5, 9} and {300} have a count of 3 and a
// highest number of 300, which takes 2 bytes.
unsigned WidthOf(const NumberLists_t& lists) {
    std::uint32_t highest = 0;
    std::uint32_t count = 0;
    for (const std::vector<std::uint32_t>& list : lists) {
        for (const std::uint32_t number : list) {
            highest = std::max(highest, number);
        }
        count += static_cast<std::uint32_t>(list.size());
    }
    return unt::BytesFor(std::max(highest, count));
}

// Lists of 2, 0 and 3 numbers begin at 1, 0 and 3, and leave `end` at 6.
std::uint32_t StartOfNext(const std::vector<std::uint32_t>& list, std::uint32_t& end) {
    const std::uint32_t start = end;
    end += static_cast<std::uint32_t>(list.size());
    return list.empty() ? 0 : start;
}

// Writes the numbers without any gap or mark between lists; the boundaries follow from the starts
// in the spelling rows alone.
unt::Table_t PackLists(Trim_t& trim, const NumberLists_t& lists) {
    const unsigned width = WidthOf(lists);
    TableWriter_t table(trim.out);
    for (const std::vector<std::uint32_t>& list : lists) {
        for (const std::uint32_t number : list) {
            table.Put(number, 8 * width);
        }
    }
    return table.Finish(width, 0);
}

RegionAlpha_t GetAlpha(const Source_t& source, unt::PlaceKind_t kind, std::uint32_t record) {
    if (kind == State) {
        unt::MDB_mdr_ustate_alpha_type state;
        Check(MDB_mdr_get_state_alpha(source, state, record));
        return {state.map_rnum, state.state_id, state.cntry_id, state.lbl_ref};
    }
    unt::MDB_mdr_ucntry_alpha_type country;
    Check(MDB_mdr_get_cntry_alpha(source, country, record));
    return {country.map_rnum, country.cntry_id, 0, country.lbl_ref};
}

// The alpha records stand in the order of the spellings, each of which says where its own begin.
RegionNames_t::RegionNames_t(Trim_t& trim, unt::PlaceKind_t kind) {
    Source_t& source = trim.source;
    const unt::Table_t& alphas = AlphaTable(source, kind);
    const std::uint32_t spellingCount = SpellingTable(source, kind).cnt;
    // Behind the last spelling, the alpha records end.
    const auto spellingAt = [&](std::uint32_t number) {
        unt::Spelling_t spelling;
        spelling.alpha_rnum = alphas.cnt + 1;
        Check(number <= spellingCount ? GetSpelling(source, kind, number, spelling)
                                      : unt::Status_t::Ok);
        return spelling;
    };
    mAlphas = NoRecordsOf(source, alphas);
    std::uint32_t kept = 0;
    unt::Spelling_t next = spellingAt(1);
    for (std::uint32_t number = 1; number <= spellingCount; ++number) {
        // Reads one spelling ahead, as the next start is the end of this one. With 6 alpha
        // records, starts of 1, 4 and 4 give the records 1 to 3, none, and 4 to 6.
        const unt::Spelling_t spelling = std::exchange(next, spellingAt(number + 1));
        // Keeps the inner loop within the alpha table and keeps it from reading a record twice.
        Check(spelling.alpha_rnum <= next.alpha_rnum && next.alpha_rnum <= alphas.cnt + 1,
              L"the names of regions are out of order");
        for (std::uint32_t record = spelling.alpha_rnum; record < next.alpha_rnum; ++record) {
            const RegionAlpha_t alpha = GetAlpha(source, kind, record);
            if (trim.maps.Find(alpha.map) == 0) {
                continue;
            }
            mAlphas.Add(record);
            ++kept;
            // A spelling enters with its first kept record, whose new number is `kept`. One whose
            // maps are all dropped never enters, so later spellings move up.
            if (mSpellings.empty() || mSpellings.back().source != number) {
                mSpellings.push_back({number, kept, spelling.lloc_rnum});
            }
            AddRegion(source, kind, alpha, spelling);
        }
    }
    mAlphas.Count();
}

// Lists belong to the main name.
void RegionNames_t::AddRegion(Source_t& source, unt::PlaceKind_t kind, const RegionAlpha_t& alpha,
                              const unt::Spelling_t& spelling) {
    // The caller has just added the spelling, so the size of the list is its new number.
    const auto number = static_cast<std::uint32_t>(mSpellings.size());
    const auto [region, isNew] =
        mRegions.try_emplace(KeyOf(alpha.map, alpha.number), Region_t{number, alpha.country});
    // The first spelling of a region stays unless a later one proves to be the main name. The
    // labels are read only for a region that has more than one.
    if (!isNew && region->second.spelling != number && IsMainName(source, kind, alpha, spelling)) {
        region->second.spelling = number;
    }
}

std::vector<std::uint32_t> RegionNames_t::StreetLists() const {
    std::vector<std::uint32_t> starts;
    std::ranges::transform(mSpellings, std::back_inserter(starts), &KeptSpelling_t::street_list);
    return starts;
}

// A region of a dropped map, or one without a name in the index, gives zeros, which callers test
// for.
RegionNames_t::Region_t RegionNames_t::Find(std::uint32_t map, std::uint32_t number) const {
    const auto found = mRegions.find(KeyOf(map, number));
    return found != mRegions.end() ? found->second : Region_t{};
}

NumberLists_t ListStates(const Source_t& source, const RegionNames_t& states,
                         const RegionNames_t& countries) {
    NumberLists_t lists(countries.Spellings().size());
    states.ForEachAlpha(source, State, [&](const RegionAlpha_t& state, std::uint32_t spelling) {
        const std::uint32_t country = countries.Find(state.map, state.country).spelling;
        // Spellings arrive in rising order, so a look at the last entry is enough to list a state
        // once, even if several maps have it. States whose country has no spelling are left out.
        if (country != 0 && (lists[country - 1].empty() || lists[country - 1].back() != spelling)) {
            lists[country - 1].push_back(spelling);
        }
    });
    return lists;
}

void pack_state_tbls(Trim_t& trim, const RegionNames_t& states, const RegionNames_t& countries,
                     const RegionLists_t& lists) {
    trim.index.state_alpha = PackAlphas(trim, State, states, countries);
    trim.index.state_spl = PackSpellings(trim, State, states, lists);
    trim.index.state_cities = PackLists(trim, lists.cities);
}

void pack_cntry_tbls(Trim_t& trim, const RegionNames_t& countries, const RegionLists_t& lists) {
    // A country lies in no other, so the empty names make each lookup of a country give 0.
    trim.index.cntry_alpha = PackAlphas(trim, Country, countries, {});
    trim.index.cntry_spl = PackSpellings(trim, Country, countries, lists);
    trim.index.cntry_cities = PackLists(trim, lists.cities);
    trim.index.cntry_states = PackLists(trim, lists.states);
}

}  // namespace mdr

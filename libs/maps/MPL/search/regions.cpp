/*
 * Builds the tables of country and state names and searches them in memory. One builder serves
 * both kinds: Countries_t and States_t tell it which engine calls, members and directory methods
 * to use. It collects records or spellings, finds a name and perhaps an abbreviation for each, in
 * the index or in a map, and puts them into two separate tables. Find() takes a run out of each
 * table and merges the two, which works only because both are in the order of the same name
 * comparison. An error from reading the maps is kept with the tables and thrown only when a search
 * finds nothing.
 */
#include "MPL/search/regions.h"

#include <algorithm>
#include <array>
#include <exception>
#include <iterator>
#include <map>

#include "GLO/text.h"
#include "MPL/search/map_directory.h"
#include "MPL/text/title_case.h"
#include "UNT/index/spell/regions.h"
#include "UNT/tile/label_options.h"
#include "base/except.h"

namespace mpl {
namespace {

using Regions_t = std::vector<FoundRegion_t>;
using unt::Status_t;

// Where the index keeps each kind.
struct Countries_t {
    static constexpr auto cKind = unt::PlaceKind_t::Country;
    // The pointers to members are applied to the directory, the work area or the walk with `.*`,
    // so the builder needs no code of its own for countries or states.
    static constexpr auto cMaps = &unt::MDB_mdr_work_area_type::cntry_alpha;
    using Walk_t = unt::MDB_mdr_cntry_spell_sws_type;
    static constexpr auto cFirst = unt::MDB_mdr_get_first_cntry;
    static constexpr auto cNext = unt::MDB_mdr_get_next_cntry;
    static constexpr auto cCurrent = &Walk_t::cntry_idx;
    static constexpr auto cHasSpellings = &MapDirectory_t::HasCountrySpellTable;
    static constexpr auto cSpelling = &MapDirectory_t::GetCountrySpellInfo;
    static constexpr auto cInMap = &MapDirectory_t::GetCountryAlphaInfo;
    static constexpr auto cPlainCount = &MapDirectory_t::CountryOldCount;
    static constexpr auto cPlain = &MapDirectory_t::GetCountryOldInfo;
};

// TableBuilder_t uses these members by name, so they must match those of Countries_t one for one.
struct States_t {
    static constexpr auto cKind = unt::PlaceKind_t::State;
    static constexpr auto cMaps = &unt::MDB_mdr_work_area_type::state_alpha;
    using Walk_t = unt::MDB_mdr_state_spell_sws_type;
    static constexpr auto cFirst = unt::MDB_mdr_get_first_state;
    static constexpr auto cNext = unt::MDB_mdr_get_next_state;
    static constexpr auto cCurrent = &Walk_t::state_idx;
    static constexpr auto cHasSpellings = &MapDirectory_t::HasStateSpellTable;
    static constexpr auto cSpelling = &MapDirectory_t::GetStateSpellInfo;
    static constexpr auto cInMap = &MapDirectory_t::GetStateAlphaInfo;
    static constexpr auto cPlainCount = &MapDirectory_t::StateOldCount;
    static constexpr auto cPlain = &MapDirectory_t::GetStateOldInfo;
};

// Used once, on a temporary: the tables grow in mTables, and Build() moves them out.
template <typename Kind>
class TableBuilder_t {
public:
    explicit TableBuilder_t(const MapDirectory_t& directory) : mDirectory(directory) {}

    RegionTables_t Build() && {
        // Without spellings the plain records are the source. They are in no order to rely on and
        // may repeat a name, so both tables are sorted and thinned out.
        if (!(mDirectory.*Kind::cHasSpellings)()) {
            AddPlainRecords();
            SortWithoutRepeats(mTables.names);
            SortWithoutRepeats(mTables.abbreviations);
            return std::move(mTables);
        }
        if (mDirectory.HasLabelTable()) {
            std::ranges::for_each(Spellings(),
                                  [&](const FoundRegion_t& region) { AddFromIndex(region); });
        } else {
            AddFromMaps(Spellings());
            // AddFromMaps() adds names in the order of the maps, so the names have to be sorted
            // again.
            Sort(mTables.names);
        }
        // Abbreviations were added in the order of their full names, which need not be their own
        // order.
        Sort(mTables.abbreviations);
        return std::move(mTables);
    }

private:
    void AddPlainRecords() {
        // Record numbers start at 1, so the count itself is the last valid number.
        for (std::uint32_t number = 1; number <= (mDirectory.*Kind::cPlainCount)(); ++number) {
            // Number and spelling stay 0 here, which keeps AddFromIndex() from looking for a map.
            AddFromIndex({{}, (mDirectory.*Kind::cPlain)(number).mdr_lbl});
        }
    }

    // Those that the user's language shows, still without their names.
    Regions_t Spellings() const {
        Regions_t regions;
        typename Kind::Walk_t walk;
        walk.reads_names = false;
        Status_t status = Kind::cFirst(mDirectory.WorkArea(), walk);
        for (; status == Status_t::Ok; status = Kind::cNext(mDirectory.WorkArea(), walk)) {
            const std::uint32_t number = walk.*Kind::cCurrent;
            const unt::Spelling_t spelling = (mDirectory.*Kind::cSpelling)(number);
            // A spelling without a base is its own main name: spelling 5 with base 3 gives number
            // 3, and with base 0 it gives number 5.
            regions.push_back({{},
                               spelling.mdr_lbl,
                               spelling.base_spl != 0 ? spelling.base_spl : number,
                               number});
        }
        // NotFound is the usual end of the walk. Any other status must not pass for the end, or a
        // damaged index would look like a short list.
        if (status != Status_t::NotFound) {
            MdbCheck(status);
        }
        return regions;
    }

    // The records of the maps that have the spelling. A zone has none.
    unt::RecordRun_t MapsOf(const FoundRegion_t& region) const {
        const unt::MDB_mdr_work_area_type& index = mDirectory.WorkArea();
        unt::RecordRun_t maps;
        MdbFound(FindSpellingSlice(index, {region.spelling, Kind::cKind},
                                   &unt::Spelling_t::alpha_rnum, index.*Kind::cMaps, maps));
        return maps;
    }

    // A spelling without a label of its own has one in its maps.
    void AddFromIndex(const FoundRegion_t& region) {
        // The second condition keeps out plain records, whose spelling 0 stands for none and can't
        // be looked up in the maps.
        if (region.labelId == unt::gcNone && region.spelling != 0) {
            return AddFromMap(region);
        }
        Add(region, mDirectory.GetLabel(region.labelId, 0),
            mDirectory.GetLabel(region.labelId, unt::lbl_option::gcOnlySecondPart));
    }

    // Map by map, so that each is opened once.
    void AddFromMaps(const Regions_t& regions) {
        // The key is the record number of the first map that has the spelling. Iteration goes by
        // ascending key, so regions of the same map follow one another even if their names are far
        // apart in the alphabet.
        std::multimap<std::uint32_t, FoundRegion_t> byMap;
        for (const FoundRegion_t& region : regions) {
            // A region without maps has no source for a name and is left out of the tables.
            if (const unt::RecordRun_t maps = MapsOf(region); !maps.IsEmpty()) {
                byMap.emplace((mDirectory.*Kind::cInMap)(maps.first).map_rnum, region);
            }
        }
        for (const auto& [map, region] : byMap) {
            AddFromMap(region);
        }
    }

    std::wstring LabelInMap(std::uint32_t record, std::uint32_t options) const {
        const auto inMap = (mDirectory.*Kind::cInMap)(record);
        // One more than the longest name, for the terminating zero.
        std::array<char, unt::gcLongestIndexName + 1> text{};
        MdbCheck(mDirectory.GetQmapLabelString(text, inMap.map_rnum, inMap.lbl_ref, options));
        return glo::wstring(text.data(), mDirectory.Encoding());
    }

    // The first map that can be read gives the name.
    void AddFromMap(const FoundRegion_t& region) {
        const unt::RecordRun_t maps = MapsOf(region);
        std::exception_ptr error;
        for (std::uint32_t map = maps.first; map < maps.End(); ++map) {
            try {
                // Both labels are read before Add() is entered, so a failure at the second one
                // leaves no half-added region behind.
                return Add(region, LabelInMap(map, 0),
                           LabelInMap(map, unt::lbl_option::gcOnlySecondPart));
            } catch (const Exception_t&) {
                // The loop goes on to the next map; if none can be read, the error of the last one
                // remains.
                error = std::current_exception();
            }
        }
        // Reached only when no map gave a name. The region is then missing from the tables, and an
        // error kept from an earlier region isn't overwritten by an empty one.
        mTables.error = error ? error : mTables.error;
    }

    // The region is a copy, so its name can be replaced for the second table while the entry in
    // the first keeps the full name.
    void Add(FoundRegion_t region, const std::wstring& name, const std::wstring& abbreviation) {
        region.name = name;
        mTables.names.push_back(region);
        if (!abbreviation.empty()) {
            region.name = abbreviation;
            region.isAbbreviation = true;
            mTables.abbreviations.push_back(region);
        }
    }

    void Sort(Regions_t& table) const {
        // Stable, so equal names keep the order in which they were added, and SortWithoutRepeats()
        // keeps the first of them.
        std::ranges::stable_sort(table,
                                 WNameLessThan_t{mDirectory.SortWorkArea(), mDirectory.Encoding()},
                                 &FoundRegion_t::name);
    }

    void SortWithoutRepeats(Regions_t& table) const {
        Sort(table);
        const WNameEqual_t isEqual{mDirectory.SortWorkArea(), mDirectory.Encoding()};
        // unique() drops only neighbours that are equal, so the table has to be sorted first.
        table.erase(std::ranges::unique(table, isEqual, &FoundRegion_t::name).begin(), table.end());
    }

    const MapDirectory_t& mDirectory;
    RegionTables_t mTables;
};

// The entries from the nearest one on, or the run of those that equal the text.
Regions_t FindIn(const Regions_t& table, std::size_t limit, const RegionCriteria_t& criteria,
                 const WNameLessThan_t& isLess) {
    const WNameEqual_t isEqual{isLess.order, isLess.encoding};
    const bool isExact = criteria.type != gcFromNearestName;
    // Looking for the nearest name relies on the sorted table: with AUSTRIA and ITALY, the text B
    // leads to ITALY. An exact search for B finds no entry.
    auto entry = std::ranges::find_if(table, [&](const FoundRegion_t& region) {
        return isExact ? isEqual(region.name, criteria.text) : !isLess(region.name, criteria.text);
    });
    Regions_t found;
    // A limit of 0 ends the loop at once, which is how Find() leaves out a kind of name that isn't
    // wanted.
    for (; entry != table.end() && found.size() < limit &&
           (!isExact || isEqual(entry->name, criteria.text));
         ++entry) {
        found.push_back(*entry);
    }
    return found;
}

}  // namespace

RegionCriteria_t::RegionCriteria_t(const std::wstring& text, NameKind_t kind, SearchType_t type)
    : text(glo::toupperstr(text)), kind(kind), type(type) {}

std::wstring FoundRegion_t::Name(const MapDirectory_t& /*directory*/, std::uint32_t options) const {
    std::wstring text = name;
    // An abbreviation keeps its capitals; title case would turn ITA into Ita.
    if ((options & unt::lbl_option::gcTitleCase) != 0 && !isAbbreviation) {
        TitleCase(text);
    }
    return text;
}

std::wstring FoundRegion_t::DisplayName(const MapDirectory_t& directory) const {
    return Name(directory, unt::lbl_option::gcTitleCase);
}

RegionTables_t RegionTables_t::OfCountries(const MapDirectory_t& directory) {
    return TableBuilder_t<Countries_t>(directory).Build();
}

RegionTables_t RegionTables_t::OfStates(const MapDirectory_t& directory) {
    return TableBuilder_t<States_t>(directory).Build();
}

Regions_t RegionTables_t::Find(const RegionCriteria_t& criteria,
                               const WNameLessThan_t& isLess) const {
    using enum NameKind_t;
    // An enum can hold any number of its underlying type, so a value cast from a caller's raw
    // number is checked here.
    base::Assert(criteria.kind == Names || criteria.kind == Abbreviations || criteria.kind == Both);
    const Regions_t foundNames =
        FindIn(names, criteria.kind != Abbreviations ? cMostNames : 0, criteria, isLess);
    const Regions_t foundAbbreviations =
        FindIn(abbreviations, criteria.kind != Names ? cMostAbbreviations : 0, criteria, isLess);
    Regions_t found;
    // For equal names merge() takes the entry of the first range first, so the names must be the
    // first argument. At most 24 + 16 = 40 entries come out.
    std::ranges::merge(foundNames, foundAbbreviations, std::back_inserter(found), isLess,
                       &FoundRegion_t::name, &FoundRegion_t::name);
    // Missing names matter only if the search found nothing, for then the wanted one may be among
    // them.
    if (found.empty() && error) {
        std::rethrow_exception(error);
    }
    return found;
}

}  // namespace mpl

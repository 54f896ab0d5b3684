#pragma once

#include <cstdint>
#include <exception>
#include <string>
#include <vector>

#include "MPL/search/name_comparison.h"
#include "MPL/search/name_criteria.h"
#include "UNT/core/status.h"

// Countries and states are few, so a directory reads their names once and searches them in memory.
// The two kinds differ only in the tables of the index that they come from.
namespace mpl {

class MapDirectory_t;

enum class NameKind_t : std::uint32_t { Names = 0, Both = 0x10, Abbreviations = 0x80 };

// With gcFromNearestName the lists go on from the text. Every other type asks for the whole name.
struct RegionCriteria_t {
    RegionCriteria_t(const std::wstring& text, NameKind_t kind, SearchType_t type);

    std::wstring text;  // in capitals
    NameKind_t kind;
    SearchType_t type;
};

struct FoundRegion_t {
    // Of the options only title case counts, and not for an abbreviation.
    std::wstring Name(const MapDirectory_t& directory, std::uint32_t options) const;
    std::wstring DisplayName(const MapDirectory_t& directory) const;

    std::wstring name;
    std::uint32_t labelId = unt::gcNone;
    // Only in an index with spellings; otherwise 0, like `spelling`.
    std::uint32_t number = 0;    // the spelling of its main name
    std::uint32_t spelling = 0;  // that of this name
    bool isAbbreviation = false;
};

using CountryCriteria_t = RegionCriteria_t;
using StateCriteria_t = RegionCriteria_t;
using FoundCountry_t = FoundRegion_t;
using FoundState_t = FoundRegion_t;

// All countries, or all states, of an index.
struct RegionTables_t {
    static constexpr std::size_t cMostNames = 24;
    static constexpr std::size_t cMostAbbreviations = 16;

    // An index with spellings is in their order already, unless its names lie in the maps. It may
    // list a name twice; one without does not.
    static RegionTables_t OfCountries(const MapDirectory_t& directory);
    static RegionTables_t OfStates(const MapDirectory_t& directory);

    // Where both kinds are asked for, an abbreviation comes after an equal name. Throws `error`
    // when it finds nothing.
    std::vector<FoundRegion_t> Find(const RegionCriteria_t& criteria,
                                    const WNameLessThan_t& isLess) const;

    std::vector<FoundRegion_t> names, abbreviations;
    std::exception_ptr error;  // set when names are missing that only damaged maps have
};

}  // namespace mpl

#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "MPL/map/features.h"
#include "MPL/search/directory_search.h"
#include "UNT/index/special/survey_grid.h"

// The public land survey (PLS) is walked from the top: its states, a state's townships, their
// ranges, their sections, and at last the areas of a section in the maps. The criteria of a level
// name a record of the level above; 0 has nothing below it.
namespace mpl {

struct PlsStateCriteria_t {};
struct PlsTownshipCriteria_t {
    std::uint32_t state = 0;
};
struct PlsRangeCriteria_t {
    std::uint32_t township = 0;
};
struct PlsSectionCriteria_t {
    std::uint32_t range = 0;
};
struct PlsAreaCriteria_t {
    std::uint32_t section = 0;
    unt::MDB_pls_info_input_type description = {};  // the search fills in its state id
};

// Below the states, a name is the plain number.
template <typename Record>
struct FoundPls_t {
    std::wstring Name(const MapDirectory_t& directory, std::uint32_t options) const;
    std::wstring DisplayName(const MapDirectory_t& directory) const;

    std::uint32_t number = unt::gcNone;
    Record record;
};
using FoundPlsState_t = FoundPls_t<unt::MDB_mdr_pls_ustate_type>;
using FoundPlsTownship_t = FoundPls_t<unt::MDB_mdr_pls_utownship_type>;
using FoundPlsRange_t = FoundPls_t<unt::MDB_mdr_pls_urange_type>;
using FoundPlsSection_t = FoundPls_t<unt::MDB_mdr_pls_usection_type>;

struct FoundPlsArea_t {
    std::uint32_t productId = 0, regionId = 0;
    Area_t area;
};

// What the areas of a section say of themselves.
unt::MDB_pls_info_input_type DescriptionOf(const FoundPlsState_t& state,
                                           const FoundPlsTownship_t& township,
                                           const FoundPlsRange_t& range,
                                           const FoundPlsSection_t& section);

// Counts through the records of one level.
struct PlsSearch_t : DirectorySearch_t {
    bool FindNext() { return ++current <= last; }

    std::uint32_t current = 0, last = 0;
};

struct PlsStateSearch_t : PlsSearch_t {
    FoundPlsState_t ProduceResult(const MapDirectory_t& directory) const;
};
struct PlsTownshipSearch_t : PlsSearch_t {
    FoundPlsTownship_t ProduceResult(const MapDirectory_t& directory) const;
};
struct PlsRangeSearch_t : PlsSearch_t {
    FoundPlsRange_t ProduceResult(const MapDirectory_t& directory) const;
};
struct PlsSectionSearch_t : PlsSearch_t {
    FoundPlsSection_t ProduceResult(const MapDirectory_t& directory) const;
};
struct PlsAreaSearch_t : PlsSearch_t {
    // Nothing when the map has no such area, which ends the search. Throws MapException_t when the
    // family's map index is missing or lacks the map.
    std::optional<FoundPlsArea_t> ProduceResult(const MapDirectory_t& directory) const;

    unt::MDB_pls_info_input_type description;
};

}  // namespace mpl

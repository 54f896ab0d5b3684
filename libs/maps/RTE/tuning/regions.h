#pragma once

#include <cstddef>
#include <cstdint>

#include "GEO/position.h"

// Parts of the world whose road networks the search treats differently.
namespace unt {

enum class SearchRegion_t : std::uint8_t {
    NorthAmerica = 0,
    Europe = 1,
    Australasia = 2,
    Austria = 3,  // lies in Europe too
    Anywhere = 4,
};

// The rows of the tuning tables.
enum class TuningRegion_t : std::uint8_t { Other = 0, NorthAmerica, Europe, Australasia };
inline constexpr std::size_t gcTuningRegionCount = 4;

// The smallest region that holds the position.
SearchRegion_t rte_region_for_position(const scposn_type& position);
bool rte_is_position_in_region(const scposn_type& position, SearchRegion_t region);

TuningRegion_t rte_region_to_rpo_region(SearchRegion_t region);

}  // namespace unt

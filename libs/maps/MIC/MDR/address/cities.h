#pragma once

#include "MIC/MDR/address/regions.h"

namespace mdr {

// The cities that each state and each country lists, by new numbers.
struct RegionCities_t {
    NumberLists_t of_states, of_countries;
};

// Where the streets of the kept cities are listed in the source.
PlaceLists_t ListCityStreets(const Trim_t& trim, const KeptRecords_t& cities);

RegionCities_t pack_addr_city_tbl(Trim_t& trim, const KeptRecords_t& cities,
                                  const PlaceLists_t& streets, const RegionNames_t& states,
                                  const RegionNames_t& countries);

}  // namespace mdr

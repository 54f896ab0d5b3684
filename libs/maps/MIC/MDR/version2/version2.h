#pragma once

#include "MIC/MDR/trim.h"

// An index of the second version lists its places by state or by country, never by both. Cities
// lead into the streets of their region, and each region has accelerators of its own.
namespace mdr {

// The tables of streets, places and features, in the order of the file. Throws Exception_t for an
// index with both lists or with none.
void do_v2_packing(Trim_t& trim);

}  // namespace mdr

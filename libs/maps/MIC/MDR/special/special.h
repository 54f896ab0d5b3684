#pragma once

#include "MIC/MDR/trim.h"

// Tables that only some products have. Their fields take no whole bytes, and of these all are
// copied but for the references to maps and to other records.
namespace mdr {

// The phone numbers of points of interest, in two parts, each with a table of places to begin a
// search at; and the area codes.
void pack_phone_num_tbls(Trim_t& trim);
void pack_phone_acode_tbl(Trim_t& trim);

// Japanese addresses, with a table for each level from the prefecture down to the house, and the
// points of interest at them.
void pack_japan_addr_to_poi_tbl(Trim_t& trim);
void pack_japan_addr_tbls(Trim_t& trim);

}  // namespace mdr

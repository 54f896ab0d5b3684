#pragma once

#include "MIC/MDR/trim.h"

namespace mdr {

void pack_addr_pcode_tbl(Trim_t& trim);

// All other tables of places and streets in an index of the first version.
void pack_addresses(Trim_t& trim);

// Lists of the abbreviations that streets begin and end with, which name no map.
void pack_prefix_token_tbls(Trim_t& trim);
void pack_suffix_token_tbls(Trim_t& trim);

// Copies the address formats, also for an index of the second version.
void pack_addr_frmt_tbl(Trim_t& trim);
// Copies the characters that part words, also for an index of the second version.
void pack_word_delim_str(Trim_t& trim);

}  // namespace mdr

#pragma once

#include "MIC/MDR/trim.h"

// Tables that occur more than once: for streets and for features, in an index and in its companion.
namespace mdr {

void pack_map_id_tbl(Trim_t& trim);

// The lists of types, with those that `trim.feature_types` names.
void pack_feat_list_tbls(Trim_t& trim);

// The older kind of accelerator has a key for every few thousand records.
struct SparseLayout_t {
    unsigned key_size;
    std::uint32_t interval;  // the records between two keys
};
constexpr SparseLayout_t SparseLayout(const unt::Table_t& accelerator) {
    return {unt::Bits(accelerator.flags, 8, 8), 1024 * unt::Bits(accelerator.flags, 0, 8)};
}

// `old` is the source's accelerator, and `records` are the kept ones that it leads into.
unt::Table_t pack_sparse_ndx(Trim_t& trim, const unt::Table_t& old, const KeptRecords_t& records);

}  // namespace mdr

#pragma once

#include "MIC/MDR/trim.h"

namespace mdr {

// The features of all groups: their records, the groups, and for quick searches their index and the
// lists of each type.
void pack_features(Trim_t& trim);

// Only the records and the groups, as a companion file has them.
void pack_feature_records(Trim_t& trim);

}  // namespace mdr

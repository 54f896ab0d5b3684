#pragma once

#include "MIC/MDR/trim.h"

namespace mdr {

// About how many bytes a trim to these maps writes. It reads none of their records: how many there
// are of each kind, and how long they are in the source, tells enough.
std::uint64_t EstimatedSize(Source_t& source, const KeptMaps_t& maps);

}  // namespace mdr

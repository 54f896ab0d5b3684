#pragma once

#include <cstdint>
#include <span>

#include "UNT/road/config/config.h"

namespace unt {

// Puts a price on the first thing that the configuration still forbids, in the order in which a
// user would give them up. Answers its bits of `relaxed_avoids`, or 0 when nothing is left.
// `vignettes` are the configuration's.
std::uint32_t relax_avoids(MDB_rte_cfg_type& cfg, std::span<Vignette_t> vignettes);

}  // namespace unt

#pragma once

#include "RTE/guide/walk/pass.h"
#include "RTE/guide/walk/refinement.h"

namespace unt::guide {

// On a fast road a keep is also announced at the last junction before it that leaves a choice, so
// that the driver gets into the right lane. That may insert a node; `index` stays with its own.
Status_t AnnounceKeepEarly(Pass_t& pass, const Step_t& step, std::size_t& index);

}  // namespace unt::guide

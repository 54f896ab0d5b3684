#pragma once

#include "base/resource.h"

namespace mic {

// About the maps on a device. Sizes and names are joined to these texts directly.
inline constexpr base::string::TextTable_t Text("mic");

}  // namespace mic

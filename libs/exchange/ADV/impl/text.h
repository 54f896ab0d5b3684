/*
 * Gives adventure code one shared table of texts, named "adv".
 */
#pragma once

#include "base/resource.h"

namespace adv::impl {

inline constexpr base::string::TextTable_t Text("adv");

}  // namespace adv::impl

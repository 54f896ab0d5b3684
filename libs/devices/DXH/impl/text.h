/*
 * Looks up the library's texts for users by their keys.
 */
#pragma once

#include "base/resource.h"

namespace dxh {

inline constexpr base::string::TextTable_t Text("dxh");

}  // namespace dxh

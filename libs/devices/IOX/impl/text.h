#pragma once

#include "base/resource.h"

namespace iox {

inline constexpr base::string::TextTable_t Text("udb");  // it has no table of its own

}  // namespace iox

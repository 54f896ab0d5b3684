#pragma once

#include "base/resource.h"

namespace app {

// The texts of the program. A key is the English sentence or its first words.
inline constexpr base::string::TextTable_t Text("Localizable");

}  // namespace app

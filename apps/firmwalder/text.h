#pragma once

#include <string>

#include "base/resource.h"

namespace app {

// A text of the program. Its key is the English sentence or the first words of it; `values` fill
// the places of the translation in their order.
template <typename... Values>
std::wstring Text(const char* key, const Values&... values) {
    return base::string::Resource("Localizable", key, __FILE__, __LINE__, values...);
}

}  // namespace app

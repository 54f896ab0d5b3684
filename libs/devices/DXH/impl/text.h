#pragma once

#include "WIN/resource.h"

namespace dxh {

// A text of this library in the user's language, with the values in its places.
template <typename... Values>
std::wstring Text(const wchar_t* key, const Values&... values) {
    return win::ResourceString(L"dxh", key, __FILE__, __LINE__, values...);
}

}  // namespace dxh

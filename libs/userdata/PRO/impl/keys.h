#pragma once

#include <string>
#include <vector>

#include "WIN/registry.h"

namespace pro::impl {

inline constexpr wchar_t gcRoutingKey[] = L"Routing";  // holds the route preferences

// The sub key of that name. A value that stands in its place is removed: nothing could be stored
// below it.
win::RegKey_t ClaimKey(win::RegKey_t parent, const std::wstring& name);

// Characters that would divide or end a key's path become "-".
std::wstring AsKeyName(std::wstring name);
bool IsKeyName(const std::wstring& name);

// The names of the sub keys, without those that no path can name.
std::vector<std::wstring> SubKeyNames(const win::RegKey_t& key);

// The ids of the sub keys that are named as custom profiles are. Others are not ours. One without
// values is no profile: another program has only taken the number, or has removed the profile while
// its preferences were changed here.
std::vector<int> CustomProfileIds(const win::RegKey_t& key);

}  // namespace pro::impl

/*
 * Guards what the profile code reads from the registry and uses as key names, so that
 * CustomProfileIds() lists only sub keys that can be opened and are named by a plain number.
 */
#include "PRO/impl/keys.h"

#include <algorithm>
#include <utility>

#include "PRO/profile.h"

namespace pro::impl {

win::RegKey_t ClaimKey(win::RegKey_t parent, const std::wstring& name) {
    if (parent.ValueExists(name) && !parent.SubKeyExists(name)) {
        parent.Delete(name);
    }
    return {parent, name};
}

std::wstring AsKeyName(std::wstring name) {
    std::ranges::replace_if(
        name, [](wchar_t each) { return each == L'/' || each == L'\\' || each == L'\0'; }, L'-');
    return name;
}

bool IsKeyName(const std::wstring& name) {
    return !name.empty() && AsKeyName(name) == name;
}

std::vector<std::wstring> SubKeyNames(const win::RegKey_t& key) {
    std::vector<std::wstring> names;
    for (int index = 0, count = key.SubKeyCount(); index < count; ++index) {
        names.push_back(key.SubKeyName(index));
    }
    std::erase_if(names, [](const std::wstring& name) { return !IsKeyName(name); });
    return names;
}

std::vector<int> CustomProfileIds(const win::RegKey_t& key) {
    std::vector<int> ids;
    for (const std::wstring& name : SubKeyNames(key)) {
        // Text that is no number counts as 0, which the lower bound then rejects.
        const std::int64_t id = win::stored::NumberFromText(name).value_or(0);
        // The number must be written as the name is: "020" is left out, since 20 is written "20".
        // The range check comes before the cast, so 2147483648 is not cut down to another id.
        if (id >= gcFirstOldCustomId && std::in_range<int>(id) && std::to_wstring(id) == name &&
            win::RegKey_t(key, name).ValueCount() > 0) {
            ids.push_back(static_cast<int>(id));
        }
    }
    return ids;
}

}  // namespace pro::impl

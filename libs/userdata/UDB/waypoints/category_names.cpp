#include "UDB/waypoints/category_names.h"

#include "UDB/impl/texts.h"

namespace udb {

WaypointCategoryNames_t::WaypointCategoryNames_t(const win::RegKey_t& settings) {
    LoadCategories(win::RegKey_t(settings, L"WaypointCategoryNames"));
}

std::vector<std::wstring> WaypointCategoryNames_t::CategoryNames() const {
    const win::SmartCriticalSection_t locked(mLock);
    std::vector<std::wstring> names;
    for (const auto& name : mNames) {
        names.push_back(name.Get());
    }
    return names;
}

void WaypointCategoryNames_t::SetCategoryName(std::size_t index, const std::wstring& name) {
    const win::SmartCriticalSection_t locked(mLock);
    mNames.at(index).Set(name);
    for (WptCatNamesListener_t* listener : mListeners) {
        listener->CategoryNamesChanged();
    }
}

void WaypointCategoryNames_t::AddListener(WptCatNamesListener_t* listener) {
    base::Assert(listener != nullptr);
    const win::SmartCriticalSection_t locked(mLock);
    mListeners.insert(listener);
}

void WaypointCategoryNames_t::RemoveListener(WptCatNamesListener_t* listener) {
    const win::SmartCriticalSection_t locked(mLock);
    mListeners.erase(listener);
}

void WaypointCategoryNames_t::LoadCategories(const win::RegKey_t& key) {
    constexpr std::size_t cFirstTextNumber = 478;
    for (std::size_t index = 0; index < gcCount; ++index) {
        mDefaults.push_back(Text("IDS_UDB_" + std::to_string(cFirstTextNumber + index)));
        auto& name =
            mNames.emplace_back(key, L"Category" + std::to_wstring(index + 1), mDefaults.back());
        if (name.Get().size() > gcMaxLength) {
            name.SetToDefault();
        }
    }
}

WaypointCategoryNames_t& WaypointCategoryNames() {
    static auto& names = *new WaypointCategoryNames_t(win::SettingsKey());
    return names;
}

}  // namespace udb

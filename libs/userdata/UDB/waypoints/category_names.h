#pragma once

#include <cstddef>
#include <set>
#include <string>
#include <vector>

#include "WIN/lock.h"
#include "WIN/registry.h"

namespace udb {

class WptCatNamesListener_t {
public:
    virtual ~WptCatNamesListener_t() = default;
    // Called on the thread that changed a name. It may ask for the names, but not add or remove
    // listeners.
    virtual void CategoryNamesChanged() = 0;
};

// The names of the categories that waypoints can belong to. They are settings: a waypoint keeps
// only a bit for each. Safe on any thread.
class WaypointCategoryNames_t {
public:
    static constexpr std::size_t gcCount = 16;
    static constexpr std::size_t gcMaxLength = 16;

    // Replaces a stored name that is too long by its default.
    explicit WaypointCategoryNames_t(const win::RegKey_t& settings);

    std::vector<std::wstring> CategoryNames() const;
    std::vector<std::wstring> GetCategoryStrings() const { return CategoryNames(); }
    const std::vector<std::wstring>& DefaultValues() const { return mDefaults; }
    const std::vector<std::wstring>& GetDefaultStrings() const { return mDefaults; }

    // Categories count from 0; an index beyond the last throws std::out_of_range.
    void SetCategoryName(std::size_t index, const std::wstring& name);
    const std::wstring& DefaultValue(std::size_t index) const { return mDefaults.at(index); }

    void AddListener(WptCatNamesListener_t* listener);
    void RemoveListener(WptCatNamesListener_t* listener);

private:
    void LoadCategories(const win::RegKey_t& key);

    std::vector<std::wstring> mDefaults;
    mutable win::CriticalSection_t mLock;  // for what follows
    std::vector<win::RegValue_t<std::wstring>> mNames;
    std::set<WptCatNamesListener_t*> mListeners;
};

WaypointCategoryNames_t& WaypointCategoryNames();

}  // namespace udb

#pragma once

#include <functional>
#include <map>
#include <set>
#include <string>

namespace udb {
class Database_t;
}

namespace dxh {

// Gives files from several folders places in one folder, where they may be named alike: the second
// "IMG_1.JPG" becomes "IMG_1 (2).JPG". The same file gets the same place again.
class SeparatePaths_t {
public:
    using MayTake_t = std::function<bool(const std::wstring& place)>;

    // Files that the database's waypoints and raster overlays name keep their places to themselves.
    SeparatePaths_t(const std::wstring& folder, const udb::Database_t& database);

    // Passes over the places that `mayTake` refuses.
    const std::wstring& For(const std::wstring& file, const MayTake_t& mayTake = nullptr);

    bool IsInFolder(const std::wstring& path) const { return path.starts_with(mFolder); }

private:
    bool Take(const std::wstring& name);  // false when it is taken

    std::wstring mFolder;
    std::set<std::wstring> mTakenNames;  // in upper case: many volumes ignore letter case
    std::map<std::wstring, std::wstring> mPlaces;
};

}  // namespace dxh

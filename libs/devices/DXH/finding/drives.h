#pragma once

#include <map>
#include <set>
#include <string>

namespace dxh {

// The mounted volumes that can be taken out, sorted by their description files. The finders of one
// search share it, so that each volume is looked at once and listed by one finder only.
//
// Each thread has a table of its own: searches on several threads don't disturb each other.
class Drives_t {
public:
    // Paths of volumes, which end in "/", with their names.
    using Volumes_t = std::map<std::wstring, std::wstring>;

    // Looks at the volumes that lie below one of the folders, or at all when there are none.
    void Find(const std::set<std::wstring>& folders);
    void Clear();
    bool IsFound() const { return mIsFound; }

    const Volumes_t& Described() const { return mDescribed; }  // with a valid description file
    const Volumes_t& Plain() const { return mPlain; }          // without any
    const Volumes_t& Excluded() const { return mExcluded; }    // not below the folders
    // The volumes with a damaged description file. Looks at all volumes if nobody has looked yet.
    const Volumes_t& InvalidMassStorage();

private:
    Volumes_t* PlaceOf(const std::wstring& volume, const std::set<std::wstring>& folders);

    bool mIsFound = false;
    Volumes_t mDescribed;
    Volumes_t mPlain;
    Volumes_t mInvalid;
    Volumes_t mExcluded;
};

Drives_t& Drives();

// Where the description file of a volume is, or would be.
std::wstring BrelkoDeviceFilePath(const std::wstring& volume);

}  // namespace dxh

#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace tdb {
class Product_t;
}
namespace udb {
class Database_t;
}

namespace mic {

// Which files of the chosen maps go into an image.
struct ImageContent_t {
    bool withElevation = true;
    bool withoutRouting = false;  // some products leave their road networks out by themselves

    bool Includes(const std::wstring& fileName, const tdb::Product_t& product) const;
};

// The size in bytes of the image that CreateMapImage() would make, without the sort files and city
// indexes. GetMapsSize() tells its size without any index or traffic file.
//
// The files of the maps are known only if tdb::ProductDir_t::AllowMapInstallation(true) was called
// before the product directory was first used. Both throw dsk::DiskFull_t or
// dsk::ExceededMaxDiskSize_t when no image can hold the maps, and tdb::BadProductInstallation_t for
// a family that is not installed. A damaged index or traffic file is a glo::Exception_t.
std::uint64_t GetSizeEstimate(const udb::Database_t& maps, const ImageContent_t& content);
std::uint64_t GetMapsSize(const udb::Database_t& maps, const ImageContent_t& content);

// In bytes: the longest file that a memory card can hold.
inline constexpr std::uint64_t gcLargestImage = 0xFFFFFFFF;

using FileSizes_t = std::vector<std::uint64_t>;

// The size of an image with such files. Throws dsk::DiskFull_t or dsk::ExceededMaxDiskSize_t when
// they fit no image.
std::uint64_t ImageSize(const FileSizes_t& files);

// Appends sizes. Files that don't exist are passed over.
void GetFileSizes(const std::vector<std::wstring>& paths, FileSizes_t& sizes);

}  // namespace mic

#include "MIC/impl/image_plan.h"

#include <algorithm>

#include "DSK/error.h"
#include "DSK/used_blocks.h"

namespace mic::impl {
namespace {

constexpr std::uint64_t cSectorSize = 512;

}  // namespace

// The file ends with the partition, and its geometry may say more. So an image that doesn't fill
// its disk can take all the room there is, also what is left of a cylinder.
ImagePlan_t PlanImage(const FileSizes_t& files, const ImageOptions_t& options) {
    const std::uint64_t room = std::min(options.sizeLimit.value_or(gcLargestImage), gcLargestImage);
    dsk::Geometry_t geometry = dsk::LargestGeometryFittingIn(static_cast<std::uint32_t>(room));
    if (options.isWholeDisk) {
        const dsk::PartitionParams_t all(geometry.Capacity());
        const dsk::UsedBlocks_t needed(files, all.blockExponent);
        if (needed.TotalBlocks() > all.blockCount) {
            throw dsk::DiskFull_t(__FILE__, __LINE__);
        }
        return {geometry, all, needed.RootDirectoryBlocks()};
    }
    const dsk::UsedBlocks_t needed(files);
    if (needed.Sectors() > room / cSectorSize) {
        throw dsk::DiskFull_t(__FILE__, __LINE__);
    }
    if (room == gcLargestImage || needed.Sectors() > geometry.Capacity()) {
        ++geometry;
    }
    return {geometry, {needed.TotalBlocks(), needed.BlockExponent()}, needed.RootDirectoryBlocks()};
}

}  // namespace mic::impl

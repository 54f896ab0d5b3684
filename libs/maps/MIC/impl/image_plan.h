#pragma once

#include "DSK/geometry.h"
#include "MIC/map_image.h"

namespace mic::impl {

// The measures of an image with one partition.
struct ImagePlan_t {
    dsk::Geometry_t geometry;
    dsk::PartitionParams_t partition;
    std::uint16_t rootDirectoryBlocks = 0;
};

// Plans an image for files of these sizes. It is never longer than its limit, nor than
// gcLargestImage: what needs more throws dsk::DiskFull_t or dsk::ExceededMaxDiskSize_t. A limit
// that holds no sector throws base::except::OutOfRange_t.
ImagePlan_t PlanImage(const FileSizes_t& files, const ImageOptions_t& options);

}  // namespace mic::impl

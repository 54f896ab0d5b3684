/*
 * Reads the icons of trails on demand and keeps them by product and trail. HasImage fills the list
 * and ImageItem just looks things up, so the first has to succeed before the second is called.
 * Failures are not remembered, so a trail without a usable icon is searched for again on each
 * call.
 */
#include "MAP/symbols/trail_images.h"

#include <vector>

#include "MPL/family/named_trails.h"
#include "base/except.h"

namespace map {

bool TrailImageList_t::HasImage(std::uint32_t productId, std::uint32_t trailId) {
    using Lock_t = win::SmartReadWriteMutex_t;
    Lock_t lock(mLock, Lock_t::Reading);
    if (mImages.contains({productId, trailId})) {
        return true;
    }
    // The search and the insertion need the lock for writing; an icon that is already known gets
    // by with reading.
    lock.Promote();
    std::vector<std::uint8_t> icon;
    if (!mpl::NamedTrailSearch().GetTrailIcon(productId, trailId, icon)) {
        return false;
    }
    const auto image = gdi::LoadPngImage(icon);
    if (!image) {
        return false;
    }
    // Leaves an existing entry as it is, and a std::map does not move its elements, so references
    // handed out earlier stay valid.
    mImages.try_emplace({productId, trailId}, *image);
    return true;
}

const gdi::CoreGraphicsImage_t& TrailImageList_t::ImageItem(std::uint32_t productId,
                                                            std::uint32_t trailId) const {
    const win::SmartReadWriteMutex_t lock(mLock, win::SmartReadWriteMutex_t::Reading);
    const auto image = mImages.find({productId, trailId});
    base::Assert(image != mImages.end());
    return image->second;
}

}  // namespace map

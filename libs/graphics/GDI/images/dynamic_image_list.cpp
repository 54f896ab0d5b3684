/*
 * Keeps a growing list of images that threads can read while others add to it. Add and ImageItem
 * take the lock themselves, while AddImpl and ShrinkImpl rely on the caller for it. Readers get a
 * counted reference to an item, so the list can drop that item without ending it.
 */
#include "GDI/images/dynamic_image_list.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace gdi {

namespace {

using Hold_t = win::SmartReadWriteMutex_t;

bool Exceeds(const Size_t& size, const Size_t& maximum) {
    return size.width > maximum.width || size.height > maximum.height;
}

CGImageRef Shrunk(const CoreGraphicsImage_t& image, const Size_t& maximum) {
    const Size_t size = image.Size();
    // A side can be 0 points, as with one pixel at scale 2, so both are raised to 1 before the
    // division.
    const double aspect = std::max(size.width, 1.0) / std::max(size.height, 1.0);
    // With a maximum of 50 by 40, an image of 200 by 100 becomes 50 by 25, and one of 100 by 200
    // becomes 20 by 40. A square one takes the maximum's height.
    const double width =
        aspect > 1 ? std::trunc(maximum.width) : aspect * std::trunc(maximum.height);
    const double height = aspect > 1 ? width / aspect : maximum.height;
    return image.Picture()->Resized(static_cast<int>(width), static_cast<int>(height));
}

}  // namespace

DynamicImageListItem_t::DynamicImageListItem_t(glo::AutoPtr<CoreGraphicsImage_t>& image)
    : mImage(std::move(image)) {
    base::Assert(mImage);
}

DynamicImageList_t::DynamicImageList_t(const std::wstring* names, std::size_t count,
                                       std::wstring type)
    : mType(std::move(type)) {
    if (names == nullptr) {
        return;
    }
    mItems.reserve(count);
    for (const std::wstring& name : std::span(names, count)) {
        glo::AutoPtr<CoreGraphicsImage_t> image = ImageFromResource(L"map", name, mType);
        // No lock is needed, as no other thread can know the list during its construction.
        AddImpl(image);
    }
}

unsigned int DynamicImageList_t::Add(glo::AutoPtr<CoreGraphicsImage_t>& image,
                                     const glo::Optional_t<Size_t>& maximum) {
    const Hold_t hold(mLock, Hold_t::Writing);
    return static_cast<unsigned int>(AddImpl(image, maximum));
}

glo::SmartPtr_t<DynamicImageListItem_t> DynamicImageList_t::ImageItem(std::size_t index) const {
    const Hold_t hold(mLock, Hold_t::Reading);
    // The reference is counted while the lock is still held, so the item can't vanish between
    // lookup and return.
    return index < mItems.size() ? mItems[index] : nullptr;
}

std::size_t DynamicImageList_t::AddImpl(glo::AutoPtr<CoreGraphicsImage_t>& image,
                                        const glo::Optional_t<Size_t>& maximum) {
    if (image->Picture() && maximum.IsKnown() && Exceeds(image->Size(), maximum.GetValue())) {
        // The new image has scale 1, so the pixels Shrunk counted are also its size in points.
        image = std::make_unique<CoreGraphicsImage_t>(Shrunk(*image, maximum.GetValue()));
    }
    const glo::SmartPtr_t<DynamicImageListItem_t> item(new DynamicImageListItem_t(image));
    mItems.push_back(item);
    return mItems.size() - 1;
}

void DynamicImageList_t::ShrinkImpl(std::size_t count) {
    // Without the minimum, a larger count would append null items.
    mItems.resize(std::min(count, mItems.size()));
}

}  // namespace gdi

/*
 * Turns an index into a picture and keeps it for later calls. Drawing and lookup both go through
 * NativeImage, which calls Load; Load checks the index and fills the empty slot. The slots and the
 * item size are mutable, so even const calls write to them, and no lock guards them.
 */
#include "GDI/images/image_list.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "GDI/drawing/render_intf.h"

namespace gdi {

ImageList_t::ImageList_t(std::wstring prefix, std::wstring folder, unsigned int count,
                         std::wstring type)
    : mPrefix(std::move(prefix)),
      mFolder(std::move(folder)),
      mType(std::move(type)),
      mImages(count) {}

void ImageList_t::Load(std::size_t index) const {
    if (!IsValidIndex(index)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    if (mImages[index]) {
        return;
    }
    const glo::SmartPtr_t<CoreGraphicsImage_t> image(new CoreGraphicsImage_t);
    image->Load(mPrefix + std::to_wstring(index), mType, mFolder, 0);
    // Reached only if the load didn't throw. After a failure the slot is still null, and the next
    // call tries again.
    mImages[index] = image;
    if (mItemSize.width == 0) {
        mItemSize = image->Size();
    }
}

void ImageList_t::Shrink(std::size_t count) {
    mImages.resize(std::min(count, mImages.size()));
}

const CoreGraphicsImage_t* ImageList_t::NativeImage(std::size_t index) const {
    Load(index);
    return mImages[index].Get();
}

void ImageList_t::Draw(RenderIntf_t& context, unsigned int index, const Point_t& topLeft) const {
    context.DrawImage(topLeft, GetImage(index));
}

void ImageList_t::Draw(RenderIntf_t& context, unsigned int index, const Point_t& topLeft,
                       float side) const {
    base::Assert(side > 0);
    context.DrawImage(Rect_t(topLeft, Size_t(side, side)), GetImage(index));
}

Size_t ImageList_t::FullSize() const {
    Load(0);
    return mItemSize;
}

Size_t ImageList_t::LabelOffset(std::size_t /*index*/) const {
    // Images of 33 by 16 give 16 by 8.
    return {std::floor(mItemSize.width / 2), std::floor(mItemSize.height / 2)};
}

}  // namespace gdi

#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "GDI/geometry.h"
#include "GDI/images/image.h"
#include "GLO/auto_ptr.h"
#include "GLO/optional.h"
#include "GLO/smart_ptr.h"
#include "WIN/lock.h"

namespace gdi {

// An image that several threads hold. It stays alive for them after its list has dropped it.
class DynamicImageListItem_t : public glo::ThreadSafeRefCounter_t {
public:
    // Takes the image over. There must be one.
    explicit DynamicImageListItem_t(glo::AutoPtr<CoreGraphicsImage_t>& image);

    const CoreGraphicsImage_t& Image() const { return *mImage; }
    Size_t Size() const { return mImage->Size(); }
    Rect_t Rect() const { return {Point_t(), Size()}; }

private:
    glo::AutoPtr<CoreGraphicsImage_t> mImage;
};

// A list of images that grows while other threads read it.
class DynamicImageList_t {
public:
    DynamicImageList_t() = default;
    // Loads the named resources at once; a missing one becomes the blank image.
    DynamicImageList_t(const std::wstring* names, std::size_t count, std::wstring type);
    virtual ~DynamicImageList_t() = default;

    // Takes the image over and gives its index. One that exceeds the maximum is shrunk in
    // proportion: to the maximum's width if it is wider than tall, else to its height. The other
    // side may then still exceed it.
    unsigned int Add(glo::AutoPtr<CoreGraphicsImage_t>& image,
                     const glo::Optional_t<Size_t>& maximum = {});

    // Null beyond the end.
    glo::SmartPtr_t<DynamicImageListItem_t> ImageItem(std::size_t index) const;

protected:
    // For derived lists, which hold `mLock` for writing meanwhile.
    std::size_t AddImpl(glo::AutoPtr<CoreGraphicsImage_t>& image,
                        const glo::Optional_t<Size_t>& maximum = {});
    void ShrinkImpl(std::size_t count);  // never grows

    std::wstring mType = gcPngResourceType;
    std::vector<glo::SmartPtr_t<DynamicImageListItem_t>> mItems;
    mutable win::ReadWriteMutex_t mLock;  // guards the items
};

}  // namespace gdi

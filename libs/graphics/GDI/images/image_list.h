#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "GDI/geometry.h"
#include "GDI/images/image.h"
#include "GLO/smart_ptr.h"

namespace gdi {

class RenderIntf_t;

// Numbered resources of one size, "PREFIX0", "PREFIX1" and so on, each loaded when it is first
// needed. For one thread at a time, its const members too.
//
// What needs an image throws base::except::OutOfRange_t for an index beyond the list, and
// InvalidImage_t when the resource is missing.
class ImageList_t {
public:
    ImageList_t(std::wstring prefix, std::wstring folder, unsigned int count, std::wstring type);
    virtual ~ImageList_t() = default;

    virtual void Load(std::size_t index) const;
    bool IsValidIndex(std::size_t index) const { return index < mImages.size(); }
    void Shrink(std::size_t count);  // never grows

    const CoreGraphicsImage_t& GetImage(unsigned int index) const { return *NativeImage(index); }
    const CoreGraphicsImage_t* NativeImage(std::size_t index) const;

    // Draws the image at its own size, or stretched into a square whose side is above 0.
    void Draw(RenderIntf_t& context, unsigned int index, const Point_t& topLeft) const;
    void Draw(RenderIntf_t& context, unsigned int index, const Point_t& topLeft, float side) const;

    // The size of the list's images is that of the one that was loaded first.
    Size_t FullSize() const;
    Size_t LabelOffset(std::size_t index) const;  // half of it, in whole points; loads nothing

private:
    std::wstring mPrefix;
    std::wstring mFolder;
    std::wstring mType;
    mutable std::vector<glo::SmartPtr_t<CoreGraphicsImage_t>> mImages;  // null until loaded
    mutable Size_t mItemSize;
};

}  // namespace gdi

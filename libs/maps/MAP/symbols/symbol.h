#pragma once

#include "GDI/geometry.h"
#include "MAP/symbols/image_list.h"

namespace map {

// The picture of a point, as its index in `images`: one made for this point, or that of its light's
// colour, of the symbol that the map names for it, or of its type. The index of a picture made for
// points holds as long as ImageList_t says.
int LookupSymbolImage(const mpl::Map_t& map, const mpl::Point_t& point, ImageList_t& images);

// A point's picture, which stays when the list drops it.
class Symbol_t {
public:
    Symbol_t(const mpl::Map_t& map, const mpl::Point_t& point, ImageList_t& images);

    int Index() const { return mIndex; }
    const gdi::CoreGraphicsImage_t& Image() const { return mItem->Image(); }
    gdi::Size_t Size() const { return mItem->Size(); }

private:
    int mIndex;
    glo::SmartPtr_t<gdi::DynamicImageListItem_t> mItem;
};

}  // namespace map

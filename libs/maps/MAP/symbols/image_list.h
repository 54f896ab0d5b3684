#pragma once

#include <cstddef>
#include <memory>

#include "GDI/images/dynamic_image_list.h"
#include "GLO/optional.h"
#include "GLO/smart_ptr.h"

namespace mpl {
class Map_t;
struct Point_t;
}  // namespace mpl

namespace map {

class ImageListImpl_t;

// The pictures that points are drawn with: those of symbol_tables.h, and behind them what is made
// for single points. ImageBroadcaster() has one list for each thread.
//
// Lights, buoys and dangers are templates in marker colours, which take the colours of the point;
// and a map product may bring symbols of its own. Each is made once. All are dropped when a point
// of another product comes, so their indices hold only until then; an item that is held stays.
class ImageList_t : public glo::NonCopyable_t {
public:
    ImageList_t();
    virtual ~ImageList_t();

    // Unknown for a point that a fixed picture serves. What can't be read throws
    // mpl::MdbException_t.
    glo::Optional_t<int> DynamicSymbolIndex(const mpl::Map_t& map, const mpl::Point_t& point);

    // Null beyond the end.
    glo::SmartPtr_t<gdi::DynamicImageListItem_t> ImageItem(std::size_t index) const;
    const gdi::DynamicImageList_t& List() const;

private:
    std::unique_ptr<ImageListImpl_t> mImpl;
};

}  // namespace map

#pragma once

#include "GDI/images/image_list.h"

namespace map {

// The plates that road numbers are written on, by the kind of road. All are light in the middle.
class RoadShieldImages_t : public gdi::ImageList_t {
public:
    static constexpr unsigned int cCount = 9;

    RoadShieldImages_t() : ImageList_t(L"", L"Shields", cCount, gdi::gcPngResourceType) {}
};

}  // namespace map

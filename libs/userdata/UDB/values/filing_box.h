#pragma once

#include "GEO/box.h"

namespace udb {

// Gives the box that a spatial index files a record under. Each kind of record has its own.
template <typename Record>
struct BoundingBoxAccessorFunctor_t;

// A record without a place is filed beyond the pole, where no search looks.
inline geo::BoundingBox_t FilingBox(const geo::Box_t& box) {
    constexpr geo::Semicircle_t cNowhere = geo::gcMaxLat + 1;
    return box.empty() ? geo::BoundingBox_t(cNowhere, 0, cNowhere, 0) : geo::BoundingBox_t(box);
}

}  // namespace udb

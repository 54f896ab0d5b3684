#pragma once

#include <cstdint>
#include <map>
#include <utility>

#include "GDI/images/image.h"
#include "WIN/lock.h"

namespace map {

// The icons of named trails, which map products bring. Any threads may share the list.
class TrailImageList_t {
public:
    // Reads the icon if need be. False when there is none, or none that is a picture.
    bool HasImage(std::uint32_t productId, std::uint32_t trailId);
    // Ask `HasImage` first. The image stays as long as the list.
    const gdi::CoreGraphicsImage_t& ImageItem(std::uint32_t productId, std::uint32_t trailId) const;

private:
    using Trail_t = std::pair<std::uint32_t, std::uint32_t>;  // its product and its own id

    std::map<Trail_t, gdi::CoreGraphicsImage_t> mImages;
    mutable win::ReadWriteMutex_t mLock;
};

}  // namespace map

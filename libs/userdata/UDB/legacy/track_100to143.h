#pragma once

#include <string>
#include <vector>

#include "UDB/tracks/track.h"

namespace udb {

// A track as the file versions 1.00 to 1.43 knew it.
struct Track100to143_t {
    bool isDisplayed = true;
    Color_t color = Color_t::DarkGrey;
    std::wstring description;
    Links_t links;
    unsigned int pointCount = 0;
    // Each but the first begins with the last point of the one before.
    std::vector<std::vector<Trackpoint_t>> segments;
};

}  // namespace udb

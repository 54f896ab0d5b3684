#pragma once

#include "GDI/images/image.h"

namespace probe {

// Everything that maps are drawn with, by its number.
gdi::CoreGraphicsImage_t MapLegend();

}  // namespace probe

#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "GDI/color.h"
#include "GDI/images/image.h"
#include "GLO/auto_ptr.h"

// What a map product draws in its own way (MPL/text/custom_draw_types.h), in the terms of GDI.
namespace map {

inline constexpr gdi::Color_t ProductColor(std::uint32_t color) {
    return {gdi::Pixel_t{color}, /*invertAlpha=*/true};
}

// A picture of whole rows of colours, with at least one row.
glo::AutoPtr<gdi::CoreGraphicsImage_t> ProductPicture(std::span<const std::uint32_t> colors,
                                                      std::size_t width);

}  // namespace map

#pragma once

#include "GDI/images/image.h"
#include "GDI/paints/brush.h"
#include "GDI/paints/pen.h"

// What the outlines of overlays are drawn with. Each is made once, and shared.
namespace jnx {

const glo::SmartPtr_t<gdi::CoreGraphicsPen_t>& OverlayPen();
const glo::SmartPtr_t<gdi::CoreGraphicsBrush_t>& InProcessBrush();  // while it is downloaded
const glo::SmartPtr_t<gdi::CoreGraphicsBrush_t>& CoverageBrush();
const glo::SmartPtr_t<gdi::CoreGraphicsImage_t>& SkyquiltIcon();

}  // namespace jnx

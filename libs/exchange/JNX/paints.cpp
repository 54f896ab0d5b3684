/*
 * Makes the overlay pen, brushes and icon on demand. Every accessor holds a static reference that
 * its first call sets up, so later calls hand out the same smart pointer.
 */
#include "JNX/paints.h"

#include "GDI/overlay_colors.h"

namespace jnx {

namespace {

constexpr double cOutlineWidth = 2;

// Lives until the process ends.
template <typename Object>
const glo::SmartPtr_t<Object>& Shared(Object* object) {
    // The smart pointer itself is on the heap and is not deleted, so no destructor drops the
    // object at exit, when other statics may still use it.
    return *new glo::SmartPtr_t<Object>(object);
}

}  // namespace

const glo::SmartPtr_t<gdi::CoreGraphicsPen_t>& OverlayPen() {
    static const auto& pen =
        Shared(new gdi::CoreGraphicsPen_t(map::gcOverlaySelectionStroke, cOutlineWidth));
    return pen;
}

const glo::SmartPtr_t<gdi::CoreGraphicsBrush_t>& InProcessBrush() {
    static const auto& brush =
        Shared(new gdi::CoreGraphicsBrush_t(map::gcOverlaySelectionFill, true));
    return brush;
}

const glo::SmartPtr_t<gdi::CoreGraphicsBrush_t>& CoverageBrush() {
    static const auto& brush =
        Shared(new gdi::CoreGraphicsBrush_t(map::gcOverlayCoverageFill, true));
    return brush;
}

const glo::SmartPtr_t<gdi::CoreGraphicsImage_t>& SkyquiltIcon() {
    static const auto& icon =
        Shared(gdi::ImageFromResource(L"jnx", L"JNX_SkyquiltIcon.png", L"PNG").Release());
    return icon;
}

}  // namespace jnx

/*
 * Passes requests on to a view that may be null, and draws passing shapes on its overlay in one
 * go.
 */
#include "GDI/views/view.h"

#include "GDI/drawing/context.h"

namespace gdi {

void CocoaView_t::GetClientRect(Rect_t* rect) const {
    if (rect != nullptr && mView != nullptr) {
        *rect = {Point_t(), mView->Size()};
    }
}

void CocoaView_t::Invalidate() const {
    if (mView != nullptr) {
        mView->Invalidate();
    }
}

CGContextRef CocoaView_t::getContext() const {
    // Without a view the caller still gets a context to draw on, over a raster of one by one.
    return mView != nullptr ? mView->Context() : new CGContext(Raster_t(1, 1));
}

void CocoaView_t::SetCursor(const CocoaCursor_t& cursor) {
    if (mView != nullptr) {
        mView->SetCursor(cursor.GetCursor());
    }
}

void CocoaView_t::DrawTemporaryShapes(const std::vector<ShapeIntf_t*>& shapes) {
    if (mView == nullptr) {
        return;
    }
    CoreGraphicsContext_t context(this);
    for (ShapeIntf_t* shape : shapes) {
        shape->Draw(context);
    }
    // One flush after the last shape shows them together.
    mView->Flush();
}

}  // namespace gdi

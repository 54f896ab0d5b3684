#pragma once

#include <vector>

#include "GDI/canvas/cg_context.h"
#include "GDI/drawing/render_intf.h"
#include "GDI/views/cursor.h"
#include "GLO/smart_ptr.h"

namespace gdi {

// What drawing needs of a part of a window; gui::WidgetView_t is one. What we draw there goes into
// an overlay, above the view's own painting.
class NSView {
public:
    virtual ~NSView() = default;

    virtual Size_t Size() const = 0;
    // A new context on the overlay. What it draws shows when the view is next painted.
    virtual CGContextRef Context() = 0;
    virtual void Flush() = 0;       // shows the overlay at once
    virtual void Invalidate() = 0;  // empties it, and has the view painted anew
    virtual void SetCursor(const NSCursor& cursor) = 0;
};

// Something that is shown for a moment, such as the frame that the mouse drags.
class ShapeIntf_t {
public:
    virtual ~ShapeIntf_t() = default;
    virtual void Draw(RenderIntf_t& render) = 0;
};

// A handle on a view, which must outlive it. Without a view it does nothing. For the main thread.
class CocoaView_t : public virtual glo::RefCounter_t {
public:
    explicit CocoaView_t(NSView* view) : mView(view) {}

    void GetClientRect(Rect_t* rect) const;
    virtual void Invalidate() const;
    CGContextRef getContext() const;
    void SetCursor(const CocoaCursor_t& cursor);  // while the mouse is over the view

    // The shapes appear at once and stay until the next `Invalidate`. Their context has y growing
    // upwards.
    void DrawTemporaryShapes(const std::vector<ShapeIntf_t*>& shapes);

private:
    NSView* mView;
};

}  // namespace gdi

#pragma once

#include <QWidget>
#include <memory>

#include "GDI/views/view.h"

namespace gui {

// Lets `gdi` draw over a widget, which must outlive this. The overlay is a child of the widget that
// lets the mouse through.
class WidgetView_t : public gdi::NSView, public glo::NonCopyable_t {
public:
    explicit WidgetView_t(QWidget& widget);
    ~WidgetView_t() override;

    gdi::Size_t Size() const override;
    gdi::CGContextRef Context() override;
    void Flush() override;
    void Invalidate() override;
    void SetCursor(const gdi::NSCursor& cursor) override;

private:
    class Overlay_t;

    QWidget& mWidget;
    std::unique_ptr<Overlay_t> mOverlay;
};

}  // namespace gui

#include "GUI/widget_view.h"

#include <QPainter>
#include <algorithm>

namespace gui {

class WidgetView_t::Overlay_t : public QWidget {
public:
    explicit Overlay_t(QWidget& widget) : QWidget(&widget) {
        setAttribute(Qt::WA_TransparentForMouseEvents);
    }

    // Covers the widget at its present size. What was drawn at another one is dropped.
    const gdi::Raster_t& Cover() {
        setGeometry(parentWidget()->rect());
        const QSize pixels = (size() * devicePixelRatio()).expandedTo({1, 1});
        if (pixels != QSize(mRaster.Width(), mRaster.Height())) {
            mRaster = gdi::Raster_t(pixels.width(), pixels.height());
        }
        raise();
        show();
        update();
        return mRaster;
    }

    void Erase() { std::ranges::fill(mRaster.Pixels(), 0); }

private:
    void paintEvent(QPaintEvent*) override {
        const QImage image(reinterpret_cast<const uchar*>(mRaster.Pixels().data()), mRaster.Width(),
                           mRaster.Height(), QImage::Format_ARGB32_Premultiplied);
        QPainter(this).drawImage(rect(), image);
    }

    gdi::Raster_t mRaster{1, 1};
};

WidgetView_t::WidgetView_t(QWidget& widget)
    : mWidget(widget), mOverlay(std::make_unique<Overlay_t>(widget)) {}

WidgetView_t::~WidgetView_t() = default;

gdi::Size_t WidgetView_t::Size() const {
    return gdi::Size_t(mWidget.width(), mWidget.height());
}

gdi::CGContextRef WidgetView_t::Context() {
    return new gdi::CGContext(mOverlay->Cover(), mWidget.devicePixelRatio());
}

void WidgetView_t::Flush() {
    mOverlay->repaint();
}

void WidgetView_t::Invalidate() {
    mOverlay->Erase();
    mWidget.update();
}

void WidgetView_t::SetCursor(const gdi::NSCursor& cursor) {
    mWidget.setCursor(std::any_cast<QCursor>(cursor));
}

}  // namespace gui

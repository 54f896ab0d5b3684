/*
 * Turns a picture or one of Qt's standard shapes into a QCursor, keeps it in the handle, and shows
 * it as the application's override cursor.
 */
#include "GDI/views/cursor.h"

#include <QCursor>
#include <QGuiApplication>
#include <QImage>
#include <QPixmap>

#include "GDI/images/image.h"

namespace gdi {

namespace {

QCursor CursorOf(const std::wstring& imageName, const Point_t& hotSpot) {
    const auto image = FindResourceImage(imageName, gcPngResourceType);
    if (!image) {
        return Qt::ArrowCursor;
    }
    const CGImage& picture = *image->Picture();
    const QImage view(reinterpret_cast<const uchar*>(picture.Pixels().data()), picture.Width(),
                      picture.Height(), QImage::Format_ARGB32_Premultiplied);
    // `view` only borrows the picture's pixels. The copy has its own, so the cursor no longer
    // depends on `image` after the return.
    return QCursor(QPixmap::fromImage(view.copy()), qRound(hotSpot.x), qRound(hotSpot.y));
}

}  // namespace

CocoaCursor_t::CocoaCursor_t(const std::wstring& imageName, Point_t hotSpot)
    : mCursor(CursorOf(imageName, hotSpot)) {}

CocoaCursor_t CocoaCursor_t::ArrowCursor() {
    return CocoaCursor_t(QCursor(Qt::ArrowCursor));
}

CocoaCursor_t CocoaCursor_t::OpenHandCursor() {
    return CocoaCursor_t(QCursor(Qt::OpenHandCursor));
}

CocoaCursor_t CocoaCursor_t::ClosedHandCursor() {
    return CocoaCursor_t(QCursor(Qt::ClosedHandCursor));
}

CocoaCursor_t CocoaCursor_t::PointingHandCursor() {
    return CocoaCursor_t(QCursor(Qt::PointingHandCursor));
}

void CocoaCursor_t::Set() const {
    const auto cursor = std::any_cast<QCursor>(mCursor);
    QGuiApplication::restoreOverrideCursor();  // Qt stacks them, and we keep only one
    // A cursor made from a picture has the shape Qt::BitmapCursor and is set. The arrow, also when
    // it replaces a missing picture, just leaves the override off.
    if (cursor.shape() != Qt::ArrowCursor) {
        QGuiApplication::setOverrideCursor(cursor);
    }
}

}  // namespace gdi

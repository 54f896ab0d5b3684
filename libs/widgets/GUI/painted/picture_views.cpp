/*
 * Paints pictures in three ways: cropped into a box, cut to a slanted shape, or sliding past each
 * other. The box computes its crop anew at each painting, from the current size and flags. The
 * skewed view renders its subviews once, on being shown, and later paints just that result. The
 * swipe view is driven by its animation, whose value changes cause the repaints and whose end
 * hides the view.
 */
#include "GUI/painted/picture_views.h"

#include <QVBoxLayout>

#include "GUI/additions/painting.h"
#include "GUI/additions/view_additions.h"
#include "base/log.h"

namespace gui {

namespace {

constexpr int cPhotoMargin = 4;
constexpr double cSkew = 20;

QRectF Centered(const QSizeF& size, const QRectF& area) {
    QRectF rect({}, size);
    rect.moveCenter(area.center());
    return rect;
}

// Faint layers that add up towards the middle stand in for a blur.
void PaintShadow(QPainter& painter, const QRectF& caster) {
    // A pixel right beside the caster lies under all four layers, one in the outermost band under
    // a single layer.
    for (int spread = cPhotoMargin; spread > 0; --spread) {
        PaintShape(painter, Rounded(Inset(caster, -spread), spread), White(0, 0.12f));
    }
}

}  // namespace

// The label starts without a parent. Adding it to the layout below makes it a child of the box,
// which then owns it.
GUIPhotoBox::GUIPhotoBox(QWidget* parent) : QWidget(parent), mHintField(new QLabel) {
    mHintField->setTextFormat(Qt::PlainText);
    mHintField->setAlignment(Qt::AlignCenter);
    mHintField->setWordWrap(true);
    QPalette colors = mHintField->palette();
    colors.setColor(QPalette::WindowText, gcGray);
    mHintField->setPalette(colors);
    (new QVBoxLayout(this))->addWidget(mHintField);
    layout()->setContentsMargins(cPhotoMargin, 0, cPhotoMargin, 0);
}

void GUIPhotoBox::setImage(const QPixmap& image) {
    mImage = image;
    mHintField->setVisible(image.isNull());
    update();
}

void GUIPhotoBox::paintEvent(QPaintEvent* /*event*/) {
    QPainter painter(this);
    // Border and shadow share the same margin, so having both takes no more room than having one.
    const QRectF target = Inset(rect(), drawsBorder || hasShadow ? cPhotoMargin : 0);
    if (mImage.isNull() || target.isEmpty()) {
        painter.fillRect(target, palette().window());
        return;
    }
    if (drawsBorder) {
        // Order matters from here on: the shadow falls on the white border, and the photo covers
        // the shadow's middle.
        painter.fillRect(rect(), Qt::white);
    }
    if (hasShadow) {
        PaintShadow(painter, target);
    }
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    // Fits the target's proportions into the photo, not the reverse, which gives the largest part
    // that fills the target undistorted. A target of 50 by 100 takes 50 by 100 out of a photo of
    // 200 by 100.
    const QSizeF shown = target.size().scaled(mImage.size(), Qt::KeepAspectRatio);
    painter.drawPixmap(target, mImage, Centered(shown, mImage.rect()));
}

void GUIPhotoBox::mouseDoubleClickEvent(QMouseEvent* event) {
    QWidget::mouseDoubleClickEvent(event);
    if (action) {
        action(*this);
    }
}

// Qt lets no widget be rendered from within a painting, so the picture is taken just before.
void GUISkewedMaskedView::showEvent(QShowEvent* /*event*/) {
    // Taken once: later changes to the subviews don't show, and a new size merely stretches the
    // picture.
    if (mMaskedImage.isNull()) {
        createMaskedImage();
    }
}

void GUISkewedMaskedView::paintEvent(QPaintEvent* /*event*/) {
    QPainter(this).drawPixmap(rect(), mMaskedImage);
}

void GUISkewedMaskedView::createMaskedImage() {
    QPixmap picture(size() * devicePixelRatio());
    // The picture has the screen's full resolution, while positions below stay in the widget's own
    // units.
    picture.setDevicePixelRatio(devicePixelRatio());
    picture.fill(Qt::transparent);
    for (QWidget* subview : subviews(*this)) {
        // DrawChildren alone leaves out the window background, so gaps within a subview stay
        // transparent. A subview must be rendered before it is hidden.
        subview->render(&picture, subview->pos(), {}, DrawChildren);
        subview->hide();
    }
    const double w = width();
    const double h = height();
    QPainterPath corners;
    corners.addPolygon(QPolygonF({{0, 0}, {cSkew, 0}, {0, h}}));
    corners.addPolygon(QPolygonF({{w, 0}, {w, h}, {w - cSkew, h}}));
    QPainter painter(&picture);
    // In this mode painting erases: the opaque corner triangles turn what lies under them
    // transparent.
    painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
    PaintShape(painter, corners, Qt::white);
    painter.end();
    mMaskedImage = picture;
}

GUISwipeView::GUISwipeView(QWidget* parent) : QWidget(parent) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    // An explicit hide keeps the view hidden when its parent is shown.
    hide();
    mShift.setStartValue(0.0);
    mShift.setDuration(static_cast<int>(animDuration.count()));
    mShift.setEasingCurve(QEasingCurve::InOutQuad);
    connect(&mShift, &QVariantAnimation::valueChanged, this, [this] { update(); });
    connect(&mShift, &QVariantAnimation::finished, this, &QWidget::hide);
}

void GUISwipeView::swipeImage(const QPixmap& from, const QPixmap& to, SwipeDirection_t direction) {
    if (mShift.state() == QAbstractAnimation::Running) {
        return;
    }
    if (direction == eNoSwipe) {
        base::system::Log(
            base::system::LogLevel::Warning,
            L"swipeImage:(NSImage*)to:(NSImage*)direction:(SwipeDirection_t) called with eNoSwipe");
        return;
    }
    mOutgoing = from;
    mIncoming = to;
    // The sign sets the side: 1 moves the pictures one width to the right, -1 to the left.
    mShift.setEndValue(direction == eSwipeRight ? 1.0 : -1.0);
    mShift.start();
    show();
    raise();
}

void GUISwipeView::paintEvent(QPaintEvent* /*event*/) {
    QPainter painter(this);
    painter.fillRect(rect(), palette().window());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const auto draw = [&](const QPixmap& picture, double shift) {
        const QSizeF shown = QSizeF(picture.size()).scaled(size(), Qt::KeepAspectRatio);
        painter.drawPixmap(Centered(shown, rect()).translated(shift * width(), 0), picture,
                           picture.rect());
    };
    const double shift = mShift.currentValue().toDouble();
    draw(mOutgoing, shift);
    // The incoming picture runs one width behind. In a swipe to the left it starts at 0 - (-1) =
    // 1, just beyond the right edge, stands at 0.5 halfway and ends at 0.
    draw(mIncoming, shift - mShift.endValue().toDouble());
}

}  // namespace gui

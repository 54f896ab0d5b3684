#pragma once

#include <QLabel>
#include <QPixmap>
#include <QVariantAnimation>
#include <functional>

namespace gui {

// A photo, cropped to fill the view, or a hint while there is none.
class GUIPhotoBox : public QWidget {
public:
    explicit GUIPhotoBox(QWidget* parent = nullptr);

    const QPixmap& image() const { return mImage; }
    void setImage(const QPixmap& image);
    QString hint() const { return mHintField->text(); }
    void setHint(const QString& hint) { mHintField->setText(hint); }

    bool hasShadow = true;
    bool drawsBorder = false;
    std::function<void(GUIPhotoBox&)> action;  // of a double click

private:
    void paintEvent(QPaintEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

    QPixmap mImage;
    QLabel* mHintField;
};

// When it is first shown, it takes a picture of its subviews and hides them. From then on it shows
// that picture, cut to a parallelogram that leans to the right.
class GUISkewedMaskedView : public QWidget {
public:
    using QWidget::QWidget;

private:
    void showEvent(QShowEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void createMaskedImage();

    QPixmap mMaskedImage;
};

enum SwipeDirection_t { eNoSwipe = 0, eSwipeRight = 1, eSwipeLeft = 2 };

// An overlay that is visible only while it slides one picture out and another in.
class GUISwipeView : public QWidget {
public:
    static constexpr std::chrono::milliseconds animDuration{250};

    explicit GUISwipeView(QWidget* parent = nullptr);
    // Does nothing during a swipe.
    void swipeImage(const QPixmap& from, const QPixmap& to, SwipeDirection_t direction);

private:
    void paintEvent(QPaintEvent* event) override;

    QPixmap mOutgoing;
    QPixmap mIncoming;
    QVariantAnimation mShift;  // of the outgoing picture, in widths to the right
};

}  // namespace gui

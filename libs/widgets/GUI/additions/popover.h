#pragma once

#include <QFrame>

namespace gui {

// A small window beside a part of a view, which a click elsewhere closes. Its size is that of its
// content.
class Popover_t : public QFrame {
public:
    explicit Popover_t(QWidget* contentView);  // takes it over

    QWidget& contentView() const { return *mContentView; }
    void setContentSize(const QSize& size);

    // Opens at that edge of the rectangle, or at the opposite one where the screen has no room.
    void showRelativeToRect(const QRect& rect, const QWidget& view, Qt::Edge preferredEdge);

    // Grows or shrinks by what the label or text field needs for its text. Finds the field by
    // itself: it is the content view or one of its subviews.
    void resizeToFitTextField();
    void resizeForTextFieldContents(QWidget* field);

private:
    QWidget* mContentView;
};

}  // namespace gui

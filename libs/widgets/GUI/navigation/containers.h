#pragma once

#include <QPointer>
#include <QWidget>

// A view that is put into a container becomes its child. When another takes its place it is hidden
// and can come back; whoever wants it gone earlier than the container deletes it.
namespace gui {

// Filled by one view at a time, whose least size it takes over.
class GUIContainerView : public QWidget {
public:
    explicit GUIContainerView(QWidget* parent = nullptr);

    QWidget* currentView() const { return mCurrentView; }
    void switchToView(QWidget* view, bool animates = true);
    bool mouseDownCanMoveWindow() const { return false; }

private:
    QPointer<QWidget> mCurrentView;
};

class GUIContainerViewController {
public:
    QWidget& view() { return mView; }
    QWidget* subview() const { return mView.currentView(); }
    void switchToView(QWidget* view) { mView.switchToView(view); }

private:
    GUIContainerView mView;
};

}  // namespace gui

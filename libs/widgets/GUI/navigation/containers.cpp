#include "GUI/navigation/containers.h"

#include <QVBoxLayout>

#include "GUI/additions/utilities.h"
#include "base/log.h"

namespace gui {

GUIContainerView::GUIContainerView(QWidget* parent) : QWidget(parent) {
    (new QVBoxLayout(this))->setContentsMargins({});
}

void GUIContainerView::switchToView(QWidget* view, bool animates) {
    if (view == nullptr) {
        base::system::Log(base::system::LogLevel::Warning,
                          L"-[GUIContainerView switchToView:animates:] WARNING: aView was nil");
        return;
    }
    if (view == mCurrentView) {
        return;
    }
    if (mCurrentView) {
        layout()->removeWidget(mCurrentView);
        mCurrentView->hide();
        if (animates) {
            fadeView(*view, 0, 1, gcAnimationDuration);
        }
    }
    mCurrentView = view;
    layout()->addWidget(view);
    view->setGeometry(rect());
    view->show();
}

}  // namespace gui

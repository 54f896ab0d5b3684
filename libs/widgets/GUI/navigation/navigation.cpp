#include "GUI/navigation/navigation.h"

#include <QLabel>
#include <QPushButton>
#include <QTimer>
#include <utility>

#include "GUI/additions/utilities.h"
#include "GUI/widget_additions.h"

namespace gui {

namespace {

constexpr int cBarHeight = 32;
constexpr int cBarMargin = 4;
constexpr int cTitleSlide = 300;
constexpr std::chrono::milliseconds cBaseViewDelay{300};

void Hide(QWidget* view) {
    if (view != nullptr) {
        view->hide();
    }
}

}  // namespace

GUINavigationViewController::GUINavigationViewController(QWidget* parent)
    : QWidget(parent),
      mTitleBar(new QWidget(this)),
      mTitleLabel(new QLabel(mTitleBar)),
      mBackButton(new QPushButton(mTitleBar)),
      mContent(new QWidget(this)) {
    mTitleLabel->setTextFormat(Qt::PlainText);
    mTitleLabel->setAlignment(Qt::AlignCenter);
    mBackButton->hide();
    connect(mBackButton, &QPushButton::clicked, this, [this] { backClicked(); });
    mProgress.setStartValue(0.0);
    mProgress.setEndValue(1.0);
    mProgress.setDuration(static_cast<int>(slideAnimationDuration.count()));
    mProgress.setEasingCurve(QEasingCurve::InOutQuad);
    connect(&mProgress, &QVariantAnimation::valueChanged, this, [this] { PlaceViews(); });
    connect(&mProgress, &QVariantAnimation::finished, this, [this] { FinishSlide(); });
}

void GUINavigationViewController::push(QWidget& view, const QString& title) {
    if (textColor.isValid()) {
        QPalette colors = mTitleLabel->palette();
        colors.setColor(QPalette::WindowText, textColor);
        mTitleLabel->setPalette(colors);
    }
    push(view, title, nullptr);
}

void GUINavigationViewController::push(QWidget& view, const QString& title, QWidget* actionView) {
    if (mIsModal || &view == currentView()) {
        return;
    }
    while (mSlide) {
        FinishSlide();
    }
    const GUIStackItem item{&view, title, actionView};
    if (mStack.empty()) {
        ShowView(item);
        addActionView(actionView);
    } else {
        StartSlide({mStack.back(), item, Side_t::Right});
    }
    mStack.push_back(item);
    refreshBackButton();
}

std::optional<GUIStackItem> GUINavigationViewController::pop() {
    if (mIsModal) {
        return std::nullopt;
    }
    while (mSlide) {
        FinishSlide();
    }
    if (mStack.size() < 2) {
        return std::nullopt;
    }
    const GUIStackItem old = mStack.back();
    mStack.pop_back();
    StartSlide({old, mStack.back(), Side_t::Left});
    addActionView(mStack.back().actionView);
    refreshBackButton();
    return old;
}

void GUINavigationViewController::showNewBaseView(QWidget& view, const QString& title,
                                                  QWidget* actionView) {
    if (mIsModal) {
        return;
    }
    while (mSlide) {
        FinishSlide();
    }
    if (delegate != nullptr) {
        delegate->willShowNewBaseView(&view);
    }
    Hide(currentView());
    setActionViewHidden(true);
    mStack = {{&view, title, actionView}};
    ShowView(mStack.back());
    fadeView(view, 0, 1, gcAnimationDuration);
    addActionView(actionView);
    refreshBackButton();
    QTimer::singleShot(cBaseViewDelay, this, [this, shown = QPointer(&view)] {
        if (delegate != nullptr) {
            delegate->didShowNewBaseView(shown);
        }
    });
}

void GUINavigationViewController::backClicked() {
    if (delegate == nullptr || mStack.size() < 2 ||
        delegate->navigationShouldSwitchFrom(currentView(), mStack[mStack.size() - 2].view)) {
        pop();
    }
}

void GUINavigationViewController::setIsModal(bool isModal) {
    mIsModal = isModal;
    refreshBackButton();
    setActionViewHidden(isModal);
}

QWidget* GUINavigationViewController::currentView() const {
    return mStack.empty() ? nullptr : mStack.back().view.data();
}

QWidget* GUINavigationViewController::baseView() const {
    return mStack.empty() ? nullptr : mStack.front().view.data();
}

void GUINavigationViewController::setTitleHidden(bool hidden) {
    mTitleLabel->setHidden(hidden);
}

void GUINavigationViewController::setActionViewHidden(bool hidden) {
    if (!mStack.empty() && mStack.back().actionView &&
        mStack.back().actionView->parentWidget() == mTitleBar) {
        mStack.back().actionView->setHidden(hidden);
    }
}

void GUINavigationViewController::resizeEvent(QResizeEvent* /*event*/) {
    mTitleBar->setGeometry(0, 0, width(), cBarHeight);
    mContent->setGeometry(rect().adjusted(0, cBarHeight, 0, 0));
    PlaceViews();
}

void GUINavigationViewController::refreshBackButton() {
    const bool canGoBack = mStack.size() > 1;
    if (canGoBack) {
        mBackButton->setText(textForButton(mStack[mStack.size() - 2].title));
        mBackButton->adjustSize();
        mBackButton->move(cBarMargin, (cBarHeight - mBackButton->height()) / 2);
    }
    const bool shows = canGoBack && !mIsModal;
    if (shows != std::exchange(mShowsBackButton, shows)) {
        if (shows) {
            mBackButton->show();
            fadeView(*mBackButton, 0, 1, gcAnimationDuration);
        } else {
            fadeView(*mBackButton, 1, 0, gcAnimationDuration, [this] { mBackButton->hide(); });
        }
    }
    PlaceViews();
}

void GUINavigationViewController::addActionView(QWidget* view) {
    if (view != nullptr) {
        view->setParent(mTitleBar);
        view->setHidden(mIsModal);
        fadeView(*view, 0, 1, gcAnimationDuration);
    }
}

void GUINavigationViewController::ShowView(const GUIStackItem& item) {
    if (item.view) {
        item.view->setParent(mContent);
        item.view->show();
    }
    mTitleLabel->setText(item.title);
}

void GUINavigationViewController::StartSlide(const Slide_t& slide) {
    if (delegate != nullptr) {
        delegate->navigationViewWillSwitchFrom(slide.from.view, slide.to.view);
    }
    Hide(slide.from.actionView);
    ShowView(slide.to);
    fadeView(*mTitleLabel, 0, 1, slideAnimationDuration);
    mSlide = slide;
    mProgress.start();
}

void GUINavigationViewController::FinishSlide() {
    const Slide_t slide = *std::exchange(mSlide, std::nullopt);
    mProgress.stop();
    if (slide.from.view != slide.to.view) {
        Hide(slide.from.view);
    }
    if (slide.side == Side_t::Right) {
        addActionView(slide.to.actionView);
    }
    PlaceViews();
    if (delegate != nullptr) {
        delegate->navigationViewDidSwitchFrom(slide.from.view, slide.to.view);
    }
}

void GUINavigationViewController::PlaceViews() {
    const auto place = [this](QWidget* view, double widthsToTheRight) {
        if (view != nullptr) {
            view->setGeometry(mContent->rect().translated(qRound(widthsToTheRight * width()), 0));
        }
    };
    double offset = 0;
    if (mSlide) {
        const auto side = static_cast<int>(mSlide->side);
        offset = side * (1 - mProgress.currentValue().toDouble());
        place(mSlide->from.view, offset - side);
    }
    place(mSlide ? mSlide->to.view.data() : currentView(), offset);
    mTitleLabel->setGeometry(qRound(offset * cTitleSlide), 0, width(), cBarHeight);
    if (QWidget* action = mStack.empty() ? nullptr : mStack.back().actionView.data()) {
        action->setGeometry(width() - action->width(), 0, action->width(), cBarHeight);
    }
}

}  // namespace gui

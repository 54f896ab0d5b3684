#include "GUI/navigation/navigation.h"

#include <QEvent>
#include <QLabel>
#include <QPushButton>
#include <QStyle>
#include <QTimer>
#include <algorithm>
#include <utility>

#include "GUI/additions/text_fitting.h"
#include "GUI/additions/utilities.h"
#include "GUI/widget_additions.h"

namespace gui {

namespace {

constexpr int cLeastBarHeight = 32;
constexpr int cBarMargin = 4;
constexpr int cTitleSlide = 300;
constexpr std::chrono::milliseconds cBaseViewDelay{300};

void Hide(QWidget* view) {
    if (view != nullptr) {
        view->hide();
    }
}

// Leaves out the end that has no room. A tip and a screen reader tell the whole.
void ShowShortened(QWidget& control, const QString& text, int excessWidth) {
    const QFontMetrics font = control.fontMetrics();
    const int width = font.horizontalAdvance(text) - excessWidth;
    const QString shown = excessWidth > 0 ? font.elidedText(text, Qt::ElideRight, width) : text;
    setStringValue(control, shown);
    control.setToolTip(shown == text ? QString() : text);
    control.setAccessibleName(text);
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
    connect(&mProgress, &QVariantAnimation::valueChanged, this, [this] { placeViews(); });
    connect(&mProgress, &QVariantAnimation::finished, this, [this] { finishSlide(); });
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
        finishSlide();
    }
    const GUIStackItem item{&view, title, actionView};
    if (mStack.empty()) {
        showView(item);
        addActionView(actionView);
    } else {
        startSlide({mStack.back(), item, Side_t::Right});
    }
    mStack.push_back(item);
    refreshBackButton();
}

std::optional<GUIStackItem> GUINavigationViewController::pop() {
    if (mIsModal) {
        return std::nullopt;
    }
    while (mSlide) {
        finishSlide();
    }
    if (mStack.size() < 2) {
        return std::nullopt;
    }
    const GUIStackItem old = mStack.back();
    mStack.pop_back();
    startSlide({old, mStack.back(), Side_t::Left});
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
        finishSlide();
    }
    if (delegate != nullptr) {
        delegate->willShowNewBaseView(&view);
    }
    Hide(currentView());
    setActionViewHidden(true);
    mStack = {{&view, title, actionView}};
    showView(mStack.back());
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
    layOut();
}

void GUINavigationViewController::changeEvent(QEvent* event) {
    QWidget::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::LayoutDirectionChange) {
        layOut();
    }
}

void GUINavigationViewController::refreshBackButton() {
    const bool shows = mStack.size() > 1 && !mIsModal;
    if (shows != std::exchange(mShowsBackButton, shows)) {
        if (shows) {
            mBackButton->show();
            fadeView(*mBackButton, 0, 1, gcAnimationDuration);
        } else {
            fadeView(*mBackButton, 1, 0, gcAnimationDuration, [this] { mBackButton->hide(); });
        }
    }
    layOut();
}

void GUINavigationViewController::addActionView(QWidget* view) {
    if (view != nullptr) {
        view->setParent(mTitleBar);
        view->setHidden(mIsModal);
        fadeView(*view, 0, 1, gcAnimationDuration);
    }
}

void GUINavigationViewController::showView(const GUIStackItem& item) {
    if (item.view) {
        item.view->setParent(mContent);
        item.view->show();
    }
}

void GUINavigationViewController::startSlide(const Slide_t& slide) {
    if (delegate != nullptr) {
        delegate->navigationViewWillSwitchFrom(slide.from.view, slide.to.view);
    }
    Hide(slide.from.actionView);
    showView(slide.to);
    fadeView(*mTitleLabel, 0, 1, slideAnimationDuration);
    mSlide = slide;
    mProgress.start();
}

void GUINavigationViewController::finishSlide() {
    const Slide_t slide = *std::exchange(mSlide, std::nullopt);
    mProgress.stop();
    if (slide.from.view != slide.to.view) {
        Hide(slide.from.view);
    }
    if (slide.side == Side_t::Right) {
        addActionView(slide.to.actionView);
    }
    layOut();
    if (delegate != nullptr) {
        delegate->navigationViewDidSwitchFrom(slide.from.view, slide.to.view);
    }
}

// The title is in the middle of the bar, or as near to it as button and action view let it.
void GUINavigationViewController::layOut() {
    const int barHeight = std::max(cLeastBarHeight, mBackButton->sizeHint().height() + cBarMargin);
    const QRect bar(0, 0, width(), barHeight);
    mTitleBar->setGeometry(bar);
    mContent->setGeometry(rect().adjusted(0, barHeight, 0, 0));

    const QString title = mStack.empty() ? QString() : mStack.back().title;
    const int titleWidth = mTitleLabel->fontMetrics().horizontalAdvance(title) + 2 * cBarMargin;
    const int end = placeActionView(bar);
    const int start = placeBackButton(bar, end, titleWidth);
    const int shownWidth = std::clamp(titleWidth, 0, std::max(end - start, 0));
    const int x = std::clamp((width() - shownWidth) / 2, start, std::max(end - shownWidth, start));
    mTitleFrame = QStyle::visualRect(layoutDirection(), bar, {x, 0, shownWidth, barHeight});
    ShowShortened(*mTitleLabel, title, titleWidth - shownWidth);
    placeViews();
}

// Gives where the room for the title ends.
int GUINavigationViewController::placeActionView(const QRect& bar) {
    QWidget* action = mStack.empty() ? nullptr : mStack.back().actionView.data();
    if (action == nullptr || action->parentWidget() != mTitleBar) {
        return bar.width();
    }
    const bool wasSizedByOwner = action->testAttribute(Qt::WA_Resized);
    if (!wasSizedByOwner) {
        action->adjustSize();
    }
    const int x = bar.width() - action->width();
    action->setGeometry(
        QStyle::visualRect(layoutDirection(), bar, {x, 0, action->width(), bar.height()}));
    action->setAttribute(Qt::WA_Resized, wasSizedByOwner);
    return x;
}

// Gives where the room for the title starts. A button that would leave too little is shortened so
// far that the title can be in the middle, but not below a third of the bar.
int GUINavigationViewController::placeBackButton(const QRect& bar, int titleEnd, int titleWidth) {
    if (mStack.size() < 2) {
        return 0;
    }
    const QString& title = mStack[mStack.size() - 2].title;
    mBackButton->setText(textForButton(title));
    const QSize whole = mBackButton->sizeHint();
    const int least = std::max((bar.width() - titleWidth) / 2, bar.width() / 3);
    const bool leavesRoom = cBarMargin + whole.width() + titleWidth <= titleEnd;
    const int width = leavesRoom ? whole.width() : std::min(whole.width(), least - cBarMargin);
    ShowShortened(*mBackButton, title, whole.width() - width);
    mBackButton->setGeometry(QStyle::visualRect(
        layoutDirection(), bar,
        {cBarMargin, (bar.height() - whole.height()) / 2, width, whole.height()}));
    return cBarMargin + width;
}

void GUINavigationViewController::placeViews() {
    const auto place = [this](QWidget* view, double widthsToTheRight) {
        if (view != nullptr) {
            view->setGeometry(mContent->rect().translated(qRound(widthsToTheRight * width()), 0));
        }
    };
    double offset = 0;
    if (mSlide) {
        const int side = static_cast<int>(mSlide->side) * (isRightToLeft() ? -1 : 1);
        offset = side * (1 - mProgress.currentValue().toDouble());
        place(mSlide->from.view, offset - side);
    }
    place(mSlide ? mSlide->to.view.data() : currentView(), offset);
    mTitleLabel->setGeometry(mTitleFrame.translated(qRound(offset * cTitleSlide), 0));
}

}  // namespace gui

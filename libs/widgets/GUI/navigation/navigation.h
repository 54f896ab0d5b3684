#pragma once

#include <QColor>
#include <QPointer>
#include <QVariantAnimation>
#include <QWidget>
#include <optional>
#include <vector>

class QLabel;
class QPushButton;

namespace gui {

struct GUIStackItem {
    QPointer<QWidget> view;
    QString title;
    QPointer<QWidget> actionView;  // at the right end of the title bar; may be null
};

// The stack must not be changed while a switch is announced, but may be when it is over.
class GUINavigationDelegate {
public:
    virtual ~GUINavigationDelegate() = default;
    // Asked only for the back button.
    virtual bool navigationShouldSwitchFrom(QWidget* /*from*/, QWidget* /*to*/) { return true; }
    virtual void navigationViewWillSwitchFrom(QWidget* /*from*/, QWidget* /*to*/) {}
    virtual void navigationViewDidSwitchFrom(QWidget* /*from*/, QWidget* /*to*/) {}
    virtual void willShowNewBaseView(QWidget* /*view*/) {}
    virtual void didShowNewBaseView(QWidget* /*view*/) {}
};

// A stack of views that slide in and out under a title bar with a back button. The views are owned
// as in containers.h. A change of the stack first brings a running slide to its end.
class GUINavigationViewController : public QWidget {
public:
    static constexpr std::chrono::milliseconds slideAnimationDuration{400};

    explicit GUINavigationViewController(QWidget* parent = nullptr);

    void push(QWidget& view, const QString& title);  // also gives the title `textColor`
    void push(QWidget& view, const QString& title, QWidget* actionView);
    std::optional<GUIStackItem> pop();  // never the base view
    void showNewBaseView(QWidget& view, const QString& title, QWidget* actionView);
    void backClicked();

    // While modal the stack can't change, and back button and action view are hidden.
    bool isModal() const { return mIsModal; }
    void setIsModal(bool isModal);

    QWidget* currentView() const;
    QWidget* baseView() const;
    QPushButton& backButton() const { return *mBackButton; }
    void setTitleHidden(bool hidden);
    void setActionViewHidden(bool hidden);

    GUINavigationDelegate* delegate = nullptr;
    QColor textColor;  // if valid

private:
    enum class Side_t { Left = -1, Right = 1 };  // the other way round from right to left
    struct Slide_t {
        GUIStackItem from;
        GUIStackItem to;
        Side_t side;  // from which the new view comes
    };

    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    void refreshBackButton();
    void addActionView(QWidget* view);
    void showView(const GUIStackItem& item);
    void startSlide(const Slide_t& slide);
    void finishSlide();
    void layOut();
    int placeActionView(const QRect& bar);
    int placeBackButton(const QRect& bar, int titleEnd, int titleWidth);
    void placeViews();

    QWidget* mTitleBar;
    QLabel* mTitleLabel;
    QPushButton* mBackButton;
    QRect mTitleFrame;  // once no view slides
    QWidget* mContent;
    std::vector<GUIStackItem> mStack;  // the base first
    std::optional<Slide_t> mSlide;
    QVariantAnimation mProgress;
    bool mIsModal = false;
    bool mShowsBackButton = false;  // or is about to
};

}  // namespace gui

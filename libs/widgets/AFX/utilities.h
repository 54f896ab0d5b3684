#pragma once

#include <QComboBox>
#include <QMenu>
#include <functional>
#include <memory>
#include <vector>

namespace afx {

class AFXMacUtils {
public:
    using Items_t = std::vector<QAction*>;
    using Order_t = std::function<bool(const QAction*, const QAction*)>;

    // Moves and narrows a window's frame so that a drawer fits on its right on the main screen.
    static QRectF getFrameForDrawerFit(const QSizeF& drawer, const QRectF& startFrame);
    static QRectF getFrameForDrawerFit(const QSizeF& drawer, const QRectF& startFrame,
                                       const QRectF& visibleFrame);

    // The menu takes over items that have no parent. The caller's list is sorted too; an item's tag
    // is its data().
    static std::unique_ptr<QMenu> menuWithItems(const Items_t& items);
    static std::unique_ptr<QMenu> sortedMenuWithItems(Items_t& items, const Order_t& isBefore);
    static std::unique_ptr<QMenu> alphabeticallySortedMenuWithItems(Items_t& items);
    static std::unique_ptr<QMenu> tagSortedMenuWithItems(Items_t& items);

    // A call for later, with copies of its arguments. The target must still live then.
    template <typename Method, typename Target, typename... Arguments>
    static std::function<void()> invocationWithSelector(Method method, Target& target,
                                                        Arguments... arguments) {
        return [method, &target, arguments...] { std::invoke(method, target, arguments...); };
    }
};

// Whether the running program starts when the user logs in. A failure gives false.
class AFX_LoginItems {
public:
    static bool addApplication();
    static bool removeApplication();
    static bool isOpenAtLogin();
};

// A pop-up button whose title keeps clear of its arrow.
class AFX_PopUpCell : public QComboBox {
public:
    using QComboBox::QComboBox;

    // Draws the arrows on systems whose flat pop-up buttons have none of their own.
    static void drawArrows(QPainter& painter, const QRect& frame, bool pullsDown);

    // Then it always has the title of its first item. After a change of that, call update().
    bool pullsDown = false;

private:
    void paintEvent(QPaintEvent* event) override;
};

}  // namespace afx

#include "AFX/utilities.h"

#include <QGuiApplication>
#include <QScreen>
#include <QStylePainter>
#include <algorithm>
#include <cmath>

#include "GUI/additions/resources.h"
#include "base/os_version.h"
#include "plat/bundle.h"
#include "plat/login_item.h"

namespace afx {

namespace {

constexpr double cDrawerSpare = 10;
constexpr int cArrowRoom = 8;

std::string Identifier() {
    return plat::Bundle::Main().Identifier();
}

}  // namespace

QRectF AFXMacUtils::getFrameForDrawerFit(const QSizeF& drawer, const QRectF& startFrame) {
    const QScreen* screen = QGuiApplication::primaryScreen();
    return getFrameForDrawerFit(drawer, startFrame, screen ? screen->availableGeometry() : QRect());
}

QRectF AFXMacUtils::getFrameForDrawerFit(const QSizeF& drawer, const QRectF& startFrame,
                                         const QRectF& visibleFrame) {
    const double widest = std::trunc(visibleFrame.width() - drawer.width() - cDrawerSpare);
    const double width = std::min(widest, startFrame.width());
    const double screenLeft = std::trunc(visibleFrame.x());
    const double rightmost = std::trunc(widest + screenLeft - width);
    if (startFrame.x() >= rightmost ||
        (startFrame.width() > widest && screenLeft > startFrame.x())) {
        return {rightmost, startFrame.y(), width, startFrame.height()};
    }
    return startFrame;
}

std::unique_ptr<QMenu> AFXMacUtils::menuWithItems(const Items_t& items) {
    auto menu = std::make_unique<QMenu>();
    for (QAction* item : items) {
        if (item->parent() == nullptr) {
            item->setParent(menu.get());
        }
        menu->addAction(item);
    }
    return menu;
}

std::unique_ptr<QMenu> AFXMacUtils::sortedMenuWithItems(Items_t& items, const Order_t& isBefore) {
    std::ranges::stable_sort(items, isBefore);
    return menuWithItems(items);
}

std::unique_ptr<QMenu> AFXMacUtils::alphabeticallySortedMenuWithItems(Items_t& items) {
    return sortedMenuWithItems(items, [](auto* a, auto* b) { return a->text() < b->text(); });
}

std::unique_ptr<QMenu> AFXMacUtils::tagSortedMenuWithItems(Items_t& items) {
    return sortedMenuWithItems(
        items, [](auto* a, auto* b) { return a->data().toLongLong() < b->data().toLongLong(); });
}

bool AFX_LoginItems::addApplication() {
    return !plat::login_item::Add(Identifier(), plat::login_item::RunningProgram());
}

bool AFX_LoginItems::removeApplication() {
    return !plat::login_item::Remove(Identifier(), plat::login_item::RunningProgram());
}

bool AFX_LoginItems::isOpenAtLogin() {
    return plat::login_item::Exists(Identifier(), plat::login_item::RunningProgram());
}

void AFX_PopUpCell::drawArrows(QPainter& painter, const QRect& frame, bool pullsDown) {
    const QPixmap arrows =
        gui::imageNamed(pullsDown ? "popup_cell_pulldown_arrow" : "popup_cell_arrows");
    painter.drawPixmap(frame.x() + frame.width() - cArrowRoom - arrows.width(),
                       frame.y() + (frame.height() - arrows.height()) / 2, arrows);
}

void AFX_PopUpCell::paintEvent(QPaintEvent* /*event*/) {
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    if (pullsDown) {
        option.currentText = itemText(0);
        option.currentIcon = itemIcon(0);
    }
    const bool needsArrows = !hasFrame() && !base::system::OsVersionIsLeopardOrGreater();
    option.subControls.setFlag(QStyle::SC_ComboBoxArrow, !needsArrows);
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    if (needsArrows) {
        drawArrows(painter, rect(), pullsDown);
        option.rect.adjust(0, 0, -cArrowRoom, 0);
    }
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}

}  // namespace afx

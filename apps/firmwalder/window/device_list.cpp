/*
 * Draws a list of devices in which a row is as tall as its two wrapped texts need. The list puts
 * the name and the place of a device into an item under two roles; the delegate reads them back
 * and lays them out. Measuring and painting go through the same layout code, so a change to it
 * affects both alike.
 */
#include "firmwalder/window/device_list.h"

#include <QPainter>
#include <QStyledItemDelegate>
#include <QTextLayout>
#include <QtMath>

#include "firmwalder/window/pages.h"

namespace app {

namespace {

// The name is kept under Qt's display role and the place under this one, the first that Qt leaves
// to programs.
constexpr int cPlaceRole = Qt::UserRole;
constexpr int cMargin = 8;
constexpr int cAsLongAsNeeded = 10000;
// In characters. Laying out a name without end would keep the window for half a minute.
constexpr std::size_t cLongestName = 200;

// A name of 200 characters stays as it is; one of 201 becomes its first 199 and the ellipsis, 200
// in all.
std::wstring Shortened(const std::wstring& name) {
    return name.size() <= cLongestName ? name : name.substr(0, cLongestName - 1) + L"…";
}

class DeviceDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        // The viewport is the list less its scroll bar, so the texts are measured at the width
        // that is left for them.
        const QWidget& view = *static_cast<const QAbstractScrollArea*>(option.widget)->viewport();
        const QRect room(0, 0, view.width(), cAsLongAsNeeded);
        return {view.width(), lay(nullptr, room, option, index) + 2 * marginOf(option)};
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        QStyleOptionViewItem background = option;
        background.features = QStyleOptionViewItem::None;
        option.widget->style()->drawPrimitive(QStyle::PE_PanelItemViewItem, &background, painter,
                                              option.widget);
        const bool isSelected = (option.state & QStyle::State_Selected) != 0;
        const auto group =
            (option.state & QStyle::State_Enabled) != 0 ? QPalette::Normal : QPalette::Disabled;
        // The view goes on with the same painter for other rows, so the changed pen must not
        // outlive this one.
        painter->save();
        painter->setPen(
            option.palette.color(group, isSelected ? QPalette::HighlightedText : QPalette::Text));
        lay(painter, option.rect, option, index);
        painter->restore();
    }

private:
    static int marginOf(const QStyleOptionViewItem& option) {
        return Scaled(cMargin, *option.widget);
    }

    // Gives the height of both texts, and draws them if there is a painter.
    static int lay(QPainter* painter, const QRect& room, const QStyleOptionViewItem& option,
                   const QModelIndex& index) {
        const int margin = marginOf(option);
        const QRect inner = room.adjusted(margin, margin, -margin, -margin);
        QFont nameFont = option.font;
        nameFont.setBold(true);
        const int height = layText(painter, inner, index.data(Qt::DisplayRole), nameFont);
        // The second text starts where the first ends: after a name 34 pixels high, the top of the
        // room is 34 lower. While measuring, the room's height plays no part.
        return height + layText(painter, inner.adjusted(0, height, 0, 0), index.data(cPlaceRole),
                                option.font);
    }

    static int layText(QPainter* painter, const QRect& room, const QVariant& text,
                       const QFont& font) {
        QTextLayout layout(text.toString(), font);
        QTextOption wrapping;
        wrapping.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);  // names of folders
        layout.setTextOption(wrapping);
        layout.beginLayout();
        qreal height = 0;
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            // The width decides how much text goes into the line, so it must be set before the
            // height is read.
            line.setLineWidth(room.width());
            line.setPosition({0, height});
            height += line.height();
        }
        layout.endLayout();
        if (painter != nullptr) {
            layout.draw(painter, room.topLeft());
        }
        // Qt's layout makes one line even for an empty text. Counting it would leave a gap below a
        // name without a place. Rounding up, from 33.2 to 34, keeps the last line whole.
        return text.toString().isEmpty() ? 0 : qCeil(height);
    }
};

}  // namespace

DeviceList::DeviceList() {
    setItemDelegate(new DeviceDelegate(this));
    setResizeMode(QListView::Adjust);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
}

void DeviceList::show(const std::vector<std::shared_ptr<BrelkoDevice>>& devices) {
    clear();
    for (const auto& device : devices) {
        // With the list as its parent the item is appended at once, so rows have the order of the
        // devices, and the list owns them until the next clear().
        auto* item = new QListWidgetItem(Q(Shortened(device->deviceName())), this);
        item->setData(cPlaceRole, Q(device->place()));
    }
    setCurrentIndex({});  // or the first would be chosen as soon as the list gets the focus
}

}  // namespace app

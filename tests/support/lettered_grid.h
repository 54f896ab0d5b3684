/*
 * Shows items that differ by one letter in a collection table and tells where to click them. The
 * grid is its own delegate: the table asks it for the items and their size, and each letter makes
 * the view that paints its cell. The constructor sets items, delegate and size before it loads the
 * table, so that Reveal() finds a finished layout.
 */
#pragma once

#include <QPainter>
#include <string_view>

#include "GUI/views/collection_table.h"

// A grid of so many columns with an item for each letter; "H" is a header.
class LetteredGrid_t : public gui::CollectionTableView, public gui::CollectionTableViewDelegate {
public:
    LetteredGrid_t(int columns, std::string_view letters) {
        for (const char letter : letters) {
            mItems.push_back(std::make_shared<Letter_t>(letter));
        }
        setDelegate(this);
        allowsMultipleSelection = true;
        // The spare half cell is too narrow for another column: 3 columns without spacing make 3 *
        // 60 + 30 = 210.
        const int room = columns * (cCell.width() + intercellSpacing.width()) + cCell.width() / 2;
        resize(room + width() - displayWidth(), 5 * cCell.height());
        reloadData();
    }

    // Where to click on an item, in the window.
    QPoint Reveal(std::size_t item) {
        // The frame is read after scrolling, which may move it. Nine pixels down is inside a
        // header too, as that is 18 high.
        scrollRowToVisible(rowForItemIndex(item));
        return frameForItemIndex(item).topLeft() + QPoint(9, 9);
    }

    const Items_t* tableItems() const override { return &mItems; }
    QSize itemViewSize() const override { return cCell; }
    bool isItemGroupHeader(const Item_t& item) const override { return item.isGroupHeader(); }
    bool takesDoubleClicks() const override { return true; }

private:
    static constexpr QSize cCell{60, 30};

    struct Letter_t : Item_t {
        explicit Letter_t(char own) : letter(own) {}
        gui::TableCellView_t makeTableCellView(const gui::CollectionTableView&) const override {
            return [this](QPainter& painter, const QRect& cell) {
                if (isGroupHeader()) {
                    painter.fillRect(cell, Qt::lightGray);
                }
                painter.drawText(cell, Qt::AlignCenter, QString(QLatin1Char(letter)));
            };
        }
        bool isGroupHeader() const override { return letter == 'H'; }
        double viewHeight() const override { return isGroupHeader() ? 18 : cCell.height(); }
        char letter;
    };

    Items_t mItems;
};

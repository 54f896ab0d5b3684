/*
 * Fills a table with rows of text that can't be edited and shares its width among the columns.
 * Rows come in by addRow and can be read back as lines; a resize fits the columns again, while
 * after adding rows it is up to the caller to call fitColumns.
 */
#include "firmwalder/window/text_table.h"

#include <QHeaderView>

#include "firmwalder/text.h"
#include "firmwalder/window/pages.h"

namespace app {

namespace {

constexpr int cColumnSpacing = 12;

}  // namespace

TextTable::TextTable(const char* name, const std::vector<const char*>& columns)
    : OneSelected(0, static_cast<int>(columns.size())) {
    setObjectName(name);
    QStringList titles;
    for (const char* key : columns) {
        titles << Q(Text(key));
    }
    setHorizontalHeaderLabels(titles);
    // The user can't drag the columns, whose widths are all set by fitColumns.
    horizontalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    horizontalHeader()->setHighlightSections(false);
    verticalHeader()->hide();
    setSelectionBehavior(QAbstractItemView::SelectRows);
    setSelectionMode(QAbstractItemView::SingleSelection);
    setEditTriggers(QAbstractItemView::NoEditTriggers);
    setTabKeyNavigation(false);
}

void TextTable::addRow(const std::vector<std::wstring>& texts) {
    const int row = rowCount();
    insertRow(row);
    for (std::size_t i = 0; i < texts.size(); ++i) {
        setItem(row, static_cast<int>(i), new QTableWidgetItem(Q(texts[i])));
    }
}

QStringList TextTable::lines() const {
    QStringList lines;
    for (int row = 0; row < rowCount(); ++row) {
        QStringList cells;
        for (int column = 0; column < columnCount(); ++column) {
            // There has to be an item in every cell, so addRow needs a text for each column, even
            // an empty one.
            cells << item(row, column)->text();
        }
        lines << cells.join(": ");
    }
    return lines;
}

void TextTable::fitColumns() {
    resizeColumnsToContents();
    int room = viewport()->width();
    // The other columns get their contents' width and a gap, and the first one the rest: of 400
    // pixels, columns of 92 and 72 leave it 236.
    for (int column = 1; column < columnCount(); ++column) {
        setColumnWidth(column, columnWidth(column) + Scaled(cColumnSpacing, *this));
        room -= columnWidth(column);
    }
    setColumnWidth(0, wordWrap() ? room : std::max(columnWidth(0), room));
    // Comes last, since the height of a wrapped text depends on the width of its column.
    resizeRowsToContents();
}

void TextTable::resizeEvent(QResizeEvent* event) {
    QTableWidget::resizeEvent(event);
    fitColumns();
}

}  // namespace app

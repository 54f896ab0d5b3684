/*
 * Shows the waypoint symbols as a grid of pictures in a dialog and tells a listener how it was
 * closed. rebuildSymbolList fills the grid from the current image list, and runs both before each
 * opening and whenever a notification says that the user's own pictures have changed. The chosen
 * symbol is held apart from the marked cell: moving the mark changes nothing until a click or
 * activation reaches symbolSelected. Cells find their symbol through a data role, and empty cells
 * are known by having no item flags.
 */
#include "GUI/symbols/waypoint_symbol_picker.h"

#include <QApplication>
#include <QHeaderView>
#include <QPainter>
#include <QPointer>
#include <QPushButton>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTableWidget>
#include <QVBoxLayout>
#include <algorithm>

#include "GUI/additions/resources.h"
#include "GUI/image_additions.h"
#include "TUI/alert.h"
#include "UDB/symbols/image_broadcaster.h"
#include "base/resource.h"

namespace gui {

namespace {

constexpr int cColumns = 16;
constexpr int cCellSide = 28;
constexpr int cRowsInView = 12;
constexpr int cSymbolRole = Qt::UserRole;
constexpr QColor cLightBlue(170, 210, 245);

// Both ends of the range are allowed. The constructor and setSymbol pass through here before
// mSymbol is written, so a refused value leaves no trace in it.
udb::Symbol_t Checked(udb::Symbol_t symbol) {
    if (symbol < udb::Symbol_t::FirstBuiltIn || symbol > udb::Symbol_t::LastCustom) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return symbol;
}

// Puts the picture into the middle of its cell, in its own colours also when it is marked.
class SymbolCell_t : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

private:
    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        if (option.state.testFlag(QStyle::State_Selected)) {
            painter->fillRect(option.rect, option.palette.highlight());
        }
        // An empty cell has no decoration, which gives a null icon that paints nothing.
        index.data(Qt::DecorationRole).value<QIcon>().paint(painter, option.rect);
    }
};

QTableWidget* MakeMatrix(QWidget* parent) {
    auto* matrix = new QTableWidget(0, cColumns, parent);
    matrix->setItemDelegate(new SymbolCell_t(matrix));
    matrix->setShowGrid(false);
    matrix->setEditTriggers(QAbstractItemView::NoEditTriggers);
    matrix->setSelectionMode(QAbstractItemView::SingleSelection);
    // Tab leaves the grid for the Cancel button instead of walking through the cells.
    matrix->setTabKeyNavigation(false);
    matrix->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    matrix->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    for (QHeaderView* header : {matrix->horizontalHeader(), matrix->verticalHeader()}) {
        header->hide();
        // A style's own minimum could be larger than a cell and make the columns wider than the
        // fixed width below allows for.
        header->setMinimumSectionSize(cCellSide);
        header->setDefaultSectionSize(cCellSide);
    }
    // The pictures are drawn for light ground, whatever the colours of the desktop.
    QPalette colors = matrix->palette();
    colors.setColor(QPalette::Base, Qt::white);
    colors.setColor(QPalette::Highlight, cLightBlue);
    matrix->setPalette(colors);

    const int frame = 2 * matrix->frameWidth();
    // The scroll bar is always shown, so its width can be counted in whatever the number of rows.
    // The viewport then holds exactly 16 * 28 = 448 pixels of cells.
    matrix->setFixedWidth(cColumns * cCellSide + matrix->verticalScrollBar()->sizeHint().width() +
                          frame);
    matrix->setMinimumHeight(cRowsInView * cCellSide + frame);
    return matrix;
}

// In the order in which they are shown.
std::vector<udb::Symbol_t> SymbolsWithPictures(const udb::WaypointImages_t& images) {
    std::vector<udb::Symbol_t> symbols;
    for (unsigned int index = 0; index < images.Count(); ++index) {
        symbols.push_back(images.ImageIndexToSymbol(index));
    }
    // The index in the image list is no display order; sorting by value puts neighbouring symbols
    // side by side.
    std::ranges::sort(symbols);
    return symbols;
}

QTableWidgetItem* MakeCell(const udb::WaypointImages_t& images, udb::Symbol_t symbol) {
    auto* cell = new QTableWidgetItem;
    cell->setIcon(
        QPixmap::fromImage(imageFromCGImageRef(images.ImageItem(symbol)->Image().Picture())));
    cell->setData(cSymbolRole, static_cast<int>(symbol));
    // Each symbol with a picture needs an entry in this map, since at() throws for a missing key.
    const std::wstring& key = udb::SymbolImageMap().at(symbol);
    const QString name =
        QString::fromStdWString(base::string::Resource(L"udb", key, __FILE__, __LINE__));
    cell->setToolTip(name);
    // The cell has no text of its own, so a screen reader gets the name from here.
    cell->setData(Qt::AccessibleTextRole, name);
    return cell;
}

QTableWidgetItem* MakeEmptyCell() {
    auto* cell = new QTableWidgetItem;
    cell->setFlags(Qt::NoItemFlags);
    return cell;
}

// An empty cell would give 0 here, which is a valid symbol too. That is why CellOf and
// symbolSelected look at the flags first.
udb::Symbol_t SymbolOf(const QTableWidgetItem& cell) {
    return udb::Symbol_t{cell.data(cSymbolRole).toInt()};
}

// What has no picture of its own is shown as the blue flag.
QTableWidgetItem* CellOf(const QTableWidget& matrix, udb::Symbol_t symbol) {
    for (int row = 0; row < matrix.rowCount(); ++row) {
        for (int column = 0; column < cColumns; ++column) {
            QTableWidgetItem* const cell = matrix.item(row, column);
            if (cell->flags() != Qt::NoItemFlags && SymbolOf(*cell) == symbol) {
                return cell;
            }
        }
    }
    // The flag must have a cell itself, because this call searches in the same way. So the grid
    // has to be filled before CellOf is used.
    return CellOf(matrix, udb::Symbol_t::BlueFlag);
}

// For where nobody could catch an exception.
template <typename Step>
void TellingFailures(Step step) {
    // Takes only exceptions derived from base::except::Exception_t and shows their reason to the
    // user; others pass through.
    try {
        step();
    } catch (const base::except::Exception_t& error) {
        Tell(base::string::Resource("gui", "symbols_unreadable", __FILE__, __LINE__,
                                    error.Reason()));
    }
}

}  // namespace

UDBWaypointSymbolPicker::UDBWaypointSymbolPicker(UDBSymbolPickerListener_t& delegate,
                                                 QWidget* parentWindow, udb::Symbol_t symbol)
    : QDialog(parentWindow),
      mDelegate(delegate),
      mSymbolMatrix(MakeMatrix(this)),
      mSymbol(Checked(symbol)) {
    setWindowTitle(localizedText("gui", "choose_symbol"));
    auto* cancel = new QPushButton(localizedText("crl", "IDS_CRL_CANCEL"));
    cancel->setAutoDefault(false);  // Return chooses a symbol
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(mSymbolMatrix);
    layout->addWidget(cancel, 0, Qt::AlignRight);
    // reject is virtual, so this runs the override below, which also tells the listener.
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(mSymbolMatrix, &QTableWidget::itemClicked, this,
            &UDBWaypointSymbolPicker::symbolSelected);
    connect(mSymbolMatrix, &QTableWidget::itemActivated, this,
            &UDBWaypointSymbolPicker::symbolSelected);

    // The notification may come from any thread, but widgets may be touched only on the
    // application's. invokeMethod calls the function at once when already on that thread and
    // queues it otherwise. A queued call can outlive the picker, hence the QPointer, which is
    // tested only when the call runs.
    mObserver = plat::Notifications::Main().Add(
        udb::gcCustomWaypointSymbolChanged, [picker = QPointer(this)](const plat::Value&) {
            QMetaObject::invokeMethod(qApp, [picker] {
                if (picker) {
                    TellingFailures([&] { picker->rebuildSymbolList(); });
                }
            });
        });
}

UDBWaypointSymbolPicker::~UDBWaypointSymbolPicker() {
    // No new calls come after this, and one that is already queued finds its QPointer empty.
    plat::Notifications::Main().Remove(mObserver);
}

void UDBWaypointSymbolPicker::showWindow() {
    // Comes before open(), so that an exception leaves the dialog closed. It also replaces the
    // items, so the cell to mark can be looked up only afterwards.
    rebuildSymbolList();
    open();
    QTableWidgetItem* const cell = CellOf(*mSymbolMatrix, mSymbol);
    mSymbolMatrix->setCurrentItem(cell);
    // Some rows below the symbol are to be seen too.
    constexpr int cRowsBelow = 2;
    // Capped at the last row: with 17 rows, a symbol in row 16 asks for row 18 and gets 16.
    const int row = std::min(cell->row() + cRowsBelow, mSymbolMatrix->rowCount() - 1);
    mSymbolMatrix->scrollToItem(mSymbolMatrix->item(row, 0));
}

void UDBWaypointSymbolPicker::setSymbol(udb::Symbol_t symbol) {
    mSymbol = Checked(symbol);
}

void UDBWaypointSymbolPicker::reject() {
    // The dialog is hidden before the listener is told, so the listener finds it closed. mSymbol
    // is left alone, wherever the mark has moved.
    QDialog::reject();
    mDelegate.waypointSymbolCancelled();
}

// The grid never loses a row; cells without a symbol are disabled.
void UDBWaypointSymbolPicker::rebuildSymbolList() {
    const auto images = udb::ImageBroadcaster().GetWaypointImageList();
    const QTableWidgetItem* const marked = mSymbolMatrix->currentItem();
    // Read before the loop below, since setItem deletes the old items, the marked one among them.
    // The symbol is kept rather than the position: a new picture with a lower number moves the
    // later ones on by one cell.
    const udb::Symbol_t markedSymbol = marked != nullptr ? SymbolOf(*marked) : mSymbol;
    const std::vector<udb::Symbol_t> symbols = SymbolsWithPictures(*images);
    const int count = static_cast<int>(symbols.size());
    mSymbolMatrix->setRowCount(
        std::max(mSymbolMatrix->rowCount(), (count + cColumns - 1) / cColumns));
    for (int cell = 0; cell < mSymbolMatrix->rowCount() * cColumns; ++cell) {
        mSymbolMatrix->setItem(cell / cColumns, cell % cColumns,
                               cell < count ? MakeCell(*images, symbols[cell]) : MakeEmptyCell());
    }
    mSymbolMatrix->setCurrentItem(CellOf(*mSymbolMatrix, markedSymbol));  // it may have moved
}

void UDBWaypointSymbolPicker::symbolSelected(const QTableWidgetItem* cell) {
    // Qt also reports clicks on disabled cells; and some styles report one twice, as choosing and
    // as activating.
    if (cell->flags() == Qt::NoItemFlags || isHidden()) {
        return;
    }
    // Set before the listener is called, because it reads the new symbol through symbol().
    // accept() hides the dialog, which makes a second report of the same click end at the test
    // above.
    mSymbol = SymbolOf(*cell);
    accept();
    mDelegate.waypointSymbolSelected();
}

}  // namespace gui

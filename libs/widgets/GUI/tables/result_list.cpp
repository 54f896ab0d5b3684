/*
 * Shows results in a borderless window that never becomes active, while the parent window keeps
 * the focus and its key presses are passed on to the table. The model holds only a number of rows;
 * their content is built by fillRow each time it is painted, measured or read as text, so all
 * three agree. The rows are the values, then an optional "more" row, then an optional attribution.
 * Each change of these goes through reload, which matches the row count and then fits the window
 * to the content and the screen.
 */
#include "GUI/tables/result_list.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QHeaderView>
#include <QPainter>
#include <QScreen>
#include <QStyledItemDelegate>
#include <QTextCursor>
#include <QWindow>
#include <algorithm>

#include "GUI/additions/resources.h"
#include "WIN/desktop.h"
#include "base/settings.h"
#include "plat/utf8.h"

namespace gui {

namespace {

constexpr int cRowHeight = 19;
constexpr int cMostValuesInView = 11;
constexpr int cSideRoom = 20;
constexpr int cTextIndent = 3;
constexpr char cDefaultReviewService[] = "https://reviews.example/";

void AddAttribution(QTextCursor& cursor) {
    QTextBlockFormat paragraph;
    paragraph.setAlignment(Qt::AlignRight);
    cursor.setBlockFormat(paragraph);
    cursor.insertText(localizedText("gui", "reviews_by") + " ");
    const QUrl name("logo");
    // The image is inserted by name, so the document has to know the picture under that name. Each
    // row is built in a fresh document, which is why it is added every time.
    cursor.document()->addResource(QTextDocument::ImageResource, name, imageNamed("yelp-minilogo"));
    QTextImageFormat logo;
    logo.setName(name.toString());
    logo.setVerticalAlignment(QTextCharFormat::AlignMiddle);
    cursor.insertImage(logo);
}

}  // namespace

// Has a row for each of the list's, and names it for screen readers and the clipboard.
class GUIResultTableViewController::Rows_t : public QStringListModel {
public:
    explicit Rows_t(const GUIResultTableViewController& list) : mList(list) {}

    QVariant data(const QModelIndex& index, int role) const override {
        // The strings in the base model stay empty and serve only for counting rows, so the text
        // has to come from the list.
        if (role != Qt::AccessibleTextRole && role != Qt::DisplayRole) {
            return QStringListModel::data(index, role);
        }
        QTextDocument text;
        mList.fillRow(text, index.row());
        // The logo counts as one replacement character in plain text, which would mean nothing
        // when read aloud or pasted.
        return text.toPlainText().remove(QChar::ObjectReplacementCharacter).trimmed();
    }

private:
    const GUIResultTableViewController& mList;
};

class GUIResultTableViewController::RowPainter_t : public QStyledItemDelegate {
public:
    explicit RowPainter_t(GUIResultTableViewController& list)
        : QStyledItemDelegate(list.mTable), mList(list) {}

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        QTextDocument text;
        mList.fillRow(text, index.row());
        const QRect frame = option.rect.adjusted(cTextIndent, 0, -cTextIndent, 0);
        // Without wrapping, the width matters only for alignment: the attribution stands on the
        // right edge of it.
        text.setTextWidth(frame.width());
        if (option.state.testFlag(QStyle::State_Selected)) {
            painter->fillRect(option.rect,
                              option.palette.color(QPalette::Active, QPalette::Highlight));
            QTextCursor all(&text);
            all.select(QTextCursor::Document);
            QTextCharFormat highlighted;
            highlighted.setForeground(
                option.palette.color(QPalette::Active, QPalette::HighlightedText));
            // Merging replaces the text colour alone, so bold or italic parts of a value remain.
            all.mergeCharFormat(highlighted);
        }
        painter->save();
        // Set before the translation, while the coordinates are still those of the table. It cuts
        // off text that is wider than the row.
        painter->setClipRect(frame);
        painter->translate(frame.x(), frame.y() + (frame.height() - text.size().height()) / 2);
        text.drawContents(painter);
        painter->restore();
    }

private:
    const GUIResultTableViewController& mList;
};

// The table is a child of mWindow and is deleted with it. As mRows is declared before mWindow, it
// is destroyed later, so the model outlives its view.
GUIResultTableViewController::GUIResultTableViewController(GUIResultTableDelegateProtocol& owner)
    : mDelegate(owner),
      mRows(std::make_unique<Rows_t>(*this)),
      mTable(new GUIKeyPressTableView(*this, &mWindow)) {
    mWindow.glassWindowDelegate = this;
    mWindow.setWindowFlags(Qt::ToolTip | Qt::FramelessWindowHint);  // never activated
    mTable->setModel(mRows.get());
    mTable->setItemDelegate(new RowPainter_t(*this));
    mTable->setFrameShape(QFrame::NoFrame);
    mTable->setShowGrid(false);
    mTable->setEditTriggers(QAbstractItemView::NoEditTriggers);
    mTable->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    mTable->horizontalHeader()->hide();
    mTable->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    mTable->verticalHeader()->hide();
    mTable->verticalHeader()->setMinimumSectionSize(cRowHeight);
    mTable->installEventFilter(this);
    connect(mTable->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            [this] { tableViewSelectionDidChange(); });
    // Any move of the focus in the application ends the passing on of keys.
    connect(qApp, &QApplication::focusChanged, this, [this] { mTakesKeys = false; });
}

GUIResultTableViewController::~GUIResultTableViewController() {
    // QObject would drop the connection only after the members are gone, and destroying the window
    // could still move the focus before that.
    qApp->disconnect(this);
}

void GUIResultTableViewController::showAtPoint(const QPoint& screenPoint, QWidget& parentWindow) {
    // Ends a former showing first, so that no selection or passing on of keys is carried over to
    // the new parent.
    close();
    mParentWindow = &parentWindow;
    addChildWindow(parentWindow, mWindow);
    // Qt shows no window that was closed while it had no height, until it is given one.
    mWindow.setGeometry({screenPoint, QSize(1, 1)});
    // Needs the position set above, since the screen and the room below the window follow from it.
    refreshFrame();
    mWindow.show();
    mTable->scrollToTop();
}

void GUIResultTableViewController::close() {
    mTakesKeys = false;
    // If a row was selected, this reports -1 to the delegate, unless there is a "more" row.
    mTable->clearSelection();
    mWindow.close();
}

void GUIResultTableViewController::setValues(std::vector<QTextDocumentFragment> values) {
    mValues = std::move(values);
    // Has to go before reload, which measures the values again to size the window.
    mLargestValue.reset();
    reload();
}

void GUIResultTableViewController::setShowMoreEnabled(bool enabled) {
    mShowMoreEnabled = enabled;
    reload();
}

void GUIResultTableViewController::setHasYelpResults(bool hasResults) {
    mHasYelpResults = hasResults;
    reload();
}

void GUIResultTableViewController::makeTableFirstResponder() {
    if (mParentWindow && mParentWindow->windowHandle() != nullptr) {
        // The filter sits on the native window to get keys before its widgets do. Installing it
        // again doesn't double it, and it stays after closing; mTakesKeys decides whether it acts.
        mParentWindow->windowHandle()->installEventFilter(this);
        mTakesKeys = true;
    }
    mTable->setCurrentIndex(mRows->index(0));
}

void GUIResultTableViewController::rowSelected() {
    const int row = mTable->selectedRow();
    if (row < 0) {
        return;
    }
    // With 3 values and both extra rows, 0 to 2 go to the delegate, 3 is "more" and 4 opens the
    // link. Without "more", the link is row 3. This test comes first because the next one would
    // also be true for the "more" row.
    if (isMoreRow(row)) {
        mDelegate.moreSelected();
    } else if (row >= valueCount()) {
        win::OpenLink(plat::ReadableWide(
            base::settings::GetString(gcReviewServiceKey, cDefaultReviewService)));
    } else if (!mDelegate.rowSelected(row)) {
        return;
    }
    close();
}

void GUIResultTableViewController::cancel() {
    mDelegate.userCanceled();
    close();
}

void GUIResultTableViewController::upPressedOnFirstRow() {
    // The keys go back to the parent window, but the list stays open.
    mTakesKeys = false;
    mTable->clearSelection();
    mDelegate.upPressedOnFirstRow();
}

int GUIResultTableViewController::numberOfRowsInTableView() const {
    // Without values the extra rows are left out too, so the list is empty.
    return mValues.empty() ? 0 : valueCount() + int{mShowMoreEnabled} + int{mHasYelpResults};
}

// Laying out a long list takes a while.
const QSizeF& GUIResultTableViewController::largestValue() const {
    if (!mLargestValue) {
        mLargestValue = {0, 0};
        for (int row = 0; row < valueCount(); ++row) {
            QTextDocument text;
            fillRow(text, row);
            // Width and height grow separately: values of 80 x 15 and 60 x 20 give 80 x 20. The
            // result is kept until the values or the font change.
            mLargestValue = mLargestValue->expandedTo({text.idealWidth(), text.size().height()});
        }
    }
    return *mLargestValue;
}

bool GUIResultTableViewController::eventFilter(QObject* watched, QEvent* event) {
    if (watched == mTable) {
        if (event->type() == QEvent::FontChange) {
            // The measured sizes belong to the old font.
            mLargestValue.reset();
            refreshFrame();
        }
        return false;
    }
    if (event->type() == QEvent::MouseButtonPress) {
        mTakesKeys = false;
    }
    // A former parent may still carry the filter, so the event must come from the current one's
    // window. Key releases aren't taken and go on as usual.
    if (event->type() != QEvent::KeyPress || !mTakesKeys || !mWindow.isVisible() ||
        !mParentWindow || watched != mParentWindow->windowHandle()) {
        return false;
    }
    QApplication::sendEvent(mTable, event);
    // Keeps the key from the parent window, which would otherwise act on it as well.
    return true;
}

void GUIResultTableViewController::fillRow(QTextDocument& document, int row) const {
    // A document has a margin by default, which would add to the measured height and width.
    document.setDocumentMargin(0);
    document.setDefaultFont(mTable->font());
    QTextOption oneLine;
    oneLine.setWrapMode(QTextOption::NoWrap);
    if (mTable->isRightToLeft()) {
        oneLine.setTextDirection(Qt::RightToLeft);
    }
    document.setDefaultTextOption(oneLine);
    QTextCursor cursor(&document);
    if (row < valueCount()) {
        cursor.insertFragment(mValues[static_cast<std::size_t>(row)]);
    } else if (isMoreRow(row)) {
        cursor.insertText(localizedText("gui", "more"));
    } else {
        AddAttribution(cursor);
    }
}

void GUIResultTableViewController::tableViewSelectionDidChange() {
    const int row = mTable->selectedRow();
    // With a "more" row, neither that row, the attribution nor an emptied selection is reported.
    if (!mShowMoreEnabled || (row >= 0 && row < valueCount())) {
        mDelegate.rowHighlighted(row);
    }
}

void GUIResultTableViewController::reload() {
    // Only the difference is added or removed at the end, so the other rows keep their selection.
    // Going from 5 rows to 3 gives -2 and removes 2 rows from row 3 on.
    const int more = numberOfRowsInTableView() - mRows->rowCount();
    if (more > 0) {
        mRows->insertRows(mRows->rowCount(), more);
    } else if (more < 0) {
        mRows->removeRows(mRows->rowCount() + more, -more);
    }
    // The model can't see that the list's values have changed, so the view is told to read all
    // rows again.
    emit mRows->dataChanged(mRows->index(0), mRows->index(mRows->rowCount() - 1));
    refreshFrame();
}

void GUIResultTableViewController::refreshFrame() {
    const int rowHeight =
        std::max({cRowHeight, mTable->fontMetrics().height(), qCeil(largestValue().height())});
    mTable->verticalHeader()->setDefaultSectionSize(rowHeight);
    // Only values beyond 11 are left to scrolling: 20 values and a "more" row give 21 - 9 = 12
    // rows of height. An empty list gives 0, so the upper limit of the clamp below is never
    // negative.
    const int rows = numberOfRowsInTableView() - std::max(valueCount() - cMostValuesInView, 0);
    const QScreen* screen = QApplication::screenAt(mWindow.pos());
    const QRect room = (screen != nullptr ? screen : mWindow.screen())->availableGeometry();
    // The window ends at the bottom of the usable screen: at y = 900 with the edge at 1040, at
    // most 140 pixels remain. A window that starts below the edge gets 0.
    const int height = std::clamp(room.y() + room.height() - mWindow.y(), 0, rows * rowHeight);
    mWindow.resize(qCeil(maxValueWidth()) + cSideRoom, height);
    // No layout ties the table to the window, so it has to be resized along with it.
    mTable->resize(mWindow.size());
}

}  // namespace gui

#pragma once

#include <QPointer>
#include <QStringListModel>
#include <QTextDocumentFragment>
#include <memory>
#include <optional>
#include <vector>

#include "GUI/tables/table_views.h"
#include "GUI/windows/glass_window.h"

namespace gui {

// The setting with the address that the last row of reviewed results opens.
inline constexpr char gcReviewServiceKey[] = "ReviewServiceAddress";

class GUIResultTableDelegateProtocol {
public:
    virtual ~GUIResultTableDelegateProtocol() = default;
    virtual bool rowSelected(int row) = 0;  // true closes the list
    // A list with a "more" row calls this only for values, others for every change, with -1 for no
    // row.
    virtual void rowHighlighted(int /*row*/) {}
    virtual void moreSelected() {}
    virtual void userCanceled() {}
    virtual void upPressedOnFirstRow() = 0;
};

// A list of results that hangs below a point of a window, such as the corner of a search field.
// It never takes the keyboard from that window.
class GUIResultTableViewController : public QObject,
                                     public KeyPressTableDelegate_t,
                                     private GUIGlassWindowDelegate {
public:
    explicit GUIResultTableViewController(GUIResultTableDelegateProtocol& owner);
    ~GUIResultTableViewController() override;

    void showAtPoint(const QPoint& screenPoint, QWidget& parentWindow);
    void close();

    const std::vector<QTextDocumentFragment>& values() const { return mValues; }
    void setValues(std::vector<QTextDocumentFragment> values);
    bool showMoreEnabled() const { return mShowMoreEnabled; }
    void setShowMoreEnabled(bool enabled);
    bool hasYelpResults() const { return mHasYelpResults; }
    void setHasYelpResults(bool hasResults);

    // Selects the first row. Keys of the parent window now go to the list, until it is closed or
    // left upwards, or that window is clicked or moves its focus.
    void makeTableFirstResponder();

    void rowSelected() override;
    void cancel() override;
    void upPressedOnFirstRow() override;

    int numberOfRowsInTableView() const;
    float maxValueWidth() const { return static_cast<float>(largestValue().width()); }
    QWidget& window() { return mWindow; }

private:
    class Rows_t;
    class RowPainter_t;

    bool canBecomeKeyWindow() const override { return false; }
    bool eventFilter(QObject* watched, QEvent* event) override;
    int valueCount() const { return static_cast<int>(mValues.size()); }
    bool isMoreRow(int row) const { return mShowMoreEnabled && row == valueCount(); }
    void fillRow(QTextDocument& document, int row) const;
    const QSizeF& largestValue() const;
    void tableViewSelectionDidChange();
    void reload();
    void refreshFrame();

    GUIResultTableDelegateProtocol& mDelegate;
    std::vector<QTextDocumentFragment> mValues;
    bool mShowMoreEnabled = true;
    bool mHasYelpResults = false;
    bool mTakesKeys = false;
    QPointer<QWidget> mParentWindow;
    mutable std::optional<QSizeF> mLargestValue;  // once it is known
    std::unique_ptr<QStringListModel> mRows;
    GUIGlassWindow mWindow;
    GUIKeyPressTableView* mTable;
};

}  // namespace gui

#pragma once

#include <QKeyEvent>
#include <QListWidget>
#include <QModelIndex>
#include <QPointer>
#include <memory>
#include <vector>

class QTableView;
class QTreeView;

// Additions to tables, outlines and collections.
namespace gui {

// Puts the selected rows on the clipboard: a line a row, tabs between the columns, texts in quotes.
// A table whose cells are views has no text to give, and empties the clipboard.
void copy(const QTableView& table);
void copy(const QTreeView& outline);

// A table or outline of which Ctrl+C copies the selected rows. Qt's copy the text of one cell.
template <typename View>
class CopiesRows_t : public View {
public:
    using View::View;

protected:
    void keyPressEvent(QKeyEvent* event) override {
        event->matches(QKeySequence::Copy) ? copy(*this) : View::keyPressEvent(event);
    }
};

struct DropTarget_t {
    static constexpr int cOnItem = -1;

    QModelIndex item;
    int childIndex = cOnItem;  // the child before which the drop goes

    bool operator==(const DropTarget_t&) const = default;
};

// Turns a drop between two children into one onto the child above, where that child is to be seen.
void setDropOnItemForProposedItem(const QTreeView& outline, DropTarget_t& proposal);

class CollectionView_t;

// One item of a collection: a view, and the object that it stands for.
class CollectionViewItem_t {
public:
    // The collection takes over the view, but not the object.
    CollectionViewItem_t(QWidget* view, QObject* representedObject)
        : mView(view), mRepresentedObject(representedObject) {}
    virtual ~CollectionViewItem_t() = default;

    QWidget* view() const { return mView; }
    QObject* representedObject() const { return mRepresentedObject; }
    CollectionView_t* collectionView() const { return mCollectionView; }
    bool isSelected() const { return mSelected; }
    virtual void setSelected(bool selected) { mSelected = selected; }

private:
    friend CollectionView_t;

    QWidget* mView;
    QPointer<QObject> mRepresentedObject;
    CollectionView_t* mCollectionView = nullptr;
    bool mSelected = false;
};

// Shows a few items side by side, each in a view of its own and at that view's size.
class CollectionView_t : public QListWidget {
public:
    explicit CollectionView_t(QWidget* parent = nullptr);
    ~CollectionView_t() override;

    void appendItem(std::unique_ptr<CollectionViewItem_t> item);
    CollectionViewItem_t& itemAtIndex(int index) const { return *mItems.at(index); }
    QRect frameForItemAtIndex(int index) const;  // in the viewport

    QObject* representedObjectForView(const QWidget* view) const;  // or null
    bool hasItemViewAtScreenPoint(const QPoint& point) const;

    // While changes are ignored, selectable items don't tell their objects of them.
    void setSelectionIndexes(const std::vector<int>& indexes, bool notifyRepObject = true);
    void setIgnoreSelectionChanges(bool ignore) { mIgnoreSelectionChanges = ignore; }
    bool ignoreSelectionChanges() const { return mIgnoreSelectionChanges; }

private:
    void selectionChanged(const QItemSelection& selected,
                          const QItemSelection& deselected) override;

    std::vector<std::unique_ptr<CollectionViewItem_t>> mItems;
    bool mIgnoreSelectionChanges = false;
};

}  // namespace gui

#pragma once

#include <QIdentityProxyModel>
#include <QPixmap>
#include <QStyledItemDelegate>
#include <cstdint>

// Item delegates that put a picture before the text, and keep the editor out of its strip. Frames
// are those of texts that run from left to right; items of others are painted the other way round.
namespace gui {

// The picture is the item's Qt::DecorationRole, a QPixmap.
class GUIImageAndTextCell : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    static QRect imageFrameForCellFrame(const QRect& frame, const QPixmap& image);

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const override;
};

// A name with a bar behind it while its progress is below 100 percent.
class GUIProgressTextFieldCell {
public:
    struct Frames_t {
        QRect image;
        QRect text;
    };

    // A text, or a QVariantMap with "NameKey", "ProgressKey" and "ImageKey" (a QPixmap). Without
    // its key the progress stays and the picture goes.
    void setObjectValue(const QVariant& value);
    bool isSmall() const { return mProgressPercentage < cComplete; }

    Frames_t divideFrame(const QRect& frame) const;
    void drawWithFrame(QPainter& painter, const QStyleOptionViewItem& option) const;
    QString accessibleText() const;  // the name, and how far it is

    QString stringValue;
    QPixmap image;

private:
    QRect drawBar(QPainter& painter, const QStyleOptionViewItem& option, const QRect& frame) const;

    static constexpr std::uint32_t cComplete = 100;

    std::uint32_t mProgressPercentage = cComplete;
};

// Screen readers ask the model for an item's name, and get none out of a map. Between the model and
// its view, this gives them one.
class ProgressCellNames_t : public QIdentityProxyModel {
public:
    using QIdentityProxyModel::QIdentityProxyModel;
    QVariant data(const QModelIndex& index, int role) const override;
};

// Shows each item's Qt::DisplayRole in a fresh progress cell.
class ProgressCellDelegate_t : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option,
                          const QModelIndex& index) const override;
    void setEditorData(QWidget* editor, const QModelIndex& index) const override;
    void setModelData(QWidget* editor, QAbstractItemModel* model,
                      const QModelIndex& index) const override;
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const override;
};

}  // namespace gui

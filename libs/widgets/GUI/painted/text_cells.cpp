#include "GUI/painted/text_cells.h"

#include <QApplication>
#include <QLineEdit>

#include "GUI/additions/painting.h"
#include "WIN/desktop.h"

namespace gui {

namespace {

constexpr int cImageMargin = 3;
constexpr int cTextShift = 2;
constexpr double cSmallFontShare = 11.0 / 13;
constexpr char cNameKey[] = "NameKey";

QPixmap ImageOf(const QModelIndex& index) {
    return index.data(Qt::DecorationRole).value<QPixmap>();
}

QSize SizeOf(const QPixmap& image) {
    return image.deviceIndependentSize().toSize();
}

int StripWidth(const QModelIndex& index) {
    return SizeOf(ImageOf(index)).width() + cImageMargin;
}

GUIProgressTextFieldCell CellOf(const QModelIndex& index) {
    GUIProgressTextFieldCell cell;
    cell.setObjectValue(index.data());
    return cell;
}

void PaintBackground(QPainter& painter, const QStyleOptionViewItem& option) {
    QApplication::style()->drawPrimitive(QStyle::PE_PanelItemViewItem, &option, &painter,
                                         option.widget);
}

void PaintText(QPainter& painter, const QStyleOptionViewItem& option, const QRect& frame,
               const QString& text, const QFont& font) {
    const bool isSelected = option.state.testFlag(QStyle::State_Selected);
    painter.save();
    painter.setFont(font);
    painter.setPen(option.palette.color(isSelected ? QPalette::HighlightedText : QPalette::Text));
    painter.drawText(frame, Qt::AlignVCenter,
                     QFontMetrics(font).elidedText(text, option.textElideMode, frame.width()));
    painter.restore();
}

}  // namespace

QRect GUIImageAndTextCell::imageFrameForCellFrame(const QRect& frame, const QPixmap& image) {
    if (image.isNull()) {
        return {};
    }
    const QPoint offset(cImageMargin, qCeil((frame.height() - SizeOf(image).height()) / 2.0));
    return {frame.topLeft() + offset, SizeOf(image)};
}

void GUIImageAndTextCell::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                const QModelIndex& index) const {
    QStyleOptionViewItem item = option;
    initStyleOption(&item, index);
    PaintBackground(*painter, item);
    QRect text = option.rect;
    if (const QPixmap image = ImageOf(index); !image.isNull()) {
        painter->drawPixmap(text.topLeft() + QPoint(cImageMargin, 0), image);
        text.adjust(StripWidth(index), 0, 0, 0);
    }
    const bool isOutline = option.widget != nullptr && option.widget->inherits("QTreeView");
    PaintText(*painter, item, text.translated(cTextShift, isOutline ? cTextShift : 0), item.text,
              item.font);
}

QSize GUIImageAndTextCell::sizeHint(const QStyleOptionViewItem& option,
                                    const QModelIndex& index) const {
    const QSize text = option.fontMetrics.size(Qt::TextSingleLine, index.data().toString());
    return text + QSize(StripWidth(index) + 2 * cTextShift, 2 * cTextShift);
}

void GUIImageAndTextCell::updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                                               const QModelIndex& index) const {
    editor->setGeometry(option.rect.adjusted(StripWidth(index), 0, 0, 0));
}

void GUIProgressTextFieldCell::setObjectValue(const QVariant& value) {
    if (value.typeId() == QMetaType::QString) {
        stringValue = value.toString();
    } else if (value.typeId() == QMetaType::QVariantMap) {
        const QVariantMap entries = value.toMap();
        stringValue = entries.value(cNameKey).toString();
        mProgressPercentage = entries.value("ProgressKey", mProgressPercentage).toUInt();
        image = entries.value("ImageKey").value<QPixmap>();
    }
}

GUIProgressTextFieldCell::Frames_t GUIProgressTextFieldCell::divideFrame(const QRect& frame) const {
    if (image.isNull()) {
        return {{}, frame};
    }
    // A picture that doesn't state its scale is shown pixel for pixel.
    const QSize size =
        image.devicePixelRatio() == 1 ? image.size() / win::MainScreenScaleFactor() : SizeOf(image);
    return {{frame.topLeft() + QPoint(cImageMargin, (frame.height() - size.height()) / 2), size},
            frame.adjusted(size.width() + 2 * cImageMargin, 0, 0, 0)};
}

void GUIProgressTextFieldCell::drawWithFrame(QPainter& painter,
                                             const QStyleOptionViewItem& option) const {
    const Frames_t frames = divideFrame(option.rect);
    PaintBackground(painter, option);
    painter.drawPixmap(frames.image, image);
    QFont font = option.font;
    if (isSmall()) {
        const Gradient_t track = option.state.testFlag(QStyle::State_Selected)
                                     ? Gradient_t{White(0.1f, 0.4f), White(0.1f, 0.4f)}
                                     : Gradient_t{White(0.8f, 0.8f), White(1, 0.8f)};
        const Gradient_t bar{QColor::fromRgbF(0.65f, 0.85f, 1),
                             QColor::fromRgbF(0.23f, 0.53f, 0.9f)};
        QRectF area = frames.text;
        painter.fillRect(area, track.Downwards(area));
        area.setWidth(area.width() * mProgressPercentage / cComplete);
        painter.fillRect(area, bar.Downwards(area));
        font.setPointSizeF(QFontInfo(font).pointSizeF() * cSmallFontShare);
    }
    PaintText(painter, option, frames.text.adjusted(cTextShift, 0, 0, 0), stringValue, font);
}

QSize ProgressCellDelegate_t::sizeHint(const QStyleOptionViewItem& option,
                                       const QModelIndex& index) const {
    const GUIProgressTextFieldCell cell = CellOf(index);
    const int textStart = cell.divideFrame({}).text.x();
    return option.fontMetrics.size(Qt::TextSingleLine, cell.stringValue) +
           QSize(textStart + 2 * cTextShift, 2 * cTextShift);
}

void ProgressCellDelegate_t::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                   const QModelIndex& index) const {
    CellOf(index).drawWithFrame(*painter, option);
}

QWidget* ProgressCellDelegate_t::createEditor(QWidget* parent, const QStyleOptionViewItem&,
                                              const QModelIndex&) const {
    return new QLineEdit(parent);
}

void ProgressCellDelegate_t::setEditorData(QWidget* editor, const QModelIndex& index) const {
    static_cast<QLineEdit*>(editor)->setText(CellOf(index).stringValue);
}

void ProgressCellDelegate_t::setModelData(QWidget* editor, QAbstractItemModel* model,
                                          const QModelIndex& index) const {
    const QString name = static_cast<QLineEdit*>(editor)->text();
    QVariantMap entries = index.data().toMap();
    entries[cNameKey] = name;
    model->setData(index, entries.size() > 1 ? QVariant(entries) : QVariant(name));
}

void ProgressCellDelegate_t::updateEditorGeometry(QWidget* editor,
                                                  const QStyleOptionViewItem& option,
                                                  const QModelIndex& index) const {
    editor->setGeometry(CellOf(index).divideFrame(option.rect).text);
}

}  // namespace gui

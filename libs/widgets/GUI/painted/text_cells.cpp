/*
 * Paints list and tree items that have a picture before their text, and places the editors to
 * match. One delegate reads the picture from the decoration role. The other builds a progress cell
 * from the display value for each call, so nothing carries over from item to item, and leaves
 * layout and painting to that cell. Geometry is worked out from left to right and mirrored by
 * Placed() just before use. The proxy model uses the same cell to put an item's name and progress
 * into words.
 */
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
    // In the units of the layout: 32 pixels at a ratio of 2 take up 16.
    return image.deviceIndependentSize().toSize();
}

int StripWidth(const QModelIndex& index) {
    // An item without a picture still yields the margin of 3.
    return SizeOf(ImageOf(index)).width() + cImageMargin;
}

GUIProgressTextFieldCell CellOf(const QModelIndex& index) {
    GUIProgressTextFieldCell cell;
    // A value without progress leaves the new cell at its default of 100, which means complete.
    cell.setObjectValue(index.data());
    return cell;
}

void PaintBackground(QPainter& painter, const QStyleOptionViewItem& option) {
    QApplication::style()->drawPrimitive(QStyle::PE_PanelItemViewItem, &option, &painter,
                                         option.widget);
    PaintFocus(painter, option);
}

// Turns a frame of the cell where its text runs from right to left.
QRect Placed(const QStyleOptionViewItem& option, const QRect& frame) {
    // In an item from x = 0 to 99, a frame at x = 3 that is 16 wide moves to x = 81. Apply this
    // once per frame, since a second time would turn it back.
    return QStyle::visualRect(option.direction, option.rect, frame);
}

void PaintText(QPainter& painter, const QStyleOptionViewItem& option, const QRect& frame,
               const QString& text) {
    painter.setFont(option.font);
    painter.setLayoutDirection(option.direction);
    // With no horizontal flag the text starts at the leading edge, which the painter's layout
    // direction puts on the right for right-to-left text.
    painter.drawText(
        Placed(option, frame), Qt::AlignVCenter,
        QFontMetrics(option.font).elidedText(text, option.textElideMode, frame.width()));
}

}  // namespace

QRect GUIImageAndTextCell::imageFrameForCellFrame(const QRect& frame, const QPixmap& image) {
    if (image.isNull()) {
        return {};
    }
    // Rounds up, so a picture 15 high in a frame of 20 sits 3 below the top, not 2.
    const QPoint offset(cImageMargin, qCeil((frame.height() - SizeOf(image).height()) / 2.0));
    return {frame.topLeft() + offset, SizeOf(image)};
}

void GUIImageAndTextCell::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                const QModelIndex& index) const {
    QStyleOptionViewItem item = option;
    // Fills in what belongs to this item, such as its text, font and state. The frames still come
    // from the option as passed in.
    initStyleOption(&item, index);
    PaintBackground(*painter, item);
    QRect text = option.rect;
    if (const QPixmap image = ImageOf(index); !image.isNull()) {
        painter->drawPixmap(Placed(option, imageFrameForCellFrame(option.rect, image)), image);
        text.adjust(StripWidth(index), 0, 0, 0);
    }
    const bool isOutline = option.widget != nullptr && option.widget->inherits("QTreeView");
    // The view uses one painter for many items, so pen, font and direction must not leak into the
    // next.
    painter->save();
    painter->setPen(TextColor(item));
    PaintText(*painter, item,
              text.adjusted(cTextShift, 0, 0, 0).translated(0, isOutline ? cTextShift : 0),
              item.text);
    painter->restore();
}

QSize GUIImageAndTextCell::sizeHint(const QStyleOptionViewItem& option,
                                    const QModelIndex& index) const {
    const QSize text = option.fontMetrics.size(Qt::TextSingleLine, index.data().toString());
    // A text of 50 by 14 with a picture 16 wide asks for 50 + 19 + 4 = 73 by 18. The picture's
    // height doesn't count, so it can't make the row taller.
    return text + QSize(StripWidth(index) + 2 * cTextShift, 2 * cTextShift);
}

void GUIImageAndTextCell::updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                                               const QModelIndex& index) const {
    editor->setGeometry(Placed(option, option.rect.adjusted(StripWidth(index), 0, 0, 0)));
}

void GUIProgressTextFieldCell::setObjectValue(const QVariant& value) {
    // A value of any other type leaves the cell as it was.
    if (value.typeId() == QMetaType::QString) {
        stringValue = value.toString();
    } else if (value.typeId() == QMetaType::QVariantMap) {
        const QVariantMap entries = value.toMap();
        stringValue = entries.value(cNameKey).toString();
        // A progress that can't be read as a number becomes 0, unlike a missing one.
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
    // The margin is counted on both sides of the picture. One that is 16 wide gives a strip of 22,
    // and the text begins there.
    return {{frame.topLeft() + QPoint(cImageMargin, (frame.height() - size.height()) / 2), size},
            frame.adjusted(size.width() + 2 * cImageMargin, 0, 0, 0)};
}

void GUIProgressTextFieldCell::drawWithFrame(QPainter& painter,
                                             const QStyleOptionViewItem& option) const {
    const Frames_t frames = divideFrame(option.rect);
    const QRect text = frames.text.adjusted(cTextShift, 0, 0, 0);
    PaintBackground(painter, option);
    painter.drawPixmap(Placed(option, frames.image), image);
    painter.save();
    painter.setPen(TextColor(option));
    if (isSmall()) {
        QStyleOptionViewItem small = option;
        // QFontInfo knows the size in points even of a font that was set in pixels, where the font
        // itself would answer -1. At 13 points the small text gets 11.
        small.font.setPointSizeF(QFontInfo(option.font).pointSizeF() * cSmallFontShare);
        const QRect bar = drawBar(painter, option, frames.text);
        // The text is painted twice in the same place, first outside the finished part and then
        // inside it. A letter that crosses the bar's end thus changes colour right at the edge.
        painter.setClipRegion(QRegion(option.rect) - bar);
        PaintText(painter, small, text, stringValue);
        painter.setClipRect(bar);
        painter.setPen(Qt::black);  // the bar is light on every desktop
        PaintText(painter, small, text, stringValue);
    } else {
        PaintText(painter, option, text, stringValue);
    }
    painter.restore();
}

// Gives the part that is done.
QRect GUIProgressTextFieldCell::drawBar(QPainter& painter, const QStyleOptionViewItem& option,
                                        const QRect& frame) const {
    const bool isOnDark = IsDark(GroundColor(option));
    const Gradient_t track = isOnDark ? Gradient_t{White(0.1f, 0.4f), White(0.1f, 0.4f)}
                                      : Gradient_t{White(0.8f, 0.8f), White(1, 0.8f)};
    const Gradient_t bar{QColor::fromRgbF(0.65f, 0.85f, 1), QColor::fromRgbF(0.23f, 0.53f, 0.9f)};
    const QRect whole = Placed(option, frame);
    QRect done = frame;
    // Multiplies before dividing, as whole numbers would otherwise lose the share: 200 * 40 / 100
    // is 80, but 40 / 100 is 0.
    done.setWidth(static_cast<int>(frame.width() * mProgressPercentage / cComplete));
    // Mirrored after its width is cut, so the bar grows from the right in right-to-left items.
    done = Placed(option, done);
    painter.fillRect(whole, track.Downwards(whole));
    painter.fillRect(done, bar.Downwards(done));
    return done;
}

QString GUIProgressTextFieldCell::accessibleText() const {
    // Both values go into one arg() call, which replaces them in a single pass. With two calls, a
    // name that contains "%2" would be filled in as well.
    return isSmall() ? QString("%1, %2 %").arg(stringValue, QString::number(mProgressPercentage))
                     : stringValue;
}

QVariant ProgressCellNames_t::data(const QModelIndex& index, int role) const {
    const QVariant own = QIdentityProxyModel::data(index, role);
    // CellOf() asks this model again, but for the display role, which takes the other branch, so
    // the call doesn't recurse further.
    return own.isNull() && role == Qt::AccessibleTextRole ? CellOf(index).accessibleText() : own;
}

QSize ProgressCellDelegate_t::sizeHint(const QStyleOptionViewItem& option,
                                       const QModelIndex& index) const {
    const GUIProgressTextFieldCell cell = CellOf(index);
    // An empty frame begins at x = 0, so the start of its text part is the width of the picture's
    // strip, or 0 without a picture.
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
    // setEditorData() and setModelData() cast the editor to QLineEdit unchecked, so the type must
    // change in all three together.
    return new QLineEdit(parent);
}

void ProgressCellDelegate_t::setEditorData(QWidget* editor, const QModelIndex& index) const {
    static_cast<QLineEdit*>(editor)->setText(CellOf(index).stringValue);
}

void ProgressCellDelegate_t::setModelData(QWidget* editor, QAbstractItemModel* model,
                                          const QModelIndex& index) const {
    const QString name = static_cast<QLineEdit*>(editor)->text();
    // A plain text gives an empty map, which holds just the name after the next line and is stored
    // as text again. A map with more entries keeps its progress and picture. The value goes to
    // setData()'s default role, Qt::EditRole, while cells read the display role, so the model has
    // to treat the two as one.
    QVariantMap entries = index.data().toMap();
    entries[cNameKey] = name;
    model->setData(index, entries.size() > 1 ? QVariant(entries) : QVariant(name));
}

void ProgressCellDelegate_t::updateEditorGeometry(QWidget* editor,
                                                  const QStyleOptionViewItem& option,
                                                  const QModelIndex& index) const {
    // The editor covers the text part alone, and the picture stays visible beside it.
    editor->setGeometry(Placed(option, CellOf(index).divideFrame(option.rect).text));
}

}  // namespace gui

/*
 * Turns the state of Qt widgets into paint calls on cells. At a repaint a control gathers title,
 * picture, enabled and pressed state, hands them to its cell, and then has the focus mark drawn
 * over the result. PaintControl does this for them, except for the colour well, which paints
 * itself. Segments hold no cell of their own and use that of the control they sit in, so they work
 * only as its children.
 */
#include "GUI/buttons/buttons.h"

#include <QAbstractItemView>
#include <QColorDialog>
#include <QHBoxLayout>

#include "GUI/widget_additions.h"

namespace gui {

namespace {

const QColor scFillColor = White(0.3f);
const QColor scHighlightFillColor = White(0.2f);
const QColor scStrokeColor = White(0.1f);

ButtonState_t StateOf(const QAbstractButton& button) {
    return {titleOfButton(button), button.icon().pixmap(button.iconSize()), button.isEnabled(),
            button.isDown(), button.palette().window().color()};
}

// Has the cell paint the control, which it fills with that colour if there is one. The mark of the
// focus stays inside the clip that `paint` leaves.
template <typename Paint>
void PaintControl(QWidget& control, const QColor& fill, Paint paint) {
    constexpr int cFocusMargin = 2;
    QPainter painter(&control);
    painter.setLayoutDirection(control.layoutDirection());
    paint(painter, control.rect());
    // An invalid fill, such as the hyperlink passes, makes the window's colour the ground of the
    // mark.
    PaintFocus(painter, control, Inset(control.rect(), cFocusMargin).toRect(),
               ColorOr(fill, control.palette().window().color()));
}

int UsualPadding(ControlSize_t size) {
    // Indexed by ControlSize_t, so the order is Regular, Small, Mini, and a new size needs an
    // entry here.
    constexpr int cPaddings[] = {20, 10, 0};
    return cPaddings[static_cast<int>(size)];
}

}  // namespace

GUICustomButton::GUICustomButton(std::unique_ptr<GUICustomButtonCell> cell, const QString& title,
                                 QWidget* parent)
    : QAbstractButton(parent), mCell(std::move(cell)) {
    // Qt would read the ampersand of "Rock & Roll" as a shortcut mark. titleOfButton gives the
    // plain title back for measuring and painting.
    setText(textForButton(title));
}

QSize GUICustomButton::sizeHint() const {
    // 0 stands for unset: a Regular button then gets 20 and a Mini one 0, while a padding of 5
    // gives either of them 5.
    const int padding = widthPadding != 0 ? qRound(widthPadding) : UsualPadding(mCell->controlSize);
    return mCell->cellSize(fontMetrics(), StateOf(*this)) + QSize(padding, 0);
}

void GUICustomButton::paintEvent(QPaintEvent* /*event*/) {
    PaintControl(*this, mCell->buttonRenderer.startColor,
                 [this](QPainter& painter, const QRect& frame) {
                     mCell->drawWithFrame(painter, frame, StateOf(*this));
                     // Set after the cell has painted, so that it confines the focus mark and not
                     // the bezel.
                     painter.setClipPath(mCell->buttonRenderer.bezel(painter, frame));
                 });
}

void CustomPopUpButton_t::paintEvent(QPaintEvent* /*event*/) {
    PaintControl(
        *this, cell.buttonRenderer.startColor, [this](QPainter& painter, const QRect& frame) {
            // Without items the index names none, and Qt answers with an empty text and a null
            // icon.
            const int shown = cell.pullsDown ? 0 : currentIndex();
            cell.drawWithFrame(painter, frame,
                               {itemText(shown), itemIcon(shown).pixmap(iconSize()), isEnabled(),
                                view()->isVisible(), palette().window().color()});
        });
}

GUIHyperlinkButton::GUIHyperlinkButton(const QString& title, QWidget* parent)
    : QAbstractButton(parent) {
    setText(textForButton(title));
    setCursor(Qt::PointingHandCursor);
}

void GUIHyperlinkButton::setFontColor(const QColor& color) {
    mCell.fontColor = color;
    update();
}

void GUIHyperlinkButton::setHighlightFontColor(const QColor& color) {
    mCell.highlightFontColor = color;
    update();
}

QSize GUIHyperlinkButton::sizeHint() const {
    return fontMetrics().size(0, titleOfButton(*this)) +
           QSize(1, 1);  // which rounding may have taken
}

void GUIHyperlinkButton::paintEvent(QPaintEvent* /*event*/) {
    PaintControl(*this, {}, [this](QPainter& painter, const QRect& frame) {
        mCell.drawTitle(painter, frame, StateOf(*this));
    });
}

class GUIDarkSegmentedControl::Segment_t : public QAbstractButton {
    void paintEvent(QPaintEvent* /*event*/) override {
        const QList<QAbstractButton*> all = group()->buttons();
        // buttons() keeps the order of adding, and the row starts at the right when reading runs
        // that way: of three segments, the third is then leftmost.
        const QAbstractButton* leftmost = isRightToLeft() ? all.last() : all.first();
        const QAbstractButton* rightmost = isRightToLeft() ? all.first() : all.last();
        const auto& cell = static_cast<GUIDarkSegmentedControl*>(parentWidget())->cell;
        PaintControl(*this, isChecked() ? cell.selectedTopColor : cell.deselectedTopColor,
                     [&](QPainter& painter, const QRect& frame) {
                         cell.drawSegment(
                             painter, frame,
                             {StateOf(*this), isChecked(), leftmost == this, rightmost == this});
                     });
    }
};

QAbstractButton& GUIDarkSegmentedControl::addSegment(const QString& label, int width) {
    if (layout() == nullptr) {
        auto* row = new QHBoxLayout(this);
        row->setContentsMargins({});
        row->setSpacing(0);
        row->setAlignment(Qt::AlignLeft);
    }
    // Has no parent yet. addWidget makes the control its parent and owner, on which the cast in
    // the segment's paintEvent relies.
    auto* segment = new Segment_t;
    segment->setText(textForButton(label));
    segment->setCheckable(true);
    segment->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    segment->setFixedWidth(width);
    // The count before the segment joins the layout is its index: 0, 1, 2. Joining the layout
    // first would make the ids start at 1.
    mSegments.addButton(segment, layout()->count());
    layout()->addWidget(segment);
    // The segment that was last until now must lose its round corners.
    update();
    return *segment;
}

GUIDarkColorWell::GUIDarkColorWell(QWidget* parent) : QAbstractButton(parent) {
    connect(this, &QAbstractButton::clicked, this, [this] { askForColor(); });
}

void GUIDarkColorWell::setColor(const QColor& color) {
    mColor = color;
    update();
}

void GUIDarkColorWell::paintEvent(QPaintEvent* /*event*/) {
    constexpr double cRim = 4;
    QPainter painter(this);
    const auto box = [&](const QRectF& area, const QColor& fill, const QColor& outline) {
        painter.fillRect(area, fill);
        PaintShape(painter, Rounded(Inset(area, gcHalfLine), 0), {}, outline);
    };
    const QColor& rim = isDown() ? scHighlightFillColor : scFillColor;
    box(rect(), rim, Qt::black);
    PaintFocus(painter, *this, Inset(rect(), 1).toRect(), rim);
    // Comes after the focus mark, so that the mark can show on the rim alone.
    box(Inset(rect(), cRim), mColor, scStrokeColor);
}

void GUIDarkColorWell::askForColor() {
    auto* dialog = new QColorDialog(mColor, this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    // Cancelling does not emit this signal, so colour and action are then left alone. The colour
    // is set before the action runs, which can already read it from color().
    connect(dialog, &QColorDialog::colorSelected, this, [this](const QColor& chosen) {
        setColor(chosen);
        if (action) {
            action(chosen);
        }
    });
    dialog->open();
}

}  // namespace gui

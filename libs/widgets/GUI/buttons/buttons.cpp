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
            button.isDown()};
}

int UsualPadding(ControlSize_t size) {
    constexpr int cPaddings[] = {20, 10, 0};
    return cPaddings[static_cast<int>(size)];
}

}  // namespace

GUICustomButton::GUICustomButton(std::unique_ptr<GUICustomButtonCell> cell, const QString& title,
                                 QWidget* parent)
    : QAbstractButton(parent), mCell(std::move(cell)) {
    setText(textForButton(title));
}

QSize GUICustomButton::sizeHint() const {
    const int padding = widthPadding != 0 ? qRound(widthPadding) : UsualPadding(mCell->controlSize);
    return mCell->cellSize(fontMetrics(), StateOf(*this)) + QSize(padding, 0);
}

void GUICustomButton::paintEvent(QPaintEvent* /*event*/) {
    QPainter painter(this);
    mCell->drawWithFrame(painter, rect(), StateOf(*this));
}

void CustomPopUpButton_t::paintEvent(QPaintEvent* /*event*/) {
    QPainter painter(this);
    cell.drawWithFrame(painter, rect(),
                       {currentText(), itemIcon(currentIndex()).pixmap(iconSize()), isEnabled(),
                        view()->isVisible()});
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
    QPainter painter(this);
    mCell.drawTitle(painter, rect(), StateOf(*this));
}

class GUIDarkSegmentedControl::Segment_t : public QAbstractButton {
    void paintEvent(QPaintEvent* /*event*/) override {
        const QList<QAbstractButton*> all = group()->buttons();
        QPainter painter(this);
        static_cast<GUIDarkSegmentedControl*>(parentWidget())
            ->cell.drawSegment(
                painter, rect(),
                {StateOf(*this), isChecked(), all.first() == this, all.last() == this});
    }
};

QAbstractButton& GUIDarkSegmentedControl::addSegment(const QString& label, int width) {
    if (layout() == nullptr) {
        auto* row = new QHBoxLayout(this);
        row->setContentsMargins({});
        row->setSpacing(0);
        row->setAlignment(Qt::AlignLeft);
    }
    auto* segment = new Segment_t;
    segment->setText(textForButton(label));
    segment->setCheckable(true);
    segment->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    segment->setFixedWidth(width);
    mSegments.addButton(segment, layout()->count());
    layout()->addWidget(segment);
    update();
    return *segment;
}

GUIDarkColorWell::GUIDarkColorWell(QWidget* parent) : QAbstractButton(parent) {
    connect(this, &QAbstractButton::clicked, this, [this] { AskForColor(); });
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
    box(rect(), isDown() ? scHighlightFillColor : scFillColor, Qt::black);
    box(Inset(rect(), cRim), mColor, scStrokeColor);
}

void GUIDarkColorWell::AskForColor() {
    auto* dialog = new QColorDialog(mColor, this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(dialog, &QColorDialog::colorSelected, this, [this](const QColor& chosen) {
        setColor(chosen);
        if (action) {
            action(chosen);
        }
    });
    dialog->open();
}

}  // namespace gui

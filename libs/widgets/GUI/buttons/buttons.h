#pragma once

#include <QAbstractButton>
#include <QButtonGroup>
#include <QComboBox>
#include <functional>
#include <memory>

#include "GUI/buttons/button_cells.h"

// Controls that have a cell paint them. After a change of the cell, or of a pull-down button's
// title, call update(). Pictures are drawn as large as iconSize().
namespace gui {

class GUICustomButton : public QAbstractButton {
public:
    GUICustomButton(std::unique_ptr<GUICustomButtonCell> cell, const QString& title,
                    QWidget* parent = nullptr);
    GUICustomButtonCell& cell() const { return *mCell; }
    QSize sizeHint() const override;

    double widthPadding = 0;  // 0 for what suits the cell's control size

private:
    void paintEvent(QPaintEvent* event) override;

    std::unique_ptr<GUICustomButtonCell> mCell;
};

class CustomPopUpButton_t : public QComboBox {
public:
    using QComboBox::QComboBox;

    GUICustomPopUpButtonCell cell;

private:
    void paintEvent(QPaintEvent* event) override;
};

class GUIHyperlinkButton : public QAbstractButton {
public:
    explicit GUIHyperlinkButton(const QString& title, QWidget* parent = nullptr);

    QColor fontColor() const { return mCell.fontColor; }
    void setFontColor(const QColor& color);
    QColor highlightFontColor() const { return mCell.highlightFontColor; }
    void setHighlightFontColor(const QColor& color);
    QSize sizeHint() const override;

private:
    void paintEvent(QPaintEvent* event) override;

    GUIHyperlinkButtonCell mCell;
};

// A row of segments, of which one is selected.
class GUIDarkSegmentedControl : public QWidget {
public:
    using QWidget::QWidget;

    QAbstractButton& addSegment(const QString& label, int width);
    QButtonGroup& segments() { return mSegments; }  // their ids are their indexes

    GUICustomSegmentedCell cell;

private:
    class Segment_t;

    QButtonGroup mSegments;
};

// Shows a colour. A click lets the user choose another.
class GUIDarkColorWell : public QAbstractButton {
public:
    explicit GUIDarkColorWell(QWidget* parent = nullptr);
    const QColor& color() const { return mColor; }
    void setColor(const QColor& color);

    std::function<void(const QColor&)> action;  // when the user has chosen

private:
    void paintEvent(QPaintEvent* event) override;
    void askForColor();

    QColor mColor = Qt::white;
};

}  // namespace gui

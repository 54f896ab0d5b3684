#pragma once

#include <QFont>
#include <QPixmap>
#include <optional>

#include "GUI/additions/painting.h"

// Cells paint buttons. They are told what to show, and know no widget. Where the painter's texts
// run from right to left, pictures and arrows change sides.
namespace gui {

enum class ControlSize_t { Regular, Small, Mini };

struct ButtonState_t {
    QString title{};
    QPixmap image{};
    bool isEnabled = true;
    bool isHighlighted = false;         // pressed
    QColor groundColor{255, 255, 255};  // on which a cell without a colour of its own paints
};

// Paints a bezel: a gradient with a bright top edge and a dark bottom one, and an outline.
class GUIButtonRenderer {
public:
    void drawBezelWithFrame(QPainter& painter, const QRectF& frame,
                            const ButtonState_t& cell) const;
    QPainterPath bezel(const QPainter& painter, const QRectF& frame) const;
    QColor titleColor(const ButtonState_t& cell) const;  // legible on the bezel

    QColor startColor{};  // without it the bezel is not filled
    QColor endColor{};
    std::optional<float> cornerRadius{};
    QColor textColor{};
    QColor borderColor{};
    bool isBackButton = false;  // an arrow that points left
};

class GUICustomButtonCell {
public:
    virtual ~GUICustomButtonCell() = default;

    void drawWithFrame(QPainter& painter, const QRectF& frame, const ButtonState_t& state) const;
    virtual QSize cellSize(const QFontMetrics& font, const ButtonState_t& state) const;

    GUIButtonRenderer buttonRenderer;
    ControlSize_t controlSize = ControlSize_t::Regular;

protected:
    virtual void drawTitle(QPainter& painter, const QRectF& frame,
                           const ButtonState_t& state) const;
};

class GUIDarkButtonCell : public GUICustomButtonCell {
public:
    GUIDarkButtonCell();
};

class GUIDarkBackButtonCell : public GUIDarkButtonCell {
public:
    GUIDarkBackButtonCell() { buttonRenderer.isBackButton = true; }
    QSize cellSize(const QFontMetrics& font, const ButtonState_t& state) const override;

private:
    void drawTitle(QPainter& painter, const QRectF& frame,
                   const ButtonState_t& state) const override;
};

class GUICustomPopUpButtonCell {
public:
    void drawWithFrame(QPainter& painter, const QRectF& frame, const ButtonState_t& state) const;

    GUIButtonRenderer buttonRenderer;
    bool pullsDown = false;  // has one arrow, and always the title of its first item
};

class GUIDarkPopUpButtonCell : public GUICustomPopUpButtonCell {
public:
    GUIDarkPopUpButtonCell();
};

class GUIHyperlinkButtonCell {
public:
    // Draws the title underlined and wrapped. Gives the rectangle that the text took.
    QRectF drawTitle(QPainter& painter, const QRectF& frame, const ButtonState_t& state) const;

    QColor fontColor;  // else blue
    QColor highlightFontColor;
};

class GUICustomSegmentedCell {
public:
    struct Segment_t {
        ButtonState_t state;
        bool isSelected;
        bool isFirst;  // at the left; the outer corners are round
        bool isLast;
    };

    void drawSegment(QPainter& painter, const QRectF& frame, const Segment_t& segment) const;

    QColor deselectedTopColor{}, deselectedBottomColor{};
    QColor selectedTopColor{}, selectedBottomColor{};
    QColor labelColor{};
};

}  // namespace gui

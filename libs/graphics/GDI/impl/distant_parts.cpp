#include "GDI/impl/distant_parts.h"

#include <QPainterPath>
#include <algorithm>
#include <optional>

namespace gdi::impl {

namespace {

// A bit for each side of the area that the point lies beyond.
int SidesBeyond(const QRectF& area, const QPointF& point) {
    return int{point.x() < area.left()} | int{point.x() > area.right()} << 1 |
           int{point.y() < area.top()} << 2 | int{point.y() > area.bottom()} << 3;
}

// Whether all that lies between the points is beyond one side.
bool IsDistant(const QRectF& area, const QPointF& from, const QPointF& to) {
    return (SidesBeyond(area, from) & SidesBeyond(area, to)) != 0;
}

bool HasCurves(const QPainterPath& path) {
    for (int i = 0; i < path.elementCount(); ++i) {
        if (path.elementAt(i).isCurveTo()) {
            return true;
        }
    }
    return false;
}

// All or nothing of the path; no value when it is worth a closer look.
std::optional<QPainterPath> AllOrNothing(const QPainterPath& path, const QRectF& area) {
    const QRectF bounds = path.controlPointRect();
    if (IsDistant(area, bounds.topLeft(), bounds.bottomRight())) {
        return QPainterPath();
    }
    const bool isInside =
        SidesBeyond(area, bounds.topLeft()) == 0 && SidesBeyond(area, bounds.bottomRight()) == 0;
    return isInside || HasCurves(path) ? std::optional(path) : std::nullopt;
}

// A piece is what follows a move, up to the next.
int EndOfPiece(const QPainterPath& path, int begin) {
    int end = begin + 1;
    while (end < path.elementCount() && !path.elementAt(end).isMoveTo()) {
        ++end;
    }
    return end;
}

}  // namespace

// Where all lines are single ones, Qt draws them in another way. So each keeps its neighbours.
QPainterPath WithoutDistantLines(const QPainterPath& path, const QRectF& area) {
    if (const std::optional<QPainterPath> simple = AllOrNothing(path, area)) {
        return *simple;
    }
    QPainterPath rest;
    bool hadCorners = false;
    bool hasCorners = false;
    for (int begin = 0, end = 0; begin < path.elementCount(); begin = end) {
        end = EndOfPiece(path, begin);
        hadCorners = hadCorners || end - begin > 2;
        const bool isRing = QPointF(path.elementAt(begin)) == path.elementAt(end - 1);
        const auto isNear = [&](int line) {  // from that point to the next
            return line >= begin && line + 1 < end &&
                   !IsDistant(area, path.elementAt(line), path.elementAt(line + 1));
        };
        bool wasKept = false;
        for (int line = begin; line + 1 < end; ++line) {
            const bool isKept = isRing || isNear(line - 1) || isNear(line) || isNear(line + 1);
            if (isKept && !wasKept) {
                rest.moveTo(path.elementAt(line));
            }
            if (isKept) {
                rest.lineTo(path.elementAt(line + 1));
            }
            hasCorners = hasCorners || (isKept && wasKept);
            wasKept = isKept;
        }
    }
    return hasCorners == hadCorners || rest.isEmpty() ? rest : path;
}

QPainterPath WithoutDetours(const QPainterPath& path, const QRectF& area) {
    constexpr int cRectangle = 5;  // Qt is quick with one, which has to stay one for that
    if (path.elementCount() <= cRectangle) {
        return path;
    }
    if (const std::optional<QPainterPath> simple = AllOrNothing(path, area)) {
        return *simple;
    }
    QPainterPath direct = path;
    for (int begin = 0, end = 0; begin < path.elementCount(); begin = end) {
        end = EndOfPiece(path, begin);
        for (int i = begin; i < end; ++i) {
            const QPointF corner = path.elementAt(i);
            const QPointF before = path.elementAt(i == begin ? end - 1 : i - 1);
            const QPointF after = path.elementAt(i + 1 == end ? begin : i + 1);
            if (IsDistant(area, before, corner) && IsDistant(area, corner, after)) {
                direct.setElementPositionAt(i, std::clamp(corner.x(), area.left(), area.right()),
                                            std::clamp(corner.y(), area.top(), area.bottom()));
            }
        }
    }
    return direct;
}

}  // namespace gdi::impl

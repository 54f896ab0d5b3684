#include "GDI/impl/bubble.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace gdi::impl {

namespace {

constexpr double cMargin = 4;     // between the text and the box
constexpr double cDistance = 20;  // between the anchor and the box

// The tail at the preferred place leaves the bottom edge near its left end.
constexpr double cPreferredTailEnd = 25;
constexpr double cPreferredTailWidth = 10;
constexpr double cDiagonalShare = 0.707f;

// Angles run from the box to the anchor: a quarter turn has the box straight above it.
//
// Pi is a little short on purpose. The trials at a half and a full turn divide by a tangent that is
// next to 0, and these very digits put the box to the right of the anchor.
constexpr double cHalfTurn = 3.14159265358979;
constexpr double cQuarterTurn = 1.570796326794895;
constexpr double cThreeQuarterTurn = 4.712388980384685;
constexpr double cFullTurn = 6.28318530717958;
constexpr double cFirstTrial = 0.7853981633974475;
constexpr double cTrialStep = 0.2617993877991492;
constexpr int cTrials = 24;
constexpr double cTailHalfAngle = 0.12;
constexpr double cShallowSlope = 0.4;

// The point of an ellipse round the origin that lies at an angle.
Size_t OnEllipse(const Size_t& radii, double angle) {
    const double slope = std::tan(angle);
    const double across = radii.width * slope;
    const double height =
        std::sqrt(1 / (1 / (across * across) + 1 / (radii.height * radii.height)));
    const double y = cHalfTurn < angle && angle < cFullTurn ? -height : height;
    return {y / slope, y};
}

// A stretch of an edge that the tail leaves from.
struct Base_t {
    double low;
    double high;

    // Slides it between two limits. If it is too long for that, the upper one holds.
    void SlideBetween(double lowest, double highest) {
        const double up = std::max(lowest - low, 0.0);
        const double shift = std::min(up, highest - high);
        low += shift;
        high += shift;
    }
};

// A line through the anchor.
struct Ray_t {
    Point_t anchor;
    double slope;

    Point_t AtX(double x) const { return {x, anchor.y + slope * (x - anchor.x)}; }
    Point_t AtY(double y) const { return {anchor.x + (y - anchor.y) / slope, y}; }
};

enum class Corner_t { TopLeft, TopRight, BottomRight, BottomLeft };
using enum Corner_t;

// Traces a box clockwise, from its corners and the points between them.
class Tracer_t {
public:
    Tracer_t(const Rect_t& box, double radius) : mBox(box), mRadius(radius) {}

    template <typename... Steps>
    void Add(const Steps&... steps) {
        (AddOne(steps), ...);
    }

    Path_t Closed() {
        mPath.Close();
        return std::move(mPath);
    }

private:
    void AddOne(const Point_t& point) { mPath.LineTo(point); }
    void AddOne(Corner_t corner) {
        constexpr decltype(&AddRoundRectangleTopLeftCorner) cArcs[] = {
            AddRoundRectangleTopLeftCorner, AddRoundRectangleTopRightCorner,
            AddRoundRectangleBottomRightCorner, AddRoundRectangleBottomLeftCorner};
        cArcs[static_cast<int>(corner)](mPath, mBox, mRadius);
    }

    Rect_t mBox;
    double mRadius;
    Path_t mPath;
};

Path_t PreferredOutline(const Callout_t& callout, const Rect_t& box) {
    const double end = std::min(box.GetRight() - callout.radius, box.x + cPreferredTailEnd);
    const double start = std::max(box.x + callout.radius, end - cPreferredTailWidth);
    const double gap = callout.tailGap * cDiagonalShare;
    Tracer_t tracer(box, callout.radius);
    tracer.Add(TopLeft, TopRight, BottomRight, Point_t{end, box.GetBottom()},
               callout.anchor + Size_t(gap, -gap), Point_t{start, box.GetBottom()}, BottomLeft);
    return tracer.Closed();
}

// The outline of a box at an angle to its anchor. The tail is the wedge between two rays, one on
// either side of that angle, and begins where they meet the box.
class WedgeOutline_t {
public:
    WedgeOutline_t(const Callout_t& callout, const Rect_t& box, double angle)
        : mBox(box),
          mRadius(callout.radius),
          mAngle(angle),
          mAnchor(callout.anchor),
          mTip(callout.tailGap == 0
                   ? mAnchor
                   : mAnchor - OnEllipse({callout.tailGap, callout.tailGap}, angle)),
          mRays{{mAnchor, std::tan(angle - cTailHalfAngle)},
                {mAnchor, std::tan(angle + cTailHalfAngle)}},
          mTracer(box, callout.radius) {}

    Path_t Trace() {
        if (LeavesBySide()) {
            TraceSide();
        } else if (mAngle < cHalfTurn) {
            TraceBottom();
        } else {
            TraceTop();
        }
        return mTracer.Closed();
    }

private:
    bool FacesLeft() const { return cQuarterTurn <= mAngle && mAngle < cThreeQuarterTurn; }
    double FacingSide() const { return FacesLeft() ? mBox.GetLeft() : mBox.GetRight(); }

    bool LeavesBySide() const {
        if (mBox.GetTop() <= mAnchor.y && mAnchor.y <= mBox.GetBottom()) {
            return true;
        }
        if (std::abs(std::tan(mAngle)) >= cShallowSlope) {
            return false;
        }
        // Even the flatter ray must have climbed to the box by the time it reaches its side.
        const double first = mRays[0].AtX(FacingSide()).y - mAnchor.y;
        const double second = mRays[1].AtX(FacingSide()).y - mAnchor.y;
        const double climb = std::abs(first) < std::abs(second) ? first : second;
        const double edge = climb < 0 ? mBox.GetBottom() : mBox.GetTop();
        return std::abs(climb) >= std::abs(edge - mAnchor.y);
    }

    void TraceSide() {
        const double x = FacingSide();
        const auto [low, high] = std::minmax({mRays[0].AtX(x).y, mRays[1].AtX(x).y});
        const double highest = mBox.GetTop() + mRadius;
        Base_t base{low, high};
        base.SlideBetween(highest, mBox.GetBottom() - mRadius);
        const Point_t upper{x, std::max(highest, base.low)};
        const Point_t lower{x, base.high};
        if (FacesLeft()) {
            mTracer.Add(TopLeft, TopRight, BottomRight, BottomLeft, lower, mTip, upper);
        } else {
            mTracer.Add(TopLeft, TopRight, upper, mTip, lower, BottomRight, BottomLeft);
        }
    }

    // The rays from left to right, as they cross the line of the top or bottom edge.
    std::pair<Ray_t, Ray_t> RaysAcross(double y) const {
        const bool inOrder = mRays[0].AtY(y).x <= mRays[1].AtY(y).x;
        return {mRays[inOrder ? 0 : 1], mRays[inOrder ? 1 : 0]};
    }

    std::pair<Point_t, Point_t> BetweenCorners(const Point_t& left, const Point_t& right) const {
        Base_t base{left.x, right.x};
        base.SlideBetween(mBox.GetLeft() + mRadius, mBox.GetRight() - mRadius);
        return {{base.low, left.y}, {base.high, right.y}};
    }

    // A ray that passes the end of the edge meets the side beyond that corner.
    void TraceBottom() {
        const double y = mBox.GetBottom();
        const auto [leftRay, rightRay] = RaysAcross(y);
        const Point_t left = leftRay.AtY(y);
        const Point_t right = rightRay.AtY(y);
        mTracer.Add(TopLeft, TopRight);
        if (left.x < mBox.GetLeft()) {
            if (right.x < mBox.GetLeft()) {
                mTracer.Add(BottomRight, BottomLeft, rightRay.AtX(mBox.GetLeft()));
            } else {
                mTracer.Add(BottomRight, right);
            }
            mTracer.Add(mTip, leftRay.AtX(mBox.GetLeft()));
        } else if (right.x > mBox.GetRight()) {
            mTracer.Add(rightRay.AtX(mBox.GetRight()), mTip);
            const Point_t onSide = leftRay.AtX(mBox.GetRight());
            if (left.x <= mBox.GetRight()) {
                mTracer.Add(left);
            } else if (onSide.y > y - mRadius) {
                mTracer.Add(Point_t{mBox.GetRight() - mRadius, y});
            } else {
                mTracer.Add(onSide, BottomRight);
            }
            mTracer.Add(BottomLeft);
        } else {
            const auto [start, end] = BetweenCorners(left, right);
            mTracer.Add(BottomRight, end, mTip, start, BottomLeft);
        }
    }

    void TraceTop() {
        const auto [leftRay, rightRay] = RaysAcross(mBox.GetTop());
        const Point_t left = leftRay.AtY(mBox.GetTop());
        const Point_t right = rightRay.AtY(mBox.GetTop());
        if (left.x < mBox.GetLeft()) {
            mTracer.Add(leftRay.AtX(mBox.GetLeft()), mTip);
            if (right.x < mBox.GetLeft()) {
                mTracer.Add(rightRay.AtX(mBox.GetLeft()), TopLeft, TopRight);
            } else {
                mTracer.Add(right, TopRight);
            }
        } else if (right.x > mBox.GetRight()) {
            if (left.x > mBox.GetRight()) {
                mTracer.Add(TopLeft, TopRight, leftRay.AtX(mBox.GetRight()));
            } else {
                mTracer.Add(TopLeft, left);
            }
            mTracer.Add(mTip, rightRay.AtX(mBox.GetRight()));
        } else {
            const auto [start, end] = BetweenCorners(left, right);
            mTracer.Add(TopLeft, start, mTip, end, TopRight);
        }
        mTracer.Add(BottomRight, BottomLeft);
    }

    const Rect_t mBox;
    const double mRadius;
    const double mAngle;
    const Point_t mAnchor;
    const Point_t mTip;
    const Ray_t mRays[2];
    Tracer_t mTracer;
};

// The centres of the trial boxes lie on an ellipse of the box's own proportions. On its diagonals
// the nearest corner keeps the distance from the anchor.
Size_t OrbitOf(const Size_t& half) {
    const double diagonal = std::hypot(half.width, half.height);
    const double factor = std::sqrt(2) * (diagonal + cDistance) / diagonal;
    return {factor * half.width, factor * half.height};
}

}  // namespace

std::optional<Bubble_t> PlaceBubble(const Callout_t& callout, const Rect_t& bounds,
                                    const std::vector<Rect_t>& occupied) {
    const Size_t margins(cMargin, cMargin);
    const Size_t size(callout.textSize.width + 2 * cMargin, callout.textSize.height + 2 * cMargin);
    const auto fits = [&](const Rect_t& box) {
        return bounds.Contains(box) && !box.IntersectsAny(occupied);
    };
    const auto textIn = [&](const Rect_t& box) {
        return Rect_t(box.TopLeft() + margins, callout.textSize);
    };

    const Rect_t preferred(callout.anchor - Size_t(0, cDistance + size.height), size);
    if (fits(preferred)) {
        return Bubble_t{preferred, textIn(preferred), PreferredOutline(callout, preferred), true};
    }
    const Size_t half(size.width / 2, size.height / 2);
    double turned = cFirstTrial;
    for (int trial = 0; trial < cTrials; ++trial, turned += cTrialStep) {
        const double angle = turned > cFullTurn ? turned - cFullTurn : turned;
        const Rect_t box(callout.anchor - OnEllipse(OrbitOf(half), angle) - half, size);
        if (fits(box)) {
            return Bubble_t{box, textIn(box), WedgeOutline_t(callout, box, angle).Trace(), false};
        }
    }
    return std::nullopt;
}

}  // namespace gdi::impl

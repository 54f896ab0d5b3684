#include "GDI/impl/dasher.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "GDI/impl/segment.h"

namespace gdi::impl {

namespace {

// More repeats than this within the picture are finer than its pixels; such a segment is solid.
constexpr double cMostRepeats = 20000;

double Distance(const Point_t& from, const Point_t& to) {
    return std::hypot(to.x - from.x, to.y - from.y);
}

// Walks along a line and keeps its place within the lengths of a dash.
class Dasher_t {
public:
    Dasher_t(Path_t& dashes, const CoreGraphicsLineDash_t& dash)
        : mDashes(dashes), mLengths(dash.Lengths()), mLeft(mLengths.front()) {
        // An odd number of lengths swaps dashes and gaps on each repeat.
        mPeriod =
            std::accumulate(mLengths.begin(), mLengths.end(), 0.0) * (1 + mLengths.size() % 2);
        if (IsUsable()) {
            Skip(dash.Phase() - mPeriod * std::floor(dash.Phase() / mPeriod));
        }
    }

    bool IsUsable() const { return std::isnormal(mPeriod) && std::ranges::min(mLengths) >= 0; }

    void Skip(double distance) {
        if (distance == 0) {
            return;
        }
        mIsDashOpen = false;
        double rest = std::fmod(distance, mPeriod);
        for (; rest >= mLeft; NextLength()) {
            rest -= mLeft;
        }
        mLeft -= std::isnan(rest) ? 0 : rest;
    }

    void Follow(const Segment_t& segment) {
        const double length = Distance(segment.start, segment.end);
        if (!(length / mPeriod <= cMostRepeats)) {
            Paint(segment.start, segment.end);
            mIsDashOpen = false;
            return;
        }
        const Size_t step = segment.end - segment.start;
        const auto at = [&](double distance) {
            return segment.start +
                   Size_t(step.width * (distance / length), step.height * (distance / length));
        };
        for (double done = 0; done < length;) {
            const bool endsHere = mLeft <= length - done;
            const double next = endsHere ? done + mLeft : length;
            if (mIndex % 2 == 0) {
                Paint(at(done), at(next));
            }
            if (endsHere) {
                NextLength();
            } else {
                mLeft -= length - done;
            }
            done = next;
        }
    }

private:
    void NextLength() {
        mLeft = mLengths[++mIndex % mLengths.size()];
        mIsDashOpen = false;
    }

    void Paint(const Point_t& from, const Point_t& to) {
        if (!mIsDashOpen) {
            mDashes.MoveTo(from);
        }
        mDashes.LineTo(to);
        mIsDashOpen = true;
    }

    Path_t& mDashes;
    const std::vector<double>& mLengths;
    double mPeriod = 0;
    std::size_t mIndex = 0;    // lengths passed so far; even within a dash
    double mLeft;              // of the current length
    bool mIsDashOpen = false;  // so that a dash bends round a corner in one piece
};

}  // namespace

void AddDashes(Path_t& dashes, std::span<const Point_t> line, const CoreGraphicsLineDash_t& dash,
               const Rect_t& visible) {
    Dasher_t dasher(dashes, dash);
    if (!dasher.IsUsable()) {
        dashes.AddPolyline(line);
        return;
    }
    for (std::size_t i = 1; i < line.size(); ++i) {
        const std::optional<Segment_t> inside = Clipped({line[i - 1], line[i]}, visible);
        if (!inside) {
            dasher.Skip(Distance(line[i - 1], line[i]));
            continue;
        }
        dasher.Skip(Distance(line[i - 1], inside->start));
        dasher.Follow(*inside);
        dasher.Skip(Distance(inside->end, line[i]));
    }
}

}  // namespace gdi::impl

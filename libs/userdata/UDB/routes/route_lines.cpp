// The lines that a route is drawn with.
#include "UDB/routes/route.h"
#include "UDB/values/zoom.h"

namespace udb {

// Built on first use and kept; an empty line counts as not built, so a route without points goes
// through the update on each call.
const RouteFilteredLine_t& Route_t::RouteLine() const {
    if (mLines.front().empty()) {
        UpdateRouteLine();
    }
    return mLines.front();
}

const RouteFilteredLine_t& Route_t::RouteLine(const double& scale) const {
    const std::size_t level = ZoomStepsOf(scale);
    if (level == 0) {
        return RouteLine();
    }
    if (mLines[level].empty()) {
        UpdateZoomLine(static_cast<RouteZoomLevel_t>(level));
    }
    return mLines[level];
}

void Route_t::UpdateRouteLine() const {
    mLines.front().clear();
    for (const RoutePointIntf_t& point : *this) {
        mLines.front().CreateSegment(point.Path().Polyline(), point.Path().BoundingBox());
    }
}

void Route_t::UpdateZoomLine(RouteZoomLevel_t level) const {
    constexpr std::size_t cPositionsOfASegment = 21;  // or more: a leg is never cut
    const auto index = static_cast<std::size_t>(level);
    base::Assert(index >= 1 && index < mLines.size());
    // Level 1 takes the first zoom step, because level 0 is the full line. This empty polyline
    // carries the spacing and is copied for each new segment.
    const geo::FilteredPolyline_t fresh(gcZoomSteps[index - 1].spacing);

    RouteFilteredLine_t& line = mLines[index];
    line.clear();
    geo::FilteredPolyline_t positions = fresh;
    geo::Box_t box;
    for (const RoutePointIntf_t& point : *this) {
        positions += point.Path().Polyline();
        box = box.Union(point.Path().BoundingBox());
        if (positions.size() >= cPositionsOfASegment) {
            // Legs that leave 12 and then 15 positions give one segment of 27. Both exchanges
            // reset the state for the next segment.
            line.CreateSegment(std::exchange(positions, fresh), std::exchange(box, {}));
        }
    }
    // Keeps the last legs when they fall short of 21 positions.
    if (!positions.empty()) {
        line.CreateSegment(positions, box);
    }
}

void Route_t::InvalidateRouteLines() const {
    mLines = {};
}

}  // namespace udb

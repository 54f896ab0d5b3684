/*
 * Finds the place, point or leg of a route that is nearest to a given position. ClosestLeg() and
 * DistanceToClosestLeg() work with straight lines between the points, whose positions are looked
 * up through `waypoints`. The others search the stored shapes of the legs within a circle, all
 * through Project(). ClosestPoint() and ClosestViaPoint() take the leg found there and then choose
 * between a point and its successor.
 */
#include "UDB/routes/route_geometry.h"

#include <limits>

#include "UDB/impl/projection.h"

namespace udb {

namespace {

using Waypoints_t = RoutePointPositionIntf_t;

// Stands for nothing found yet, so that any real distance is less.
constexpr double cFarthest = std::numeric_limits<double>::max();

// That of the last point leads to itself.
geo::Line_t StraightLeg(Route_t::const_iterator point, const Waypoints_t& waypoints,
                        const Route_t& route) {
    const auto next = std::next(point);
    // The end has no position, so it must not be dereferenced.
    return {point->Position(waypoints), (next == route.end() ? point : next)->Position(waypoints)};
}

// Looks for the nearest place on the shapes of the legs from `first` to before `last`, no farther
// away than the radius. The three results are written only on success, and callers rely on finding
// their own values unchanged otherwise. Of two legs equally near, the earlier one wins.
template <typename Iterator>
bool Project(const geo::Circle_t& circle, const Waypoints_t& waypoints, const Route_t& route,
             Iterator first, Iterator last, geo::Position_t& position, Iterator& found,
             geo::Polyline_t::const_iterator& next) {
    if (route.empty()) {
        return false;
    }
    const geo::Box_t box = BoxAround(circle);
    double best = cFarthest;
    for (Iterator point = first; point != last; ++point) {
        const geo::Polyline_t& shape = point->Path().Polyline();
        geo::Position_t foot;
        geo::Polyline_t::const_iterator after;
        double distance = 0;
        // The box test comes first to spare the projection for legs that are out of reach. The
        // projection has to come before the other tests, as it fills in what they compare.
        if (point->Path().BoundingBox().Overlaps(box) &&
            shape.ProjectedPosition(circle.centre, foot, after, distance) &&
            distance <= circle.radius.Meters() && distance < best && after != shape.end()) {
            best = distance;
            position = foot;
            found = point;
            next = after;
        }
    }
    // The end of a leg counts as the start of the next, and the last via point has none.
    const geo::Position_t goal = std::prev(route.via_end())->Position(waypoints);
    // With a radius of 50 and a leg found at 30, a last via point at 20 replaces it, but one at 40
    // does not. With no leg found, it only has to lie within the radius.
    if (geo::Distance(circle.centre, goal) < std::min(best, circle.radius.Meters())) {
        position = goal;
        found = std::prev(last);
        // No leg goes on from here, so this must not be dereferenced.
        next = found->Path().Polyline().end();
        return true;
    }
    return best < cFarthest;
}

// The end when no leg is near.
Route_t::iterator StartOfNearestLeg(const geo::Circle_t& circle, const Waypoints_t& waypoints,
                                    Route_t& route) {
    geo::Position_t position;
    // Stays the end if the search fails, which is why the result of the call is not needed.
    Route_t::iterator point = route.end();
    geo::Polyline_t::const_iterator next;
    ProjectedPosition(circle, waypoints, route, position, point, next);
    return point;
}

// The nearest leg gives only its start, though its other end may be closer. If this point is 30
// away and the next 20, the next is taken; at equal distances this one is. The end and the last
// point come back as they are, having no successor to compare.
template <typename Iterator>
Iterator ThisOrNext(Iterator point, Iterator end, const geo::Position_t& centre,
                    const Waypoints_t& waypoints) {
    if (point == end || std::next(point) == end) {
        return point;
    }
    const Iterator next = std::next(point);
    const double toThis = geo::Distance(centre, point->Position(waypoints));
    return geo::Distance(centre, next->Position(waypoints)) < toThis ? next : point;
}

}  // namespace

geo::Line_t StraightLine(const Waypoints_t& waypoints, const Route_t& route) {
    if (route.empty()) {
        return {};
    }
    // With a single via point both ends of the line are the same.
    return {route.via_begin()->Position(waypoints),
            std::prev(route.via_end())->Position(waypoints)};
}

Route_t::via_iterator ClosestLeg(const geo::Position_t& position, const Waypoints_t& waypoints,
                                 Route_t& route) {
    double best = cFarthest;
    Route_t::iterator nearest = route.end();
    for (auto point = route.begin(); point != route.end(); ++point) {
        const Projection_t projection(position, StraightLeg(point, waypoints, route));
        // Each leg has to beat the best so far, which starts without a limit.
        if (projection.IsOnLineWithin(best)) {
            best = projection.across;
            nearest = point;
        }
    }
    // The nearest leg may start at a node, and then its via point is given. If no leg qualified,
    // this is the end.
    return route.PreceedingVia(nearest);
}

double DistanceToClosestLeg(const geo::Position_t& position, const Waypoints_t& waypoints,
                            const Route_t& route) {
    // An empty route has distance 0, as the loop does not run and would leave the largest number.
    double best = route.empty() ? 0 : cFarthest;
    for (auto point = route.begin(); point != route.end(); ++point) {
        best = std::min(best, DistanceToLine(position, StraightLeg(point, waypoints, route)));
    }
    return best;
}

bool ProjectedPosition(const geo::Circle_t& circle, const Waypoints_t& waypoints, Route_t& route,
                       geo::Position_t& position, Route_t::iterator& point,
                       geo::Polyline_t::const_iterator& next) {
    return Project(circle, waypoints, route, route.begin(), route.end(), position, point, next);
}

bool ProjectedViaPosition(const geo::Circle_t& circle, const Waypoints_t& waypoints, Route_t& route,
                          geo::Position_t& position, Route_t::via_iterator& via,
                          geo::Polyline_t::const_iterator& next) {
    // Only the paths held by via points are searched here, not those held by nodes.
    return Project(circle, waypoints, route, route.via_begin(), route.via_end(), position, via,
                   next);
}

Route_t::iterator ClosestPoint(const geo::Circle_t& circle, const Waypoints_t& waypoints,
                               Route_t& route) {
    return ThisOrNext(StartOfNearestLeg(circle, waypoints, route), route.end(), circle.centre,
                      waypoints);
}

Route_t::via_iterator ClosestViaPoint(const geo::Circle_t& circle, const Waypoints_t& waypoints,
                                      Route_t& route) {
    // The leg is searched among all points, nodes included, and then traced back to its via point.
    // The choice is between that one and the next via point.
    const auto via = route.PreceedingVia(StartOfNearestLeg(circle, waypoints, route));
    return ThisOrNext(via, route.via_end(), circle.centre, waypoints);
}

}  // namespace udb

#pragma once

#include <iterator>
#include <vector>

#include "GEO/line.h"

namespace geo {

class Box_t;
class PolylineWithAlt_t;

// A chain of places. Derived classes decide what becomes of a point that is added.
class Polyline_t {
public:
    using const_iterator = std::vector<Position_t>::const_iterator;
    using value_type = Position_t;

    Polyline_t() = default;
    template <std::input_iterator Iterator>
    Polyline_t(Iterator first, Iterator last) : mPoints(first, last) {}
    explicit Polyline_t(const Box_t& box);  // five corners; throws for an empty box
    // Points on a circle, clockwise from one bearing to another, both included. Equal bearings go
    // all the way round. A radius of 0 gives no points; a count below 2 ends the process.
    Polyline_t(const Circle_t& circle, unsigned int count, double startBearing, double endBearing);
    explicit Polyline_t(const PolylineWithAlt_t& polyline);
    virtual ~Polyline_t() = default;
    Polyline_t(const Polyline_t&) = default;
    Polyline_t(Polyline_t&&) = default;
    Polyline_t& operator=(const Polyline_t&) = default;
    Polyline_t& operator=(Polyline_t&&) = default;

    virtual void insert(const_iterator where, const_iterator first, const_iterator last);
    virtual void push_back(const Position_t& point);
    virtual Polyline_t& operator+=(const Polyline_t& other);  // by push_back
    void reverse();

    const_iterator begin() const { return mPoints.begin(); }
    const_iterator end() const { return mPoints.end(); }
    std::size_t size() const { return mPoints.size(); }
    bool empty() const { return mPoints.empty(); }
    const Position_t& operator[](std::size_t index) const { return mPoints[index]; }
    const Position_t& front() const { return mPoints.front(); }
    const Position_t& back() const { return mPoints.back(); }

    double length() const;  // metres
    // What a ring of these points encloses, in square metres. Not for rings across 180°.
    double Area() const;
    bool Equal(const Polyline_t& other) const { return mPoints == other.mPoints; }

    // The point that is nearest to the centre, if the line comes into the circle at all; else
    // end(). It may lie outside, when only the line between two points comes in.
    const_iterator ClosestPoint(const Circle_t& circle) const;

    // The nearest place on the line, the point after it (end() when it is the last point itself)
    // and the distance in metres. False for a line without points.
    bool ProjectedPosition(const Position_t& position, Position_t& foot, const_iterator& next,
                           double& distance) const;

    friend doc::Output_t& operator<<(doc::Output_t& out, const Polyline_t& polyline);
    friend doc::Input_t& operator>>(doc::Input_t& in, Polyline_t& polyline);

protected:
    void ReplaceLast(const Position_t& point) { mPoints.back() = point; }

private:
    std::vector<Position_t> mPoints;
};

// Stored as the number of points and the points. A failed read leaves the line unchanged. Points
// that are read are not filtered, even by a FilteredPolyline_t.
doc::Output_t& operator<<(doc::Output_t& out, const Polyline_t& polyline);
doc::Input_t& operator>>(doc::Input_t& in, Polyline_t& polyline);

// Leaves out points that come too close: a new point replaces the last one until it is far enough
// from the one before it. So the newest point is always there.
class FilteredPolyline_t : public Polyline_t {
public:
    explicit FilteredPolyline_t(double spacing) : mSpacing(spacing) {}  // metres

    void push_back(const Position_t& point) override;

private:
    double mSpacing;
    // The point before the last, as it was last measured from.
    Position_t mAnchor;
    glo::Vector3_t mAnchorVector = mAnchor.Cartesian();
};

}  // namespace geo

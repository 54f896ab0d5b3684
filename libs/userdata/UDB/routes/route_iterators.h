/*
 * Lets callers walk a route that is kept as a list of segments, each a via point followed by its
 * nodes. One iterator steps from segment to segment; the other wraps it and adds a place among the
 * nodes of that segment. A default node place means that the wrapper stands on the via point
 * itself, or at the end, and both its steps and its comparison rely on that mark. Const and
 * mutable forms share one template, and the mutable one converts to the const one.
 */
#pragma once

#include <cstddef>
#include <iterator>
#include <list>
#include <type_traits>
#include <utility>

#include "UDB/routes/route_node.h"
#include "UDB/routes/route_waypoint.h"

// The two ways to walk a route. Use them by their names in Route_t.
//
// Both stay where they are rather than step beyond either end, and stay valid until their own point
// is erased.
namespace udb {

// A via point, and the nodes that lead from it to the next.
struct RouteSegment_t {
    bool Equal(const RouteSegment_t& other) const;

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    RouteWaypoint_t via;
    std::list<RouteNode_t> nodes = {};
};

template <bool isConst>
class RoutePointIterator_t;

// Visits the via points.
template <bool isConst>
class ViaIterator_t {
    using Segments_t =
        std::conditional_t<isConst, const std::list<RouteSegment_t>, std::list<RouteSegment_t>>;
    using Segment_t = decltype(std::declval<Segments_t&>().begin());

public:
    using iterator_category = std::bidirectional_iterator_tag;
    using difference_type = std::ptrdiff_t;
    using value_type = RouteWaypoint_t;
    using pointer = std::conditional_t<isConst, const value_type*, value_type*>;
    using reference = std::conditional_t<isConst, const value_type&, value_type&>;

    ViaIterator_t() = default;
    ViaIterator_t(Segments_t* segments, Segment_t segment)
        : mSegments(segments), mSegment(segment) {}
    operator ViaIterator_t<true>() const requires(!isConst) { return {mSegments, mSegment}; }

    reference operator*() const { return mSegment->via; }
    pointer operator->() const { return &mSegment->via; }
    const std::list<RouteNode_t>& Nodes() const { return mSegment->nodes; }

    ViaIterator_t& operator++() {
        if (mSegment != mSegments->end()) {
            ++mSegment;
        }
        return *this;
    }
    ViaIterator_t& operator--() {
        if (mSegment != mSegments->begin()) {
            --mSegment;
        }
        return *this;
    }
    // std::next() steps a copy, so the stop at the end holds here too.
    ViaIterator_t operator++(int) { return std::exchange(*this, std::next(*this)); }
    ViaIterator_t operator--(int) { return std::exchange(*this, std::prev(*this)); }

    // Compares the list as well as the place, so a default iterator differs from the end of a
    // route.
    friend bool operator==(const ViaIterator_t&, const ViaIterator_t&) = default;

private:
    friend class Route_t;
    friend class RoutePointIterator_t<isConst>;

    // Not owned; needed to recognise both ends of the list.
    Segments_t* mSegments = nullptr;
    Segment_t mSegment{};
};

// Visits all points: each via point, then its nodes.
template <bool isConst>
class RoutePointIterator_t {
    using Via_t = ViaIterator_t<isConst>;
    using Node_t = decltype(std::declval<Via_t>().mSegment->nodes.begin());

public:
    using iterator_category = std::bidirectional_iterator_tag;
    using difference_type = std::ptrdiff_t;
    using value_type = RoutePointIntf_t;
    using pointer = std::conditional_t<isConst, const value_type*, value_type*>;
    using reference = std::conditional_t<isConst, const value_type&, value_type&>;

    RoutePointIterator_t() = default;
    RoutePointIterator_t(Via_t via) : mVia(via) {}
    RoutePointIterator_t(Via_t via, Node_t node) : mVia(via), mNode(node) {}
    // Converts a node place only when there is one, so that the default mark is made afresh in the
    // const type.
    operator RoutePointIterator_t<true>() const requires(!isConst) {
        return IsAtVia() ? RoutePointIterator_t<true>(mVia)
                         : RoutePointIterator_t<true>(mVia, mNode);
    }

    // The cast gives both branches the common base type, which the conditional needs.
    reference operator*() const { return IsAtVia() ? static_cast<reference>(*mVia) : *mNode; }
    pointer operator->() const { return &**this; }

    RoutePointIterator_t& operator++() {
        if (mVia.mSegment == mVia.mSegments->end()) {
            return *this;
        }
        auto& nodes = mVia.mSegment->nodes;
        mNode = IsAtVia() ? nodes.begin() : std::next(mNode);
        // Also true at once for a via point without nodes. With A holding n1 and n2, and B holding
        // none, the walk is A, n1, n2, B, end.
        if (mNode == nodes.end()) {
            *this = std::next(mVia);
        }
        return *this;
    }
    RoutePointIterator_t& operator--() {
        if (IsAtVia()) {
            if (mVia.mSegment == mVia.mSegments->begin()) {
                return *this;
            }
            // Starts one past the last node of the previous segment; the step below then goes back
            // to that node, or to the via point if there are no nodes.
            mNode = (--mVia).mSegment->nodes.end();
        }
        mNode = mNode == mVia.mSegment->nodes.begin() ? Node_t() : std::prev(mNode);
        return *this;
    }
    RoutePointIterator_t operator++(int) { return std::exchange(*this, std::next(*this)); }
    RoutePointIterator_t operator--(int) { return std::exchange(*this, std::prev(*this)); }

    friend bool operator==(const RoutePointIterator_t&, const RoutePointIterator_t&) = default;

private:
    friend class Route_t;

    bool IsAtVia() const { return mNode == Node_t(); }  // or at the end

    Via_t mVia;
    Node_t mNode{};
};

}  // namespace udb

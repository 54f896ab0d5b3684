/*
 * Keeps the points of a route as a list of segments, each a via point with the nodes that follow
 * it, and edits that list. A leg is stored in the point that it leaves, so an edit first hands the
 * new leg to the point before the place, then changes the list. Edits of via points can bring box
 * and times up to date, while edits of nodes leave that to the caller. The edits end by dropping
 * the cached lines. Because it is a linked list, iterators to other segments outlast an insertion
 * or removal.
 */
#include "UDB/routes/route.h"

#include <algorithm>

#include "WIN/debug_server.h"

namespace udb {

namespace {

// These serve routes that are const and those that are not.
template <typename Route>
auto ViaAt(Route& route, std::size_t index) {
    // An index past the last via point gives the end, so the iterator is never moved beyond it.
    return index < route.via_size() ? std::next(route.via_begin(), index) : route.via_end();
}

// A via point starts the range itself, while a node stands for the via point after it. Take via
// points A, B, C with nodes a1, a2 behind A: from a1 to C gives B alone, and from A to a2 gives A
// alone. From a1 to a2 there is no via point, and the result is the end twice. The end is tested
// before a point is looked at, as it cannot be dereferenced.
template <typename Route, typename Point>
auto ViasAmong(Route& route, Point first, Point last) {
    const auto isNode = [&](Point point) { return point != route.end() && point->IsRouteNode(); };
    const auto viaFrom = [&](Point point) {
        return std::next(route.PreceedingVia(point), isNode(point) ? 1 : 0);
    };
    if (first == route.end() ||
        (isNode(first) && route.PreceedingVia(first) == route.PreceedingVia(last))) {
        return std::pair(route.via_end(), route.via_end());
    }
    return std::pair(viaFrom(first), viaFrom(last));
}

template <typename Route>
auto ViasNamed(Route& route, const Name_t& name) {
    std::vector<decltype(route.via_begin())> found;
    for (auto via = route.via_begin(); via != route.via_end(); ++via) {
        if (via->key.Name().Equals(name)) {
            found.push_back(via);
        }
    }
    return found;
}

bool FollowsRoads(int profileId) {
    return Profiles().Preferences(profileId).UseAutoroute();
}

}  // namespace

bool RouteSegment_t::Equal(const RouteSegment_t& other) const {
    // The nodes are compared pair by pair in order, and a different number of them makes the
    // segments unequal.
    return via.Equal(other.via) && std::ranges::equal(nodes, other.nodes, &RouteNode_t::Equal);
}

void Route_t::ProfileId(int id) {
    mProfileId = id;
    // Also set when the id is gcNoProfile, so this tells that a choice was made, not that there is
    // a profile.
    mIsProfileAssigned = true;
}

bool Route_t::RequiresAutoRouting(const_via_iterator first, const_via_iterator last) const {
    // A profile overrides the route's own preferences. With neither, the route follows roads.
    const bool followsRoads =
        mProfileId != gcNoProfile
            ? FollowsRoads(mProfileId)
            : !mPreferences.IsKnown() || mPreferences.GetValue().UseAutoroute();
    return followsRoads || HasRouteableWaypoints(first, last);
}

bool Route_t::HasRouteableWaypoints(const_via_iterator first, const_via_iterator last) const {
    return std::any_of(first, std::next(last), [](const RouteWaypoint_t& via) {
        // A via point with no profile, or with gcNoProfile, asks for nothing of its own.
        return via.profileId.IsKnown() && via.profileId.GetValue() != gcNoProfile &&
               FollowsRoads(via.profileId.GetValue());
    });
}

std::size_t Route_t::total_size() const {
    std::size_t count = 0;
    for (const Segment_t& segment : mSegments) {
        count += 1 + segment.nodes.size();
    }
    return count;
}

double Route_t::TravelTime() const {
    double seconds = 0;
    for (const Segment_t& segment : mSegments) {
        seconds += segment.via.TravelTime();
    }
    return seconds;
}

Route_t::via_iterator Route_t::Via(std::size_t index) {
    return ViaAt(*this, index);
}

Route_t::const_via_iterator Route_t::Via(std::size_t index) const {
    return ViaAt(*this, index);
}

std::pair<Route_t::via_iterator, Route_t::via_iterator> Route_t::ViaRange(iterator first,
                                                                          iterator last) {
    return ViasAmong(*this, first, last);
}

std::pair<Route_t::const_via_iterator, Route_t::const_via_iterator> Route_t::ViaRange(
    const_iterator first, const_iterator last) const {
    return ViasAmong(*this, first, last);
}

std::vector<Route_t::via_iterator> Route_t::ViasContainingWaypoint(const WaypointId_t& key) {
    return ViasNamed(*this, key.Name());
}

std::vector<Route_t::const_via_iterator> Route_t::ViasContainingWaypoint(
    const WaypointId_t& key) const {
    return ViasNamed(*this, key.Name());
}

void Route_t::push_back(const RouteWaypoint_t& via, const Path_t& leg, bool update) {
    insert(via_end(), via, leg, update);
}

void Route_t::push_front(const RouteWaypoint_t& via, bool update) {
    // Nothing comes before the new point, so there is no leg to hand over. The way to the old
    // first point is the path that `via` already holds.
    insert(via_begin(), via, {}, update);
}

Route_t::via_iterator Route_t::insert(via_iterator where, const RouteWaypoint_t& via,
                                      const Path_t& leg, bool update) {
    return SegmentsInsert(where, {Segment_t{via}}, leg, update);
}

Route_t::via_iterator Route_t::SegmentsInsert(via_iterator where, std::list<Segment_t> segments,
                                              const Path_t& leg, bool update) {
    // Has to come before the splice, while the point before `where` is still the old neighbour.
    // That point may be a node.
    SetLegBefore(where, leg);
    // Taken before the splice empties `segments`. The list iterator stays valid and then belongs
    // to mSegments, which is why it is paired with that list already.
    const via_iterator first =
        segments.empty() ? where : via_iterator(&mSegments, segments.begin());
    mSegments.splice(where.mSegment, segments);
    if (update) {
        UpdateBoundingBox();
        UpdateViaTimesToEnd(first);
        UpdateDistanceBefore(first);
    }
    InvalidateRouteLines();
    return first;
}

void Route_t::copy(const Route_t& source, const_iterator first, const_iterator last, bool update) {
    // Appending to the list that is being walked would move its end, so a route is copied from a
    // duplicate of itself. Iterators cannot be carried over to the duplicate, so their positions
    // are counted from the start.
    if (&source == this) {
        const Route_t original = source;
        const auto there = [&](const_iterator point) {
            return std::next(original.begin(), std::distance(source.begin(), point));
        };
        copy(original, there(first), there(last), update);
        return;
    }
    // Worked out now because the loop moves `first`.
    const bool isCutOff = first != last && last != source.end();
    for (; first != last; ++first) {
        if (first == source.begin()) {
            push_back(first->RouteWaypoint(), {}, false);
        } else if (const Path_t& leg = std::prev(first)->Path(); first->IsRouteNode()) {
            push_back(first->RouteNode(), leg);
        } else {
            RouteWaypoint_t via = first->RouteWaypoint();
            // Without a profile of its own the point would come under the profile of this route.
            // With profile 3 in the source and 1 here, it is given 3.
            if (!via.profileId.IsKnown() && source.mProfileId != mProfileId) {
                via.profileId = source.mProfileId;
            }
            push_back(via, leg, false);
        }
    }
    if (isCutOff) {
        SetLegBefore(end(), {});  // it led to a point that stays behind
    }
    if (update) {
        UpdateRouteStats();
    }
    InvalidateRouteLines();
}

Route_t::via_iterator Route_t::erase(via_iterator via) {
    return via == via_end() ? via : erase(via, std::next(via), {});
}

Route_t::via_iterator Route_t::erase(iterator first, via_iterator last, const Path_t& leg) {
    // Must precede the removal, which makes `first` invalid.
    SetLegBefore(first, leg);
    auto segment = first.mVia.mSegment;
    // If the range starts at a node, its via point stays with the nodes before it, and whole
    // segments go only from the next one on. With A, a1, a2, B, C, erasing from a2 to before C
    // leaves A, a1, C, and a1 holds the new leg.
    if (!first.IsAtVia()) {
        segment->nodes.erase(first.mNode, segment->nodes.end());
        ++segment;
    }
    mSegments.erase(segment, last.mSegment);
    UpdateRouteStats();
    InvalidateRouteLines();
    return last;
}

void Route_t::clear() {
    erase(begin(), via_end(), {});
}

void Route_t::reverse() {
    if (via_size() < 2) {
        return;
    }
    // Calculated legs run from node to node and are dropped with the nodes. A direct route keeps
    // its legs, which are turned below.
    if (!IsDirectRoute()) {
        ClearAutoRoute();
    }
    // A, B, C becomes C, B, A, but B still holds the leg from B to C. The first step of the loop
    // swaps it over to C and turns it, the second does the same for the leg from A to B.
    mSegments.reverse();
    // Each leg, with its profile, passes to the via point at its other end. What the old last one
    // held is handed on to the new last one.
    for (via_iterator via = via_begin(); via != via_end(); ++via) {
        via->arrivalTime = via->departureTime = {};
        via->layover = {};
        if (const via_iterator next = std::next(via); next != via_end()) {
            std::swap(via->path, next->path);
            std::swap(via->profileId, next->profileId);
            via->path.Reverse();
        }
    }
    UpdateAllViaPointTimes();
    InvalidateRouteLines();
}

void Route_t::push_back(const RouteNode_t& node, const Path_t& leg) {
    insert(end(), node, leg);
}

Route_t::iterator Route_t::insert(iterator where, const RouteNode_t& node, const Path_t& leg,
                                  bool) {
    // A node lives in the segment of a via point, so there must be one before it.
    base::Assert(!empty());
    SetLegBefore(where, leg);
    // A place at a via point means behind the last node of the via point before it, so `where`
    // must not be the first point of the route.
    const via_iterator via = where.IsAtVia() ? std::prev(where.mVia) : where.mVia;
    std::list<RouteNode_t>& nodes = via.mSegment->nodes;
    InvalidateRouteLines();
    return {via, nodes.insert(where.IsAtVia() ? nodes.end() : where.mNode, node)};
}

void Route_t::erase_nodes(via_iterator via) {
    // The end is accepted and changes no point. Otherwise the via point keeps its other fields,
    // such as its profile.
    if (via != via_end()) {
        via.mSegment->nodes.clear();
        via->path = {};
    }
    InvalidateRouteLines();
}

void Route_t::ClearAutoRoute() {
    for (via_iterator via = via_begin(); via != via_end(); ++via) {
        erase_nodes(via);
    }
}

void Route_t::UpdateBoundingBox() {
    mBox = {};
    // Goes over the nodes too, since the path of a via point reaches only as far as its first
    // node.
    for (const RoutePointIntf_t& point : *this) {
        mBox = mBox.Union(point.Path().BoundingBox());
    }
}

void Route_t::UpdateRouteStats() {
    UpdateBoundingBox();
    UpdateAllViaPointTimes();
}

void Route_t::SearchStr(std::wstring& text) const {
    text += mDescription;
    for (const std::wstring& link : mLinks) {
        text += link;
    }
}

bool Route_t::Equals(const Route_t& other) const {
    // The fuzzy comparison has already covered the via points. This one adds the nodes of each
    // segment.
    return FuzzyEquals(other) && mDefaultStartTime == other.mDefaultStartTime &&
           std::ranges::equal(mSegments, other.mSegments, &Segment_t::Equal);
}

bool Route_t::FuzzyEquals(const Route_t& other) const {
    // Description, profile and preferences of the route are not compared, so routes that differ
    // only in these count as equal.
    return mLinks == other.mLinks && mColor == other.mColor && mVehicleKey == other.mVehicleKey &&
           std::ranges::equal(mSegments, other.mSegments, &RouteWaypoint_t::Equal, &Segment_t::via,
                              &Segment_t::via);
}

void Route_t::DebugPrint() const {
    win::DebugServer_t& log = win::DebugServer();
    log.PrintLine("\tRoute_t Debug Info");
    for (const Segment_t& segment : mSegments) {
        // front() and back() need at least one point.
        if (const geo::Polyline_t& line = segment.via.path.Polyline(); !line.empty()) {
            log.PrintLine("\t\tThe front Wpt Path Lat: ", line.front().Lat(),
                          "\tLon: ", line.front().Lon());
            log.PrintLine("\t\tThe back Wpt Path Lat: ", line.back().Lat(),
                          "\tLon: ", line.back().Lon());
        }
        log.PrintLine("\t\tProfileId: ", mProfileId);
    }
    log.PrintLine("\t\tThe Route Nodes: ");
    for (const RoutePointIntf_t& point : *this) {
        point.DebugPrint();
    }
}

void Route_t::SetLegBefore(iterator point, const Path_t& leg) {
    // The first point has none before it, so the leg is dropped there. The same holds for the end
    // of an empty route.
    if (point != begin()) {
        std::prev(point)->Path(leg);
    }
}

}  // namespace udb

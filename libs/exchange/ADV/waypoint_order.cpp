/*
 * Places waypoints along a track by the distance in metres from its start, and looks up stored
 * places by key. A waypoint is first matched to the track by position and creation time; when that
 * gives 0, its position alone decides. CalculateWaypointOrder returns a new container and does not
 * touch mWaypointOrder, which is what OrderForWaypoint reads.
 */
#include <iterator>

#include "ADV/adventure.h"
#include "WIN/system_info.h"

namespace adv {

namespace {

constexpr geo::Semidiff_t cFarthestFromTrack = 107173187;  // about 1000 kilometres

// The whole length for the end.
double MetersTo(udb::Track_t::const_iterator point, const udb::Track_t& track) {
    // The range stops one past the point, so that the stretch up to the point itself counts. end()
    // can't be advanced, hence its own case.
    return track.Stats(track.begin(), point == track.end() ? point : std::next(point)).distance;
}

}  // namespace

WaypointOrder_t Adventure_t::CalculateWaypointOrder(const udb::Track_t& track) const {
    WaypointOrder_t order;
    for (const auto& [key, waypoint] : mDatabase.Waypoints()) {
        // Distances have lost their fraction: waypoints at 120.2 and 120.9 metres tie at 120, and
        // keep the order in which the database gives them.
        order.insert({FindDistanceIntoTrack(waypoint, track), key});
    }
    return order;
}

std::uint64_t Adventure_t::OrderForWaypoint(const udb::WaypointId_t& key) const {
    const WaypointOrderById_t& byId = mWaypointOrder.get<WaypointOrderByIdTag_t>();
    const auto item = byId.find(key);
    // 0 stands for an unknown key as well as for a waypoint at the very start.
    return item == byId.end() ? 0 : item->mOrder;
}

WaypointOrderById_t::iterator Adventure_t::FindWaypoint(const udb::WaypointId_t& key) {
    return OrderById().find(key);
}

std::uint64_t Adventure_t::FindDistanceIntoMainTrack(const udb::Waypoint_t& waypoint) const {
    if (!HasMainTrack()) {
        win::Log(L"Error: Main track " + MainTrackId().Name().Str() + L" is not found.\n");
        return 0;
    }
    return FindDistanceIntoTrack(waypoint, *MainTrack());
}

std::uint64_t Adventure_t::FindDistanceIntoTrack(const udb::Waypoint_t& waypoint,
                                                 const udb::Track_t& track) {
    const std::uint64_t byTime = FindDistanceIntoTrackByTime(waypoint, track);
    // 0 means that time gave no answer. A match 0.7 metres into the track is cut to 0 too, and so
    // is also settled by location.
    return byTime != 0 ? byTime : FindDistanceIntoTrackByLocation(waypoint.Position(), track);
}

std::uint64_t Adventure_t::FindDistanceIntoTrackByTime(const udb::Waypoint_t& waypoint,
                                                       const udb::Track_t& track) {
    if (!waypoint.CreationTime().IsKnown()) {
        return 0;
    }
    const auto point = track.ClosestPoint(waypoint.Position(), waypoint.CreationTime().GetValue());
    return point == track.end() ? 0 : static_cast<std::uint64_t>(MetersTo(point, track));
}

std::uint64_t Adventure_t::FindDistanceIntoTrackByLocation(const geo::Position_t& position,
                                                           const udb::Track_t& track) {
    const auto point = track.ClosestPoint(geo::Circle_t(position, cFarthestFromTrack));
    // If ClosestPoint gives end(), MetersTo returns the whole length, which puts the waypoint at
    // the end of the order.
    return static_cast<std::uint64_t>(MetersTo(point, track));
}

Adventure_t::Number_t Adventure_t::FindDistanceIntoMainTrackByTime(
    const glo::TimeSpan_t& offset) const {
    const udb::Track_t* const track = MainTrack();
    if (track == nullptr) {
        return {};
    }
    const auto point = track->PointAtOrGreaterThanTimeOffset(offset);
    // A default Number_t stands for a missing track and for an offset that no point reaches.
    return point == track->end() ? Number_t() : MetersTo(point, *track);
}

glo::Optional_t<glo::TimeSpan_t> Adventure_t::FindTimeIntoMainTrackByDistance(double meters) const {
    if (!HasMainTrack()) {
        return {};
    }
    return MainTrack()->FindTimeIntoTrackByDistance(meters);
}

}  // namespace adv

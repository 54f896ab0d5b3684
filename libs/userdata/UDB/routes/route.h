#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <map>
#include <ranges>
#include <string>
#include <utility>
#include <vector>

#include "GLO/smart_ptr.h"
#include "UDB/extensions/extensions.h"
#include "UDB/routes/profiles.h"
#include "UDB/routes/route_iterators.h"
#include "UDB/values/color.h"
#include "UDB/values/filing_box.h"
#include "UDB/values/links.h"

namespace udb {

struct Route100to143_t;

// A piece of the line that a route is drawn with, and the box around it.
struct RouteFilteredSegment_t {
    geo::Box_t box;
    geo::Polyline_t polyline;
};

struct RouteFilteredLine_t : std::vector<RouteFilteredSegment_t> {
    void CreateSegment(const geo::Polyline_t& polyline, const geo::Box_t& box) {
        push_back({box, polyline});
    }
};

// The via points that the user chose, each followed by the nodes that were calculated on the way to
// the next. Every point holds the leg that leaves it. Name and flags are in its key (RouteId_t).
//
// It is a value. Only one thread may use it at a time, also through const members.
class Route_t : public glo::RefCounter_t {
public:
    using Segment_t = RouteSegment_t;
    using iterator = RoutePointIterator_t<false>;
    using const_iterator = RoutePointIterator_t<true>;
    using via_iterator = ViaIterator_t<false>;
    using const_via_iterator = ViaIterator_t<true>;
    using Time_t = glo::Optional_t<glo::Time_t>;
    using CalcType_t = RoutePreferencesIntf_t::CalcType_t;

    enum class RouteZoomLevel_t { Full, From10m, From100m, From800m, From2000m };

    Route_t() = default;
    // Points whose waypoints the table lacks are left out. An end that was a node is filed anew in
    // the table, as a plain waypoint.
    Route_t(const Route100to143_t& old,
            std::map<WaypointId100to143_t, Waypoint100to143_t>& waypoints);

    // ----- Plain fields.

    const Links_t& Links() const { return mLinks; }
    void Links(const Links_t& links) { mLinks = links; }
    Color_t Color() const { return mColor; }
    void Color(Color_t color) { mColor = color; }
    const std::wstring& Description() const { return mDescription; }
    void Description(const std::wstring& description) { mDescription = description; }
    const glo::Optional_t<std::int64_t>& VehicleKey() const { return mVehicleKey; }
    void VehicleKey(const glo::Optional_t<std::int64_t>& key) { mVehicleKey = key; }
    const Extensions_t& Extensions() const { return mExtensions; }
    Extensions_t& Extensions() { return mExtensions; }

    // When the first via point is left, unless that has a time of its own. Setting it does not
    // recompute the times.
    const Time_t& DefaultStartTime() const { return mDefaultStartTime; }
    void DefaultStartTime(const Time_t& time) { mDefaultStartTime = time; }

    // ----- How the route is to be calculated.

    int ProfileId() const { return mProfileId; }
    void ProfileId(int id);
    bool IsProfileAssigned() const { return mIsProfileAssigned; }  // by that setter
    // The route's own preferences. They count, and are stored, only while it has no profile.
    const glo::Optional_t<RoutePreferences_t>& Preferences() const { return mPreferences; }
    void Preferences(const glo::Optional_t<RoutePreferences_t>& own) { mPreferences = own; }
    // What an imported file asked for. Not stored.
    const glo::Optional_t<CalcType_t>& DesiredCalcType() const { return mDesiredCalcType; }
    void DesiredCalcType(const glo::Optional_t<CalcType_t>& type) { mDesiredCalcType = type; }

    // Whether the route's own settings, or those of a via point, ask for roads. `last` is included.
    bool RequiresAutoRouting() const { return RequiresAutoRouting(via_begin(), via_end()); }
    bool RequiresAutoRouting(const_via_iterator first, const_via_iterator last) const;
    bool HasRouteableWaypoints(const_via_iterator first, const_via_iterator last) const;

    // ----- The points. After changing one through an iterator, call UpdateRouteStats() and
    // InvalidateRouteLines().

    iterator begin() { return via_begin(); }
    iterator end() { return via_end(); }
    const_iterator begin() const { return via_begin(); }
    const_iterator end() const { return via_end(); }
    via_iterator via_begin() { return {&mSegments, mSegments.begin()}; }
    via_iterator via_end() { return {&mSegments, mSegments.end()}; }
    const_via_iterator via_begin() const { return {&mSegments, mSegments.begin()}; }
    const_via_iterator via_end() const { return {&mSegments, mSegments.end()}; }
    auto Vias() { return std::ranges::subrange(via_begin(), via_end()); }
    auto Vias() const { return std::ranges::subrange(via_begin(), via_end()); }

    bool empty() const { return mSegments.empty(); }
    std::size_t via_size() const { return mSegments.size(); }
    std::size_t total_size() const;  // with the nodes
    bool IsDirectRoute() const { return total_size() == via_size(); }
    const geo::Box_t& BoundingBox() const { return mBox; }  // of its legs
    double TravelTime() const;                              // seconds

    via_iterator Via(std::size_t index);  // the end when there is none
    const_via_iterator Via(std::size_t index) const;
    // The point itself if it is a via point or the end.
    via_iterator PreceedingVia(iterator point) { return point.mVia; }
    const_via_iterator PreceedingVia(const_iterator point) const { return point.mVia; }
    // The via points among those from `first` to before `last`.
    std::pair<via_iterator, via_iterator> ViaRange(iterator first, iterator last);
    std::pair<const_via_iterator, const_via_iterator> ViaRange(const_iterator first,
                                                               const_iterator last) const;
    // Goes by the waypoint's name, in its exact case.
    std::vector<via_iterator> ViasContainingWaypoint(const WaypointId_t& key);
    std::vector<const_via_iterator> ViasContainingWaypoint(const WaypointId_t& key) const;

    // ----- Edits. `leg` goes to the point before the place of the edit, if there is one. With
    // `update`, box and times are recomputed.

    void push_back(const RouteWaypoint_t& via, const Path_t& leg, bool update);
    void push_front(const RouteWaypoint_t& via, bool update);
    // Gives the first new via point.
    via_iterator insert(via_iterator where, const RouteWaypoint_t& via, const Path_t& leg,
                        bool update);
    template <std::input_iterator Iterator>
    via_iterator insert(via_iterator where, Iterator first, Iterator last, const Path_t& leg,
                        bool update) {
        std::list<Segment_t> segments;
        for (; first != last; ++first) {
            segments.push_back({*first});
        }
        return SegmentsInsert(where, std::move(segments), leg, update);
    }
    via_iterator SegmentsInsert(via_iterator where, std::list<Segment_t> segments,
                                const Path_t& leg, bool update);
    // Appends points of a route, and the legs to them with the profile that they had there.
    void copy(const Route_t& source, const_iterator first, const_iterator last, bool update);

    // Recomputes box and times. A via point takes its nodes along.
    via_iterator erase(via_iterator via);  // the point before is left without a leg
    via_iterator erase(iterator first, via_iterator last, const Path_t& leg);
    void clear();
    // Drops the nodes and all times that the user fixed.
    void reverse();

    // Never recomputes box or times. Adding a node to an empty route ends the process.
    void push_back(const RouteNode_t& node, const Path_t& leg);
    iterator insert(iterator where, const RouteNode_t& node, const Path_t& leg, bool = false);
    void erase_nodes(via_iterator via);  // and its own leg
    void ClearAutoRoute();               // the same for all

    // ----- Box and times.

    void UpdateBoundingBox();
    void UpdateAllViaPointTimes() { UpdateViaTimesToEnd(via_begin()); }
    void UpdateRouteStats();  // both
    // Travel times, distances, arrivals and departures. The first fixed time decides those before
    // it too. Without any time the route starts now.
    void UpdateViaTimesToEnd(via_iterator first);
    void UpdateViaCalculatedTimes(via_iterator via);  // from the via point before it
    void UpdateViaDepartureTimes(via_iterator via);   // of all before it, from its own times

    // ----- The lines that the route is drawn with. They are built when asked for; every edit drops
    // them.

    const RouteFilteredLine_t& RouteLine() const;
    const RouteFilteredLine_t& RouteLine(const double& scale) const;
    void UpdateRouteLine() const;
    void UpdateZoomLine(RouteZoomLevel_t level) const;  // Full ends the process
    void InvalidateRouteLines() const;

    // ----- The route as a whole.

    // Appends the texts that a search looks at, with nothing between them.
    void SearchStr(std::wstring& text) const;
    // Compares points, links, colour, vehicle and default start time.
    bool Equals(const Route_t& other) const;
    bool FuzzyEquals(const Route_t& other) const;  // without nodes and start time
    void DebugPrint() const;

    // For documents from gcOldestRecordVersion on. What is read has a valid profile and calculated
    // times.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

private:
    void SetLegBefore(iterator point, const Path_t& leg);
    void UpdateDistanceBefore(via_iterator via);
    void SettleProfile(bool isDirect);  // of a route from a file
    void ReadLaterFields(doc::Input_t& in);
    void WriteLaterFields(doc::Output_t& out) const;

    std::list<Segment_t> mSegments;
    geo::Box_t mBox;
    Links_t mLinks;
    Color_t mColor = Color_t::Magenta;
    std::wstring mDescription;
    glo::Optional_t<RoutePreferences_t> mPreferences;
    glo::Optional_t<std::int64_t> mVehicleKey;
    int mProfileId = gcNoProfile;
    bool mIsProfileAssigned = false;
    glo::Optional_t<CalcType_t> mDesiredCalcType;
    Time_t mDefaultStartTime;
    mutable std::array<RouteFilteredLine_t, 5> mLines;  // by RouteZoomLevel_t
    Extensions_t mExtensions;
};

template <>
struct BoundingBoxAccessorFunctor_t<Route_t> {
    geo::BoundingBox_t operator()(const Route_t& route) const {
        return FilingBox(route.BoundingBox());
    }
};

}  // namespace udb

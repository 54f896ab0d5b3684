/*
 * Picks the record class for a data type by its number and returns it as a pointer to the base
 * class of its kind. Each factory function hands its own list of layouts to MakeOneOf, which
 * compares them in turn. The header only declares the record classes, so a caller must include the
 * full definition before it lets the pointer destroy its record.
 */
#include "IOX/records/type_factory.h"

#include "IOA/exception.h"
#include "IOX/records/aviation_waypoints.h"
#include "IOX/records/category.h"
#include "IOX/records/map_waypoints.h"
#include "IOX/records/plain_waypoints.h"
#include "IOX/records/route_records.h"
#include "IOX/records/track_records.h"

namespace iox {

namespace {

// Ties a number to a record class at compile time, so that a list of layouts can be passed as
// template arguments.
template <unsigned short dataType, typename Record>
struct Layout_t {
    static constexpr unsigned short number = dataType;
    using Record_t = Record;
};

template <typename Kind, typename Layout, typename... Others>
std::unique_ptr<Kind> MakeOneOf(const ioa::Protocol_t& type, const auto&... arguments) {
    // Checked before the number, because an entry with another tag could carry the same number as
    // a layout.
    base::Assert(type.tag == 'D');
    if (type.number == Layout::number) {
        return std::make_unique<typename Layout::Record_t>(arguments...);
    }
    // Tries the next layout, with the rest of the list behind it. For D311 among 310, 311 and 312,
    // the first call finds no match and the second makes the record. With the list used up, the
    // call would not compile, hence the constexpr; control then falls through to the throw.
    if constexpr (sizeof...(Others) > 0) {
        return MakeOneOf<Kind, Others...>(type, arguments...);
    }
    throw ioa::DataTypeNotFound_t(__FILE__, __LINE__);
}

}  // namespace

std::unique_ptr<Waypoint_t> MakeWaypoint(const ioa::Protocol_t& transfer,
                                         const ioa::Protocol_t& type,
                                         const ioa::Protocols_t& protocols) {
    // Must come before the list, which also has 109: with auto routing D109 becomes a D109BWpt_t,
    // without it a D109Wpt_t.
    if (type == ioa::Protocol_t{'D', 109} && protocols.SupportsAutoRouting()) {
        return std::make_unique<D109BWpt_t>(transfer);
    }
    // The transfer goes through to the constructor of the chosen layout. A number between the
    // listed ones, such as 153, throws.
    return MakeOneOf<Waypoint_t, Layout_t<100, D100Wpt_t>, Layout_t<101, D101Wpt_t>,
                     Layout_t<102, D102Wpt_t>, Layout_t<103, D103Wpt_t>, Layout_t<104, D104Wpt_t>,
                     Layout_t<105, D105Wpt_t>, Layout_t<106, D106Wpt_t>, Layout_t<107, D107Wpt_t>,
                     Layout_t<108, D108Wpt_t>, Layout_t<109, D109Wpt_t>, Layout_t<110, D110Wpt_t>,
                     Layout_t<150, D150Wpt_t>, Layout_t<151, D151Wpt_t>, Layout_t<152, D152Wpt_t>,
                     Layout_t<154, D154Wpt_t>, Layout_t<155, D155Wpt_t>, Layout_t<400, D400Prx_t>,
                     Layout_t<403, D403Prx_t>>(type, transfer);
}

std::unique_ptr<D120WptCat_t> MakeCategory(const ioa::Protocol_t& type) {
    return MakeOneOf<D120WptCat_t, Layout_t<120, D120WptCat_t>>(type);
}

std::unique_ptr<RouteHeader_t> MakeRouteHeader(const ioa::Protocol_t& type) {
    return MakeOneOf<RouteHeader_t, Layout_t<200, D200RteHdr_t>, Layout_t<201, D201RteHdr_t>,
                     Layout_t<202, D202RteHdr_t>>(type);
}

std::unique_ptr<RteLink_t> MakeRouteLink(const ioa::Protocol_t& type) {
    return MakeOneOf<RteLink_t, Layout_t<210, D210RteLink_t>>(type);
}

std::unique_ptr<TrackHeader_t> MakeTrackHeader(const ioa::Protocol_t& type) {
    return MakeOneOf<TrackHeader_t, Layout_t<310, D310TrkHdr_t>, Layout_t<311, D311TrkHdr_t>,
                     Layout_t<312, D312TrkHdr_t>>(type);
}

// A new point layout needs an entry here with a number not yet in the list, as the first match
// wins.
std::unique_ptr<TrackPoint_t> MakeTrackPoint(const ioa::Protocol_t& type) {
    return MakeOneOf<TrackPoint_t, Layout_t<300, D300TrkPt_t>, Layout_t<301, D301TrkPt_t>,
                     Layout_t<302, D302TrkPt_t>, Layout_t<303, D303TrkPt_t>,
                     Layout_t<304, D304TrkPt_t>>(type);
}

}  // namespace iox

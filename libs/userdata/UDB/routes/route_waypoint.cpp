/*
 * Answers for a via point when a route is walked as a mixed row of via points and nodes, settles
 * which of its times count, and stores it. A fixed time goes before a calculated one, and
 * PlannedStay decides whether a layover or a stop duration applies; the display, the comparison
 * and the route's time planning all build on these choices. The calculated times are filled in by
 * the route and only read here. Read and Write must keep the same order of fields and the same
 * version limits.
 */
#include "UDB/routes/route_waypoint.h"

#include <cmath>

#include "UDB/doc_info.h"
#include "UDB/impl/spans.h"
#include "UDB/impl/stored_form.h"
#include "UDB/routes/profiles.h"
#include "WIN/debug_server.h"
#include "plat/utf8.h"

namespace udb {

namespace {

// Fields were added at the end of the record over time. A document of version 170, for example,
// has the type and the profile but no stop duration and no suggested polyline.
constexpr unsigned short cFirstVersionWithType = 153;
constexpr unsigned short cFirstVersionWithProfile = 167;
constexpr unsigned short cFirstVersionWithStopDuration = 178;
constexpr unsigned short cFirstVersionWithSuggestedPolyline = 183;

bool AreSame(const RouteWaypoint_t::Span_t& a, const RouteWaypoint_t::Span_t& b) {
    // Both must be known or both unknown: an unknown span counts as 0 seconds and would otherwise
    // pass for a known span of 0.
    return a == b ||
           (a.IsKnown() == b.IsKnown() && std::abs(SecondsOf(a) - SecondsOf(b)) < gcSameMoment);
}

bool AreSame(const glo::Optional_t<geo::Polyline_t>& a, const glo::Optional_t<geo::Polyline_t>& b) {
    // The lines are compared only when both are known, as GetValue needs a value.
    return a.IsKnown() == b.IsKnown() && (!a.IsKnown() || a.GetValue().Equal(b.GetValue()));
}

void PrintTime(const char* label, const RouteWaypoint_t::Time_t& time) {
    if (time.IsKnown()) {
        const std::wstring text =
            time.GetValue().ToStringLocal(glo::Time_t::ShortDate, glo::Time_t::MediumTime);
        win::DebugServer().PrintLine("\t\t\t\t", label, plat::ReadableUtf8(text));
    }
}

}  // namespace

const RouteNode_t& RouteWaypoint_t::RouteNode() const {
    // There is no node to refer to, so callers have to ask IsRouteNode() first.
    throw base::except::Assert_t(__FILE__, __LINE__);
}

Maneuver_t RouteWaypoint_t::Maneuver() const {
    throw base::except::Assert_t(__FILE__, __LINE__);
}

geo::Position_t RouteWaypoint_t::Position(const RoutePointPositionIntf_t& waypoints) const {
    // A via point holds only the key of its waypoint, so its place depends on the source passed
    // in.
    return waypoints.Position(key);
}

double RouteWaypoint_t::TravelTime() const {
    return SecondsOf(travelTime);
}

void RouteWaypoint_t::DebugPrint() const {
    win::DebugServer_t& log = win::DebugServer();
    log.PrintLine("\t\t\tRouteWayPoint_t Debug Info");
    log.PrintLine("\t\t\t\tName: ", plat::ReadableUtf8(key.Name().Str()));
    PrintTime("Calculated ArivalTime: ", calculatedArrival);
    PrintTime("ArivalTime: ", arrivalTime);
    PrintTime("DepartureTime: ", departureTime);
    if (profileId.IsKnown()) {
        log.PrintLine("\t\t\t\tProfileId : ", profileId.GetValue());
    }
    const geo::Polyline_t& line = path.Polyline();
    // An empty line has no front or back to print.
    if (line.empty()) {
        log.PrintLine("\t\t\t\tno polyline");
        return;
    }
    log.PrintLine("\t\t\t\tPath front Lat: ", line.front().Lat(), "\tLon: ", line.front().Lon());
    log.PrintLine("\t\t\t\tPath back Lat: ", line.back().Lat(), "\tLon: ", line.back().Lon());
}

const RouteWaypoint_t::Time_t& RouteWaypoint_t::ArrivalTimeForDisplay() const {
    // A reference to a member: it lasts as long as the via point, and the time may be unknown if
    // neither is set.
    return arrivalTime.IsKnown() ? arrivalTime : calculatedArrival;
}

const RouteWaypoint_t::Time_t& RouteWaypoint_t::DepartureTimeForDisplay() const {
    return departureTime.IsKnown() ? departureTime : calculatedDeparture;
}

RouteWaypoint_t::Span_t RouteWaypoint_t::PlannedStay() const {
    // With a fixed time and no layover this returns the unknown layover, which hides the stop
    // duration and lets the stay follow from arrival and departure.
    return layover.IsKnown() || HasFixedTime() ? layover : stopDuration;
}

double RouteWaypoint_t::LayoverTimeForDisplay() const {
    if (const Span_t stay = PlannedStay(); stay.IsKnown()) {
        return SecondsOf(stay);
    }
    // Reached at 4000 and left at 5000 gives 1000, even with a stop duration of 600 if the arrival
    // is fixed.
    return SecondsBetween(ArrivalTimeForDisplay(), DepartureTimeForDisplay()).value_or(0);
}

// Stays are compared as planned, so a stop duration that a layover or a fixed time hides makes no
// difference.
bool RouteWaypoint_t::Equal(const RouteWaypoint_t& other) const {
    return key == other.key && type == other.type && arrivalTime == other.arrivalTime &&
           departureTime == other.departureTime && AreSame(PlannedStay(), other.PlannedStay()) &&
           firstNumber == other.firstNumber && secondNumber == other.secondNumber &&
           flag == other.flag && profileId == other.profileId &&
           AreSame(suggestedPolyline, other.suggestedPolyline);
}

void RouteWaypoint_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= gcOldestRecordVersion);
    // Reads into a fresh object, so fields that an older document lacks get their defaults and not
    // what this via point held before.
    RouteWaypoint_t read;
    in >> read.key >> read.path >> read.arrivalTime >> read.departureTime >> read.layover;
    in >> read.firstNumber >> read.secondNumber >> read.flag;
    if (in.DataVersion() >= cFirstVersionWithType) {
        read.type = static_cast<Type_t>(ReadValue<int>(in));
    }
    if (in.DataVersion() >= cFirstVersionWithProfile) {
        in >> read.profileId;
    }
    if (in.DataVersion() >= cFirstVersionWithStopDuration) {
        in >> read.stopDuration;
    }
    if (in.DataVersion() >= cFirstVersionWithSuggestedPolyline) {
        in >> read.suggestedPolyline;
    }
    if (read.profileId.IsKnown() && !Profiles().ProfileExists(read.profileId.GetValue())) {
        // The leg then falls back to the profile of the route.
        read.profileId.MakeUnknown();
    }
    in.Deliver(std::move(read), *this);
}

void RouteWaypoint_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= gcOldestRecordVersion);
    out << key << path << arrivalTime << departureTime << layover;
    out << firstNumber << secondNumber << flag;
    // The limits follow the version being written, so saving for an older one leaves out the
    // fields it doesn't know.
    if (out.DataVersion() >= cFirstVersionWithType) {
        out << static_cast<int>(type);
    }
    if (out.DataVersion() >= cFirstVersionWithProfile) {
        out << profileId;
    }
    if (out.DataVersion() >= cFirstVersionWithStopDuration) {
        out << stopDuration;
    }
    if (out.DataVersion() >= cFirstVersionWithSuggestedPolyline) {
        out << suggestedPolyline;
    }
}

}  // namespace udb

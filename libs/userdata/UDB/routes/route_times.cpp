// When the traveller reaches and leaves each via point.
#include <algorithm>
#include <cmath>
#include <functional>

#include "UDB/impl/spans.h"
#include "UDB/routes/route.h"
#include "WIN/system_info.h"

namespace udb {

namespace {

// By whole seconds. It stops at the ends of the range of times, since a span may come from a file.
glo::Time_t Moved(const glo::Time_t& time, double seconds) {
    // Below 2^63, about 9.2e18, so the sum can be cast where long has 64 bits. Rounding treats
    // both signs alike, so going forward by a span and back by it returns to the same second
    // unless a bound is hit.
    constexpr double cBeyondAnyTime = 1e18;
    const double sum = static_cast<double>(time.Seconds()) + std::round(seconds);
    return glo::Time_t(static_cast<long>(std::clamp(sum, 0.0, cBeyondAnyTime)));
}

// The time from this via point to the next, as only the nodes between them hold it; 0 without
// nodes.
double TimeOfNodes(Route_t::via_iterator via) {
    double seconds = 0;
    for (const RouteNode_t& node : via.Nodes()) {
        seconds += SecondsOf(node.travelTime);
    }
    return seconds;
}

double DistanceToNextVia(Route_t::via_iterator via) {
    // The via point's own leg ends at its first node, so for A-a-B the leg of a has to be added.
    double meters = via->path.Length();
    for (const RouteNode_t& node : via.Nodes()) {
        meters += node.path.Length();
    }
    return meters;
}

}  // namespace

// Goes forward from the changed via point, relying on the times before it, then once back from the
// via point that decides about the earlier ones. If a time before first is fixed, decisive stays
// at the start and nothing is walked back.
void Route_t::UpdateViaTimesToEnd(via_iterator first) {
    bool isFixed = std::any_of(via_begin(), first, std::mem_fn(&RouteWaypoint_t::HasFixedTime));
    via_iterator decisive = via_begin();  // for when the traveller is at those before it
    for (via_iterator via = first; via != via_end(); ++via) {
        via->travelTime = glo::TimeSpan_t(via == via_begin() ? 0 : TimeOfNodes(std::prev(via)));
        via->distanceToNextVia = DistanceToNextVia(via);
        UpdateViaCalculatedTimes(via);
        if (!isFixed && (via->HasFixedTime() || via->layover.IsKnown())) {
            decisive = via;
            // A layover alone can still be overruled by a later via point; a fixed time can't.
            isFixed = via->HasFixedTime();
        }
    }
    // One walk is enough, since it leaves the departure of the decisive via point alone. Walking
    // back at each layover would take quadratic time on a route that rests everywhere.
    UpdateViaDepartureTimes(decisive);
}

void Route_t::UpdateViaCalculatedTimes(via_iterator via) {
    if (via == via_begin()) {
        const Time_t& start = via->departureTime.IsKnown() ? via->departureTime : mDefaultStartTime;
        via->calculatedArrival = via->calculatedDeparture = start.IsKnown() ? start : glo::Time_t();
        via->stopDuration.MakeUnknown();
        return;
    }
    RouteWaypoint_t& before = *std::prev(via);
    // Without a departure to count from, the via point keeps the calculated times it had.
    if (!before.DepartureTimeForDisplay().IsKnown()) {
        win::Log(
            L"In udb::Route_t::UpdateViaCalulatedTimes, the DepartureTimeForDisplay() is not "
            L"known, which means we are not setting the DepartureTime...this could cause problems "
            L"later on like when we are hovering over a route line...");
        return;
    }
    // Must come before the next line, which needs an arrival even if none is fixed.
    via->calculatedArrival = Moved(before.DepartureTimeForDisplay().GetValue(), via->TravelTime());
    const glo::Time_t arrival = via->ArrivalTimeForDisplay().GetValue();
    via->calculatedDeparture = Moved(arrival, SecondsOf(via->PlannedStay()));

    // The traveller waits at the via point before, and leaves just in time.
    if (via->arrivalTime.IsKnown() && !before.layover.IsKnown() &&
        static_cast<double>(arrival.Seconds()) >= via->TravelTime()) {
        // With C fixed at 12:00 and an hour's travel, B is left at 11:00 however early it was
        // reached.
        before.calculatedDeparture = Moved(arrival, -via->TravelTime());
    }
}

void Route_t::UpdateViaDepartureTimes(via_iterator via) {
    for (; via != via_begin(); --via) {
        if (!via->arrivalTime.IsKnown()) {
            const Time_t& departure = via->DepartureTimeForDisplay();
            // Can only happen on the first turn, as each turn sets the departure for the next.
            if (!departure.IsKnown()) {
                return;
            }
            via->calculatedArrival = Moved(departure.GetValue(), -SecondsOf(via->layover));
        }
        RouteWaypoint_t& before = *std::prev(via);
        const glo::Time_t leaving =
            Moved(via->ArrivalTimeForDisplay().GetValue(), -via->TravelTime());
        before.calculatedDeparture = leaving;
        // Unless this is the first via point or its arrival is fixed, the next turn replaces this
        // with the departure less the layover, leaving the stop duration out.
        before.calculatedArrival = Moved(leaving, -SecondsOf(before.PlannedStay()));
    }
}

// A new via point changes the leg that leads to it.
void Route_t::UpdateDistanceBefore(via_iterator via) {
    // No leg leads to the first via point, so there is nothing to measure.
    if (via != via_begin()) {
        --via;
        via->distanceToNextVia = DistanceToNextVia(via);
    }
}

}  // namespace udb

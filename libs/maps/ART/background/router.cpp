/*
 * Keeps the queue of calculations and matches it to the worker's jobs by order alone: a job has
 * one entry in mCalculations, and its final report, whether completed, cancelled or failed, takes
 * the front one off. Jobs asked for before the worker registers wait in mUnsent. A calculation
 * that is no longer wanted loses its target but keeps its place. Results are merged into a route
 * that the user may have edited meanwhile.
 */
#include "ART/background/router.h"

#include <algorithm>
#include <iterator>

#include "ART/background/calls.h"
#include "ART/background/worker.h"
#include "UDB/database/database.h"
#include "plat/run_loop.h"

namespace art {

namespace {

// Compares only the keys, in their order, so a change to a waypoint itself does not make the
// result useless.
bool HaveSameVias(const udb::Route_t& a, const udb::Route_t& b) {
    return std::ranges::equal(a.Vias(), b.Vias(), {}, &udb::RouteWaypoint_t::key,
                              &udb::RouteWaypoint_t::key);
}

// All else in the route stays as it is, since the user may have changed it meanwhile.
void TakeLegs(udb::Route_t& route, const udb::Route_t& calculated) {
    // Walks both routes in step, which needs equally many vias in them; HaveSameVias has to be
    // asked first.
    auto via = route.via_begin();
    for (auto from = calculated.via_begin(); from != calculated.via_end(); ++from, ++via) {
        route.erase_nodes(via);
        // `leg` trails by one point: with the nodes n1 and n2, n1 goes in with the via's path, n2
        // with that of n1, and n2, now the last point, gets its own. Without nodes the via itself
        // gets the path.
        udb::Path_t leg = from->path;
        udb::Route_t::iterator point = via;
        for (const udb::RouteNode_t& node : from.Nodes()) {
            point = route.insert(std::next(via), node, leg);
            leg = node.path;
        }
        point->Path(leg);
    }
    route.UpdateRouteStats();
    route.InvalidateRouteLines();
}

// Writes back where the calculation has put them, unless the user has changed them meanwhile.
void TakePlaces(udb::Database_t& database, const RouteWaypoints_t& calculated,
                const std::map<udb::WaypointId_t, udb::Waypoint_t>& before) {
    for (const auto& [key, moved] : calculated.waypoints) {
        const udb::Waypoint_t& old = before.at(key);
        const auto stored = database.wpt_find(key);
        if (moved.Equals(old) || stored == database.wpt_end() || !stored->second.Equals(old)) {
            continue;
        }
        // Starts from the stored waypoint, so that what Equals lets pass, such as a photo added
        // meanwhile, is kept.
        udb::Waypoint_t waypoint = stored->second;
        waypoint.Position(moved.Position());
        waypoint.DestinationMapIds(moved.DestinationMapIds());
        waypoint.ShapingMapIds(moved.ShapingMapIds());
        database.wpt_update(key, waypoint, true);
    }
}

}  // namespace

AutoRouterImpl_t::AutoRouterImpl_t(RouteBuilder_t& builder) : mBuilder(builder) {
    AddReference(glo::AutoPtr<thr::LocalReference_t>(new AutoRouterImplRef_t(*this, *this)));
}

void AutoRouterImpl_t::CalculateRoute(std::shared_ptr<RouteDisplayIntf_t> display,
                                      RouteCompletionIntf_t& target, udb::Route_t& route,
                                      const udb::Database_t& database, Via_t first, Via_t last,
                                      std::uint32_t productId) {
    // Has to come before the new job is sent: when nothing else is wanted it cancels the worker,
    // and that must not hit the new job.
    const auto [from, to] = TakeOver(route, first, last);
    glo::AutoPtr<RouteJob_t> job(new RouteJob_t(route, database, from, to, productId));
    // The range is kept as counts from both ends, which still fit after vias inside it are erased
    // or inserted. The waypoints are read here, before the job is moved away.
    Calculation_t calculation{display,
                              &target,
                              std::distance(route.via_begin(), from),
                              std::distance(to, route.via_end()),
                              route.ProfileId(),
                              job->waypoints->waypoints};
    if (!mIsThreadStarted) {
        AutoRouteWorker_t::StartThread(*this, mBuilder);
        mIsThreadStarted = true;
    }
    if (mWorker) {
        mWorker->CalculateRoute(std::move(job));
    } else {
        mUnsent.push_back(std::move(job));
    }
    mCalculations.push_back(std::move(calculation));
    // Comes last, since a waiting display stays in here until the final report, which must find
    // the calculation in the queue. Shutdown may have destroyed this router by the time it
    // returns, so no member may be used after it.
    display->CalculationStarted();
}

AutoRouterImpl_t::Range_t AutoRouterImpl_t::TakeOver(udb::Route_t& route, Via_t first, Via_t last) {
    std::ptrdiff_t before = std::distance(route.via_begin(), first);
    std::ptrdiff_t behind = std::distance(last, route.via_end());
    for (Calculation_t& calculation : mCalculations) {
        if (calculation.target != nullptr && &calculation.target->CompletionRoute() == &route) {
            calculation.target = nullptr;
            // The smaller count on each side gives one range over both, with any legs that lie
            // between them.
            before = std::min(before, calculation.viasBefore);
            behind = std::min(behind, calculation.viasBehind);
        }
    }
    StopUnwanted();
    return {std::next(route.via_begin(), before), std::prev(route.via_end(), behind)};
}

void AutoRouterImpl_t::Forget(const RouteCompletionIntf_t& target) {
    for (Calculation_t& calculation : mCalculations) {
        // Goes on after a match, as one target may have several calculations in the queue.
        if (calculation.target == &target) {
            calculation.target = nullptr;
        }
    }
    StopUnwanted();
}

void AutoRouterImpl_t::Abort() {
    for (Calculation_t& calculation : mCalculations) {
        calculation.target = nullptr;
    }
    StopUnwanted();
}

void AutoRouterImpl_t::StopUnwanted() {
    const auto isWanted = [](const Calculation_t& each) { return each.target != nullptr; };
    if (mCalculations.empty() || std::ranges::any_of(mCalculations, isWanted)) {
        return;  // the worker can only stop them all
    }
    if (mWorker) {
        // The entries stay queued until the worker has reported on them.
        mWorker->Cancel();
    } else {
        // The worker has not seen these jobs, so no report will come from it.
        mUnsent.clear();
        ReportAllCancelled();
    }
}

void AutoRouterImpl_t::ReportAllCancelled() {
    // Those that a display asks for meanwhile are new ones.
    for (std::size_t count = mCalculations.size(); count > 0; --count) {
        RouteCancelled({});
    }
}

void AutoRouterImpl_t::Shutdown(std::chrono::milliseconds patience) {
    // Abort needs mWorker to pass the cancel on, so it goes before the proxy is dropped. mIsEnding
    // has to be set before the loop runs, where a worker that starts late may still register.
    Abort();
    mIsEnding = true;
    mWorker.Set(nullptr);
    if (mIsThreadStarted) {
        plat::RunLoop& loop = plat::RunLoop::Current();
        // When the patience is over, the exception ends the loop below even if the worker still
        // holds on.
        const auto giveUp =
            loop.StartTimer(patience, false, [] { throw thr::AbortThread_t(__FILE__, __LINE__); });
        RunLoop();  // until the worker has let go of this
        loop.StopTimer(giveUp);
    }
    // What the worker has not reported by now gets its final report here, so that no display is
    // left waiting.
    ReportAllCancelled();
}

void AutoRouterImpl_t::RegisterartAutoRouteWorker(
    const glo::SmartPtr_t<AutoRouteWorkerIntf_t>& worker) {
    if (mIsEnding) {
        return;  // without a proxy it ends
    }
    mWorker = worker;
    // Sent in the order of asking, which is also that of mCalculations.
    for (glo::AutoPtr<RouteJob_t>& job : std::exchange(mUnsent, {})) {
        mWorker->CalculateRoute(std::move(job));
    }
}

void AutoRouterImpl_t::SegmentChanged(const std::wstring& text) {
    if (!mCalculations.empty()) {
        // The worker takes one job after the other, so its news belongs to the front entry.
        mCalculations.front().display->SegmentChanged(text);
    }
}

void AutoRouterImpl_t::ProgressChanged(std::uint32_t percentage) {
    if (!mCalculations.empty()) {
        mCalculations.front().display->ProgressChanged(percentage);
    }
}

void AutoRouterImpl_t::RouteCompleted(glo::AutoPtr<udb::Route_t> route,
                                      glo::AutoPtr<RouteWaypoints_t> waypoints) {
    // Off the queue before the display hears of it, since the display may ask for a new
    // calculation right away.
    const Calculation_t calculation = TakeFirst();
    if (calculation.target == nullptr ||
        !HaveSameVias(calculation.target->CompletionRoute(), *route)) {
        return calculation.display->CalculationCancelled();
    }
    try {
        udb::Route_t& asked = calculation.target->CompletionRoute();
        TakeLegs(asked, *route);
        // A profile that the calculation has changed is taken over only if the user has left it
        // alone since the request.
        if (asked.ProfileId() == calculation.profileId &&
            route->ProfileId() != calculation.profileId) {
            asked.ProfileId(route->ProfileId());
        }
        TakePlaces(calculation.target->CompletionDB(), *waypoints, calculation.waypoints);
    } catch (const base::except::Exception_t& error) {
        return calculation.display->CalculationFailed(error);
    }
    calculation.display->CalculationCompleted();
}

void AutoRouterImpl_t::RouteCancelled(const std::wstring& /*reason*/) {
    TakeFirst().display->CalculationCancelled();
}

void AutoRouterImpl_t::RouteError(const base::except::Exception_t& error) {
    TakeFirst().display->CalculationFailed(error);
}

AutoRouterImpl_t::Calculation_t AutoRouterImpl_t::TakeFirst() {
    base::Assert(!mCalculations.empty());
    Calculation_t first = std::move(mCalculations.front());
    mCalculations.pop_front();
    return first;
}

}  // namespace art

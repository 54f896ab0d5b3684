#pragma once

#include <memory>

#include "ART/background/router.h"

namespace art {

// Calculates the legs of routes on a thread of its own, one job after the other. Edit routes
// through art::AutoRouter_t (auto_router.h), which asks for what an edit needs.
//
// All of it is for the thread that made the manager. There its message loop delivers the results.
class AutoRouteManager_t {
public:
    using Via_t = AutoRouterImpl_t::Via_t;

    explicit AutoRouteManager_t(RouteBuilder_t& builder);
    ~AutoRouteManager_t() { Shutdown(); }
    AutoRouteManager_t(const AutoRouteManager_t&) = delete;
    AutoRouteManager_t& operator=(const AutoRouteManager_t&) = delete;

    // Shows the calculations that begin from now on. The first display has no window, and waits:
    // its CalculationStarted, and with it CalculateRoute, returns after the job's final report. It
    // throws RouteAborted_t when the job was cancelled, and the error when it failed. An empty
    // pointer brings it back.
    void Display(glo::AutoPtr<RouteDisplayIntf_t> display);

    // The legs from `first` up to `last`, which may be the route's end. The result goes to the
    // target, unless the user has changed the via points by then. The target must live until the
    // job's final report, or until Forget.
    //
    // Of a route that is still being calculated, it calculates those legs too (TakeOver).
    void CalculateRoute(RouteCompletionIntf_t& target, udb::Route_t& route,
                        udb::Database_t& database, Via_t first, Via_t last,
                        std::uint32_t productId);

    // Call it after an edit of these legs. Calculations of the route that are under way are
    // dropped, and the range is widened by their legs.
    AutoRouterImpl_t::Range_t TakeOver(udb::Route_t& route, Via_t first, Via_t last);

    void Forget(const RouteCompletionIntf_t& target);  // drops its results
    void AbortRouting();                               // all that was asked for before

    // The program ends: cancels, and waits for the thread, though only so long. From then on
    // nothing is calculated.
    void Shutdown(std::chrono::milliseconds patience = std::chrono::seconds(5));

private:
    std::shared_ptr<RouteDisplayIntf_t> mDisplay;
    std::unique_ptr<AutoRouterImpl_t> mRouter;  // null after Shutdown
};

// The manager of the process, which uses the installed maps. base::system::ShutDown shuts it down.
AutoRouteManager_t& AutoRouteManager();

}  // namespace art

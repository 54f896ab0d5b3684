#pragma once

#include <cstdint>
#include <string>

#include "ART/job/route_job.h"
#include "THR/object.h"
#include "base/except.h"

// Through these the classes of a background calculation meet. The asking thread has the router, the
// display and the receiver; the other thread has the worker, which runs a job's builder.
namespace art {

class AutoRouteWorkerIntf_t : public thr::Interface_t {
public:
    virtual void CalculateRoute(glo::AutoPtr<RouteJob_t> job) = 0;
};

// Hears of a calculation. Each job ends with exactly one of the last three.
class AutoRouterImplIntf_t : public thr::Interface_t {
public:
    virtual void RegisterartAutoRouteWorker(
        const glo::SmartPtr_t<AutoRouteWorkerIntf_t>& worker) = 0;
    virtual void SegmentChanged(const std::wstring& text) = 0;  // which leg it is at
    virtual void ProgressChanged(std::uint32_t percentage) = 0;

    virtual void RouteCompleted(glo::AutoPtr<udb::Route_t> route,
                                glo::AutoPtr<RouteWaypoints_t> waypoints) = 0;
    virtual void RouteCancelled(const std::wstring& reason) = 0;  // empty if the user did it
    virtual void RouteError(const base::except::Exception_t& error) = 0;
};

// Where a finished route goes.
class RouteCompletionIntf_t {
public:
    virtual ~RouteCompletionIntf_t() = default;
    virtual udb::Route_t& CompletionRoute() = 0;
    virtual udb::Database_t& CompletionDB() = 0;  // whose waypoints may have been moved onto roads
};

// Shows the user how a calculation is getting on.
class RouteDisplayIntf_t {
public:
    virtual ~RouteDisplayIntf_t() = default;
    virtual void CalculationStarted() = 0;
    virtual void CalculationCompleted() = 0;
    virtual void CalculationCancelled() = 0;
    virtual void CalculationFailed(const base::except::Exception_t& error) = 0;
    virtual void ProgressChanged(std::uint32_t percentage) = 0;  // 0 to 100, but 100 may never come
    virtual void SegmentChanged(const std::wstring& text) = 0;
};

}  // namespace art

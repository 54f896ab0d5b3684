#pragma once

#include <chrono>
#include <cstddef>
#include <deque>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "ART/builder/route_builder.h"

namespace art {

// The side of a background calculation that the user's data is on. It gives the worker copies to
// work with, and puts the results into the data.
//
// Each calculation has its own target and display, and ends with exactly one final report to the
// display. The worker takes them in turn, so a report is about the first that has not ended.
class AutoRouterImpl_t : public AutoRouterImplIntf_t, public thr::Object_t {
public:
    using Via_t = udb::Route_t::via_iterator;
    using Range_t = std::pair<Via_t, Via_t>;

    explicit AutoRouterImpl_t(RouteBuilder_t& builder);

    // See AutoRouteManager_t. The first call starts the worker's thread. The last thing that it
    // does is to tell the display, which may run the message loop, end this router, and throw.
    void CalculateRoute(std::shared_ptr<RouteDisplayIntf_t> display, RouteCompletionIntf_t& target,
                        udb::Route_t& route, const udb::Database_t& database, Via_t first,
                        Via_t last, std::uint32_t productId);
    Range_t TakeOver(udb::Route_t& route, Via_t first, Via_t last);
    void Forget(const RouteCompletionIntf_t& target);
    void Abort();
    void Shutdown(std::chrono::milliseconds patience);  // once, as the last call

    void Cancel() override { RequestCancel(); }  // does not reach the worker
    void Push(thr::Stack_t& stack) const override { PushOnStack(stack); }
    void Pop(thr::Stack_t&) override { base::Unreachable(); }  // only into proxies

    void RegisterartAutoRouteWorker(const glo::SmartPtr_t<AutoRouteWorkerIntf_t>& worker) override;
    void SegmentChanged(const std::wstring& text) override;
    void ProgressChanged(std::uint32_t percentage) override;
    void RouteCompleted(glo::AutoPtr<udb::Route_t> route,
                        glo::AutoPtr<RouteWaypoints_t> waypoints) override;
    void RouteCancelled(const std::wstring& reason) override;
    void RouteError(const base::except::Exception_t& error) override;

private:
    struct Calculation_t {
        std::shared_ptr<RouteDisplayIntf_t> display;
        RouteCompletionIntf_t* target;  // null once nobody wants the result any more
        // The range, by the number of via points before it and from its last one on. Edits of
        // other legs leave one of the two as it is.
        std::ptrdiff_t viasBefore;
        std::ptrdiff_t viasBehind;
        // The profile and the waypoints, as the worker got them.
        int profileId;
        std::map<udb::WaypointId_t, udb::Waypoint_t> waypoints;
    };

    Calculation_t TakeFirst();
    void StopUnwanted();
    void ReportAllCancelled();

    RouteBuilder_t& mBuilder;
    std::deque<Calculation_t> mCalculations;  // that have not ended, in the order of the jobs
    bool mIsThreadStarted = false;
    bool mIsEnding = false;
    glo::SmartPtr_t<AutoRouteWorkerIntf_t> mWorker;  // null until it has registered
    std::vector<glo::AutoPtr<RouteJob_t>> mUnsent;   // they wait for that
};

}  // namespace art

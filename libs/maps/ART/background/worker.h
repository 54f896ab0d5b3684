#pragma once

#include <deque>

#include "ART/builder/route_builder.h"

namespace art {

// Runs the builder for one job after the other, on a thread of its own. Each job ends with exactly
// one final report to the router.
//
// A cancel request ends every job that came before it.
class AutoRouteWorker_t : public AutoRouteWorkerIntf_t, public thr::Object_t {
public:
    // The thread ends when the router lets go of the worker that registers with it.
    static void StartThread(const AutoRouterImplIntf_t& router, RouteBuilder_t& builder);

    AutoRouteWorker_t(AutoRouterImplIntf_t& router, RouteBuilder_t& builder);

    void Cancel() override { RequestCancel(); }
    void Push(thr::Stack_t& stack) const override { PushOnStack(stack); }
    void Pop(thr::Stack_t&) override { base::Unreachable(); }  // only into proxies

    void CalculateRoute(glo::AutoPtr<RouteJob_t> job) override;

private:
    static void ThreadEntryPoint(thr::Stack_t& arguments);
    void Run(RouteJob_t& job);

    AutoRouterImplIntf_t& mRouter;
    RouteBuilder_t& mBuilder;
    ResultBuffer_t mBuffer;                      // for all jobs
    std::deque<glo::AutoPtr<RouteJob_t>> mJobs;  // the first is the one that runs
};

}  // namespace art

/*
 * Runs route jobs on a thread of their own. ThreadEntryPoint makes the worker, registers it with
 * the router and enters its loop; from then on CalculateRoute queues each job, and Run turns
 * whatever the builder does into a final report.
 */
#include "ART/background/worker.h"

#include "ART/background/calls.h"
#include "ART/exception.h"
#include "FIL/error.h"
#include "THR/thread.h"
#include "THR/throw_if_cancelled.h"

namespace art {

void AutoRouteWorker_t::StartThread(const AutoRouterImplIntf_t& router, RouteBuilder_t& builder) {
    thr::Stack_t arguments;
    arguments << router << &builder;
    thr::StartThread(ThreadEntryPoint, std::move(arguments));
}

void AutoRouteWorker_t::ThreadEntryPoint(thr::Stack_t& arguments) {
    RouteBuilder_t* builder = nullptr;
    AutoRouterImplProxy_t router;
    // The stack gives back the last argument first, so this order is the reverse of that in
    // StartThread.
    arguments >> builder >> router;
    const glo::SmartPtr_t<AutoRouteWorker_t> worker(new AutoRouteWorker_t(router, *builder));
    router.RegisterartAutoRouteWorker(worker);  // the first jobs may run before this returns
    worker->RunLoop();
}

AutoRouteWorker_t::AutoRouteWorker_t(AutoRouterImplIntf_t& router, RouteBuilder_t& builder)
    : mRouter(router), mBuilder(builder) {
    AddReference(glo::AutoPtr<thr::LocalReference_t>(new AutoRouteWorkerRef_t(*this, *this)));
}

void AutoRouteWorker_t::CalculateRoute(glo::AutoPtr<RouteJob_t> job) {
    mJobs.push_back(std::move(job));
    if (mJobs.size() > 1) {
        return;  // it came while the cancel test of another job looked for requests
    }
    // The running job stays at the front until it has ended, so that a nested call finds the queue
    // occupied and leaves its job to this loop.
    for (; !mJobs.empty(); mJobs.pop_front()) {
        Run(*mJobs.front());
    }
}

void AutoRouteWorker_t::Run(RouteJob_t& job) {
    const thr::CancelRequested_t& cancelled = CancelTest();
    try {
        // A job that was cancelled while it waited ends here, before the builder starts on it.
        ThrowIfCancelled(cancelled);
        mBuilder(job, mRouter, mBuffer, cancelled);
        mRouter.RouteCompleted(std::move(job.route), std::move(job.waypoints));
    } catch (const glo::Terminate_t&) {
        mRouter.RouteCancelled({});
    } catch (const RouteAborted_t& aborted) {
        mRouter.RouteCancelled(aborted.Reason());
    } catch (const fil::MediaUnavailable_t&) {
        mRouter.RouteCancelled(L"Media Removed");
    } catch (const base::except::Exception_t& error) {
        mRouter.RouteError(error);
    } catch (...) {
        mRouter.RouteError(glo::Exception_t(__FILE__, __LINE__, L"Unhandled Exception"));
    }
}

}  // namespace art

/*
 * Carries calls between the router's thread and the worker's. A proxy packs the arguments on a
 * stack under a function number; `Call` of the matching reference unpacks them and calls the real
 * object. Numbers, argument types and their order must agree on both sides. Owned objects travel
 * as plain pointers, so exactly one side may hold them at any moment.
 */
#include "ART/background/calls.h"

#include "THR/exception.h"

namespace art {

namespace {

using thr::Function_t;
using thr::Stack_t;

// Of the worker.
constexpr Function_t cCalculateRoute = 4;

// Of the router.
constexpr Function_t cProgressChanged = 4;
constexpr Function_t cRouteCancelled = 5;
constexpr Function_t cRouteCompleted = 6;
constexpr Function_t cRouteError = 7;
constexpr Function_t cSegmentChanged = 8;
constexpr Function_t cRegisterWorker = 9;

template <typename Value>
Stack_t Pushed(const Value& value) {
    Stack_t stack;
    stack << value;
    return stack;
}

// An object whose owner travels with the call.
template <typename Object>
glo::AutoPtr<Object> PopOwned(Stack_t& stack) {
    Object* object = nullptr;
    stack >> object;
    // Owned from here on, so the object is deleted should a later check throw.
    return glo::AutoPtr<Object>(object);
}

template <typename Value>
Value Popped(Stack_t& stack) {
    Value value{};
    stack >> value;
    return value;
}

// Arguments left over mean that the two sides disagree about the call, which is found out before
// the target is called.
void CheckAllTaken(const Stack_t& stack) {
    if (!stack.empty()) {
        throw thr::Exception_t(__FILE__, __LINE__);
    }
}

}  // namespace

void AutoRouteWorkerProxy_t::CalculateRoute(glo::AutoPtr<RouteJob_t> job) {
    CallAsync(cCalculateRoute, Pushed(job.Get()));
    // Only after the call has been taken: if CallAsync throws, `job` still deletes the object.
    job.Release();
}

void AutoRouteWorkerRef_t::Call(const Function_t& function, Stack_t& stack) {
    // A number has to be unique only within one reference: 4 is cCalculateRoute here, but
    // cProgressChanged for the router.
    if (function != cCalculateRoute) {
        throw thr::Exception_t(__FILE__, __LINE__);
    }
    auto job = PopOwned<RouteJob_t>(stack);
    CheckAllTaken(stack);
    mWorker.CalculateRoute(std::move(job));
}

void AutoRouterImplProxy_t::RegisterartAutoRouteWorker(
    const glo::SmartPtr_t<AutoRouteWorkerIntf_t>& worker) {
    Stack_t stack = Pushed(worker);
    // Does not go through Tell, so the worker gets to know of a failure.
    CallSync(cRegisterWorker, stack);
}

void AutoRouterImplProxy_t::SegmentChanged(const std::wstring& text) {
    Tell(cSegmentChanged, Pushed(text));
}

void AutoRouterImplProxy_t::ProgressChanged(std::uint32_t percentage) {
    Tell(cProgressChanged, Pushed(percentage));
}

void AutoRouterImplProxy_t::RouteCompleted(glo::AutoPtr<udb::Route_t> route,
                                           glo::AutoPtr<RouteWaypoints_t> waypoints) {
    Stack_t stack;
    stack << route.Get() << waypoints.Get();
    // False means that nobody will pop the pointers, so both objects stay ours and are deleted on
    // return.
    if (Tell(cRouteCompleted, stack)) {
        route.Release();
        waypoints.Release();
    }
}

void AutoRouterImplProxy_t::RouteCancelled(const std::wstring& reason) {
    Tell(cRouteCancelled, Pushed(reason));
}

void AutoRouterImplProxy_t::RouteError(const base::except::Exception_t& error) {
    Tell(cRouteError, Pushed(error));
}

// Turns thr::Exception_t into false, which is how news for a router that has ended gets lost
// quietly. Other exceptions pass through.
bool AutoRouterImplProxy_t::Tell(Function_t function, const Stack_t& arguments) const {
    try {
        CallAsync(function, arguments);
        return true;
    } catch (const thr::Exception_t&) {
        return false;
    }
}

void AutoRouterImplRef_t::Call(const Function_t& function, Stack_t& stack) {
    switch (function) {
        case cProgressChanged: {
            const auto percentage = Popped<std::uint32_t>(stack);
            CheckAllTaken(stack);
            return mRouter.ProgressChanged(percentage);
        }
        case cRouteCancelled: {
            const auto reason = Popped<std::wstring>(stack);
            CheckAllTaken(stack);
            return mRouter.RouteCancelled(reason);
        }
        case cRouteCompleted: {
            // The last one pushed comes off first: RouteCompleted pushes the route, then the
            // waypoints.
            auto waypoints = PopOwned<RouteWaypoints_t>(stack);
            auto route = PopOwned<udb::Route_t>(stack);
            CheckAllTaken(stack);
            return mRouter.RouteCompleted(std::move(route), std::move(waypoints));
        }
        case cRouteError: {
            const auto error = Popped<glo::Exception_t>(stack);
            CheckAllTaken(stack);
            return mRouter.RouteError(error);
        }
        case cSegmentChanged: {
            const auto text = Popped<std::wstring>(stack);
            CheckAllTaken(stack);
            return mRouter.SegmentChanged(text);
        }
        case cRegisterWorker: {
            // The pop needs an object to fill in, so an empty proxy is made for it. The router
            // then reaches the worker through this proxy.
            glo::SmartPtr_t<AutoRouteWorkerIntf_t> worker(new AutoRouteWorkerProxy_t);
            stack >> worker;
            CheckAllTaken(stack);
            return mRouter.RegisterartAutoRouteWorker(worker);
        }
        default:
            throw thr::Exception_t(__FILE__, __LINE__);
    }
}

}  // namespace art

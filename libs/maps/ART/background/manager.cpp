/*
 * Stands in front of the router and holds what changes over time: the display for new
 * calculations, and the router itself, which is gone after Shutdown. Calls check for it first, so
 * late ones do nothing.
 */
#include "ART/background/manager.h"

#include "ART/background/waiting_display.h"
#include "base/shutdown.h"

namespace art {

namespace {

AutoRouteManager_t& MakeForProcess() {
    // Never deleted, so the reference stays good to the end of the process; the shutdown hook ends
    // the thread instead.
    auto& manager = *new AutoRouteManager_t(BuildRoute);
    base::system::AtShutdown([&manager] { manager.Shutdown(); });
    return manager;
}

}  // namespace

AutoRouteManager_t::AutoRouteManager_t(RouteBuilder_t& builder)
    : mDisplay(std::make_shared<WaitingDisplay_t>()),
      mRouter(std::make_unique<AutoRouterImpl_t>(builder)) {}

void AutoRouteManager_t::Display(glo::AutoPtr<RouteDisplayIntf_t> display) {
    if (display) {
        // Calculations under way hold their own share of the old display and go on reporting to
        // it.
        mDisplay.reset(display.Release());
    } else {
        mDisplay = std::make_shared<WaitingDisplay_t>();
    }
}

void AutoRouteManager_t::CalculateRoute(RouteCompletionIntf_t& target, udb::Route_t& route,
                                        udb::Database_t& database, Via_t first, Via_t last,
                                        std::uint32_t productId) {
    if (mRouter) {
        mRouter->CalculateRoute(mDisplay, target, route, database, first, last, productId);
    }
}

AutoRouterImpl_t::Range_t AutoRouteManager_t::TakeOver(udb::Route_t& route, Via_t first,
                                                       Via_t last) {
    return mRouter ? mRouter->TakeOver(route, first, last) : AutoRouterImpl_t::Range_t(first, last);
}

void AutoRouteManager_t::Forget(const RouteCompletionIntf_t& target) {
    if (mRouter) {
        mRouter->Forget(target);
    }
}

void AutoRouteManager_t::AbortRouting() {
    if (mRouter) {
        mRouter->Abort();
    }
}

void AutoRouteManager_t::Shutdown(std::chrono::milliseconds patience) {
    // Moved out first, which leaves mRouter null: calls that the message loop delivers while the
    // router waits for its thread do nothing, and neither does a second Shutdown, such as the
    // destructor's.
    if (const auto router = std::move(mRouter)) {
        router->Shutdown(patience);
    }
}

AutoRouteManager_t& AutoRouteManager() {
    static AutoRouteManager_t& manager = MakeForProcess();
    return manager;
}

}  // namespace art

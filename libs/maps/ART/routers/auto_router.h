#pragma once

#include "ART/background/manager.h"
#include "ART/routers/direct_router.h"
#include "MPL/factory/map_factory.h"

namespace art {

// Edits a route whose legs follow the roads of a map product, if that and the route's profiles let
// them: the one that the factory has open.
//
//     art::AutoRouter_t router(route, mpl::MapFactory(), database);
//     router.push_back(waypoint);
//
// The legs are straight until the manager has calculated them. With the display that it begins
// with, operations return when that is done, and throw RouteAborted_t when it was cancelled. Other
// displays may let them return at once; then keep the router until the final report. Without it the
// legs stay straight.
//
// The calculation may move the route's waypoints onto roads. It leaves the transaction of the
// database open.
class AutoRouter_t : public DirectRouter_t, private RouteCompletionIntf_t {
public:
    AutoRouter_t(udb::Route_t& route, const mpl::MapFactory_t& factory, udb::Database_t& database,
                 AutoRouteManager_t& manager = AutoRouteManager())
        : DirectRouter_t(route, database), mFactory(factory), mManager(manager) {}
    ~AutoRouter_t() override { mManager.Forget(*this); }

    void BuildRoute(Via_t first, Via_t last) override;

private:
    udb::Route_t& CompletionRoute() override { return mRoute; }
    udb::Database_t& CompletionDB() override { return mDatabase; }

    bool NeedsCalculation(Via_t first, Via_t last) const;

    const mpl::MapFactory_t mFactory;
    AutoRouteManager_t& mManager;
};

}  // namespace art

#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ART/builder/route_builder.h"
#include "MPL/testing.h"
#include "THR/cancel.h"
#include "UDB/database/database.h"
#include "base/string.h"

// Routes over made-up products.
namespace art::testing {

// Begins the recipe of a product with routes. Its base map has no roads.
inline const std::string gcProduct = R"(product 1 node-bits=20 heights
base
tile BASE id=1 kind=1
level 0 bits=12
area 0x4A -4096,-4096 4096,-4096 4096,4096
)";

// Hears of one job, and may do something at each report.
class Listener_t : public AutoRouterImplIntf_t {
public:
    void Cancel() override {}
    void Push(thr::Stack_t&) const override {}
    void Pop(thr::Stack_t&) override {}
    void RegisterartAutoRouteWorker(const glo::SmartPtr_t<AutoRouteWorkerIntf_t>&) override {}
    void SegmentChanged(const std::wstring& text) override { texts.push_back(text); }
    void ProgressChanged(std::uint32_t percentage) override {
        percentages.push_back(percentage);
        if (atProgress) {
            atProgress();
        }
    }
    void RouteCompleted(glo::AutoPtr<udb::Route_t>, glo::AutoPtr<RouteWaypoints_t>) override {}
    void RouteCancelled(const std::wstring&) override {}
    void RouteError(const base::except::Exception_t&) override {}

    std::vector<std::wstring> texts;
    std::vector<std::uint32_t> percentages;
    std::function<void()> atProgress;
};

// A route through new waypoints "1", "2" and so on.
struct Trip_t {
    explicit Trip_t(const std::vector<geo::Position_t>& vias, int profile = udb::gcDrivingProfile) {
        route.ProfileId(profile);
        for (const geo::Position_t& position : vias) {
            Add(position, udb::WaypointType_t::User);
        }
    }

    udb::Waypoint_t& Add(const geo::Position_t& position, udb::WaypointType_t type) {
        const udb::WaypointId_t key(udb::Name_t(std::to_wstring(route.via_size() + 1)), type);
        database.wpt_insert(key, udb::Waypoint_t(position));
        route.push_back(udb::RouteWaypoint_t(key, {}), {}, false);
        return const_cast<udb::Waypoint_t&>(database.wpt_find(key)->second);
    }

    RouteJob_t Job(std::uint32_t product) const {
        return {route, database, route.via_begin(), route.via_end(), product};
    }

    // Calculates all of it, and gives the job back.
    RouteJob_t Calculate(std::uint32_t product) {
        RouteJob_t job = Job(product);
        BuildRoute(job, listener, buffer, cancelled);
        return job;
    }

    udb::Database_t database;
    udb::Route_t route;
    Listener_t listener;
    ResultBuffer_t buffer;
    thr::CancelRequestedFunctor_t cancelled;
};

// The points between the vias: "16 Drive east on First St", or "via".
inline std::vector<std::string> PointsOf(const udb::Route_t& route) {
    std::vector<std::string> points;
    for (const udb::RoutePointIntf_t& point : route) {
        char byte[4] = "via";
        if (point.IsRouteNode()) {
            std::snprintf(byte, sizeof byte, "%02x", point.Maneuver().Byte());
        }
        const std::wstring text = point.TurnDirections();
        points.push_back(byte + (text.empty() ? "" : " " + base::string::WStrToStr(text)));
    }
    return points;
}

}  // namespace art::testing

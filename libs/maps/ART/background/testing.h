#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "ART/background/manager.h"
#include "ART/job/testing.h"
#include "THR/thread.h"

// Calculations without maps, which a test can hold back.
namespace art::testing {

// While it is set, jobs go no further.
inline std::atomic<bool> gIsHeld = false;
inline std::atomic<bool> gHasBegun = false;  // set by each job
// Called for each leg that is built. Set it before the first job.
inline std::function<void()> gOnLeg = [] {};

inline constexpr int gcRoad = 7;  // the latitude to which the waypoints of a leg are moved

// Puts one node into each leg, whose text names the leg: "AB".
inline void MadeUpBuilder(RouteJob_t& job, AutoRouterImplIntf_t& router, ResultBuffer_t&,
                          const thr::CancelRequested_t& cancelled) {
    gHasBegun = true;
    for (std::uint64_t index = job.firstVia; index < job.lastVia; ++index) {
        while (gIsHeld && !cancelled()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        if (cancelled()) {
            throw glo::Terminate_t(__FILE__, __LINE__);
        }
        const auto via = job.route->Via(index), next = std::next(via);
        job.route->erase_nodes(via);
        if (next == job.route->via_end()) {
            return;
        }
        gOnLeg();
        for (const auto& key : {via->key, next->key}) {
            udb::Waypoint_t& waypoint = job.waypoints->Waypoint(key);
            waypoint.Position({gcRoad, waypoint.Position().Lon()});
        }
        udb::RouteNode_t node;
        node.turnDirections = via->key.Name().Str() + next->key.Name().Str();
        router.SegmentChanged(node.turnDirections);
        job.route->insert(next, node, udb::Path_t({1, 1}, {2, 2}));
        router.ProgressChanged(100);
    }
}

// Never asks whether it was cancelled.
inline void DeafBuilder(RouteJob_t&, AutoRouterImplIntf_t&, ResultBuffer_t&,
                        const thr::CancelRequested_t&) {
    gHasBegun = true;
    while (gIsHeld) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

// The via points, with the texts of the legs that were calculated: "A AB B C".
inline std::wstring Shown(const udb::Route_t& route) {
    std::wstring shown;
    for (const udb::RoutePointIntf_t& point : route) {
        shown +=
            (shown.empty() ? L"" : L" ") +
            (point.IsRouteNode() ? point.TurnDirections() : point.RouteWaypoint().key.Name().Str());
    }
    return shown;
}

// Notes what happens to calculations, and lets them go on in the background.
class Log_t : public RouteDisplayIntf_t {
public:
    explicit Log_t(std::vector<std::string>& heard) : mHeard(heard) {}

    void CalculationStarted() override { mHeard.push_back("started"); }
    void CalculationCompleted() override { mHeard.push_back("completed"); }
    void CalculationCancelled() override { mHeard.push_back("cancelled"); }
    void CalculationFailed(const base::except::Exception_t& error) override {
        mHeard.push_back("failed: " + std::string(error.Reason().begin(), error.Reason().end()));
    }
    void ProgressChanged(std::uint32_t) override {}
    void SegmentChanged(const std::wstring&) override {}

private:
    std::vector<std::string>& mHeard;
};

// Without "started".
inline std::vector<std::string> FinalReports(std::vector<std::string> heard) {
    std::erase(heard, "started");
    return heard;
}

// Runs the message loop until the worker is at a job.
inline void LetTheWorkerBegin() {
    while (!gHasBegun.exchange(false)) {
        thr::ProcessMessageUntil(std::chrono::steady_clock::now() + std::chrono::milliseconds(5));
    }
}

// Runs the message loop until every calculation that was started has had its final report.
inline void FinishAll(const std::vector<std::string>& heard) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    const auto isRunning = [&] {
        return heard.size() < 2 * static_cast<std::size_t>(std::ranges::count(heard, "started"));
    };
    while (isRunning() && std::chrono::steady_clock::now() < end) {
        thr::ProcessMessageUntil(end);
    }
    ASSERT_FALSE(isRunning());
}

}  // namespace art::testing

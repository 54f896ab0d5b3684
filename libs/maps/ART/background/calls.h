#pragma once

#include "ART/job/interfaces.h"

// The calls between the router's thread and the worker's (THR/object.h). A proxy puts the arguments
// on a stack, and the reference on the other thread takes them off.
namespace art {

class AutoRouteWorkerProxy_t : public AutoRouteWorkerIntf_t, public thr::Proxy_t {
public:
    void Cancel() override { RequestCancel(); }
    void Push(thr::Stack_t& stack) const override { PushOnStack(stack); }
    void Pop(thr::Stack_t& stack) override { PopOffStack(stack); }

    void CalculateRoute(glo::AutoPtr<RouteJob_t> job) override;
};

class AutoRouteWorkerRef_t : public thr::LocalReference_t {
public:
    AutoRouteWorkerRef_t(AutoRouteWorkerIntf_t& worker, thr::Object_t& object)
        : LocalReference_t(object), mWorker(worker) {}
    void Call(const thr::Function_t& function, thr::Stack_t& stack) override;
    const char* Name() const override { return "art::AutoRouteWorkerRef_t"; }

private:
    AutoRouteWorkerIntf_t& mWorker;
};

// What it tells a router that has ended is lost, and no error.
class AutoRouterImplProxy_t : public AutoRouterImplIntf_t, public thr::Proxy_t {
public:
    void Cancel() override { RequestCancel(); }
    void Push(thr::Stack_t& stack) const override { PushOnStack(stack); }
    void Pop(thr::Stack_t& stack) override { PopOffStack(stack); }

    // Waits until the router knows the worker. Throws thr::Exception_t when the router has ended.
    void RegisterartAutoRouteWorker(const glo::SmartPtr_t<AutoRouteWorkerIntf_t>& worker) override;
    void SegmentChanged(const std::wstring& text) override;
    void ProgressChanged(std::uint32_t percentage) override;
    void RouteCompleted(glo::AutoPtr<udb::Route_t> route,
                        glo::AutoPtr<RouteWaypoints_t> waypoints) override;
    void RouteCancelled(const std::wstring& reason) override;
    void RouteError(const base::except::Exception_t& error) override;

private:
    bool Tell(thr::Function_t function, const thr::Stack_t& arguments) const;
};

class AutoRouterImplRef_t : public thr::LocalReference_t {
public:
    AutoRouterImplRef_t(AutoRouterImplIntf_t& router, thr::Object_t& object)
        : LocalReference_t(object), mRouter(router) {}
    void Call(const thr::Function_t& function, thr::Stack_t& stack) override;
    const char* Name() const override { return "art::AutoRouterImplRef_t"; }

private:
    AutoRouterImplIntf_t& mRouter;
};

}  // namespace art

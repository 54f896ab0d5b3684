/*
 * Relays database notifications one to one to the observers of an adventure. The adventure's
 * database calls an override, which makes the same call with the same arguments on mBroadcaster.
 * Nothing is changed, filtered or collected on the way. Track events other than trk_clear are not
 * relayed here. A derived class that overrides one of these methods takes over the relaying too,
 * or the observers no longer hear of that event.
 */
#pragma once

#include "ADV/observer.h"

namespace adv::impl {

// The notifications of its database that an adventure only passes on to its own observers.
class Forwarder_t : public udb::StdObserver_t {
public:
    // Has to be spelled out, because declaring the copy constructor below suppresses the implicit
    // default one.
    Forwarder_t() = default;
    // A copy would otherwise take the broadcaster along. This also rules out moving, so the object
    // stays where it was made.
    Forwarder_t(const Forwarder_t&) = delete;

    void visit_clear() override { mBroadcaster.visit_clear(); }
    void visit_insert(const std::int64_t& key, const udb::GeocacheVisit_t& visit) override {
        mBroadcaster.visit_insert(key, visit);
    }
    void visit_update(const std::int64_t& key, const udb::GeocacheVisit_t& visit) override {
        mBroadcaster.visit_update(key, visit);
    }
    void visit_erase(const std::int64_t& key, const udb::GeocacheVisit_t& visit) override {
        mBroadcaster.visit_erase(key, visit);
    }
    void govl_clear() override { mBroadcaster.govl_clear(); }
    void govl_erase(const udb::KmlGroundOverlayId_t& key) override { mBroadcaster.govl_erase(key); }
    void govl_update(const udb::KmlGroundOverlayId_t& key,
                     const udb::KmlGroundOverlay_t& overlay) override {
        mBroadcaster.govl_update(key, overlay);
    }
    // Both keys have the same type, so the compiler would not notice if old and new were swapped.
    // The old one comes first, as in the other key changes.
    void kovl_change_key(const udb::KmlOverlayDataId_t& from,
                         const udb::KmlOverlayDataId_t& to) override {
        mBroadcaster.kovl_change_key(from, to);
    }
    void kovl_clear() override { mBroadcaster.kovl_clear(); }
    void kovl_erase(const udb::KmlOverlayDataId_t& key) override { mBroadcaster.kovl_erase(key); }
    // The ground overlays held by the data travel in this same call.
    void kovl_insert(const udb::KmlOverlayDataId_t& key, const udb::KmlOverlayData_t& overlay,
                     const udb::KmlGroundOverlays_t& held) override {
        mBroadcaster.kovl_insert(key, overlay, held);
    }
    void kovl_update(const udb::KmlOverlayDataId_t& key,
                     const udb::KmlOverlayData_t& overlay) override {
        mBroadcaster.kovl_update(key, overlay);
    }
    void jovl_change_key(const udb::JnxOverlayDataId_t& from,
                         const udb::JnxOverlayDataId_t& to) override {
        mBroadcaster.jovl_change_key(from, to);
    }
    void jovl_clear() override { mBroadcaster.jovl_clear(); }
    void jovl_erase(const udb::JnxOverlayDataId_t& key) override { mBroadcaster.jovl_erase(key); }
    void jovl_insert(const udb::JnxOverlayDataId_t& key,
                     const udb::JnxOverlayData_t& overlay) override {
        mBroadcaster.jovl_insert(key, overlay);
    }
    void jovl_update(const udb::JnxOverlayDataId_t& key,
                     const udb::JnxOverlayData_t& overlay) override {
        mBroadcaster.jovl_update(key, overlay);
    }
    void rte_change_key(const udb::RouteId_t& from, const udb::RouteId_t& to) override {
        mBroadcaster.rte_change_key(from, to);
    }
    void rte_clear() override { mBroadcaster.rte_clear(); }
    void rte_erase(const udb::RouteId_t& key) override { mBroadcaster.rte_erase(key); }
    void rte_insert(const udb::RouteId_t& key, const udb::Route_t& route) override {
        mBroadcaster.rte_insert(key, route);
    }
    void rte_update(const udb::RouteId_t& key, const udb::Route_t& route) override {
        mBroadcaster.rte_update(key, route);
    }
    // The only track event that passes through unchanged.
    void trk_clear() override { mBroadcaster.trk_clear(); }

protected:
    // Protected so that a derived class can send its own notifications to the same observers.
    Broadcaster_t mBroadcaster;
};

}  // namespace adv::impl

/*
 * Translates the protocols that a device supports into capabilities. FindCapabilities empties the
 * set and passes it through each finder of a list in turn, so that their findings add up;
 * GetAllCapabilitiesFinders supplies a list with the one finder implemented here.
 */
#include "DXH/description/capabilities_finder.h"

#include "IOA/protocols.h"

namespace dxh {

void CapabilitiesFinder_t::AddCapabilities(Capabilities_t& capabilities,
                                           const ioa::Protocols_t& protocols) const {
    using C = Capability_t;
    // Inserts and never removes, so what an earlier finder put into the set stays, and a
    // capability found twice is held once.
    const auto add = [&](bool isSupported, const Capabilities_t& more) {
        if (isSupported) {
            capabilities.insert(more.begin(), more.end());
        }
    };
    const bool takesMaps = protocols.SupportsMapInstallation();
    add(takesMaps, {C::MapsTo, C::MapsFrom, C::MapInstallation});
    // Support for compressed maps counts only together with map installation; alone it adds
    // nothing.
    add(takesMaps && protocols.SupportsCompressedMaps(), {C::CompressedMapsTo});
    if (protocols.SupportsCommands()) {  // they start every transfer of user data
        // Either of the two waypoint protocols is enough, and it gives both directions at once.
        add(protocols.SupportsWaypointTransfer() || protocols.SupportsProxWaypointTransfer(),
            {C::WaypointsTo, C::WaypointsFrom});
        add(protocols.SupportsRouteTransfer(), {C::RoutesTo, C::RoutesFrom});
        // Tracks are asked about once per direction, so a device may hand out tracks without
        // accepting them.
        add(protocols.SupportsTrackTransfer(), {C::TracksFrom});
        add(protocols.SupportsTrackSend(), {C::TracksTo});
    }
    add(protocols.SupportsIDReporting(), {C::UnitIdReporting});
    add(protocols.SupportsTimeTransfer(), {C::TimeTransfer});
    add(protocols.SupportsNaming(), {C::Naming});
    add(protocols.SupportsAVDInfo(), {C::AviationDatabase});
    add(protocols.SupportsTawsInfo(), {C::TerrainAwareness});
    add(protocols.SupportsFlightTransfer(), {C::FlightTransfer});
    add(protocols.SupportsImageTransfer(), {C::ImageTransfer});
    add(protocols.SupportsCustomPoiTransfer(), {C::CustomPoiTo});
    add(protocols.SupportsProductInventory(), {C::ProductInventory});
    add(protocols.SupportsInitFix(), {C::InitialFix});
    add(protocols.SupportsBaseStationMode(), {C::BaseStation});
}

const CapabilitiesFinderList_t& GetAllCapabilitiesFinders() {
    // Built on the first call, which the language guards against several threads, and never
    // deleted, so the reference stays valid even while static objects are destroyed at exit.
    static const CapabilitiesFinderList_t* const finders = [] {
        auto* list = new CapabilitiesFinderList_t;
        list->push_back(CapabilitiesFinder_t());
        return list;
    }();
    return *finders;
}

void FindCapabilities(const CapabilitiesFinderList_t& finders, const ioa::Protocols_t& protocols,
                      Capabilities_t& capabilities) {
    // AddCapabilities only adds, so without this the abilities of a device examined before would
    // remain.
    capabilities.clear();
    for (const CapabilitiesFinderIntf_t* finder : finders) {
        finder->AddCapabilities(capabilities, protocols);
    }
}

}  // namespace dxh

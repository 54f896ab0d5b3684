#pragma once

#include "DXH/capability.h"
#include "GLO/pointer_containers.h"

namespace ioa {
class Protocols_t;
}

// What a device on the link protocol can do, found in the list of protocols that it speaks.
namespace dxh {

class CapabilitiesFinderIntf_t {
public:
    virtual void AddCapabilities(Capabilities_t& capabilities,
                                 const ioa::Protocols_t& protocols) const = 0;
    virtual ~CapabilitiesFinderIntf_t() = default;
};

class CapabilitiesFinder_t : public CapabilitiesFinderIntf_t {
public:
    void AddCapabilities(Capabilities_t& capabilities,
                         const ioa::Protocols_t& protocols) const override;
};

class CapabilitiesFinderList_t : public glo::PointerVector_t<CapabilitiesFinderIntf_t> {};

const CapabilitiesFinderList_t& GetAllCapabilitiesFinders();

// Replaces what the set holds.
void FindCapabilities(const CapabilitiesFinderList_t& finders, const ioa::Protocols_t& protocols,
                      Capabilities_t& capabilities);

}  // namespace dxh

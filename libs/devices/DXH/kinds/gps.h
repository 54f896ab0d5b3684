#pragma once

#include "DXH/device.h"
#include "IOA/packets.h"
#include "IOA/product_data.h"
#include "IOL/link.h"
#include "WIN/lock.h"

namespace bin {
class ifstream;
}
namespace ioa {
class Channel_t;
class Protocols_t;
}  // namespace ioa
namespace win {
class DebugServer_t;
}

namespace dxh {

class CapabilitiesFinderList_t;

// A device that speaks the link protocol. A derived class opens the link.
//
// The device is asked for its identity once, in the constructor. Each operation after that opens a
// link of its own and closes it again; a device takes only one link at a time, so they wait for
// each other. Errors of the link pass to the caller.
class Gps_t : public Device_t {
public:
    const Capabilities_t& Capabilities() const override { return mCapabilities; }
    // Also asks the device, and tells the user the reason if it takes no maps.
    bool SupportsMapXfer(tui::MessageBoxIntf_t& box) const override;
    void Rename(const std::wstring& name) const override;
    std::uint64_t ReceiveMapSpace() const override;
    ioa::ProductInventory_t ReceiveProductInventory() const override;
    // Sends each of the files that is an update file, and stops at the first that fails: then the
    // device keeps what it already has.
    void SendUpdates(const std::vector<std::wstring>& updateFiles,
                     thr::CancelRequested_t& cancelRequested,
                     TransferProgress_t& progress) const override;

    virtual std::uint32_t ReceiveDeviceDisconnectTimeout() const;
    virtual glo::AutoPtr<iol::Link_t> GetLink(thr::CancelRequested_t& cancelRequested) const = 0;
    virtual const ioa::ProductData_t& ProductData() const { return mProductData; }
    virtual ioa::InitFixData_t ReceiveInitFixData() const;  // all bits set when the device has none

    // The two steps of `SendUpdates`: the regions of a file whose header has been read, and one of
    // them, which starts at the stream's position.
    virtual void SendRegions(bin::ifstream& file, TransferProgress_t& progress,
                             thr::CancelRequested_t& cancelRequested) const;
    virtual bool TransferRegion(thr::CancelRequested_t& cancelRequested, bin::ifstream& file,
                                std::uint16_t region, std::uint32_t size,
                                TransferProgress_t& progress) const;

    std::wstring ModelDescription() const;
    std::wstring PartNumber() const;
    std::uint16_t ModelVersion() const;  // 305 is version 3.05

protected:
    // For constructors. The log may be null.
    void Init(const ioa::Protocols_t& protocols, const ioa::ProductData_t& product,
              const CapabilitiesFinderList_t& finders, win::DebugServer_t* log);

    // Calls the exchange with an open channel, while no other operation has a link.
    template <typename Exchange>
    auto OverChannel(thr::CancelRequested_t& cancelRequested, Exchange exchange) const;
    template <typename Exchange>
    auto OverChannel(Exchange exchange) const;

private:
    mutable win::CriticalSection_t mLinkLock;
    Capabilities_t mCapabilities;
    ioa::ProductData_t mProductData;
};

}  // namespace dxh

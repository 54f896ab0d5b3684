#pragma once

#include <string>

#include "DXH/description/capabilities_finder.h"
#include "DXH/kinds/gps.h"
#include "GLO/optional.h"

namespace dxh {

// A device on USB. It keeps no link open, so one that was unplugged is noticed by the next
// operation; one that comes back in the same place is found again.
class UsbGps_t : public Gps_t {
public:
    // Asks the device for its identity. Throws iou::FutureApi_t for one that needs a newer program,
    // and otherwise glo::CommunicationsError_t. The link name is one of iou::FindAllBrelkoDevices.
    explicit UsbGps_t(const std::string& linkName,
                      const CapabilitiesFinderList_t& finders = GetAllCapabilitiesFinders());

    const std::wstring& DisplayName() const override { return mDisplayName; }
    int ModelType() const override { return 8; }
    std::uint32_t ReceiveUnitId() const override { return mUnitId; }
    glo::Time_t ReceiveTime() const override;
    win::UniqueDeviceId_t UniqueDeviceId() const override { return {mUnitId, {}, {}}; }
    glo::AutoPtr<iol::Link_t> GetLink(thr::CancelRequested_t& cancelRequested) const override;
    glo::AutoPtr<iol::Link_t> GetLinkWithTimeout(thr::CancelRequested_t& cancelRequested,
                                                 win::Duration_t timeout) const;

    virtual std::uint32_t UnitId() const { return mUnitId; }
    virtual const std::string& LinkName() const { return mLinkName; }
    // The size in bytes; nothing for a region that the device does not have. Throws
    // dxh::Exception_t when the device can't tell.
    virtual glo::Optional_t<unsigned long long> ReceiveRegionSize(
        std::uint8_t region, thr::CancelRequested_t& cancelRequested) const;

private:
    std::string mLinkName;
    std::uint32_t mUnitId = 0;
    std::wstring mDisplayName;
};

}  // namespace dxh

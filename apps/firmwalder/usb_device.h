#pragma once

#include "BIN/fstream.h"
#include "DXH/kinds/usb_gps.h"
#include "firmwalder/device.h"

namespace app {

// A device on USB takes its software region by region, and may restart after each.
class BrelkoUsbDevice : public BrelkoDevice {
public:
    explicit BrelkoUsbDevice(const glo::SmartPtr_t<dxh::UsbGps_t>& device);

    std::wstring displayName() const override { return mDevice->DisplayName(); }
    std::wstring deviceName() const override { return mDevice->DisplayName(); }
    // Opens a link: the device may have restarted, or be another one.
    bool isDeviceAvailable() const override;

    // An update file (".rgn") region by region; any other file as the data of one region.
    void installSystemSoftwareWithUpdateFile(const std::wstring& path,
                                             BrelkoProgressController& progress) override;
    // The region that a map image (".img") goes to.
    void uploadRegion(const glo::Optional_t<short>& region) { mUploadRegion = region; }

protected:
    ioa::ProductInventory_t Inventory() const override {
        return mDevice->ReceiveProductInventory();
    }
    void installUpdate(BrelkoUpdate& update, BrelkoProgressController& progress) override;

private:
    using Progress_t = dxh::TransferProgress_t;

    // If the transfer does not finish, the software is offered again later.
    void TransferSystemSoftware(const std::wstring& path, BrelkoProgressController& progress);
    void Transfer(const std::wstring& path, Progress_t& progress);
    void transferRgnPkgFile(const std::wstring& path, Progress_t& progress);
    void transferBinFile(const std::wstring& path, Progress_t& progress);
    void transferRegion(bin::istream& data, std::uint16_t region, std::uint32_t size,
                        Progress_t& progress);
    glo::AutoPtr<iol::Link_t> OpenLink() const;
    glo::AutoPtr<iol::Link_t> OpenLinkAfterRestart() const;

    glo::SmartPtr_t<dxh::UsbGps_t> mDevice;
    glo::Optional_t<short> mUploadRegion;
    mutable thr::CancelRequestedFunctor_t mNobodyCancels;  // links keep a reference
};

}  // namespace app

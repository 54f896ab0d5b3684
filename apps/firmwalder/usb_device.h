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
    std::wstring modelDescription() const override { return mDevice->ProductData().DisplayName(); }
    // Opens a link to find out: the device may have restarted, or be another one.
    bool isDeviceAvailable() const override;

    // Sends a package region by region, and any other file as the data of one region. Without an
    // upload region that is the firmware's, so the file must be called ".bin" or ".img", or have no
    // ending.
    void installSystemSoftwareWithUpdateFile(const std::wstring& path,
                                             BrelkoProgressController& progress) override;
    void uploadRegion(const glo::Optional_t<short>& region) { mUploadRegion = region; }
    bool mayBeRestarting() const override { return mHasAllThatWasSent; }

protected:
    ioa::ProductInventory_t productInventory() const override {
        return mDevice->ReceiveProductInventory();
    }
    void installUpdate(BrelkoUpdate& update, BrelkoProgressController& progress) override;

private:
    using Progress_t = dxh::TransferProgress_t;

    // Called with true before each region is announced to the device, and with false once it has
    // got the last one.
    using Unfinished_t = std::function<void(bool)>;

    bool isUpload(const std::wstring& path) const;
    void requireFirmware(const std::wstring& path);
    // From the first announcement until the last region has been sent whole, the update counts as
    // unfinished.
    void transferSystemSoftware(const std::wstring& path, const std::wstring& name,
                                Progress_t& progress);
    // Sends a package to the regions that it names, and any other file to the given one. The name
    // helps to tell them apart: the path may be that of a held file.
    void transfer(const std::wstring& path, const std::wstring& name, std::uint16_t region,
                  Progress_t& progress, const Unfinished_t& unfinished);
    void transferRgnPkgFile(const std::wstring& path, Progress_t& progress,
                            const Unfinished_t& unfinished);
    void transferBinFile(const std::wstring& path, std::uint16_t region, Progress_t& progress,
                         const Unfinished_t& unfinished);
    void transferRegion(bin::istream& data, std::uint16_t region, std::uint32_t size, bool isLast,
                        Progress_t& progress, const Unfinished_t& unfinished);
    bool announce(iol::Link_t& link, std::uint16_t region, Progress_t& progress);
    glo::AutoPtr<iol::Link_t> openLink() const;
    glo::AutoPtr<iol::Link_t> openLinkAfterRestart() const;

    glo::SmartPtr_t<dxh::UsbGps_t> mDevice;
    glo::Optional_t<short> mUploadRegion;
    bool mHasAllThatWasSent = false;
    // Ends the wait for the answer to an announcement, and nothing else. Links keep a reference.
    mutable thr::CancelRequestedFunctor_t mIsGivenUp;
};

}  // namespace app

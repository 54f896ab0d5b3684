#pragma once

#include <map>
#include <string>

#include "MTP/transport/bulk_pipes.h"
#include "plat/usb.h"

// The maker's MTP devices on USB. The key of one is its place, "#" and its serial number, such as
// "1-2.3#3A91": another device in the same socket has another key.
namespace mtp {

using Drives_t = std::map<std::wstring, std::wstring>;  // product names by device key

// The devices that have an interface named "MTP". One that can't be examined is left out.
Drives_t GetMtpDrives();

// The MTP interface of one device.
class UsbPipes_t : public BulkPipes_t {
public:
    ~UsbPipes_t() override { Close(); }

    // `device_or_resource_busy` when another program holds the interface.
    std::error_code Open(const std::wstring& deviceKey);
    // Resets the device if it was ours, so that it forgets an unfinished transaction.
    void Close();

    std::size_t InPacketSize() const override { return mIn.packetSize; }
    std::size_t OutPacketSize() const override { return mOut.packetSize; }
    std::error_code Read(std::span<std::uint8_t> buffer, std::chrono::milliseconds limit,
                         std::size_t& count) override;
    std::error_code Write(std::span<std::uint8_t> bytes, std::chrono::milliseconds limit) override;
    void ClearStalls() override;

private:
    std::error_code FindEndpoints();

    plat::usb::Device mDevice;
    bool mIsClaimed = false;
    plat::usb::Endpoint mIn;
    plat::usb::Endpoint mOut;
};

}  // namespace mtp

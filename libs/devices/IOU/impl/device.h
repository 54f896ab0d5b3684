#pragma once

#include <memory>
#include <string>

#include "IOU/impl/pipes.h"

namespace iou {

// An open unit with its three pipes. What comes in goes to the session while it pumps.
class Device_t : public glo::NonCopyable_t {
public:
    // Throws BadUsbDevice_t when the unit is not there, not ours, or held by another program.
    Device_t(const std::string& linkName, Session_t& session);

    void Write(plat::usb::Bytes packet, unsigned int number);
    std::error_code Pump(plat::usb::Milliseconds limit, int& ended) {
        return mDevice.Pump(limit, ended);
    }
    auto ExpectedUntil() const { return mBulkIn->ExpectedUntil(); }

private:
    const plat::usb::Endpoint& Find(plat::usb::Endpoint::Kind kind, bool isInput) const;

    plat::usb::Device mDevice;
    std::unique_ptr<InPipe_t> mBulkIn;
    std::unique_ptr<InPipe_t> mInterrupt;
    std::unique_ptr<OutPipe_t> mBulkOut;
};

}  // namespace iou

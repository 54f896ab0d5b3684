#pragma once

#include <memory>
#include <string>

#include "GLO/smart_ptr.h"
#include "IOL/link.h"

namespace iou {

class Session_t;

// A link to a unit on USB, with a running session. It holds the unit for itself and lets go of it
// when destroyed.
//
// After an error of the wire (BadUsbDevice_t) every further call throws it again: make a new link.
// A wait without a limit also ends with glo::Terminate_t when the user cancels.
class UsbLink_t : public iol::Link_t, public glo::NonCopyable_t {
public:
    // Starts the session, which may take the time-out and a second more. The name is one of
    // FindAllBrelkoDevices. Throws BadUsbDevice_t when the unit can't be opened, glo::Timeout_t
    // when it does not answer.
    UsbLink_t(thr::CancelRequested_t& cancelRequested, const std::string& linkName,
              win::Duration_t timeout);
    ~UsbLink_t() override;

    iol::Frame_t GetFrameWithTimeout(win::Duration_t duration) override;
    void SendFrameWithTimeout(const iol::Frame_t& frame, win::Duration_t duration) override;
    std::uint32_t MaxPacketSize() const override;
    bool FillsPackets() const override { return true; }

    std::uint32_t UnitId() const;

private:
    std::unique_ptr<Session_t> mSession;
};

}  // namespace iou

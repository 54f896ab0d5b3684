/*
 * Fits a session to the general link interface. Frames go out in the application layer; those that
 * come in keep their id and data but lose their layer. Time-outs, cancelling and wire errors pass
 * through from the session.
 */
#include "IOU/usb_link.h"

#include "IOU/session.h"

namespace iou {

UsbLink_t::UsbLink_t(thr::CancelRequested_t& cancelRequested, const std::string& linkName,
                     win::Duration_t timeout)
    : Link_t(cancelRequested, timeout),
      mSession(std::make_unique<Session_t>(linkName, timeout, cancelRequested)) {}

// Defined here because deleting the session needs the complete type, which the header only
// declares.
UsbLink_t::~UsbLink_t() = default;

iol::Frame_t UsbLink_t::GetFrameWithTimeout(win::Duration_t duration) {
    const UsbPacket_t packet = mSession->GetPacketWithTimeout(duration);
    return iol::Frame_t(packet.id, packet.data.data(),
                        static_cast<std::uint32_t>(packet.data.size()));
}

void UsbLink_t::SendFrameWithTimeout(const iol::Frame_t& frame, win::Duration_t duration) {
    mSession->SendFrameWithTimeout(frame, Layer_t::Application, duration);
}

std::uint32_t UsbLink_t::MaxPacketSize() const {
    return mSession->MaxPacketSize();
}

std::uint32_t UsbLink_t::UnitId() const {
    return mSession->UnitId();
}

}  // namespace iou

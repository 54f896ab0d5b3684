#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <queue>
#include <string>

#include "IOL/frame.h"
#include "IOL/wait_clock.h"
#include "IOU/usb_packet.h"
#include "THR/cancel.h"
#include "WIN/timer.h"

namespace iou {

class Device_t;

// A session with a unit: from the handshake, in which the unit sends its id, until the object is
// destroyed. Everything here runs on one thread; packets come in only while it waits.
//
// The first error of the wire is kept and thrown by this call and all later ones. Only a send whose
// packet has arrived succeeds in spite of it.
class Session_t : public glo::NonCopyable_t {
public:
    Session_t(const std::string& linkName, win::Duration_t timeout,
              const thr::CancelRequested_t& cancelRequested);
    ~Session_t();

    void SendFrameWithTimeout(const iol::Frame_t& frame, Layer_t layer, win::Duration_t timeout);
    UsbPacket_t GetPacketWithTimeout(win::Duration_t timeout);

    std::uint32_t UnitId() const { return mUnitId; }
    std::uint32_t MaxPacketSize() const { return mMaxPacketSize; }  // data bytes

    // The pipes call this.
    void SavePacket(UsbPacket_t packet) { mPackets.push(std::move(packet)); }
    void CompleteWrite(unsigned int number);
    void ReportError(std::error_code error, const char* sourceFile, unsigned short line);

private:
    using Clock_t = iol::WaitClock_t;
    struct Error_t {
        const char* sourceFile;
        unsigned short line;
    };

    void Start(Clock_t::time_point deadline);
    void AskMaxPacketSize(win::Duration_t timeout);
    std::optional<std::uint32_t> GetNumber(std::uint16_t id, win::Duration_t timeout);
    void WaitUntil(const std::function<bool()>& isDone, win::Duration_t timeout);
    void CheckForError() const;

    const thr::CancelRequested_t& mCancelRequested;
    std::uint32_t mMaxPacketSize = 0;
    std::uint32_t mUnitId = 0;
    std::queue<UsbPacket_t> mPackets;
    unsigned int mWrite = 0;  // number of the latest
    bool mIsWritePending = false;
    std::optional<Error_t> mError;
    std::unique_ptr<Device_t> mDevice;
};

}  // namespace iou

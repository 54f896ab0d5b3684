#include "IOU/session.h"

#include <algorithm>

#include "IOU/exception.h"
#include "IOU/impl/debug.h"
#include "IOU/impl/device.h"

namespace iou {

namespace {

using Milliseconds_t = std::chrono::milliseconds;

// Packets of the USB layer.
constexpr std::uint16_t cStartSession = 5;
constexpr std::uint16_t cSessionStarted = 6;  // with the unit id
constexpr std::uint16_t cAskMaxPacketSize = 16;
constexpr std::uint16_t cMaxPacketSize = 17;  // with the size, header included

constexpr win::Duration_t cStartRound = 500;
constexpr std::uint32_t cHeaderSize = 12;
constexpr std::uint32_t cUsualPacketSize = 255;
// What a region upload needs for an offset and the least data.
constexpr std::uint32_t cLeastPacketSize = 6;

// How often a wait looks whether the user has cancelled.
constexpr Milliseconds_t cSlice(200);

// How much longer than its time a wait goes on as long as the unit is talking.
constexpr Milliseconds_t cOvertime(1000);

Milliseconds_t ToTime(win::Duration_t duration) {
    return duration == win::gcDurationInfinite ? std::chrono::hours(24 * 365)
                                               : Milliseconds_t(duration);
}

std::optional<std::uint32_t> NumberIn(const UsbPacket_t& packet, std::uint16_t id) {
    std::uint32_t number = 0;
    if (packet.layer != Layer_t::Usb || packet.id != id || packet.data.size() != sizeof number) {
        return std::nullopt;
    }
    bin::stringstream data(packet.data);
    data >> number;
    return number;
}

}  // namespace

Session_t::Session_t(const std::string& linkName, win::Duration_t timeout,
                     const thr::CancelRequested_t& cancelRequested)
    : mCancelRequested(cancelRequested) {
    DebugServer().PrintLine("Constructing Session");
    const auto deadline = Clock_t::now() + ToTime(timeout);
    try {
        mDevice = std::make_unique<Device_t>(linkName, *this);
        Start(deadline);
        AskMaxPacketSize(timeout);
    } catch (...) {
        DebugServer().PrintLine("iou::Session_t::Session_t - Failed");
        throw;
    }
    DebugServer().PrintLine("Session constructed.");
}

Session_t::~Session_t() {
    mDevice.reset();
    DebugServer().PrintLine("Session ended.");
}

void Session_t::SendFrameWithTimeout(const iol::Frame_t& frame, Layer_t layer,
                                     win::Duration_t timeout) {
    CheckForError();
    mIsWritePending = true;
    mDevice->Write(UsbPacket_t{layer, frame.Id(), frame.Bytes()}.ToBytes(), ++mWrite);
    WaitUntil([&] { return !mIsWritePending; }, timeout);
    // A unit may take the packet and leave the bus in the same instant. The send has succeeded
    // then, and the failure is for the next wait.
    if (mIsWritePending) {
        CheckForError();
        DebugServer().PrintLine(
            "iou::Session_t::SendFrameWithTimeout - Timed out waiting to send frame");
        throw glo::Timeout_t(__FILE__, __LINE__);
    }
    DebugServer().PrintLine("SendFrameWithTimeout complete. Layer: ", static_cast<int>(layer),
                            " Id: ", frame.Id(), " Size: ", frame.Bytes().size());
}

UsbPacket_t Session_t::GetPacketWithTimeout(win::Duration_t timeout) {
    WaitUntil([&] { return !mPackets.empty(); }, timeout);
    CheckForError();
    if (mPackets.empty()) {
        DebugServer().PrintLine(
            "Session_t::GetFrameWithTimeout - Timed out waiting to receive frame");
        throw glo::Timeout_t(__FILE__, __LINE__);
    }
    UsbPacket_t packet = std::move(mPackets.front());
    mPackets.pop();
    DebugServer().PrintLine("GetFrameWithTimeout complete. Id: ", packet.id,
                            " Size: ", packet.data.size());
    return packet;
}

// A late end of an earlier write, which has timed out, says nothing about this one.
void Session_t::CompleteWrite(unsigned int number) {
    if (number == mWrite) {
        mIsWritePending = false;
    }
}

void Session_t::ReportError(std::error_code error, const char* sourceFile, unsigned short line) {
    DebugServer().PrintLine("Failed: ", error.message());
    if (!mError) {
        mError = {sourceFile, line};
    }
}

void Session_t::Start(Clock_t::time_point deadline) {
    std::optional<std::uint32_t> unitId;
    do {
        try {
            SendFrameWithTimeout(iol::Frame_t(cStartSession, nullptr, 0), Layer_t::Usb,
                                 cStartRound);
        } catch (const glo::Timeout_t&) {  // it may still be starting: ask again
        }
        unitId = GetNumber(cSessionStarted, cStartRound);
    } while (!unitId && Clock_t::now() <= deadline);
    if (!unitId) {
        DebugServer().PrintLine(
            "iou::Session_t::Session_t timed out waiting for start session response");
        throw glo::Timeout_t(__FILE__, __LINE__);
    }
    mUnitId = *unitId;
}

void Session_t::AskMaxPacketSize(win::Duration_t timeout) {
    SendFrameWithTimeout(iol::Frame_t(cAskMaxPacketSize, nullptr, 0), Layer_t::Usb, timeout);
    const std::uint32_t size = GetNumber(cMaxPacketSize, timeout).value_or(0);
    mMaxPacketSize = size < cHeaderSize + cLeastPacketSize ? cUsualPacketSize : size - cHeaderSize;
}

// Waits for the answer with that id. All else is dropped, such as a second answer to the greeting.
std::optional<std::uint32_t> Session_t::GetNumber(std::uint16_t id, win::Duration_t timeout) {
    std::optional<std::uint32_t> number;
    const auto isThere = [&] {
        for (; !mPackets.empty() && !number; mPackets.pop()) {
            number = NumberIn(mPackets.front(), id);
        }
        return number.has_value();
    };
    WaitUntil(isThere, timeout);
    CheckForError();
    return number;
}

// Serves the device until then, or until the time is over or the wire fails. What is ready is
// served even without any time, with all that follows from it, but a unit that never stops talking
// can't keep us.
void Session_t::WaitUntil(const std::function<bool()>& isDone, win::Duration_t timeout) {
    const auto deadline = Clock_t::now() + ToTime(timeout);
    const auto TimeLeft = [&] {
        const auto end = std::max(deadline, mDevice->ExpectedUntil());
        return std::max(std::chrono::ceil<Milliseconds_t>(end - Clock_t::now()), Milliseconds_t(0));
    };
    int ended = 1;
    while (!mError && !isDone() && Clock_t::now() < deadline + cOvertime &&
           (ended > 0 || TimeLeft() > Milliseconds_t(0))) {
        if (timeout == win::gcDurationInfinite && mCancelRequested()) {
            throw glo::Terminate_t(__FILE__, __LINE__);
        }
        if (const auto error = mDevice->Pump(std::min(TimeLeft(), cSlice), ended)) {
            ReportError(error, __FILE__, __LINE__);
        }
    }
}

void Session_t::CheckForError() const {
    if (mError) {
        throw BadUsbDevice_t(mError->sourceFile, mError->line);
    }
}

}  // namespace iou

#pragma once

#include <cstdint>
#include <vector>

#include "IOL/packet.h"
#include "THR/cancel.h"
#include "WIN/timer.h"

namespace iol {

// How long users of links wait for a device, unless they have a reason for another time.
inline constexpr win::Duration_t gcDefaultTimeout = 3000;

// The connection to one device. It belongs to the thread that made it.
//
// Durations are milliseconds; win::gcDurationInfinite waits without a limit. Pass `mTimeout` unless
// an operation needs another time.
class Link_t {
public:
    Link_t(thr::CancelRequested_t& cancelRequested, win::Duration_t timeout)
        : mCancelRequested(cancelRequested), mTimeout(timeout) {}

    // The next frame, in the order in which they came. Throws glo::Timeout_t when none does.
    virtual Frame_t GetFrameWithTimeout(win::Duration_t duration) = 0;
    // Throws glo::Timeout_t when the device does not take it.
    virtual void SendFrameWithTimeout(const Frame_t& frame, win::Duration_t duration) = 0;
    virtual ~Link_t() = default;
    // The data bytes that one frame can carry.
    virtual std::uint32_t MaxPacketSize() const = 0;
    // Whether software travels in packets of that size, and files with names (IOA/qftp.h) at all.
    virtual bool FillsPackets() const { return false; }

    // Does not wait for an answer.
    void SendPacket(const Packet_t& packet, win::Duration_t duration);

    // Waits for a frame with the packet's id and drops all others. Each frame may take the whole
    // duration, so other frames can stretch the wait to nearly twice that time.
    void GetPacket(Packet_t& packet, win::Duration_t duration);
    // Waits for the first frame that fits any of the packets, and tells which one accepted it.
    using Packets_t = std::vector<Packet_t*>;
    Packets_t::const_iterator GetPacket(const Packets_t& packets, win::Duration_t duration);

    // The cancel test of long operations over this link. An operation that it cancels clears it.
    thr::CancelRequested_t& mCancelRequested;
    // The time that operations over this link give the device; their caller may change it.
    win::Duration_t mTimeout;
};

}  // namespace iol

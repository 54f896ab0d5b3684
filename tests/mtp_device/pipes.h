#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "mtp_device/encoding.h"

namespace mtp_device {

// A container and the sizes of the packets in which it travels.
struct Packed_t {
    Bytes_t bytes;
    std::vector<std::size_t> packets;

    // "0c000000 0100 0410 02000000"; for data, its header and "packets 2*512 37".
    std::string Description() const;
};

// The packets that wait for the computer to read them.
class InPipe_t {
public:
    void Add(const Packed_t& container);
    // The endpoint halts when the computer has read that many of the waiting packets.
    void HaltAfter(std::size_t packets);
    // After that many packets, the computer gets empty ones without end.
    void EmptyAfter(std::size_t packets);
    void KeepOnly(std::size_t packets);

    // A read ends with a short packet or a full buffer, as on the bus; until then it has to wait.
    std::optional<usb_unit::Outcome_t> Read(std::size_t size, std::size_t packetSize);
    bool IsHalted() const { return mThen == Then_t::Halt && mPackets.empty(); }

private:
    enum class Then_t { Wait, Halt, Empty };

    std::deque<Bytes_t> mPackets;
    Then_t mThen = Then_t::Wait;  // when they are gone
};

}  // namespace mtp_device

#pragma once

#include <chrono>
#include <cstdint>
#include <span>
#include <system_error>

namespace mtp {

// The two bulk endpoints of a device's interface. Errors are those of plat/usb.h.
class BulkPipes_t {
public:
    // A command or a response must fit into one packet.
    static constexpr std::size_t gcSmallestPacket = 32;

    virtual ~BulkPipes_t() = default;

    virtual std::size_t InPacketSize() const = 0;
    virtual std::size_t OutPacketSize() const = 0;

    // Ends with a short packet or when the buffer is full, which holds a whole number of packets.
    virtual std::error_code Read(std::span<std::uint8_t> buffer, std::chrono::milliseconds limit,
                                 std::size_t& count) = 0;
    virtual std::error_code Write(std::span<std::uint8_t> bytes,
                                  std::chrono::milliseconds limit) = 0;

    // Lets each endpoint go on that the device has halted.
    virtual void ClearStalls() = 0;
};

}  // namespace mtp

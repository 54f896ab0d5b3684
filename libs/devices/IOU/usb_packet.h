#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "plat/usb.h"

namespace iou {

enum class Layer_t : std::uint8_t { Usb = 0, Application = 20 };

// A packet on USB: a header of 12 bytes, and data.
struct UsbPacket_t {
    Layer_t layer = Layer_t::Usb;
    std::uint16_t id = 0;
    std::vector<char> data;

    plat::usb::Bytes ToBytes() const;
};

// The packet that was received, or nothing when the bytes are not a valid packet.
std::optional<UsbPacket_t> MakeUsbPacket(const plat::usb::Bytes& bytes);

}  // namespace iou

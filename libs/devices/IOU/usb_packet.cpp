/*
 * Turns a UsbPacket_t into the bytes for the bus and back. Both directions share one header of
 * three 32-bit fields, low byte first: layer, id and the size of the data. ToBytes() writes them
 * in that order, and MakeUsbPacket() reads them only after IsWhole() has accepted the buffer; a
 * refused buffer is dumped to the debug log and gives no packet.
 */
#include "IOU/usb_packet.h"

#include <sstream>

#include "GLO/hex_dump.h"
#include "IOU/impl/debug.h"

namespace iou {

namespace {

constexpr std::size_t cHeaderSize = 12;
constexpr std::size_t cIdAt = 4;
constexpr std::size_t cSizeAt = 8;

// The lowest byte goes first: 0x0102 becomes 02 01 00 00.
void Append(plat::usb::Bytes& bytes, std::uint32_t number) {
    for (std::size_t i = 0; i < sizeof number; ++i, number >>= 8) {
        bytes.push_back(static_cast<std::uint8_t>(number));
    }
}

// Goes from the highest byte down to undo Append(). It checks no bounds, so four bytes must exist
// from position on.
std::uint32_t NumberAt(const plat::usb::Bytes& bytes, std::size_t position) {
    std::uint32_t number = 0;
    for (std::size_t i = sizeof number; i > 0; --i) {
        number = number << 8 | bytes[position + i - 1];
    }
    return number;
}

void LogBadPacket(const plat::usb::Bytes& bytes) {
    if (DebugServer().IsEnabled()) {
        std::wostringstream dump;
        dump.imbue(std::locale::classic());
        glo::HexValueDump(bytes, dump, true);
        DebugServer().PrintLine("Bad packet:");
        DebugServer().PrintStr(dump.str().c_str());
    }
}

bool IsWhole(const plat::usb::Bytes& bytes) {
    if (bytes.size() < cHeaderSize) {
        DebugServer().PrintLine("Failed to make packet!");
        DebugServer().PrintLine("Buffer size: ", bytes.size(), ", packet size: ", cHeaderSize);
        return false;
    }
    const int layer = bytes[0];
    if (layer != static_cast<int>(Layer_t::Usb) &&
        layer != static_cast<int>(Layer_t::Application)) {
        DebugServer().PrintLine("Packet discarded!");
        DebugServer().PrintLine("Bad layer: ", layer);
        return false;
    }
    // The check above keeps this from wrapping below zero. A buffer of 20 bytes must state a size
    // of 8.
    const std::size_t size = bytes.size() - cHeaderSize;
    if (NumberAt(bytes, cSizeAt) != size) {
        DebugServer().PrintLine("Packet discarded!");
        DebugServer().PrintLine("Bad size - packet: ", NumberAt(bytes, cSizeAt),
                                ", buffer: ", size);
        return false;
    }
    return true;
}

}  // namespace

plat::usb::Bytes UsbPacket_t::ToBytes() const {
    plat::usb::Bytes bytes;
    bytes.reserve(cHeaderSize + data.size());
    // Widened to four bytes, so that the id starts at cIdAt.
    Append(bytes, static_cast<std::uint32_t>(layer));
    Append(bytes, id);
    Append(bytes, static_cast<std::uint32_t>(data.size()));
    bytes.insert(bytes.end(), data.begin(), data.end());
    return bytes;
}

std::optional<UsbPacket_t> MakeUsbPacket(const plat::usb::Bytes& bytes) {
    if (!IsWhole(bytes)) {
        LogBadPacket(bytes);
        return std::nullopt;
    }
    return UsbPacket_t{static_cast<Layer_t>(bytes[0]),
                       static_cast<std::uint16_t>(NumberAt(bytes, cIdAt)),
                       {bytes.begin() + cHeaderSize, bytes.end()}};
}

}  // namespace iou

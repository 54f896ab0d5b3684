/*
 * Turns the packets of an update into files. Start chooses the region, each data packet is written
 * at the offset that it begins with, and End closes the file.
 */
#include "usb_unit/regions.h"

#include <algorithm>

namespace usb_unit {

namespace {

enum PacketId_t : std::uint16_t { Data = 36, End = 45, Start = 75 };

constexpr std::size_t cOffsetSize = 4;  // stands before the data

std::uint32_t NumberAt(const Bytes_t& bytes, std::size_t width) {
    std::uint32_t number = 0;
    for (std::size_t i = 0; i < std::min(width, bytes.size()); ++i) {
        number |= static_cast<std::uint32_t>(bytes[i]) << (8 * i);
    }
    return number;
}

}  // namespace

void Regions_t::Take(const Record_t& packet) {
    if (packet.id == Start) {
        mRegion = static_cast<std::uint16_t>(NumberAt(packet.data, 2));
    } else if (packet.id == Data) {
        Write(packet.data);
    } else if (packet.id == End) {
        mFile.close();
    }
}

void Regions_t::Write(const Bytes_t& data) {
    const auto path = mPaths.find(mRegion);
    if (path == mPaths.end() || data.size() < cOffsetSize) {
        return;
    }
    // Opening empties the file, so it stays open between packets; otherwise each piece would wipe
    // out the one before.
    if (!mFile.is_open()) {
        mFile.open(path->second, std::ios::binary);
    }
    // The offset has its low byte first: 04 00 00 00 places the data at byte 4.
    mFile.seekp(NumberAt(data, cOffsetSize));
    mFile.write(reinterpret_cast<const char*>(data.data()) + cOffsetSize,
                static_cast<std::streamsize>(data.size() - cOffsetSize));
    mFile.flush();
}

}  // namespace usb_unit

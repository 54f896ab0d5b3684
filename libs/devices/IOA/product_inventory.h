#pragma once

#include <string>
#include <vector>

#include "IOL/packet.h"

namespace ioa {

// One piece of software on a device.
struct RegionInfo_t {
    using InventoryType_t = unsigned int;  // 0 to 4

    unsigned char region = 0;
    unsigned short version = 0;  // 305 is version 3.05
    std::vector<InventoryType_t> inventoryTypes;
    std::wstring secondPartNumber;
    std::wstring partNumber;
    std::wstring description;
};

// All the software on a device.
class ProductInventory_t : public iol::Packet_t {
public:
    ProductInventory_t() : Packet_t(247) {}
    explicit ProductInventory_t(const std::vector<RegionInfo_t>& regions)
        : Packet_t(247), regions(regions) {}

    // Leaves one region for each part number that the update server can know: without placeholders,
    // and without repetitions.
    void TrimInventoryList();

    std::vector<RegionInfo_t> regions;

protected:
    // A region that is cut short is dropped; this never reports a bad frame.
    void Read(iol::FrameStream_t& in) override;
    // Part numbers are cut to the 12 bytes that they have on the wire.
    void Write(iol::FrameStream_t& out) const override;
};

}  // namespace ioa

#pragma once

#include <string>
#include <vector>

#include "IOL/packet.h"

namespace ioa {

// The product id, version and description that a unit sends when a channel opens.
class ProductData_t : public iol::Packet_t {
public:
    ProductData_t() : Packet_t(255) {}

    // The product's name, from the first description: what stands before the software version.
    std::wstring DisplayName() const;

    unsigned short productId = 0;
    short softwareVersion = 0;  // 305 is version 3.05
    std::vector<std::wstring> descriptions;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

// The part number of a product's system software: "006-B0007-00" for 7.
std::wstring BrelkoPartNumberString(unsigned short productId);

// More that some units say about themselves.
class ProductDataExt_t : public iol::Packet_t {
public:
    ProductDataExt_t() : Packet_t(248) {}

    std::vector<std::wstring> texts;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

}  // namespace ioa

#pragma once

#include <array>

#include "IOL/packet.h"

namespace ioa {

// Aviation data of a unit. We pass the numbers on without interpreting them.
class UnitAVDInfo_t : public iol::Packet_t {
public:
    using Bytes_t = std::array<unsigned char, 7>;
    enum class TransferProtocol_t : int { First = 0, Second = 1 };

    UnitAVDInfo_t() : Packet_t(38) {}
    UnitAVDInfo_t(unsigned char type, unsigned int first, unsigned int second, unsigned int third,
                  const Bytes_t& bytes, TransferProtocol_t protocol, bool flag)
        : Packet_t(38),
          type(type),
          first(first),
          second(second),
          third(third),
          bytes(bytes),
          transferProtocol(protocol),
          flag(flag) {}

    unsigned char type = 0;
    unsigned int first = 0;
    unsigned int second = 0;
    unsigned int third = 0;
    Bytes_t bytes{};
    // Known from our own table only; accepting a frame clears it, like the flag.
    TransferProtocol_t transferProtocol = TransferProtocol_t::First;
    bool flag = false;

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

}  // namespace ioa

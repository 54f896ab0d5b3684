#pragma once

#include "IOL/packet.h"

namespace ioa {

// Where maps go on a unit, and whether it takes any.
class QmapRgnInfo_t : public iol::Packet_t {
public:
    enum class Status_t : unsigned char {
        Ready = 0,
        // 1 and 2: it takes none at all
        NotNow = 3,
        AskUser = 4,
    };

    explicit QmapRgnInfo_t(unsigned short id = 95) : Packet_t(id) {}

    unsigned short mapRegion = 0;  // the region that takes map images
    unsigned short mapLimit = 0;
    unsigned int mapSpace = 0;          // bytes
    Status_t status = Status_t::Ready;  // older units do not send it

protected:
    void Read(iol::FrameStream_t& in) override;
    void Write(iol::FrameStream_t& out) const override;
};

}  // namespace ioa

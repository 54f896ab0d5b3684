#include "IOL/packet.h"

#include "IOL/exception.h"

namespace iol {

void Packet_t::AcceptFrame(const Frame_t& frame) {
    if (frame.Id() != mId) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    FrameStream_t in(frame);
    Read(in);
    if (in.fail()) {
        throw BadFrame_t(frame, __FILE__, __LINE__);
    }
}

Frame_t Packet_t::ProduceFrame() const {
    FrameStream_t out;
    Write(out);
    if (!out.good()) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    return Frame_t(mId, out);
}

}  // namespace iol

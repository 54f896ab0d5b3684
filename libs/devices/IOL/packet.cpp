/*
 * Wraps the Read and Write of each packet with the checks that they share.
 */
#include "IOL/packet.h"

#include "IOL/exception.h"

namespace iol {

void Packet_t::AcceptFrame(const Frame_t& frame) {
    base::Assert(frame.Id() == mId);
    FrameStream_t in(frame);
    Read(in);
    // Tests fail and not eof, since a packet may end exactly with its frame.
    if (in.fail()) {
        throw BadFrame_t(frame, __FILE__, __LINE__);
    }
}

Frame_t Packet_t::ProduceFrame() const {
    FrameStream_t out;
    Write(out);
    base::Assert(out.good());
    return Frame_t(mId, out);
}

}  // namespace iol

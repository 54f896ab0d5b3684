/*
 * Reads and writes the fields in wire order; if the frame ends before the status, it keeps its
 * earlier value.
 */
#include "IOA/qmap_rgn_info.h"

namespace ioa {

void QmapRgnInfo_t::Read(iol::FrameStream_t& in) {
    in >> mapRegion >> mapLimit >> mapSpace;
    if (in.fail() || in.RemainingSize() == 0) {
        return;
    }
    unsigned char value = 0;
    in >> value;
    // 1 and 2 pass although the enum does not name them; from 5 on, AcceptFrame throws BadFrame_t.
    if (value > static_cast<unsigned char>(Status_t::AskUser)) {
        in.setstate(bin::ios::failbit);
    }
    status = static_cast<Status_t>(value);
}

void QmapRgnInfo_t::Write(iol::FrameStream_t& out) const {
    out << mapRegion << mapLimit << mapSpace << static_cast<unsigned char>(status);
}

}  // namespace ioa

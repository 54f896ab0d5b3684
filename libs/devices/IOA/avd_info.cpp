#include "IOA/avd_info.h"

namespace ioa {

// The second number comes first on the wire.
void UnitAVDInfo_t::Read(iol::FrameStream_t& in) {
    in >> second >> first >> third;
    in.BinInput(bytes.data(), bytes.size());
    in >> type;
    transferProtocol = TransferProtocol_t::First;
    flag = false;
}

void UnitAVDInfo_t::Write(iol::FrameStream_t& out) const {
    out << second << first << third;
    out.write(bytes.data(), bytes.size());
    out << type;
}

}  // namespace ioa

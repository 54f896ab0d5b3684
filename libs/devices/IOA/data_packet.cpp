#include "IOA/impl/data_packet.h"

#include "GLO/exception.h"
#include "IOL/exception.h"

namespace ioa {

void SendDataPacket(iol::Link_t& link, const iol::Packet_t& packet, unsigned short stopId) {
    link.SendPacket(packet, link.mTimeout);
    try {
        while (link.GetFrameWithTimeout(0).Id() != stopId) {
        }
    } catch (const glo::Timeout_t&) {  // nothing more is waiting
        return;
    }
    throw iol::Abort_t(__FILE__, __LINE__, iol::Abort_t::Cause_t::ByDevice);
}

}  // namespace ioa

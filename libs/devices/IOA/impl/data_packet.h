#pragma once

#include "IOL/link.h"

namespace ioa {

// Sends one packet of a long row of data. Units answer nothing as long as they are content: a
// packet with the given id, now or since the last look, throws iol::Abort_t.
void SendDataPacket(iol::Link_t& link, const iol::Packet_t& packet, unsigned short stopId);

}  // namespace ioa

#pragma once

#include <vector>

#include "BIN/istream.h"
#include "GLO/optional.h"
#include "IOL/link.h"
#include "THR/progress.h"

namespace ioa {

using TransferProgress_t = thr::PhasedProgress_t<thr::TransferPhase_t>;

// Fills one region of a unit's memory: announces it, waits until the unit is ready for it, sends
// the data and ends the region. The steps can also be called one by one. A unit may restart between
// them; the next one then takes a new sender over a new link.
//
// Whatever ends an upload early, except a failure of the link, the unit is told so that it does not
// wait for more. Throws iol::Abort_t when the unit refuses or stops it, or the data cannot be read;
// glo::Terminate_t, with the link's cancel request cleared, when the user cancels.
class FileSender_t {
public:
    explicit FileSender_t(iol::Link_t& link) : mLink(link) {}

    void Send(unsigned short region, unsigned int size, bin::istream& source,
              TransferProgress_t& progress);

    void InitializeSend(unsigned short region);
    // A unit may clear its memory first, which can take minutes: there is no limit.
    void WaitForResponse(unsigned short region, TransferProgress_t& progress);
    // Sends exactly `size` bytes from the source's position on. `packetSize` is for links that
    // don't fill their packets.
    void CompleteSend(unsigned short region, unsigned int size, bin::istream& source,
                      TransferProgress_t& progress, const glo::Optional_t<unsigned int>& packetSize,
                      thr::TransferPhase_t phase);

    // Sends the packet without looking for an answer.
    void SendRawPacket(const iol::Packet_t& packet);

private:
    template <typename Step>
    void TellIfEndedEarly(unsigned short region, Step step);
    void EndEarly(unsigned short region);
    unsigned int ChunkSize(const glo::Optional_t<unsigned int>& packetSize) const;
    void SendFileData(unsigned int size, bin::istream& source, TransferProgress_t& progress,
                      const glo::Optional_t<unsigned int>& packetSize);
    void SendData(unsigned int offset, const std::vector<char>& data);

    iol::Link_t& mLink;
};

}  // namespace ioa

#include "IOA/file_sender.h"

#include <algorithm>
#include <vector>

#include "GLO/exception.h"
#include "IOA/impl/data_packet.h"
#include "IOA/region_packets.h"
#include "IOL/exception.h"

namespace ioa {

namespace {

constexpr win::Duration_t cAnnouncementTimeout = 60000;
constexpr unsigned int cOffsetSize = 4;  // stands before the data in each packet
constexpr unsigned int cUsualChunkSize = 250;
constexpr unsigned int cLeastPacketSize = 6;
// A data packet never reaches across a multiple of this.
constexpr unsigned int cBlockSize = 0x10000;

// Another time-out for as long as this lives.
class LinkTimeout_t {
public:
    LinkTimeout_t(iol::Link_t& link, win::Duration_t timeout) : mLink(link), mOld(link.mTimeout) {
        mLink.mTimeout = timeout;
    }
    ~LinkTimeout_t() { mLink.mTimeout = mOld; }

private:
    iol::Link_t& mLink;
    const win::Duration_t mOld;
};

std::vector<char> ReadChunk(bin::istream& source, unsigned int count) {
    if (source.RemainingSize() < count) {
        throw iol::Abort_t(__FILE__, __LINE__, iol::Abort_t::Cause_t::NoData);
    }
    std::vector<char> chunk(count);
    if (count > 0) {  // an empty region has nothing to read, and reading nothing would fail
        source.BinInput(chunk.data(), count);
    }
    if (source.fail()) {
        throw iol::Abort_t(__FILE__, __LINE__, iol::Abort_t::Cause_t::NoData);
    }
    return chunk;
}

}  // namespace

void FileSender_t::Send(unsigned short region, unsigned int size, bin::istream& source,
                        TransferProgress_t& progress) {
    InitializeSend(region);
    WaitForResponse(region, progress);
    CompleteSend(region, size, source, progress, {}, thr::TransferPhase_t::Data);
}

void FileSender_t::InitializeSend(unsigned short region) {
    const LinkTimeout_t timeout(mLink, cAnnouncementTimeout);
    TellIfEndedEarly(region, [&] { SendRawPacket(RgnStart_t(static_cast<short>(region))); });
}

void FileSender_t::WaitForResponse(unsigned short region, TransferProgress_t& progress) {
    TellIfEndedEarly(region, [&] {
        progress.Phase(thr::TransferPhase_t::WaitForDevice, 0);
        RgnStatus_t status;
        mLink.GetPacket(status, win::gcDurationInfinite);
        if (status.status != 0) {
            throw iol::Abort_t(__FILE__, __LINE__, iol::Abort_t::Cause_t::Refused);
        }
    });
}

void FileSender_t::CompleteSend(unsigned short region, unsigned int size, bin::istream& source,
                                TransferProgress_t& progress,
                                const glo::Optional_t<unsigned int>& packetSize,
                                thr::TransferPhase_t phase) {
    TellIfEndedEarly(region, [&] {
        progress.Phase(phase, size);
        SendFileData(size, source, progress, packetSize);
    });
    SendRawPacket(RgnCmplt_t(static_cast<short>(region)));
}

void FileSender_t::SendRawPacket(const iol::Packet_t& packet) {
    mLink.SendPacket(packet, mLink.mTimeout);
}

template <typename Step>
void FileSender_t::TellIfEndedEarly(unsigned short region, Step step) {
    try {
        step();
    } catch (const glo::Terminate_t&) {
        mLink.mCancelRequested.Clear();
        EndEarly(region);
        throw;
    } catch (const iol::Abort_t&) {
        EndEarly(region);
        throw;
    }
}

// A unit that has heard of a region waits for its end. If it cannot be told, the caller still wants
// to know why the upload ended, not that.
void FileSender_t::EndEarly(unsigned short region) {
    try {
        SendRawPacket(RgnCmplt_t(static_cast<short>(region)));
    } catch (const glo::CommunicationsError_t&) {
    }
}

void FileSender_t::SendFileData(unsigned int size, bin::istream& source,
                                TransferProgress_t& progress,
                                const glo::Optional_t<unsigned int>& packetSize) {
    const unsigned int chunkSize = ChunkSize(packetSize);
    unsigned int offset = 0;
    do {
        const std::vector<char> chunk = ReadChunk(source, std::min(size - offset, chunkSize));
        SendData(offset, chunk);
        offset += static_cast<unsigned int>(chunk.size());
        progress.Completed(offset);
    } while (offset < size);
}

unsigned int FileSender_t::ChunkSize(const glo::Optional_t<unsigned int>& packetSize) const {
    if (mLink.FillsPackets()) {
        return std::min(mLink.MaxPacketSize() - cOffsetSize, cBlockSize) / 2 * 2;
    }
    const bool isUsable = packetSize.IsKnown() && packetSize.GetValue() >= cLeastPacketSize;
    return isUsable ? packetSize.GetValue() - cOffsetSize : cUsualChunkSize;
}

void FileSender_t::SendData(unsigned int offset, const std::vector<char>& data) {
    std::size_t sent = 0;
    do {
        const std::size_t count =
            std::min<std::size_t>(data.size() - sent, cBlockSize - offset % cBlockSize);
        SendDataPacket(mLink, RgnData_t(offset, data.data() + sent, count), RgnStatus_t().Id());
        offset += static_cast<unsigned int>(count);
        sent += count;
    } while (sent < data.size());
}

}  // namespace ioa

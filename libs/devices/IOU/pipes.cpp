/*
 * Moves bytes between the endpoints and the session with transfers that end in callbacks while the
 * device is pumped. Each finished read is added to the packet in progress; a whole packet goes to
 * the session, or starts the bulk pipe if it is a notice, and the next read follows. Errors are
 * not thrown but reported to the session, and the pipe then starts no further transfer.
 */
#include "IOU/impl/pipes.h"

#include <utility>

#include "IOU/impl/debug.h"
#include "IOU/session.h"

namespace iou {

namespace {

constexpr std::size_t cReadSize = 4096;
constexpr std::size_t cLongestPacket = 1 << 20;  // far more than units send
constexpr std::uint16_t cDataAvailable = 2;      // packet id
constexpr std::chrono::milliseconds cDeliveryTime(100);

}  // namespace

InPipe_t::InPipe_t(Session_t& session, plat::usb::Device& device,
                   const plat::usb::Endpoint& endpoint, InPipe_t* dataPipe)
    : mSession(session), mDevice(device), mEndpoint(endpoint), mDataPipe(dataPipe) {}

InPipe_t::~InPipe_t() {
    DebugServer().PrintLine(Name(), " AbortPipe");
}

void InPipe_t::Read() {
    // Counted rather than dropped: the running series may end before the newly announced data, and
    // no other notice would come for them.
    if (mIsReading) {
        ++mSeriesToCome;
        return;
    }
    mIsReading = true;
    // The session's waits can run on to this moment, so an announced packet is heard even with a
    // time-out of 0.
    mExpectedUntil = Clock_t::now() + cDeliveryTime;
    ReadAsync();
}

void InPipe_t::ReadAsync() {
    const auto error = mDevice.StartRead(
        mEndpoint, cReadSize, [this](std::error_code error, std::span<const std::uint8_t> bytes) {
            CompleteRead(error, bytes);
        });
    DebugServer().PrintLine(Name(), " ReadPipeAsync IOResult: ", error.value());
    if (error) {
        mSession.ReportError(error, __FILE__, __LINE__);
    }
}

void InPipe_t::CompleteRead(std::error_code error, std::span<const std::uint8_t> bytes) {
    DebugServer().PrintLine(Name(), " CompleteReadOfSize Bytes: ", bytes.size(),
                            " IOResult: ", error.value());
    // The pipe stays marked as reading, so a later Read only counts and starts nothing on a failed
    // wire.
    if (error) {
        mSession.ReportError(error, __FILE__, __LINE__);
        return;
    }
    mPacket.insert(mPacket.end(), bytes.begin(), bytes.end());
    // Full transfers never end a packet, so without this limit the buffer could grow for ever.
    if (mPacket.size() > cLongestPacket) {
        mSession.ReportError(std::make_error_code(std::errc::message_size), __FILE__, __LINE__);
        return;
    }
    // A short transfer ends a packet. One of exactly 4096 bytes fills the read and needs an empty
    // transfer after it; as mPacket is not empty then, that one ends the packet and not the
    // series.
    const bool isComplete = bytes.size() < cReadSize;
    if (isComplete && mPacket.empty() && IsBulk()) {
        EndSeries();
        return;
    }
    if (isComplete && !mPacket.empty()) {
        TakePacket();
    }
    ReadAsync();
}

void InPipe_t::TakePacket() {
    mExpectedUntil = {};
    // Leaves mPacket empty for the next packet, even if these bytes turn out to be none and are
    // dropped.
    auto packet = MakeUsbPacket(std::exchange(mPacket, {}));
    if (!packet) {
        return;
    }
    // Both layer and id count: id 2 of the application layer is an ordinary packet.
    if (packet->layer != Layer_t::Usb || packet->id != cDataAvailable) {
        mSession.SavePacket(std::move(*packet));
    } else if (IsBulk()) {
        // mDataPipe is null on the bulk pipe, so there is nothing to start.
        DebugServer().PrintLine("Notice on the bulk pipe dropped");
    } else {
        mDataPipe->Read();
    }
}

void InPipe_t::EndSeries() {
    // Must come before Read, which would otherwise only count the series again and start nothing.
    mIsReading = false;
    mExpectedUntil = {};
    if (mSeriesToCome > 0) {
        --mSeriesToCome;
        Read();
    }
}

OutPipe_t::OutPipe_t(Session_t& session, plat::usb::Device& device,
                     const plat::usb::Endpoint& endpoint)
    : mSession(session), mDevice(device), mEndpoint(endpoint) {
    DebugServer().PrintLine("Constructing Out Pipe.");
    DebugServer().PrintLine("Out Pipe Constructed.");
}

OutPipe_t::~OutPipe_t() {
    DebugServer().PrintLine("Out AbortPipe");
    DebugServer().PrintLine("Out Pipe Destructed.");
}

void OutPipe_t::Write(plat::usb::Bytes packet, unsigned int number) {
    // Taken now, because the packet is moved away below.
    const std::size_t count = packet.size();
    const auto error = mDevice.StartWrite(
        mEndpoint, std::move(packet),
        [this, number](std::error_code error, std::span<const std::uint8_t> bytes) {
            CompleteWrite(error, bytes.size(), number);
        });
    DebugServer().PrintLine("Out WriteAsync Bytes: ", count, " IOResult: ", error.value());
    if (error) {
        mSession.ReportError(error, __FILE__, __LINE__);
    }
}

// With endpoint packets of 64 bytes, a write of 128 ends on a full one, so an empty write follows
// under the same number. Its count of 0 ends the chain, and only then does the session hear of it.
// A write of 65 is reported at once.
void OutPipe_t::CompleteWrite(std::error_code error, std::size_t count, unsigned int number) {
    DebugServer().PrintLine("Out CompleteWriteAsyncOfSize Bytes: ", count,
                            " IOReturn: ", error.value());
    if (error) {
        mSession.ReportError(error, __FILE__, __LINE__);
    } else if (count != 0 && count % mEndpoint.packetSize == 0) {
        Write({}, number);  // without it the unit waits for more
    } else {
        mSession.CompleteWrite(number);
    }
}

}  // namespace iou

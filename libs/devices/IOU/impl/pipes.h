#pragma once

#include <chrono>

#include "GLO/smart_ptr.h"
#include "IOL/wait_clock.h"
#include "plat/usb.h"

namespace iou {

class Session_t;

// Takes packets from one endpoint and hands them to the session.
//
// A unit keeps its data until we ask for it. On the interrupt pipe, which reads all the time, it
// says that there is some; then the bulk pipe reads until an empty transfer ends the series.
class InPipe_t : public glo::NonCopyable_t {
public:
    // `dataPipe` is the one that a notice on this pipe is about.
    InPipe_t(Session_t& session, plat::usb::Device& device, const plat::usb::Endpoint& endpoint,
             InPipe_t* dataPipe);
    ~InPipe_t();  // the device ends what still runs when it closes

    using Clock_t = iol::WaitClock_t;

    // Reads until there is no more: the interrupt pipe for ever, the bulk pipe to the end of the
    // series. Called while it reads, it reads another series afterwards.
    void Read();

    // A unit that has just announced a packet should be heard until then, even by those who don't
    // want to wait: it may be the refusal of what is being sent.
    Clock_t::time_point ExpectedUntil() const { return mExpectedUntil; }

private:
    bool IsBulk() const { return mDataPipe == nullptr; }
    const char* Name() const { return IsBulk() ? "Bulk" : "Interrupt"; }
    void ReadAsync();
    void CompleteRead(std::error_code error, std::span<const std::uint8_t> bytes);
    void TakePacket();
    void EndSeries();

    Session_t& mSession;
    plat::usb::Device& mDevice;
    const plat::usb::Endpoint mEndpoint;
    InPipe_t* const mDataPipe;
    plat::usb::Bytes mPacket;  // as far as it has come
    bool mIsReading = false;
    int mSeriesToCome = 0;
    Clock_t::time_point mExpectedUntil;
};

class OutPipe_t : public glo::NonCopyable_t {
public:
    OutPipe_t(Session_t& session, plat::usb::Device& device, const plat::usb::Endpoint& endpoint);
    ~OutPipe_t();

    // Tells the session by the number that all has gone.
    void Write(plat::usb::Bytes packet, unsigned int number);

private:
    void CompleteWrite(std::error_code error, std::size_t count, unsigned int number);

    Session_t& mSession;
    plat::usb::Device& mDevice;
    const plat::usb::Endpoint mEndpoint;
};

}  // namespace iou

/*
 * Waits for packets on top of the frame calls that each kind of link supplies. Both forms of
 * GetPacket fetch frames one by one, drop those with a foreign id and let the packet that fits
 * read its frame. They measure the wait with WaitClock_t, and look at the time between frames, not
 * during one.
 */
#include "IOL/link.h"

#include <algorithm>

#include "GLO/exception.h"
#include "IOL/wait_clock.h"
#include "WIN/debug_server.h"

namespace iol {

namespace {

win::DebugServer_t& Log() {
    // Made at first use and never destroyed, so that it can still be written to while the program
    // ends.
    static auto& log = *new win::DebugServer_t(L"IoLinkDebug.txt", win::DefaultDebugToOn());
    return log;
}

class WaitTimer_t {
public:
    win::Duration_t ElapsedTime() const {
        // Rounds down to whole milliseconds: 20.9 counts as 20, not yet more than a limit of 20.
        return std::chrono::floor<std::chrono::milliseconds>(WaitClock_t::now() - mStart).count();
    }

private:
    const WaitClock_t::time_point mStart = WaitClock_t::now();
};

}  // namespace

void Link_t::SendPacket(const Packet_t& packet, win::Duration_t duration) {
    SendFrameWithTimeout(packet.ProduceFrame(), duration);
}

void Link_t::GetPacket(Packet_t& packet, win::Duration_t duration) {
    const WaitTimer_t timer;
    Log().PrintLine();
    Log().PrintLine("iol::Link_t: Entering Get Packet looking for packet id: ", packet.Id(),
                    ": Timeout = ", duration);
    while (true) {
        Log().PrintLine("iol::Link_t: Start receive frame loop at time: ", timer.ElapsedTime());
        // With a limit of 3000, a foreign frame at 2900 passes this test, and the next call may
        // wait another 3000.
        if (duration != win::gcDurationInfinite && timer.ElapsedTime() > duration) {
            Log().PrintLine("iol::Link_t: Timed out trying to get packet ", timer.ElapsedTime());
            throw glo::Timeout_t(__FILE__, __LINE__);
        }
        Log().PrintLine("iol::Link_t: Start GetFrame with timeout at time ", timer.ElapsedTime());
        const Frame_t frame = GetFrameWithTimeout(duration);
        Log().PrintLine("iol::Link_t: End GetFrame with timeout at time ", timer.ElapsedTime(),
                        " found Frame id: ", frame.Id());
        if (frame.Id() == packet.Id()) {
            Log().PrintLine("iol::Link_t: Found the frame we were looking for start accept frame");
            // The frame is already taken from the link, so if this throws, a new call goes on with
            // the next one.
            packet.AcceptFrame(frame);
            Log().PrintLine("iol::Link_t: End accept frame");
            return;
        }
        Log().PrintLine("iol::Link_t: Wrong frame repeat loop");
    }
}

Link_t::Packets_t::const_iterator Link_t::GetPacket(const Packets_t& packets,
                                                    win::Duration_t duration) {
    // An empty list would fit no frame and, without a limit, might wait forever; a null entry
    // would be dereferenced in the search.
    if (packets.empty() || std::count(packets.begin(), packets.end(), nullptr) > 0) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    const WaitTimer_t timer;
    while (duration == win::gcDurationInfinite || timer.ElapsedTime() <= duration) {
        const Frame_t frame = GetFrameWithTimeout(duration);
        const auto wanted =
            std::find_if(packets.begin(), packets.end(),
                         [&](const Packet_t* packet) { return packet->Id() == frame.Id(); });
        if (wanted != packets.end()) {
            (*wanted)->AcceptFrame(frame);
            // Points into the caller's list, so it is valid no longer than that list.
            return wanted;
        }
    }
    throw glo::Timeout_t(__FILE__, __LINE__);
}

}  // namespace iol

#pragma once

#include <gmock/gmock.h>

#include <algorithm>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

#include "IOX/channel.h"
#include "UDB/database/testing.h"
#include "UDB/testing.h"
#include "support/scripted_link.h"

// For the tests of transfers. Bytes are written as for udb::testing::Bytes().
namespace iox::testing {

using namespace udb::testing;

// "A100 D108"
inline ioa::Protocols_t ProtocolsOf(const std::string& list) {
    ioa::Protocols_t protocols;
    std::istringstream words(list);
    for (ioa::Protocol_t entry; words >> entry.tag >> entry.number;) {
        protocols.entries.push_back(entry);
    }
    return protocols;
}

inline iol::Frame_t Record(unsigned short id, const std::string& listing) {
    return Frame(id, Bytes(listing));
}

// A waypoint on the equator. The class is a byte in hexadecimal; `feature` is the first of the
// extended id.
inline iol::Frame_t D108(unsigned short id, const std::string& name, std::int32_t longitude,
                         const std::string& wireClass = "00", const std::string& feature = "ff") {
    return Frame(id, Bytes(wireClass + "000060 1200 0000 00000000 ffffffff" + feature +
                           "ffffffffffffff 00000000") +
                         BytesOf(FrameOf(id, longitude)) +
                         Bytes("51590469 51590469 0000c842 20202020") + name +
                         Bytes("000000000000"));
}

// Pauses take no time, and a request ends them.
class QuickCancel_t : public thr::CancelRequestedFunctor_t {
public:
    using CancelRequestedFunctor_t::Wait;
    WaitResult_t Wait(win::Duration_t) const override {
        ++pauses;
        return {(*this)() ? thr::WaitReason_t::Cancelled : thr::WaitReason_t::TimePassed, 0};
    }

    mutable int pauses = 0;
};

// A unit that lists these protocols, and takes commands. What it is to say is given beforehand.
class ScriptedUnit_t {
public:
    explicit ScriptedUnit_t(const std::string& protocols, const std::string& commands = "A010") {
        Introduces({Record(255, "6d09 3101 'Model X (Europe) Software Version 3.05'"),
                    ProtocolsOf(commands + " " + protocols).ProduceFrame()});
    }

    // Adds a whole transfer to what the unit will say.
    void Has(unsigned short command, const std::vector<iol::Frame_t>& records) {
        Says(FrameOf(27, static_cast<unsigned short>(records.size())));
        std::ranges::for_each(records, [this](const iol::Frame_t& record) { Says(record); });
        Says(FrameOf(12, command));
    }
    void Says(const iol::Frame_t& frame) { mSaid.push_back(frame); }
    // What the unit says from now on when it is asked who it is.
    void Introduces(const std::vector<iol::Frame_t>& frames) { mScript.Answers(254, frames); }

    // A link to the unit. It says all that it has to say after the handshake.
    glo::AutoPtr<iol::Link_t> NewLink() {
        mScript.Answers(28, std::exchange(mSaid, {}));
        return glo::AutoPtr<iol::Link_t>(new Link_t(*this));
    }

    // A channel to the unit. Each call begins a new session.
    Channel_t& Channel() {
        mLink = NewLink();
        return mChannel.emplace(*mLink);
    }

    // What was sent to the unit after the last handshake.
    std::vector<iol::Frame_t> Received() const {
        const auto last = std::find_if(mScript.sent.rbegin(), mScript.sent.rend(),
                                       [](const iol::Frame_t& frame) { return frame.Id() == 28; });
        return {last.base(), mScript.sent.end()};
    }
    // The ids of the frames that were received, with the number that the framing packets hold:
    // "27=1 35 12=7".
    std::string Heard() const {
        std::string text;
        for (const iol::Frame_t& frame : Received()) {
            text += (text.empty() ? "" : " ") + std::to_string(frame.Id());
            if (frame.Id() == 10 || frame.Id() == 12 || frame.Id() == 27) {
                unsigned short number = 0;
                iol::FrameStream_t in(frame);
                in >> number;
                text += "=" + std::to_string(number);
            }
        }
        return text;
    }
    const std::vector<win::Duration_t>& SendTimeouts() const { return mScript.sendTimeouts; }

    QuickCancel_t cancel;
    std::function<void()> whenSilent = [] {};  // may throw in place of the time-out
    int openLinks = 0;

private:
    class Link_t : public iol::Link_t {
    public:
        explicit Link_t(ScriptedUnit_t& unit)
            : iol::Link_t(unit.cancel, iol::gcDefaultTimeout), mUnit(unit) {
            mUnit.mScript.ForgetAnswers();
            ++mUnit.openLinks;
        }
        ~Link_t() override { --mUnit.openLinks; }

        iol::Frame_t GetFrameWithTimeout(win::Duration_t duration) override {
            try {
                return mUnit.mScript.GetFrameWithTimeout(duration);
            } catch (const glo::Timeout_t&) {
                mUnit.whenSilent();
                throw;
            }
        }
        void SendFrameWithTimeout(const iol::Frame_t& frame, win::Duration_t duration) override {
            mUnit.mScript.SendFrameWithTimeout(frame, duration);
        }
        std::uint32_t MaxPacketSize() const override { return mUnit.mScript.MaxPacketSize(); }

    private:
        ScriptedUnit_t& mUnit;
    };

    ScriptedLink_t mScript;
    std::vector<iol::Frame_t> mSaid;
    glo::AutoPtr<iol::Link_t> mLink;
    std::optional<Channel_t> mChannel;
};

// Does something at one of its steps.
class WatchedProgress_t : public TransferProgress_t {
public:
    void Increment(std::uint32_t count) override {
        if (++steps == watchedStep) {
            atThatStep();
        }
        TransferProgress_t::Increment(count);
    }

    int steps = 0;
    int watchedStep = 0;
    std::function<void()> atThatStep = [] { throw glo::Terminate_t(__FILE__, __LINE__); };
};

}  // namespace iox::testing

#pragma once

#include <chrono>
#include <deque>
#include <fstream>
#include <optional>
#include <string>
#include <vector>

#include "usb_unit/gadget.h"
#include "usb_unit/memory.h"
#include "usb_unit/regions.h"
#include "usb_unit/script.h"

namespace usb_unit {

// The emulated unit itself: takes transfers, does what its script says, and has transfers ready.
// It knows nothing of how they reach the computer, nor of threads.
//
// Its transcript has a line for each transfer and event:
//
//     plugged 2               at this address
//     claimed                 by a program
//     > 20.75 0e00            a packet to the unit
//     > +                     the transfer of length zero behind a packet that filled its endpoint
//     < 20.74 0000            a packet from the unit
//     wrong count: 3 announced, 2 sent
//     wrong closing command: 6, not 7
//     released
//     unplugged
class Unit_t : public Gadget_t {
public:
    static constexpr std::size_t gcPacketSize = 64;  // of each endpoint
    enum class Endpoint_t { Interrupt = 0x81, BulkOut = 0x02, BulkIn = 0x82 };

    Unit_t(Script_t script, const std::string& transcriptPath);

    Bytes_t Descriptors() const override;
    void Tick() override;
    int Address() const override { return mIsPlugged ? mAddress : 0; }
    bool IsFrozen() const override { return Clock_t::now() < mFrozenUntil; }
    void Claimed() override;
    int Take(const Bytes_t& transfer) override;
    std::optional<Outcome_t> Give(unsigned int endpoint, std::size_t size) override;
    void Note(const std::string& event) override;

private:
    using Clock_t = std::chrono::steady_clock;
    struct DueAction_t {
        Clock_t::time_point time;
        Action_t action;
    };

    void Answer(const Bytes_t& packet);
    void AskMemory(const Record_t& packet);
    void Schedule(const std::vector<Action_t>& actions);
    void Do(const Action_t& action);
    void NotePacket(const char* direction, const Bytes_t& packet);
    std::deque<Bytes_t>& Ready(Endpoint_t endpoint) {
        return endpoint == Endpoint_t::Interrupt ? mInterruptTransfers : mBulkTransfers;
    }

    std::vector<Rule_t> mRules;
    Memory_t mMemory;
    Regions_t mRegions;
    bool mHasMemoryAnswered = false;  // since it was last claimed
    std::ofstream mTranscript;
    bool mIsPlugged = false;
    int mAddress = 1;
    Clock_t::time_point mFrozenUntil;
    Bytes_t mPacket;  // the part that has arrived
    std::deque<DueAction_t> mDue;
    std::deque<Bytes_t> mInterruptTransfers;
    std::deque<Bytes_t> mBulkTransfers;
};

}  // namespace usb_unit

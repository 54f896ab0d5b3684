/*
 * Keeps the signals of all events as bits of one word behind one mutex. An event owns a bit from
 * its construction until its last copy is gone. Setting turns bits on and wakes the waiters; a
 * wait clears the bits it asked for and returns them, leaving the others alone.
 */
#include "WIN/event.h"

#include <bit>
#include <chrono>
#include <condition_variable>
#include <limits>
#include <mutex>

#include "GLO/blackbox.h"
#include "WIN/error.h"
#include "base/log.h"

namespace win {

namespace {

// One word that holds the signals of all events. A waiter takes only its own.
class EventWord_t {
public:
    void Set(unsigned int bits) {
        const std::scoped_lock lock(mMutex);
        mBits |= bits;
        // Waiters for different bits share this condition, so waking just one could pick a thread
        // that waits for something else.
        mChanged.notify_all();
    }

    unsigned int Wait(unsigned int bits, int timeOut) {
        std::unique_lock lock(mMutex);
        const auto isSet = [&] { return (mBits & bits) != 0; };
        if (timeOut == std::numeric_limits<int>::max()) {
            mChanged.wait(lock, isSet);
        } else {
            // Widened before the arithmetic, since large time-outs times 1000 don't fit an int. 10
            // gives 10,000 microseconds and -2000 gives 2,000. 0 gives no delay, but the bits are
            // still checked once.
            const auto limit = timeOut > 0 ? std::chrono::microseconds(std::int64_t{timeOut} * 1000)
                                           : std::chrono::microseconds(-std::int64_t{timeOut});
            mChanged.wait_for(lock, limit, isSet);
        }
        // Still under the lock, so of two waiters for the same bit just one gets the signal. After
        // a time-out this is 0.
        const unsigned int taken = mBits & bits;
        mBits &= ~taken;
        return taken;
    }

    // The lowest free bit, 0 when all are in use.
    unsigned int Allocate() {
        const std::scoped_lock lock(mMutex);
        // Without a free bit the shift below would be by 32, which is undefined.
        if (mAllocated == ~0u) {
            return 0;
        }
        // With 1011 in use there are two ones at the low end, so the new bit is 100.
        const unsigned int bit = 1u << std::countr_one(mAllocated);
        mAllocated |= bit;
        return bit;
    }

    void Release(unsigned int bit) {
        const std::scoped_lock lock(mMutex);
        mAllocated &= ~bit;
        mBits &= ~bit;  // or the next event with this bit would be born signalled
    }

private:
    std::mutex mMutex;
    std::condition_variable mChanged;
    unsigned int mBits = 0;
    unsigned int mAllocated = 0;
};

EventWord_t& EventWord() {
    // Never destroyed, so static events can still release their bits at exit.
    static auto& word = *new EventWord_t;
    return word;
}

void WarnUnless(bool isSupported, const char* setting) {
    if (!isSupported) {
        base::system::Log(
            base::system::LogLevel::Warning,
            "WARNING: unsupported " + std::string(setting) + " in win::Event_t's constructor!");
    }
}

}  // namespace

Event_t::EventHandle_t::EventHandle_t() : mBit(EventWord().Allocate()) {
    if (mBit == 0) {
        const std::string warning =
            "WARNING: Ran out of event flags in win::Event_t::EventHandle_t()!";
        base::system::Log(base::system::LogLevel::Warning, warning);
        glo::Blackbox().Add("\n" + warning);
        // The destructor doesn't run after this, so no bit is released.
        throw Error_t(__FILE__, __LINE__);
    }
}

Event_t::EventHandle_t::~EventHandle_t() {
    EventWord().Release(mBit);
}

Event_t::Event_t(int securityAttributes, signed char manualReset, signed char initialState,
                 char* name)
    : mHandle(new EventHandle_t) {
    WarnUnless(securityAttributes == 0, "security attributes");
    WarnUnless(manualReset != 0, "manual reset settings");
    WarnUnless(initialState == 0, "signal state");
    WarnUnless(name == nullptr, "event name");
}

void Event_t::Set() const {
    SetBits(Bit());
}

void Event_t::SetBits(unsigned int bits) const {
    EventWord().Set(bits);
}

void Event_t::Reset() {
    Wait(Bit(), 0);
}

unsigned int Event_t::Wait(unsigned int bits, int timeOut) const {
    return EventWord().Wait(bits, timeOut);
}

bool Event_t::IsSignaled(int /*timeOut*/) const {
    return false;
}

std::vector<bool> Event_t::WaitForMultiple(const std::vector<const Event_t*>& events, int timeOut) {
    base::Assert(!events.empty());
    unsigned int bits = 0;
    for (const Event_t* event : events) {
        bits |= event->Bit();
    }
    // The word is common to all, so any event can wait for the whole list. Every signal found is
    // reset together.
    const unsigned int found = events.front()->Wait(bits, timeOut);
    std::vector<bool> isSet;
    for (const Event_t* event : events) {
        isSet.push_back((found & event->Bit()) != 0);
    }
    return isSet;
}

unsigned int Event_t::Bit() const {
    return mHandle->mBit;
}

}  // namespace win

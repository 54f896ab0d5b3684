#pragma once

#include <vector>

#include "GLO/smart_ptr.h"

namespace win {

// An auto-reset event between threads: `Set` signals it, and a successful wait resets it. At most
// 32 events exist at once; copies are the same event.
//
// Time-outs: above 0 milliseconds, below 0 microseconds, 0 does not wait, the largest int waits for
// ever.
class Event_t {
public:
    // Events are always made unsignalled and without a name, and waits always reset them. Asking
    // for anything else logs a warning.
    Event_t(int securityAttributes, signed char manualReset, signed char initialState, char* name);

    void Set() const;
    void SetBits(unsigned int bits) const;
    void Reset();
    // Waits for any of the bits; gives those that were set, 0 when the time is over.
    unsigned int Wait(unsigned int bits, int timeOut) const;
    // Always returns false and does not change the event; use Wait(). It waits only in some other
    // programs of the maker.
    bool IsSignaled(int timeOut) const;

    // Waits until one of the events is signalled; true for each that was. Ends the process for an
    // empty list.
    static std::vector<bool> WaitForMultiple(const std::vector<const Event_t*>& events,
                                             int timeOut);

    unsigned int Bit() const;

private:
    class EventHandle_t : public glo::ThreadSafeRefCounter_t {
    public:
        EventHandle_t();
        ~EventHandle_t() override;
        const unsigned int mBit;
    };
    glo::SmartPtr_t<EventHandle_t> mHandle;
};

}  // namespace win

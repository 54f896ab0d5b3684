#pragma once

#include <cstdint>
#include <string>

#include "GLO/smart_ptr.h"
#include "WIN/event.h"
#include "WIN/lock.h"
#include "WIN/timer.h"

// How far a long operation has come. Its caller makes the object, the worker reports into it, and
// whoever watches reads from it, each on a thread of its own.
//
//     progress.Phase(thr::TransferPhase_t::Data, blocks.size());
//     for (const Block_t& block : blocks) {
//         Send(block);
//         progress.Increment(1);
//     }
namespace thr {

// Counts the units done, up to the total. Use this class itself where nobody shows the progress.
class Progress_t : public glo::NonCopyable_t {
public:
    Progress_t() = default;
    virtual ~Progress_t() = default;

    virtual void Completed(std::uint32_t count) { Completed(count, true); }
    virtual void Total(std::uint32_t count);
    virtual void Increment(std::uint32_t count);

    // Called after each change, with the lock held: an override tells its watcher and does not wait
    // for it. It may throw glo::Terminate_t to end the operation.
    virtual void Update() const {}

    void Completed(std::uint32_t count, bool update);

    std::uint32_t Completed() const;
    std::uint32_t Total() const;
    double ExactPercentComplete() const;  // 0 when there is nothing to do

    // Hold it to read several numbers consistently. The same thread may enter it again.
    win::CriticalSection_t& Lock() const { return mLock; }

protected:
    Progress_t(std::uint32_t total, std::uint32_t completed);

private:
    mutable win::CriticalSection_t mLock;
    std::uint32_t mCompleted = 0;
    std::uint32_t mTotal = 0;
};

// The text for the time that is left if the rest goes as fast as the part that is done.
std::wstring RemainingTime(win::Duration_t elapsed, double percentComplete);

// An operation of several phases. Each counts from 0 to a total of its own; percentage and
// remaining time are those of the current phase alone.
template <typename PhaseType>
class PhasedProgressBase_t : public Progress_t {
public:
    explicit PhasedProgressBase_t(std::uint32_t total = 0, const PhaseType& phase = PhaseType(),
                                  std::uint32_t completed = 0)
        : Progress_t(total, completed), mPhase(phase) {}

    // Enters a phase. `Update` is called twice: for the new total, then for the new phase.
    virtual void Phase(const PhaseType& phase, std::uint32_t total) {
        const win::SmartCriticalSection_t lock(Lock());
        Completed(0, false);
        Total(total);
        mPhaseTimer.Start();
        mPhaseChanged.Set();
        mPhase = phase;
        Update();
    }

    PhaseType Phase() const {
        const win::SmartCriticalSection_t lock(Lock());
        return mPhase;
    }
    win::Duration_t PhaseElapsedTime() const {
        const win::SmartCriticalSection_t lock(Lock());
        return mPhaseTimer.ElapsedTime();
    }
    std::wstring PhaseRemainingTime() const {
        const win::SmartCriticalSection_t lock(Lock());
        return RemainingTime(mPhaseTimer.ElapsedTime(), ExactPercentComplete());
    }

protected:
    // Signalled whenever a phase is entered, until somebody resets it.
    win::Event_t& PhaseChanged() const { return mPhaseChanged; }

private:
    mutable win::Event_t mPhaseChanged{0, true, false, nullptr};
    PhaseType mPhase;
    win::Timer_t mPhaseTimer;
};

// An operation of several phases that are an enumeration. They may also be given by number.
template <typename PhaseType>
class PhasedProgress_t : public PhasedProgressBase_t<PhaseType> {
public:
    using PhasedProgressBase_t<PhaseType>::PhasedProgressBase_t;
    using PhasedProgressBase_t<PhaseType>::Phase;

    virtual void Phase(int phase, std::uint32_t total) {
        Phase(static_cast<PhaseType>(phase), total);
    }
};

// The phases of a transfer to or from a device. Displays know texts for some of the other numbers.
enum class TransferPhase_t : int {
    Start = 0,
    BuildMap = 1,
    BuildMapIndex = 2,
    BuildTrafficTables = 3,
    WaitForDevice = 4,  // until it accepts a region
    WaypointCategories = 5,
    ProximityWaypoints = 6,
    Waypoints = 7,
    Routes = 8,
    Tracks = 9,
    MapOnVolume = 12,  // copied to a plain volume, or its list of maps read
    Data = 13,         // whatever else is copied
    End = 16,
    Delay = 17,  // a pause that the update file asks for
};

}  // namespace thr

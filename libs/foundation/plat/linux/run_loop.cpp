/*
 * Runs timers and watched descriptors, grouped in named modes, on the thread that calls one of the
 * Run methods. RunDue waits in the epoll set of a mode, then hands each event to RunTimers or
 * RunWatcher. The mutex guards the maps but is released while a task runs, so tasks can use the
 * loop and other threads can add to it. A new timer arms the clock of its mode, which also wakes a
 * thread that is already waiting there.
 */
#include "plat/run_loop.h"

#include <sys/epoll.h>
#include <sys/syscall.h>
#include <sys/timerfd.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <system_error>
#include <utility>
#include <vector>

#include "plat/linux/fs_impl.h"

namespace plat {

namespace {

int Checked(int result, const char* call) {
    if (result < 0) {
        throw std::system_error(errno, std::generic_category(), call);
    }
    return result;
}

// Due time and order of arrival: what is due earlier runs first, and of equals the older.
using Turn = std::pair<RunLoop::Clock::time_point, RunLoop::Id>;

struct Timer {
    RunLoop::Milliseconds interval{0};  // 0 for a timer that runs once
    // Shared, so that a task that stops its own timer is not destroyed while it runs.
    std::shared_ptr<RunLoop::Task> task;
    std::string mode;
};

struct Watcher {
    int descriptor = -1;
    std::shared_ptr<std::function<void(unsigned)>> task;
    std::string mode;
};

// The descriptors of one mode: an epoll set that holds a system timer, armed for the earliest turn,
// and all watched descriptors. So a single descriptor tells that something is due.
struct Mode {
    Mode() {
        epoll_event event{};
        event.events = EPOLLIN;
        // 0 marks the clock among the events; the ids of watchers start at 1.
        event.data.u64 = 0;
        Checked(epoll_ctl(set.Get(), EPOLL_CTL_ADD, clock.Get(), &event), "epoll_ctl");
    }

    // The time is absolute, so a turn that is already past makes the clock fire at once. A due
    // time of 2.5 s becomes 2 s and 500,000,000 ns; without turns, the zeros switch the clock off.
    void Arm() const {
        itimerspec when{};
        if (!turns.empty()) {
            const auto due = std::max(turns.begin()->first.first.time_since_epoch(),
                                      RunLoop::Clock::duration(1));  // 0 would switch it off
            const auto seconds = std::chrono::floor<std::chrono::seconds>(due);
            when.it_value.tv_sec = seconds.count();
            when.it_value.tv_nsec = std::chrono::nanoseconds(due - seconds).count();
        }
        timerfd_settime(clock.Get(), TFD_TIMER_ABSTIME, &when, nullptr);
    }

    const fs::impl::Descriptor set{Checked(epoll_create1(EPOLL_CLOEXEC), "epoll_create1")};
    const fs::impl::Descriptor clock{
        Checked(timerfd_create(CLOCK_MONOTONIC, TFD_NONBLOCK | TFD_CLOEXEC), "timerfd_create")};
    std::map<Turn, RunLoop::Id> turns;
};

}  // namespace

struct RunLoop::Impl {
    std::mutex mutex;
    // RunDue keeps a pointer to a mode after unlocking. That holds since a map does not move its
    // elements and no mode is erased.
    std::map<std::string, Mode> modes;
    std::map<Id, Timer> timers;
    std::map<Id, Watcher> watchers;
    // Counts timers, watchers and turns together, so ids are not reused and a turn can be compared
    // with the moment at which a round began.
    Id last = 0;
    bool stopped = false;

    // The caller holds the mutex.
    void Schedule(Id timer, Clock::time_point due, Mode& mode) {
        mode.turns.emplace(Turn(due, ++last), timer);
        mode.Arm();
    }

    // The next timer that is due and was scheduled before the given turn number; 0 for none.
    Id TakeDue(Mode& mode, Clock::time_point now, Id before) {
        for (auto turn = mode.turns.begin(); turn != mode.turns.end() && turn->first.first <= now;
             ++turn) {
            // With before at 7, turn 9, added by a task of this round, is passed over even if it
            // is due, and turn 6 behind it is taken. So a task that posts itself again cannot keep
            // the round going forever.
            if (turn->first.second <= before) {
                const Id timer = turn->second;
                mode.turns.erase(turn);
                return timer;
            }
        }
        return 0;
    }

    bool RunTimers(Mode& mode, bool onlyOne) {
        std::unique_lock lock(mutex);
        const auto now = Clock::now();
        const Id before = last;  // what the tasks themselves add waits for the next round
        bool ran = false;
        while (const Id id = TakeDue(mode, now, before)) {
            const auto timer = timers.find(id);
            if (timer == timers.end()) {
                continue;  // stopped
            }
            const auto task = timer->second.task;
            lock.unlock();
            // Its destructor locks again at the end of each pass, also on a break or an exception,
            // so that TakeDue and Arm run under the mutex. While the task runs, its timer has no
            // turn, so a task that runs the loop itself is not entered a second time.
            const AfterTask after{*this, mode, id, lock};
            ran = true;
            (*task)();
            if (onlyOne) {
                break;
            }
        }
        // Setting the clock anew also clears its old signal, so nobody needs to read it. If turns
        // are still due, as after onlyOne, it fires again at once.
        mode.Arm();
        return ran;
    }

    // A timer counts as running while its task runs, and is then scheduled again or forgotten.
    struct AfterTask {
        Impl& loop;
        Mode& mode;
        Id id;
        std::unique_lock<std::mutex>& lock;
        ~AfterTask() {
            lock.lock();
            const auto timer = loop.timers.find(id);
            if (timer == loop.timers.end()) {
                // The task has stopped its timer, or another thread has.
                return;
            }
            if (timer->second.interval.count() > 0) {
                // Counted from the end of the task: with 100 ms and a task that takes 30, the runs
                // start 130 ms apart, and none pile up.
                loop.Schedule(id, Clock::now() + timer->second.interval, mode);
            } else {
                loop.timers.erase(timer);
            }
        }
    };

    bool RunDue(Milliseconds limit, const std::string& name, bool onlyOne) {
        Mode* mode = nullptr;
        {
            const std::scoped_lock lock(mutex);
            mode = &modes[name];
        }
        epoll_event events[16];
        const int most = onlyOne ? 1 : std::size(events);
        // A negative number would make epoll wait without end, and a larger one would not fit into
        // an int.
        const auto wait = std::clamp<std::int64_t>(limit.count(), 0, 0x7FFFFFFF);
        const int count = epoll_wait(mode->set.Get(), events, most, static_cast<int>(wait));
        bool ran = false;
        // If a signal interrupts the waiting, count is -1 and the round ends without a task.
        for (int i = 0; i < count; ++i) {
            const Id watcher = events[i].data.u64;
            ran |= watcher == 0 ? RunTimers(*mode, onlyOne) : RunWatcher(watcher, events[i].events);
        }
        return ran;
    }

    bool RunWatcher(Id id, unsigned events) {
        std::shared_ptr<std::function<void(unsigned)>> task;
        {
            const std::scoped_lock lock(mutex);
            const auto watcher = watchers.find(id);
            // An earlier task of the same round may have ended this watch after its event was
            // fetched.
            if (watcher == watchers.end()) {
                return false;
            }
            task = watcher->second.task;
        }
        // epoll reports these even if nobody asked. The task hears that it can read and write, and
        // meets the error when it tries.
        const bool broken = (events & (EPOLLERR | EPOLLHUP)) != 0;
        (*task)((events & EPOLLIN || broken ? gcReadable : 0u) |
                (events & EPOLLOUT || broken ? gcWritable : 0u));
        return true;
    }
};

RunLoop& RunLoop::Main() {
    // Not destroyed at exit, so that destructors of other static objects can still use it.
    static auto& loop = *new RunLoop;
    return loop;
}

RunLoop& RunLoop::Current() {
    if (IsMainThread()) {
        return Main();
    }
    thread_local RunLoop loop;
    return loop;
}

bool RunLoop::IsMainThread() {
    // On Linux, the first thread has the number of the process.
    return syscall(SYS_gettid) == getpid();
}

RunLoop::RunLoop() : mImpl(std::make_unique<Impl>()) {
    // The unnamed mode must exist from the start, as Descriptor looks it up without creating it.
    mImpl->modes.try_emplace({});
}

RunLoop::~RunLoop() = default;

void RunLoop::Post(Task task, const std::string& mode) {
    // Posted tasks of a mode run in the order of their arrival, since later ones have later turns.
    StartTimer(Milliseconds(0), false, std::move(task), mode);
}

RunLoop::Id RunLoop::StartTimer(Milliseconds delay, bool repeats, Task task,
                                const std::string& mode) {
    const std::scoped_lock lock(mImpl->mutex);
    Mode& ofTimer = mImpl->modes[mode];  // first, since a new one may not open
    const Id id = ++mImpl->last;
    // 0 would mean a timer that runs once, so a repeating one gets at least 1 ms. The first delay
    // stays as given.
    const auto interval = repeats ? std::max(delay, Milliseconds(1)) : Milliseconds(0);
    mImpl->timers[id] = {interval, std::make_shared<Task>(std::move(task)), mode};
    mImpl->Schedule(id, Clock::now() + delay, ofTimer);
    return id;
}

bool RunLoop::StopTimer(Id timer) {
    const std::scoped_lock lock(mImpl->mutex);
    const auto stopped = mImpl->timers.find(timer);
    if (stopped == mImpl->timers.end()) {
        return false;
    }
    auto& turns = mImpl->modes[stopped->second.mode].turns;
    // Turns are sorted by time, so all are searched. The clock stays armed; it may fire once for
    // nothing, and RunTimers then sets it anew.
    std::erase_if(turns, [timer](const auto& turn) { return turn.second == timer; });
    mImpl->timers.erase(stopped);
    return true;
}

bool RunLoop::IsTimerRunning(Id timer) const {
    const std::scoped_lock lock(mImpl->mutex);
    return mImpl->timers.contains(timer);
}

RunLoop::Id RunLoop::Watch(int descriptor, unsigned ready, std::function<void(unsigned)> task,
                           const std::string& mode) {
    // Held until the watcher is stored, so that an event that another thread fetches at once waits
    // in RunWatcher and finds it.
    const std::scoped_lock lock(mImpl->mutex);
    const Id id = ++mImpl->last;
    epoll_event event{};
    event.events = (ready & gcReadable ? EPOLLIN : 0u) | (ready & gcWritable ? EPOLLOUT : 0u);
    event.data.u64 = id;
    // If the system refuses, as with a descriptor that this mode already watches, the exception
    // leaves no watcher behind.
    Checked(epoll_ctl(mImpl->modes[mode].set.Get(), EPOLL_CTL_ADD, descriptor, &event),
            "epoll_ctl");
    mImpl->watchers[id] = {descriptor,
                           std::make_shared<std::function<void(unsigned)>>(std::move(task)), mode};
    return id;
}

// To be called before the descriptor is closed, as its number may then belong to another file. An
// unknown id does nothing.
void RunLoop::Unwatch(Id watch) {
    const std::scoped_lock lock(mImpl->mutex);
    const auto watcher = mImpl->watchers.find(watch);
    if (watcher != mImpl->watchers.end()) {
        const auto& [descriptor, task, mode] = watcher->second;
        epoll_ctl(mImpl->modes[mode].set.Get(), EPOLL_CTL_DEL, descriptor, nullptr);
        mImpl->watchers.erase(watcher);
    }
}

bool RunLoop::RunOnce(Milliseconds limit, const std::string& mode) {
    return mImpl->RunDue(limit, mode, false);
}

bool RunLoop::RunNext(Milliseconds limit, const std::string& mode) {
    return mImpl->RunDue(limit, mode, true);
}

void RunLoop::RunFor(Milliseconds time, const std::string& mode) {
    const auto end = Clock::now() + time;
    for (auto now = Clock::now(); now < end; now = Clock::now()) {
        // Rounded up, or the last fraction of a millisecond would become waits of 0 that keep the
        // processor busy.
        RunOnce(std::chrono::ceil<Milliseconds>(end - now), mode);
    }
}

void RunLoop::Run() {
    const auto isStopped = [this] {
        const std::scoped_lock lock(mImpl->mutex);
        // Taken back as it is read, so that the loop can run again later.
        return std::exchange(mImpl->stopped, false);
    };
    while (!isStopped()) {
        RunOnce(Milliseconds(60'000));
    }
}

void RunLoop::Stop() {
    // A posted task wakes a loop that waits; the flag alone could go unnoticed for up to a minute.
    Post([this] {
        const std::scoped_lock lock(mImpl->mutex);
        mImpl->stopped = true;
    });
}

int RunLoop::Descriptor() const {
    const std::scoped_lock lock(mImpl->mutex);
    return mImpl->modes.at({}).set.Get();
}

}  // namespace plat

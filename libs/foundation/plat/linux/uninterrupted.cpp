/*
 * Turns SIGHUP, SIGINT and SIGTERM into calls of a listener on a thread of its own. The handler
 * counts the signal and posts a semaphore; the thread wakes, empties the counters and calls the
 * listener once per count. The counters, the kept signal and the semaphore belong to the whole
 * process.
 */
#include <errno.h>
#include <semaphore.h>
#include <signal.h>

#include <atomic>
#include <map>

#include "plat/process.h"
#include "plat/thread.h"

namespace plat {

namespace {

// A signal handler may do no more than note the request and wake the listener's thread.
std::atomic<int> gKeptSignal = 0;
std::atomic<int> gUnheardEnds = 0;
std::atomic<int> gUnheardHangUps = 0;

sem_t& News() {
    static sem_t news;
    [[maybe_unused]] static const int isReady = sem_init(&news, 0, 0);
    return news;
}

void Keep(int signal) {
    // The interrupted code may be about to read errno, which sem_post can change.
    const int error = errno;
    int none = 0;
    // Only the first signal is kept: after SIGINT and then SIGTERM, SIGINT is raised at the end.
    gKeptSignal.compare_exchange_strong(none, signal);
    ++(signal == SIGHUP ? gUnheardHangUps : gUnheardEnds);
    sem_post(&News());
    errno = error;
}

}  // namespace

struct Uninterrupted::Impl {
    void Replace(int signal, void (*handler)(int));
    void Listen() const;
    void Tell(std::atomic<int>& unheard, Request request) const;

    std::function<void(Request)> listener;
    std::map<int, struct sigaction> before;
    std::atomic<bool> isOver = false;
    std::thread thread;
};

// What the program was started to ignore, by `nohup` for one, stays ignored.
void Uninterrupted::Impl::Replace(int signal, void (*handler)(int)) {
    sigaction(signal, nullptr, &before[signal]);
    if (before[signal].sa_handler != SIG_IGN) {
        struct sigaction action {};
        action.sa_handler = handler;
        action.sa_flags = SA_RESTART;
        sigaction(signal, &action, nullptr);
    }
}

void Uninterrupted::Impl::Listen() const {
    for (bool isLast = false; !isLast;) {
        sem_wait(&News());
        // Read before the counters, so the last round still tells what was counted before the end.
        isLast = isOver;
        Tell(gUnheardHangUps, Request::HangUp);
        Tell(gUnheardEnds, Request::End);
    }
}

void Uninterrupted::Impl::Tell(std::atomic<int>& unheard, Request request) const {
    for (int count = unheard.exchange(0); count > 0; --count) {
        listener(request);
    }
}

Uninterrupted::Uninterrupted(std::function<void(Request)> listener)
    : mImpl(std::make_unique<Impl>()) {
    News();  // made now, not in the handler
    mImpl->listener = std::move(listener);
    mImpl->thread = StartThread([this] { mImpl->Listen(); });
    for (const int signal : {SIGHUP, SIGINT, SIGTERM}) {
        mImpl->Replace(signal, Keep);
    }
    mImpl->Replace(SIGTSTP, SIG_IGN);
}

Uninterrupted::~Uninterrupted() {
    for (const auto& [signal, action] : mImpl->before) {
        sigaction(signal, &action, nullptr);
    }
    // Set before the post; otherwise the thread could wake, find nothing over and sleep again, and
    // the join would wait for ever.
    mImpl->isOver = true;
    sem_post(&News());
    mImpl->thread.join();
    // The earlier handling is back by now, so the signal meets that and not `Keep`.
    if (const int signal = gKeptSignal.exchange(0); signal != 0) {
        raise(signal);
    }
}

}  // namespace plat

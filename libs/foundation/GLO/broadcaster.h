#pragma once

#include <set>

#include "base/except.h"

namespace glo {

// Tells observers what happened. A derived class has one function for each event. It sends the
// event through Notify(); it has no access to the list of observers:
//
//     void Broadcaster_t::wpt_clear() {
//         Notify([](Observer_t& observer) { observer.wpt_clear(); });
//     }
//
// Observers may be attached and detached during a notification; that takes effect with the next
// one. Starting a notification while another runs, or attaching null, ends the process. Observers
// are not owned and there is no lock.
template <typename Observer>
class Broadcaster_t {
public:
    Broadcaster_t() = default;
    virtual ~Broadcaster_t() = default;

    void Attach(Observer* observer) {
        base::Assert(observer != nullptr);
        (mIsNotifying ? mAttachments : mObservers).insert(observer);
    }
    void Detach(Observer* observer) {
        if (mIsNotifying) {
            mDetachments.insert(observer);
        } else {
            mObservers.erase(observer);
        }
    }

    // While notifications are off, nobody is told anything.
    void TurnNotifications(bool on) { mAreNotificationsOn = on; }

protected:
    // Calls the function with each observer. When one throws, the others are not called any more.
    template <typename Function>
    void Notify(Function function) {
        if (!mAreNotificationsOn) {
            return;
        }
        const Notification_t notification(*this);
        for (Observer* observer : mObservers) {
            function(*observer);
        }
    }

private:
    class Notification_t {
    public:
        explicit Notification_t(Broadcaster_t& broadcaster) : mBroadcaster(broadcaster) {
            mBroadcaster.StartNotification();
        }
        ~Notification_t() { mBroadcaster.EndNotification(); }

    private:
        Broadcaster_t& mBroadcaster;
    };

    void StartNotification() {
        base::Assert(!mIsNotifying);
        mIsNotifying = true;
        mAttachments.clear();
        mDetachments.clear();
    }

    // An observer that was attached and detached during the same notification ends up detached.
    void EndNotification() {
        mObservers.insert(mAttachments.begin(), mAttachments.end());
        for (Observer* observer : mDetachments) {
            mObservers.erase(observer);
        }
        mIsNotifying = false;
    }

    bool mIsNotifying = false;
    std::set<Observer*> mObservers;
    std::set<Observer*> mDetachments;
    bool mAreNotificationsOn = true;
    std::set<Observer*> mAttachments;
};

}  // namespace glo

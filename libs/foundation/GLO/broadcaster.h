#pragma once

#include <set>

#include "base/except.h"

namespace glo {

// Tells observers what happened. Each kind of news derives its own:
//
//     void Broadcaster_t::wpt_clear() {
//         Notify([](Observer_t& observer) { observer.wpt_clear(); });
//     }
//
// Observers may come and go while they are being notified: that counts from the next notification
// on. To start one while another runs, or to attach none, ends the process. Observers are not owned
// and there is no lock.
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

    // While they are off, nobody is told anything.
    void TurnNotifications(bool on) { mAreNotificationsOn = on; }
    bool AreNotificationsOn() const { return mAreNotificationsOn; }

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

    // Whoever came and went in one notification is gone.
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

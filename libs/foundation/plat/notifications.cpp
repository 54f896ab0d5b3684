/*
 * Keeps the handlers in a map under rising ids, so that walking through it gives the order in
 * which they were added. The mutex guards the map, but is free while a handler runs, so handlers
 * can call Add, Remove and Post themselves.
 */
#include "plat/notifications.h"

#include <vector>

namespace plat {

Notifications& Notifications::Main() {
    // Never destroyed, so it can still be used while the program's static objects go.
    static auto& notifications = *new Notifications;
    return notifications;
}

Notifications::Id Notifications::Add(const std::string& name, Handler handler) {
    const std::scoped_lock lock(mMutex);
    mHandlers[++mLast] = {name, std::move(handler)};
    return mLast;
}

void Notifications::Remove(Id handler) {
    const std::scoped_lock lock(mMutex);
    mHandlers.erase(handler);
}

// When handler 1 removes 2, the search behind 1 goes on to 3. One that is added meanwhile has a
// higher id, so this call reaches it too.
void Notifications::Post(const std::string& name, const Value& information) {
    Id last = 0;
    for (;;) {  // one at a time, since a handler may remove those behind it
        Handler handler;
        {
            const std::scoped_lock lock(mMutex);
            auto next = mHandlers.upper_bound(last);
            while (next != mHandlers.end() && next->second.name != name) {
                ++next;
            }
            if (next == mHandlers.end()) {
                return;
            }
            last = next->first;
            // The copy stays alive even if the handler removes itself.
            handler = next->second.handler;
        }
        handler(information);
    }
}

}  // namespace plat

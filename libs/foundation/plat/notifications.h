#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <string>

#include "plat/value.h"

namespace plat {

// Tells whoever asked that something of a given name happened. Handlers run at once, on the thread
// that posts, in the order in which they were added; they may add and remove handlers.
class Notifications {
public:
    using Id = std::uint64_t;  // never 0
    using Handler = std::function<void(const Value& information)>;

    static Notifications& Main();

    Id Add(const std::string& name, Handler handler);
    void Remove(Id handler);
    void Post(const std::string& name, const Value& information = {});

private:
    struct Entry {
        std::string name;
        Handler handler;
    };
    std::mutex mMutex;
    std::map<Id, Entry> mHandlers;
    Id mLast = 0;
};

}  // namespace plat

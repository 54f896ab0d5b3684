#pragma once

#include <chrono>
#include <string>

namespace plat {

// Lets one process at a time do something. The lock is an empty file, which is made with its folder
// and stays; or a folder, when the path ends in "/". It is free again when its holder ends, also by
// a crash.
class ProcessLock {
public:
    // Takes the lock if it is free, or becomes free within that time.
    explicit ProcessLock(const std::string& path, std::chrono::milliseconds patience = {});
    ~ProcessLock();
    ProcessLock(const ProcessLock&) = delete;
    ProcessLock& operator=(const ProcessLock&) = delete;

    // Where no lock can be made, IsHeld and IsHeldByAnother are both false: the work then goes on
    // without one.
    bool IsHeld() const { return mIsHeld; }
    bool IsHeldByAnother() const { return mIsHeldByAnother; }

private:
    int mFile = -1;
    bool mIsHeld = false;
    bool mIsHeldByAnother = false;
};

}  // namespace plat

#pragma once

#include <string>

namespace plat {

// Lets one process at a time do something. The lock is an empty file, which is made with its folder
// and stays; or a folder, when the path ends in "/". It is free again when its holder ends, also by
// a crash.
class ProcessLock {
public:
    explicit ProcessLock(const std::string& path);  // takes it if it is free, and never waits
    ~ProcessLock();
    ProcessLock(const ProcessLock&) = delete;
    ProcessLock& operator=(const ProcessLock&) = delete;

    // False also where no lock can be made: the work then goes on without one.
    bool IsHeldByAnother() const { return mIsHeldByAnother; }

private:
    int mFile = -1;
    bool mIsHeldByAnother = false;
};

}  // namespace plat

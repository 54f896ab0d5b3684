/*
 * Holds an exclusive flock on a file, or on a folder if the path ends with a slash, until
 * destruction, and retries while another holds it and patience lasts.
 */
#include "plat/process_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <thread>

#include "plat/fs.h"

namespace plat {

ProcessLock::ProcessLock(const std::string& path, std::chrono::milliseconds patience) {
    fs::CreateFolders(path.substr(0, path.find_last_of('/')), 0700);
    const int mode = path.ends_with('/') ? O_RDONLY | O_DIRECTORY : O_RDWR | O_CREAT;
    // Without O_CLOEXEC, a started program would share the lock and keep it beyond our close.
    mFile = open(path.c_str(), mode | O_CLOEXEC, 0600);
    const auto end = std::chrono::steady_clock::now() + patience;
    for (;;) {
        mIsHeld = mFile >= 0 && flock(mFile, LOCK_EX | LOCK_NB) == 0;
        // errno has a meaning only straight after the failed flock. Other errors end the attempts
        // at once.
        mIsHeldByAnother = mFile >= 0 && !mIsHeld && errno == EWOULDBLOCK;
        if (!mIsHeldByAnother || std::chrono::steady_clock::now() >= end) {
            return;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

ProcessLock::~ProcessLock() {
    if (mFile >= 0) {
        close(mFile);
    }
}

}  // namespace plat

#include "plat/process_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "plat/fs.h"

namespace plat {

ProcessLock::ProcessLock(const std::string& path) {
    fs::CreateFolders(path.substr(0, path.find_last_of('/')), 0700);
    const int mode = path.ends_with('/') ? O_RDONLY | O_DIRECTORY : O_RDWR | O_CREAT;
    mFile = open(path.c_str(), mode | O_CLOEXEC, 0600);
    mIsHeldByAnother = mFile >= 0 && flock(mFile, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
}

ProcessLock::~ProcessLock() {
    if (mFile >= 0) {
        close(mFile);
    }
}

}  // namespace plat

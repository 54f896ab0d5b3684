#include "WIN/files/folder_watcher.h"

#include <chrono>
#include <utility>
#include <vector>

#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

WINFolderWatcher::WINFolderWatcher(WINFolderWatcherProtocol* delegate, const std::wstring& path)
    : mDelegate(delegate),
      mPath(path),
      mTrace(base::file::SystemPath(path)),
      mLoop(plat::RunLoop::Current()),
      mWatcher(plat::fs::Watcher::Make(plat::fs::Watcher::Whose::Everybodys)) {
    addWithFoldersBelow(base::file::SystemPath(path));
    mWatch = mLoop.Watch(mWatcher->Descriptor(), plat::RunLoop::gcReadable,
                         [this](unsigned) { collect(); });
}

void WINFolderWatcher::shutdown() {
    if (mWatch != 0) {
        mLoop.Unwatch(std::exchange(mWatch, 0));
        mLoop.StopTimer(mTimer);
        mWatcher.reset();
    }
}

void WINFolderWatcher::addWithFoldersBelow(const std::string& folder) {
    mWatcher->Add(folder);
    std::vector<std::string> names;
    plat::fs::List(folder, names);
    for (const std::string& name : names) {
        plat::fs::Status status;
        const std::string path = folder + "/" + name;
        if (!plat::fs::GetStatus(path, status, false) && status.kind == plat::fs::Kind::Folder) {
            addWithFoldersBelow(path);
        }
    }
}

void WINFolderWatcher::collect() {
    constexpr std::chrono::milliseconds cLatency(1000);
    mWatcher->Take();
    if (!mLoop.IsTimerRunning(mTimer)) {
        mTimer = mLoop.StartTimer(cLatency, false, [this] { report(); });
    }
}

void WINFolderWatcher::report() {
    const std::string now = mTrace.Path();
    if (now.empty()) {
        return;
    }
    addWithFoldersBelow(now);  // there may be new ones
    if (now == plat::fs::Trace(base::file::SystemPath(mPath)).Path()) {
        mDelegate->folderContentsChanged(*this);
    } else {
        mDelegate->folderMoved(*this, plat::ReadableWide(now));
    }
}

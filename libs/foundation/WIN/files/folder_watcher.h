#pragma once

#include <memory>
#include <string>

#include "plat/run_loop.h"
#include "plat/watch.h"

class WINFolderWatcher;

class WINFolderWatcherProtocol {
public:
    virtual ~WINFolderWatcherProtocol() = default;
    virtual void folderContentsChanged(WINFolderWatcher&) {}
    virtual void folderMoved(WINFolderWatcher&, const std::wstring& /*toLocation*/) {}
};

// Watches a folder and all below it, until `shutdown`. Reports once for what happened within a
// second, on the run loop of the thread that made it. The delegate must live as long as the
// watching goes on, and may end it.
//
// `path` stays what it was. So once the folder has moved, every later change is told as a move.
class WINFolderWatcher {
public:
    WINFolderWatcher(WINFolderWatcherProtocol* delegate, const std::wstring& path);
    ~WINFolderWatcher() { shutdown(); }
    WINFolderWatcher(const WINFolderWatcher&) = delete;
    WINFolderWatcher& operator=(const WINFolderWatcher&) = delete;

    void shutdown();

    const std::wstring& path() const { return mPath; }
    WINFolderWatcherProtocol* delegate() const { return mDelegate; }

private:
    void addWithFoldersBelow(const std::string& folder);
    void collect();
    void report();

    WINFolderWatcherProtocol* mDelegate;
    const std::wstring mPath;
    plat::fs::Trace mTrace;
    plat::RunLoop& mLoop;
    std::unique_ptr<plat::fs::Watcher> mWatcher;
    plat::RunLoop::Id mWatch = 0;
    plat::RunLoop::Id mTimer = 0;
};

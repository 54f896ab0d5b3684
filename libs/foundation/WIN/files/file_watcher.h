#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "plat/run_loop.h"
#include "plat/watch.h"

class WINFileWatcher;

// Receives the changes of watched files.
class WINFileWatcherProtocol {
public:
    virtual ~WINFileWatcherProtocol() = default;
    // The file's content or properties changed, or it is there again after a while.
    virtual void fileModified(WINFileWatcher&, const std::wstring& /*path*/) {}
    virtual void fileRemoved(WINFileWatcher&, const std::wstring& /*path*/) {}
    virtual void fileRenamed(WINFileWatcher&, const std::wstring& /*fromPath*/,
                             const std::wstring& /*toPath*/) {}
    // Another file has come to the path of a watched one.
    virtual void fileAdded(WINFileWatcher&, const std::wstring& /*path*/) {}
};

// Watches files, by their paths, until `shutdown`. Changes of one file in quick succession are
// reported once. The delegate must live as long as the watching goes on, and may end it.
class WINFileWatcher {
public:
    // Reports what happened within a second, on the run loop of the calling thread. On request it
    // leaves out what this process did, if the file system can tell.
    static std::unique_ptr<WINFileWatcher> initFSEventsMonitorWithDelegate(
        WINFileWatcherProtocol* delegate, const std::vector<std::wstring>& paths, bool ignoreSelf);
    // Reports at once, on the main thread. After a renaming it waits a second: many programs save a
    // file by putting a new one in its place, and that is then one change.
    static std::unique_ptr<WINFileWatcher> initGCDEventsMonitorWithDelegate(
        WINFileWatcherProtocol* delegate, const std::vector<std::wstring>& paths);

    ~WINFileWatcher() { shutdown(); }
    WINFileWatcher(const WINFileWatcher&) = delete;
    WINFileWatcher& operator=(const WINFileWatcher&) = delete;

    void shutdown();
    void stopMonitoring() { shutdown(); }

    WINFileWatcherProtocol* delegate() const { return mDelegate; }
    void delegate(WINFileWatcherProtocol* delegate) { mDelegate = delegate; }

private:
    enum class Reports_t { EachSecond, AtOnce };
    struct File_t {
        std::wstring path;
        plat::fs::Trace trace;
        std::vector<plat::fs::Change::Kind> changes;  // not yet reported
        plat::RunLoop::Id timer = 0;
    };

    WINFileWatcher(WINFileWatcherProtocol* delegate, const std::vector<std::wstring>& paths,
                   Reports_t reports, plat::fs::Watcher::Whose whose, plat::RunLoop& loop);
    void collect();
    void report(File_t& file);

    WINFileWatcherProtocol* mDelegate;
    const Reports_t mReports;
    plat::RunLoop& mLoop;
    std::unique_ptr<plat::fs::Watcher> mWatcher;
    plat::RunLoop::Id mWatch = 0;
    std::map<std::string, File_t> mFiles;
};

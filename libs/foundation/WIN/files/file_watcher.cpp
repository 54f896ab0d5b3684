#include "WIN/files/file_watcher.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace {

using Kind = plat::fs::Change::Kind;
using std::chrono::milliseconds;

constexpr milliseconds cLatency(1000);
constexpr milliseconds cOneWrite(50);  // programs write a file in several pieces

}  // namespace

std::unique_ptr<WINFileWatcher> WINFileWatcher::initFSEventsMonitorWithDelegate(
    WINFileWatcherProtocol* delegate, const std::vector<std::wstring>& paths, bool ignoreSelf) {
    using plat::fs::Watcher;
    return std::unique_ptr<WINFileWatcher>(
        new WINFileWatcher(delegate, paths, Reports_t::EachSecond,
                           ignoreSelf ? Watcher::Whose::OfOthers : Watcher::Whose::Everybodys,
                           plat::RunLoop::Current()));
}

std::unique_ptr<WINFileWatcher> WINFileWatcher::initGCDEventsMonitorWithDelegate(
    WINFileWatcherProtocol* delegate, const std::vector<std::wstring>& paths) {
    return std::unique_ptr<WINFileWatcher>(new WINFileWatcher(delegate, paths, Reports_t::AtOnce,
                                                              plat::fs::Watcher::Whose::Everybodys,
                                                              plat::RunLoop::Main()));
}

WINFileWatcher::WINFileWatcher(WINFileWatcherProtocol* delegate,
                               const std::vector<std::wstring>& paths, Reports_t reports,
                               plat::fs::Watcher::Whose whose, plat::RunLoop& loop)
    : mDelegate(delegate),
      mReports(reports),
      mLoop(loop),
      mWatcher(plat::fs::Watcher::Make(whose)) {
    for (const std::wstring& path : paths) {
        const base::file::PathComponents_t parts(path);
        const std::wstring folder = parts.directory.empty() ? L"./" : parts.directory;
        mWatcher->Add(base::file::SystemPath(folder));
        File_t file{path, plat::fs::Trace(base::file::SystemPath(path)), {}, 0};
        mFiles.emplace(base::file::SystemPath(folder + parts.BaseExtension()), std::move(file));
    }
    mWatch = mLoop.Watch(mWatcher->Descriptor(), plat::RunLoop::gcReadable,
                         [this](unsigned) { collect(); });
}

void WINFileWatcher::shutdown() {
    if (mWatch == 0) {
        return;
    }
    mLoop.Unwatch(std::exchange(mWatch, 0));
    for (const auto& [path, file] : mFiles) {
        mLoop.StopTimer(file.timer);
    }
    mFiles.clear();
    mWatcher.reset();
    mDelegate = nullptr;
}

void WINFileWatcher::collect() {
    for (const plat::fs::Change& change : mWatcher->Take()) {
        const auto found = mFiles.find(change.path);
        if (found == mFiles.end()) {
            continue;
        }
        File_t& file = found->second;
        file.changes.push_back(change.kind);
        if (!mLoop.IsTimerRunning(file.timer)) {
            const bool isUrgent = mReports == Reports_t::AtOnce && change.kind != Kind::Moved;
            file.timer = mLoop.StartTimer(isUrgent ? cOneWrite : cLatency, false,
                                          [this, &file] { report(file); });
        }
    }
}

// The delegate may end the watching: nothing of this object is touched after a call to it.
void WINFileWatcher::report(File_t& file) {
    const auto changes = std::exchange(file.changes, {});
    const auto areAll = [&](Kind kind) {
        return std::count(changes.begin(), changes.end(), kind) == std::ssize(changes);
    };
    const std::wstring path = file.path;
    const std::string now = file.trace.Path();
    if (mDelegate == nullptr) {
        return;
    }
    if (!plat::fs::Exists(base::file::SystemPath(path))) {
        if (now.empty()) {
            mDelegate->fileRemoved(*this, path);
        } else {
            mDelegate->fileRenamed(*this, path, plat::ReadableWide(now));
        }
        return;
    }
    file.trace = plat::fs::Trace(base::file::SystemPath(path));
    const bool isBack = file.trace.Path() == now;
    if (areAll(Kind::Moved) && mReports == Reports_t::EachSecond && !isBack) {
        mDelegate->fileAdded(*this, path);
    } else if (!areAll(Kind::Created)) {
        mDelegate->fileModified(*this, path);
    }
}

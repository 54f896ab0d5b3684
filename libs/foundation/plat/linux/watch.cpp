/*
 * Reports changes in watched folders through either of two kernel services, and finds where an
 * opened file or folder stands now. Both watchers work alike: Add registers a folder with the
 * kernel's queue and remembers its path under the key that events will carry, and Take empties the
 * queue and turns that key back into a path. The queues don't block, so Take returns at once, with
 * an empty list when nothing happened; Descriptor gives the queue to whoever wants to wait for it.
 * Trace is independent of them: it holds one descriptor and asks the system for its path.
 */
#include "plat/watch.h"

#include <fcntl.h>
#include <sys/fanotify.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <map>
#include <optional>
#include <utility>

#include "plat/fs.h"
#include "plat/linux/fs_impl.h"

namespace plat::fs {

namespace {

// The system's two services for this write their events one after another into such a buffer.
constexpr std::size_t cBufferSize = 1 << 16;

using impl::Result;

// An event on the watched folder itself has an empty name or ".", and gives the folder unchanged.
// Otherwise "/a" and "b" give "/a/b", while "/" and "b" give "/b".
std::string Joined(const std::string& folder, const char* name) {
    const bool isFolderItself = *name == '\0' || std::strcmp(name, ".") == 0;
    return isFolderItself ? folder : folder + (folder.ends_with('/') ? "" : "/") + name;
}

// Fanotify may merge several changes into one event, so the order here decides: created and
// modified together count as Modified. Without any of these bits, as when the queue overflowed,
// there is no kind, and Take skips the event.
std::optional<Change::Kind> KindOf(bool modified, bool created, bool removed, bool moved) {
    return modified  ? std::optional(Change::Kind::Modified)
           : created ? std::optional(Change::Kind::Created)
           : removed ? std::optional(Change::Kind::Removed)
           : moved   ? std::optional(Change::Kind::Moved)
                     : std::nullopt;
}

class Inotify : public Watcher {
public:
    std::error_code Add(const std::string& folder) override {
        const int watch = inotify_add_watch(
            mQueue.Get(), folder.c_str(),
            IN_MODIFY | IN_ATTRIB | IN_CREATE | IN_DELETE | IN_MOVE | IN_MOVE_SELF | IN_ONLYDIR);
        if (watch >= 0) {
            // A folder that is watched already gets the same number again, so the later path
            // replaces the earlier one.
            mFolders[watch] = folder;
        }
        return Result(watch);
    }

    int Descriptor() const override { return mQueue.Get(); }

    std::vector<Change> Take() override {
        std::vector<Change> changes;
        alignas(inotify_event) char buffer[cBufferSize];
        // Reads until the queue is empty: then read fails instead of waiting, and the loop ends.
        // The kernel hands out whole events only, so none is split between two rounds.
        for (ssize_t size; (size = read(mQueue.Get(), buffer, sizeof buffer)) > 0;) {
            for (const char* next = buffer; next < buffer + size;) {
                const auto& event = *reinterpret_cast<const inotify_event*>(next);
                // Events differ in length: `len` counts the name with its padding of zeros, and is
                // 0 when there is no name. `event` still refers to the place before the step.
                next += sizeof event + event.len;
                const auto kind =
                    KindOf(event.mask & (IN_MODIFY | IN_ATTRIB), event.mask & IN_CREATE,
                           event.mask & IN_DELETE, event.mask & (IN_MOVE | IN_MOVE_SELF));
                if (kind) {
                    changes.push_back(
                        {*kind, Joined(mFolders[event.wd], event.len == 0 ? "" : event.name)});
                }
            }
        }
        return changes;
    }

private:
    const impl::Descriptor mQueue{inotify_init1(IN_NONBLOCK | IN_CLOEXEC)};
    std::map<int, std::string> mFolders;
};

// This service tells who did it, but to users only whether it was their own process. It names
// folders by the handles that the file system has for them; not all have some.
class Fanotify : public Watcher {
public:
    bool IsReady() const { return mQueue.Get() >= 0; }

    std::error_code Add(const std::string& folder) override {
        alignas(file_handle) char space[sizeof(file_handle) + MAX_HANDLE_SZ];
        auto& handle = *reinterpret_cast<file_handle*>(space);
        // Tells the kernel how much room there is. The call puts the handle's true length in its
        // place, and Key relies on that.
        handle.handle_bytes = MAX_HANDLE_SZ;
        int mount = 0;
        if (name_to_handle_at(AT_FDCWD, folder.c_str(), &handle, &mount, 0) < 0) {
            return Result(-1);
        }
        mFolders[Key(handle)] = folder;
        // FAN_EVENT_ON_CHILD asks for changes to the files inside the folder, and FAN_ONDIR for
        // events about subfolders; without them these would go unreported.
        return Result(fanotify_mark(mQueue.Get(), FAN_MARK_ADD | FAN_MARK_ONLYDIR,
                                    FAN_MODIFY | FAN_ATTRIB | FAN_CREATE | FAN_DELETE | FAN_MOVE |
                                        FAN_MOVE_SELF | FAN_EVENT_ON_CHILD | FAN_ONDIR,
                                    AT_FDCWD, folder.c_str()));
    }

    int Descriptor() const override { return mQueue.Get(); }

    std::vector<Change> Take() override {
        std::vector<Change> changes;
        alignas(fanotify_event_metadata) char buffer[cBufferSize];
        for (ssize_t size; (size = read(mQueue.Get(), buffer, sizeof buffer)) > 0;) {
            auto* event = reinterpret_cast<const fanotify_event_metadata*>(buffer);
            // FAN_EVENT_NEXT also takes the event's length off `size`, so the loop ends when no
            // whole event is left. As the queue reports handles, its events bring no open files
            // that would have to be closed.
            for (; FAN_EVENT_OK(event, size); event = FAN_EVENT_NEXT(event, size)) {
                const auto kind =
                    KindOf(event->mask & (FAN_MODIFY | FAN_ATTRIB), event->mask & FAN_CREATE,
                           event->mask & FAN_DELETE, event->mask & (FAN_MOVE | FAN_MOVE_SELF));
                // To an ordinary user the kernel gives 0 for the processes of others, which
                // differs from our number as well.
                if (kind && event->pid != getpid()) {
                    changes.push_back({*kind, PathOf(*event)});
                }
            }
        }
        return changes;
    }

private:
    static std::string Key(const file_handle& handle) {
        return std::string(reinterpret_cast<const char*>(handle.f_handle), handle.handle_bytes);
    }

    // Behind the event stands the folder's handle, and behind that the name of the entry.
    std::string PathOf(const fanotify_event_metadata& event) {
        const auto* folder = reinterpret_cast<const fanotify_event_info_fid*>(&event + 1);
        const auto* handle = reinterpret_cast<const file_handle*>(folder->handle);
        const auto* name = reinterpret_cast<const char*>(handle->f_handle) + handle->handle_bytes;
        return Joined(mFolders[Key(*handle)], name);
    }

    const impl::Descriptor mQueue{
        fanotify_init(FAN_CLASS_NOTIF | FAN_REPORT_DFID_NAME | FAN_NONBLOCK | FAN_CLOEXEC, 0)};
    std::map<std::string, std::string> mFolders;
};

}  // namespace

// Fanotify may be missing or refused. Inotify then steps in, and as it can't tell who made a
// change, Take reports those of this process too.
std::unique_ptr<Watcher> Watcher::Make(Whose whose) {
    if (whose == Whose::OfOthers) {
        if (auto watcher = std::make_unique<Fanotify>(); watcher->IsReady()) {
            return watcher;
        }
    }
    return std::make_unique<Inotify>();
}

Trace::Trace(const std::string& path) : mDescriptor(open(path.c_str(), O_PATH | O_CLOEXEC)) {}

Trace::~Trace() {
    if (mDescriptor >= 0) {
        close(mDescriptor);
    }
}

// The -1 keeps the destructor of the emptied object from closing the descriptor that moved here.
Trace::Trace(Trace&& other) noexcept : mDescriptor(std::exchange(other.mDescriptor, -1)) {}

// The old descriptor goes to `other`, whose destructor closes it. Assigning an object to itself
// changes nothing.
Trace& Trace::operator=(Trace&& other) noexcept {
    std::swap(mDescriptor, other.mDescriptor);
    return *this;
}

// The system still names one that was removed, with a remark behind the name. So the path counts
// only when it leads back.
std::string Trace::Path() const {
    // After a failed open the number is -1, for which there is no link, so the path comes out
    // empty.
    const std::string link = "/proc/self/fd/" + std::to_string(mDescriptor);
    std::error_code error;
    const std::string path = std::filesystem::read_symlink(link, error).string();
    Status own, there;
    // Device and inode together tell whether it is the same file: a new one under the old name
    // doesn't count. They are compared only when both statuses could be read.
    const bool leadsBack = !error && !GetStatus(link, own) && !GetStatus(path, there) &&
                           own.device == there.device && own.inode == there.inode;
    return leadsBack ? path : std::string();
}

}  // namespace plat::fs

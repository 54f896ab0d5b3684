#include "plat/defaults.h"

#include <fcntl.h>
#include <sys/file.h>

#include "plat/bundle.h"
#include "plat/fs.h"
#include "plat/linux/fs_impl.h"
#include "plat/property_list.h"

namespace plat {

namespace {

std::string ParentFolder(const std::string& path) {
    return path.substr(0, path.find_last_of('/'));
}

// Keeps other processes from changing settings in the same folder at the same time.
class FolderLock {
public:
    explicit FolderLock(const std::string& folder)
        : mFolder(folder, O_RDONLY | O_DIRECTORY), mIsHeld(flock(mFolder.Get(), LOCK_EX) == 0) {}

    bool IsHeld() const { return mIsHeld; }  // a file system without locks is used without

private:
    fs::impl::Descriptor mFolder;  // closing it ends the lock
    bool mIsHeld;
};

// Nothing for what is no property list of named values.
std::optional<Value::Dictionary> EntriesIn(const std::string& content) {
    auto list = ReadPropertyList(content);
    auto* const entries = list ? list->As<Value::Dictionary>() : nullptr;
    return entries == nullptr ? std::nullopt : std::optional(std::move(*entries));
}

// A missing file holds no entries. Neither does one that is no property list, but it is kept aside:
// the next write would end whatever can still be saved of it.
std::error_code ReadEntries(const std::string& path, Value::Dictionary& entries) {
    std::string content;
    if (const auto error = fs::ReadFile(path, content)) {
        return error == std::errc::no_such_file_or_directory ? std::error_code() : error;
    }
    if (auto stored = EntriesIn(content)) {
        entries = std::move(*stored);
        return {};
    }
    return content.empty() ? std::error_code() : fs::Replace(path, path + ".damaged");
}

}  // namespace

Defaults& Defaults::Of(const std::string& identifier) {
    static auto& mutex = *new std::mutex;
    static auto& all = *new std::map<std::string, Defaults>;
    const std::string path = fs::Folder(fs::Place::Configuration) + "/" + identifier + ".plist";
    const std::scoped_lock lock(mutex);
    return all.try_emplace(identifier, path).first->second;
}

Defaults& Defaults::Standard() {
    static Defaults& defaults = Of(Bundle::Main().Identifier());
    return defaults;
}

Defaults::Defaults(std::string path) : mPath(std::move(path)) {
    std::string content;
    if (!fs::ReadFile(mPath, content)) {
        mEntries = EntriesIn(content).value_or(Value::Dictionary());
    }
}

std::optional<Value> Defaults::Get(const std::string& name) const {
    const std::scoped_lock lock(mMutex);
    const auto entry = mEntries.find(name);
    return entry == mEntries.end() ? std::nullopt : std::optional(entry->second);
}

std::error_code Defaults::Set(const std::string& name, std::optional<Value> value) {
    const auto change = [&](Value::Dictionary& entries) {
        if (value) {
            entries[name] = *value;
        } else {
            entries.erase(name);
        }
    };
    const std::scoped_lock lock(mMutex);
    change(mEntries);
    if (const auto error = fs::CreateFolders(ParentFolder(mPath), 0700)) {
        return error;
    }
    const FolderLock others(ParentFolder(mPath));
    Value::Dictionary entries;
    if (const auto error = ReadEntries(mPath, entries)) {
        return error;
    }
    change(entries);
    const std::string suffix = others.IsHeld() ? ".new" : "";
    if (const auto error = fs::WriteFile(mPath, WritePropertyList(entries), 0600, suffix)) {
        return error;
    }
    mEntries = std::move(entries);
    return {};
}

}  // namespace plat

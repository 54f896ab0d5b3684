#include "plat/defaults.h"

#include <limits.h>
#include <unistd.h>

#include <utility>

#include "plat/bundle.h"
#include "plat/fs.h"
#include "plat/process_lock.h"
#include "plat/property_list.h"

namespace plat {

namespace {

std::string ParentFolder(const std::string& path) {
    return path.substr(0, path.find_last_of('/'));
}

// Nothing for what is no property list of named values.
std::optional<Value::Dictionary> EntriesIn(const std::string& content) {
    auto list = ReadPropertyList(content);
    auto* const entries = list ? list->As<Value::Dictionary>() : nullptr;
    return entries == nullptr ? std::nullopt : std::optional(std::move(*entries));
}

// Leaves the entries as they are when the file is missing or no property list: it is then made anew
// from them. What is no property list is kept aside, for whatever can still be saved of it.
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

std::string MachineName() {
    char name[HOST_NAME_MAX + 1] = "";
    gethostname(name, sizeof name - 1);
    return name;
}

bool Contains(const Value& tree, const Changes::Path& path) {
    const Value* reached = &tree;
    for (const std::string& name : path) {
        reached = reached == nullptr ? nullptr : reached->Find(name);
    }
    return reached != nullptr;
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
    const std::error_code error = fs::ReadFile(mPath, content);
    if (fs::IsShortage(error)) {  // taken for empty, the next change would end all that it holds
        throw std::system_error(error, mPath);
    }
    if (!error) {
        mEntries = EntriesIn(content).value_or(Value::Dictionary());
    }
}

std::optional<Value> Defaults::Get(const std::string& name) const {
    const std::scoped_lock lock(mMutex);
    const auto entry = mEntries.find(name);
    return entry == mEntries.end() ? std::nullopt : std::optional(entry->second);
}

std::error_code Defaults::Set(const std::string& name, std::optional<Value> value) {
    Change(value ? Changes::Set({name}, std::move(*value)) : Changes::Remove({name}));
    return Store();
}

void Defaults::Change(const Changes& changes) {
    const std::scoped_lock lock(mMutex);
    changes.MakeIn(mEntries);
    mUnstored.Add(changes);
}

std::error_code Defaults::Store(std::chrono::milliseconds patience) {
    return StoreWith({}, patience);
}

int Defaults::AddNumbered(const Changes::Path& place, int first) {
    int number = first;
    const Step takeNumber = [&](Value::Dictionary& entries) {
        Changes::Path path = place;
        path.push_back(std::to_string(number));
        while (Contains(entries, path)) {
            path.back() = std::to_string(++number);
        }
        Changes::Set(path, Value::Dictionary()).MakeIn(entries);
    };
    StoreWith(takeNumber, std::chrono::seconds(1));
    return number;
}

void Defaults::Reload() {
    const std::scoped_lock oneAtATime(mWriting);
    std::string content;
    auto entries = fs::ReadFile(mPath, content) ? std::nullopt : EntriesIn(content);
    if (entries) {
        const std::scoped_lock lock(mMutex);
        mUnstored.MakeIn(*entries);
        mEntries = std::move(*entries);
    }
}

std::error_code Defaults::StoreWith(const Step& lastStep, std::chrono::milliseconds patience) {
    const std::scoped_lock oneAtATime(mWriting);
    Changes changes;
    Value::Dictionary entries;
    {
        const std::scoped_lock lock(mMutex);
        changes = std::exchange(mUnstored, {});
        entries = mEntries;
    }
    if (changes.IsEmpty() && !lastStep) {
        return {};
    }
    const auto error = Write(changes, lastStep, patience, entries);
    const std::scoped_lock lock(mMutex);
    if (error) {
        changes.Add(mUnstored);
        mUnstored = std::move(changes);
    } else {
        mUnstored.MakeIn(entries);
        mEntries = std::move(entries);
    }
    return error;
}

// The entries come as this process knows them, and leave as they are in the file.
std::error_code Defaults::Write(const Changes& changes, const Step& lastStep,
                                std::chrono::milliseconds patience,
                                Value::Dictionary& entries) const {
    if (const auto error = fs::CreateFolders(ParentFolder(mPath), 0700)) {
        return error;
    }
    const ProcessLock others(fs::AfterLinks(mPath) + ".lock", patience);
    if (others.IsHeldByAnother()) {
        return make_error_code(std::errc::device_or_resource_busy);
    }
    if (const auto error = ReadEntries(mPath, entries)) {
        return error;
    }
    changes.MakeIn(entries);
    if (lastStep) {
        lastStep(entries);
    }
    // Without a lock, another process may write its own second file at the same time. So may
    // another machine, since the locks of some network folders hold for one machine only.
    const std::string suffix = others.IsHeld() ? "." + MachineName() + ".new" : "";
    return fs::WriteFile(mPath, WritePropertyList(entries), 0600, suffix);
}

}  // namespace plat

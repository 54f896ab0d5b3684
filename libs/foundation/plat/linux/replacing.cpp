// Writing a file as a whole: beside the old one first, and then in its place.
#include <fcntl.h>
#include <stdio.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <map>
#include <mutex>
#include <random>
#include <regex>
#include <string_view>
#include <vector>

#include "plat/fs.h"
#include "plat/linux/fs_impl.h"

namespace plat::fs {

using namespace impl;

namespace {

std::string FolderOf(const std::string& path) {
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    return folder.empty() ? "./" : folder;
}

bool IsOld(const Status& file) {
    using namespace std::chrono;
    const duration<double> now = system_clock::now().time_since_epoch();
    return now.count() - file.modified > 24 * 60 * 60;
}

// Folders with many files, in which thousands may be saved in a row: listing them each time would
// cost more than the saves.
class LargeFolders {
public:
    bool IsResting(const std::string& folder) {
        const std::scoped_lock lock(mMutex);
        const auto found = mRestUntil.find(folder);
        return found != mRestUntil.end() && Clock::now() < found->second;
    }
    void Rest(const std::string& folder) {
        const std::scoped_lock lock(mMutex);
        mRestUntil[folder] = Clock::now() + std::chrono::minutes(1);
    }

private:
    using Clock = std::chrono::steady_clock;
    std::mutex mMutex;
    std::map<std::string, Clock::time_point> mRestUntil;
};

void RemoveOldHalfWrittenIn(const std::string& folder) {
    static auto& large = *new LargeFolders;
    std::vector<std::string> names;
    if (large.IsResting(folder) || List(folder, names)) {
        return;
    }
    if (names.size() > 500) {
        large.Rest(folder);
    }
    for (const std::string& name : names) {
        Status status;
        if (IsHalfWritten(name) && !GetStatus(folder + name, status, false) && IsOld(status)) {
            unlink((folder + name).c_str());  // leaves folders alone
        }
    }
}

}  // namespace

namespace impl {

// The number of the process alone would not do: in containers, several may have the same.
std::string FreeHiddenName(const std::string& path, std::string_view ending) {
    static std::atomic<unsigned> counter = std::random_device()();
    const std::string start = FolderOf(path) + "." + std::to_string(getpid()) + "-";
    std::string name;
    do {
        name = start + std::to_string(++counter);
        name += ending;
    } while (ExistsAtAll(name));
    return name;
}

}  // namespace impl

std::string FreeNameBeside(const std::string& path) {
    RemoveOldHalfWrittenIn(FolderOf(path));
    return FreeHiddenName(path, ".new");
}

void RemoveOldHalfWritten(const std::string& tree) {
    const std::string folder = WithoutTrailingSlash(tree) + "/";
    RemoveOldHalfWrittenIn(folder);
    std::vector<std::string> names;
    List(folder, names);
    for (const std::string& name : names) {
        Status status;
        if (!GetStatus(folder + name, status, false) && status.kind == Kind::Folder) {
            RemoveOldHalfWritten(folder + name);
        }
    }
}

bool IsHalfWritten(const std::string& name) {
    static const auto& form = *new std::regex("\\.[0-9]+-[0-9]+\\.new");
    return std::regex_match(name, form);
}

// A link may lead to a file that is not there, such as one on a stick that was pulled out.
std::string AfterLinks(const std::string& path) {
    std::error_code error;
    const auto real = std::filesystem::canonical(path, error);
    if (!error) {
        return real.string();
    }
    const bool isMissing = error == std::errc::no_such_file_or_directory;
    const auto next = std::filesystem::read_symlink(path, error);
    return isMissing && !error ? AfterLinks(std::filesystem::path(path).parent_path() / next)
                               : path;
}

std::error_code CreateBeside(const std::string& target, unsigned mode, const std::string& suffix,
                             std::string& beside) {
    if (target.empty()) {
        return make_error_code(std::errc::no_such_file_or_directory);
    }
    Status old;
    const bool isNew = static_cast<bool>(GetStatus(target, old));
    if (!isNew && old.kind == Kind::Other) {  // no file may take the place of a pipe or a device
        beside = target;
        return {};
    }
    if (!isNew && old.kind == Kind::Folder) {
        return make_error_code(std::errc::is_a_directory);
    }
    if (!isNew && IsLocked(old)) {  // putting another in its place would get round that
        return make_error_code(std::errc::permission_denied);
    }
    std::string name = FreeNameBeside(target);
    if (!suffix.empty()) {
        name = target + suffix;
        unlink(name.c_str());
    }
    const Descriptor file(name, O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW, isNew ? mode : 0600);
    if (!file) {
        return LastError();
    }
    const std::string neighbour = isNew ? FolderOf(target) : target;
    if (!isNew || IsForAnotherUser(neighbour)) {
        CopyOwner(neighbour, file.Get());
    }
    if (!isNew) {
        (void)fchmod(file.Get(), old.mode);  // some file systems keep none; that fails nothing
    }
    beside = name;
    return {};
}

std::error_code WriteFile(const std::string& path, std::string_view content, unsigned mode,
                          const std::string& suffix) {
    const std::string target = AfterLinks(path);
    std::string beside;
    if (const auto error = CreateBeside(target, mode, suffix, beside)) {
        return error;
    }
    const bool isBeside = beside != target;
    Descriptor file(beside, isBeside ? O_WRONLY | O_NOFOLLOW : O_WRONLY);
    auto error = file ? WriteAll(file.Get(), content) : LastError();
    if (!error && isBeside) {
        CopyAttributes(target, beside);
        error = Result(fsync(file.Get()));
    }
    const auto closed = file.Close();
    error = error ? error : closed;
    if (!error && isBeside) {
        error = Result(rename(beside.c_str(), target.c_str()));
    }
    if (error && isBeside) {
        unlink(beside.c_str());
    }
    return error;
}

}  // namespace plat::fs

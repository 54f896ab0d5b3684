// Where the system keeps the files of a user and of the machine.
#include <pwd.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <sstream>
#include <vector>

#include "plat/fs.h"
#include "plat/linux/fs_impl.h"

namespace plat::fs {

using namespace impl;

namespace {

std::string FromEnvironment(const char* name, const std::string& otherwise) {
    const char* value = getenv(name);
    return value != nullptr && *value == '/' ? WithoutTrailingSlash(value) : otherwise;
}

std::string AccountFolder() {
    passwd account;
    passwd* found = nullptr;
    std::vector<char> texts(1 << 14);
    getpwuid_r(getuid(), &account, texts.data(), texts.size(), &found);
    return found == nullptr ? "" : WithoutTrailingSlash(found->pw_dir);
}

std::string HomeFolder() {
    const std::string home = FromEnvironment("HOME", AccountFolder());
    return home.empty() ? "/" : home;
}

// The desktop keeps the names of the user's folders as lines like XDG_DOCUMENTS_DIR="$HOME/Papers".
std::string DocumentsFolder() {
    const std::string home = HomeFolder();
    std::string lines;
    ReadFile(Folder(Place::Configuration) + "/user-dirs.dirs", lines);
    constexpr std::string_view cName = "XDG_DOCUMENTS_DIR=\"";
    const auto start = ("\n" + lines).find("\n" + std::string(cName));
    if (start == std::string::npos) {
        return home + "/Documents";
    }
    std::string value = lines.substr(start + cName.size());
    value = value.substr(0, value.find('"'));
    if (value.starts_with("$HOME/")) {
        value = home + value.substr(5);
    }
    return value.starts_with('/') ? WithoutTrailingSlash(value) : home + "/Documents";
}

// The system's folder for temporary files is open to everybody, and ours must not be: others could
// put links in the place of files that we are about to write.
std::string TemporaryFolder() {
    const std::string shared = FromEnvironment("TMPDIR", "/tmp");
    std::string own = shared + "/brelko-" + std::to_string(getuid());
    mkdir(own.c_str(), 0700);
    struct stat status;
    if (lstat(own.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == getuid() &&
        (status.st_mode & 077) == 0) {
        return own;
    }
    static const std::string fresh = [&] {  // somebody else has taken that name
        std::string path = own + "-XXXXXX";
        return mkdtemp(path.data()) == nullptr ? shared : path;
    }();
    return fresh;
}

std::string ProgramFolder() {
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    return error ? "/" : program.parent_path().string();
}

}  // namespace

std::string Folder(Place place) {
    switch (place) {
        case Place::Home:
            return HomeFolder();
        case Place::Account:
            return AccountFolder();
        case Place::Configuration:
            return FromEnvironment("XDG_CONFIG_HOME", HomeFolder() + "/.config");
        case Place::Cache:
            return FromEnvironment("XDG_CACHE_HOME", HomeFolder() + "/.cache");
        case Place::Data:
            return FromEnvironment("XDG_DATA_HOME", HomeFolder() + "/.local/share");
        case Place::SharedData:
            return "/usr/local/share";
        case Place::Documents:
            return DocumentsFolder();
        case Place::Temporary:
            return TemporaryFolder();
        case Place::Program:
            return ProgramFolder();
    }
    return "/";
}

std::string MachineFile(const std::string& name) {
    std::istringstream folders(FromEnvironment("XDG_CONFIG_DIRS", "/etc/xdg"));
    std::string path;
    for (std::string folder; std::getline(folders, folder, ':');) {
        path = folder + "/" + name;
        if (Exists(path)) {
            return path;
        }
    }
    // A program that was installed elsewhere than the system's own ones has brought a file along.
    const std::filesystem::path program = ProgramFolder();
    const std::string own = program.parent_path() / "etc/xdg" / name;
    return Exists(own) ? own : path;
}

}  // namespace plat::fs

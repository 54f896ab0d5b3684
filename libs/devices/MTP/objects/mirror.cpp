#include "MTP/objects/mirror.h"

#include <memory>

#include "FIL/file.h"
#include "GLO/text.h"
#include "MTP/objects/object.h"
#include "WIN/files/folders.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/process_lock.h"
#include "plat/utf8.h"

namespace mtp {

namespace {

constexpr std::size_t cLongestName = 255;  // bytes
// Characters of a shortened name. Even at four bytes each, they leave room for the mark.
constexpr std::size_t cKeptOfBase = 48;
constexpr std::size_t cKeptOfExtension = 8;

// Leaves the folder itself, which another program may be about to lock.
void Empty(const std::string& folder) {
    std::vector<std::string> names;
    plat::fs::List(folder, names);
    for (const std::string& name : names) {
        plat::fs::RemoveAll(folder + name);
    }
}

// The first folder below the parent that no running program has. It is ours until this process
// ends. What dead ones left in theirs goes.
class OwnFolder_t {
public:
    explicit OwnFolder_t(const std::string& parent) {
        for (int number = 1;; ++number) {
            const std::string path = parent + std::to_string(number) + "/";
            if (mLock && !plat::fs::IsFolder(path)) {
                return;
            }
            auto lock = std::make_unique<const plat::ProcessLock>(path);
            if (lock->IsHeld()) {
                Empty(path);
            }
            if (!mLock && !lock->IsHeldByAnother()) {
                mPath = plat::ReadableWide(path);
                mLock = std::move(lock);
            }
        }
    }
    const std::wstring& Path() const { return mPath; }

private:
    std::wstring mPath;
    std::unique_ptr<const plat::ProcessLock> mLock;
};

}  // namespace

const std::wstring& MirrorRoot() {
    static const auto& folder =
        *new OwnFolder_t(base::file::SystemPath(win::AppTempPath() + L"Mirrors/"));
    return folder.Path();
}

std::wstring MirrorName(const std::wstring& name) {
    const std::wstring safe = base::file::SafeComponent(name);
    if (safe == name && base::file::SystemPath(name).size() <= cLongestName) {
        return name;
    }
    const base::file::PathComponents_t parts(safe);
    return parts.base.substr(0, cKeptOfBase) + L"~" +
           std::to_wstring(std::hash<std::wstring>()(name)) +
           parts.extension.substr(0, cKeptOfExtension);
}

std::wstring MirrorPath(const std::wstring& path) {
    std::wstring mirrored;
    for (const std::wstring& name : glo::StrTokenize(path, L"/")) {
        mirrored += L"/" + MirrorName(name);
    }
    return path.ends_with(L'/') ? mirrored + L"/" : mirrored;
}

void CreateDummyFile(const Object_t& object) {
    const std::wstring path = MirrorPath(object.Path());
    if (object.IsFolder()) {
        win::EnsureValidPath(path + L"/");
        return;
    }
    win::EnsureValidPath(path);
    fil::File_t(path, fil::File_t::OpenForAppend).Close();
}

}  // namespace mtp

/*
 * Builds the paths of the program's folders from those that the platform names. The user's data
 * folder is first moved out of the sandbox container, if it lies in one; the cache and temporary
 * folders are taken as given. The program's own paths add its product name and a final slash.
 */
#include "base/files/folders.h"

#include <cstdlib>
#include <vector>

#include "base/metadata.h"
#include "base/string.h"
#include "plat/bundle.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace base::system {

namespace {

std::wstring PlatformFolder(plat::fs::Place place) {
    return plat::ReadableWide(plat::fs::Folder(place));
}

// A sandboxed program is given a container to live in,
// ".../Containers/IDENTIFIER/Data/Library/...", which mirrors the home folder: the four parts from
// "Containers" on are taken out.
std::wstring OutsideSandbox(const std::wstring& folder) {
    const std::wstring identifier = plat::ReadableWide(plat::Bundle::Main().Identifier());
    std::vector<std::wstring> parts = string::Split(folder, L"/");
    std::size_t i = 0;
    while (i < parts.size() && !string::NoCaseEqual(parts[i], identifier)) {
        ++i;
    }
    // The identifier needs a part before it and at least three behind it. In
    // "/home/u/Containers/ID/Data/Library/Support" it is part 3 of 7, so parts 2 to 5 go and
    // "/home/u/Support" is left. Where it is not found, i equals the size and the folder is
    // returned unchanged.
    if (i == 0 || i + 3 >= parts.size()) {
        return folder;
    }
    parts.erase(parts.begin() + i - 1, parts.begin() + i + 3);
    std::wstring path;
    for (const std::wstring& part : parts) {
        path += L"/" + part;
    }
    return path;
}

std::wstring OfProgram(const std::wstring& folder) {
    return folder + L"/" + AppMetaData().productName + L"/";
}

}  // namespace

std::wstring UserAppSupportPath() {
    return OutsideSandbox(PlatformFolder(plat::fs::Place::Data));
}

std::wstring UserAppCachePath() {
    return PlatformFolder(plat::fs::Place::Cache);
}

std::wstring UserDocumentsPath() {
    return PlatformFolder(plat::fs::Place::Documents) + L"/";
}

std::wstring AppNeutralResourcesPath() {
    return plat::ReadableWide(plat::Bundle::Main().ResourceFolder()) + L"/";
}

std::wstring AppDataPath() {
    return OfProgram(UserAppSupportPath() + L"/Brelko");
}

std::wstring AppCachePath() {
    return OfProgram(UserAppCachePath() + L"/Brelko");
}

std::wstring AppTempPath() {
    return OfProgram(PlatformFolder(plat::fs::Place::Temporary));
}

bool IsAppSandboxed() {
    // macOS sets this variable for a sandboxed program. Its presence decides, not its value.
    return std::getenv("APP_SANDBOX_CONTAINER_ID") != nullptr;
}

}  // namespace base::system

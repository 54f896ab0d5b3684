#include "WIN/files/folders.h"

#include <algorithm>
#include <mutex>

#include "WIN/files/file_error.h"
#include "WIN/files/file_operations.h"
#include "base/files/folders.h"
#include "base/files/path.h"
#include "base/metadata.h"
#include "plat/bundle.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace win {

namespace {

using plat::fs::Place;

constexpr const wchar_t* cMakersFolder = L"/Brelko";

std::wstring SystemFolder(Place place) {
    return plat::ReadableWide(plat::fs::Folder(place));
}

std::wstring Joined(const std::wstring& folder, const std::wstring& subPath) {
    return subPath.empty() ? folder : folder + L"/" + subPath;
}

std::optional<std::wstring> First(const std::vector<std::wstring>& paths) {
    return paths.empty() ? std::nullopt : std::optional(paths.front());
}

struct Identifier_t {
    std::mutex mutex;
    std::wstring text = plat::ReadableWide(plat::Bundle::Main().Identifier());
};

Identifier_t& Identifier() {
    static auto& identifier = *new Identifier_t;
    return identifier;
}

}  // namespace

std::wstring TempPath() {
    static const auto& path = *new std::wstring(SystemFolder(Place::Temporary) + L"/");
    return path;
}

std::wstring AppTempPath() {
    static const auto& path =
        *new std::wstring(TempPath() + base::system::AppMetaData().productName + L"/");
    // The system clears such folders away now and then.
    constexpr unsigned int cOfThisUserAlone = 0700;
    if (plat::fs::CreateFolders(base::file::SystemPath(path), cOfThisUserAlone)) {
        CreateDirectory(path);  // throws what fits
    }
    return path;
}

std::wstring UserHomePath(const std::wstring& subPath) {
    return Joined(SystemFolder(Place::Home), subPath) + L"/";
}

glo::Optional_t<std::wstring> PosixUserHomePath() {
    const std::wstring home = SystemFolder(Place::Account);
    return home.empty() ? glo::Optional_t<std::wstring>() : home + L"/";
}

std::wstring AppDataPath(const std::wstring& name) {
    return UsersAppSupportPath(name).value_or(L"") + L"/";
}

std::wstring ApplicationCachePath(const std::wstring& subPath) {
    return Joined(base::system::UserAppCachePath() + L"/" + MainBundleIdentifier(), subPath) + L"/";
}

std::wstring ApplicationFolder() {
    return SystemFolder(Place::Program);
}

std::wstring AppResourcesPath() {
    return base::system::AppNeutralResourcesPath();
}

std::wstring AppResourcePath(const std::wstring& name) {
    const plat::Bundle& bundle = plat::Bundle::Main();
    const std::string file = plat::ReadableUtf8(name);
    auto path = bundle.Resource(file);
    for (const std::string& language : bundle.PreferredLocalisations()) {
        path = path ? path : bundle.Resource(language + ".lproj/" + file);
    }
    return plat::ReadableWide(path.value_or(""));
}

std::wstring AppResourcePathNonLocalized(const std::wstring& name) {
    return AppResourcePath(name);
}

std::wstring MainBundleIdentifier() {
    const std::scoped_lock lock(Identifier().mutex);
    return Identifier().text;
}

std::wstring MainBundleIdentifier(const std::wstring& identifier) {
    const std::scoped_lock lock(Identifier().mutex);
    return Identifier().text = identifier;
}

std::vector<std::wstring> AppSupportPaths(const std::wstring& subPath, unsigned int domains) {
    std::vector<std::wstring> paths;
    const auto add = [&](const std::wstring& folder) {
        const std::wstring path = Joined(folder + cMakersFolder, subPath);
        if (std::find(paths.begin(), paths.end(), path) == paths.end()) {
            paths.push_back(path);
        }
    };
    if ((domains & UserDomain) != 0) {
        add(base::system::UserAppSupportPath());
        add(SystemFolder(Place::Data));  // another one in a sandbox
    }
    if ((domains & LocalDomain) != 0) {
        add(SystemFolder(Place::SharedData));
    }
    return paths;
}

std::vector<std::wstring> AllAppSupportPaths(const std::wstring& subPath) {
    return AppSupportPaths(subPath, AllDomains);
}

std::optional<std::wstring> UsersAppSupportPath(const std::wstring& subPath) {
    return First(AppSupportPaths(subPath, UserDomain));
}

std::optional<std::wstring> LocalAppSupportPath(const std::wstring& subPath) {
    return First(AppSupportPaths(subPath, LocalDomain));
}

std::optional<std::wstring> NetworkAppSupportPath(const std::wstring& subPath) {
    return First(AppSupportPaths(subPath, NetworkDomain));
}

bool EnsureValidPath(const std::wstring& folder, const std::wstring& name) {
    if (!DirectoryExists(folder)) {
        throw FileError_t(__FILE__, __LINE__, folder);
    }
    return EnsureValidPath(folder + name);
}

bool IsAbsolutePath(const std::wstring& path) {
    return base::file::PathComponents_t(path).IsAbsolute();
}

bool IsPathWithinFolder(const std::wstring& path, const std::wstring& folder) {
    return NormalizePath(path).starts_with(NormalizePath(folder + L"/"));
}

std::optional<std::wstring> PathVolume(const std::wstring& path) {
    const std::string name = plat::fs::VolumeName(base::file::SystemPath(path));
    return name.empty() ? std::nullopt : std::optional(plat::ReadableWide(name));
}

}  // namespace win

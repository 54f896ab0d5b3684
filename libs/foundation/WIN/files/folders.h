#pragma once

#include <optional>
#include <string>
#include <vector>

#include "GLO/optional.h"
#include "base/files/file_operations.h"
#include "base/files/folders.h"
#include "base/files/path.h"

// The program's folders. Paths end in "/", except those of the maker's data folders and other
// optional results. Only the folders for temporary files are created here. May be called from any
// thread.
namespace win {

std::wstring TempPath();     // private to the user
std::wstring AppTempPath();  // the program's own in it; made again when it is gone

std::wstring UserHomePath(const std::wstring& subPath);
// The home folder in the system's user database, whatever the environment says.
glo::Optional_t<std::wstring> PosixUserHomePath();
std::wstring AppDataPath(const std::wstring& name);  // in the maker's folder of the user
std::wstring ApplicationCachePath(const std::wstring& subPath);

std::wstring ApplicationFolder();  // where the program lies, without a "/"
std::wstring AppResourcesPath();
// The path of a resource file: the one of that name, or else that of the user's language; empty
// without one.
std::wstring AppResourcePath(const std::wstring& name);
std::wstring AppResourcePathNonLocalized(const std::wstring& name);

// The program's unique identifier, which names the file of its registry and its cache folder.
// Replace it only at start-up, before any setting is read: the registry chooses its file once.
std::wstring MainBundleIdentifier();
std::wstring MainBundleIdentifier(const std::wstring& identifier);

// The maker's folders for data that outlives a version: the user's own, then those that all users
// of the machine share. Existing or not; without a "/" at the end. The sub path may be empty, or
// name a file.
enum DomainMask_t : unsigned int {
    UserDomain = 1,
    LocalDomain = 2,
    NetworkDomain = 4,
    AllDomains = 0xFFFF
};
std::vector<std::wstring> AppSupportPaths(const std::wstring& subPath, unsigned int domains);
std::vector<std::wstring> AllAppSupportPaths(const std::wstring& subPath);
std::optional<std::wstring> UsersAppSupportPath(const std::wstring& subPath);
std::optional<std::wstring> LocalAppSupportPath(const std::wstring& subPath);
std::optional<std::wstring> NetworkAppSupportPath(const std::wstring& subPath);

// Where map products were found.
enum class LocationType_t {
    UserAppSupport = 0,
    LocalAppSupport = 1,
    AppResources = 2,
    OtherAppSupport = 3,
};

using base::file::EnsureValidPath;
// Makes the folder for a name, or a path, below a folder that must exist: throws win::FileError_t
// if not.
bool EnsureValidPath(const std::wstring& folder, const std::wstring& name);

using base::file::BackslashFreePath;
using base::file::NormalizePath;
bool IsAbsolutePath(const std::wstring& path);
// Letter case matters, and a folder does not lie within itself.
bool IsPathWithinFolder(const std::wstring& path, const std::wstring& folder);

std::optional<std::wstring> PathVolume(const std::wstring& path);  // the name of its volume
using base::file::IsFilePathAccessible;
using base::system::IsAppSandboxed;

}  // namespace win

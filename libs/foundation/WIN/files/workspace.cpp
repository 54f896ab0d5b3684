/*
 * Keeps the user's workspace folder in the settings and converts paths between absolute and
 * relative to it. Two settings work together: the folder in use and the one before it, which the
 * setters save first so that older absolute paths are still recognised. AbsoluteToRelativePath
 * tries the folder in use, then the last, then the default, then any folder with the product's
 * name. RelativeToAbsolutePath leads into the one in use.
 */
#include "WIN/files/workspace.h"

#include <algorithm>
#include <cwctype>
#include <optional>
#include <string_view>

#include "GLO/text.h"
#include "WIN/debug_server.h"
#include "WIN/files/folders.h"
#include "WIN/registry.h"
#include "base/files/path.h"
#include "base/metadata.h"
#include "plat/fs.h"

namespace win {

namespace {

// Allocated at the first call and never deleted, so it can still be used while static objects are
// destroyed.
RegValue_t<std::wstring>& AppWorkspaceRegValue() {
    static auto& value = *new RegValue_t<std::wstring>(SettingsKey(), L"ApplicationWorkspace");
    return value;
}

// The one in use before the latest change.
RegValue_t<std::wstring>& LastAppWorkspaceRegValue() {
    static auto& value = *new RegValue_t<std::wstring>(SettingsKey(), L"LastApplicationWorkspace");
    return value;
}

// A missing or blank setting counts as no choice. Otherwise the result ends in "/", as the callers
// that append to it or compare prefixes need: "/W2" becomes "/W2/".
glo::Optional_t<std::wstring> Workspace(const RegValue_t<std::wstring>& setting) {
    if (!setting.HasValue() || glo::TrimWhiteSpace(setting.Get()).empty()) {
        return {};
    }
    const std::wstring& folder = setting.Get();
    return folder.ends_with(L'/') ? folder : folder + L"/";
}

// Looked up once: a database asks for each of its photos.
const std::wstring& DefaultAppWorkspace() {
    static const auto& folder =
        *new std::wstring(AppDataPath(base::system::AppMetaData().productName));
    return folder;
}

std::wstring DatabaseFolder() {
    return L"Database/" +
           base::system::MajorMinorStringFromVersion(base::system::AppMetaData().version) + L"/";
}

bool IsSeparator(wchar_t character) {
    return character == L'/' || character == L'\\';
}

std::wstring WithSlashes(std::wstring path) {
    std::replace(path.begin(), path.end(), L'\\', L'/');
    return path;
}

// What follows in a path that lies in the folder, which ends in "/".
std::optional<std::wstring> Below(const glo::Optional_t<std::wstring>& folder,
                                  const std::wstring& path) {
    // The comparison is made with slashes, but the rest is cut from the path as given; this fits
    // because replacing separators keeps the length. The folder's closing "/" keeps "/W2b/x.jnx"
    // from counting as below "/W2/".
    if (!folder.IsKnown() || !WithSlashes(path).starts_with(WithSlashes(folder.GetValue()))) {
        return std::nullopt;
    }
    return EnsureRelativePath(path.substr(folder.GetValue().size()));
}

// What follows the first folder of that name, with separators of whatever system.
std::optional<std::wstring> BelowFolderNamed(const std::wstring& name, const std::wstring& path) {
    const std::wstring slashed = WithSlashes(path);
    // The slash put in front lets the name match at the very beginning too. It shifts positions by
    // one: for the name "P" and "C:\P\x", found is 3 and the rest starts at 3 + 1 + 1 = 5, which
    // is "x".
    const auto found = (L"/" + slashed).find(L"/" + name + L"/");
    return found == slashed.npos ? std::nullopt
                                 : std::optional(path.substr(found + name.size() + 1));
}

bool NamesDrive(const std::wstring& path) {
    return path.size() >= 2 && std::iswalpha(path[0]) && path[1] == L':';
}

// Picks out paths such as "/JnxFiles/x", which lead into the workspace although they begin with a
// slash.
bool BeginsWithDataFolder(std::wstring_view path) {
    return path.starts_with(L"JnxFiles") || path.starts_with(L"KmlOverlays") ||
           path.starts_with(L"GeotaggedPhotos");
}

bool IsInOwnFolder(const std::wstring& relative) {
    constexpr std::wstring_view cFolders[] = {L"ActivityImages",  L"Database", L"GcsOverlays",
                                              L"GeotaggedPhotos", L"JnxFiles", L"KmlOverlays",
                                              L"SonarRecordings"};
    // The whole first folder name is compared, so "GeotaggedPhotos 2/a.jpg" does not count.
    // Without a separator the whole path is that name.
    const std::wstring first = relative.substr(0, relative.find_first_of(L"/\\"));
    return std::ranges::find(cFolders, first) != std::end(cFolders);
}

bool Exists(const std::wstring& path) {
    return plat::fs::Exists(base::file::SystemPath(path));
}

// Whether to look in the workspace in use for a file of another one. Our folders move along with a
// workspace. The user's files around them may stay. They may lie on a slow drive, which is asked
// last.
bool MovesAlong(const std::wstring& path, const std::wstring& relative) {
    return IsInOwnFolder(relative) ||
           (Exists(wsp::RelativeToAbsolutePath(relative)) && !Exists(path));
}

// Leads from the database folder of any version to that of this one.
std::wstring InCurrentDatabaseFolder(const std::wstring& path) {
    constexpr std::wstring_view cDatabase = L"Database/";
    // The search starts one past the prefix, so the version has at least one character. In
    // "Database/0.7/a.udb" it finds position 12, and "a.udb" is kept. Backslashes are not
    // recognised here.
    const auto versionEnd = path.find(L'/', cDatabase.size() + 1);
    return path.starts_with(cDatabase) && versionEnd != path.npos
               ? DatabaseFolder() + path.substr(versionEnd + 1)
               : path;
}

}  // namespace

glo::Optional_t<std::wstring> ApplicationWorkspace() {
    return Workspace(AppWorkspaceRegValue());
}

std::wstring AppWorkspace() {
    const auto chosen = ApplicationWorkspace();
    return chosen.IsKnown() ? chosen.GetValue() : DefaultAppWorkspace();
}

void SetAppWorkspace(const std::wstring& path) {
    // This must come before the new value is set, since AppWorkspace reads that setting. With
    // nothing chosen so far, the default folder becomes the last one.
    LastAppWorkspaceRegValue().Set(AppWorkspace());
    AppWorkspaceRegValue().Set(path);
    DebugServer().PrintStr(
        (L"After setting RegValue ApplicationWorkspace to " + path + L"\n").c_str());
}

void UseDefaultAppWorkspace() {
    // Without a stored value the last workspace stays as it was, so a second call does not
    // overwrite it.
    if (AppWorkspaceRegValue().HasValue()) {
        LastAppWorkspaceRegValue().Set(AppWorkspaceRegValue().Get());
        AppWorkspaceRegValue().SetToDefault();
    }
}

std::wstring CurrentDatabaseFolder() {
    return AppWorkspace() + DatabaseFolder();
}

std::wstring EnsureRelativePath(const std::wstring& path) {
    return !path.empty() && IsSeparator(path.front()) ? path.substr(1) : path;
}

namespace wsp {

std::wstring RelativeToAbsolutePath(const std::wstring& path) {
    if (!path.empty() && IsSeparator(path.front())) {
        // The path keeps its leading separator, so "\JnxFiles\x.jnx" becomes "/W//JnxFiles/x.jnx"
        // in the workspace "/W/".
        return BeginsWithDataFolder(path.substr(1)) ? WithSlashes(AppWorkspace() + path) : path;
    }
    return NamesDrive(path) ? path : WithSlashes(AppWorkspace() + InCurrentDatabaseFolder(path));
}

std::wstring AbsoluteToRelativePath(const std::wstring& path) {
    // In the workspace in use any file counts, whether it exists or not.
    if (const auto relative = Below(AppWorkspace(), path)) {
        return *relative;
    }
    for (const auto& workspace : {Workspace(LastAppWorkspaceRegValue()),
                                  glo::Optional_t<std::wstring>(DefaultAppWorkspace())}) {
        const auto relative = Below(workspace, path);
        // A path refused for one workspace is still tried with the next, as one may lie within the
        // other.
        if (relative && MovesAlong(path, *relative)) {
            return *relative;
        }
    }
    // Another computer's, unless it is here.
    const auto relative = BelowFolderNamed(base::system::AppMetaData().productName, path);
    // MovesAlong accepts our own folders without looking at the disk, so the file's existence is
    // asked here as well: a copied folder on this computer keeps its paths.
    return relative && MovesAlong(path, *relative) && !Exists(path) ? *relative : path;
}

std::wstring ToWorkspaceAbsolutePath(const std::wstring& path) {
    // The way through the relative form also changes the version: "/W/Database/0.7/a.udb" ends up
    // in this version's database folder.
    return RelativeToAbsolutePath(AbsoluteToRelativePath(path));
}

}  // namespace wsp
}  // namespace win

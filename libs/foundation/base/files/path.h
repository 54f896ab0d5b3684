#pragma once

#include <optional>
#include <string>

// Paths as texts; nothing here looks at the disk. "/" separates the components, and a path that
// ends in "/" names a folder.
namespace base::file {

// A path taken apart. The four parts, one after another, are the path again.
struct PathComponents_t {
    PathComponents_t(const std::wstring& path);

    std::wstring Full() const;
    bool IsAbsolute() const;
    std::wstring BaseExtension() const;      // the file name; empty for "a/b/"
    std::wstring LastPathComponent() const;  // "b" for "a/b" and for "a/b/"

    std::wstring drive;      // always empty on this system
    std::wstring directory;  // up to and including the last "/"
    std::wstring base;
    std::wstring extension;  // from the last "." on, which may also be the first: ".profile"
};

// The path in UTF-8, as plat::fs and outside libraries take it. One that holds a zero or an invalid
// character gives "", which names no file, rather than the name of some other file.
std::string SystemPath(const std::wstring& path);

// Makes a name from outside (a device, an archive, a server) one component that stays inside its
// folder. "/", "\" and control characters become "%2F" and the like, as do the dots of "." and
// ".."; an empty name becomes "_". Other names stay as they are.
std::wstring SafeComponent(const std::wstring& name);
inline bool IsSafeComponent(const std::wstring& name) {
    return SafeComponent(name) == name;
}

// Replaces backslashes by "/", except the two that begin a network path.
std::wstring BackslashFreePath(std::wstring path);
// Replaces backslashes like BackslashFreePath, and collapses "/./" and "//". Does not resolve
// "/../".
std::wstring NormalizePath(const std::wstring& path);

// The next name in a row of copies, without its folder: "Track.gpx", "Track (2).gpx",
// "Track (3).gpx".
std::wstring IncrementFileName(const std::wstring& path);

// How to get from a folder to a file: "../c/file.txt" from "/a/b/d" to "/a/b/c/file.txt". Both are
// absolute paths or file URLs ("file:///a"); nothing for any other URL.
std::optional<std::wstring> pathRelativeToFolderUrl(const std::wstring& url,
                                                    const std::wstring& folderUrl);

}  // namespace base::file

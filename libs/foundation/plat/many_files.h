#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

// For folders that a program fills with many small files, and clears again. The rules are those of
// plat/fs.h.
namespace plat::fs {

// Makes a file, with `file_exists` when anything is there. It doesn't wait for the medium: who
// needs many files together writes them all, and then waits once.
//
// When an administrator makes a file or a folder beside a `neighbour` of another user, it is for
// that user, and gets the same owner. Behind a link it doesn't: others may have put that there.
std::error_code WriteNewFile(const std::string& path, std::string_view content,
                             const std::string& neighbour = {});
std::error_code CreateFolderFor(const std::string& path, const std::string& neighbour);
// Waits until these files and folders have reached their medium. More than a few go out with all
// else that waits for their file system, which is much faster than one by one.
std::error_code SyncAll(const std::vector<std::string>& paths);

// Whether the path itself is a link, also when it ends in a slash. Others may use the files of a
// folder behind one.
bool IsLink(const std::string& path);

// When anybody last wrote to the file, copied or renamed it, or changed its rights or its date: in
// seconds since 1970. Nothing when it can't be told.
std::optional<double> LastTouched(const std::string& path);

}  // namespace plat::fs

#pragma once

#include <cstdint>
#include <string>
#include <system_error>
#include <vector>

#include "base/optional.h"

namespace base::file {

// Whether the whole name fits the pattern: "*" stands for any characters or none, "?" for one, and
// case is ignored.
bool MatchesPattern(const std::wstring& name, const std::wstring& pattern);

// The entries of a folder whose names match a pattern, one after the other:
//
//     for (base::file::FoundFile_t found(folder + L"/*.gpx"); found.IsValid(); ++found) {
//
// Folders and hidden files are entries too, "." and ".." are not. A path without "*" and "?" finds
// the one file or folder of that name, in the case in which the volume stores it: open it by
// Name(), since not every volume ignores case. Where several names differ only in case, the one
// written exactly like the pattern comes first.
//
// A folder that is missing or can't be read gives nothing, and an error that tells why. It is
// listed once, at opening.
class FoundFile_t {
public:
    FoundFile_t() = default;
    explicit FoundFile_t(const std::wstring& path) { Open(path); }

    void Open(const std::wstring& path);
    void Close();

    bool IsValid() const { return mCurrent < mNames.size(); }  // there is a current entry
    bool IsReady() const { return true; }
    const std::error_code& Error() const { return mError; }
    FoundFile_t& operator++();  // only for a valid one

    std::wstring Name() const;  // without the folder; empty when not valid

    // Follows links, and gives 0 for an entry that has gone meanwhile.
    bool IsDirectory() const;
    std::int64_t Size() const;
    double ModificationDate() const;  // seconds since 1970-01-01 UTC
    containers::optional<double> CreationDate() const;

private:
    std::string mFolder;
    std::vector<std::wstring> mNames;  // only those that match
    std::error_code mError;
    std::size_t mCurrent = 0;
};

}  // namespace base::file

#pragma once

#include <map>
#include <string>
#include <vector>

#include "ZIP/exception.h"

namespace zip {

// Writes a zip archive: name its files, then call Zip().
//
// Names are stored as UTF-8, and what is too large for the plain form takes the 64-bit one. The
// archive is written beside its place and renamed, so a failure leaves an older one as it was.
class ZipFile_t {
public:
    explicit ZipFile_t(const std::wstring& path) : mPath(path) {}

    void SkipMissingFiles(bool isOn) { mSkipsMissingFiles = isOn; }  // else InvalidFileException_t
    void ReplaceExisting(bool isOn) {
        mReplacesExisting = isOn;
    }  // else FileAlreadyExistsException_t

    // The name may have folders, divided by "/". A later file of the same name takes its place.
    void AddFile(const std::wstring& path, const std::wstring& name) { mFiles[name] = path; }
    // The files of the whole tree whose own names match the pattern ("*.jpg"), as they are there
    // now, but for half-written ones (plat::fs::IsHalfWritten). The prefix is a folder in the
    // archive, or empty.
    void AddDirectory(const std::wstring& folder, const std::wstring& prefix,
                      const std::wstring& pattern);

    void LeaveOut(const std::vector<std::wstring>& paths);

    // Leaves out the archive itself. Throws base::file::Exception_t or a class derived from it.
    void Zip() const;

private:
    std::wstring mPath;
    std::map<std::wstring, std::wstring> mFiles;  // paths by the names in the archive
    bool mSkipsMissingFiles = false;
    bool mReplacesExisting = false;
};

}  // namespace zip

#pragma once

#include <optional>
#include <string>

#include "plat/held.h"

namespace base::file {

// Saves a file so that a failure leaves the old one: the new content is written to a second file
// in the same folder, which Commit() renames. Without Commit() the destructor removes that file.
//
//     base::file::Replacement_t replacement(path);
//     fil::File_t file(replacement.Path(), fil::File_t::OpenForWrite);
//     file.Write(bytes, count);
//     file.Close();  // the caller checks its own writes and the close
//     replacement.Commit();
//
// The constructors create the second file, empty. They and Commit() throw the errors of
// base/files/file_error.h, with the path of the file to be replaced. A folder is never replaced.
// For content that is in memory as a whole, plat::fs::WriteFile does all this in one call.
class Replacement_t {
public:
    // For a file of the user's. The second file is hidden and gets the old one's permissions. What
    // a killed program left of one goes with a later save in that folder. A link is followed and a
    // locked file is refused. A pipe or a device is written to directly. Programs that replace the
    // same file at once don't disturb each other: the last one's stays.
    explicit Replacement_t(const std::wstring& path, unsigned int modeOfNewFile = 0666);

    // For a file on a device, where a second one takes much room. The second file is
    // `path + suffix`, so that one left by a crash can be found; it is removed first. What another
    // program is still writing is left alone, and the constructor throws. Commit() renames only the
    // file that was made here, and nothing else is ever removed. A link or a locked file at `path`
    // is replaced.
    Replacement_t(const std::wstring& path, const std::wstring& suffix);

    ~Replacement_t();
    Replacement_t(const Replacement_t&) = delete;
    Replacement_t& operator=(const Replacement_t&) = delete;

    // Where to write the new content.
    std::wstring Path() const;

    // Takes over the old file's attributes (plat::fs::CopyAttributes), waits until the content is
    // on the medium, and renames. Close the file before.
    void Commit();

private:
    void RefuseFolder() const;
    bool IsOwnFile() const;

    std::wstring mGivenPath;
    std::string mTarget;
    std::string mNewFile;
    bool mIsPending = false;              // the second file exists and is ours to remove
    std::optional<plat::fs::Held> mHeld;  // the second file on a device
};

}  // namespace base::file

/*
 * Collects source paths under their archive names, then writes them as one zip archive through
 * minizip. AddDirectory and LeaveOut only change the map; the files' contents are read in Zip, so
 * a file may vanish in between. Zip lets a Writer_t fill the path that a Replacement_t gives it,
 * and commits only after the writer has closed without error.
 */
#include "ZIP/zip_file.h"

#include <zip.h>

#include <algorithm>
#include <ctime>
#include <limits>
#include <set>
#include <utility>
#include <vector>

#include "FIL/file.h"
#include "GLO/text.h"
#include "WIN/files/file_search.h"
#include "base/files/found_file.h"
#include "base/files/path.h"
#include "base/files/replacement.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace zip {

namespace {

using base::file::SystemPath;

// Bit 11 of the entry's flags says that its name is UTF-8. It is 0x0800, so it shows as 0x08 in
// the second byte of the flags.
constexpr uLong cUtf8NamesFlag = 1 << 11;
constexpr uLong cMadeOnUnix = 3 << 8 | 20;  // tools trust that flag only with this origin
// The upper 16 bits hold the Unix mode: a regular file, rw-r--r--. The source's own permissions
// are not stored.
constexpr uLong cPlainFileAttributes = 0100644ul << 16;
constexpr int cFirstYearOfTm = 1900;
constexpr int cEarliestYear = 1980 - cFirstYearOfTm;  // that the format knows
// Somewhat below 4 GB, because what can't be compressed grows a little.
constexpr std::uint64_t cLargestPlainEntry = 0xF0000000;
constexpr std::size_t cBlockSize = 64 * 1024;

// An empty path stays empty, so that an empty prefix puts names at the top of the archive and not
// below "/".
std::wstring AsFolder(const std::wstring& path) {
    return path.empty() || path.ends_with(L'/') ? path : path + L'/';
}

// Of a file below some folder: whether it, or a folder on the way, is one that a save has not
// finished.
bool IsHalfWritten(const std::wstring& path) {
    return std::ranges::any_of(glo::StrTokenize(path, L"/"), [](const std::wstring& name) {
        return plat::fs::IsHalfWritten(plat::ReadableUtf8(name));
    });
}

// Gives the local time of the last change. What can't be converted or lies before 1980 becomes
// midnight on 1 January 1980; the day is set to 1 because a zeroed std::tm has day 0, which no
// month has.
zip_fileinfo InfoOf(const plat::fs::Status& status) {
    const auto seconds = static_cast<std::time_t>(status.modified);
    std::tm time{};
    if (localtime_r(&seconds, &time) == nullptr || time.tm_year < cEarliestYear) {
        time = {};
        time.tm_mday = 1;
        time.tm_year = cEarliestYear;
    }
    zip_fileinfo info{};
    info.tmz_date.tm_sec = time.tm_sec;
    info.tmz_date.tm_min = time.tm_min;
    info.tmz_date.tm_hour = time.tm_hour;
    info.tmz_date.tm_mday = time.tm_mday;
    info.tmz_date.tm_mon = time.tm_mon;
    // minizip counts months from 0 as std::tm does, but here gets the year in full: 80 becomes
    // 1980.
    info.tmz_date.tm_year = time.tm_year + cFirstYearOfTm;
    info.external_fa = cPlainFileAttributes;
    return info;
}

// Owns the minizip handle for one archive. Closing writes the central directory and can fail, so a
// successful run must end with Close, which checks the result. The destructor drops it and is
// there for the way out after an exception.
class Writer_t {
public:
    Writer_t(const std::wstring& path, const std::wstring& pathInErrors)
        : mPathInErrors(pathInErrors),
          mZip(zipOpen64(SystemPath(path).c_str(), APPEND_STATUS_CREATE)) {
        Check(mZip != nullptr ? ZIP_OK : ZIP_ERRNO);
    }
    ~Writer_t() { zipClose(mZip, nullptr); }
    Writer_t(const Writer_t&) = delete;
    Writer_t& operator=(const Writer_t&) = delete;

    void Add(const std::wstring& name, const std::wstring& path, const plat::fs::Status& status) {
        fil::File_t file(path);
        const zip_fileinfo info = InfoOf(status);
        // Negative window bits give bare deflate data without a zlib header, as zip needs. The
        // last argument picks the 64-bit form, which must be settled before the data is written,
        // so it rests on the size in the status.
        Check(zipOpenNewFileInZip4_64(
            mZip, plat::ReadableUtf8(name).c_str(), &info, nullptr, 0, nullptr, 0, nullptr,
            Z_DEFLATED, Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY,
            nullptr, 0, cMadeOnUnix, cUtf8NamesFlag, status.size > cLargestPlainEntry));
        while (const std::uint64_t count = file.Read(mBlock.data(), mBlock.size())) {
            Check(zipWriteInFileInZip(mZip, mBlock.data(), static_cast<unsigned int>(count)));
        }
        Check(zipCloseFileInZip(mZip));
    }

    // The member is emptied before the result is checked, so the destructor can't close the same
    // handle twice if Check throws.
    void Close() { Check(zipClose(std::exchange(mZip, nullptr), nullptr)); }

private:
    void Check(int result) const {
        if (result != ZIP_OK) {
            throw WriteException_t(__FILE__, __LINE__, mPathInErrors);
        }
    }

    std::wstring mPathInErrors;
    std::vector<char> mBlock = std::vector<char>(cBlockSize);
    zipFile mZip;
};

}  // namespace

void ZipFile_t::AddDirectory(const std::wstring& folder, const std::wstring& prefix,
                             const std::wstring& pattern) {
    const std::wstring root = AsFolder(folder);
    for (const std::wstring& path :
         win::RecursiveFindFile(root, {}, std::numeric_limits<unsigned int>::max(), {})) {
        // With root "tree/" and prefix "in", "tree/deep/x.txt" is stored as "in/deep/x.txt". Only
        // this relative part is tested for half-written names, so the folders above the root don't
        // matter.
        const std::wstring name = path.substr(root.size());
        if (base::file::MatchesPattern(base::file::PathComponents_t(path).BaseExtension(),
                                       pattern) &&
            !IsHalfWritten(name)) {
            AddFile(path, AsFolder(prefix) + name);
        }
    }
}

// Compares the source paths as text, not the archive names, so a path must be spelled as it was
// added. Paths that match nothing are ignored.
void ZipFile_t::LeaveOut(const std::vector<std::wstring>& paths) {
    const std::set<std::wstring> unwanted(paths.begin(), paths.end());
    std::erase_if(mFiles, [&](const auto& file) { return unwanted.contains(file.second); });
}

void ZipFile_t::Zip() const {
    plat::fs::Status older;
    // GetStatus returns an error, so false means that the file is there. Its device and inode
    // serve below to recognise the older archive among the sources, even under another path.
    const bool hasOlder = !plat::fs::GetStatus(SystemPath(mPath), older);
    if (hasOlder && !mReplacesExisting) {
        throw FileAlreadyExistsException_t(__FILE__, __LINE__, mPath);
    }
    base::file::Replacement_t replacement(mPath);
    // Declared after the replacement and so destroyed before it: on an exception the archive is
    // closed first.
    Writer_t writer(replacement.Path(), mPath);
    for (const auto& [name, path] : mFiles) {
        plat::fs::Status status;
        // Something that exists but is no regular file, such as a folder, is treated as missing.
        if (plat::fs::GetStatus(SystemPath(path), status) || status.kind != plat::fs::Kind::File) {
            if (!mSkipsMissingFiles) {
                throw InvalidFileException_t(__FILE__, __LINE__, path);
            }
        } else if (!hasOlder || status.device != older.device || status.inode != older.inode) {
            writer.Add(name, path, status);
        }
    }
    // The central directory is written here. Committing before that would put an unreadable
    // archive in place of the older one.
    writer.Close();
    replacement.Commit();
}

}  // namespace zip

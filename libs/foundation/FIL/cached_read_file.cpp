/*
 * Supplies a paged file with pages from the disk. Open and Close keep the handle and the state of
 * the base class in step: StartOver gets the path only after a successful open, and an empty one
 * on closing. A copy opens the path again instead of sharing the handle.
 */
#include "FIL/cached_read_file.h"

#include "FIL/error.h"
#include "GLO/text.h"
#include "WIN/encoding.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace fil {

CachedReadFile_t::CachedReadFile_t(const std::wstring& path, unsigned long pages)
    : PagedFile_t(pages) {
    Open(path);
}

CachedReadFile_t::CachedReadFile_t(const std::wstring& name, const std::wstring& folder)
    : CachedReadFile_t(JoinedPath(name, folder)) {}

CachedReadFile_t::CachedReadFile_t(const CachedReadFile_t& other) : PagedFile_t(other.PageLimit()) {
    if (other.IsOpen()) {
        Open(other.Name());
    }
}

void CachedReadFile_t::Open(const std::wstring& path) {
    Close();
    const auto error = mFile.Open(base::file::SystemPath(path), plat::fs::File::Mode::Read);
    // A handler for FileNotFound_t does not catch this one, unlike the two errors below.
    if (error == std::errc::invalid_seek) {
        throw base::file::Exception_t(__FILE__, __LINE__, path);
    }
    // Tested before the general case, which would otherwise hide the shortage behind a plain
    // FileNotFound_t.
    if (plat::fs::IsShortage(error)) {
        throw OutOfResources_t(__FILE__, __LINE__, path);
    }
    if (error) {
        throw FileNotFound_t(__FILE__, __LINE__, path);
    }
    StartOver(path);
}

void CachedReadFile_t::Close() {
    mFile.Close();
    StartOver({});
}

glo::AutoPtr<FileIntf_t> CachedReadFile_t::CloneForRead() const {
    return glo::AutoPtr<FileIntf_t>(new CachedReadFile_t(*this));
}

unsigned int CachedReadFile_t::ReadPage(std::uint64_t start, unsigned char* destination) {
    std::uint64_t count = 0;
    if (mFile.ReadAt(start, destination, gcPageSize, count)) {
        throw base::file::Exception_t(__FILE__, __LINE__, Name());
    }
    // The cast loses nothing, since no more than one page was asked for.
    return static_cast<unsigned int>(count);
}

}  // namespace fil

#include "FIL/cached_read_file.h"

#include <algorithm>
#include <utility>

#include "FIL/error.h"
#include "GLO/text.h"
#include "WIN/encoding.h"
#include "base/files/path.h"

namespace fil {

CachedReadFile_t::CachedReadFile_t(const std::wstring& path, unsigned long pages)
    : mPageLimit(std::max(pages, 1ul)) {
    Open(path);
}

CachedReadFile_t::CachedReadFile_t(const std::wstring& name, const std::wstring& folder)
    : CachedReadFile_t(JoinedPath(name, folder)) {}

CachedReadFile_t::CachedReadFile_t(const CachedReadFile_t& other)
    : FileIntf_t(), mPageLimit(other.mPageLimit) {
    if (other.IsOpen()) {
        Open(other.mPath);
    }
}

void CachedReadFile_t::Open(const std::wstring& path) {
    Close();
    const auto error = mFile.Open(base::file::SystemPath(path), plat::fs::File::Mode::Read);
    if (error == std::errc::invalid_seek) {
        throw base::file::Exception_t(__FILE__, __LINE__, path);
    }
    if (error) {
        throw FileNotFound_t(__FILE__, __LINE__, path);
    }
    mPath = path;
}

void CachedReadFile_t::Close() {
    mFile.Close();
    mPath.clear();
    mPosition = 0;
    mLastPage = nullptr;
    mPages.clear();
}

std::uint64_t CachedReadFile_t::Read(void* destination, std::uint64_t count) {
    auto* target = static_cast<unsigned char*>(destination);
    std::uint64_t left = count;
    while (left > 0) {
        const auto offset = static_cast<unsigned int>(mPosition % cPageSize);
        const Page_t& page = PageAt(mPosition - offset);
        if (offset >= page.count) {
            break;
        }
        const auto part = std::min<std::uint64_t>(left, page.count - offset);
        target = std::copy_n(page.data + offset, part, target);
        mPosition += part;
        left -= part;
    }
    return count - left;
}

std::uint64_t CachedReadFile_t::ReadAt(std::uint64_t offset, void* destination,
                                       std::uint64_t count) {
    AbsoluteSeek(offset);
    return Read(destination, count);
}

void CachedReadFile_t::Write(const void*, std::uint64_t) {
    throw base::except::Assert_t(__FILE__, __LINE__);
}

std::uint64_t CachedReadFile_t::CurrentPosition() const {
    if (!IsOpen()) {
        throw base::file::Exception_t(__FILE__, __LINE__, mPath);
    }
    return mPosition;
}

std::uint64_t CachedReadFile_t::RelativeSeek(std::int64_t distance) {
    const std::uint64_t position = mPosition + static_cast<std::uint64_t>(distance);
    if (position > Size()) {  // or before the start
        throw base::file::Exception_t(__FILE__, __LINE__, mPath);
    }
    return mPosition = position;
}

std::uint64_t CachedReadFile_t::AbsoluteSeek(std::uint64_t position) {
    if (position > Size()) {
        throw BadFilePosition_t(__FILE__, __LINE__, mPath, position);
    }
    return mPosition = position;
}

unsigned int CachedReadFile_t::GetBuffer(const unsigned char*& bytes, unsigned int* back) {
    bytes = nullptr;
    try {
        const auto offset = static_cast<unsigned int>(mPosition % cPageSize);
        const Page_t& page = PageAt(mPosition - offset);
        if (offset >= page.count) {
            return 0;
        }
        bytes = page.data + offset;
        if (back != nullptr) {
            *back = offset + 1;
        }
        return page.count - offset;
    } catch (const base::except::Exception_t&) {
        return 0;
    }
}

glo::AutoPtr<FileIntf_t> CachedReadFile_t::CloneForRead() const {
    return glo::AutoPtr<FileIntf_t>(new CachedReadFile_t(*this));
}

const CachedReadFile_t::Page_t& CachedReadFile_t::PageAt(std::uint64_t start) {
    if (mLastPage == nullptr || start != mLastStart) {
        const Page_t* const cached = mPages.Find(start);
        mLastPage = cached != nullptr ? cached : &LoadPage(start);
        mLastStart = start;
    }
    return *mLastPage;
}

// Steady reading allocates nothing: the page that left the cache last is filled anew.
CachedReadFile_t::Page_t& CachedReadFile_t::LoadPage(std::uint64_t start) {
    glo::AutoPtr<Page_t> page = mPages.TakeParked();
    if (!page) {
        page.Reset(new Page_t);
    }
    if (mFile.Seek(start)) {
        throw BadFilePosition_t(__FILE__, __LINE__, mPath, start);
    }
    std::uint64_t count = 0;
    if (mFile.Read(page->data, cPageSize, count)) {
        throw base::file::Exception_t(__FILE__, __LINE__, mPath);
    }
    page->count = static_cast<unsigned int>(count);
    return mPages.Insert(start, page.Release());
}

}  // namespace fil

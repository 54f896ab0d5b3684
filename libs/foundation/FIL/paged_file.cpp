#include "FIL/paged_file.h"

#include <algorithm>

#include "FIL/error.h"

namespace fil {

std::uint64_t PagedFile_t::Read(void* destination, std::uint64_t count) {
    auto* target = static_cast<unsigned char*>(destination);
    std::uint64_t left = count;
    while (left > 0) {
        const auto offset = static_cast<unsigned int>(mPosition % gcPageSize);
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

std::uint64_t PagedFile_t::ReadAt(std::uint64_t offset, void* destination, std::uint64_t count) {
    AbsoluteSeek(offset);
    return Read(destination, count);
}

void PagedFile_t::Write(const void*, std::uint64_t) {
    throw base::except::Assert_t(__FILE__, __LINE__);
}

std::uint64_t PagedFile_t::CurrentPosition() const {
    if (!IsOpen()) {
        throw base::file::Exception_t(__FILE__, __LINE__, mPath);
    }
    return mPosition;
}

std::uint64_t PagedFile_t::RelativeSeek(std::int64_t distance) {
    const std::uint64_t position = mPosition + static_cast<std::uint64_t>(distance);
    if (position > Size()) {  // or before the start
        throw base::file::Exception_t(__FILE__, __LINE__, mPath);
    }
    return mPosition = position;
}

std::uint64_t PagedFile_t::AbsoluteSeek(std::uint64_t position) {
    if (position > Size()) {
        throw BadFilePosition_t(__FILE__, __LINE__, mPath, position);
    }
    return mPosition = position;
}

unsigned int PagedFile_t::GetBuffer(const unsigned char*& bytes, unsigned int* back) {
    bytes = nullptr;
    try {
        const auto offset = static_cast<unsigned int>(mPosition % gcPageSize);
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

void PagedFile_t::StartOver(const std::wstring& path) {
    mPath = path;
    mPosition = 0;
    mLastPage = nullptr;
    mPages.clear();
}

const PagedFile_t::Page_t& PagedFile_t::PageAt(std::uint64_t start) {
    if (mLastPage == nullptr || start != mLastStart) {
        const Page_t* const cached = mPages.Find(start);
        mLastPage = cached != nullptr ? cached : &LoadPage(start);
        mLastStart = start;
    }
    return *mLastPage;
}

// Steady reading allocates nothing: the page that left the cache last is filled anew.
PagedFile_t::Page_t& PagedFile_t::LoadPage(std::uint64_t start) {
    glo::AutoPtr<Page_t> page = mPages.TakeParked();
    if (!page) {
        page.Reset(new Page_t);
    }
    page->count = ReadPage(start, page->data);
    return mPages.Insert(start, page.Release());
}

}  // namespace fil

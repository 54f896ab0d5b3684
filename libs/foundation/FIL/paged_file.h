#pragma once

#include "FIL/file.h"
#include "GLO/mru_cache.h"

namespace fil {

// A read-only file with a cache of the most recently used pages; derived classes tell where pages
// come from. Made for maps, whose small records lie scattered over large files and are read in
// place with GetBuffer(). Its pointers stay valid until another page is loaded into a full cache,
// or the file is closed.
class PagedFile_t : public FileIntf_t {
public:
    static constexpr unsigned int gcPageSize = 4096;
    static constexpr unsigned long gcDefaultPages = 12;

    const std::wstring& Name() const { return mPath; }  // the full path; empty when closed

    std::uint64_t Read(void* destination, std::uint64_t count) override;
    std::uint64_t ReadAt(std::uint64_t offset, void* destination, std::uint64_t count) override;
    void Write(const void* source, std::uint64_t count) override;  // a mistake: ends the process
    std::uint64_t CurrentPosition() const override;
    std::uint64_t RelativeSeek(std::int64_t distance) override;
    std::uint64_t AbsoluteSeek(std::uint64_t position) override;  // throws beyond the end
    unsigned int GetBuffer(const unsigned char*& bytes, unsigned int* back = nullptr) override;

protected:
    explicit PagedFile_t(unsigned long pages) : mPageLimit(pages) {}

    unsigned long PageLimit() const { return mPageLimit; }
    // Drops all pages and goes to the start of the file with that path.
    void StartOver(const std::wstring& path);

private:
    struct Page_t {
        unsigned int count = 0;  // fewer than a full page at the end of the file
        unsigned char data[gcPageSize];
    };
    using Cache_t = glo::PointerMRUCache_t<std::uint64_t, Page_t>;

    // Gives the number of bytes: fewer than a page only at the end of the file. When it throws, no
    // page is kept.
    virtual unsigned int ReadPage(std::uint64_t start, unsigned char* destination) = 0;

    const Page_t& PageAt(std::uint64_t start);
    Page_t& LoadPage(std::uint64_t start);

    std::wstring mPath;
    std::uint64_t mPosition = 0;
    unsigned long mPageLimit;
    Cache_t mPages{mPageLimit};
    const Page_t* mLastPage = nullptr;  // checked first; saves most cache lookups
    std::uint64_t mLastStart = 0;
};

}  // namespace fil

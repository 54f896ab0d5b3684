#pragma once

#include "FIL/file.h"
#include "GLO/mru_cache.h"

namespace fil {

// A read-only file with a cache of the most recently used pages. Made for maps, whose small records
// lie scattered over large files and are read in place with GetBuffer(). Its pointers stay valid
// until another page is loaded into a full cache, or the file is closed.
class CachedReadFile_t : public FileIntf_t {
public:
    static constexpr unsigned long gcDefaultPages = 12;  // of 4096 bytes

    CachedReadFile_t() = default;
    explicit CachedReadFile_t(const std::wstring& path, unsigned long pages = gcDefaultPages);
    CachedReadFile_t(const std::wstring& name, const std::wstring& folder);
    CachedReadFile_t(const CachedReadFile_t& other);  // reads the same file, with its own pages

    // Throws FileNotFound_t whatever the cause.
    void Open(const std::wstring& path);
    void Close() override;
    bool IsOpen() const override { return mFile.IsOpen(); }
    const std::wstring& Name() const { return mPath; }  // the full path; empty when closed

    std::uint64_t Size() const override { return mFile.Size(); }
    std::uint64_t Read(void* destination, std::uint64_t count) override;
    std::uint64_t ReadAt(std::uint64_t offset, void* destination, std::uint64_t count) override;
    void Write(const void* source, std::uint64_t count) override;  // a mistake: ends the process
    std::uint64_t CurrentPosition() const override;
    std::uint64_t RelativeSeek(std::int64_t distance) override;
    std::uint64_t AbsoluteSeek(std::uint64_t position) override;  // throws beyond the end
    unsigned int GetBuffer(const unsigned char*& bytes, unsigned int* back = nullptr) override;
    glo::AutoPtr<FileIntf_t> CloneForRead() const override;

private:
    static constexpr unsigned int cPageSize = 4096;
    struct Page_t {
        unsigned int count = 0;  // fewer than a full page at the end of the file
        unsigned char data[cPageSize];
    };
    using Cache_t = glo::PointerMRUCache_t<std::uint64_t, Page_t>;

    const Page_t& PageAt(std::uint64_t start);
    Page_t& LoadPage(std::uint64_t start);

    plat::fs::File mFile;
    std::wstring mPath;
    std::uint64_t mPosition = 0;
    unsigned long mPageLimit = gcDefaultPages;
    Cache_t mPages{mPageLimit};
    const Page_t* mLastPage = nullptr;  // checked first; saves most cache lookups
    std::uint64_t mLastStart = 0;
};

}  // namespace fil

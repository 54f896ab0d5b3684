#pragma once

#include "FIL/paged_file.h"

namespace fil {

// A file on the disk that is read through a cache of pages.
class CachedReadFile_t : public PagedFile_t {
public:
    CachedReadFile_t() : PagedFile_t(gcDefaultPages) {}
    explicit CachedReadFile_t(const std::wstring& path, unsigned long pages = gcDefaultPages);
    CachedReadFile_t(const std::wstring& name, const std::wstring& folder);
    CachedReadFile_t(const CachedReadFile_t& other);  // reads the same file, with its own pages

    // Throws FileNotFound_t whatever the cause.
    void Open(const std::wstring& path);
    void Close() override;
    bool IsOpen() const override { return mFile.IsOpen(); }

    std::uint64_t Size() const override { return mFile.Size(); }
    glo::AutoPtr<FileIntf_t> CloneForRead() const override;

private:
    unsigned int ReadPage(std::uint64_t start, unsigned char* destination) override;

    plat::fs::File mFile;
};

}  // namespace fil

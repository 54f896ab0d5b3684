#pragma once

#include <cstdint>
#include <string>

#include "DSK/media.h"
#include "FIL/paged_file.h"
#include "MTP/objects/object.h"

// Let code that is written for files and disk images read an object in place. A reader keeps the
// size that the object had at first, and serves one thread at a time.
//
// It throws fil::MediaUnavailable_t when the size or some bytes can't be read, also once the
// device's session has ended. Writing is a mistake and ends the process.
namespace mtp {

// Keeps the pages that were used last, so that many small reads cost few transactions.
class CachedReadFile_t : public fil::PagedFile_t {
public:
    // The path is for messages.
    CachedReadFile_t(const ObjectRef_t& object, const std::wstring& path,
                     unsigned long pages = gcDefaultPages);
    CachedReadFile_t(const CachedReadFile_t& other);  // at the start, with its own pages

    std::uint64_t Size() const override { return mSize; }
    glo::AutoPtr<fil::FileIntf_t> CloneForRead() const override;

private:
    unsigned int ReadPage(std::uint64_t start, unsigned char* destination) override;

    ObjectRef_t mObject;
    std::uint32_t mSize;
};

// Has no cache: a disk image has its own.
class CardMedia_t : public dsk::Media_t {
public:
    CardMedia_t(const ObjectRef_t& object, const std::wstring& name);

    std::uint64_t Size() const override { return mSize; }
    void Write(const void* source, std::uint64_t count) override;
    // Throws when the device gives fewer bytes than the object has there.
    std::uint64_t Read(void* destination, std::uint64_t count) override;
    void Seek(std::uint64_t position) override;  // throws fil::BadFilePosition_t beyond the end
    std::wstring Name() const override { return mName; }
    bool IsReadOnly() const override { return true; }
    bool IsBandwidthLimited() const override { return false; }

private:
    ObjectRef_t mObject;
    std::wstring mName;
    std::uint32_t mSize;
    std::uint64_t mPosition = 0;
};

// Tells that the file at this path can't be opened.
[[noreturn]] void ThrowUnavailable(const std::wstring& path);

}  // namespace mtp

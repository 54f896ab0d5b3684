#include "MTP/reading/readers.h"

#include <algorithm>

#include "FIL/error.h"
#include "MTP/devices/controller.h"
#include "MTP/objects/file_operations.h"
#include "base/files/path.h"

namespace mtp {

namespace {

using base::file::PathComponents_t;

std::uint32_t SizeOf(const ObjectRef_t& object, const std::wstring& path) {
    try {
        if (const auto size = Controller().KnownSize(object)) {
            RefuseTooLarge(*size);
            return *size;
        }
    } catch (const glo::CommunicationsError_t&) {
    }
    ThrowUnavailable(path);
}

// The range lies within the object, so it fits 32 bits.
bool ReadAll(const ObjectRef_t& object, std::uint64_t offset, std::uint64_t count,
             void* destination) {
    return count == 0 || Controller().Read(object, static_cast<std::uint32_t>(offset),
                                           static_cast<std::uint32_t>(count), destination) == count;
}

}  // namespace

CachedReadFile_t::CachedReadFile_t(const ObjectRef_t& object, const std::wstring& path,
                                   unsigned long pages)
    : PagedFile_t(pages), mObject(object), mSize(SizeOf(object, path)) {
    StartOver(path);
}

CachedReadFile_t::CachedReadFile_t(const CachedReadFile_t& other)
    : PagedFile_t(other.PageLimit()), mObject(other.mObject), mSize(other.mSize) {
    StartOver(other.Name());
}

glo::AutoPtr<fil::FileIntf_t> CachedReadFile_t::CloneForRead() const {
    return std::make_unique<CachedReadFile_t>(*this);
}

unsigned int CachedReadFile_t::ReadPage(std::uint64_t start, unsigned char* destination) {
    const std::uint64_t count = std::min<std::uint64_t>(gcPageSize, mSize - start);
    if (!ReadAll(mObject, start, count, destination)) {
        throw fil::MediaUnavailable_t(__FILE__, __LINE__,
                                      L"Device Name: " + PathComponents_t(Name()).drive);
    }
    return static_cast<unsigned int>(count);
}

CardMedia_t::CardMedia_t(const ObjectRef_t& object, const std::wstring& name)
    : mObject(object), mName(name), mSize(SizeOf(object, name)) {}

void CardMedia_t::Write(const void*, std::uint64_t) {
    base::Unreachable();
}

std::uint64_t CardMedia_t::Read(void* destination, std::uint64_t count) {
    count = std::min(count, mSize - mPosition);
    if (!ReadAll(mObject, mPosition, count, destination)) {
        throw fil::MediaUnavailable_t(__FILE__, __LINE__,
                                      L"Drive: " + PathComponents_t(mName).drive);
    }
    mPosition += count;
    return count;
}

void CardMedia_t::Seek(std::uint64_t position) {
    if (position > mSize) {
        throw fil::BadFilePosition_t(__FILE__, __LINE__, mName, position);
    }
    mPosition = position;
}

void ThrowUnavailable(const std::wstring& path) {
    const PathComponents_t parts(path);
    throw fil::MediaUnavailable_t(
        __FILE__, __LINE__, L"Device Name: " + parts.drive + L" File: " + parts.BaseExtension());
}

}  // namespace mtp

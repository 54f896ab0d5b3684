#include "XIF/impl/exif_file.h"

#include <algorithm>
#include <exiv2/basicio.hpp>
#include <exiv2/error.hpp>
#include <exiv2/image.hpp>
#include <memory>
#include <mutex>
#include <string_view>

#include "FIL/file.h"
#include "WIN/files/file_operations.h"
#include "XIF/exception.h"
#include "XIF/impl/jpeg.h"
#include "XIF/impl/tiff.h"
#include "XIF/impl/values.h"
#include "base/files/path.h"
#include "base/files/replacement.h"
#include "base/log.h"

namespace xif::impl {

namespace {

using Photo_t = std::unique_ptr<Exiv2::Image>;

void Log(int /*level*/, const char* message) {
    base::system::Log(base::system::LogLevel::Info, std::string("Photo metadata: ") + message);
}

void LockXmp(void* mutex, bool isLocking) {
    auto& lock = *static_cast<std::recursive_mutex*>(mutex);
    isLocking ? lock.lock() : lock.unlock();
}

// Left to itself the library starts its XMP part at first use, without a lock.
void StartLibrary() {
    static std::recursive_mutex* const xmpLock = new std::recursive_mutex;
    static std::once_flag once;
    std::call_once(once, [] {
        Exiv2::LogMsg::setHandler(Log);
        Exiv2::XmpParser::initialize(LockXmp, xmpLock);
    });
}

// On damaged files the library throws standard exceptions besides its own.
template <typename Function>
auto CallLibrary(Function function) {
    StartLibrary();
    try {
        return function();
    } catch (const std::exception& error) {
        Log(0, error.what());
        throw ExivError_t(__FILE__, __LINE__);
    }
}

void RequireFile(const std::wstring& path) {
    if (!win::FileExists(path)) {
        throw UnknownImage_t(__FILE__, __LINE__);
    }
}

// We name the kind of source ourselves: the library takes some paths for web addresses.
Photo_t Open(const std::wstring& path) {
    Photo_t photo(Exiv2::ImageFactory::open(
                      Exiv2::BasicIo::AutoPtr(new Exiv2::FileIo(base::file::SystemPath(path))))
                      .release());
    if (!photo) {
        throw std::runtime_error("unknown kind of file");
    }
    return photo;
}

std::string ReadWhole(const std::wstring& path) {
    fil::File_t file(path);
    std::string bytes(file.Size(), '\0');
    bytes.resize(file.Read(bytes.data(), bytes.size()));
    return bytes;
}

// In memory, because the library does not notice when it fails to write a file.
std::string WithExif(const std::string& bytes, const Exiv2::ExifData& exif) {
    const Photo_t photo(
        Exiv2::ImageFactory::open(reinterpret_cast<const Exiv2::byte*>(bytes.data()), bytes.size())
            .release());
    photo->readMetadata();
    if ((photo->checkMode(Exiv2::mdExif) & Exiv2::amWrite) == 0) {  // it would write nothing
        throw std::runtime_error("a kind of file that can't be tagged");
    }
    photo->setExifData(exif);
    photo->writeXmpFromPacket(true);  // as it is: one that can't be parsed would be dropped
    photo->writeMetadata();
    const std::string_view written(reinterpret_cast<const char*>(photo->io().mmap()),
                                   photo->io().size());
    if (photo->mimeType() == "image/jpeg") {
        return WithExifBlockOf(written, bytes);
    }
    if (TiffPictures(written) != TiffPictures(bytes)) {
        throw std::runtime_error("a picture would be lost");
    }
    return std::string(written);
}

// Small tags may go because they describe another kind of file, large ones only for lack of room.
bool LacksLargeTag(const Exiv2::ExifData& written, const Exiv2::ExifData& wanted) {
    constexpr long cLargestSmallTag = 4096;
    return std::ranges::any_of(wanted, [&](const Exiv2::Exifdatum& tag) {
        return tag.size() + tag.sizeDataArea() > cLargestSmallTag &&
               written.findKey(Exiv2::ExifKey(tag.key())) == written.end();
    });
}

}  // namespace

Exiv2::ExifData ReadExif(const std::wstring& path) {
    RequireFile(path);
    return CallLibrary([&] {
        const Photo_t photo = Open(path);
        photo->readMetadata();
        return photo->exifData();
    });
}

void WriteExif(const std::wstring& path, const Exiv2::ExifData& exif, Excess_t excess) {
    RequireFile(path);
    const std::string original = ReadWhole(path);
    const std::string bytes = CallLibrary([&] { return WithExif(original, exif); });

    base::file::Replacement_t replacement(path);
    fil::File_t copy(replacement.Path(), fil::File_t::OpenForWrite);
    copy.Write(bytes.data(), bytes.size());
    copy.Close();
    const Exiv2::ExifData written = ReadExif(replacement.Path());
    const bool lacksPosition = ReadPosition(exif) && !ReadPosition(written);
    if (lacksPosition ||  // some raw files have no place for one
        (excess == Excess_t::Refuse && CallLibrary([&] { return LacksLargeTag(written, exif); }))) {
        throw ExivError_t(__FILE__, __LINE__);
    }
    replacement.Commit();
}

bool IsPhoto(const std::wstring& path) {
    try {
        return CallLibrary([&] { return Open(path)->good(); });
    } catch (const ExivError_t&) {
        return false;
    }
}

}  // namespace xif::impl

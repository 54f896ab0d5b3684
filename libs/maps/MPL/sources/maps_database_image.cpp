/*
 * Serves map files straight out of a disk image. The constructor opens the image and lists the
 * plain files in the root directory of partition 0. Later calls go through Reader(), which opens
 * the name afresh in that same directory. CopyFile() and ExtractFile() drain such a reader, while
 * OpenFile() wraps it in a paged file. They all share the one disk object.
 */
#include "MPL/sources/maps_database_image.h"

#include <algorithm>

#include "DSK/file_media.h"
#include "FIL/paged_file.h"
#include "WIN/error.h"
#include "WIN/files/file_operations.h"

namespace mpl {
namespace {

// A file of an image refuses a read that passes its end. This one gives what is there.
class ImageFile_t : public fil::PagedFile_t {
public:
    explicit ImageFile_t(const dsk::File_t& reader) : PagedFile_t(gcDefaultPages), mFile(reader) {
        StartOver(mFile.Name());
    }

    std::uint64_t Size() const override { return mFile.Size(); }
    // The clone copies the file handle and begins with pages of its own.
    glo::AutoPtr<FileIntf_t> CloneForRead() const override {
        return std::make_unique<ImageFile_t>(mFile);
    }

private:
    unsigned int ReadPage(std::uint64_t start, unsigned char* destination) override {
        // Both numbers are unsigned, so without this return a start past the end would make the
        // subtraction below wrap to a huge count.
        if (start >= Size()) {
            return 0;
        }
        // The last page is cut to what is left: a read that starts 10 bytes before the end asks
        // the image for 10.
        const std::uint64_t count = std::min<std::uint64_t>(gcPageSize, Size() - start);
        return static_cast<unsigned int>(mFile.ReadAt(start, destination, count));
    }

    dsk::File_t mFile;
};

glo::SmartPtr_t<dsk::Disk_t> OpenDisk(const std::wstring& path) {
    constexpr std::uint64_t cCachedBlocks = 1;  // its files have their own pages
    const thr::CancelRequestedFunctor_t neverCancelled;
    const glo::SmartPtr_t<dsk::Media_t> media = new FileMedia_t(path, true, path, neverCancelled);
    return new dsk::Disk_t(media, cCachedBlocks);
}

}  // namespace

MapsDatabaseImage_t::MapsDatabaseImage_t(const std::wstring& path)
    : MapsDatabaseImpl_t(path), mDisk(OpenDisk(path)) {
    for (const dsk::File_t& entry : mDisk->GetPartition(0).RootDirectory()) {
        if (!entry.IsDirectory()) {
            AddFile(entry.Name());
        }
    }
}

void MapsDatabaseImage_t::CopyFile(const std::wstring& name,
                                   const dsk::Directory_t& directory) const {
    dsk::File_t original = Reader(name);
    dsk::File_t copy(name, directory, dsk::File_t::WriteMode);
    copy.CopyFrom(original);
    copy.Truncate();
    copy.Close();
}

void MapsDatabaseImage_t::ExtractFile(const std::wstring& name, const std::wstring& target) const {
    // Checked before the reader is opened, so a target that exists is left as it was.
    if (win::FileExists(target)) {
        throw win::Error_t(__FILE__, __LINE__);
    }
    dsk::File_t original = Reader(name);
    dsk::CopyDskFile(original, target);
}

glo::AutoPtr<fil::FileIntf_t> MapsDatabaseImage_t::OpenFile(const std::wstring& name) const {
    return std::make_unique<ImageFile_t>(Reader(name));
}

dsk::File_t MapsDatabaseImage_t::Reader(const std::wstring& name) const {
    return {name, mDisk->GetPartition(0).RootDirectory(), dsk::File_t::ReadMode, mDisk};
}

}  // namespace mpl

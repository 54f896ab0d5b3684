#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "DSK/error.h"
#include "DSK/geometry.h"
#include "DSK/media.h"
#include "DSK/partition.h"
#include "GLO/smart_ptr.h"

namespace dsk {

class DiskImpl_t;

// A disk image on a storage: a header and up to four partitions with files in them.
//
//     dsk::Disk_t disk(media, 1, dsk::LargestGeometryFittingIn(room), false);
//     const dsk::PartitionParams_t all(disk.UnpartitionedSectors());
//     dsk::Partition_t& partition = disk.CreatePartition(L"USERDATA", all, true);
//     partition.FormatForUserData();
//     dsk::File_t file(L"USERDATA.WPT", partition.RootDirectory(), dsk::File_t::WriteMode);
//     file.Write(bytes, count);
//     file.Close();
//     disk.Commit();
//
// Changes are made in place and reach the storage bit by bit. Whoever writes an image calls
// Commit() before reporting success. An image that was only read is never written.
//
// A disk and all that is reached through it serve one thread at a time. `cacheSize` is the number
// of blocks that each partition keeps in memory.
class Disk_t : public glo::NonCopyable_t, public glo::RefCounter_t {
public:
    // A new image. Writes nothing yet, and never shortens what the storage holds.
    Disk_t(const glo::SmartPtr_t<Media_t>& media, std::uint64_t cacheSize,
           const Geometry_t& geometry, bool isDemo);
    // Opens a stored image, of which it reads only the first sector. Throws BadStream_t.
    Disk_t(const glo::SmartPtr_t<Media_t>& media, std::uint64_t cacheSize);
    // The image of `other` through another storage, which saves reading again what `other` has read
    // of the first sector and the first partition's root. It copies no bytes, and may outlive
    // `other`.
    Disk_t(const Disk_t& other, const glo::SmartPtr_t<Media_t>& media);
    ~Disk_t() override;  // writes what it can, and tells nothing

    // Returns when all that was written to the image is safe on the storage, open files and
    // suspended directories included. Otherwise it throws: the error of a directory that has no
    // room, or that of the storage. Once a write to the storage has failed, it always throws.
    void Commit();

    std::uint64_t PartitionCount() const;

    // Adds a partition behind the last, for the caller to format; if that never happens, the
    // destructor takes it out again. The label is cut to 50 bytes. Throws DiskFull_t, and changes
    // nothing, when the image has no room for it or it would be too small for any directory.
    Partition_t& CreatePartition(const std::wstring& label, const PartitionParams_t& params,
                                 bool isNotPreprogrammed);

    // Reads all directories of the partition when first asked. Throws BadStream_t when there is no
    // such partition. Damage is BadStream_t, BadImageHeader_t or an error of FIL/error.h.
    Partition_t& GetPartition(std::uint64_t number) const;

    // Cuts the last partition behind its highest used block, so that another can follow. The
    // storage does not get shorter. Throws DiskFull_t when that gains nothing.
    void PartitionMagic();

    // Sizes are in sectors. The storage holds only as much of the nominal size as has been written.
    std::uint32_t Size() const;
    std::uint32_t UnpartitionedSectors() const;

    // When the image was created, in UTC: "3/5/26" for 5 March 2026, and "9:7:30".
    std::wstring Date() const;
    std::wstring Time() const;

    std::wstring Version() const;  // "1.05"
    void Version(short version);   // 105

    // Always 12 characters from " " to "_". A new one is cut or filled up with blanks; its small
    // letters become capitals, and other characters blanks.
    std::wstring PartNumber() const;
    void PartNumber(const std::wstring& partNumber);

    // Whether it is a map product that came with a device or card. The header's flag, the name of
    // the storage or the resource preprogrammed.txt tell; the last may need the first partition.
    bool IsPreprogrammed() const;
    bool IsDemo() const;

    std::wstring Label() const;     // of the first partition
    std::wstring Pathname() const;  // the name of the storage
    glo::SmartPtr_t<Media_t> Media() const;

private:
    std::unique_ptr<DiskImpl_t> mImpl;
};

}  // namespace dsk

/*
 * Reads and writes waypoints, routes and tracks as files in one partition of a disk image. The
 * functions that take a path open the image file and pass it to those that work on an open disk,
 * and they turn errors of the image into errors or messages for their callers. Reading finds the
 * partition and lets one reader add its files to the database; writing finds or creates the
 * partition, formats it and then writes a file for each kind asked for.
 */
#include "DXH/files/adm_image.h"

#include <algorithm>
#include <limits>

#include "ADM/exception.h"
#include "ADM/file_reader.h"
#include "ADM/file_writer.h"
#include "DSK/disk.h"
#include "DSK/file_media.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"
#include "DXH/transfer/xfer_types.h"
#include "FIL/error.h"
#include "MIC/product_list.h"
#include "THR/progress.h"
#include "UDB/database/database.h"
#include "base/metadata.h"

namespace dxh {

namespace {

// Reading and writing share the file names below. Under a changed name, the data in existing
// images would be skipped without an error, as ReadFile ignores a missing file.
constexpr wchar_t cPartition[] = L"USERDATA";
constexpr wchar_t cProxWaypoints[] = L"USERDATA.PRX";
constexpr wchar_t cWaypoints[] = L"USERDATA.WPT";
constexpr wchar_t cRoutes[] = L"USERDATA.RTE";
constexpr wchar_t cTracks[] = L"USERDATA.TRK";

// In blocks of each partition.
constexpr std::uint64_t cReadCache = 8;
constexpr std::uint64_t cWriteCache = 32;

// Ignores the phases, for the functions that take a path: their callers have no way to hear of
// them.
class AdmPhaseChange_t : public AdmImagePhaseChangeIntf_t {
    void TransferringWaypoints() override {}
    void TransferringProximityWaypoints() override {}
    void TransferringRoutes() override {}
    void TransferringTracks() override {}
};

glo::SmartPtr_t<dsk::Media_t> OpenMedia(const std::wstring& path, bool isReadOnly,
                                        const thr::CancelRequested_t& cancelRequested) {
    return new mpl::FileMedia_t(path, isReadOnly, {}, cancelRequested);
}

// Null when the image holds none.
const dsk::Partition_t* FindUserData(const dsk::Disk_t& image) {
    // A single partition counts as user data unless it has a product list, which marks it as one
    // of maps. Of two, the second is the one for user data, as in PartitionForUserData. With none
    // or more than two there is nothing to read.
    switch (image.PartitionCount()) {
        case 1: {
            const dsk::Partition_t& only = image.GetPartition(0);
            return only.RootDirectory().FileExists(mic::gcProductListName) ? nullptr : &only;
        }
        case 2:
            return &image.GetPartition(1);
        default:
            return nullptr;
    }
}

class ImageReader_t {
public:
    ImageReader_t(const dsk::Directory_t& root, udb::Database_t& database,
                  thr::Progress_t& progress)
        : mRoot(root), mReader(database), mProgress(progress) {}

    void Read(const XferTypes_t& types, AdmImagePhaseChangeIntf_t& phases) {
        using Phases_t = AdmImagePhaseChangeIntf_t;
        // All files go through the same reader, so a failure in the tracks also takes back the
        // waypoints and routes that were read before. The bare throw keeps the type of the error,
        // by which the callers choose what to do.
        try {
            if (types.Waypoints()) {
                ReadFile(cProxWaypoints, phases, &Phases_t::TransferringProximityWaypoints);
                ReadFile(cWaypoints, phases, &Phases_t::TransferringWaypoints);
            }
            if (types.Routes()) {
                ReadFile(cRoutes, phases, &Phases_t::TransferringRoutes);
            }
            if (types.Tracks()) {
                ReadFile(cTracks, phases, &Phases_t::TransferringTracks);
            }
        } catch (...) {
            mReader.TakeEverythingBack();
            throw;
        }
    }

private:
    void ReadFile(const std::wstring& name, AdmImagePhaseChangeIntf_t& phases,
                  void (AdmImagePhaseChangeIntf_t::*tell)()) {
        // A missing file is no error, and its phase is not announced.
        if (mRoot.FileExists(name)) {
            (phases.*tell)();
            dsk::File_t file(name, mRoot, dsk::File_t::ReadMode);
            mReader.Read(file, mProgress);
        }
    }

    // Only a reference, so the directory must outlive the reader.
    const dsk::Directory_t& mRoot;
    adm::FileReader_t mReader;
    thr::Progress_t& mProgress;
};

bool HoldsMaps(const dsk::Directory_t& root) {
    // The endings are searched for anywhere in the name, and case counts. USERDATA.TRK contains
    // neither, and an empty directory gives false, so such a partition is used again for user
    // data.
    return std::any_of(root.begin(), root.end(), [](const dsk::File_t& file) {
        const std::wstring& name = file.Name();
        return name == mic::gcProductListName || name.find(L".QMP") != name.npos ||
               name.find(L".TRE") != name.npos;
    });
}

dsk::Partition_t& AddPartition(dsk::Disk_t& image, bool isNotPreprogrammed) {
    // The partition is sized by all the sectors that are left, so there must be some, and none
    // remain for another.
    return image.CreatePartition(cPartition, dsk::PartitionParams_t(image.UnpartitionedSectors()),
                                 isNotPreprogrammed);
}

dsk::Partition_t& PartitionForUserData(dsk::Disk_t& image) {
    switch (image.PartitionCount()) {
        case 0:
            return AddPartition(image, true);
        case 1:
            if (!HoldsMaps(image.GetPartition(0).RootDirectory())) {
                return image.GetPartition(0);
            }
            // Maps can fill the whole image. This has to come before AddPartition, which would
            // otherwise ask for a partition of 0 sectors.
            if (image.UnpartitionedSectors() == 0) {
                image.PartitionMagic();
            }
            return AddPartition(image, !image.IsPreprogrammed());
        case 2:
            return image.GetPartition(1);
        default:
            throw dsk::BadStream_t(__FILE__, __LINE__, L"no image for user data has so many parts");
    }
}

template <typename Write>
void WriteFile(const std::wstring& name, const dsk::Directory_t& root, Write write) {
    dsk::File_t file(name, root, dsk::File_t::WriteMode);
    write(file);
    // Closed outright, so that an error in finishing the file reaches the caller; a destructor is
    // no place to throw one.
    file.Close();
}

[[noreturn]] void TellThatItIsFull(tui::MessageBoxIntf_t& box, const std::wstring& deviceName) {
    TellAndExit(box, Text("IDS_DXH_48", deviceName));
}

dsk::Geometry_t LargestGeometry(const glo::Optional_t<std::uint64_t>& largestSize,
                                tui::MessageBoxIntf_t& box, const std::wstring& deviceName) {
    // The limit keeps the cast below from losing bits: a largest size of 8000000000 becomes
    // 4294967295, where the cast alone would give 3705032704. An unknown size means this limit
    // too.
    std::uint64_t size = std::numeric_limits<std::uint32_t>::max();
    if (largestSize.IsKnown()) {
        size = std::min(size, largestSize.GetValue());
    }
    try {
        return dsk::LargestGeometryFittingIn(static_cast<std::uint32_t>(size));
    } catch (const base::except::OutOfRange_t&) {
        // A size that no geometry fits is told as a full device. As this doesn't return, the
        // function needs no result after it.
        TellThatItIsFull(box, deviceName);
    }
}

}  // namespace

void ReadAdmFile(tui::MessageBoxIntf_t& box, thr::Progress_t& progress,
                 const thr::CancelRequested_t& cancelRequested, const std::wstring& path,
                 const XferTypes_t& types, udb::Database_t& database) {
    // The warning comes in addition to the error, which is thrown on unchanged. So callers must
    // still handle it, but need not show it again. Errors without a handler below pass without a
    // message.
    const auto tellOfDamage = [&box] { box.Ask(Text("IDS_DXH_72"), tui::gcWarning); };
    try {
        ReadAdmFile(progress, cancelRequested, path, types, database);
    } catch (const dsk::BadStream_t&) {
        tellOfDamage();
        throw;
    } catch (const fil::BadFilePosition_t&) {
        tellOfDamage();
        throw;
    } catch (const adm::InvalidFileFormat_t&) {
        tellOfDamage();
        throw;
    } catch (const adm::VersionMismatch_t&) {
        box.Ask(Text("IDS_DXH_74", base::system::AppMetaData().productName), tui::gcWarning);
        throw;
    }
}

void ReadAdmFile(thr::Progress_t& progress, const thr::CancelRequested_t& cancelRequested,
                 const std::wstring& path, const XferTypes_t& types, udb::Database_t& database) {
    // Opened outside the try block, so that an error in opening the file on the computer is not
    // reported as damage to the image.
    const glo::SmartPtr_t<dsk::Media_t> media = OpenMedia(path, true, cancelRequested);
    try {
        dsk::Disk_t image(media, cReadCache);
        // The only step that the caller sees; the reading itself counts on a progress that nobody
        // watches.
        progress.Increment(1);
        thr::Progress_t unseen;
        AdmPhaseChange_t untold;
        ReadAdmImage(unseen, untold, image, types, database);
    } catch (const fil::BadFilePosition_t&) {
        throw;
    } catch (const dsk::BadImageHeader_t& error) {
        throw dsk::BadStream_t(__FILE__, __LINE__, error.Reason());
    } catch (const base::file::Exception_t& error) {  // of a file in the image
        throw dsk::BadStream_t(__FILE__, __LINE__, error.Reason());
    }
}

void ReadAdmImage(thr::Progress_t& progress, AdmImagePhaseChangeIntf_t& phases, dsk::Disk_t& image,
                  const XferTypes_t& types, udb::Database_t& database) {
    if (const dsk::Partition_t* partition = FindUserData(image)) {
        // Kept in a variable because the reader holds a reference to it.
        const dsk::Directory_t root = partition->RootDirectory();
        ImageReader_t(root, database, progress).Read(types, phases);
    }
}

void WriteAdmFile(tui::MessageBoxIntf_t& box, const thr::CancelRequested_t& cancelRequested,
                  const udb::Database_t& database, const XferTypes_t& types,
                  const std::wstring& deviceName, const glo::Optional_t<std::uint64_t>& largestSize,
                  const std::wstring& path) {
    // Worked out before the file is opened for writing, so a size that is too small leaves an
    // existing file as it was.
    const dsk::Geometry_t geometry = LargestGeometry(largestSize, box, deviceName);
    fil::File_t(path, fil::File_t::OpenForWrite).Close();  // an image never makes a file shorter
    try {
        dsk::Disk_t image(OpenMedia(path, false, cancelRequested), cWriteCache, geometry, false);
        thr::Progress_t unseen;
        AdmPhaseChange_t untold;
        WriteAdmImage(unseen, untold, database, types, image);
        // Comes after all files are closed, and inside the try block, so that a lack of space
        // found only now is told to the user as well.
        image.Commit();
    } catch (const dsk::DiskFull_t&) {
        TellThatItIsFull(box, deviceName);
    } catch (const dsk::RootDirFull_t&) {
        TellThatItIsFull(box, deviceName);
    }
}

void WriteAdmImage(thr::Progress_t& progress, AdmImagePhaseChangeIntf_t& phases,
                   const udb::Database_t& database, const XferTypes_t& types, dsk::Disk_t& image) {
    dsk::Partition_t& partition = PartitionForUserData(image);
    // Formats whatever the types are: a call for tracks alone leaves no waypoints or routes in the
    // partition. The root directory is fetched only afterwards, so that it is that of the new
    // format.
    partition.FormatForUserData();
    const dsk::Directory_t root = partition.RootDirectory();
    const adm::FileWriter_t writer(database);
    if (types.Waypoints()) {
        phases.TransferringWaypoints();
        WriteFile(cWaypoints, root,
                  [&](fil::FileIntf_t& file) { writer.WriteUserWaypoints(file, progress); });
        // Proximity waypoints get a file only when there are some. The other kinds get theirs
        // whenever they are asked for, even if the database has none.
        if (!database.prx_empty()) {
            phases.TransferringProximityWaypoints();
            WriteFile(cProxWaypoints, root,
                      [&](fil::FileIntf_t& file) { writer.WriteProxWaypoints(file, progress); });
        }
    }
    if (types.Routes()) {
        phases.TransferringRoutes();
        WriteFile(cRoutes, root,
                  [&](fil::FileIntf_t& file) { writer.WriteRoutes(file, progress); });
    }
    if (types.Tracks()) {
        phases.TransferringTracks();
        WriteFile(cTracks, root,
                  [&](fil::FileIntf_t& file) { writer.WriteTracks(file, progress); });
    }
}

}  // namespace dxh

/*
 * Builds an image file in stages, each of which can refuse before the next one costs more.
 * Estimates are held against the free space of the host and the limit of the device, then the
 * files shared by a family are built, and then the real files are measured and planned. Only after
 * that is the old file emptied and the disk filled and committed. Errors that the user can
 * understand become a message and glo::ExitThread_t on the way.
 */
#include "MIC/map_image.h"

#include <new>

#include "DSK/disk.h"
#include "DSK/file_media.h"
#include "FIL/error.h"
#include "FIL/file.h"
#include "MIC/build_folder.h"
#include "MIC/family_files.h"
#include "MIC/impl/map_builder.h"
#include "MIC/impl/messages.h"
#include "MPL/factory/map_factory.h"
#include "WIN/files/file_names.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"
#include "base/metadata.h"

namespace mic {
namespace {

using impl::ShowAndExit;
using impl::Text;

// Estimates at first. The size of the image is replaced by the measured one later, so that a late
// message names the real size.
struct Sizes_t {
    std::uint64_t maps = 0;   // without the files of their families
    std::uint64_t image = 0;  // with them
};

[[noreturn]] void RefuseForAnyImage(tui::MessageBoxIntf_t& messageBox) {
    ShowAndExit(messageBox, Text("IDS_DXH_135", base::system::AppMetaData().productName));
}

// For what throws when files fit no image at all.
template <typename Measure>
auto MeasuredWith(tui::MessageBoxIntf_t& messageBox, Measure measure) {
    // Both exceptions mean the same to the user. The handlers never return, so the result has the
    // type of what is measured: a Sizes_t for the estimates, a number for the files.
    try {
        return measure();
    } catch (const dsk::ExceededMaxDiskSize_t&) {
        RefuseForAnyImage(messageBox);
    } catch (const dsk::DiskFull_t&) {
        RefuseForAnyImage(messageBox);
    }
}

// The path has no drive to name, so its folder stands for the volume.
void RequireRoomOnHost(tui::MessageBoxIntf_t& messageBox, const std::wstring& path,
                       std::uint64_t size) {
    // A file that takes exactly the free space passes.
    if (size > win::GetFreeDiskSpacePath(path)) {
        const base::file::PathComponents_t parts(path);
        ShowAndExit(messageBox,
                    Text("IDS_DXH_48", parts.drive.empty() ? parts.directory : parts.drive));
    }
}

// What sets the limit is the device, or else the largest image.
[[noreturn]] void ExitForLackOfRoom(tui::MessageBoxIntf_t& messageBox, std::uint64_t imageSize,
                                    const std::optional<std::uint64_t>& sizeLimit) {
    // Without a limit value_or() gives the largest image, which ends here. So below this the limit
    // has a value and may be dereferenced.
    if (sizeLimit.value_or(gcLargestImage) >= gcLargestImage) {
        RefuseForAnyImage(messageBox);
    }
    ShowAndExit(messageBox, Text("IDS_DXH_47", win::FileSizeString(imageSize, win::FileSizeSystem),
                                 win::FileSizeString(*sizeLimit, win::FileSizeSystem)));
}

impl::ImagePlan_t Plan(tui::MessageBoxIntf_t& messageBox, const std::wstring& deviceName,
                       const FileSizes_t& files, const ImageOptions_t& options) {
    // OutOfRange_t comes from a limit too small for a single sector. DiskFull_t passes through,
    // and CreateMapImage() turns it into a message with both sizes.
    try {
        return impl::PlanImage(files, options);
    } catch (const base::except::OutOfRange_t&) {
        ShowAndExit(messageBox, Text("IDS_DXH_48", deviceName));
    }
}

// An older image must not show behind the end of the new one.
void EmptyFile(const std::wstring& path) {
    fil::File_t file(path, fil::File_t::OpenForWrite);
    file.Close();
}

}  // namespace

void CreateMapImage(tui::MessageBoxIntf_t& messageBox, thr::Progress_t& progress,
                    const thr::CancelRequested_t& cancelled, MapImagePhaseChangeIntf_t& listener,
                    const std::wstring& path, const udb::Database_t& maps,
                    const std::wstring& deviceName, const ImageOptions_t& options) {
    // Needs no built files, so hopeless requests end before the lock is waited for and the indexes
    // are made.
    Sizes_t sizes = MeasuredWith(messageBox, [&] {
        return Sizes_t{GetMapsSize(maps, options), GetSizeEstimate(maps, options)};
    });
    RequireRoomOnHost(messageBox, path, sizes.image);
    // Compares the maps alone. The estimate with the family files serves only for the message, and
    // the plan decides later with real sizes.
    if (options.sizeLimit && sizes.maps > *options.sizeLimit) {
        ExitForLackOfRoom(messageBox, sizes.image, options.sizeLimit);
    }

    listener.BuildingMdr();
    // Held until the function ends, thus also while the image is written. As it is declared before
    // the builders, it is released after they are destroyed.
    const BuildLock_t lock(cancelled);
    const mpl::MapFactory_t factory = mpl::MapFactory();  // held, so that maps stay open
    // The map builder keeps references to the files of these three builders, so they must outlive
    // it.
    const IndexBuilder_t indexes(progress, cancelled, maps);
    listener.BuildingTrf();
    const TrafficBuilder_t traffic(progress, cancelled, maps);
    const TypeBuilder_t types(cancelled, maps);

    listener.BuildingImg();
    try {
        impl::MapBuilder_t builder(cancelled, messageBox, maps, progress, options,
                                   {indexes.Files(), traffic.Files(), types});
        // Also collects the tiles and the product list that Fill() writes, so it can't be left out
        // or moved down.
        const FileSizes_t files = builder.Measure();
        sizes.image = MeasuredWith(messageBox, [&] { return ImageSize(files); });
        const impl::ImagePlan_t plan = Plan(messageBox, deviceName, files, options);

        // Comes after the plan, so that an image refused for its size leaves the old file as it
        // was.
        EmptyFile(path);
        const glo::SmartPtr_t<dsk::Media_t> media =
            new mpl::FileMedia_t(path, false, std::wstring(), cancelled);
        dsk::Disk_t disk(media, 1, plan.geometry, false);
        if (options.partNumber) {
            disk.PartNumber(*options.partNumber);
        }
        builder.Fill(disk, plan);
        // Fill() leaves the commit to its caller. Within the try block, a lack of room that shows
        // only now is still told to the user.
        disk.Commit();
    } catch (const dsk::DiskFull_t&) {
        ExitForLackOfRoom(messageBox, sizes.image, options.sizeLimit);
    } catch (const dsk::RootDirFull_t&) {
        ExitForLackOfRoom(messageBox, sizes.image, options.sizeLimit);
    } catch (const fil::MediaUnavailable_t&) {  // a device was removed, as the user knows
        throw glo::ExitThread_t();
    } catch (const std::bad_alloc&) {
        ShowAndExit(messageBox, Text("IDS_DXH_OUTOFMEMORY"));
    }
}

}  // namespace mic

#include "MIC/map_image.h"

#include <algorithm>
#include <limits>
#include <new>

#include "DSK/disk.h"
#include "DSK/file_media.h"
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

struct Sizes_t {
    std::uint64_t maps = 0;   // without the files of their families
    std::uint64_t image = 0;  // with them
};

Sizes_t EstimateSizes(tui::MessageBoxIntf_t& messageBox, const udb::Database_t& maps,
                      const ImageContent_t& content) {
    const auto tooMany = [] {
        return Text("IDS_DXH_135", base::system::AppMetaData().productName);
    };
    try {
        return {GetMapsSize(maps, content), GetSizeEstimate(maps, content)};
    } catch (const dsk::ExceededMaxDiskSize_t&) {
        ShowAndExit(messageBox, tooMany());
    } catch (const dsk::DiskFull_t&) {
        ShowAndExit(messageBox, tooMany());
    }
}

// The path has no drive to name, so its folder stands for the volume.
void RequireRoomOnHost(tui::MessageBoxIntf_t& messageBox, const std::wstring& path,
                       std::uint64_t size) {
    if (size > win::GetFreeDiskSpacePath(path)) {
        const base::file::PathComponents_t parts(path);
        ShowAndExit(messageBox,
                    Text("IDS_DXH_48", parts.drive.empty() ? parts.directory : parts.drive));
    }
}

// Says so only when the device set the limit.
[[noreturn]] void ExitForLackOfRoom(tui::MessageBoxIntf_t& messageBox, std::uint64_t imageSize,
                                    const std::optional<std::uint64_t>& sizeLimit) {
    if (sizeLimit) {
        ShowAndExit(messageBox,
                    Text("IDS_DXH_47", win::FileSizeString(imageSize, win::FileSizeSystem),
                         win::FileSizeString(*sizeLimit, win::FileSizeSystem)));
    }
    throw glo::ExitThread_t();
}

dsk::Geometry_t LargestGeometry(tui::MessageBoxIntf_t& messageBox, const std::wstring& deviceName,
                                const std::optional<std::uint64_t>& sizeLimit) {
    constexpr std::uint64_t cLargestImage = std::numeric_limits<std::uint32_t>::max();
    try {
        return dsk::LargestGeometryFittingIn(
            static_cast<std::uint32_t>(std::min(sizeLimit.value_or(cLargestImage), cLargestImage)));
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
    const Sizes_t sizes = EstimateSizes(messageBox, maps, options);
    RequireRoomOnHost(messageBox, path, sizes.image);
    if (options.sizeLimit && sizes.maps > *options.sizeLimit) {
        ExitForLackOfRoom(messageBox, sizes.image, options.sizeLimit);
    }

    listener.BuildingMdr();
    const BuildLock_t lock(cancelled);
    const mpl::MapFactory_t factory = mpl::MapFactory();  // held, so that maps stay open
    const IndexBuilder_t indexes(progress, cancelled, maps);
    listener.BuildingTrf();
    const TrafficBuilder_t traffic(progress, cancelled, maps);
    const TypeBuilder_t types(cancelled, maps);

    listener.BuildingImg();
    const dsk::Geometry_t geometry = LargestGeometry(messageBox, deviceName, options.sizeLimit);
    try {
        EmptyFile(path);
        const glo::SmartPtr_t<dsk::Media_t> media =
            new mpl::FileMedia_t(path, false, std::wstring(), cancelled);
        dsk::Disk_t disk(media, 1, geometry, false);
        if (options.partNumber) {
            disk.PartNumber(*options.partNumber);
        }
        impl::MapBuilder_t(disk, cancelled, messageBox, maps, progress, options)
            .Build({indexes.Files(), traffic.Files(), types});
        disk.Commit();
    } catch (const dsk::DiskFull_t&) {
        ExitForLackOfRoom(messageBox, sizes.image, options.sizeLimit);
    } catch (const dsk::RootDirFull_t&) {
        ExitForLackOfRoom(messageBox, sizes.image, options.sizeLimit);
    } catch (const std::bad_alloc&) {
        ShowAndExit(messageBox, Text("IDS_DXH_OUTOFMEMORY"));
    }
}

}  // namespace mic

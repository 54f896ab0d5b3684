// What all devices that show their files do alike with maps.
#include <limits>
#include <optional>

#include "DSK/media.h"
#include "DXH/description/identifiers.h"
#include "DXH/exception.h"
#include "DXH/files/device_paths.h"
#include "DXH/files/kvx_file.h"
#include "DXH/impl/excess_text.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/kinds/file_device.h"
#include "DXH/maps/build_image.h"
#include "DXH/maps/installed_products.h"
#include "DXH/maps/overwrite_question.h"
#include "FIL/file.h"
#include "GLO/text.h"
#include "MPL/family/named_trails.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/database/database.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/temp_file.h"
#include "base/files/path.h"

namespace dxh {

namespace {

using base::file::PathComponents_t;

constexpr std::uint32_t cStepsOfImage = 2;  // copying its list of maps, and reading that

// "Topo.img", or the first of "Topo 2.img", "Topo 3.img" and so on that is free.
std::wstring NewImagePath(const DeviceXferIntf_t& files, const std::wstring& place,
                          const std::wstring& wantedName) {
    const PathComponents_t parts(place);
    const std::wstring name = win::RemoveInvalidFilenameCharacters(
        wantedName.empty() ? parts.base : wantedName, glo::Optional_t<wchar_t>(L'_'));
    std::wstring path = parts.directory + name + parts.extension;
    for (std::uint32_t number = 2; files.FileExists(path); ++number) {
        if (number == std::numeric_limits<std::uint32_t>::max()) {
            throw glo::Exception_t(__FILE__, __LINE__,
                                   L"Could not find a file to write map data to");
        }
        path = parts.directory + name + L" " + std::to_wstring(number) + parts.extension;
    }
    return path;
}

// As capitals. Empty when the database can't be read.
std::wstring PartNumberOfTrails(const std::wstring& databasePath) {
    mpl::NamedTrailDbManager_t& trails = mpl::NamedTrailDbManager();
    trails.Open(databasePath);
    return glo::toupperstr(trails.DbPartNumber());
}

std::optional<std::wstring> TrailFileOf(std::uint32_t productId) {
    const tdb::Family_t* const family = InstalledFamily(productId);
    return family != nullptr ? family->NamedTrailsFile() : std::nullopt;
}

// The maps of one product bear the part number of its trails, by which the two are found together.
std::optional<std::wstring> PartNumberFor(const udb::Database_t& maps) {
    const auto products = maps.map_counts();
    if (products.size() != 1) {
        return std::nullopt;
    }
    const auto trails = TrailFileOf(products.begin()->first);
    const std::wstring partNumber = trails ? PartNumberOfTrails(*trails) : std::wstring();
    return partNumber.empty() ? std::nullopt : std::optional(partNumber);
}

// An image that is damaged or too large for the device to give has none, and hides none of the
// others.
void AddMapsOf(const DeviceXferIntf_t& files, const std::wstring& image, udb::Database_t& maps,
               const TransferContext_t& context) {
    const win::SmartTempFile_t list(L"kvx", 0);
    try {
        ReceiveKvxFile(files.MediaPointer(image, true, {}, context.cancelRequested), list.Path());
    } catch (const BadStream_t&) {
        return;
    } catch (const CommunicationsError_t& error) {
        if (error.Code() == CommunicationsError_t::gcTooLarge) {
            return;
        }
        throw;
    }
    context.progress.Increment(1);
    if (!ReadKvxFile(list.Path(), maps)) {
        throw DeviceException_t(__FILE__, __LINE__, L"The list of maps is damaged in " + image);
    }
}

void RequireRoom(std::uint64_t needed, std::uint64_t available, tui::MessageBoxIntf_t& box) {
    if (available < needed) {
        TellAndExit(box, ExcessText(needed, available));
    }
}

}  // namespace

std::vector<std::wstring> FileDevice_t::ImageFormats() {
    return {gcIMGFormat2, gcIMGFormat1, gcIMG};
}

std::vector<std::wstring> FileDevice_t::ImageFormats(const udb::Database_t& maps,
                                                     XferDirection_t direction) {
    if (direction == XferDirection_t::FromDevice) {
        return ImageFormats();
    }
    const tdb::Product_t* const product =
        maps.Maps().empty() ? nullptr : InstalledProduct(maps.Maps().begin()->ProductId());
    const bool isNt = product != nullptr && product->DataFormat() == tdb::DataFormat_t::Nt;
    return {isNt ? gcIMGFormat2 : gcIMGFormat1, gcIMG};
}

void FileDevice_t::AskToReplaceMaps(const std::wstring& place, tui::MessageBoxIntf_t& box) const {
    if (!KeepsSeveralImages() && !IsOkToOverwriteMapSet(*mFiles, box, place)) {
        throw glo::ExitThread_t();
    }
}

void FileDevice_t::BuildImage(const std::wstring& place, const udb::Database_t& maps,
                              const win::SmartTempFile_t& image,
                              const TransferContext_t& context) const {
    AskToReplaceMaps(place, context.box);
    mic::ImageOptions_t options;
    if (Supports(Capability_t::AdditionalMapFiles)) {
        options.partNumber = PartNumberFor(maps);
    }
    const PathComponents_t parts(place);
    const std::wstring target =
        KeepsSeveralImages() ? parts.directory + L"*" + parts.extension : place;
    mFiles->RemoveUnfinished(target);  // it would take the room of the new image
    options.sizeLimit = mFiles->FreeSpace(target);
    dxh::BuildImage(maps, image, DisplayName(), options, context);
}

void FileDevice_t::SendImage(const std::wstring& place, const win::SmartTempFile_t& image,
                             const std::wstring& name, thr::TransferPhase_t phase,
                             const TransferContext_t& context) const {
    const std::wstring path = KeepsSeveralImages() ? NewImagePath(*mFiles, place, name) : place;
    mFiles->RemoveUnfinished(path);
    fil::File_t source(image.Path());
    const std::uint32_t size = SizeToTransfer(source, image.Path());
    RequireRoom(size, mFiles->FreeSpace(path), context.box);
    ThrowIfCancelled(context.cancelRequested);
    if (size > mFiles->FreeSpace({}) && !mFiles->ReplacesInPlace()) {  // not beside the old image
        mFiles->RemoveFile(path);
    }
    context.progress.Phase(phase, size);
    mFiles->SendFile(source, path, context.progress, context.cancelRequested);
    ThrowIfCancelled(context.cancelRequested);
}

void FileDevice_t::ReceiveMapLists(const DeviceXferIntf_t::Paths_t& images,
                                   thr::TransferPhase_t phase, udb::Database_t& maps,
                                   const TransferContext_t& context) const {
    std::uint32_t done = 0;
    context.progress.Phase(phase, static_cast<std::uint32_t>(cStepsOfImage * images.size()));
    for (const std::wstring& image : images) {
        ThrowIfCancelled(context.cancelRequested);
        if (mFiles->FileExists(image, context.cancelRequested)) {
            AddMapsOf(*mFiles, image, maps, context);
        }
        done += cStepsOfImage;
        context.progress.Completed(done);
    }
    ThrowIfCancelled(context.cancelRequested);
    maps.transaction_complete();
    context.progress.Phase(thr::TransferPhase_t::End, 0);
}

void FileDevice_t::AdditionalFilesInfo(const std::set<unsigned int>& products,
                                       std::multimap<Capability_t, std::wstring>& files,
                                       unsigned long long& bytes) const {
    bytes = 0;
    if (!Supports(Capability_t::AdditionalMapFiles)) {
        return;
    }
    for (const unsigned int product : products) {
        const auto trails = TrailFileOf(product);
        if (trails && win::FileExists(*trails)) {
            files.emplace(Capability_t::AdditionalMapFiles, *trails);
            bytes += win::FileSize(*trails);
        }
    }
}

void FileDevice_t::SendAdditionalFiles(const std::set<unsigned int>& products,
                                       const TransferContext_t& context) const {
    std::multimap<Capability_t, std::wstring> files;
    unsigned long long bytes = 0;
    AdditionalFilesInfo(products, files, bytes);
    RequireRoom(bytes, mFiles->FreeSpace({}), context.box);
    const std::wstring place = PlaceForTrails();
    const auto [first, last] = files.equal_range(Capability_t::AdditionalMapFiles);
    if (first != last && place.empty()) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"The device has no place for trails");
    }
    for (auto file = first; file != last; ++file) {
        const std::wstring name = FileNameFor(PartNumberOfTrails(file->second));
        if (!name.empty()) {
            SendLocalFile(
                *mFiles, DisplayName(), file->second,
                PathComponents_t(place).directory + name + PathComponents_t(file->second).extension,
                context);
            ThrowIfCancelled(context.cancelRequested);
        }
    }
    context.progress.Phase(thr::TransferPhase_t::End, 0);
}

}  // namespace dxh

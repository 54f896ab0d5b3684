#include "DXH/files/overlay_files.h"

#include "DXH/files/device_cache.h"
#include "DXH/impl/reported_failures.h"
#include "DXH/impl/separate_paths.h"
#include "DXH/impl/unreadable_files.h"
#include "JNX/overlays.h"
#include "KML/imagery.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/data_folders.h"
#include "UDB/database/database.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/file_search.h"
#include "WIN/system_info.h"
#include "base/files/path.h"

namespace dxh {

namespace {

using base::file::NormalizePath;

// Importing takes time too, and nobody knows how much, so a part counts as done from the start. The
// copying in between shows its own progress.
void ShowBeginning(TransferProgress_t& progress) {
    constexpr std::uint32_t cWhole = 100, cPrepared = 20;
    progress.Phase(thr::TransferPhase_t::Data, cWhole);
    progress.Completed(cPrepared);
}

void SendOverlay(const DeviceXferIntf_t& files, const std::wstring& localPath,
                 const std::wstring& path, const TransferContext_t& context) {
    ReportingFailures([&] {
        SyncCacheFileToDevice(files, localPath, path, context);
        ThrowIfCancelled(context.cancelRequested);
    });
}

// It is named like the overlay, unless that was renamed since.
std::wstring ArchiveOf(const udb::KmlOverlayDataId_t& key, const udb::KmlOverlayData_t& overlay) {
    const std::wstring folder = NormalizePath(overlay.FolderPath() + L"/");
    const std::wstring expected = folder + kml::KmzFileName(key);
    if (win::FileExists(expected)) {
        return expected;
    }
    const auto archives = win::RecursiveFindFile(folder, std::wstring(L".kmz"), 1, {});
    return archives.size() == 1 ? archives.front() : expected;
}

// False for a file that doesn't tell.
bool IsOfMapProduct(const std::wstring& path) {
    std::uint32_t provider = 0;
    return jnx::JnxProviderId(path, provider) && !jnx::IsUserDataJnxFile(provider);
}

bool IsOfUser(const std::wstring& path) {
    std::uint32_t provider = 0;
    return jnx::JnxProviderId(path, provider) && jnx::IsUserDataJnxFile(provider);
}

// Databases name files by any path, and may come from a stranger. Sending tells of a missing one.
void RefuseOthers(bool isOverlay, const std::wstring& path) {
    if (!isOverlay && win::FileExists(path)) {
        throw CommunicationsError_t(__FILE__, __LINE__, path + L" is no overlay");
    }
}

std::wstring NameOf(const std::wstring& path) {
    return base::file::PathComponents_t(NormalizePath(path)).base;
}

}  // namespace

void SendKmlOverlayFile(const DeviceXferIntf_t& files, const udb::KmlOverlayDataId_t& key,
                        const udb::KmlOverlayData_t& overlay, const std::wstring& path,
                        const TransferContext_t& context) {
    ShowBeginning(context.progress);
    const std::wstring archive = ArchiveOf(key, overlay);
    RefuseOthers(win::FileExistsOfKind(archive, L".kmz"), archive);
    SendOverlay(files, archive, path, context);
}

void SendJnxOverlayFile(const DeviceXferIntf_t& files, const udb::JnxOverlayData_t& overlay,
                        const std::wstring& path, const TransferContext_t& context) {
    ShowBeginning(context.progress);
    if (overlay.JnxFilePath().IsKnown()) {
        const std::wstring imagery = overlay.JnxFilePath().GetValue();
        std::uint32_t provider = 0;
        RefuseOthers(jnx::JnxProviderId(imagery, provider), imagery);
        SendOverlay(files, imagery, path, context);
    }
}

void ReceiveKmlOverlayFile(const DeviceXferIntf_t& files, udb::Database_t& database,
                           const std::wstring& path, const std::wstring& cacheFolder,
                           const TransferContext_t& context) {
    ShowBeginning(context.progress);
    const std::wstring copy = kml::KmzFileImportPath(path, NormalizePath(cacheFolder + L"/"));
    UnreadableFiles_t unreadable(files);
    try {
        unreadable.PassOver(path, [&] {
            SyncDeviceFileToCacheFile(files, path, copy, context.cancelRequested, context.progress);
            ThrowIfCancelled(context.cancelRequested);
            kml::ImportImagery(copy, udb::gcKmlOverlaysFolder, database, cacheFolder, {copy});
        });
    } catch (const kml::InvalidKmlFile_t& error) {
        win::Log(L"Invalid kmz file " + files.AbsolutePath(path) + L": " + error.Reason());
        throw;
    }
    unreadable.Tell(context.box);
    ThrowIfCancelled(context.cancelRequested);
}

void ReceiveJnxOverlayFile(const DeviceXferIntf_t& files, udb::Database_t& database,
                           const std::wstring& path, const std::wstring& cacheFolder,
                           const TransferContext_t& context) {
    ShowBeginning(context.progress);
    UnreadableFiles_t unreadable(files);
    unreadable.PassOver(path, [&] {
        if (IsOfMapProduct(files.HostPath(path))) {
            return;
        }
        SeparatePaths_t places(cacheFolder, database);
        const std::wstring copy = ReceiveApart(files, path, places, context);
        if (!IsOfMapProduct(copy)) {  // not every device lets us read the file in its place
            jnx::ImportJnxFile(copy, database, copy, NameOf(path));
        }
    });
    unreadable.Tell(context.box);
    ThrowIfCancelled(context.cancelRequested);
}

void ReceiveMapJnxOverlayFile(const DeviceXferIntf_t& files, udb::Database_t& database,
                              const std::wstring& path,
                              const thr::CancelRequested_t& cancelRequested) {
    try {
        const std::wstring file = files.HostPath(path);
        if (IsOfUser(file)) {
            return;
        }
        jnx::ReadMapJnxFile(file, database, NameOf(path));
    } catch (const CommunicationsError_t&) {
        if (files.FileExists(path)) {
            throw;
        }
    }
    files.RequireDevice();  // or what was read of the file may be all that there was of it
    ThrowIfCancelled(cancelRequested);
}

}  // namespace dxh

#include "DXH/files/device_cache.h"

#include "DXH/exception.h"
#include "GLO/exception.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "base/files/path.h"

namespace dxh {

namespace {

// The id of a card is any text that stands on it, so it must not lead to another folder.
std::wstring FolderName(const win::UniqueDeviceId_t& identity) {
    if (identity.unitId.IsKnown()) {
        return std::to_wstring(identity.unitId.GetValue());
    }
    const std::wstring name =
        identity.cardId.IsKnown() ? identity.cardId.GetValue() : std::wstring();
    if (name.empty() || name == L"." || name == L"..") {
        throw Exception_t(__FILE__, __LINE__, L"The device has no identity");
    }
    return base::file::SafeComponent(name);
}

}  // namespace

std::wstring DeviceCacheDataPath(const Device_t& device, const std::wstring& folder) {
    const std::wstring path = win::ApplicationCachePath(L"DeviceCache") + L"/" +
                              FolderName(device.UniqueDeviceId()) + L"/";
    return win::NormalizePath(folder.empty() ? path : path + folder + L"/");
}

bool SyncDeviceFileToCacheFile(const DeviceXferIntf_t& files, const std::wstring& devicePath,
                               const std::wstring& cachePath,
                               thr::CancelRequested_t& cancelRequested,
                               TransferProgress_t& progress) {
    const glo::Time_t changed = files.ModificationDate(devicePath);
    if (win::FileExists(cachePath) && win::FileModificationDate(cachePath) == changed) {
        return false;
    }
    files.ReceiveFile(devicePath, cachePath, progress, cancelRequested);
    if (!cancelRequested()) {  // else the file is cut short, and the next time must copy it again
        win::SetFileWriteTimeStamp(cachePath, changed);
    }
    return true;
}

bool SyncCacheFileToDevice(const DeviceXferIntf_t& files, const std::wstring& cachePath,
                           const std::wstring& devicePath, const TransferContext_t& context) {
    if (files.FileExists(devicePath) &&
        files.ModificationDate(devicePath) == win::FileModificationDate(cachePath)) {
        return false;
    }
    SendLocalFile(files, files.DisplayName(), cachePath, devicePath, context);
    if (context.cancelRequested()) {  // perhaps before the last block: the device has the old file
        return false;
    }
    // The device may round the date, so it is read back rather than set.
    win::SetFileWriteTimeStamp(cachePath, files.ModificationDate(devicePath));
    return true;
}

}  // namespace dxh

#include "DXH/files/device_cache.h"

#include "DXH/exception.h"
#include "GLO/exception.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "base/files/replacement.h"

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

// An MTP device need not tell when a file was changed, and one without a clock dates all alike.
bool IsDated(const glo::Time_t& changed) {
    return changed.Seconds() != 0;
}

// FAT volumes store only even seconds.
bool IsSameDate(const glo::Time_t& onDevice, const glo::Time_t& here) {
    return onDevice == here || onDevice.Seconds() == here.Seconds() - here.Seconds() % 2;
}

constexpr wchar_t cFolder[] = L"DeviceCache";

}  // namespace

std::wstring DeviceCacheDataPath(const Device_t& device, const std::wstring& folder) {
    const std::wstring path =
        win::AppDataPath(cFolder) + FolderName(device.UniqueDeviceId()) + L"/";
    return win::NormalizePath(folder.empty() ? path : path + folder + L"/");
}

bool IsFromDevice(const std::wstring& path) {
    const std::wstring normalized = base::file::NormalizePath(path);
    return normalized.starts_with(win::NormalizePath(win::AppDataPath(cFolder))) ||
           normalized.starts_with(win::NormalizePath(win::ApplicationCachePath(cFolder)));
}

bool IsSameFile(const DeviceXferIntf_t& files, const std::wstring& devicePath,
                const std::wstring& cachePath) {
    const glo::Time_t changed = files.ModificationDate(devicePath);
    return IsDated(changed) && IsSameDate(changed, win::FileModificationDate(cachePath)) &&
           files.FileSize(devicePath) == win::FileSize(cachePath);
}

void TakeOverDate(const std::wstring& cachePath, const glo::Time_t& changed) {
    if (IsDated(changed)) {
        win::SetFileWriteTimeStamp(cachePath, changed);
    }
}

bool SyncDeviceFileToCacheFile(const DeviceXferIntf_t& files, const std::wstring& devicePath,
                               const std::wstring& cachePath,
                               thr::CancelRequested_t& cancelRequested,
                               TransferProgress_t& progress) {
    if (win::FileExists(cachePath) && IsSameFile(files, devicePath, cachePath)) {
        return false;
    }
    const glo::Time_t changed = files.ModificationDate(devicePath);
    try {
        win::EnsureValidPath(cachePath);
        base::file::Replacement_t copy(cachePath);  // records may show the old file
        files.ReceiveFile(devicePath, copy.Path(), progress, cancelRequested);
        if (cancelRequested()) {
            return false;
        }
        copy.Commit();
    } catch (const base::file::Exception_t& error) {
        throw CommunicationsError_t(__FILE__, __LINE__, error.Reason());
    }
    TakeOverDate(cachePath, changed);
    return true;
}

bool SyncCacheFileToDevice(const DeviceXferIntf_t& files, const std::wstring& cachePath,
                           const std::wstring& devicePath, const TransferContext_t& context) {
    if (files.FileExists(devicePath) && IsSameFile(files, devicePath, cachePath)) {
        return false;
    }
    SendLocalFile(files, files.DisplayName(), cachePath, devicePath, context);
    if (context.cancelRequested()) {  // perhaps before the last block: the device has the old file
        return false;
    }
    // The copy on the device takes over the date, as far as the device can keep it.
    const glo::Time_t changed = win::FileModificationDate(cachePath);
    files.ModificationDate(devicePath, changed);
    const glo::Time_t kept = files.ModificationDate(devicePath);
    if (!IsSameDate(kept, changed) && IsFromDevice(cachePath)) {
        TakeOverDate(cachePath, kept);
    }
    return true;
}

}  // namespace dxh

#pragma once

#include <string>

#include "DXH/files/device_xfer.h"

// Files of a device that are kept on the computer, in a folder for each device. Databases show
// them, and nothing else may have a copy: so they lie with the user's data, where nobody tidies up.
namespace dxh {

// The folder for a device's files, which ends in "/"; nothing is made here. Throws dxh::Exception_t
// for a device without an identity.
std::wstring DeviceCacheDataPath(const Device_t& device, const std::wstring& folder);
// Whether a path on the computer is that of a device's file, also of one that was received when
// they lay in the system's folder for caches.
bool IsFromDevice(const std::wstring& path);

// Whether two existing files have the same size and date of change, as far as a FAT volume can keep
// that.
bool IsSameFile(const DeviceXferIntf_t& files, const std::wstring& devicePath,
                const std::wstring& cachePath);
// Gives a copy the date of its original, which an MTP device need not tell.
void TakeOverDate(const std::wstring& cachePath, const glo::Time_t& changed);

// Copies the file, unless the other one is the same already (IsSameFile). Afterwards both have the
// same date: that of the original, if the device can keep it. When it can't, a file in the cache
// takes the date that the device gives, but the user's own files keep theirs. True when something
// was copied.
//
// The old file is replaced by a whole one or not at all. A cancel ends this without an error.
bool SyncDeviceFileToCacheFile(const DeviceXferIntf_t& files, const std::wstring& devicePath,
                               const std::wstring& cachePath,
                               thr::CancelRequested_t& cancelRequested,
                               TransferProgress_t& progress);
// The way back of SyncDeviceFileToCacheFile(), by the same rules. Tells the user when the device is
// full, and ends the thread then.
bool SyncCacheFileToDevice(const DeviceXferIntf_t& files, const std::wstring& cachePath,
                           const std::wstring& devicePath, const TransferContext_t& context);

}  // namespace dxh

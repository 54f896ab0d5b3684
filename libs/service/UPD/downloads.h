#pragma once

#include <cstdint>
#include <string>

#include "GLO/time_span.h"

// Where downloaded updates lie until they are installed: a folder of the user's own among the
// temporary files. Asking for a path makes the folder, and throws upd::UpdateFailure_t when that
// cannot be done.
namespace upd {

// Where updates of this program lie; without a name, its installer and the server's answer about
// it.
std::wstring LocalSoftwareUpdatePath(const std::wstring& name);
std::wstring LocalSoftwareUpdatePath();
std::wstring LocalSoftwareUpdateResponsePath();

// Where updates of devices lie. Without a name, the file of the system software: there is only one.
std::wstring LocalFirmwareFolder();
std::wstring LocalFirmwareUpdatePath(const std::wstring& name);
std::wstring LocalFirmwareUpdatePath();
std::wstring LocalFirmwareUpdateResponsePath(const std::wstring& name);

// Removes a downloaded file if it is there. Never fails: what cannot be removed stays.
void RemoveOldSoftwareUpdate(const std::wstring& path);
void RemoveOldSoftwareUpdate();
void RemoveOldSoftwareUpdateResponse(const std::wstring& path);
void RemoveOldSoftwareUpdateResponse();
void RemoveOldFirmwareUpdateFile(const std::wstring& path);
void RemoveOldFirmwareUpdate();

// How long a download takes; also in words.
glo::TimeSpan_t EstimatedDownloadTime(std::uint64_t kilobytes, bool fastLink);
std::wstring GetEstimatedDownloadTimeString(std::uint64_t kilobytes, bool fastLink);

}  // namespace upd

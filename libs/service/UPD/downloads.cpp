#include "UPD/downloads.h"

#include "UPD/exception.h"
#include "WIN/files/file_error.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "base/metadata.h"

namespace upd {

namespace {

// Made again when somebody has emptied the folder for temporary files meanwhile.
std::wstring Folder(const std::wstring& subFolder = {}) {
    const std::wstring path = win::TempPath() + L"Brelko Software Updates/" + subFolder;
    try {
        win::CreateDirectoryEx(path);
    } catch (const win::FileError_t&) {
        throw UpdateFailure_t(__FILE__, __LINE__);
    }
    return path;
}

const std::wstring& ProgramName() {
    return base::system::AppMetaData().productName;
}

void RemoveIfThere(const std::wstring& path) {
    try {
        win::RemoveFile(path);
    } catch (const base::except::Exception_t&) {  // it wrote itself to the log
    }
}

// A path of ours, which cannot be told when its folder cannot be made.
void RemoveIfThere(std::wstring (*path)()) {
    try {
        RemoveIfThere(path());
    } catch (const UpdateFailure_t&) {
    }
}

}  // namespace

std::wstring LocalSoftwareUpdatePath(const std::wstring& name) {
    return Folder() + name;
}

std::wstring LocalSoftwareUpdatePath() {
    return LocalSoftwareUpdatePath(ProgramName() + L".exe");
}

std::wstring LocalSoftwareUpdateResponsePath() {
    return LocalSoftwareUpdatePath(ProgramName() + L".udr");
}

std::wstring LocalFirmwareFolder() {
    return Folder(ProgramName() + L"/");
}

std::wstring LocalFirmwareUpdatePath(const std::wstring& name) {
    return LocalFirmwareFolder() + name;
}

std::wstring LocalFirmwareUpdatePath() {
    return Folder() + L"Update.RGN";
}

std::wstring LocalFirmwareUpdateResponsePath(const std::wstring& name) {
    return LocalFirmwareUpdatePath(name + L".udr");
}

void RemoveOldSoftwareUpdate(const std::wstring& path) {
    RemoveIfThere(path);
}

void RemoveOldSoftwareUpdate() {
    RemoveIfThere(LocalSoftwareUpdatePath);
}

void RemoveOldSoftwareUpdateResponse(const std::wstring& path) {
    RemoveIfThere(path);
}

void RemoveOldSoftwareUpdateResponse() {
    RemoveIfThere(LocalSoftwareUpdateResponsePath);
}

void RemoveOldFirmwareUpdateFile(const std::wstring& path) {
    RemoveIfThere(path);
}

void RemoveOldFirmwareUpdate() {
    RemoveIfThere(LocalFirmwareUpdatePath);
}

glo::TimeSpan_t EstimatedDownloadTime(std::uint64_t kilobytes, bool fastLink) {
    const double bytesPerSecond = fastLink ? 32768 : 4608;
    return glo::TimeSpan_t(static_cast<double>(kilobytes) * 1024 / bytesPerSecond);
}

std::wstring GetEstimatedDownloadTimeString(std::uint64_t kilobytes, bool fastLink) {
    return EstimatedDownloadTime(kilobytes, fastLink).Duration(true);
}

}  // namespace upd

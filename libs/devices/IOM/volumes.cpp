#include "IOM/volumes.h"

#include <algorithm>
#include <iterator>
#include <regex>

#include "base/files/found_file.h"
#include "plat/utf8.h"

namespace iom {

namespace {

using Disks_t = std::vector<Disk_t>;

// A file or folder as the volume spells it, or as we do when it has none.
std::wstring EntryPath(const std::wstring& folder, const std::wstring& name) {
    const base::file::FoundFile_t found(folder + L"/" + name);
    return folder + L"/" + (found.IsValid() ? found.Name() : name);
}

Disks_t Removable(bool areBrelkoDevices) {
    Disks_t disks = plat::volumes::ListRemovable();
    std::erase_if(
        disks, [&](const Disk_t& disk) { return IsBrelkoMassStorage(disk) != areBrelkoDevices; });
    return disks;
}

// Those of the candidates that are on the same USB device as the disk at that path.
Disks_t Partners(const std::wstring& path, const Disks_t& disks, const Disks_t& candidates) {
    const auto disk = std::find_if(disks.begin(), disks.end(), [&](const Disk_t& disk) {
        return GetBrelkoDevicePath(disk) + L"/" == path;
    });
    Disks_t partners;
    if (disk != disks.end() && !disk->usbPlace.empty()) {
        std::copy_if(candidates.begin(), candidates.end(), std::back_inserter(partners),
                     [&](const Disk_t& other) { return other.usbPlace == disk->usbPlace; });
    }
    return partners;
}

}  // namespace

std::map<std::wstring, std::wstring> FindAllRemovableVolumes() {
    std::map<std::wstring, std::wstring> names;
    for (const Disk_t& disk : plat::volumes::ListRemovable()) {
        const std::string folderName = disk.folder.substr(disk.folder.rfind('/') + 1);
        const std::string& name = disk.label.empty() ? folderName : disk.label;
        if (!name.empty()) {  // else it is the system itself, started from a stick
            names[GetBrelkoDevicePath(disk) + L"/"] = plat::ReadableWide(name);
        }
    }
    return names;
}

Disks_t FindAllBrelkoDevices() {
    return Removable(true);
}

std::optional<Disk_t> FindFirstBrelkoDevice() {
    const Disks_t disks = FindAllBrelkoDevices();
    return disks.empty() ? std::nullopt : std::optional(disks.front());
}

Disks_t FindAllRemovableMedia() {
    return Removable(false);
}

bool IsBrelkoMassStorage(const Disk_t& disk) {
    return base::file::FoundFile_t(GetBrelkoDeviceXMLPath(disk)).IsValid();
}

std::wstring GetBrelkoDevicePath(const Disk_t& disk) {
    return plat::ReadableWide(disk.folder);
}

std::wstring GetBrelkoDeviceXMLPath(const Disk_t& disk) {
    return EntryPath(EntryPath(GetBrelkoDevicePath(disk), L"Brelko"), L"BrelkoDevice.xml");
}

// Without a label the path has to do, less the folder in which systems mount such volumes.
std::wstring GetBrelkoDeviceName(const Disk_t& disk) {
    static const auto& mediaFolder = *new std::wregex(L"^((/run)?/media/([^/]+/)?|/Volumes/)");
    return disk.label.empty() ? std::regex_replace(GetBrelkoDevicePath(disk), mediaFolder, L"")
                              : plat::ReadableWide(disk.label);
}

Disks_t FindAllMediaForDeviceAtVolume(const std::wstring& path) {
    return Partners(path, FindAllBrelkoDevices(), FindAllRemovableMedia());
}

Disks_t FindAllMStorsForMediaAtVolume(const std::wstring& path) {
    return Partners(path, FindAllRemovableMedia(), FindAllBrelkoDevices());
}

}  // namespace iom

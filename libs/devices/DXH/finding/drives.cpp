/*
 * Sorts the mounted removable volumes into tables by the state of their description files. Find
 * empties the tables, lists the volumes and lets PlaceOf choose a table for each; a volume outside
 * the given folders is put aside before its description file is looked for. The result stays in
 * the thread's table until Clear or the next Find, so a new search has to clear it to notice
 * volumes that came or went.
 */
#include "DXH/finding/drives.h"

#include <algorithm>

#include "DXH/description/device_file.h"
#include "DXH/files/device_paths.h"
#include "FIL/error.h"
#include "IOM/volumes.h"
#include "WIN/files/file_names.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"

namespace dxh {

namespace {

bool IsBelow(const std::wstring& path, const std::wstring& folder) {
    // The added slash ends the last folder name: /media/usb10 is not below /media/usb1, while a
    // folder does count as below itself.
    return win::NormalizePath(path + L"/").starts_with(win::NormalizePath(folder + L"/"));
}

}  // namespace

void Drives_t::Find(const std::set<std::wstring>& folders) {
    Clear();
    for (const auto& [volume, name] : iom::FindAllRemovableVolumes()) {
        if (Volumes_t* place = PlaceOf(volume, folders)) {
            place->emplace(volume, name);
        }
    }
    // Set last, so that a search cut short by an exception does not pass for a finished one.
    mIsFound = true;
}

// Null for a volume that can't be read.
Drives_t::Volumes_t* Drives_t::PlaceOf(const std::wstring& volume,
                                       const std::set<std::wstring>& folders) {
    const auto holdsVolume = [&](const std::wstring& folder) { return IsBelow(volume, folder); };
    if (!folders.empty() && std::ranges::none_of(folders, holdsVolume)) {
        return &mExcluded;
    }
    const std::wstring description = BrelkoDeviceFilePath(volume);
    if (!win::FileExists(description)) {
        return &mPlain;
    }
    try {
        // Parsed for its exceptions alone; the result is dropped. A damaged file puts the volume
        // in mInvalid, while another read error gives null and Find lists the volume nowhere.
        BrelkoDeviceFileFactory_t().GetDeviceFile(description);
        return &mDescribed;
    } catch (const InvalidBrelkoDeviceFile_t&) {
        return &mInvalid;
    } catch (const base::except::Exception_t&) {
        return nullptr;
    }
}

void Drives_t::Clear() {
    *this = Drives_t();
}

const Drives_t::Volumes_t& Drives_t::InvalidMassStorage() {
    if (!mIsFound) {
        // No folders means no limit. After an earlier Find with folders this is skipped, and
        // damaged volumes outside them stay out.
        Find({});
    }
    return mInvalid;
}

Drives_t& Drives() {
    thread_local Drives_t drives;
    return drives;
}

std::wstring BrelkoDeviceFilePath(const std::wstring& volume) {
    const std::wstring path = volume + gcBrelkoDeviceXmlRelativePath;
    try {
        return win::GetFilenameOnDisk(path);  // volumes that ignore letter case store it in any
    } catch (const fil::FileNotFound_t&) {
        return path;
    }
}

}  // namespace dxh

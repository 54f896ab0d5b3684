/*
 * Holds the finders for each kind of device and the functions that run them. The volume finders
 * take their devices from the thread's Drives table, which the first of them to search fills; USB
 * units, proxy folders and MTP storages are looked up directly. GetAllFinders puts the finders in
 * the order in which their devices are listed. The functions for a single kind call a finder
 * without resetting it, so they reuse a filled volume table, and the parent lookups build on them.
 */
#include "DXH/finding/finders.h"

#include <algorithm>

#include "DXH/files/device_paths.h"
#include "DXH/finding/drives.h"
#include "DXH/finding/parent_device.h"
#include "DXH/kinds/invalid_xml_device.h"
#include "DXH/kinds/mass_storage.h"
#include "DXH/kinds/removable_media.h"
#include "DXH/kinds/usb_gps.h"
#include "DXH/mtp/mtp_device_manager.h"
#include "DXH/mtp/mtp_devices.h"
#include "FIL/error.h"
#include "IOU/devices.h"
#include "IOU/exception.h"
#include "TUI/message_box.h"
#include "WIN/files/file_names.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "WIN/files/found_file.h"
#include "WIN/resource.h"
#include "base/metadata.h"

namespace dxh {

namespace {

constexpr wchar_t cCloudFolder[] = L"QCloud";  // not a device
constexpr int cWritable = 2;

// Parses the whole file and drops the result. Unlike Drives_t::PlaceOf, this makes no difference
// between a damaged file and one that can't be read: both count as not valid.
bool IsValidDescription(const std::wstring& path) {
    try {
        BrelkoDeviceFileFactory_t().GetDeviceFile(path);
        return true;
    } catch (const base::except::Exception_t&) {
        return false;
    }
}

// One that can't be read may.
bool MayHoldMaps(const RemovableMedia_t& medium) {
    try {
        return !medium.MapLocations().empty();
    } catch (const CommunicationsError_t&) {
        return true;
    }
}

template <typename Parent>
glo::SmartPtr_t<Parent> ParentAmong(const Devices_t& devices, const RemovableMedia_t& medium) {
    const std::wstring parentPath = ParentDevicePath(&medium);
    for (const glo::SmartPtr_t<Device_t>& device : devices) {
        // An empty path means that no single parent is known, and must not be compared with device
        // paths. The first match decides: if it is not a Parent, the cast gives null and the
        // result is empty, even if a later device would fit.
        if (!parentPath.empty() && HasExactDevicePath(device.Get(), parentPath)) {
            return dynamic_cast<Parent*>(device.Get());
        }
    }
    return {};
}

}  // namespace

void UsbFinder_t::AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) const {
    for (const std::string& linkName : iou::FindAllBrelkoDevices()) {
        try {
            devices.push_back(new UsbGps_t(linkName));
        } catch (const iou::FutureApi_t&) {
            box.Ask(win::ResourceString(L"xfr", L"IDS_XFR_23", __FILE__, __LINE__,
                                        base::system::AppMetaData().productName),
                    tui::gcOk);
            // Ends the whole search, so the user gets this message once and not for each unit.
            // Units appended before stay in the list. The other handler passes over one unit and
            // goes on.
            return;
        } catch (const glo::CommunicationsError_t&) {  // dead, gone or busy
        }
    }
}

// Each volume finder in a list clears the same table. That is harmless as long as all resets come
// before the first search.
void VolumeFinder_t::ResetFindState() const {
    Drives().Clear();
}

// With GetAllFinders, the mass storage finder fills the table here and the removable media finder
// finds it ready. The folders of a finder that comes later have no effect.
void VolumeFinder_t::FindVolumes() const {
    if (!Drives().IsFound()) {
        Drives().Find(mFolders);
    }
}

// Drives has parsed these files once to sort the volumes; the device reads its file again through
// the factory passed here.
void BrelkoMassStorageFinder_t::AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t&) const {
    FindVolumes();
    for (const auto& [volume, name] : Drives().Described()) {
        devices.push_back(new BrelkoMassStorage_t(volume, BrelkoDeviceFilePath(volume),
                                                  BrelkoDeviceFileFactory_t()));
    }
}

void InvalidMassStorageFinder_t::AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t&) const {
    // Does without FindVolumes: InvalidMassStorage searches by itself, without a folder limit, if
    // the table is not filled yet. To limit this finder, place one with folders before it in the
    // list.
    for (const auto& [volume, name] : Drives().InvalidMassStorage()) {
        const std::wstring partNumber = PartNumberFromInvalidXml(BrelkoDeviceFilePath(volume));
        // Without a part number the volume is passed over here; `reportInvalid` can still list it
        // as a plain medium.
        if (!partNumber.empty()) {
            devices.push_back(new InvalidMassStorage_t(volume, name, partNumber));
        }
    }
}

void RemovableMediaFinder_t::AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t&) const {
    FindVolumes();
    for (const auto& [volume, name] : Drives().Plain()) {
        devices.push_back(new RemovableMedia_t(volume, name));
    }
}

void ProxyBrelkoMassStorageFinder_t::AppendDevices(Devices_t& devices,
                                                   tui::MessageBoxIntf_t&) const {
    // Names are appended to mFolder as they are, so it must end in a slash. Only direct subfolders
    // are looked at, not deeper ones.
    for (win::FoundFile_t found(mFolder + L"*"); found.IsValid(); ++found) {
        if (!found.IsDirectory() || found.Name() == cCloudFolder) {
            continue;
        }
        const std::wstring folder = mFolder + found.Name() + L"/";
        const win::FoundFile_t description(folder + gcBrelkoDeviceFileName);
        // The name comes from the search result and not from the constant, so that a file spelled
        // BRELKODEVICE.xml is opened under the name it has on disk.
        if (description.IsValid() && IsValidDescription(folder + description.Name())) {
            devices.push_back(new ProxyBrelkoMassStorage_t(folder, folder + description.Name(),
                                                           BrelkoDeviceFileFactory_t()));
        }
    }
}

// Must end in a slash, because ProxyBrelkoMassStorageFinder_t puts folder names right behind it.
std::wstring ProxyDevicePath() {
    return win::AppDataPath(L"Devices");
}

MtpDeviceFinder_t::MtpDeviceFinder_t(bool forget) {
    if (forget) {
        // Happens when the finder is made, not when it searches. A finder made with `forget` and
        // never run has still dropped the objects.
        MtpDeviceManager().EraseDevices();
    }
}

void MtpDeviceFinder_t::AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t&) const {
    for (const glo::SmartPtr_t<Device_t>& device : MtpDeviceManager().SearchDevices()) {
        if (dynamic_cast<const InvalidBrelkoMtpDevice_t*>(device.Get()) == nullptr) {
            devices.push_back(device);
        }
    }
}

void MtpDeviceFinder_t::AppendSmartDevices(Devices_t& devices, tui::MessageBoxIntf_t&) const {
    // Kept in a local list so that both iterators below belong to the same container.
    const Devices_t found = MtpDeviceManager().SearchDevices();
    devices.insert(devices.end(), found.begin(), found.end());
}

glo::SmartPtr_t<Finders_t> GetAllFinders() {
    const glo::SmartPtr_t<Finders_t> finders = new Finders_t;
    finders->push_back(UsbFinder_t());
    finders->push_back(BrelkoMassStorageFinder_t());
    finders->push_back(RemovableMediaFinder_t());
    finders->push_back(ProxyBrelkoMassStorageFinder_t(ProxyDevicePath()));
    // Without `forget`, so that repeated searches keep giving the same objects for storages that
    // are still there.
    finders->push_back(MtpDeviceFinder_t(false));
    return finders;
}

void AppendAvailableDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) {
    AppendAvailableDevices(devices, *GetAllFinders(), box, true, true);
}

// Like the three functions below, this calls the finder directly: nothing is reset, the list is
// not cleared, and exceptions that the finder lets through reach the caller.
void AppendAvailableUsbDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) {
    UsbFinder_t().AppendDevices(devices, box);
}

void AppendAvailableBrelkoMassStorage(Devices_t& devices, tui::MessageBoxIntf_t& box) {
    BrelkoMassStorageFinder_t().AppendDevices(devices, box);
}

void AppendAvailableRemovableMedia(Devices_t& devices, tui::MessageBoxIntf_t& box) {
    RemovableMediaFinder_t().AppendDevices(devices, box);
}

void AppendAvailableSmartMtpDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) {
    MtpDeviceFinder_t(false).AppendSmartDevices(devices, box);
}

// The tests run from cheap to costly, so maps are looked up just for mounted media that can't be
// written. A locked card with a map stays, a locked empty one goes, and a locked one whose maps
// can't be read stays. Media over MTP stay in any case.
void RemoveReadOnlyMediaWithNoMaps(Devices_t& devices) {
    std::erase_if(devices, [](const glo::SmartPtr_t<Device_t>& device) {
        const auto* medium = dynamic_cast<const RemovableMedia_t*>(device.Get());
        return medium != nullptr && dynamic_cast<const MtpRemovableMedia_t*>(medium) == nullptr &&
               !win::IsFilePathAccessible(medium->VolumePrefix(), cWritable) &&
               !MayHoldMaps(*medium);
    });
}

// Searches among the described volumes in the thread's table, which is filled now if no search has
// done so. The dummy box stands in because the finder's interface asks for one.
glo::SmartPtr_t<BrelkoMassStorage_t> ParentDevice(const RemovableMedia_t& medium) {
    Devices_t devices;
    AppendAvailableBrelkoMassStorage(devices, tui::DummyMessageBox());
    return ParentAmong<BrelkoMassStorage_t>(devices, medium);
}

// Uses the smart search, so that storages with a damaged description file are among the candidates
// as well.
glo::SmartPtr_t<BrelkoMtpDevice_t> MtpParentDevice(const MtpRemovableMedia_t& medium) {
    Devices_t devices;
    AppendAvailableSmartMtpDevices(devices, tui::DummyMessageBox());
    return ParentAmong<BrelkoMtpDevice_t>(devices, medium);
}

}  // namespace dxh

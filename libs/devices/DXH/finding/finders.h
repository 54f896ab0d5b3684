#pragma once

#include <set>
#include <string>

#include "DXH/finding/finder.h"

// The finders of each kind of device.
namespace dxh {

class BrelkoMassStorage_t;
class BrelkoMtpDevice_t;
class MtpRemovableMedia_t;
class RemovableMedia_t;

// Units on USB. One that does not answer is passed over.
class UsbFinder_t : public FinderIntf_t {
public:
    void AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) const override;
};

// Finders of volumes share a table of them (DXH/finding/drives.h); the first that searches decides
// in which folders.
class VolumeFinder_t : public FinderIntf_t {
public:
    explicit VolumeFinder_t(const std::set<std::wstring>& folders = {}) : mFolders(folders) {}
    void ResetFindState() const override;

protected:
    void FindVolumes() const;

private:
    std::set<std::wstring> mFolders;
};

// Volumes with a valid description file.
class BrelkoMassStorageFinder_t : public VolumeFinder_t {
public:
    using VolumeFinder_t::VolumeFinder_t;
    void AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) const override;
};

// Volumes with a damaged description file from which a part number can still be read.
class InvalidMassStorageFinder_t : public VolumeFinder_t {
public:
    void AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) const override;
};

// Volumes without a description file. Each gets an id, which is written on it.
class RemovableMediaFinder_t : public VolumeFinder_t {
public:
    using VolumeFinder_t::VolumeFinder_t;
    void AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) const override;
};

// Folders on this computer that stand for a device.
class ProxyBrelkoMassStorageFinder_t : public FinderIntf_t {
public:
    explicit ProxyBrelkoMassStorageFinder_t(const std::wstring& folder) : mFolder(folder) {}
    void AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) const override;

private:
    std::wstring mFolder;
};
std::wstring ProxyDevicePath();

// The storages of MTP devices. Searches give the same objects for as long as a storage is there.
class MtpDeviceFinder_t : public FinderIntf_t {
public:
    // With `forget`, the next search makes all device objects anew.
    explicit MtpDeviceFinder_t(bool forget);
    // Leaves out storages whose description file is damaged.
    void AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) const override;
    // Appends storages whose description file is damaged, too.
    void AppendSmartDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) const;
};

// All finders, for programs that also transfer data. Those that only update devices choose their
// own.
glo::SmartPtr_t<Finders_t> GetAllFinders();
void AppendAvailableDevices(Devices_t& devices, tui::MessageBoxIntf_t& box);

// Appends the devices of one kind alone. Volumes that a search has looked at are not looked at
// again.
void AppendAvailableUsbDevices(Devices_t& devices, tui::MessageBoxIntf_t& box);
void AppendAvailableBrelkoMassStorage(Devices_t& devices, tui::MessageBoxIntf_t& box);
void AppendAvailableRemovableMedia(Devices_t& devices, tui::MessageBoxIntf_t& box);
void AppendAvailableSmartMtpDevices(Devices_t& devices, tui::MessageBoxIntf_t& box);

// Drops mounted plain volumes that can't be written and hold no maps.
void RemoveReadOnlyMediaWithNoMaps(Devices_t& devices);

// The device that a memory card is in; empty when there is none.
glo::SmartPtr_t<BrelkoMassStorage_t> ParentDevice(const RemovableMedia_t& medium);
glo::SmartPtr_t<BrelkoMtpDevice_t> MtpParentDevice(const MtpRemovableMedia_t& medium);

}  // namespace dxh

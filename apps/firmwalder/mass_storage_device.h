#pragma once

#include "DXH/kinds/invalid_xml_device.h"
#include "DXH/kinds/mass_storage.h"
#include "UPD/registry.h"
#include "firmwalder/device.h"

namespace app {

// A device with a volume takes an update file in a known place, and installs it when it restarts.
class BrelkoVolumeDevice : public BrelkoDevice {
public:
    std::wstring displayName() const override;  // "Model X (/media/MODELX/)"
    std::wstring place() const override { return volumePrefix(); }
    bool unMountAndEject() override;
    bool isEjected() const override {
        return (mHasTakenUpdate || isUpdateWaiting()) && !isDeviceAvailable();
    }
    // The mount point of an unplugged volume may still be there, as an empty folder of this
    // computer.
    bool isDeviceAvailable() const override;
    void installSystemSoftwareWithUpdateFile(const std::wstring& path,
                                             BrelkoProgressController& progress) override;
    std::wstring waitingFile() const override { return mWaitingFile; }

protected:
    virtual std::wstring volumePrefix() const = 0;
    virtual const dxh::DeviceXferIntf_t& deviceFiles() const = 0;
    // Where an update goes; empty when the device has no place for it. Tells what the last
    // `lookAgain` found.
    virtual std::wstring locationForUpdate(const std::wstring& partNumber) const = 0;
    // The version of that part in the description, as of the last `lookAgain`; 0 when it tells
    // none.
    virtual std::uint16_t installedVersion(const std::wstring&) const { return 0; }
    void installUpdate(BrelkoUpdate& update, BrelkoProgressController& progress) override;
    bool findWaitingUpdate() const override;

private:
    std::wstring onVolume(const std::wstring& destination) const;
    // Where an update can go now. Empty, with the reason noted as the recent error, when the device
    // names no place, and when the update of another part waits there for the device to restart:
    // the device would miss it if it were replaced.
    std::wstring findPlace(const std::wstring& partNumber);
    bool isWaiting(const std::wstring& destination, const upd::WaitingUpdate_t& update) const;
    // Of the update, part number and version are given.
    void transferQCDFile(const std::wstring& source, const std::wstring& destination,
                         const upd::WaitingUpdate_t& update, BrelkoProgressController& progress);
    void sendFile(const std::wstring& source, const std::wstring& destination,
                  BrelkoProgressController& progress);
    void extractPayload(const std::wstring& rgnFile, const std::wstring& destination);

    std::wstring mWaitingFile;
    bool mHasTakenUpdate = false;
};

// A device whose description file tells the place.
class BrelkoMassStorageDevice : public BrelkoVolumeDevice {
public:
    explicit BrelkoMassStorageDevice(const glo::SmartPtr_t<dxh::BrelkoMassStorage_t>& device);

    std::wstring deviceName() const override { return mDevice->DisplayName(); }
    std::wstring modelDescription() const override { return mDevice->ModelDescription(); }
    std::wstring partNumber() const override { return mDevice->PartNumber(); }
    // Once it has found something, it only drops what was installed meanwhile.
    bool loadAdditionalSoftwareUpdates(upd::ServerSession_t& session) override;

protected:
    std::wstring volumePrefix() const override { return mDevice->VolumePrefix(); }
    const dxh::DeviceXferIntf_t& deviceFiles() const override { return mDevice->GetFileXferIntf(); }
    // Finds the volume by its unit id: it may be mounted elsewhere now.
    void lookAgain() override;
    std::wstring locationForUpdate(const std::wstring& partNumber) const override;
    std::uint16_t installedVersion(const std::wstring& partNumber) const override;
    ioa::ProductInventory_t productInventory() const override {
        return mDevice->ReceiveProductInventory();
    }

private:
    void describe();

    glo::SmartPtr_t<dxh::BrelkoMassStorage_t> mDevice;
};

// A device whose description file is damaged. New software repairs the file.
class BrelkoInvalidMassStorageDevice : public BrelkoVolumeDevice {
public:
    explicit BrelkoInvalidMassStorageDevice(
        const glo::SmartPtr_t<dxh::InvalidMassStorage_t>& device);

    std::wstring deviceName() const override { return mDevice->DisplayName(); }
    std::wstring partNumber() const override { return mDevice->PartNumber(); }

protected:
    std::wstring volumePrefix() const override { return mDevice->VolumePrefix(); }
    const dxh::DeviceXferIntf_t& deviceFiles() const override { return mDevice->GetFileXferIntf(); }
    void lookAgain() override;
    std::wstring locationForUpdate(const std::wstring&) const override {
        return mDevice->LocationForUpdate();
    }
    ioa::ProductInventory_t productInventory() const override {
        return mDevice->ReceiveProductInventory();
    }

private:
    glo::SmartPtr_t<dxh::InvalidMassStorage_t> mDevice;
};

}  // namespace app

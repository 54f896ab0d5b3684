#pragma once

namespace dxh {

class DeviceXferIntf_t;

// A device that can be hidden from the user's lists of devices.
class HideableIntf_t {
public:
    virtual ~HideableIntf_t() = default;

    virtual void SendHideFile() = 0;
    virtual void RemoveHideFile() = 0;
    virtual bool IsHidden() = 0;
};

// Hides a device by an empty file on it, so that it stays hidden on every computer.
class MassStorageHidable_t : public HideableIntf_t {
public:
    explicit MassStorageHidable_t(const DeviceXferIntf_t& files) : mFiles(files) {}
    void SendHideFile() override;
    void RemoveHideFile() override;
    bool IsHidden() override;

private:
    const DeviceXferIntf_t& mFiles;
};

}  // namespace dxh

#pragma once

namespace dxh {

// A device that can be hidden from the user's lists of devices, by a file on the device.
class HideableIntf_t {
public:
    virtual ~HideableIntf_t() = default;

    virtual void SendHideFile() = 0;
    virtual void RemoveHideFile() = 0;
    virtual bool IsHidden() = 0;
};

}  // namespace dxh

#pragma once

#include <cstdint>

#include "DXH/device.h"
#include "GLO/pointer_containers.h"

namespace dxh {

// Finds the devices of one kind.
class FinderIntf_t {
public:
    virtual ~FinderIntf_t() = default;

    // Errors end the search of this finder; what it has appended stays.
    virtual void AppendDevices(Devices_t& devices, tui::MessageBoxIntf_t& box) const = 0;
    // Called for all finders before the first one searches.
    virtual void ResetFindState() const {}
};

// The finders of a search, in their order.
class Finders_t : public glo::RefCounter_t, public glo::PointerVector_t<FinderIntf_t> {};

// Lets each finder append its devices. One that fails tells the user, and the next one goes on.
// `clear` drops the devices that are in the list. With `reportInvalid`, volumes whose description
// file is damaged are shown to the user and listed as plain media: that writes an id on them.
void AppendAvailableDevices(Devices_t& devices, const Finders_t& finders,
                            tui::MessageBoxIntf_t& box, bool clear, bool reportInvalid);

// The devices found last.
class DeviceFinder_t : public glo::NonCopyable_t {
public:
    DeviceFinder_t() = default;
    DeviceFinder_t(const Finders_t& finders, tui::MessageBoxIntf_t& box) {
        AppendAvailableDevices(finders, box, true, true);
    }
    virtual ~DeviceFinder_t() = default;

    void AppendAvailableDevices(const Finders_t& finders, tui::MessageBoxIntf_t& box, bool clear,
                                bool reportInvalid) {
        dxh::AppendAvailableDevices(mDevices, finders, box, clear, reportInvalid);
    }
    Devices_t& Devices() { return mDevices; }
    const Devices_t& Devices() const { return mDevices; }
    // The first device with that unit id; null when there is none.
    Device_t* Device(std::uint32_t unitId) const;
    void Clear() { mDevices.clear(); }

private:
    Devices_t mDevices;
};

}  // namespace dxh

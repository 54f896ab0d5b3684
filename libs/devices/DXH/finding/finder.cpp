/*
 * Runs a list of finders over one device list and looks up devices in the result. Finders are
 * reset first, then searched in their order, and volumes with a damaged description file come last
 * if they are asked for. An error is shown to the user and ends the search of that finder alone.
 */
#include "DXH/finding/finder.h"

#include "DXH/finding/drives.h"
#include "DXH/impl/text.h"
#include "DXH/kinds/removable_media.h"
#include "FIL/error.h"
#include "TUI/message_box.h"

namespace dxh {

void AppendAvailableDevices(Devices_t& devices, const Finders_t& finders,
                            tui::MessageBoxIntf_t& box, bool clear, bool reportInvalid) {
    if (clear) {
        devices.clear();
    }
    // A loop of its own: a reset between two searches would empty the volume table that an earlier
    // finder had just filled.
    for (const FinderIntf_t* finder : finders) {
        finder->ResetFindState();
    }
    for (const FinderIntf_t* finder : finders) {
        try {
            finder->AppendDevices(devices, box);
        } catch (const fil::FileNotFound_t& error) {
            box.Ask(Text("IDS_DXH_137", error.Path()), tui::gcOk);
        } catch (const base::except::Exception_t&) {
            box.Ask(Text("IDS_DXH_94"), tui::gcOk);
        }
    }
    if (reportInvalid) {
        for (const auto& [volume, name] : Drives().InvalidMassStorage()) {
            box.Ask(Text("IDS_DXH_BAD_MSTOR_DEVICE", name), tui::gcWarning);
            devices.push_back(new RemovableMedia_t(volume, name));
        }
    }
}

Device_t* DeviceFinder_t::Device(std::uint32_t unitId) const {
    for (const glo::SmartPtr_t<Device_t>& device : mDevices) {
        // The capability is tested first because ReceiveUnitId can throw on a device that has no
        // id to report.
        if (device->Supports(Capability_t::UnitIdReporting) && device->ReceiveUnitId() == unitId) {
            return device.Get();
        }
    }
    return nullptr;
}

}  // namespace dxh

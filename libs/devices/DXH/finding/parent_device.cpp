/*
 * Matches a memory card to the device it is in by comparing paths. ParentDevicePath works out the
 * path that the parent must have, and HasExactDevicePath compares a device with it: by PnpId over
 * MTP, by volume prefix otherwise. An empty path stands for no parent, and callers must test for
 * it before they compare.
 */
#include "DXH/finding/parent_device.h"

#include "DXH/kinds/brelko_xml_device.h"
#include "DXH/kinds/removable_media.h"
#include "DXH/mtp/mtp_devices.h"
#include "IOM/volumes.h"

namespace dxh {

std::wstring ParentDevicePath(const Device_t* card) {
    // Must come before the cast below, which an MTP card would pass too, being a RemovableMedia_t
    // as well.
    if (const auto* overMtp = dynamic_cast<const MtpRemovableMedia_t*>(card)) {
        return overMtp->PnpId();
    }
    const auto* medium = dynamic_cast<const RemovableMedia_t*>(card);
    if (medium == nullptr) {
        return {};
    }
    const auto devices = iom::FindAllMStorsForMediaAtVolume(medium->VolumePrefix());
    // With no device or several, the parent is not certain and the path stays empty. The slash is
    // needed to equal a volume prefix, which ends in one.
    return devices.size() == 1 ? iom::GetBrelkoDevicePath(devices.front()) + L"/" : std::wstring();
}

bool HasExactDevicePath(const Device_t* device, const std::wstring& path) {
    if (const auto* overMtp = dynamic_cast<const BrelkoMtpDevice_t*>(device)) {
        return overMtp->PnpId() == path;
    }
    const auto* described = dynamic_cast<const BrelkoXmlDevice_t*>(device);
    return described != nullptr && described->VolumePrefix() == path;
}

glo::Optional_t<unsigned long> SmartDevices_t::ParentDevice(std::size_t index) const {
    // An index past the end gives an empty path, so the loop never starts and the result is empty.
    const std::wstring path = index < size() ? ParentDevicePath((*this)[index].Get()) : L"";
    for (std::size_t i = 0; !path.empty() && i < size(); ++i) {
        if (i != index && HasExactDevicePath((*this)[i].Get(), path)) {
            return static_cast<unsigned long>(i);
        }
    }
    return {};
}

}  // namespace dxh

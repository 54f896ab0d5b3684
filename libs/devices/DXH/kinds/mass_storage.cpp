#include "DXH/kinds/mass_storage.h"

namespace dxh {

BrelkoMassStorage_t::BrelkoMassStorage_t(const std::wstring& volume,
                                         const std::wstring& descriptionPath,
                                         const BrelkoDeviceFileFactoryIntf_t& factory)
    : mDescriptionPath(descriptionPath) {
    Describe(factory.GetDeviceFile(descriptionPath));
    ReachBy(std::make_shared<DeviceXfer_t>(
        volume, DisplayName(),
        UnitAsOwner(Description(), DeviceXfer_t(volume, {}).RelativePath(descriptionPath))));
}

win::UniqueDeviceId_t BrelkoMassStorage_t::UniqueDeviceId() const {
    return {ReceiveUnitId(), VolumePrefix(), {}};
}

// A device reads a file that is newer than its own, so its own file is made a second older.
bool BrelkoMassStorage_t::EnsureFileIsMarkedUnread(const std::wstring& path) const {
    if (HasUnreadFile()) {
        return true;
    }
    const DeviceXferIntf_t& files = GetFileXferIntf();
    if (!files.FileExists(path)) {
        return false;
    }
    const std::wstring own = GpxFile(XferDirection_t::FromDevice);
    return own.empty() ||
           files.ModificationDate(own, files.ModificationDate(path) -= glo::TimeSpan_t(1));
}

}  // namespace dxh

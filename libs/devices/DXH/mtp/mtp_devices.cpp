/*
 * Puts together the device objects that stand for storages of MTP devices: each constructor hands
 * one shared transfer object both to its kind of device and to MtpStorage_t, which answers from
 * it.
 */
#include "DXH/mtp/mtp_devices.h"

namespace dxh {

BrelkoMtpDevice_t::BrelkoMtpDevice_t(const std::shared_ptr<const MtpXfer_t>& files,
                                     glo::AutoPtr<BrelkoDeviceFileIntf_t> description)
    : MtpStorage_t(files), mDescriptionPath(files->HostPath(gcBrelkoDeviceXmlRelativePath)) {
    Describe(std::move(description));
    ReachBy(files);
}

win::UniqueDeviceId_t BrelkoMtpDevice_t::UniqueDeviceId() const {
    return {ReceiveUnitId(), VolumePrefix(), {}};
}

void InvalidBrelkoMtpDevice_t::RemoveBrelkoDeviceFile() const {
    GetFileXferIntf().RemoveFile(gcBrelkoDeviceXmlRelativePath);
}

MtpRemovableMedia_t::MtpRemovableMedia_t(const std::wstring& label,
                                         const std::shared_ptr<const MtpXfer_t>& files)
    : RemovableMedia_t(files->VolumePrefix(), label, files, CommonCapabilities()),
      MtpStorage_t(files) {}

void MtpRemovableMedia_t::ReceiveDatabase(lbf::Database_t& library, const XferTypes_t& types,
                                          const std::wstring& path,
                                          const TransferContext_t& context) const {
    // The call with a second path goes to the base class, whose overloads the using declaration
    // keeps visible; HostPath names the copy in the mirror.
    ReceiveDatabase(library, types, path, GetFileXferIntf().HostPath(path), context);
}

}  // namespace dxh

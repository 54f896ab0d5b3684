#include "DXH/mtp/mtp_devices.h"

#include "DXH/exception.h"
#include "FIL/file.h"
#include "LBF/database.h"
#include "WIN/files/temp_file.h"
#include "base/files/path.h"
#include "plat/fs.h"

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

void BrelkoMtpDevice_t::Rename(const std::wstring& name) const {
    const win::SmartTempFile_t old(L"Description", 0);
    ReceiveDescription(old.Path());
    CreateDirectory(mDescriptionPath);  // the mirror may have been emptied
    Description().Rename(name);
    try {
        SendDescription(mDescriptionPath);
    } catch (const CommunicationsError_t&) {
        plat::fs::CopyOver(base::file::SystemPath(old.Path()),
                           base::file::SystemPath(mDescriptionPath));
        if (!HoldsDescription(old.Path())) {
            SendDescription(old.Path());
        }
        throw;
    }
}

// Only the content tells: a failed sending may leave an empty file, or a deleted one in the tree.
bool BrelkoMtpDevice_t::HoldsDescription(const std::wstring& localPath) const {
    const win::SmartTempFile_t present(L"Description", 0);
    try {
        ReceiveDescription(present.Path());
    } catch (const CommunicationsError_t&) {
        return false;
    }
    std::string expected;
    std::string found;
    return !plat::fs::ReadFile(base::file::SystemPath(localPath), expected) &&
           !plat::fs::ReadFile(base::file::SystemPath(present.Path()), found) && found == expected;
}

void BrelkoMtpDevice_t::ReceiveDescription(const std::wstring& localPath) const {
    TransferProgress_t progress;
    thr::CancelRequestedFunctor_t nobodyCancels;
    ReceiveFile(mDescriptionPath, localPath, progress, nobodyCancels);
}

void BrelkoMtpDevice_t::SendDescription(const std::wstring& localPath) const {
    fil::File_t source(localPath);
    TransferProgress_t progress;
    thr::CancelRequestedFunctor_t nobodyCancels;
    SendFile(source, mDescriptionPath, progress, nobodyCancels);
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
    Receive({library.UserData(), types, true}, path, GetFileXferIntf().HostPath(path), context);
}

}  // namespace dxh

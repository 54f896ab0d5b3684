#pragma once

#include <memory>

#include "DXH/kinds/brelko_xml_device.h"
#include "DXH/kinds/invalid_xml_device.h"
#include "DXH/kinds/removable_media.h"
#include "DXH/mtp/mtp_xfer.h"

// Each storage of an MTP device is a device of its own, and behaves like the same kind of volume.
namespace dxh {

// What the device objects for storages of MTP devices have in common.
class MtpStorage_t {
public:
    // The device key, which all storages of one MTP device share.
    const std::wstring& PnpId() const { return mXfer->PnpId(); }
    std::wstring UniqueId() const { return mXfer->UniqueId(); }
    const mtp::Object_t& StorageObject() const { return mXfer->StorageObject(); }

protected:
    explicit MtpStorage_t(std::shared_ptr<const MtpXfer_t> files) : mXfer(std::move(files)) {}
    ~MtpStorage_t() = default;

private:
    std::shared_ptr<const MtpXfer_t> mXfer;
};

// The internal storage with a valid description file.
class BrelkoMtpDevice_t : public BrelkoXmlDevice_t, public MtpStorage_t {
public:
    // The description was read from its copy in the mirror.
    BrelkoMtpDevice_t(const std::shared_ptr<const MtpXfer_t>& files,
                      glo::AutoPtr<BrelkoDeviceFileIntf_t> description);

    win::UniqueDeviceId_t UniqueDeviceId() const override;
    std::wstring XmlFilePath() const override { return mDescriptionPath; }
    bool EnsureFileIsMarkedUnread(const std::wstring&) const override { return true; }
    void ReceiveMapJnxOverlay(udb::Database_t&, thr::CancelRequested_t&,
                              const std::wstring&) const override {}

private:
    std::wstring NameWhenUnnamed() const override { return ModelDescription(); }

    std::wstring mDescriptionPath;
};

// The internal storage with a damaged description file.
class InvalidBrelkoMtpDevice_t : public InvalidXmlDevice_t, public MtpStorage_t {
public:
    InvalidBrelkoMtpDevice_t(const std::wstring& partNumber,
                             const std::shared_ptr<const MtpXfer_t>& files)
        : InvalidXmlDevice_t(files->DisplayName(), partNumber, files), MtpStorage_t(files) {}

    void RemoveBrelkoDeviceFile() const;
};

// Any other storage, such as a memory card. It has no fitness data.
class MtpRemovableMedia_t : public RemovableMedia_t, public MtpStorage_t {
public:
    MtpRemovableMedia_t(const std::wstring& label, const std::shared_ptr<const MtpXfer_t>& files);

    // Leaves the received file in the mirror.
    using RemovableMedia_t::ReceiveDatabase;
    void ReceiveDatabase(lbf::Database_t& library, const XferTypes_t& types,
                         const std::wstring& path, const TransferContext_t& context) const override;
    void ReceiveFitnessDatabase(udb::Database_t&, const XferTypes_t&,
                                const TransferContext_t&) const override {}
    void ReceiveFitnessDatabase(udb::Database_t&, std::map<udb::TrackId_t, std::wstring>&,
                                const XferTypes_t&, const TransferContext_t&) const override {}
    void ReceiveMapJnxOverlay(udb::Database_t&, thr::CancelRequested_t&,
                              const std::wstring&) const override {}
};

}  // namespace dxh

#include "DXH/files/storage_owner.h"

#include "DXH/description/device_file.h"
#include "DXH/exception.h"
#include "DXH/files/card_id.h"
#include "DXH/files/device_paths.h"
#include "DXH/kinds/invalid_xml_device.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace dxh {

namespace {

std::wstring IdOf(const BrelkoDeviceFileIntf_t& description) {
    return description.UnitId() != 0 ? std::to_wstring(description.UnitId())
                                     : description.PartNumber();
}

std::wstring UnitIdIn(const std::wstring& descriptionPath) {
    try {
        return IdOf(*BrelkoDeviceFileFactory_t().GetDeviceFile(descriptionPath));
    } catch (const InvalidBrelkoDeviceFile_t&) {
        return {};
    }
}

}  // namespace

// Description files are long, and this is asked before each change. So one that has not changed is
// not taken apart again. A damaged one may tell the part number all the same, though it can't be
// read to its end.
void StorageOwner_t::RequireIn(const std::wstring& localPath) const {
    std::string content;
    const auto error = plat::fs::ReadFile(base::file::SystemPath(localPath), content);
    if (plat::fs::IsMissing(error)) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"The device is gone");
    }
    const std::lock_guard lock(mLock);
    if (!error && content == mKnownContent) {
        return;
    }
    if (mReadId(localPath) != mId) {
        throw CommunicationsError_t(
            __FILE__, __LINE__,
            error ? plat::ReadableWide(error.message()) : L"Another device is in its place");
    }
    if (!error) {
        mKnownContent = std::move(content);
    }
}

StorageOwnerPtr_t UnitAsOwner(const BrelkoDeviceFileIntf_t& description,
                              const std::wstring& descriptionFile) {
    return std::make_shared<StorageOwner_t>(IdOf(description), descriptionFile, UnitIdIn);
}

StorageOwnerPtr_t DamagedUnitAsOwner(const std::wstring& partNumber,
                                     const std::wstring& descriptionFile) {
    return std::make_shared<StorageOwner_t>(partNumber, descriptionFile, PartNumberFromInvalidXml);
}

StorageOwnerPtr_t CardAsOwner(const std::wstring& cardId) {
    return cardId.empty()
               ? nullptr
               : std::make_shared<StorageOwner_t>(cardId, gcCardIdFileRelativePath, CardIdIn);
}

}  // namespace dxh

#pragma once

#include "DXH/kinds/brelko_xml_device.h"
#include "DXH/kinds/hideable.h"

namespace dxh {

// A volume with a valid description file.
class BrelkoMassStorage_t : public BrelkoXmlDevice_t {
public:
    // The volume's path ends in "/". Throws InvalidBrelkoDeviceFile_t.
    BrelkoMassStorage_t(const std::wstring& volume, const std::wstring& descriptionPath,
                        const BrelkoDeviceFileFactoryIntf_t& factory);

    win::UniqueDeviceId_t UniqueDeviceId() const override;
    std::wstring XmlFilePath() const override { return mDescriptionPath; }
    bool EnsureFileIsMarkedUnread(const std::wstring& path) const override;

private:
    std::wstring mDescriptionPath;
};

// A folder on this computer that stands for a device.
class ProxyBrelkoMassStorage_t : public BrelkoMassStorage_t {
public:
    using BrelkoMassStorage_t::BrelkoMassStorage_t;
    bool SupportsHideableIntf() const override { return true; }
    HideableIntf_t& GetHideableIntf() const override { return mHiding; }

private:
    mutable MassStorageHidable_t mHiding{GetFileXferIntf()};
};

}  // namespace dxh

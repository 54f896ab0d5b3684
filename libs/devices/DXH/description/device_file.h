#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "DXH/capability.h"
#include "DXH/description/device_extensions.h"
#include "DXH/description/known_identifiers.h"
#include "DXH/exception.h"
#include "DXH/transfer/xfer_types.h"
#include "GLO/auto_ptr.h"
#include "GLO/optional.h"
#include "GLO/smart_ptr.h"
#include "XML/binding.h"

namespace ioa {
class ProductInventory_t;
}

namespace dxh {

// What a device tells about itself in its description file, "Brelko/BrelkoDevice.xml".
//
// The answers are those of the file as it was read. Paths are relative to the root of the device
// and use "/". A path that would lead out of the device counts as missing, and so does one that
// would have us write over this file. Letter case matters to part numbers and does not to the names
// of data types, formats and files, unless a comment says so. A file that tells nothing about its
// storage gives empty lists.
//
// Several threads may ask at once.
class BrelkoDeviceFileIntf_t : public glo::ThreadSafeRefCounter_t {
public:
    using Text_t = glo::Optional_t<std::wstring>;
    using Texts_t = std::vector<std::wstring>;

    // The device and its software.
    virtual std::uint32_t UnitId() const = 0;
    virtual std::wstring PartNumber() const = 0;
    virtual std::wstring ModelDescription() const = 0;
    virtual std::uint16_t ModelVersion() const = 0;  // 305 is version 3.05
    virtual std::uint16_t CurrentVersion(const std::wstring& partNumber) const = 0;  // 0 for none
    virtual ioa::ProductInventory_t ProductInventory() const = 0;

    // The name that the user gave the device. A new one goes into the file only, and changes
    // nothing else there, also when the device has written the file anew. A failure leaves the old
    // file and throws xml::Exception_t, or CommunicationsError_t when it is another device's file
    // by now.
    virtual Text_t DisplayName() const = 0;
    virtual void Rename(const std::wstring& name) = 0;
    // Changes the device's name in a copy of the file, as Rename() does.
    virtual void RenameIn(const std::wstring& path, const std::wstring& name) const = 0;

    // What the device can do with the formats that the caller knows; the result is computed once,
    // from the first caller's formats.
    virtual const Capabilities_t& Capabilities(const KnownIdentifiers_t& known) const = 0;
    virtual Texts_t XferIdentifiers(const std::wstring& dataType,
                                    XferDirection_t direction) const = 0;
    // Whether the device handles the format, whose letter case matters here.
    virtual bool SupportsFileFormat(const std::wstring& dataType, XferDirection_t direction,
                                    const std::wstring& identifier) const = 0;

    // Where an update goes. Empty when the device has no place for it.
    virtual std::wstring LocationForUpdate(const std::wstring& partNumber,
                                           const std::wstring& defaultFolder,
                                           const std::wstring& defaultName) const = 0;
    virtual Texts_t UpdateFilePartNumbers() const = 0;
    // Knows only updates for which the file names folder and name. Folders are given as they are
    // written in the file, perhaps with percent-escapes and slashes at their ends.
    virtual Text_t PartNumberForLocation(const std::wstring& folder,
                                         const std::wstring& fileName) const = 0;
    virtual Text_t LocationForPartNumber(const std::wstring& partNumber) const = 0;
    virtual Text_t PathForUpdateFilename(const std::wstring& fileName) const = 0;
    virtual Text_t PartNumberForUpdateFilename(const std::wstring& fileName) const = 0;

    // Where files of a kind and format go or come from.
    virtual Texts_t LocationForXfer(const std::wstring& dataType, const std::wstring& identifier,
                                    const std::wstring& defaultFolder,
                                    const std::wstring& defaultBaseName,
                                    XferDirection_t direction) const = 0;
    // Where files of a kind and format go or come from: a pattern ("Brelko/GPX/*.gpx") where the
    // device gives them no name.
    virtual Texts_t LocationForXfer(const std::wstring& dataType, const std::wstring& identifier,
                                    const std::wstring& defaultFolder,
                                    XferDirection_t direction) const = 0;
    // The locations of the first format that has any.
    virtual Texts_t LocationForXfer(const std::wstring& dataType, const Texts_t& identifiers,
                                    const std::wstring& defaultFolder,
                                    const std::wstring& defaultBaseName,
                                    XferDirection_t direction) const = 0;
    virtual Text_t ExternalLocationForXfer(const std::wstring& dataType, const Text_t& identifier,
                                           XferDirection_t direction) const = 0;
    virtual std::set<std::wstring> AllLocationsForReceiving() const = 0;
    // Leaves out files to which the description gives no name.
    virtual Texts_t AllFilesForIdentifier(const std::wstring& identifier,
                                          const std::wstring& defaultFolder) const = 0;
    // The folder, as written, of the first data type that has this name when the given text is
    // removed from its name.
    virtual Text_t PathForDataType(const std::wstring& dataType,
                                   const std::wstring& textToRemove) const = 0;

    virtual glo::Optional_t<mstorcm1::CustomMapsExtension_t> CustomMapsExtension() const = 0;
    virtual glo::Optional_t<mstordl1::LimitExtension_t> DeviceLimitsExtension() const = 0;
    virtual glo::Optional_t<mstordx2::DeviceExtension_t> DeviceExtension() const = 0;

    virtual const xml::Document_t& XmlDeviceDocument() const = 0;
};

// The file can't be read, or is no valid description file.
class InvalidBrelkoDeviceFile_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

class BrelkoDeviceFileFactoryIntf_t {
public:
    virtual ~BrelkoDeviceFileFactoryIntf_t() = default;
    // Throws InvalidBrelkoDeviceFile_t.
    virtual glo::AutoPtr<BrelkoDeviceFileIntf_t> GetDeviceFile(const std::wstring& path) const = 0;
};

// Reads and validates a file of either version. One whose extensions are damaged counts as valid
// and as having none.
class BrelkoDeviceFileFactory_t : public BrelkoDeviceFileFactoryIntf_t {
public:
    glo::AutoPtr<BrelkoDeviceFileIntf_t> GetDeviceFile(const std::wstring& path) const override;
};

}  // namespace dxh

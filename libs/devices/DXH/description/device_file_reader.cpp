#include "DXH/impl/device_file_reader.h"

#include <algorithm>

#include "DXH/description/keywords.h"
#include "DXH/files/device_paths.h"
#include "DXH/impl/data_type_capabilities.h"
#include "GLO/text.h"
#include "GLO/uri.h"
#include "IOA/product_inventory.h"
#include "WIN/files/folders.h"
#include "XML/error.h"

namespace dxh {

namespace {

using Text_t = BrelkoDeviceFileIntf_t::Text_t;
using Texts_t = BrelkoDeviceFileIntf_t::Texts_t;
using OptionalElement_t = glo::Optional_t<xml::string_t>;

const glo::WNoCaseEqualTo_t cSameText;

bool Goes(const std::wstring& transferDirection, XferDirection_t direction) {
    const wchar_t* oneWay =
        direction == XferDirection_t::ToDevice ? gcInputToUnit : gcOutputFromUnit;
    return cSameText(transferDirection, oneWay) || cSameText(transferDirection, gcInputOutput);
}

template <typename File>
std::wstring Identifier(const File& file) {
    const auto& identifier = file.Specification.Identifier;
    return identifier.IsKnown() ? identifier.GetValue().Value : std::wstring();
}

template <typename DataType>
DataTypeFiles_t FilesOf(const DataType& dataType) {
    DataTypeFiles_t result{dataType.Name.Value, {}};
    for (const auto& file : dataType.File) {
        const std::wstring& direction = file.TransferDirection.Value;
        const bool hasFormat = file.Specification.Identifier.IsKnown();
        result.files.push_back(
            {.format = hasFormat ? std::optional(Identifier(file)) : std::nullopt,
             .goesToDevice = Goes(direction, XferDirection_t::ToDevice),
             .comesFromDevice = Goes(direction, XferDirection_t::FromDevice)});
    }
    return result;
}

std::wstring WithoutOuterSlashes(std::wstring path) {
    if (path.starts_with(L'/')) {
        path.erase(0, 1);
    }
    if (path.ends_with(L'/')) {
        path.pop_back();
    }
    return path;
}

// As it is when its escapes are damaged: then `LeadsNowhere`, too, says so.
std::wstring Decoded(const OptionalElement_t& path) {
    const std::wstring decoded = glo::DecodeUri(path.GetValue().Value);
    return decoded.empty() ? path.GetValue().Value : decoded;
}

// The device's file decides where we write, so no place of it may lie outside the device or be
// damaged.
bool LeadsNowhere(const std::wstring& path) {
    const std::wstring decoded = win::BackslashFreePath(glo::DecodeUri(path));
    return decoded.empty() != path.empty() ||
           (L"/" + decoded + L"/").find(L"/../") != std::wstring::npos;
}

// Nor is the description itself a place: what is sent there would end it.
bool IsDescription(const std::wstring& path) {
    return cSameText(win::NormalizePath(L"/" + path),
                     std::wstring(L"/") + gcBrelkoDeviceXmlRelativePath);
}

void DropWrongPlaces(Texts_t& places, XferDirection_t direction) {
    std::erase_if(places, [=](const std::wstring& path) {
        return LeadsNowhere(path) ||
               (direction == XferDirection_t::ToDevice && IsDescription(path));
    });
}

std::wstring TextOr(const OptionalElement_t& element, const std::wstring& otherwise) {
    return element.IsKnown() ? element.GetValue().Value : otherwise;
}

// Folders are given without slashes at their ends.
template <typename Location>
std::wstring PathOf(const Location& place, const std::wstring& defaultFolder,
                    const std::wstring& defaultBaseName) {
    const std::wstring folder =
        place.Path.IsKnown() ? WithoutOuterSlashes(Decoded(place.Path)) : defaultFolder;
    return folder + L"/" + TextOr(place.BaseName, defaultBaseName) + L"." +
           place.FileExtension.Value;
}

// The first extension of a class, if there is any.
template <typename Extension, typename Extensions>
glo::Optional_t<Extension> FirstOf(const glo::Optional_t<Extensions>& extensions) {
    if (extensions.IsKnown()) {
        for (const xml::WildcardPtr_t& element : extensions.GetValue().Elements.Elements()) {
            if (const auto* found = dynamic_cast<const Extension*>(element.Get())) {
                return *found;
            }
        }
    }
    return {};
}

template <typename UpdateFile>
bool IsNamed(const UpdateFile& update, const std::wstring& fileName) {
    return update.FileName.IsKnown() && cSameText(update.FileName.GetValue().Value, fileName);
}

template <typename UpdateFile>
std::uint16_t VersionOf(const UpdateFile& update) {
    return static_cast<std::uint16_t>(update.Version.Major.Value * 100 +
                                      update.Version.Minor.Value);
}

}  // namespace

template <typename Mstor>
BrelkoDeviceFile_t<Mstor>::BrelkoDeviceFile_t(const std::wstring& path,
                                              const xml::Namespaces_t& extensions)
    : mPath(path) {
    try {
        xml::Namespaces_t all = extensions;
        all.merge(ExtensionNamespaces());
        ReadDeviceFile(*this, path, all);
    } catch (const xml::Exception_t& error) {
        throw glo::CommunicationsError_t(__FILE__, __LINE__, error.Reason());
    }
    if (dynamic_cast<const typename Mstor::Device_t*>(Root.Get()) == nullptr) {
        throw glo::CommunicationsError_t(__FILE__, __LINE__, L"The file is of another version");
    }
}

template <typename Mstor>
const std::vector<typename Mstor::DataType_t>& BrelkoDeviceFile_t<Mstor>::DataTypes() const {
    static const std::vector<DataType_t> none;
    const auto& storage = Device().MassStorageMode;
    return storage.IsKnown() ? storage.GetValue().DataType : none;
}

template <typename Mstor>
const std::vector<typename Mstor::UpdateFile_t>& BrelkoDeviceFile_t<Mstor>::UpdateFiles() const {
    static const std::vector<UpdateFile_t> none;
    const auto& storage = Device().MassStorageMode;
    return storage.IsKnown() ? storage.GetValue().UpdateFile : none;
}

template <typename Mstor>
typename BrelkoDeviceFile_t<Mstor>::Files_t BrelkoDeviceFile_t<Mstor>::Files(
    const std::wstring& name, XferDirection_t direction, const Text_t& identifier) const {
    Files_t files;
    for (const DataType_t& dataType : DataTypes()) {
        if (!cSameText(dataType.Name.Value, name)) {
            continue;
        }
        for (const File_t& file : dataType.File) {
            if (Goes(file.TransferDirection.Value, direction) &&
                (!identifier.IsKnown() || cSameText(Identifier(file), identifier.GetValue()))) {
                files.push_back(&file);
            }
        }
    }
    return files;
}

template <typename Mstor>
std::uint16_t BrelkoDeviceFile_t<Mstor>::CurrentVersion(const std::wstring& partNumber) const {
    if (!Device().MassStorageMode.IsKnown()) {
        return partNumber == PartNumber() ? ModelVersion() : 0;
    }
    for (const UpdateFile_t& update : UpdateFiles()) {
        if (update.PartNumber.Value == partNumber) {
            return VersionOf(update);
        }
    }
    return 0;
}

template <typename Mstor>
ioa::ProductInventory_t BrelkoDeviceFile_t<Mstor>::ProductInventory() const {
    std::vector<ioa::RegionInfo_t> regions;
    for (const UpdateFile_t& update : UpdateFiles()) {
        regions.push_back({.region = 0,
                           .version = VersionOf(update),
                           .inventoryTypes = {},
                           .secondPartNumber = update.PartNumber.Value,
                           .partNumber = update.PartNumber.Value,
                           .description = TextOr(update.Description, {})});
    }
    return ioa::ProductInventory_t(regions);
}

template <typename Mstor>
Text_t BrelkoDeviceFile_t<Mstor>::DisplayName() const {
    const auto& name = Device().DisplayName;
    return name.IsKnown() ? Text_t(name.GetValue().Value) : Text_t();
}

template <typename Mstor>
void BrelkoDeviceFile_t<Mstor>::RenameIn(const std::wstring& path, const std::wstring& name) const {
    xml::Document_t current;
    ReadDeviceFile(current, path, ExtensionNamespaces());
    const auto* const device = dynamic_cast<const typename Mstor::Device_t*>(current.Root.Get());
    if (device == nullptr || device->Id.Value != UnitId() ||
        device->Model.PartNumber.Value != PartNumber()) {
        throw CommunicationsError_t(__FILE__, __LINE__, L"Another device is in its place");
    }
    typename Mstor::Device_t renamed = *device;
    renamed.DisplayName.SetValue(name);
    xml::OFileStream_t output(path);
    renamed.Write(output);
}

template <typename Mstor>
const Capabilities_t& BrelkoDeviceFile_t<Mstor>::Capabilities(
    const KnownIdentifiers_t& known) const {
    std::call_once(mCapabilitiesAreKnown, [&] {
        mCapabilities = {Capability_t::MapInstallation, Capability_t::UnitIdReporting};
        if (Mstor::gVersion == 1 || std::ranges::count(UpdateFilePartNumbers(), PartNumber()) > 0) {
            mCapabilities.insert(Capability_t::SoftwareUpdate);
        }
        if (Device().MassStorageMode.IsKnown()) {
            mCapabilities.insert(Capability_t::ProductInventory);
        }
        for (const DataType_t& dataType : DataTypes()) {
            mCapabilities.merge(CapabilitiesOf(FilesOf(dataType), known, Mstor::gVersion));
        }
        if (mCapabilities.contains(Capability_t::GeotaggedPhotosTo) ||
            mCapabilities.contains(Capability_t::GeotaggedPhotosFrom)) {
            mCapabilities.erase(Capability_t::LinkedPhotos);
        }
    });
    return mCapabilities;
}

template <typename Mstor>
Texts_t BrelkoDeviceFile_t<Mstor>::XferIdentifiers(const std::wstring& dataType,
                                                   XferDirection_t direction) const {
    Texts_t identifiers;
    for (const File_t* file : Files(dataType, direction)) {
        if (file->Specification.Identifier.IsKnown()) {
            identifiers.push_back(Identifier(*file));
        }
    }
    return identifiers;
}

template <typename Mstor>
bool BrelkoDeviceFile_t<Mstor>::SupportsFileFormat(const std::wstring& dataType,
                                                   XferDirection_t direction,
                                                   const std::wstring& identifier) const {
    return std::ranges::count(XferIdentifiers(dataType, direction), identifier) > 0;
}

// Devices with files of version 1 get their folders as these are written, even with slashes at the
// ends.
template <typename Mstor>
std::wstring BrelkoDeviceFile_t<Mstor>::Folder(const OptionalElement_t& path,
                                               const std::wstring& defaultFolder) const {
    if (!path.IsKnown()) {
        return defaultFolder;
    }
    const std::wstring folder = Decoded(path);
    return Mstor::gVersion == 1 ? folder : WithoutOuterSlashes(folder);
}

template <typename Mstor>
std::wstring BrelkoDeviceFile_t<Mstor>::LocationForUpdate(const std::wstring& partNumber,
                                                          const std::wstring& defaultFolder,
                                                          const std::wstring& defaultName) const {
    if (!Device().MassStorageMode.IsKnown()) {
        return defaultFolder + L"/" + defaultName;
    }
    for (const UpdateFile_t& update : UpdateFiles()) {
        if (update.PartNumber.Value == partNumber) {
            const std::wstring location =
                Folder(update.Path, defaultFolder) + L"/" + TextOr(update.FileName, defaultName);
            const bool isNoFile = location.ends_with(L'/') || LeadsNowhere(location);
            return isNoFile || IsDescription(location) ? std::wstring() : location;
        }
    }
    return {};
}

template <typename Mstor>
Texts_t BrelkoDeviceFile_t<Mstor>::UpdateFilePartNumbers() const {
    Texts_t partNumbers;
    for (const UpdateFile_t& update : UpdateFiles()) {
        partNumbers.push_back(update.PartNumber.Value);
    }
    return partNumbers;
}

template <typename Mstor>
Text_t BrelkoDeviceFile_t<Mstor>::PartNumberForLocation(const std::wstring& folder,
                                                        const std::wstring& fileName) const {
    for (const UpdateFile_t& update : UpdateFiles()) {
        if (update.Path.IsKnown() && IsNamed(update, fileName) &&
            cSameText(WithoutOuterSlashes(update.Path.GetValue().Value), folder)) {
            return update.PartNumber.Value;
        }
    }
    return {};
}

template <typename Mstor>
Text_t BrelkoDeviceFile_t<Mstor>::LocationForPartNumber(const std::wstring& partNumber) const {
    for (const UpdateFile_t& update : UpdateFiles()) {
        if (cSameText(update.PartNumber.Value, partNumber) && update.Path.IsKnown() &&
            update.FileName.IsKnown()) {
            const std::wstring location =
                update.Path.GetValue().Value + L"/" + update.FileName.GetValue().Value;
            return LeadsNowhere(location) ? Text_t() : Text_t(location);
        }
    }
    return {};
}

template <typename Mstor>
Text_t BrelkoDeviceFile_t<Mstor>::PathForUpdateFilename(const std::wstring& fileName) const {
    for (const UpdateFile_t& update : UpdateFiles()) {
        if (update.Path.IsKnown() && IsNamed(update, fileName)) {
            const std::wstring& path = update.Path.GetValue().Value;
            return LeadsNowhere(path) ? Text_t() : Text_t(path);
        }
    }
    return {};
}

template <typename Mstor>
Text_t BrelkoDeviceFile_t<Mstor>::PartNumberForUpdateFilename(const std::wstring& fileName) const {
    for (const UpdateFile_t& update : UpdateFiles()) {
        if (IsNamed(update, fileName)) {
            return update.PartNumber.Value;
        }
    }
    return {};
}

template <typename Mstor>
Texts_t BrelkoDeviceFile_t<Mstor>::LocationForXfer(const std::wstring& dataType,
                                                   const std::wstring& identifier,
                                                   const std::wstring& defaultFolder,
                                                   const std::wstring& defaultBaseName,
                                                   XferDirection_t direction) const {
    Texts_t locations;
    for (const File_t* file : Files(dataType, direction, identifier)) {
        const auto& place = file->Location;
        locations.push_back(Folder(place.Path, defaultFolder) + L"/" +
                            TextOr(place.BaseName, defaultBaseName) + L"." +
                            place.FileExtension.Value);
    }
    DropWrongPlaces(locations, direction);
    return locations;
}

template <typename Mstor>
Texts_t BrelkoDeviceFile_t<Mstor>::LocationForXfer(const std::wstring& dataType,
                                                   const std::wstring& identifier,
                                                   const std::wstring& defaultFolder,
                                                   XferDirection_t direction) const {
    Texts_t locations;
    for (const File_t* file : Files(dataType, direction, identifier)) {
        locations.push_back(PathOf(file->Location, defaultFolder, L"*"));
    }
    DropWrongPlaces(locations, direction);
    return locations;
}

template <typename Mstor>
Texts_t BrelkoDeviceFile_t<Mstor>::LocationForXfer(const std::wstring& dataType,
                                                   const Texts_t& identifiers,
                                                   const std::wstring& defaultFolder,
                                                   const std::wstring& defaultBaseName,
                                                   XferDirection_t direction) const {
    for (const std::wstring& identifier : identifiers) {
        Texts_t locations =
            LocationForXfer(dataType, identifier, defaultFolder, defaultBaseName, direction);
        if (!locations.empty()) {
            return locations;
        }
    }
    return {};
}

template <typename Mstor>
Text_t BrelkoDeviceFile_t<Mstor>::ExternalLocationForXfer(const std::wstring& dataType,
                                                          const Text_t& identifier,
                                                          XferDirection_t direction) const {
    if (Mstor::gVersion == 1) {
        return {};
    }
    for (const File_t* file : Files(dataType, direction, identifier)) {
        const auto extension =
            FirstOf<dtlx1::DataTypeLocationExtension_t>(file->Location.Extensions);
        if (extension.IsKnown()) {
            const std::wstring& path = extension.GetValue().ExternalPath.Value;
            return LeadsNowhere(path) ? Text_t() : Text_t(glo::DecodeUri(path));
        }
    }
    return {};
}

template <typename Mstor>
std::set<std::wstring> BrelkoDeviceFile_t<Mstor>::AllLocationsForReceiving() const {
    std::set<std::wstring> locations;
    for (const DataType_t& dataType : DataTypes()) {
        for (const File_t& file : dataType.File) {
            if (Goes(file.TransferDirection.Value, XferDirection_t::FromDevice)) {
                locations.insert(PathOf(file.Location, {}, L"*"));
            }
        }
    }
    std::erase_if(locations, LeadsNowhere);
    return locations;
}

template <typename Mstor>
Texts_t BrelkoDeviceFile_t<Mstor>::AllFilesForIdentifier(const std::wstring& identifier,
                                                         const std::wstring& defaultFolder) const {
    Texts_t files;
    if (Mstor::gVersion == 1) {
        return files;
    }
    for (const DataType_t& dataType : DataTypes()) {
        for (const File_t& file : dataType.File) {
            if (cSameText(Identifier(file), identifier) &&
                !TextOr(file.Location.BaseName, {}).empty()) {
                files.push_back(PathOf(file.Location, defaultFolder, {}));
            }
        }
    }
    std::erase_if(files, LeadsNowhere);
    return files;
}

template <typename Mstor>
Text_t BrelkoDeviceFile_t<Mstor>::PathForDataType(const std::wstring& wanted,
                                                  const std::wstring& textToRemove) const {
    for (const DataType_t& dataType : DataTypes()) {
        std::wstring name = dataType.Name.Value;
        if (const std::size_t start = name.find(textToRemove); start != name.npos) {
            name.erase(start, textToRemove.size());
        }
        if (!dataType.File.empty() && dataType.File.front().Location.Path.IsKnown() &&
            cSameText(name, wanted)) {
            const std::wstring& path = dataType.File.front().Location.Path.GetValue().Value;
            return LeadsNowhere(path) ? Text_t() : Text_t(path);
        }
    }
    return {};
}

template <typename Mstor>
glo::Optional_t<mstorcm1::CustomMapsExtension_t> BrelkoDeviceFile_t<Mstor>::CustomMapsExtension()
    const {
    return FirstOf<mstorcm1::CustomMapsExtension_t>(Device().Extensions);
}

template <typename Mstor>
glo::Optional_t<mstordl1::LimitExtension_t> BrelkoDeviceFile_t<Mstor>::DeviceLimitsExtension()
    const {
    return FirstOf<mstordl1::LimitExtension_t>(Device().Extensions);
}

template <typename Mstor>
glo::Optional_t<mstordx2::DeviceExtension_t> BrelkoDeviceFile_t<Mstor>::DeviceExtension() const {
    return FirstOf<mstordx2::DeviceExtension_t>(Device().Extensions);
}

template class BrelkoDeviceFile_t<MSTOR1>;
template class BrelkoDeviceFile_t<MSTOR2>;

}  // namespace dxh

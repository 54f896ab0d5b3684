/*
 * Answers for a device by its description: what it is called, what it can do and where its data
 * lies. Describe has to run before ReachBy, which builds the lookup of locations from the
 * description, and both before a location for a transfer is asked for. Locations from the
 * description are turned into full paths before they are handed out. On these rest the checks of
 * which files may be read and whether a sent GPX file is still unread.
 */
#include "DXH/kinds/brelko_xml_device.h"

#include <algorithm>

#include "DXH/description/identifiers.h"
#include "DXH/description/keywords.h"
#include "DXH/description/known_identifiers.h"
#include "DXH/description/model_type.h"
#include "DXH/files/device_paths.h"
#include "FIL/file.h"
#include "GLO/exception.h"
#include "GLO/text.h"
#include "IOA/product_inventory.h"
#include "WIN/files/folders.h"
#include "WIN/files/temp_file.h"
#include "WIN/resource.h"

namespace dxh {

namespace {

// The added slash finds a ".." at the very end as well, as in "E:/GPX/..". With a slash on both
// sides, a name such as "a..b" doesn't match.
bool LeadsUp(const std::wstring& path) {
    return (path + L"/").find(L"/../") != path.npos;
}

}  // namespace

// Takes over ownership of the description. It has to be stored first, since NameWhenUnnamed reads
// the unit ID from it, and the display name must be set before the model type is derived from it.
void BrelkoXmlDevice_t::Describe(glo::AutoPtr<BrelkoDeviceFileIntf_t> description) {
    mDescription = description.Release();
    const auto name = mDescription->DisplayName();
    mDisplayName = name.IsKnown() && !name.GetValue().empty() ? name.GetValue() : NameWhenUnnamed();
    mModelType = ModelTypeOf(mDisplayName, ModelDescription());
}

void BrelkoXmlDevice_t::ReachBy(std::shared_ptr<const DeviceXferIntf_t> files) {
    // The base class gets the file access first, because GetFileXferIntf() is needed for the
    // locations on the next line.
    FileDevice_t::ReachBy(std::move(files));
    mLocations = std::make_unique<XmlDeviceLocations_t>(*mDescription, GetFileXferIntf());
}

const Capabilities_t& BrelkoXmlDevice_t::Capabilities() const {
    return mDescription->Capabilities(KnownIdentifiers());
}

// Changes a local copy of the description file and sends that back over the device's own. Nobody
// can cancel this, so it isn't stopped halfway by the user. mDisplayName keeps the earlier name
// until Describe runs again.
void BrelkoXmlDevice_t::Rename(const std::wstring& name) const {
    const win::SmartTempFile_t copy(L"Description", 0);
    TransferProgress_t progress;
    thr::CancelRequestedFunctor_t nobodyCancels;
    ReceiveFile(XmlFilePath(), copy.Path(), progress, nobodyCancels);
    Description().RenameIn(copy.Path(), name);
    // Opened only after RenameIn is done with the copy, so that the changed content is what gets
    // sent.
    fil::File_t source(copy.Path());
    SendFile(source, XmlFilePath(), progress, nobodyCancels);
}

ioa::ProductInventory_t BrelkoXmlDevice_t::ReceiveProductInventory() const {
    return mDescription->ProductInventory();
}

const FileLocationIntf_t& BrelkoXmlDevice_t::GetFileLocationIntf() const {
    // There is nothing to refer to until ReachBy has run.
    return *mLocations;
}

// "Model X (Unit ID 3900000000)"
std::wstring BrelkoXmlDevice_t::NameWhenUnnamed() const {
    const std::wstring label = win::ResourceString(L"xfr", L"IDS_XFR_UNITID", __FILE__, __LINE__);
    return ModelDescription() + L" (" + label + L" " + std::to_wstring(mDescription->UnitId()) +
           L")";
}

std::wstring BrelkoXmlDevice_t::Absolute(const std::wstring& location) const {
    // An empty location means that there is none. It has to stay empty, since GpxFile tests for
    // that, and a full path made from it could pass for a real place.
    return location.empty() ? location : GetFileXferIntf().AbsolutePath(location);
}

std::wstring BrelkoXmlDevice_t::LocationForUpdate(const std::wstring& partNumber,
                                                  const std::wstring& defaultFolder,
                                                  const std::wstring& defaultName) const {
    const std::wstring location =
        mDescription->LocationForUpdate(partNumber, defaultFolder, defaultName);
    // Unlike the transfer locations, this one is given as a host path. Empty again means none.
    return location.empty() ? location : GetFileXferIntf().HostPath(location);
}

std::wstring BrelkoXmlDevice_t::LocationForXfer(const std::wstring& dataType,
                                                const std::wstring& identifier,
                                                const std::wstring& defaultFolder,
                                                const std::wstring& defaultName,
                                                XferDirection_t direction) const {
    return Absolute(
        mLocations->LocationForXfer(dataType, identifier, defaultFolder, defaultName, direction));
}

std::vector<std::wstring> BrelkoXmlDevice_t::LocationsForXfer(
    const std::wstring& dataType, const std::vector<std::wstring>& identifiers,
    const std::wstring& defaultFolder, const std::wstring& defaultName,
    XferDirection_t direction) const {
    std::vector<std::wstring> locations;
    mLocations->LocationsForXfer(dataType, identifiers, defaultFolder, defaultName, direction,
                                 locations);
    for (std::wstring& location : locations) {
        location = Absolute(location);
    }
    return locations;
}

std::vector<std::wstring> BrelkoXmlDevice_t::AllFilesForIdentifier(
    const std::vector<std::wstring>& identifiers, const std::wstring& defaultFolder) const {
    std::vector<std::wstring> files;
    // The files follow the order of the identifiers, and one that is found under two of them is
    // listed twice.
    for (const std::wstring& identifier : identifiers) {
        for (const std::wstring& file :
             mDescription->AllFilesForIdentifier(identifier, defaultFolder)) {
            files.push_back(Absolute(file));
        }
    }
    return files;
}

std::set<std::wstring> BrelkoXmlDevice_t::AllLocationsForReceiving() const {
    std::set<std::wstring> locations;
    for (const std::wstring& location : mDescription->AllLocationsForReceiving()) {
        // Normalised, so that IsReadableFilePath can compare these with its own normalised path as
        // plain text.
        locations.insert(win::NormalizePath(Absolute(location)));
    }
    return locations;
}

bool BrelkoXmlDevice_t::IsReadableFilePath(const std::wstring& path) const {
    const std::wstring prefix = VolumePrefix();
    // The path may come with or without the volume prefix; afterwards both forms are the same.
    const std::wstring whole = win::NormalizePath(path.starts_with(prefix) ? path : prefix + path);
    const base::file::PathComponents_t file(whole);
    // Folders are compared by their beginning only, so a path with ".." could start in a listed
    // folder and still end outside it.
    return !LeadsUp(whole) &&
           std::ranges::any_of(AllLocationsForReceiving(), [&](const std::wstring& location) {
               const base::file::PathComponents_t place(location);
               if (!glo::WNoCaseEqualTo_t()(place.extension, file.extension)) {
                   return false;
               }
               return place.base == L"*" ? file.directory.starts_with(place.directory)
                                         : whole == location;
           });
}

std::wstring BrelkoXmlDevice_t::GpxFile(XferDirection_t direction) const {
    const std::wstring path = LocationForXfer(gcGPSData, gcGPX, cFolder, cName, direction);
    // Gives an empty path both when the description has no such location and when no file is
    // there, so callers need a single test.
    return path.empty() || !GetFileXferIntf().FileExists(path) ? std::wstring() : path;
}

// Compares the file sent to the device with the one that the device offers. If the sent one dates
// from 10:05 and the device's own from 10:00, it counts as unread; once the device's own is from
// 10:05 or later, it doesn't. With no file of its own, the sent one is unread. Devices that sync
// user data are left out.
bool BrelkoXmlDevice_t::HasUnreadFile() const {
    const std::wstring sent = GpxFile(XferDirection_t::ToDevice);
    if (SupportsUserDataSync() || sent.empty()) {
        return false;
    }
    const std::wstring own = GpxFile(XferDirection_t::FromDevice);
    return own.empty() ||
           GetFileXferIntf().ModificationDate(own) < GetFileXferIntf().ModificationDate(sent);
}

// The versions come in the order of JnxVersionTable(). An empty list means that the description
// allows none of them to be sent.
std::vector<unsigned int> BrelkoXmlDevice_t::SupportedJnxFileFormats() const {
    std::vector<unsigned int> versions;
    for (const auto& [version, identifier] : JnxVersionTable()) {
        if (mDescription->SupportsFileFormat(gcJnxOverlays, XferDirection_t::ToDevice,
                                             identifier)) {
            versions.push_back(static_cast<unsigned int>(version));
        }
    }
    return versions;
}

}  // namespace dxh

/*
 * Sets up a volume that has no description file: its id, what it can do and where files of a given
 * kind go. The public constructor first finds the file access for the card, which may write an id
 * to the volume, and hands it to the protected constructor, which asks for the id again and keeps
 * it. ParentDeviceFile later fits two capabilities to the device that the card is in. Paths are
 * put together relative to the volume and made absolute by the file interface.
 */
#include "DXH/kinds/removable_media.h"

#include "DXH/description/device_file.h"
#include "DXH/description/known_identifiers.h"
#include "DXH/files/card_id.h"
#include "DXH/files/device_paths.h"
#include "GLO/text.h"
#include "WIN/system_info.h"

namespace dxh {

namespace {

using C = Capability_t;

// These extras come only with the public constructor. The protected one takes the set that it is
// given.
Capabilities_t MountedCapabilities() {
    Capabilities_t capabilities = CommonCapabilities();
    capabilities.insert({C::UserDataSync, C::FitnessHistoryFrom, C::FitActivitiesFrom,
                         C::FitCoursesFrom, C::FitLocationsFrom});
    return capabilities;
}

// The id that is on the volume, or a new one that is put there. None when it can't be read: the old
// one may be there all the same.
std::optional<std::wstring> IdOf(const DeviceXferIntf_t& files) {
    if (files.FileExists(gcCardIdFileRelativePath)) {
        const auto known = ReadCardIdFile(files, gcCardIdFileRelativePath);
        // An id that can't be read is handed back as none, so that it isn't overwritten. An empty
        // one falls through and is replaced, as if the file were missing.
        if (!known || !known->empty()) {
            return known;
        }
    }
    const std::wstring id = glo::wstring(win::CreateGUID(), win::Utf8Encoding());
    // An exception from here reaches the callers, which both go on without an id.
    SendCardIdFile(files, id, gcCardIdFileRelativePath);
    return id;
}

// They know the card by its id, if it has one or takes one. Otherwise they are those of the file
// system that was there at first: the card may have been pulled out meanwhile.
std::shared_ptr<const DeviceXferIntf_t> FilesOfCard(const std::wstring& volume,
                                                    const std::wstring& displayName) {
    const auto files = std::make_shared<const DeviceXfer_t>(volume, displayName);
    try {
        IdOf(*files);
    } catch (const base::except::Exception_t&) {  // a volume without an id is one all the same
    }
    // The id is read back from the volume instead of taken from IdOf, so only one that really is
    // in the file becomes the owner.
    const auto id = ReadCardIdFile(*files, gcCardIdFileRelativePath);
    if (!id || id->empty()) {
        return files;
    }
    return std::make_shared<const DeviceXfer_t>(volume, displayName, CardAsOwner(*id));
}

}  // namespace

RemovableMedia_t::RemovableMedia_t(const std::wstring& volume, const std::wstring& displayName)
    : RemovableMedia_t(volume, displayName, FilesOfCard(volume, displayName),
                       MountedCapabilities()) {}

// The base class gets the files first, because mLocations and mHiding are initialised from
// GetFileXferIntf() in the class definition.
RemovableMedia_t::RemovableMedia_t(const std::wstring& volume, const std::wstring& displayName,
                                   std::shared_ptr<const DeviceXferIntf_t> files,
                                   Capabilities_t capabilities)
    : FileDevice_t(std::move(files)),
      mVolume(volume),
      mDisplayName(displayName),
      mCapabilities(std::move(capabilities)) {
    try {
        // An id that can't be read is kept as an empty string, whereas an exception leaves mCardId
        // unset. ReceiveFitnessActivities tells the two apart.
        mCardId = IdOf(GetFileXferIntf()).value_or(std::wstring());
    } catch (const base::except::Exception_t&) {  // a volume without an id is one all the same
    }
}

std::vector<unsigned int> RemovableMedia_t::SupportedJnxFileFormats() const {
    std::vector<unsigned int> versions;
    for (const auto& [version, identifier] : JnxVersionTable()) {
        versions.push_back(static_cast<unsigned int>(version));
    }
    return versions;
}

win::UniqueDeviceId_t RemovableMedia_t::UniqueDeviceId() const {
    return {{}, mVolume, mCardId};
}

// May be called again with another device: both capabilities are then set afresh. A parent that
// has SeveralMapImages but not AdditionalMapFiles adds the first and takes away the second, which
// CommonCapabilities had given. With an empty pointer, what an earlier parent changed stays as it
// is.
void RemovableMedia_t::ParentDeviceFile(
    const glo::SmartPtr_t<const BrelkoDeviceFileIntf_t>& description) {
    mParent = description;
    if (!mParent) {
        return;
    }
    const Capabilities_t& parents = mParent->Capabilities(KnownIdentifiers());
    for (const Capability_t capability : {C::SeveralMapImages, C::AdditionalMapFiles}) {
        if (parents.contains(capability)) {
            mCapabilities.insert(capability);
        } else {
            mCapabilities.erase(capability);
        }
    }
}

std::wstring RemovableMedia_t::LocationForXfer(const std::wstring& extension,
                                               const std::wstring& folder,
                                               const std::wstring& baseName) const {
    return GetFileXferIntf().AbsolutePath(folder + L"/" + baseName + L"." + extension);
}

// Files that are found win, and baseName then plays no part. With none found, "gpx", "Brelko/GPX"
// and "Temp" give the one path that ends in "Brelko/GPX/Temp.gpx". An empty baseName leaves the
// list empty.
std::vector<std::wstring> RemovableMedia_t::LocationsForXfer(const std::wstring& extension,
                                                             const std::wstring& folder,
                                                             const std::wstring& baseName) const {
    std::vector<std::wstring> files =
        FindAbsolutePaths(GetFileXferIntf(), {folder + L"/*." + extension});
    if (files.empty() && !baseName.empty()) {
        files.push_back(LocationForXfer(extension, folder, baseName));
    }
    return files;
}

// SeveralMapImages isn't among these, so a card keeps to one image until ParentDeviceFile adds it.
Capabilities_t CommonCapabilities() {
    return {C::MapsTo,
            C::CompressedMapsTo,
            C::MapsFrom,
            C::MapInstallation,
            C::AdditionalMapFiles,
            C::WaypointsTo,
            C::WaypointsFrom,
            C::RoutesTo,
            C::RoutesFrom,
            C::TracksTo,
            C::TracksFrom,
            C::JnxOverlaysTo,
            C::JnxOverlaysFrom,
            C::KmlOverlaysTo,
            C::KmlOverlaysFrom,
            C::GeotaggedPhotosTo,
            C::GeotaggedPhotosFrom,
            C::CustomPoiTo,
            C::LaneAssistTo,
            C::SonarRecordingsFrom,
            C::PointAddressing};
}

}  // namespace dxh

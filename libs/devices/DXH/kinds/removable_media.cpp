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

Capabilities_t DefaultCapabilities() {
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
            C::UserDataSync,
            C::FitnessHistoryFrom,
            C::FitActivitiesFrom,
            C::FitCoursesFrom,
            C::FitLocationsFrom,
            C::CustomPoiTo,
            C::LaneAssistTo,
            C::SonarRecordingsFrom,
            C::PointAddressing};
}

// The id that is on the volume, or a new one that is put there.
std::wstring IdOf(const DeviceXferIntf_t& files) {
    if (files.FileExists(gcCardIdFileRelativePath) &&
        files.FileSize(gcCardIdFileRelativePath) > 0) {
        return ReadCardIdFile(files, gcCardIdFileRelativePath);
    }
    const std::wstring id = glo::wstring(win::CreateGUID(), win::Utf8Encoding());
    SendCardIdFile(files, id, gcCardIdFileRelativePath);
    return id;
}

}  // namespace

RemovableMedia_t::RemovableMedia_t(const std::wstring& volume, const std::wstring& displayName)
    : RemovableMedia_t(volume, displayName, std::make_shared<DeviceXfer_t>(volume, displayName),
                       DefaultCapabilities()) {}

RemovableMedia_t::RemovableMedia_t(const std::wstring& volume, const std::wstring& displayName,
                                   std::shared_ptr<const DeviceXferIntf_t> files,
                                   Capabilities_t capabilities)
    : mVolume(volume),
      mDisplayName(displayName),
      mFiles(std::move(files)),
      mCapabilities(std::move(capabilities)) {
    try {
        mCardId = IdOf(*mFiles);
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

std::vector<std::wstring> RemovableMedia_t::MapLocations() const {
    return FindAbsolutePaths(*mFiles,
                             {MapsIn(gcSupplementalMapsPath), MapsIn(gcSupplementalMapsAltPath),
                              MapsIn(gcSupplementalSystemMapsPath)});
}

win::UniqueDeviceId_t RemovableMedia_t::UniqueDeviceId() const {
    return {{}, mVolume, mCardId};
}

void RemovableMedia_t::ParentDeviceFile(const BrelkoDeviceFileIntf_t& description) {
    const Capabilities_t& parents = description.Capabilities(KnownIdentifiers());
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
    return mFiles->AbsolutePath(folder + L"/" + baseName + L"." + extension);
}

std::vector<std::wstring> RemovableMedia_t::LocationsForXfer(const std::wstring& extension,
                                                             const std::wstring& folder,
                                                             const std::wstring& baseName) const {
    std::vector<std::wstring> files = FindAbsolutePaths(*mFiles, {folder + L"/*." + extension});
    if (files.empty() && !baseName.empty()) {
        files.push_back(LocationForXfer(extension, folder, baseName));
    }
    return files;
}

}  // namespace dxh

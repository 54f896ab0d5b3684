#include "DXH/description/locations.h"

#include "DXH/description/identifiers.h"
#include "DXH/description/keywords.h"
#include "DXH/files/device_paths.h"

namespace dxh {

namespace {

using Paths_t = std::vector<std::wstring>;

std::wstring WithName(std::wstring pattern, const std::wstring& name) {
    if (const std::size_t star = pattern.find(L'*'); star != pattern.npos) {
        pattern.replace(star, 1, name);
    }
    return pattern;
}

// What the patterns find, or else the first pattern with the name in the place of its "*".
void FindOrInvent(const DeviceXferIntf_t& files, const Paths_t& patterns, const std::wstring& name,
                  Paths_t& found) {
    found.clear();
    for (const std::wstring& pattern : patterns) {
        files.RecursiveFindFiles(pattern, found);
    }
    if (found.empty() && !patterns.empty()) {
        found.push_back(WithName(patterns.front(), name));
    }
}

// The layout of a plain volume. In `place`, "*" stands for the name of the file; `patterns` is
// where to look for such files.
struct VolumeRow_t {
    const wchar_t* dataType;
    std::wstring fileType;
    std::wstring place;
    Paths_t patterns;
};

const std::vector<VolumeRow_t>& VolumeRows() {
    const std::wstring photos = GeotaggedPhotosJPEGFolderPath() + L"/*.jpg";
    const std::wstring maps = CustomMapsFolderPath() + L"/*.kml";
    const std::wstring imagery = SkyquiltFolderPath() + L"/*.jnx";
    const std::wstring tracks = GpxFolderPath() + L"/*.gpx";
    const std::wstring adm = L"Brelko/userdata/*.adm";
    static const std::vector<VolumeRow_t> rows = {
        {gcGPSData, gcGPX, GpxPath(), {tracks}},
        {gcUserDataSync, gcGPX, GpxPath(), {tracks}},
        {gcGPSData, gcADM, AdmPath(), {adm}},
        {gcUserDataSync, gcADM, AdmPath(), {adm}},
        {gcGeotaggedPhotos, gcJPG, photos, {photos}},
        {gcFITLocations, gcFIT, FitLocationsPath(), {L"Brelko/Locations/*.fit"}},
        {gcFITActivities, gcFIT, FitActivitiesPath(), {FitActivitiesPath()}},
        {gcKmlOverlays, gcKML, maps, {maps, CustomMapsFolderPath() + L"/*.kmz"}},
        {gcJnxOverlays, gcJNX, imagery, {imagery}},
        {gcJnxOverlays, gcJNX4, imagery, {imagery}},
        {gcSonarRecordings, gcRSD, L"", {SonarFolderPath() + L"/*.rsd"}},
        {gcCustomPOI, gcQPI, L"Brelko/POI/*.qpi", {}},
        {gcSupplementalMaps, gcIMG, L"Brelko/*.img", {}},
    };
    return rows;
}

const VolumeRow_t* FindRow(const std::wstring& dataType, const std::wstring& fileType) {
    for (const VolumeRow_t& row : VolumeRows()) {
        if (dataType == row.dataType && fileType == row.fileType) {
            return &row;
        }
    }
    return nullptr;
}

}  // namespace

void FileLocationIntf_t::LocationsForXfer(const std::wstring& dataType, const Paths_t& fileTypes,
                                          const std::wstring& defaultPath,
                                          const std::wstring& defaultName,
                                          XferDirection_t direction, Paths_t& locations) const {
    locations.clear();
    for (const std::wstring& fileType : fileTypes) {
        Paths_t more;
        LocationsForXfer(dataType, fileType, defaultPath, defaultName, direction, more);
        locations.insert(locations.end(), more.begin(), more.end());
    }
}

std::wstring XmlDeviceLocations_t::LocationForXfer(const std::wstring& dataType,
                                                   const std::wstring& fileType,
                                                   const std::wstring& defaultPath,
                                                   const std::wstring& defaultName,
                                                   XferDirection_t direction) const {
    const Paths_t locations =
        mDescription.LocationForXfer(dataType, fileType, defaultPath, defaultName, direction);
    return locations.empty() ? std::wstring() : locations.front();
}

void XmlDeviceLocations_t::LocationsForXfer(const std::wstring& dataType,
                                            const std::wstring& fileType,
                                            const std::wstring& defaultPath,
                                            const std::wstring& defaultName,
                                            XferDirection_t direction, Paths_t& locations) const {
    FindOrInvent(mFiles, mDescription.LocationForXfer(dataType, fileType, defaultPath, direction),
                 defaultName, locations);
}

std::wstring RemovableMediaLocations_t::LocationForXfer(const std::wstring& dataType,
                                                        const std::wstring& fileType,
                                                        const std::wstring&,
                                                        const std::wstring& defaultName,
                                                        XferDirection_t) const {
    const VolumeRow_t* row = FindRow(dataType, fileType);
    return row == nullptr ? std::wstring() : WithName(row->place, defaultName);
}

void RemovableMediaLocations_t::LocationsForXfer(const std::wstring& dataType,
                                                 const std::wstring& fileType, const std::wstring&,
                                                 const std::wstring& defaultName,
                                                 XferDirection_t direction,
                                                 Paths_t& locations) const {
    const VolumeRow_t* row = FindRow(dataType, fileType);
    Paths_t patterns = row == nullptr ? Paths_t() : row->patterns;
    if (dataType == gcGeotaggedPhotos && !patterns.empty() &&
        direction == XferDirection_t::FromDevice) {
        patterns.insert(patterns.begin(), GeotaggedPhotosDCIMFolderPath() + L"/*.jpg");
    }
    FindOrInvent(mFiles, patterns, defaultName, locations);
}

}  // namespace dxh

#pragma once

#include <map>
#include <string>

// Where the maker's devices keep things, from the root of their storage. The spelling differs
// between them ("GPX", "gpx") and stays as it is: some devices look for exactly that.
namespace dxh {

// The description file, by which a storage is known as that of a device. IOM/volumes.cpp and
// MTP/objects/tree.cpp stand below this library, and spell it for themselves.
inline constexpr wchar_t gcBrelkoDeviceXmlRelativePath[] = L"Brelko/BrelkoDevice.xml";
inline constexpr wchar_t gcBrelkoDeviceFileName[] = L"BrelkoDevice.XML";  // in a proxy's folder
inline constexpr wchar_t gcCardIdFileRelativePath[] = L"Id.txt";

inline constexpr wchar_t gcSupplementalMapsRelativePath[] = L"Brelko/qmapsupp.IMG";
inline constexpr wchar_t gcSupplementalMapsPath[] = L"Brelko";
inline constexpr wchar_t gcSupplementalMapsAltPath[] = L"Map";
inline constexpr wchar_t gcSupplementalMapsAlt2Path[] = L".System";
inline constexpr wchar_t gcSupplementalSystemMapsPath[] = L".System/Map";
inline constexpr wchar_t gcSupplementalMapsBaseName[] = L"qmapsupp";
inline constexpr wchar_t gcSupplementalMapsFileExtension[] = L"IMG";
inline constexpr wchar_t gcPreinstalledMapsRelativePath[] = L"Brelko/qmapprom.IMG";
inline constexpr wchar_t gcBuiltinMapsRelativePath[] = L"Brelko/qmapbltn.IMG";
inline constexpr wchar_t gcBuiltinMapsPath[] = L"Brelko";
inline constexpr wchar_t gcBuiltinMapsBaseName[] = L"qmapbltn";

// The search pattern for the map images in a folder.
inline std::wstring MapsIn(const wchar_t* folder) {
    return std::wstring(folder) + L"/*.img";
}

// On the computer: the folder for linked photos in a device's cache.
inline constexpr wchar_t gcLinkedPhotosCacheName[] = L"LinkedPhotos/";
// On the computer: the key of devices in the settings.
inline constexpr wchar_t gcDevicesRegistryRootKey[] = L"Devices";

// Where a plain volume keeps things, which has no file that says so.
inline std::wstring AdmPath() {
    return L"Brelko/userdata/userdata.adm";
}
inline std::wstring GpxPath() {
    return L"Brelko/GPX/userdata.gpx";
}
inline std::wstring FitLocationsPath() {
    return L"Brelko/Locations/Locations.fit";
}
inline std::wstring FitActivitiesPath() {
    return L"Brelko/Activities/*.fit";
}
inline std::wstring StandardMapFilePath() {
    return L"/Brelko/qmapsupp.img";
}
inline std::wstring GpxFolderPath() {
    return L"Brelko/gpx";
}
inline std::wstring CustomMapsFolderPath() {
    return L"Brelko/CustomMaps";
}
inline std::wstring SkyquiltFolderPath() {
    return L"Brelko/Skyquilt";
}
inline std::wstring GeotaggedPhotosJPEGFolderPath() {
    return L"Brelko/JPEG";
}
inline std::wstring GeotaggedPhotosDCIMFolderPath() {
    return L"DCIM";
}
inline std::wstring SonarFolderPath() {
    return L"Brelko/Sonar_Recordings";
}

// How description files name the format of each version of JNX files.
std::map<int, std::wstring> JnxVersionTable();

// A part number from an image or a database as the name of a file, without the blanks that fill it
// up. Empty when that would not be one name.
std::wstring FileNameFor(const std::wstring& partNumber);

// "Model X Software Version 2.10" is "Model X".
std::wstring CleanupModelDescription(const std::wstring& description);

}  // namespace dxh

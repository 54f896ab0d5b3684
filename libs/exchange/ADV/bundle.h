#pragma once

#include <string>
#include <vector>

// Where adventures lie. Each is a folder of its own, its bundle; the README shows what is in it.
namespace adv {

inline constexpr wchar_t gcAdventureAdvFilename[] = L"metadata.adv";
inline constexpr wchar_t gcAdventureDatabaseFilename[] = L"data.udb";
inline constexpr wchar_t gcPhotosFolder[] = L"Photos";
inline constexpr wchar_t gcServerAdvFilename[] = L"server_metadata.adv";  // deleted when found
inline constexpr wchar_t gcAdventureGpxFilename[] = L"adventure.gpx";
inline constexpr wchar_t gcAdventurePreviewTrackUdbFilename[] = L"previewTrack.udb";

// The kinds of files that an adventure has on a device.
inline constexpr wchar_t gcDeviceDataTypeGpsData[] = L"GpsData";
inline constexpr wchar_t gcDeviceDataTypeCustomMaps[] = L"CustomMaps";
inline constexpr wchar_t gcDeviceDataTypeGeotaggedPhotos[] = L"GeotaggedPhotos";

// The folder of all adventures, in the workspace of the first call. Ends in "/".
const std::wstring& RootAdventuresFolderPath();

// The bundle of an adventure, which ends in "/". It lies in the folder of all adventures, or in the
// given one if that exists. An id may come from a file: one that is empty or would leave the folder
// throws base::except::OutOfRange_t.
std::wstring RoutalisAdventureBundlePath(const std::string& id);
std::wstring RoutalisAdventureBundlePath(const std::wstring& folder, const std::string& id);

// Makes the folder of a bundle. What it lies in must exist if it is neither the folder of all
// adventures nor otherwise the program's own.
void MakeBundleFolder(const std::wstring& bundle);

// What links bring into a bundle from elsewhere, but for photos and overlays. A stranger's bundle
// could give away any file of the user's by them.
std::vector<std::wstring> OtherFilesBehindLinks(const std::wstring& bundle);

}  // namespace adv

#pragma once

// Names of the folders that hold the files beside a user-data database.
namespace udb {

inline constexpr wchar_t gcGeotaggedPhotosFolder[] = L"GeotaggedPhotos";
inline constexpr wchar_t gcKmlOverlaysFolder[] = L"KmlOverlays";
inline constexpr wchar_t gcJnxOverlaysFolder[] = L"JnxFiles";

}  // namespace udb

#pragma once

#include <string>

#include "GLO/optional.h"

// The folders of the workspace that hold the files of the user's data.
namespace udb {

inline constexpr wchar_t gcGeotaggedPhotosFolder[] = L"GeotaggedPhotos";
inline constexpr wchar_t gcRecordedSonarFolder[] = L"SonarRecordings";
inline constexpr wchar_t gcJnxOverlaysFolder[] = L"JnxFiles";
inline constexpr wchar_t gcKmlOverlaysFolder[] = L"KmlOverlays";
inline constexpr wchar_t gcGcsOverlaysFolder[] = L"GcsOverlays";
inline constexpr const wchar_t* gcOwnFolders[] = {gcGeotaggedPhotosFolder, gcRecordedSonarFolder,
                                                  gcJnxOverlaysFolder, gcKmlOverlaysFolder,
                                                  gcGcsOverlaysFolder};

// The path of the folder, ending in "/". It is in the workspace that was in use at the first call.
const std::wstring& GeoTaggedPhotosFilePath();
const std::wstring& SonarRecordingsFolderPath();
const std::wstring& JnxFilesPath();
const std::wstring& KmlFilesPath();

// Whether a path lies below one of the five folders for the user's data, once links and ".." are
// resolved. A link that stands elsewhere does not, wherever it leads. The paths in records come
// from imported files and may name anything: only such a file belongs to its record, and may be
// deleted with it. The folders themselves are not.
bool IsOwnFile(const std::wstring& path);
// Deletes the file if it is the workspace's own (IsOwnFile). False when it is not, or when deleting
// failed.
bool RemoveOwnFile(const std::wstring& path);

// Where a missing photo is now, if it is in the folder of photos. There it has the same place as in
// the one that the path names. Of a path from elsewhere only the file's name counts.
glo::Optional_t<std::wstring> AdjustGeotaggedPhotoPath(const std::wstring& path);

}  // namespace udb

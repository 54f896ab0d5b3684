#pragma once

#include <string>

#include "UDB/overlays/overlay_ids.h"

// Where the files of overlays lie. All results are normalised. The names of overlays come from
// files, so each is made one component that can't leave its folder.
namespace udb {

class KmlGroundOverlay_t;
class KmlOverlayData_t;

// The folder of an overlay: "BASE/NAME/"
std::wstring KmlOverlayDataFolderPath(const std::wstring& baseFolder, const std::wstring& name);
// The folder of an overlay: "FIRSTSECOND/NAME/"
std::wstring KmlOverlayPath(const KmlOverlayDataId_t& key, const std::wstring& first,
                            const std::wstring& second);
// The base of an overlay's folder: its path up to the key's name, or whole when it does not hold
// that.
std::wstring KmlOverlayFolderPath(const KmlOverlayDataId_t& key, const KmlOverlayData_t& overlay);

// The file of an overlay: "FIRSTSECOND/NAME.EXTENSION"; the extension brings its dot.
std::wstring JnxFilePath(const JnxOverlayDataId_t& key, const std::wstring& first,
                         const std::wstring& second, const std::wstring& extension);

// ImagePath() as the overlay has it, or an empty one where that would throw.
const std::wstring& ImagePathOrNone(const KmlGroundOverlay_t& overlay);
// Where to look for the picture that a KML file in the folder refers to. That may be outside it.
std::wstring KmlImagePath(const std::wstring& folder, const std::wstring& reference);
// Where to put a file that a KML file refers to. It keeps its sub-folders, unless they lead out of
// the folder.
std::wstring PathBelow(const std::wstring& folder, const std::wstring& reference);

}  // namespace udb

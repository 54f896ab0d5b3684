#pragma once

#include <string>

#include "UDB/overlays/jnx_overlay_data.h"
#include "UDB/overlays/kml_overlay_data.h"

// Moves the files of overlays to another folder, that of an adventure for example. Moving copies
// the files and points the records at the copies. Nothing is deleted. Files that are no part of an
// overlay stay where they are.
namespace udb {

class Database_t;

struct MovedJnxOverlay_t {
    bool isMoved = false;
    JnxOverlayData_t overlay;
};

struct MovedKmlOverlay_t {
    bool isMoved = false;
    KmlOverlayData_t overlay;
    KmlGroundOverlays_t groundOverlays;
};

// Replaces a file of the same name.
MovedJnxOverlay_t MoveJnx(const JnxOverlayData_t& overlay, const std::wstring& from,
                          const std::wstring& to);

// Replaces files of the same name. Files below the old folder keep their sub-folders. One that
// can't be copied keeps its path.
MovedKmlOverlay_t MoveKmlOverlay(const KmlOverlayData_t& overlay,
                                 const KmlGroundOverlays_t& groundOverlays,
                                 const std::wstring& oldFolder, const std::wstring& newFolder);

// Moves all overlays of a kind, each to a file or folder of its own name; the folder ends in "/".
// True when one has moved. An error ends the work, and is not passed on.
//
// All files in the folder stay as they are, because Undo or a saved document may name them. An
// overlay that lies in it already stays; another gets a number if its name is taken.
bool MoveJovl(Database_t& database, const std::wstring& folder);
bool MoveKovl(Database_t& database, const std::wstring& baseFolder);

}  // namespace udb

#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "GLO/optional.h"
#include "THR/progress.h"
#include "UDB/overlays/jnx_overlay_data.h"

namespace udb {
class Database_t;
}

// JNX files as raster overlays of the user's database. Folders end in "/".
namespace jnx {

// ----- Import. Both complete the transaction, and report no error.

// Copies the file to the destination, and makes an overlay of that. Another file that is there gets
// a numbered one beside it; it may belong to another overlay. Where there is no source, the
// destination is taken as it is. A given name is made unique. Without one the overlay is named
// after the source, and fails if that is taken.
glo::Optional_t<udb::JnxOverlayDataId_t> ImportJnxFile(
    const std::wstring& source, udb::Database_t& database, const std::wstring& destination,
    const glo::Optional_t<std::wstring>& name = {});
// Makes an overlay of a map provider's file, which stays where it is.
void ReadMapJnxFile(const std::wstring& path, udb::Database_t& database, const std::wstring& name);

// Where to import a file to, named as it calls itself. Empty when it can't be read.
std::wstring ImportJnxFilePath(const std::wstring& source, const std::wstring& folder);

// ----- Export.

std::wstring JnxFileExportPath(const udb::JnxOverlayDataId_t& key, const std::wstring& folder);
// Copies the overlay's file, if it has one, and reads the copy. Throws jnx::FileException_t, and
// copies nothing that is no JNX file.
void WriteJnxFile(const udb::JnxOverlayData_t& overlay, const std::wstring& destination);

// ----- Questions. An overlay without a file counts as one whose file can't be read.

// False for a file that can't be read. The tile tables are not read.
bool JnxProviderId(const std::wstring& path, std::uint32_t& id);
bool JnxFileVersion(const udb::JnxOverlayData_t& overlay, std::uint32_t& version);
bool IsUserDataJnxFile(std::uint32_t providerId);

// True for a file that can't be read.
bool HasUnsupportedFileVersion(const udb::JnxOverlayData_t& overlay,
                               const std::set<std::uint32_t>& supported);
bool HasFailedDownloads(const udb::JnxOverlayData_t& overlay);

// ----- Overlays of older versions, which have a file for each tile (compaction.cpp).

bool LegacyFilesFound(const udb::Database_t& database);

// Gives each overlay of an older version one JNX file in the folder, and then deletes the files of
// its tiles. False when one had no tiles, and was left as it is. After an error
// (jnx::FileException_t, win::InsufficientDiskSpace_t) the one under way has lost nothing, and a
// later call goes on.
bool CompactJnxData(udb::Database_t& database, const std::wstring& folder,
                    thr::PhasedProgressBase_t<std::wstring>& tileProgress,
                    thr::Progress_t& overlayProgress);

// "FOLDERNAME.jnx", with the name made one component that stays in the folder.
std::wstring PathForName(const std::wstring& folder, const std::wstring& name);

}  // namespace jnx

#pragma once

#include <set>
#include <string>

#include "GLO/exception.h"
#include "UDB/overlays/overlay_ids.h"

namespace udb {
class Database_t;
}

namespace kml {

class InvalidKmlFile_t : public glo::Exception_t {
public:
    InvalidKmlFile_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : Exception_t(sourceFile, line, reason) {}
};

// Makes one overlay of all ground overlays of a KML or KMZ file, named after the file. The caller
// completes the transaction.
//
// The overlay gets a new folder below the workspace's folder of the given name. That holds its
// pictures, and all of it as one KMZ. A picture with a web address is not fetched. A ground overlay
// without a whole box or without its picture is left out.
//
// When none is left, and on any other failure, it throws InvalidKmlFile_t and leaves nothing
// behind. It unpacks straight into the new folder, so it never touches the cache and its files.
udb::KmlOverlayDataId_t ImportImagery(const std::wstring& path, const std::wstring& folderName,
                                      udb::Database_t& database, const std::wstring& cacheFolder,
                                      const std::set<std::wstring>& keptFiles);

std::wstring KmzFileName(const udb::KmlOverlayDataId_t& key);  // in the overlay's folder

// Where the file goes in a folder, which ends in "/".
std::wstring KmzFileImportPath(const std::wstring& path, const std::wstring& folder);

}  // namespace kml

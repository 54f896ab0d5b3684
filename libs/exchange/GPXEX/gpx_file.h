#pragma once

#include <map>
#include <memory>
#include <string>

#include "GLO/exception.h"
#include "UDB/routes/route_id.h"
#include "UDB/tracks/track_id.h"
#include "UDB/waypoints/waypoint_id.h"
#include "XML/document.h"

namespace thr {
class CancelRequested_t;
}

namespace udb {
class Database_t;
}

// Waypoints, routes and tracks to and from GPX files. A cancel throws glo::Terminate_t.
namespace gpxex {

// The file is missing, is no GPX, or breaks one of the schemas. The reason tells where.
class InvalidGpxFile_t : public glo::Exception_t {
public:
    InvalidGpxFile_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : glo::Exception_t(sourceFile, line, reason) {}
};

// Merges the file's records into the database (udb::MergeDatabase), as one completed transaction.
// After InvalidGpxFile_t or a cancel the database is as it was. Only ReadDatabaseFromDocument()
// takes GPX 1.0 too, and throws base::file::Exception_t when it can't write the converted file. Of
// a waypoint that is there already, the newer state wins: those of the file count as changed when
// it was written.
//
// A database file does not store that a route is calculated differently from its profile: whoever
// saves the database calls udb::UpdateRoutesToDesiredCalculationMode first.
void ReadDatabaseFromDocument(const std::wstring& path, const thr::CancelRequested_t& cancelled,
                              udb::Database_t& database);
void ReadDatabaseFromDocument11(const std::wstring& path, const thr::CancelRequested_t& cancelled,
                                udb::Database_t& database);

// Waypoints and track points have extensions of two generations. All others are always written.
enum class WriteExtensionMode_t : int {
    Version3 = 0,  // GpxExtensions v3, which has no heart rate, cadence or pressure
    Both = 1,
    Newer = 2
};

// Further documents for the `extensions` of records. They follow the writer's own, in their order.
template <typename Key>
using ExtensionTable_t = std::multimap<Key, std::unique_ptr<xml::DomDocument_t>>;
using WaypointExtensions_t = ExtensionTable_t<udb::WaypointId_t>;
using RouteExtensions_t = ExtensionTable_t<udb::RouteId_t>;
using TrackExtensions_t = ExtensionTable_t<udb::TrackId_t>;

// Writes GPX 1.1: the user's waypoints, and all routes and tracks. Never write over a file of
// another program: what the database has no field for, such as its metadata and foreign extensions,
// would be lost (see "What it doesn't do" in the README). After a cancel, or an error of
// the file (base/files/file_error.h, FIL/error.h), the old file is still there.
//
// The two flags have no effect: geocaches and prefixes need no pass of their own.
void WriteDocument(const std::wstring& path, const udb::Database_t& database,
                   const thr::CancelRequested_t& cancelled, WriteExtensionMode_t mode,
                   bool convertsGeocaches, bool addsPrefixes);
void WriteDocument(const std::wstring& path, const udb::Database_t& database,
                   const thr::CancelRequested_t& cancelled, WaypointExtensions_t waypointExtensions,
                   RouteExtensions_t routeExtensions, TrackExtensions_t trackExtensions,
                   WriteExtensionMode_t mode, bool convertsGeocaches, bool addsPrefixes);

}  // namespace gpxex

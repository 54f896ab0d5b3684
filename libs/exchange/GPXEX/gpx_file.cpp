/*
 * Reads GPX files into a database and writes a database as GPX 1.1. Reading first turns a GPX 1.0
 * file into a temporary 1.1 file, then collects the records in a database of their own, dates
 * their waypoints by the given file and merges them into the caller's database at the very end.
 * Writing goes to a replacement that is committed last. So both directions leave the target alone
 * until their work has succeeded.
 */
#include "GPXEX/gpx_file.h"

#include <algorithm>
#include <xercesc/dom/DOMDocument.hpp>

#include "FIL/file.h"
#include "GPXEX/impl/older_version.h"
#include "GPXEX/records/records.h"
#include "GPXEX/validation.h"
#include "UDB/database/keys_of.h"
#include "UDB/database/merge.h"
#include "WIN/files/temp_file.h"
#include "XML/error.h"
#include "base/files/path.h"
#include "base/files/replacement.h"
#include "plat/fs.h"

namespace gpxex {

namespace {

constexpr wchar_t cCreator[] = L"Firmwalder";

// Of all that a file dates, as far as we keep it.
glo::Time_t LatestTime(Element_t root, const udb::Database_t& records) {
    // A file without any dates gives 0, which no date of a file can contradict.
    glo::Time_t latest(0);
    const auto take = [&](const glo::Optional_t<glo::Time_t>& time) {
        latest = std::max(latest, time.IsKnown() ? time.GetValue() : latest);
    };
    take(TimeIn(root.Child(u"metadata")));
    for (const auto& [key, waypoint] : records.Waypoints()) {
        take(waypoint.CreationTime());
    }
    for (const auto& [key, track] : records.Tracks()) {
        for (const udb::Trackpoint_t& point : track) {
            take(point.Time);
        }
    }
    return latest;
}

// The records are kept apart until the whole file has proved valid.
glo::Time_t ReadRecords(const std::wstring& path, const Import_t& import) {
    WaypointReader_t waypoints;
    RouteReader_t routes(waypoints);
    TrackReader_t tracks;
    // Binds a reader and one of its methods into a callback for an element. It holds the reader by
    // reference, so the three readers must outlive the parse.
    const auto calls = [](auto& reader, auto read) {
        return [&reader, read](const xercesc::DOMElement& element) {
            (reader.*read)(Element_t(&element));
        };
    };
    const xml::Part_t point{u"trkpt", calls(tracks, &TrackReader_t::ReadPoint)};
    // The callback ignores its element: the points of the segment have already reached the track
    // reader through ReadPoint().
    const xml::Part_t segment{u"trkseg", [&](const auto&) { tracks.FinishSegment(); }, {point}};
    const xml::Part_t routePoint{u"rtept", calls(routes, &RouteReader_t::ReadPoint)};
    // The parts mirror the nesting of the file. The root has no callback of its own, as it is
    // looked at after the parse.
    const xml::Part_t file{u"gpx",
                           {},
                           {{u"wpt", calls(waypoints, &WaypointReader_t::ReadWaypoint)},
                            {u"rte", calls(routes, &RouteReader_t::FinishRoute), {routePoint}},
                            {u"trk", calls(tracks, &TrackReader_t::FinishTrack), {segment}}}};

    xml::IFileStream_t input(path);
    const xml::Reader_t reader(input.InputSource(), ValidationSchemas(), file, import.cancelled);
    const Element_t root(reader.Node().Get());
    if (!root.Is(gcGpx11, u"gpx")) {  // the root of any extension is valid too
        throw InvalidGpxFile_t(__FILE__, __LINE__, L"The root element is not that of GPX 1.1");
    }
    // Waypoints must be stored first, because storing the routes takes the result of that. Nothing
    // is stored before the root has passed its check.
    routes.Store(waypoints.Store(import), import);
    tracks.Store(import);
    return LatestTime(root, import.database);
}

// When the waypoints of a file were last changed, so that a merge keeps what is newer. Their own
// `time` is that of their creation.
//
// A date that can't be true is that of a device without a clock, and counts as now. FAT dates files
// up to two seconds early. Notes of the same second as the file were made after it was read.
glo::Time_t TimeOfLastChange(const std::wstring& path, const glo::Time_t& latestInside) {
    constexpr double cFirstGpxFile = 1'009'843'200;  // the year 2002
    constexpr double cEarly = 2;
    const glo::Time_t now;
    plat::fs::Status file;
    // GetStatus() gives a true value when it fails, and the file then counts as changed now. With
    // a latest time of 1'700'000'000 inside, a file dated 1'699'999'998 is still believed, one
    // dated a second earlier is not.
    if (plat::fs::GetStatus(base::file::SystemPath(path), file) || file.modified < cFirstGpxFile ||
        file.modified + cEarly < latestInside.Seconds() || file.modified >= now.Seconds() + 1) {
        return now;
    }
    // The fraction is dropped and a second taken off: 1'700'000'000.6 becomes 1'699'999'999, so a
    // note changed in second 1'700'000'000 is newer and wins the merge.
    return glo::Time_t(static_cast<long>(file.modified) - 1);
}

void CountAsChanged(udb::Database_t& records, const glo::Time_t& time) {
    // Goes over the keys and not over the map, since wpt_update() changes the map during the loop.
    // Each key comes from this map, so wpt_find() finds it.
    for (const udb::WaypointId_t& key : udb::KeysOf(records.Waypoints())) {
        udb::Waypoint_t waypoint = records.wpt_find(key)->second;
        waypoint.TimeStamp(time);
        records.wpt_update(key, waypoint, false);
    }
}

// The given file may have been converted into the one to be read.
void MergeFile(const std::wstring& path, const std::wstring& givenPath,
               const thr::CancelRequested_t& cancelled, udb::Database_t& database) {
    // Has the name and the limit on name lengths of the target, so that the records are read under
    // the same rule as they will be kept.
    udb::Database_t records(database.Name(), database.MaxNameLength());
    try {
        const glo::Time_t latest = ReadRecords(path, {records, cancelled});
        // The date comes from the given file. A converted one was only just made, and its date
        // would let each of its waypoints win.
        CountAsChanged(records, TimeOfLastChange(givenPath, latest));
    } catch (const xml::Exception_t& error) {
        throw InvalidGpxFile_t(__FILE__, __LINE__, error.Reason());
    } catch (const base::except::OutOfRange_t&) {
        throw InvalidGpxFile_t(__FILE__, __LINE__, L"A position or time is out of range");
    }
    // The last chance to cancel: the merge isn't given the request, so it runs to its end once
    // begun.
    ThrowIfCancelled(cancelled);
    udb::MergeDatabase(std::move(records), database, true);
}

bool IsGpx10(const std::wstring& path) {
    const xml::OptXercesString_t root = xml::RootNamespace(path);
    // Only the namespace of the root counts. A file whose root can't be told goes to the reader
    // for 1.1, which reports what is wrong with it.
    return root.IsKnown() && root.GetValue() == gcGpx10.uri;
}

void OpenRoot(Output_t& out) {
    out.Open(L"gpx");
    out.Attribute(L"version", L"1.1");
    out.Attribute(L"creator", cCreator);
    for (const Schema_t& schema : gcSchemas) {
        // Prefixes declared at the root hold for the whole document, so the extensions further
        // down can use them. A schema without a prefix has nothing to declare.
        if (schema.prefix != nullptr) {
            out.Declare(schema.prefix, schema.uri);
        }
    }
}

}  // namespace

void ReadDatabaseFromDocument(const std::wstring& path, const thr::CancelRequested_t& cancelled,
                              udb::Database_t& database) {
    if (!IsGpx10(path)) {
        ReadDatabaseFromDocument11(path, cancelled, database);
        return;
    }
    // Has to live until MergeFile() has read it, so it belongs to the function and not to the try
    // block.
    const win::SmartTempFile_t converted(L"gpx", 0);
    try {
        // The try block covers just the conversion, so errors of the merge keep their own reasons.
        ConvertGpx10(path, converted.Path(), cancelled);
    } catch (const xml::Exception_t&) {  // its reason is in the log
        throw InvalidGpxFile_t(__FILE__, __LINE__, L"The GPX 1.0 file can't be converted to 1.1");
    }
    MergeFile(converted.Path(), path, cancelled, database);
}

void ReadDatabaseFromDocument11(const std::wstring& path, const thr::CancelRequested_t& cancelled,
                                udb::Database_t& database) {
    MergeFile(path, path, cancelled, database);
}

void WriteDocument(const std::wstring& path, const udb::Database_t& database,
                   const thr::CancelRequested_t& cancelled, WriteExtensionMode_t mode,
                   bool convertsGeocaches, bool addsPrefixes) {
    WriteDocument(path, database, cancelled, {}, {}, {}, mode, convertsGeocaches, addsPrefixes);
}

void WriteDocument(const std::wstring& path, const udb::Database_t& database,
                   const thr::CancelRequested_t& cancelled, WaypointExtensions_t waypointExtensions,
                   RouteExtensions_t routeExtensions, TrackExtensions_t trackExtensions,
                   WriteExtensionMode_t mode, bool /*convertsGeocaches*/, bool /*addsPrefixes*/) {
    // Declared first, so it is destroyed after the other locals that may work with XML.
    const xml::Lib_t hold;
    base::file::Replacement_t replacement(path);
    fil::File_t file(replacement.Path(), fil::File_t::OpenForWrite);
    Output_t out(file);
    const Export_t job{database, out, mode, cancelled};
    OpenRoot(out);
    // The GPX 1.1 schema demands this order: waypoints, then routes, then tracks.
    WriteWaypoints(job, waypointExtensions);
    WriteRoutes(job, routeExtensions);
    WriteTracks(job, trackExtensions);
    // The output is closed before the file it writes to, and the file before the commit, so that
    // an error in the last bytes still comes in time to keep the old file.
    out.Close();
    file.Close();
    // A cancel that arrives during the writing ends here at the latest, before the old file is
    // replaced.
    ThrowIfCancelled(cancelled);
    replacement.Commit();
}

}  // namespace gpxex

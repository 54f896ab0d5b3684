/*
 * Turns one list of the database into a header and a document behind it. Each public method
 * collects its records in a temporary database, and Write() serialises that into memory, since the
 * header needs the size and byte sum of the document before the first byte goes out. Only then is
 * the file touched: first the header, then the document in blocks, with the progress moved on
 * after each.
 */
#include "ADM/file_writer.h"

#include <algorithm>
#include <limits>

#include "ADM/impl/header.h"
#include "BIN/stringstream.h"
#include "DOC/output.h"
#include "FIL/file.h"
#include "THR/progress.h"
#include "UDB/database/database.h"
#include "UDB/doc_info.h"

namespace adm {

namespace {

// A document of 150,000 bytes goes out as two blocks of 65,536 and one of 18,928.
constexpr std::uint32_t cBlockSize = 1 << 16;

void Write(List_t list, const udb::Database_t& records, fil::FileIntf_t& file,
           thr::Progress_t& progress) {
    bin::stringstream document;
    doc::Output_t out(udb::DatabaseInfo(), document);
    records.write(out);
    const std::vector<char>& bytes = document.Buffer();
    // The header holds the size in 32 bits. This is checked before the first write, so a document
    // that is too long leaves the file as it was.
    if (bytes.size() > std::numeric_limits<std::uint32_t>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"a list of more than 4 GiB");
    }

    const auto size = static_cast<std::uint32_t>(bytes.size());
    bin::stringstream header;
    header << Header_t{.list = list, .documentSize = size, .byteSum = ByteSum(bytes)};
    file.Write(header.Buffer().data(), header.Buffer().size());
    progress.Completed(0, false);
    progress.Total(size);
    for (std::uint32_t written = 0; written < size;) {
        // The subtraction can't wrap, as `written` never passes `size`.
        const std::uint32_t count = std::min(cBlockSize, size - written);
        file.Write(bytes.data() + written, count);
        progress.Increment(count);
        written += count;
    }
}

// The waypoints that the condition holds for.
template <typename Condition>
udb::Database_t WaypointsOf(const udb::Database_t& database, Condition isChosen) {
    udb::Database_t chosen;
    for (const auto& [key, waypoint] : database.Waypoints()) {
        if (key.Type().IsUser() && isChosen(waypoint)) {
            chosen.wpt_insert(key, waypoint);
        }
    }
    return chosen;
}

}  // namespace

void FileWriter_t::WriteUserWaypoints(fil::FileIntf_t& file, thr::Progress_t& progress) const {
    const auto all = [](const udb::Waypoint_t&) { return true; };
    Write(List_t::Waypoints, WaypointsOf(mDatabase, all), file, progress);
}

void FileWriter_t::WriteProxWaypoints(fil::FileIntf_t& file, thr::Progress_t& progress) const {
    const auto hasAlarm = [](const udb::Waypoint_t& one) { return one.Proximity().IsKnown(); };
    Write(List_t::ProximityWaypoints, WaypointsOf(mDatabase, hasAlarm), file, progress);
}

void FileWriter_t::WriteRoutes(fil::FileIntf_t& file, thr::Progress_t& progress) const {
    udb::Database_t chosen;
    // Key and route are copies, so that the calls below can't alter mDatabase through them.
    for (auto [key, route] : mDatabase.Routes()) {
        if (route.empty()) {  // from a file; it can't be stored anew
            continue;
        }
        for (const udb::RouteWaypoint_t& via : route.Vias()) {
            const udb::wpt_iterator waypoint = mDatabase.wpt_find(via.key);
            // Routes may share a waypoint, which is then inserted only once; one that mDatabase
            // lacks is passed over here.
            if (waypoint != mDatabase.wpt_end() && !chosen.Waypoints().contains(via.key)) {
                chosen.wpt_insert(waypoint->first, waypoint->second);
            }
        }
        chosen.RestoreWaypointsOf(route);
        chosen.rte_insert_noAutoname(key, route);
    }
    Write(List_t::Routes, chosen, file, progress);
}

void FileWriter_t::WriteTracks(fil::FileIntf_t& file, thr::Progress_t& progress) const {
    udb::Database_t chosen;
    for (const auto& [key, track] : mDatabase.Tracks()) {
        chosen.trk_insert(key, track);
    }
    Write(List_t::Tracks, chosen, file, progress);
}

}  // namespace adm

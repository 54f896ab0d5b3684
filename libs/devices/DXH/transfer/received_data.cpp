/*
 * Reworks the records of a database after a transfer: routes get the current profile, tracks the
 * device's name and part number, waypoints the whole paths of their linked files. Each function
 * goes over the keys of one kind, changes a copy of the record and hands it back through the
 * database's update call. They don't depend on each other.
 */
#include "DXH/transfer/received_data.h"

#include <filesystem>

#include "GLO/exception.h"
#include "GLO/text.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/database/database.h"
#include "UDB/database/keys_of.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"

namespace dxh {

namespace {

// By "..", or by a link of the file system.
bool LeadsOutOf(const std::wstring& folder, const std::wstring& path) {
    // `canonical` resolves ".." and links, and fails for a path that doesn't exist. A failure
    // counts as leading out.
    std::error_code folderError;
    std::error_code pathError;
    const auto root = std::filesystem::canonical(base::file::SystemPath(folder), folderError);
    const auto file = std::filesystem::canonical(base::file::SystemPath(path), pathError);
    // Joining "" puts a separator at the end of the root. Without it, "/a/bc/x" would pass as a
    // file below "/a/b".
    return folderError || pathError || !file.string().starts_with((root / "").string());
}

bool NamesFileBelow(const std::wstring& folder, const std::wstring& link) {
    return link.find(L"http:") == std::wstring::npos && win::FileExists(folder + link) &&
           !LeadsOutOf(folder, folder + link);
}

}  // namespace

void GiveRoutesCurrentProfile(udb::Database_t& database) {
    for (udb::RouteId_t& key : KeysOf(database.Routes())) {
        udb::Route_t route = database.rte_find(key)->second;
        route.ProfileId(udb::Profiles().CurrentProfileId());
        database.rte_update(key, route);
    }
}

void AddDeviceInfoToTracksInDb(udb::Database_t& database,
                               const thr::CancelRequested_t& cancelRequested,
                               const glo::Optional_t<std::wstring>& modelDescription,
                               const glo::Optional_t<std::wstring>& partNumber) {
    // Without this return, the loop would clear both fields of every track.
    if (!modelDescription.IsKnown() && !partNumber.IsKnown()) {
        return;
    }
    glo::Optional_t<std::wstring> model;
    if (modelDescription.IsKnown()) {
        const std::wstring& description = modelDescription.GetValue();
        // "Model X (Europe)" is cut to "Model X " and then trimmed. Without a parenthesis `find`
        // gives `npos`, and the whole description is kept.
        model = glo::TrimWhiteSpace(description.substr(0, description.find(L'(')));
    }
    for (const udb::TrackId_t& key : KeysOf(database.Tracks())) {
        // Tested before each track, so a cancel leaves the earlier tracks updated and the rest as
        // they were.
        ThrowIfCancelled(cancelRequested);
        udb::Track_t track = database.trk_find(key)->second;
        track.DeviceName(model);
        track.DevicePartNumber(partNumber);
        database.trk_update(key, track);
    }
}

void FixReceivedWptLinks(udb::Database_t& database, const std::wstring& baseFolder) {
    for (const udb::WaypointId_t& key : KeysOf(database.Waypoints())) {
        udb::Waypoint_t waypoint = database.wpt_find(key)->second;
        // Read before any setter runs, so that the time put back below is the one that the record
        // came with.
        const udb::Waypoint_t::Time_t lastChange = waypoint.TimeStamp();
        udb::Links_t links = waypoint.Links();
        for (std::wstring& link : links) {
            if (key.Type() != udb::WaypointType_t::Photo && NamesFileBelow(baseFolder, link)) {
                // With the folder "/unit/", the link "pics/a.jpg" becomes "/unit/pics/a.jpg". This
                // changes the local list only, until `Links` stores it.
                link = baseFolder + link;
            }
        }
        waypoint.Links(links);
        waypoint.TimeStamp(lastChange);  // or a merge would prefer it to the user's later note
        if (waypoint.HasPhoto()) {
            waypoint.RefreshThumbnail();
        }
        database.wpt_update(key, waypoint, true);
    }
}

}  // namespace dxh

/*
 * Puts the records of a database into texts, and judges by them whether a merge has lost anything.
 * A RecordOf for each kind of record fills a Teller_t: what the record is recognized by goes into
 * its identity, further details into named fields. RecordsIn gathers the results and LinesOf
 * prints them. FirstLoss takes the records of both sides and of the merge, LossOf seeks merged
 * records of the same identity, and LossIn compares these field by field. So a change in what
 * makes up an identity shows as a record that is gone, not as a changed field.
 */
#include "support/told_records.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "GLO/text.h"
#include "UDB/database/route_queries.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace {

// ----- What records tell.

class Teller_t {
public:
    Teller_t(const std::string& identity, const udb::Key_t& key)
        : record{identity, plat::ReadableUtf8(key.Name().Str())} {}

    // Values told under one field are strung together, which is how lists arise, and how a track
    // that passes a cell twice keeps both values. An empty value makes no entry, so LossIn never
    // asks for it.
    void Tell(const std::string& field, const std::string& value) {
        if (!value.empty()) {
            record.fields[field] += value;
        }
    }
    void Tell(const std::string& field, const std::wstring& value) {
        Tell(field, plat::ReadableUtf8(value));
    }
    // Rounded to a whole number, so 411.6 and 412.3 both tell "412". An unknown value tells
    // nothing.
    void Tell(const std::string& field, const glo::Optional_t<double>& value) {
        Tell(field, value.IsKnown() ? std::to_string(std::lround(value.GetValue())) : "");
    }

    ToldRecord_t record;
};

// Rounds to the nearest corner of the grid: latitude 47.1234 and longitude 8.5 become "
// 94247/17000". The space in front keeps cells apart when they are strung together in an identity.
std::string CellOf(const geo::Position_t& position) {
    return " " + std::to_string(std::lround(position.LatDegrees() * gcCellsPerDegree)) + "/" +
           std::to_string(std::lround(position.LonDegrees() * gcCellsPerDegree));
}

ToldRecord_t RecordOf(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    const std::wstring& photo = waypoint.PhotoPath();
    Teller_t teller(
        "place" + CellOf(waypoint.Position()) + (photo.empty() ? "" : " photo " + ContentOf(photo)),
        key);
    const udb::Symbol_t symbol = waypoint.Symbol();
    const bool isFound = symbol == udb::Symbol_t::GeocacheFound;
    teller.Tell("found", isFound ? "yes" : "");
    // A geocache tells no more than its place, its name and whether it was found. Its `changed`
    // stays 0, so LossIn doesn't accept that a newer record replaced it.
    if (waypoint.GeocacheData().IsKnown()) {
        return teller.record;
    }
    if (waypoint.TimeStamp().IsKnown()) {
        teller.record.changed = waypoint.TimeStamp().GetValue().Seconds();
    }
    // These symbols are left out, so a change from one of them to another is no loss. A found
    // geocache has its own field above.
    if (!isFound && symbol != udb::Symbol_t::Geocache && symbol != udb::Symbol_t::BlueFlag &&
        symbol != udb::Symbol_t::Dot) {
        teller.Tell("symbol", std::to_string(static_cast<int>(symbol)));
    }
    teller.Tell("note", waypoint.Description());
    teller.Tell("altitude", waypoint.Altitude());
    teller.Tell("alarm", waypoint.Proximity());
    teller.Tell("street", waypoint.Address());
    teller.Tell("city", waypoint.City());
    teller.Tell("postal code", waypoint.PostalCode());
    // Each entry of a list ends its line, the last one too, because HasAllLines finds only lines
    // that are ended.
    for (const std::wstring& link : waypoint.Links()) {
        teller.Tell("links", link + L"\n");
    }
    for (const udb::ContactInfo_t& contact : waypoint.ContactInfos()) {
        teller.Tell("telephone", contact.value + L"\n");
    }
    for (const std::wstring& category : waypoint.UserCategories()) {
        teller.Tell("categories", category + L"\n");
    }
    if (waypoint.Categories().any()) {
        teller.Tell("numbered categories", waypoint.Categories().to_string());
    }
    return teller.record;
}

ToldRecord_t RecordOf(const udb::TrackId_t& key, const udb::Track_t& track) {
    Teller_t teller("track", key);
    teller.Tell("note", track.Description());
    for (const udb::Trackpoint_t& point : track) {
        const std::string cell = CellOf(point.Position);
        // The line itself is the identity, with " |" ahead of each point that starts a segment:
        // "track | 94247/17000 94248/17000". One point in another cell makes it another track.
        teller.record.identity += (point.NewSegment ? " |" : "") + cell;
        teller.Tell("time at" + cell,
                    point.Time.IsKnown() ? point.Time.GetValue().StrUtc() : std::wstring());
        teller.Tell("altitude at" + cell, point.Altitude);
        teller.Tell("temperature at" + cell, point.DisplayTemperature());
        teller.Tell("speed at" + cell, point.Speed);
    }
    return teller.record;
}

ToldRecord_t RecordOf(const udb::Database_t& database, const udb::RouteId_t& key,
                      const udb::Route_t& route) {
    Teller_t teller("route", key);
    teller.Tell("note", route.Description());
    // The colour of a new route counts as none, so that it can be replaced by any other without a
    // loss.
    if (route.Color() != udb::Route_t().Color()) {
        teller.Tell("colour", std::to_string(static_cast<int>(route.Color())));
    }
    for (const udb::RoutePointIntf_t& point : route) {
        const std::string cell = CellOf(point.Position(udb::DatabaseWaypointPosition_t(database)));
        // Nodes of the road between the waypoints are a field, not part of the identity. A route
        // that takes other roads between the same places is still matched, and LossIn judges the
        // difference.
        if (point.IsRouteNode()) {
            teller.Tell("road", cell);
            continue;
        }
        teller.record.identity += cell;
        const auto stay = point.RouteWaypoint().PlannedStay();
        teller.Tell("stay at" + cell,
                    stay.IsKnown() ? stay.GetValue().Seconds() : glo::Optional_t<double>());
    }
    return teller.record;
}

ToldRecord_t RecordOf(const udb::Database_t& database, const udb::KmlOverlayDataId_t& key,
                      const udb::KmlOverlayData_t& map) {
    Teller_t teller("map" + CellOf(map.BoundingBox().Center()), key);
    // The pictures count by their content, not by their path, so a copy under another file name is
    // the same map.
    for (const udb::KmlGroundOverlayId_t& id : map.GroundOverlayIds()) {
        teller.record.identity +=
            " picture " + ContentOf(database.GroundOverlays().at(id).ImagePath());
    }
    return teller.record;
}

// ----- Judging a merge.

// As a device may write it: in capitals, and without carriage returns.
std::string Plain(std::string text) {
    std::erase(text, '\r');
    return glo::toupperstr(text, win::gcEncodingUtf8);
}

bool IsBeginning(const std::string& part, const std::string& whole) {
    return Plain(whole).starts_with(Plain(part));
}

// As of lists, which may have got longer.
bool HasAllLines(const std::string& text, const std::string& wanted) {
    std::istringstream lines(wanted);
    for (std::string line; std::getline(lines, line);) {
        // The line breaks on both sides make whole lines match: "12" is not found in "112\n". The
        // one put ahead of `text` lets its first line match as well. The order of the lines
        // doesn't matter.
        if (("\n" + text).find("\n" + line + "\n") == text.npos) {
            return false;
        }
    }
    return true;
}

enum class Side_t { Ours, Theirs };

// The field of `old` that is lost if `now` takes its place, or nothing. The records of the other
// side may have replaced it.
std::string LossIn(const ToldRecord_t& now, const ToldRecord_t& old, Side_t side,
                   const ToldRecords_t& others) {
    const bool isOurs = side == Side_t::Ours;
    for (const auto& [field, value] : old.fields) {
        const std::string told = now[field];
        // Whether the other side has this text for the same record, and is new enough to win. With
        // equal time stamps theirs may replace ours, but ours may not replace theirs.
        const auto isFrom = [&, &field = field](const ToldRecord_t& other) {
            return other.identity == old.identity && other[field] == told &&
                   (isOurs ? other.changed >= old.changed : other.changed > old.changed);
        };
        // Ours must not be shortened, even by a newer record. The empty text begins every text, so
        // a field that vanished counts as cut, and so does one that differs only by its capitals.
        const bool isCut = isOurs && IsBeginning(told, value);
        // "MAIN ST" may become "Main Street", as case is ignored and the rest is an addition.
        const bool isCompleted = IsBeginning(value, told);
        // Without a time stamp there is no telling which is newer, so nothing may replace the
        // value.
        const bool isReplaced = old.changed > 0 && std::ranges::any_of(others, isFrom);
        if (told != value && !HasAllLines(told, value) && (isCut || !(isCompleted || isReplaced))) {
            return field + ": \"" + value + "\" became \"" + told + "\"";
        }
    }
    return "";
}

// Several merged records can have the identity of the old one. One that keeps everything is
// enough; if none does, the last loss found is reported, or "it is gone" when no record matched.
std::string LossOf(const ToldRecord_t& old, Side_t side, const ToldRecords_t& others,
                   const ToldRecords_t& merged) {
    std::string loss = "it is gone";
    for (const ToldRecord_t& now : merged) {
        // A device gives back the place of a photo alone.
        if (now.identity == old.identity || now.identity.starts_with(old.identity + " photo ")) {
            loss = LossIn(now, old, side, others);
            if (loss.empty()) {
                return "";
            }
        }
    }
    return (side == Side_t::Ours ? "ours lost: " : "theirs lost: ") + old.name + ", " +
           old.identity + ", " + loss;
}

bool IsWayOfThatName(const ToldRecord_t& a, const ToldRecord_t& b) {
    return a.identity.starts_with("route") && a.identity == b.identity &&
           Plain(a.name) == Plain(b.name);
}

}  // namespace

// Looks up with find, as the map's own operator would add an entry and can't be used on a const
// record.
std::string ToldRecord_t::operator[](const std::string& field) const {
    const auto found = fields.find(field);
    return found == fields.end() ? "" : found->second;
}

std::string ContentOf(const std::wstring& path) {
    std::string content = "(missing)";
    plat::fs::ReadFile(plat::ReadableUtf8(path), content);
    return content;
}

ToldRecords_t RoutesIn(const udb::Database_t& database) {
    ToldRecords_t routes;
    for (const auto& [key, route] : database.Routes()) {
        routes.push_back(RecordOf(database, key, route));
    }
    return routes;
}

ToldRecords_t RecordsIn(const udb::Database_t& database) {
    ToldRecords_t records = RoutesIn(database);
    for (const auto& [key, waypoint] : database.Waypoints()) {
        if (key.Type().IsUser()) {  // the others belong to their routes
            records.push_back(RecordOf(key, waypoint));
        }
    }
    for (const auto& [key, track] : database.Tracks()) {
        records.push_back(RecordOf(key, track));
    }
    for (const auto& [key, map] : database.KmlOverlays()) {
        records.push_back(RecordOf(database, key, map));
    }
    return records;
}

// The records come in a set and the fields in a map, so both are sorted, and databases with the
// same content give equal sets whatever order they keep it in.
std::set<std::string> LinesOf(const udb::Database_t& database) {
    std::set<std::string> lines;
    for (const ToldRecord_t& record : RecordsIn(database)) {
        std::string line = record.name + " of " + std::to_string(record.changed) + ", ";
        line += record.identity;
        for (const auto& [field, value] : record.fields) {
            line += ", " + field + ": " + value;
        }
        lines.insert(line);
    }
    return lines;
}

// Each side is judged with the other as the one that may have replaced its values. A loss of ours
// is reported ahead of any of theirs.
std::string FirstLoss(const ToldRecords_t& ours, const ToldRecords_t& theirs,
                      const ToldRecords_t& merged) {
    for (const ToldRecord_t& record : ours) {
        if (const std::string loss = LossOf(record, Side_t::Ours, theirs, merged); !loss.empty()) {
            return loss;
        }
    }
    for (const ToldRecord_t& record : theirs) {
        // Their route may be dropped if ours has one through the same places with the same name,
        // so it isn't looked for in the merge.
        const bool isHere = std::ranges::any_of(
            ours, [&](const ToldRecord_t& other) { return IsWayOfThatName(other, record); });
        const std::string loss =
            isHere ? std::string() : LossOf(record, Side_t::Theirs, ours, merged);
        if (!loss.empty()) {
            return loss;
        }
    }
    return "";
}

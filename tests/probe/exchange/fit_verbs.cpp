/*
 * Reads FIT files into lines of text and writes them from the user's data. A read picks a reader
 * method by its kind word, fills an empty database with it and lists the content: waypoints first,
 * then each track with its points and any statistics from the device. A write takes a GPX or
 * database file through DatabaseOf and hands it to the FIT writer. Nothing is kept from one
 * command to the next.
 */
#include "FITEX/reader.h"
#include "FITEX/writer.h"
#include "probe/commands.h"
#include "probe/exchange/data_files.h"
#include "probe/userdata/record_file.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using Reader_t = fitex::ReadFitFiles_t;

// The methods share one signature, so Read can call whichever the word picks on a fresh reader; a
// new kind needs just a row.
constexpr struct {
    const char* name;
    void (Reader_t::*read)(const std::wstring&, udb::Database_t&) const;
} cKinds[] = {{"locations", &Reader_t::ReadLocationFitFile},
              {"activity", &Reader_t::ReadRecordFitFile},
              {"course", &Reader_t::ReadCourseFitFile}};

void ListStatistics(const udb::DeviceTrackStats_t& stats, Answer_t& answer) {
    // An unknown statistic gets no line at all, unlike an unknown value of a point, which shows as
    // "none" to keep its column. The parameter is auto because the statistics differ in type.
    const auto line = [&](const char* name, const auto& value) {
        if (value.IsKnown()) {
            answer.Line("statistic", name, WordFrom(value.GetValue()));
        }
    };
    line("Distance", stats.Distance);
    line("TimerTime", stats.TimerTime);
    line("TotalElapsedTime", stats.TotalElapsedTime);
    line("MovingTime", stats.MovingTime);
    line("MaxSpeed", stats.MaxSpeed);
    line("MaxElevation", stats.MaxElevation);
    line("MinElevation", stats.MinElevation);
    line("Ascent", stats.Ascent);
    line("Descent", stats.Descent);
    line("Calories", stats.Calories);
    line("AvgHeartRate", stats.AvgHeartRate);
    line("AvgCadence", stats.AvgCadence);
}

void Read(const Arguments_t& arguments, Answer_t& answer) {
    // Starts empty, so the listing holds what this file gave and nothing else. If the reader adds
    // nothing, the answer is empty rather than an error.
    udb::Database_t database;
    (Reader_t().*RowOf(cKinds, arguments[0]).read)(TextOf(arguments[1]), database);
    for (const auto& [key, waypoint] : database.Waypoints()) {
        answer.Line("waypoint", TextWord(key.Name().Str()), PositionWord(waypoint.Position()),
                    WordFrom(waypoint.Symbol()), WordOrNone(waypoint.Altitude()),
                    WordOrNone(waypoint.CreationTime()), TextWord(waypoint.Description()));
    }
    for (const auto& [key, track] : database.Tracks()) {
        answer.Line("track", TextWord(key.Name().Str()), NumberWord(track.size()));
        for (const udb::Trackpoint_t& point : track) {
            // The columns are fixed: position, time, altitude, temperature, heart rate, cadence,
            // power, speed. A point with just a position, time and altitude ends in five times
            // "none".
            answer.Line("point", PositionWord(point.Position), WordOrNone(point.Time),
                        WordOrNone(point.Altitude), WordOrNone(point.Temperature),
                        WordOrNone(point.HeartRate), WordOrNone(point.Cadence),
                        WordOrNone(point.Power), WordOrNone(point.Speed));
        }
        if (track.DeviceStats().IsKnown()) {
            ListStatistics(track.DeviceStats().GetValue(), answer);
        }
    }
}

void Write(const Arguments_t& arguments, Answer_t& answer) {
    // The database is a temporary that lives until Write returns.
    fitex::UdbFitWriter_t().Write(*DatabaseOf(arguments[0]), TextOf(arguments[1]), true);
    answer.Ok();
}

constexpr Verb_t cVerbs[] = {
    {"fit read", "KIND FILE",
     "a line a waypoint, track, point and statistic of locations, an activity or a course", Read},
    {"fit write", "IN FILE", "ok", Write},
};

}  // namespace

std::span<const Verb_t> FitVerbs() {
    return cVerbs;
}

}  // namespace probe

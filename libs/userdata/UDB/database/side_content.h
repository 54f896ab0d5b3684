/*
 * Makes records whose times, altitudes, logs and images depend on a few numbers, and turns what a
 * database holds of them into text. A test can compare the text of a database in memory with that
 * of one opened from a path.
 */
#pragma once

#include <string>

#include "GDI/images/image.h"
#include "UDB/database/database_file.h"
#include "plat/utf8.h"

// For tests of what lies in side files: records that have some, and all that they hold.
namespace udb::testing {

// Point i gets the time 1,000,000 + i * seed and the altitude i: Walk(3, 5) has the times 1000000,
// 1000005 and 1000010. The first point's time is the same for every seed, and ContentOf() shows no
// positions, so it takes two points to tell seeds apart there.
inline Track_t Walk(int points, int seed) {
    Track_t track;
    for (int i = 0; i < points; ++i) {
        track.push_back(Trackpoint_t(geo::Position_t(i * 1000, seed),
                                     glo::Time_t(1'000'000 + i * seed), i * 1.0));
    }
    return track;
}

// One number sets the position, both sides of the image and the count of logs, so ContentOf()
// shows View(3) as "3/3" after its name.
inline Waypoint_t View(int size) {
    Waypoint_t waypoint(geo::Position_t(size, 1));
    waypoint.Thumbnail({std::make_unique<gdi::CoreGraphicsImage_t>(
                            gdi::CGImage::Adopt({std::size_t(size), std::size_t(size)})),
                        L"/photo.jpg"});
    GeocacheData_t cache;
    for (int i = 0; i < size; ++i) {
        cache.AddLog({std::to_wstring(i), {}, {}, {}, {}, {}});
    }
    waypoint.GeocacheData(cache);
    return waypoint;
}

// All that lies in side files.
inline std::string ContentOf(const Database_t& database) {
    std::string content;
    for (const auto& [key, track] : database.Tracks()) {
        content += "\n" + plat::ReadableUtf8(key.Name().Str());
        for (const Trackpoint_t& point : track) {
            // Both values must be known before either is read. A point that lacks one shows as
            // "lost".
            const bool isWhole = point.Time.IsKnown() && point.Altitude.IsKnown();
            content += isWhole ? " " + std::to_string(point.Time.GetValue().Seconds()) + "/" +
                                     std::to_string(point.Altitude.GetValue())
                               : " lost";
        }
    }
    for (const auto& [key, waypoint] : database.Waypoints()) {
        const std::size_t logs = waypoint.GeocacheData().GetValue().Logs().size();
        const bool hasImage = waypoint.Thumbnail().HasImage();
        content += "\n" + plat::ReadableUtf8(key.Name().Str()) + " " + std::to_string(logs) + "/" +
                   std::to_string(hasImage ? waypoint.Thumbnail().Image().Width() : 0);
    }
    return content;
}

inline std::string ContentOf(const std::wstring& path) {
    // What OpenDatabase() returns lives until the end of this expression, so the text is complete
    // before it goes.
    return ContentOf(*OpenDatabase(path));
}

}  // namespace udb::testing

#pragma once

#include <mutex>
#include <string>

#include "UDB/waypoints/display_mode.h"
#include "UDB/waypoints/symbol.h"
#include "WIN/registry.h"

// The user's preferences for waypoints and tracks.
namespace udb {

// What becomes of the segments of a track that is imported.
enum class SegmentHandling_t : int { Default = 0, Alternative = 1, KeepSegments = 2 };

// What new waypoints and databases are made with. A stored value that is out of range is replaced
// by its default.
class WaypointPreferences_t {
public:
    enum class Choices_t : int { Off = 0, On = 1 };

    static constexpr unsigned int gcMinNameLength = 3;

    explicit WaypointPreferences_t(const win::RegKey_t& key);

    win::RegValue_t<std::wstring> mName;  // the names that a database makes up begin with it
    win::RegValue_t<Symbol_t> mSymbol;
    win::RegValue_t<Symbol_t> mViaSymbol;
    win::RegValue_t<DisplayMode_t> mDisplay;
    win::RegValue_t<Choices_t> mUsersOptions;
    win::RegValue_t<unsigned int> mNameLength;  // of those names, at most
};

class Registry_t {
public:
    explicit Registry_t(const win::RegKey_t& key);

    // Metres per second; what is slower counts as standing still. The setting is read at the first
    // call, so that all statistics of one run agree.
    double MovingSpeedThreshold() const;

    win::RegKey_t mWaypointKey;
    WaypointPreferences_t mWaypointPreferences;
    win::RegValue_t<std::wstring> mMovingSpeedThreshold;
    win::RegValue_t<SegmentHandling_t> mSegmentHandling;

private:
    mutable std::once_flag mThresholdIsRead;
    mutable double mThreshold = 0;
};

Registry_t& Registry();

}  // namespace udb

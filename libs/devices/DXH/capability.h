/*
 * Gives each ability of a device a number and collects such numbers in ordered sets. Capability_t
 * wraps a plain int and compares by it, which is the ordering that std::set relies on to sort and
 * to drop duplicates.
 */
#pragma once

#include <compare>
#include <set>

namespace dxh {

// Something that a device can do, by its number. "To" means to the device, "from" from it.
class Capability_t {
public:
    // The numbers are written out and have gaps, for example at 4 and 35. A new entry needs an
    // unused number, as two names with the same number would be one and the same capability in a
    // set.
    enum Number_t : int {
        MapsTo = 0,
        CompressedMapsTo = 1,
        MapsFrom = 2,
        MapInstallation = 3,
        SeveralMapImages = 5,
        AdditionalMapFiles = 6,
        WaypointsTo = 7,
        WaypointsFrom = 8,
        RoutesTo = 9,
        RoutesFrom = 10,
        TracksTo = 11,
        TracksFrom = 12,
        JnxOverlaysTo = 13,
        JnxOverlaysFrom = 14,
        KmlOverlaysTo = 15,
        KmlOverlaysFrom = 16,
        GeocacheVisitsFrom = 17,
        LinkedPhotos = 18,
        GeotaggedPhotosTo = 19,
        GeotaggedPhotosFrom = 20,
        UserDataSync = 21,
        FitnessHistoryFrom = 22,
        FitActivitiesFrom = 23,
        FitCoursesFrom = 24,
        FitLocationsFrom = 25,
        FitActivitiesTo = 26,
        FitCoursesTo = 27,
        FitLocationsTo = 28,
        Naming = 29,
        ProductInventory = 30,
        UnitIdReporting = 31,
        SoftwareUpdate = 32,
        CustomPoiTo = 33,
        AdventureLogsFrom = 34,
        ImageTransfer = 36,
        InitialFix = 40,
        PreprogrammedMapsTo = 41,
        SpeechRecognition = 42,
        LaneAssistFrom = 43,
        LaneAssistTo = 44,
        PreprogrammedLaneAssistTo = 45,
        TimeTransfer = 46,
        FlightTransfer = 47,
        AviationDatabase = 48,
        TerrainAwareness = 49,
        BaseStation = 69,
        SonarRecordingsFrom = 70,
        PointAddressing = 71,
    };

    // Deliberately usable without a cast, so enumerators can stand directly in a braced
    // Capabilities_t. Any int is accepted, also one without a name above.
    constexpr Capability_t(int number) : mNumber(number) {}
    constexpr int Number() const { return mNumber; }

    // Defaulting this also provides ==, so equality and order both rest on mNumber.
    friend constexpr auto operator<=>(const Capability_t&, const Capability_t&) = default;

private:
    int mNumber;
};

using Capabilities_t = std::set<Capability_t>;

// A device takes maps when it has any one of these.
const Capabilities_t& MapXferCapabilities();

}  // namespace dxh

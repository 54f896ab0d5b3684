#pragma once

namespace udb {

// The letters of the records in a database's file, in the order that they are written in: what a
// record names stands before it. Vehicles have a letter for each kind (VehicleIntf_t::RecordType).
enum class RecordType_t : char {
    Waypoint = 'W',
    Route = 'R',
    Track = 'T',
    RasterOverlay = 'J',
    GroundOverlay = 'k',
    KmlOverlay = 'K',
    Visit = 'C',
    Boat = 'B',
    Route0 = '0',
    Map = 'L',
    Volume = 'V',
    Extensions = 'E',
    End = 'X'
};

inline constexpr char gcEndOfFile[] = "EndOfFile";  // the content of the last one

}  // namespace udb

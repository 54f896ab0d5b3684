#pragma once

#include <cstdint>

// What FIT files hold, as far as this system knows it: the types of values, and the messages.
namespace fit {

enum class BaseType_t : std::uint8_t {
    Enum = 0x00,
    Sint8 = 0x01,
    Uint8 = 0x02,
    Sint16 = 0x83,
    Uint16 = 0x84,
    Sint32 = 0x85,
    Uint32 = 0x86,
    String = 0x07,  // UTF-8, up to a zero byte or the field's end
    Float32 = 0x88,
    Float64 = 0x89,
    Uint8z = 0x0A,  // the invalid value of these is 0
    Uint16z = 0x8B,
    Uint32z = 0x8C,
    Byte = 0x0D,
    Sint64 = 0x8E,
    Uint64 = 0x8F,
    Uint64z = 0x90
};

struct TypeInfo_t {
    enum Kind_t { Unsigned, Signed, Float, Text };

    BaseType_t type;
    Kind_t kind;
    unsigned int size;      // of one value, in bytes
    std::uint64_t invalid;  // the bits that stand for "no value"
};

const TypeInfo_t* FindType(BaseType_t type);  // null for an unknown one

enum class MesgNum_t : std::uint16_t {
    FileId = 0,
    Session = 18,
    Record = 20,
    Location = 29,
    Course = 31,
    FileCreator = 49,
    GpsMetadata = 160,
    FileImport = 0xFF00  // our own, from the range that is kept for makers
};

// The numbers of fields. Any message may have the first two. Times are seconds since the devices'
// epoch, positions are semicircles, and the other units are metres, seconds and watts.
using FieldNum_t = std::uint8_t;
enum : FieldNum_t { Timestamp = 253, MessageIndex = 254 };

namespace file_id {
enum : FieldNum_t { Type = 0, Manufacturer = 1, Product = 2, SerialNumber = 3 };
}

namespace session {
enum : FieldNum_t {
    TotalElapsedTime = 7,
    TotalTimerTime = 8,
    TotalDistance = 9,
    TotalCalories = 11,
    MaxSpeed = 15,
    AvgHeartRate = 16,
    AvgCadence = 18,
    TotalAscent = 22,
    TotalDescent = 23,
    MaxAltitude = 50,
    TotalMovingTime = 59,
    MinAltitude = 71
};
}

namespace record {
enum : FieldNum_t {
    PositionLat = 0,
    PositionLong = 1,
    Altitude = 2,
    HeartRate = 3,
    Cadence = 4,
    Speed = 6,
    Power = 7,
    Temperature = 13,
    EnhancedAltitude = 78
};
}

namespace location {
enum : FieldNum_t {
    Name = 0,
    PositionLat = 1,
    PositionLong = 2,
    Symbol = 3,
    Altitude = 4,
    Description = 6
};
}

namespace course {
enum : FieldNum_t { Name = 5 };
}

namespace file_creator {
enum : FieldNum_t { SoftwareVersion = 0 };
}

namespace gps_metadata {
enum : FieldNum_t { TimestampMs = 0, UtcTimestamp = 6 };
}

namespace file_import {
enum : FieldNum_t { Content = 0 };
}

// A field's value is its stored number divided by the scale, less the offset.
struct FieldInfo_t {
    FieldNum_t number;
    BaseType_t type;  // that it is written with; a file that is read may choose another
    double scale = 1;
    double offset = 0;
};

const FieldInfo_t* FindField(MesgNum_t message, FieldNum_t number);  // null for an unknown one

}  // namespace fit

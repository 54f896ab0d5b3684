/*
 * Holds the tables of the value types and message fields that are known here, and the two lookups
 * over them. FindType gives a type's kind, size and invalid bits; FindField gives the type, scale
 * and offset that turn a field's stored number into a value. Both return pointers into constant
 * tables, so a result stays valid for the whole run and is not to be freed, and both return null
 * for what is not listed.
 */
#include "FITEX/fit/profile.h"

#include <algorithm>
#include <iterator>

namespace fit {

namespace {

using enum BaseType_t;
using enum MesgNum_t;

constexpr std::uint64_t cAllBits = ~std::uint64_t{0};

// A signed type marks a missing value with its largest positive number, the z types with 0, and
// the other unsigned ones with all bits set. The bits are no wider than the type, so Sint8 has 7F.
constexpr TypeInfo_t cTypes[] = {
    {Enum, TypeInfo_t::Unsigned, 1, 0xFF},          {Sint8, TypeInfo_t::Signed, 1, 0x7F},
    {Uint8, TypeInfo_t::Unsigned, 1, 0xFF},         {Sint16, TypeInfo_t::Signed, 2, 0x7FFF},
    {Uint16, TypeInfo_t::Unsigned, 2, 0xFFFF},      {Sint32, TypeInfo_t::Signed, 4, 0x7FFFFFFF},
    {Uint32, TypeInfo_t::Unsigned, 4, 0xFFFFFFFF},  {String, TypeInfo_t::Text, 1, 0},
    {Float32, TypeInfo_t::Float, 4, 0xFFFFFFFF},    {Float64, TypeInfo_t::Float, 8, cAllBits},
    {Uint8z, TypeInfo_t::Unsigned, 1, 0},           {Uint16z, TypeInfo_t::Unsigned, 2, 0},
    {Uint32z, TypeInfo_t::Unsigned, 4, 0},          {Byte, TypeInfo_t::Unsigned, 1, 0xFF},
    {Sint64, TypeInfo_t::Signed, 8, cAllBits >> 1}, {Uint64, TypeInfo_t::Unsigned, 8, cAllBits},
    {Uint64z, TypeInfo_t::Unsigned, 8, 0},
};

// With scale 5 and offset 500 a stored 3100 means 3100 / 5 - 500 = 120 metres. A stored 0 means
// -500, so an unsigned field can hold heights below the sea.
constexpr FieldInfo_t Height(FieldNum_t number, BaseType_t type) {
    return {.number = number, .type = type, .scale = 5, .offset = 500};
}

constexpr FieldInfo_t cCommonFields[] = {{Timestamp, Uint32}, {MessageIndex, Uint16}};

constexpr struct {
    MesgNum_t message;
    FieldInfo_t field;
} cFields[] = {
    {FileId, {file_id::Type, Enum}},
    {FileId, {file_id::Manufacturer, Uint16}},
    {FileId, {file_id::Product, Uint16}},
    {FileId, {file_id::SerialNumber, Uint32z}},

    {Session, {session::TotalElapsedTime, Uint32, 1000}},
    {Session, {session::TotalTimerTime, Uint32, 1000}},
    {Session, {session::TotalDistance, Uint32, 100}},
    {Session, {session::TotalCalories, Uint16}},
    {Session, {session::MaxSpeed, Uint16, 1000}},
    {Session, {session::AvgHeartRate, Uint8}},
    {Session, {session::AvgCadence, Uint8}},
    {Session, {session::TotalAscent, Uint16}},
    {Session, {session::TotalDescent, Uint16}},
    {Session, Height(session::MaxAltitude, Uint16)},
    {Session, {session::TotalMovingTime, Uint32, 1000}},
    {Session, Height(session::MinAltitude, Uint16)},

    {Record, {record::PositionLat, Sint32}},
    {Record, {record::PositionLong, Sint32}},
    {Record, Height(record::Altitude, Uint16)},
    {Record, {record::HeartRate, Uint8}},
    {Record, {record::Cadence, Uint8}},
    {Record, {record::Speed, Uint16, 1000}},
    {Record, {record::Power, Uint16}},
    {Record, {record::Temperature, Sint8}},
    {Record, Height(record::EnhancedAltitude, Uint32)},

    {Location, {location::Name, String}},
    {Location, {location::PositionLat, Sint32}},
    {Location, {location::PositionLong, Sint32}},
    {Location, {location::Symbol, Uint16}},
    {Location, Height(location::Altitude, Uint16)},
    {Location, {location::Description, String}},

    {Course, {course::Name, String}},

    {FileCreator, {file_creator::SoftwareVersion, Uint16}},

    {GpsMetadata, {gps_metadata::TimestampMs, Uint16}},
    {GpsMetadata, {gps_metadata::UtcTimestamp, Uint32}},

    {FileImport, {file_import::Content, Enum}},
};

}  // namespace

const TypeInfo_t* FindType(BaseType_t type) {
    const auto info = std::ranges::find(cTypes, type, &TypeInfo_t::type);
    return info != std::end(cTypes) ? info : nullptr;
}

const FieldInfo_t* FindField(MesgNum_t message, FieldNum_t number) {
    // The message has to match as well, since field numbers repeat: 0 is the type in FileId and
    // the latitude in Record.
    for (const auto& entry : cFields) {
        if (entry.message == message && entry.field.number == number) {
            return &entry.field;
        }
    }
    // The common fields are searched last, so an entry of the message's own would win over them.
    const auto common = std::ranges::find(cCommonFields, number, &FieldInfo_t::number);
    return common != std::end(cCommonFields) ? common : nullptr;
}

}  // namespace fit

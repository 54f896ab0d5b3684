#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "FITEX/fit/profile.h"

namespace fit {

// One message: those of its fields that have a value, in the order in which they were set.
class Mesg {
public:
    struct Field_t {
        const FieldInfo_t* info;
        std::variant<double, std::wstring> stored;  // a number without its scale and offset
    };

    explicit Mesg(MesgNum_t number) : mNumber(number) {}

    MesgNum_t Number() const { return mNumber; }
    const std::vector<Field_t>& Fields() const { return mFields; }
    void Store(Field_t field);  // in the place of an earlier value

    // None when the field is absent, or holds what the type can't.
    std::optional<std::int8_t> GetFieldSINT8Value(FieldNum_t field) const;
    std::optional<std::uint8_t> GetFieldUINT8Value(FieldNum_t field) const;
    std::optional<std::uint16_t> GetFieldUINT16Value(FieldNum_t field) const;
    std::optional<std::int32_t> GetFieldSINT32Value(FieldNum_t field) const;
    std::optional<std::uint32_t> GetFieldUINT32Value(FieldNum_t field) const;
    // The value with its scale and offset. A double, because a float would lose digits of 32 bits.
    std::optional<double> GetFieldFLOAT32Value(FieldNum_t field) const;
    std::wstring GetFieldSTRINGValue(FieldNum_t field) const;  // empty when absent

    // The field must be one of the profile's. A number is rounded to the field's scale; one that
    // its type can't hold is left out when the message is written.
    void SetFieldFLOAT32Value(FieldNum_t field, double value) { Set(field, value); }
    void SetFieldENUMValue(FieldNum_t field, std::uint8_t value) { Set(field, value); }
    void SetFieldUINT16Value(FieldNum_t field, std::uint16_t value) { Set(field, value); }
    void SetFieldSINT32Value(FieldNum_t field, std::int32_t value) { Set(field, value); }
    void SetFieldUINT32Value(FieldNum_t field, std::uint32_t value) { Set(field, value); }
    void SetFieldUINT32ZValue(FieldNum_t field, std::uint32_t value) { Set(field, value); }
    void SetFieldSTRINGValue(FieldNum_t field, const std::wstring& text);

private:
    const Field_t* Find(FieldNum_t field) const;
    const FieldInfo_t& InfoOf(FieldNum_t field, bool isText) const;
    void Set(FieldNum_t field, double value);

    MesgNum_t mNumber;
    std::vector<Field_t> mFields;
};

// A message of a known kind, so that a listener can have an overload for each.
template <MesgNum_t Kind>
struct MesgOf_t : Mesg {
    MesgOf_t() : Mesg(Kind) {}
    explicit MesgOf_t(const Mesg& message) : Mesg(message) {}
};

using CourseMesg = MesgOf_t<MesgNum_t::Course>;
using GpsMetadataMesg = MesgOf_t<MesgNum_t::GpsMetadata>;
using LocationMesg = MesgOf_t<MesgNum_t::Location>;
using RecordMesg = MesgOf_t<MesgNum_t::Record>;
using SessionMesg = MesgOf_t<MesgNum_t::Session>;

// The number without its fraction; none when the type can't hold it.
template <typename Integer>
std::optional<Integer> Truncated(std::optional<double> number) {
    using Limits_t = std::numeric_limits<Integer>;
    if (!number || !(*number >= Limits_t::min() && *number <= Limits_t::max())) {
        return std::nullopt;
    }
    return static_cast<Integer>(*number);
}

}  // namespace fit

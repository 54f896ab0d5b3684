/*
 * Keeps the fields of a message as raw numbers or texts, and converts between raw and scaled
 * values. The numeric setters apply offset and scale, and the getters undo them, while Store takes
 * a value as it is, which lets a decoded number go in unchanged.
 */
#include "FITEX/fit/mesg.h"

#include <algorithm>
#include <cmath>

#include "base/except.h"

namespace fit {

void Mesg::Store(Field_t field) {
    // Fields are compared by the address of their info, so it must be the profile's own entry and
    // not a copy. A replaced value keeps its place, and with it the order of the layout.
    const auto earlier = std::ranges::find(mFields, field.info, &Field_t::info);
    if (earlier != mFields.end()) {
        *earlier = std::move(field);
    } else {
        mFields.push_back(std::move(field));
    }
}

std::optional<std::int8_t> Mesg::GetFieldSINT8Value(FieldNum_t field) const {
    return Truncated<std::int8_t>(GetFieldFLOAT32Value(field));
}

std::optional<std::uint8_t> Mesg::GetFieldUINT8Value(FieldNum_t field) const {
    // 12.9 gives 12, but -0.5 gives none, because the range is checked before the fraction is cut.
    return Truncated<std::uint8_t>(GetFieldFLOAT32Value(field));
}

std::optional<std::uint16_t> Mesg::GetFieldUINT16Value(FieldNum_t field) const {
    return Truncated<std::uint16_t>(GetFieldFLOAT32Value(field));
}

std::optional<std::int32_t> Mesg::GetFieldSINT32Value(FieldNum_t field) const {
    return Truncated<std::int32_t>(GetFieldFLOAT32Value(field));
}

std::optional<std::uint32_t> Mesg::GetFieldUINT32Value(FieldNum_t field) const {
    return Truncated<std::uint32_t>(GetFieldFLOAT32Value(field));
}

std::optional<double> Mesg::GetFieldFLOAT32Value(FieldNum_t field) const {
    const Field_t* found = Find(field);
    // A text asked for as a number counts as absent.
    const double* stored = found ? std::get_if<double>(&found->stored) : nullptr;
    if (stored == nullptr) {
        return std::nullopt;
    }
    // In this order it is rounded only once, and 123.4 comes back as that.
    return (*stored - found->info->offset * found->info->scale) / found->info->scale;
}

std::wstring Mesg::GetFieldSTRINGValue(FieldNum_t field) const {
    const Field_t* found = Find(field);
    const std::wstring* text = found ? std::get_if<std::wstring>(&found->stored) : nullptr;
    return text != nullptr ? *text : std::wstring();
}

void Mesg::SetFieldSTRINGValue(FieldNum_t field, const std::wstring& text) {
    Store({&InfoOf(field, true), text});
}

const Mesg::Field_t* Mesg::Find(FieldNum_t field) const {
    const auto found = std::ranges::find_if(
        mFields, [field](const Field_t& candidate) { return candidate.info->number == field; });
    // Points into mFields, so it holds only until the next Store.
    return found != mFields.end() ? &*found : nullptr;
}

const FieldInfo_t& Mesg::InfoOf(FieldNum_t field, bool isText) const {
    const FieldInfo_t* info = FindField(mNumber, field);
    // Writing picks the form of a value by what is stored but puts the profile's type beside it,
    // so the two must agree.
    base::Assert(info != nullptr && (info->type == BaseType_t::String) == isText);
    return *info;
}

void Mesg::Set(FieldNum_t field, double value) {
    const FieldInfo_t& info = InfoOf(field, false);
    // With scale 5 and offset 500, 123.4 is stored as 3117, and the getter returns (3117 - 2500) /
    // 5 = 123.4.
    Store({&info, std::round((value + info.offset) * info.scale)});
}

}  // namespace fit

// The many ways in which a map stores how high or how deep a feature is.

#include <limits>

#include "MPL/exception.h"
#include "MPL/map/map.h"
#include "MPL/text/label_values.h"
#include "UNT/tile/label_options.h"

namespace mpl {
namespace {

using unt::ClassKind_t;
using Metres_t = std::optional<double>;  // none: this source says nothing, so ask the next

// NaN is unequal even to itself, so a caller has to test for it with std::isnan and not with ==.
constexpr double cUnknown = std::numeric_limits<double>::quiet_NaN();

constexpr std::uint16_t cSounding = 0x62, cSpotHeight = 0x63;
constexpr std::uint16_t cFirstNamedPlace = 0x64, cLastNamedPlace = 0x66;

constexpr std::uint16_t cFirstContour = 0x20, cFirstDepthContour = 0x23, cLastContour = 0x25;
constexpr std::uint16_t cDepthLine = 0x43;
constexpr std::uint16_t cExtendedContour = 0x49;  // its subtypes are the six above

bool IsWithin(unsigned number, unsigned first, unsigned last) {
    return first <= number && number <= last;
}

bool HasHeightInLabel(const unt::mdb_ual_type_tag& line) {
    return IsWithin(line.type, cFirstContour, cLastContour) ||
           (line.type == cExtendedContour && cFirstContour + line.subtype < cFirstDepthContour);
}

bool HasDepthInLabel(const unt::mdb_ual_type_tag& line) {
    // An extended contour gets back the plain type that its subtype counts from 0x20: subtype 4
    // gives 0x24, which lies in 0x23 to 0x25 and is a depth, while subtype 1 gives 0x21 and is
    // not.
    const unsigned type = line.type == cExtendedContour ? cFirstContour + line.subtype : line.type;
    return line.type == cDepthLine || IsWithin(type, cFirstDepthContour, cLastContour);
}

Metres_t FromClassField(const unt::MDB_aux_info_type& aux, ClassKind_t wanted) {
    const auto* field = std::get_if<unt::ClassDepth_t>(&aux.values);
    if (aux.cls_kind != wanted || field == nullptr) {
        return std::nullopt;
    }
    // A single value has a sign, the end of a range has none.
    const double value = wanted == ClassKind_t::Range
                             ? static_cast<double>(field->dh_value)
                             : static_cast<double>(static_cast<std::int32_t>(field->dh_value));
    // With all 32 bits set, the same raw value is -1 as a height or depth, but 4294967295 as the
    // end of a range.
    return MdbUnitsToMeters(value, field->dh_unit);
}

// A field of the other kind ends the search too.
template <typename Feature>
Metres_t FromLocalField(const Map_t& map, const Feature& feature, ClassKind_t wanted) {
    constexpr unsigned cIsHeight = 0;
    if (!Map_t::HasLocalHeightDepth(feature)) {
        return std::nullopt;
    }
    try {
        const unt::MDB_lcl_hgtdepth_type field = map.GetLocalHeightDepth(feature);
        // The bit must agree with the wish: for a depth, a clear bit compares false == false and
        // so counts as wanted.
        const bool isWanted = unt::Bit(field.flags, cIsHeight) == (wanted == ClassKind_t::Height);
        // NaN inside the optional is still an answer: the callers test only whether a value is
        // present, so they stop here and don't turn to the label. A feature without the field
        // gives std::nullopt instead, and the search goes on.
        return isWanted ? MdbUnitsToMeters(field.value, field.Unit()) : cUnknown;
    } catch (const Exception_t&) {
        return cUnknown;
    }
}

template <typename Feature>
Metres_t FromFields(const Map_t& map, const Feature& feature, ClassKind_t wanted) {
    const Metres_t metres = FromClassField(feature.aux, wanted);
    // Presence decides, not the number, so a class field of 0 metres is kept and the local field
    // is not read.
    return metres ? metres : FromLocalField(map, feature, wanted);
}

double OfDanger(const Point_t& point) {
    const auto* danger = std::get_if<unt::ClassDanger_t>(&point.aux.values);
    if (danger == nullptr || danger->id_b != unt::gcDangerHasValue) {
        return cUnknown;
    }
    return MdbUnitsToMeters(static_cast<std::int32_t>(danger->id_value), danger->id_c);
}

// It follows the name, behind a mark that the usual form of the label does not keep.
double HeightOfNamedPlace(const Map_t& map, const Point_t& point) {
    try {
        // The caller's label lacks the mark, so the text is read once more with it kept. The two
        // forms do not mix in the label cache, whose key includes the options.
        const std::wstring label = map.GetLabel(point, unt::lbl_option::gcKeepMarks);
        const std::size_t mark = label.find(unt::lbl_mark::gcShortEndBlank);
        return mark == label.npos ? cUnknown : GetElevationFromLabel(label.substr(mark + 1));
    } catch (const Exception_t&) {
        return cUnknown;
    }
}

// Fishing charts say "Fc 12.5 Meters"; all others give feet.
double DepthOfContour(std::wstring_view label) {
    // For "Fc 12.5 Meters" the two letters go and " 12.5 Meters" is left for LeadingNumber, whose
    // result is returned without conversion.
    constexpr std::wstring_view cInMetres = L"Fc";
    return label.starts_with(cInMetres) ? LeadingNumber(label.substr(cInMetres.size()))
                                        : GetDepthFromLabel(label);
}

}  // namespace

double Map_t::GetAreaHeight(const Area_t& area) const {
    return FromFields(*this, area, ClassKind_t::Height).value_or(cUnknown);
}

double Map_t::GetAreaDepth(const Area_t& area) const {
    // A class field has one kind, so the search for a depth below would pass over a range, and a
    // local field could then win. Asking for the range first keeps the class field ahead.
    if (const Metres_t metres = FromClassField(area.aux, ClassKind_t::Range)) {
        return *metres;
    }
    return FromFields(*this, area, ClassKind_t::Depth).value_or(cUnknown);
}

double Map_t::GetLineHeight(const Line_t& line, const std::wstring& label) const {
    if (const Metres_t metres = FromFields(*this, line, ClassKind_t::Height)) {
        return *metres;
    }
    return HasHeightInLabel(line.shape) ? GetElevationFromLabel(label) : cUnknown;
}

double Map_t::GetLineDepth(const Line_t& line, const std::wstring& label) const {
    if (const Metres_t metres = FromFields(*this, line, ClassKind_t::Depth)) {
        return *metres;
    }
    return HasDepthInLabel(line.shape) ? DepthOfContour(label) : cUnknown;
}

double Map_t::GetPointHeight(const Point_t& point, const std::wstring& label) const {
    // Points have no overload of GetLocalHeightDepth, hence the class field alone here and not
    // FromFields.
    if (const Metres_t metres = FromClassField(point.aux, ClassKind_t::Height)) {
        return *metres;
    }
    if (label.empty()) {
        return cUnknown;
    }
    if (point.type == cSpotHeight) {
        return GetElevationFromLabel(label);
    }
    if (IsWithin(point.type, cFirstNamedPlace, cLastNamedPlace)) {
        return HeightOfNamedPlace(*this, point);
    }
    return IsIsoDangerHeight(point) ? OfDanger(point) : cUnknown;
}

double Map_t::GetPointDepth(const Point_t& point, const std::wstring& label) const {
    if (const Metres_t metres = FromClassField(point.aux, ClassKind_t::Depth)) {
        return *metres;
    }
    // A danger is settled here even when OfDanger finds no value: the result is then NaN, and the
    // label is not tried.
    if (IsIsoDangerDepth(point)) {
        return OfDanger(point);
    }
    return point.type == cSounding ? GetDepthFromLabel(label) : cUnknown;
}

}  // namespace mpl

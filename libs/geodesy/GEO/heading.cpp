/*
 * Turns the bearing of a vector into the degrees or compass point that each kind of heading shows,
 * and into text in the user's language or in English. The derived classes supply the value and
 * their type; the base class formats the value and uses the type to find name and suffix in one
 * table. Cardinal headings replace the formatting as well.
 */
#include "GEO/heading.h"

#include <iomanip>
#include <sstream>

#include "GEO/cardinal_direction.h"
#include "GEO/line.h"
#include "GEO/magnetic_variation.h"
#include "base/resource.h"

namespace geo {

namespace {

struct Texts_t {
    const char* nameKey;
    const char* suffixKey;  // none for a text that needs no suffix
    const char* enuSuffix;
};
// Indexed by the value of Headings_t, so the rows must keep the order of that enumeration. Both
// magnetic headings share a suffix.
constexpr Texts_t cTexts[gcHeadingCount] = {
    {"IDS_GEO_1", "IDS_GEO_2", "mag"},      {"IDS_GEO_132", "IDS_GEO_133", "grid"},
    {"IDS_GEO_181", "IDS_GEO_182", "true"}, {"IDS_GEO_201", "IDS_GEO_2", "mag"},
    {"IDS_GEO_226", nullptr, ""},
};

const Texts_t& TextsOf(Headings_t type) {
    const int index = static_cast<int>(type);
    // Guards the array against numbers outside the enumeration, which a cast can produce.
    if (index < 0 || index >= gcHeadingCount) {
        throw HeadingNameNotFound_t(__FILE__, __LINE__);
    }
    return cTexts[index];
}

constexpr base::string::TextTable_t Text("geo");

template <typename Character>
std::basic_string<Character> Number(double degrees, int precision) {
    std::basic_ostringstream<Character> text;
    // Keeps the decimal point a point, whatever the global locale is.
    text.imbue(std::locale::classic());
    if (precision >= 0) {
        text << std::fixed << std::setprecision(precision);
    }
    // The range does not depend on the precision: 359.7 with two decimals becomes 0.00, not
    // 359.70.
    text << (degrees >= 359.5 && degrees < 360.5 ? 0 : degrees);
    return text.str();
}

template <typename String>
String Joined(const String& text, const String& suffix) {
    // Without a suffix there must be no trailing space, as with cardinal headings.
    return suffix.empty() ? text : text + String(1, ' ') + suffix;
}

std::map<Headings_t, std::wstring> MakeNames() {
    std::map<Headings_t, std::wstring> names;
    for (int type = 0; type < gcHeadingCount; ++type) {
        names.emplace(static_cast<Headings_t>(type), Text(cTexts[type].nameKey));
    }
    return names;
}

}  // namespace

const std::map<Headings_t, std::wstring>& HeadingDisplayNames() {
    // Built on the first call and never destroyed, so the reference stays valid even while other
    // statics are torn down. The names keep the language of that first call.
    static const auto& names = *new std::map(MakeNames());
    return names;
}

std::wstring Heading_t::ToString(const Vector_t& vector, int precision) const {
    return Number<wchar_t>(Value(vector), precision) + Text("IDS_GEO_DEGREE");
}

std::string Heading_t::ToEnuString(const Vector_t& vector, int precision) const {
    // The degree sign as a single byte of ISO 8859-1.
    return Number<char>(Value(vector), precision) + '\xB0';
}

std::wstring Heading_t::AsString(const Vector_t& vector, int precision) const {
    // ToString is virtual, so a cardinal heading puts its abbreviation here instead of a number.
    return Joined(ToString(vector, precision), Suffix());
}

std::string Heading_t::AsEnuString(const Vector_t& vector, int precision) const {
    return Joined(ToEnuString(vector, precision), EnuSuffix());
}

std::wstring Heading_t::DisplayName() const {
    return Text(TextsOf(HeadingType()).nameKey);
}

std::wstring Heading_t::Suffix() const {
    const char* const key = TextsOf(HeadingType()).suffixKey;
    return key == nullptr ? std::wstring() : Text(key);
}

std::string Heading_t::EnuSuffix() const {
    // The table holds an empty text rather than a null pointer here, since a std::string must not
    // be made from null.
    return TextsOf(HeadingType()).enuSuffix;
}

double TrueHeading_t::Value(const Vector_t& vector) const {
    return vector.bearing;
}

double AutoMagHeading_t::Value(const Vector_t& vector) const {
    // An eastern variation is positive and is taken off: with -13.914, a bearing of 0 becomes
    // 13.914.
    return NormalizeBearing(vector.bearing - AutoMagVar(vector.start));
}

double UserMagHeading_t::Value(const Vector_t& vector) const {
    // With a variation of 9.1, a bearing of 0 gives -8.9, which is normalized to 350.9.
    return NormalizeBearing(vector.bearing - mVariation);
}

double GridHeading_t::Value(const Vector_t& vector) const {
    return NormalizeBearing(vector.bearing - mGrid->Convergence(vector.start, mDatum));
}

double CardinalHeading_t::Value(const Vector_t& vector) const {
    // The direction's number counts steps of 45°: a bearing of 100 falls to east, number 2, and
    // gives 90.
    return 45 * CardinalDirection_t(vector.bearing).Value();
}

std::wstring CardinalHeading_t::ToString(const Vector_t& vector, int) const {
    return CardinalDirection_t(vector.bearing).Abbreviation();
}

std::string CardinalHeading_t::ToEnuString(const Vector_t& vector, int) const {
    return CardinalDirection_t(vector.bearing).EnuAbbreviation();
}

}  // namespace geo

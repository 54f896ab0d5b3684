/*
 * Converts between base values, numbers in a unit and texts. A text is made in steps: the size of
 * the value picks the unit, its scale gives the number, and NumberText() formats it with the
 * decimals asked for or the default ones. Typed text goes the other way, through NumberFrom() and
 * then the scale. Both directions use the classic locale, so what is written can be read again
 * whatever the user's locale is.
 */
#include "measurement/unit_converter.h"

#include <algorithm>
#include <cmath>
#include <locale>
#include <sstream>

#include "base/except.h"
#include "base/math.h"
#include "base/resource.h"

namespace measurement {

namespace {

constexpr base::string::TextTable_t Text("measurement");

std::wstring SuffixOf(const Unit_t& unit) {
    return *unit.suffixKey == '\0' ? std::wstring() : Text(unit.suffixKey);
}

std::wstring NumberText(double number, bool isFixed, int decimals) {
    std::wostringstream text;
    text.imbue(std::locale::classic());
    // Without this the stream keeps its default of six significant digits, and the decimals asked
    // for are ignored.
    if (isFixed) {
        text.precision(decimals);
        text << std::fixed;
    }
    text << number;
    const std::wstring digits = text.str();
    // A small negative number can round to nothing but zeros: -0.04 with one decimal gives "-0.0",
    // which loses its sign here.
    const bool isMinusZero =
        digits.starts_with(L'-') && digits.find_first_not_of(L"-0.") == digits.npos;
    return isMinusZero ? digits.substr(1) : digits;
}

double NumberFrom(const std::wstring& text) {
    std::wistringstream in(text);
    in.imbue(std::locale::classic());
    double number = 0;
    if (!(in >> number)) {
        throw base::except::InvalidUserInput_t(Text("IDS_MAT_9"), __FILE__, __LINE__);
    }
    // Blanks before the number are skipped, but one after it is refused. In "1,5" reading stops at
    // the comma, so it ends up here instead of passing as 1.
    if (in.peek() != std::wistringstream::traits_type::eof()) {
        throw base::except::InvalidUserInput_t(Text("IDS_MAT_10"), __FILE__, __LINE__);
    }
    return number;
}

}  // namespace

double Scale_t::ToValue(double number) const {
    // The offset goes first and the factor second: 212 degrees Fahrenheit are 212 - 32 = 180,
    // times 5/9 is 100 Celsius. A slope angle of 45 degrees gives a tangent of 1.
    return isSlopeAngle ? std::tan(number / 180 * base::math::gcPi) : (number - offset) * factor;
}

double Scale_t::FromValue(double value) const {
    // Undoes ToValue() in reverse order, so the two have to change together.
    return isSlopeAngle ? std::atan(value) * 180 / base::math::gcPi : value / factor + offset;
}

UnitConverter_t::UnitConverter_t(const Unit_t& minor, const Unit_t& major, double transition,
                                 int decimalThreshold)
    : mMinor(minor.scale),
      mMajor(major.scale),
      mMinorSuffix(SuffixOf(minor)),
      mMajorSuffix(SuffixOf(major)),
      mTransition(transition),
      mDecimalThreshold(decimalThreshold) {}

std::wstring UnitConverter_t::AsString(double value, bool isFixed, Precision_t precision) const {
    // With a transition of 1000 metres, -1500 is shown as -1.5 in kilometres, as the sign is left
    // out of the comparison.
    return std::abs(value) >= mTransition
               ? ToMajorString(value, isFixed, precision) + L' ' + mMajorSuffix
               : ToMinorString(value, isFixed, precision) + L' ' + mMinorSuffix;
}

std::wstring UnitConverter_t::ToMajorString(double value, bool isFixed,
                                            Precision_t precision) const {
    return MajorToString(ValueToMajor(value), isFixed, precision);
}

std::wstring UnitConverter_t::ToMinorString(double value, bool isFixed,
                                            Precision_t precision) const {
    return MinorToString(ValueToMinor(value), isFixed, precision);
}

std::wstring UnitConverter_t::MajorToString(double number, bool isFixed,
                                            Precision_t precision) const {
    return NumberText(number, isFixed, precision.value_or(Precision(number)));
}

std::wstring UnitConverter_t::MinorToString(double number, bool isFixed,
                                            Precision_t precision) const {
    return NumberText(number, isFixed, precision.value_or(0));
}

double UnitConverter_t::FromMajorString(const std::wstring& text) const {
    return MajorToValue(NumberFrom(text));
}

double UnitConverter_t::FromMinorString(const std::wstring& text) const {
    return MinorToValue(NumberFrom(text));
}

// The two vectors must be different objects, since the numbers are cleared before the values are
// read. With a transition of 1000, the values 500 and 1500 become 0.5 and 1.5 in the major unit.
bool UnitConverter_t::ValueRangeToUnits(const std::vector<double>& values,
                                        std::vector<double>& numbers) const {
    // Without any value, max_element() would return the end, which must not be dereferenced.
    base::Assert(!values.empty());
    const bool isMajor = IsMajor(*std::max_element(values.begin(), values.end()));
    const Scale_t& scale = isMajor ? mMajor : mMinor;
    numbers.clear();
    numbers.reserve(values.size());
    for (const double value : values) {
        numbers.push_back(scale.FromValue(value));
    }
    return isMajor;
}

int UnitConverter_t::Precision(double majorNumber) const {
    // Rounding comes before the comparison so that no text jumps to "100.0": with a threshold of
    // 100, 99.4 gets a decimal, while 99.96 is shown as 100. Zero is a plain 0.
    return majorNumber != 0 && std::round(std::abs(majorNumber)) < mDecimalThreshold ? 1 : 0;
}

}  // namespace measurement

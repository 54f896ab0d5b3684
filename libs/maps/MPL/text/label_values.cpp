/*
 * Reads numbers from the start of label texts and converts map units to metres. The two label
 * functions pass the result of LeadingNumber through a converter set to feet, and NaN travels
 * through each step as the sign of no value.
 */
#include "MPL/text/label_values.h"

#include <charconv>
#include <limits>
#include <string>

#include "GLO/text.h"
#include "measurement/converter_table.h"

namespace mpl {
namespace {

constexpr double cNoValue = std::numeric_limits<double>::quiet_NaN();

}  // namespace

double LeadingNumber(std::wstring_view text) {
    // Of the letters only that of the exponent, or "INFO" would be read as infinity.
    constexpr std::wstring_view cInNumber = L"0123456789+-.eE";
    while (!text.empty() && glo::IsWhitespace(text.front())) {
        text.remove_prefix(1);
    }
    // std::from_chars accepts a minus but no plus. "+-1" keeps its plus, so that it fails instead
    // of being read as -1.
    if (text.starts_with(L'+') && !text.starts_with(L"+-")) {
        text.remove_prefix(1);
    }
    // "120EAST" is cut to "120E"; an E without digits after it is no exponent, so 120 is read.
    // What is left is plain ASCII and can be narrowed character by character.
    text = text.substr(0, text.find_first_not_of(cInNumber));
    const std::string digits(text.begin(), text.end());
    // std::from_chars leaves this untouched when it fails, so an empty text, "-" or the
    // overflowing "1e999" come out as NaN.
    double number = cNoValue;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return number;
}

double GetDepthFromLabel(std::wstring_view label) {
    return measurement::UnitConverterTable()
        .DepthConverter(measurement::DepthUnits_t::Feet)
        .MinorToValue(LeadingNumber(label));
}

double GetElevationFromLabel(std::wstring_view label) {
    return measurement::UnitConverterTable()
        .ElevationConverter(measurement::ElevationUnits_t::Feet)
        .MinorToValue(LeadingNumber(label));
}

double MdbUnitsToMeters(double value, std::uint8_t unit) {
    constexpr double cMetresPerFoot = 0.3048;
    constexpr double cFeetPerFathom = 6;
    switch (unit) {
        case mdb_unit::Feet:
            return value * cMetresPerFoot;
        case mdb_unit::TenthsOfAFoot:
            return value / 10 * cMetresPerFoot;
        case mdb_unit::Metres:
            return value;
        case mdb_unit::TenthsOfAMetre:
            return value / 10;
        case mdb_unit::Fathoms:
            // Ten fathoms are 60 feet, or 18.288 metres.
            return value * cFeetPerFathom * cMetresPerFoot;
        default:
            return cNoValue;
    }
}

}  // namespace mpl

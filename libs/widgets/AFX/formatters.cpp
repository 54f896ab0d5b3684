#include "AFX/formatters.h"

#include <QLocale>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>
#include <cstdint>

#include "GUI/additions/resources.h"
#include "measurement/units.h"

namespace afx {

namespace {

constexpr char cUnsigned[] = "0123456789.";
constexpr char cSigned[] = "0123456789.-";
constexpr bool cFixed = true;

QString Text(const std::wstring& text) {
    return QString::fromStdWString(text);
}

double LeadingNumber(const QString& text) {
    static const QRegularExpression cNumber(R"(^\s*[-+]?(\d+\.?\d*|\.\d+)([eE][-+]?\d+)?)");
    return cNumber.match(text).captured().toDouble();
}

std::int32_t WholePart(double number) {
    return std::isnan(number)
               ? 0
               : static_cast<std::int32_t>(std::clamp<double>(number, INT32_MIN, INT32_MAX));
}

QString East() {
    return gui::localizedText("geo", "IDS_GEO_211");
}

QString West() {
    return gui::localizedText("geo", "IDS_GEO_213");
}

const measurement::UnitConverter_t& Distances() {
    return measurement::Units().DistanceConverter();
}

const measurement::UnitConverter_t& Speeds() {
    return measurement::Units().SpeedConverter();
}

}  // namespace

QString AFXGenericFormatter::stringForObjectValue(double value) {
    return QString::number(value, 'f', mDecimalPlaces);
}

Value_t AFXGenericFormatter::getObjectValue(const QString& text) const {
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber && clipToLimits(number) == number ? Value_t(number) : std::nullopt;
}

bool AFXGenericFormatter::isPartialStringValid(QString& text) const {
    const QString valid = validCharacters();
    const qsizetype length = text.size();
    text.replace(QChar(0x2212), '-');
    const QString sign = QLocale().decimalPoint();
    const qsizetype point = text.lastIndexOf('.');
    if (point < 0 || text.lastIndexOf(sign) - point == 4) {  // "3,5" or "1.234,5"
        text.remove('.').replace(sign, ".");
    }
    if (!valid.isEmpty() && !text.isEmpty()) {
        text.removeIf([&](QChar character) { return !valid.contains(character); });
    }
    return text.size() == length;
}

Value_t AFXGenericFormatter::clipToLimits(Value_t value) const {
    const double number = value.value_or(0);
    if (minimum && number < *minimum) {
        return minimum;
    }
    if (maximum && number > *maximum) {
        return maximum;
    }
    return std::isfinite(number) ? value : std::nullopt;
}

QString AFXDistanceFormatter::stringForObjectValue(double value) {
    const auto& units = Distances();
    if (mUnitSizePreference == ByValue) {
        mIsMajor = units.IsMajor(value);
    }
    const auto isMajor = usesMajor();
    if (!isMajor || !mPrintUnits) {
        return editingStringForObjectValue(value);
    }
    if (mUnitSizePreference == ByValue) {
        return Text(units.AsString(value, cFixed, mDecimalPlaces));
    }
    return editingStringForObjectValue(value) + " " +
           Text(*isMajor ? units.MajorSuffix() : units.MinorSuffix());
}

QString AFXDistanceFormatter::editingStringForObjectValue(double value) {
    return usesMajor().has_value() ? asStringWithoutUnits(value) : QString();
}

Value_t AFXDistanceFormatter::getObjectValue(const QString& text) const {
    const auto isMajor = usesMajor();
    if (!isMajor) {
        return clipToLimits(std::nullopt);
    }
    const double number = LeadingNumber(text);
    return clipToLimits(*isMajor ? Distances().MajorToValue(number)
                                 : Distances().MinorToValue(number));
}

QString AFXDistanceFormatter::asStringWithoutUnits(double value) const {
    return Text(usesMajor().value_or(mIsMajor)
                    ? Distances().ToMajorString(value, cFixed, mDecimalPlaces)
                    : Distances().ToMinorString(value, cFixed, mDecimalPlaces));
}

QString AFXDistanceFormatter::validCharacters() const {
    return cUnsigned;
}

std::optional<bool> AFXDistanceFormatter::usesMajor() const {
    switch (mUnitSizePreference) {
        case Major:
            return true;
        case ByValue:
            return mIsMajor;
        case Minor:
            return false;
        default:
            return std::nullopt;
    }
}

QString AFXSpeedFormatter::stringForObjectValue(double value) {
    return Text(mPrintUnits ? Speeds().AsString(value, cFixed, mDecimalPlaces)
                            : Speeds().ToMajorString(value));
}

QString AFXSpeedFormatter::editingStringForObjectValue(double value) {
    return Text(Speeds().ToMajorString(value, cFixed, mDecimalPlaces));
}

Value_t AFXSpeedFormatter::getObjectValue(const QString& text) const {
    return clipToLimits(Speeds().MajorToValue(LeadingNumber(text)));
}

QString AFXSpeedFormatter::validCharacters() const {
    return cUnsigned;
}

QString AFXElevationFormatter::stringForObjectValue(double value) {
    return Text(measurement::Units().ElevationConverter().AsString(value));
}

QString AFXElevationFormatter::editingStringForObjectValue(double value) {
    return QString::number(value, 'f', QLocale::FloatingPointShortest);
}

Value_t AFXDistanceFormatterGeo::getObjectValue(const QString& text) const {
    return clipToLimits(LeadingNumber(text));
}

QString AFXDistanceFormatterGeo::validCharacters() const {
    return cSigned;
}

QString AFXLongitudeFormatter::stringForObjectValue(double value) {
    return (value >= 0 ? East() : West()) + QString::number(std::abs(value), 'f', mDecimalPlaces);
}

Value_t AFXLongitudeFormatter::getObjectValue(const QString& text) const {
    if (text.isEmpty()) {
        return 0;
    }
    if (text[0].isDigit() || text[0] == '-') {
        return clipToLimits(LeadingNumber(text));
    }
    const QString letter = text.left(1).toUpper();
    if (letter != East() && letter != West()) {
        return clipToLimits(std::nullopt);
    }
    const double number = LeadingNumber(text.mid(1));
    return clipToLimits(letter == East() ? number : -number);
}

QString AFXLongitudeFormatter::validCharacters() const {
    const QString letters = East() + West();
    return cSigned + letters + letters.toLower();
}

QString AFXIntegerFormatter::stringForObjectValue(double value) {
    return QString::asprintf("%0*d", mDigits, WholePart(value));
}

Value_t AFXIntegerFormatter::getObjectValue(const QString& text) const {
    static const QRegularExpression cWhole(R"(^\s*[-+]?\d+)");
    return clipToLimits(WholePart(cWhole.match(text).captured().toDouble()));
}

QString AFXIntegerFormatter::validCharacters() const {
    return cSigned;
}

}  // namespace afx

/*
 * Translates between EXIF tags and the program's own positions, altitudes, times and texts.
 * Reading gives nothing for a value that is missing or impossible, but an angle that has not three
 * parts throws InvalidExifData_t. Writing goes through Replace, which leaves one tag for each key,
 * and changes the data in memory only. Signs are kept apart from the numbers, as a letter for
 * angles and as a byte for altitudes, so the two tags of a pair are read and written together.
 */
#include "XIF/impl/values.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <ctime>
#include <exiv2/value.hpp>
#include <limits>

#include "GLO/number.h"
#include "GLO/text.h"
#include "XIF/exception.h"
#include "plat/utf8.h"

namespace xif::impl {

namespace {

constexpr char cVersionKey[] = "Exif.GPSInfo.GPSVersionID";
constexpr char cAltitudeKey[] = "Exif.GPSInfo.GPSAltitude";
constexpr char cAltitudeReferenceKey[] = "Exif.GPSInfo.GPSAltitudeRef";
constexpr char cTimeModifiedKey[] = "Exif.Image.DateTime";
constexpr char cTimeTakenKey[] = "Exif.Photo.DateTimeOriginal";

constexpr Exiv2::byte cBelowSeaLevel = 1;
// This is 20, as sizeof counts the final zero, and so does the stored tag.
constexpr long cDateLength = sizeof "2012:05:01 14:30:00";
constexpr std::size_t cFieldsOfDate = 6;
constexpr int cFirstYearOfTm = 1900;

constexpr double cMinutesPerDegree = 60;
constexpr double cSecondsPerMinute = 60;
constexpr std::uint32_t cHundredths = 100;  // of a second, and of a metre

// An angle is stored without a sign, beside the letter of its hemisphere.
struct Axis_t {
    const char* key;
    const char* hemisphereKey;
    const char* positive;
    const char* negative;
    // In degrees, the limit itself included.
    double largest;
};

constexpr Axis_t cLatitude{"Exif.GPSInfo.GPSLatitude", "Exif.GPSInfo.GPSLatitudeRef", "N", "S", 90};
constexpr Axis_t cLongitude{"Exif.GPSInfo.GPSLongitude", "Exif.GPSInfo.GPSLongitudeRef", "E", "W",
                            180};

// The pointer leads into the data and is dead once that tag is erased, as Replace does. Copy what
// is needed before replacing the same key.
const Exiv2::Exifdatum* Find(const Exiv2::ExifData& exif, const char* key) {
    const auto found = exif.findKey(Exiv2::ExifKey(key));
    return found == exif.end() ? nullptr : &*found;
}

void Replace(Exiv2::ExifData& exif, const char* key, const Exiv2::Value& value) {
    // The library's add() does not look for an existing tag of that key, so without this there
    // would be two.
    Erase(exif, key);
    exif.add(Exiv2::ExifKey(key), &value);
}

// Not finite for a denominator of 0.
double Quotient(const Exiv2::Exifdatum& datum, long index) {
    // toRational() gives signed 32-bit numbers, which would turn parts from 2147483648 on
    // negative. Unsigned fractions are therefore read directly. The index must be below the count
    // of values.
    if (const auto* fractions = dynamic_cast<const Exiv2::URationalValue*>(&datum.value())) {
        return static_cast<double>(fractions->value_[index].first) /
               fractions->value_[index].second;
    }
    const Exiv2::Rational fraction = datum.toRational(index);
    return static_cast<double>(fraction.first) / fraction.second;
}

bool HasAngle(const Exiv2::ExifData& exif, const Axis_t& axis) {
    return Find(exif, axis.key) != nullptr && Find(exif, axis.hemisphereKey) != nullptr;
}

double DmsValueToDegrees(const Exiv2::Exifdatum& dms) {
    if (dms.count() != 3) {
        throw InvalidExifData_t(__FILE__, __LINE__);
    }
    // 48/1 51/1 2959/100 gives 48 + 0.85 + 0.00822, about 48.85822 degrees.
    return Quotient(dms, 0) + Quotient(dms, 1) / cMinutesPerDegree +
           Quotient(dms, 2) / (cMinutesPerDegree * cSecondsPerMinute);
}

std::optional<geo::Semicircle_t> ReadAngle(const Exiv2::ExifData& exif, const Axis_t& axis) {
    const double degrees = DmsValueToDegrees(*Find(exif, axis.key));
    // Written as a negation so that it also catches NaN, which 0/0 yields and which fails every
    // comparison.
    if (!(std::abs(degrees) <= axis.largest)) {
        return std::nullopt;
    }
    // Any other letter, or an empty text, counts as the positive hemisphere.
    const bool isNegative = ReadText(exif, axis.hemisphereKey) == axis.negative;
    // Through 64 bits, so that 180° east wraps to 180° west.
    return static_cast<geo::Semicircle_t>(
        static_cast<std::int64_t>((isNegative ? -degrees : degrees) * geo::gcSemicirclesPerDegree));
}

// Cut off at hundredths of a second.
Exiv2::URationalValue DegreesToDms(double angle) {
    // -122.33209999 becomes 122, 19 and 5555/100: 0.33209999 * 60 is 19.926, and 0.926 of a minute
    // is 5555.99 hundredths. Rounding instead could give 60 seconds, which would have to be
    // carried into the minutes.
    const double degrees = std::abs(angle);
    const double minutes = (degrees - std::floor(degrees)) * cMinutesPerDegree;
    const double hundredths = (minutes - std::floor(minutes)) * cSecondsPerMinute * cHundredths;
    Exiv2::URationalValue dms;
    dms.value_ = {{static_cast<std::uint32_t>(degrees), 1},
                  {static_cast<std::uint32_t>(minutes), 1},
                  {static_cast<std::uint32_t>(hundredths), cHundredths}};
    return dms;
}

void WriteAngle(Exiv2::ExifData& exif, const Axis_t& axis, double degrees) {
    Replace(exif, axis.key, DegreesToDms(degrees));
    // The sign that DegreesToDms drops is kept here. Zero goes to N or E.
    WriteText(exif, axis.hemisphereKey, degrees < 0 ? axis.negative : axis.positive);
}

// Some cameras divide the fields by "/". Throws glo::BadNumberFormat_t.
std::optional<glo::Time_t> StringToDateTime(std::wstring text) {
    const std::size_t blank = text.find(L' ');
    if (blank == text.npos) {
        return std::nullopt;
    }
    // With the blank turned into a colon, one split yields all six fields. A text without a blank
    // was refused above, even if it has six fields.
    text[blank] = L':';
    const std::vector<std::wstring> pieces = glo::StrTokenize(text, L":/");
    if (pieces.size() != cFieldsOfDate) {
        return std::nullopt;
    }
    const auto field = [&](std::size_t index) {
        return glo::StringToNum<unsigned short>(pieces[index], __FILE__, __LINE__);
    };
    std::tm time{};
    // std::tm counts years from 1900 and months from 0, so 2012:05 becomes 112 and 4.
    time.tm_year = field(0) - cFirstYearOfTm;
    time.tm_mon = field(1) - 1;
    time.tm_mday = field(2);
    time.tm_hour = field(3);
    time.tm_min = field(4);
    time.tm_sec = field(5);
    // A negative value lets mktime find out itself whether summer time was in force.
    time.tm_isdst = -1;
    const std::time_t seconds = std::mktime(&time);
    // mktime reports failure as -1, so every time before 1970 is given up with it. A date of
    // zeros, as in a camera whose clock was not set, ends here too.
    return seconds < 0 ? std::nullopt : std::optional(glo::Time_t(seconds));
}

}  // namespace

std::string ReadText(const Exiv2::ExifData& exif, const char* key) {
    const Exiv2::Exifdatum* const datum = Find(exif, key);
    return datum != nullptr ? datum->toString() : std::string();
}

void WriteText(Exiv2::ExifData& exif, const char* key, const std::string& text) {
    Replace(exif, key, Exiv2::AsciiValue(text + '\0'));  // which strict readers count on
}

void Erase(Exiv2::ExifData& exif, const char* key) {
    for (auto datum = exif.begin(); datum != exif.end();) {
        // Goes on after a match, since a file may hold the same key twice. erase() returns the
        // next tag, the old iterator being dead.
        datum = datum->key() == key ? exif.erase(datum) : std::next(datum);
    }
}

std::optional<geo::Position_t> ReadPosition(const Exiv2::ExifData& exif) {
    // Must come first, because ReadAngle takes the tag of the angle for granted.
    if (!HasAngle(exif, cLatitude) || !HasAngle(exif, cLongitude)) {
        return std::nullopt;
    }
    const auto latitude = ReadAngle(exif, cLatitude);
    const auto longitude = ReadAngle(exif, cLongitude);
    return latitude && longitude ? std::optional(geo::Position_t(*latitude, *longitude))
                                 : std::nullopt;
}

void WritePosition(Exiv2::ExifData& exif, const geo::Position_t& position) {
    WriteAngle(exif, cLatitude, position.LatDegrees());
    WriteAngle(exif, cLongitude, position.LonDegrees());
}

std::optional<double> ReadAltitude(const Exiv2::ExifData& exif) {
    const Exiv2::Exifdatum* const altitude = Find(exif, cAltitudeKey);
    const Exiv2::Exifdatum* const reference = Find(exif, cAltitudeReferenceKey);
    if (altitude == nullptr || reference == nullptr || altitude->count() == 0) {
        return std::nullopt;
    }
    // Cut towards zero: 1234/10 is read as 123, and 1234/100 as 12. A denominator of 0 leaves
    // infinity or NaN, which the next check turns away.
    const double metres = std::trunc(Quotient(*altitude, 0));
    if (!std::isfinite(metres)) {
        return std::nullopt;
    }
    const bool isBelow = reference->count() > 0 && Quotient(*reference, 0) == cBelowSeaLevel;
    // Subtracting from 0 avoids a negative zero for a depth of less than a metre.
    return isBelow ? 0 - metres : metres;
}

void WriteAltitude(Exiv2::ExifData& exif, double metres) {
    constexpr double cLargest = std::numeric_limits<std::uint32_t>::max();
    // Limited before the cast, which is undefined for numbers that don't fit. The largest altitude
    // is thus 42949672.95 m. The sign goes into the reference: -12.345 becomes 1234/100 and 1.
    const auto centimetres =
        static_cast<std::uint32_t>(std::min(std::abs(metres) * cHundredths, cLargest));
    Replace(exif, cAltitudeKey, Exiv2::URationalValue(Exiv2::URational(centimetres, cHundredths)));
    const Exiv2::byte reference = metres < 0 ? cBelowSeaLevel : 0;
    // The type is given because DataValue would otherwise store the byte as undefined data.
    Replace(exif, cAltitudeReferenceKey,
            Exiv2::DataValue(&reference, 1, Exiv2::invalidByteOrder, Exiv2::unsignedByte));
}

std::optional<glo::Time_t> ReadTimeTaken(const Exiv2::ExifData& exif) {
    const Exiv2::Exifdatum* const date = Find(exif, cTimeTakenKey);
    // Older versions left out the final zero.
    if (date == nullptr || (date->count() != cDateLength && date->count() != cDateLength - 1)) {
        return std::nullopt;
    }
    // Fields that are no numbers, such as "xx" for the seconds, count as no time rather than as a
    // broken photo.
    try {
        return StringToDateTime(plat::ReadableWide(date->toString()));
    } catch (const glo::BadNumberFormat_t&) {
        return std::nullopt;
    }
}

void UpdateDateTimeModified(Exiv2::ExifData& exif) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char text[cDateLength] = {};
    // The text and its final zero fill the 20 bytes exactly. strftime would write no usable text
    // into fewer.
    std::strftime(text, sizeof text, "%Y:%m:%d %H:%M:%S", &local);
    WriteText(exif, cTimeModifiedKey, text);
}

void UpdateGpsVersion(Exiv2::ExifData& exif) {
    Exiv2::byte version[] = {2, 2, 0, 0};
    const Exiv2::Exifdatum* const stored = Find(exif, cVersionKey);
    if (stored != nullptr && stored->count() == std::ssize(version)) {
        for (long index = 0; index < std::ssize(version); ++index) {
            version[index] = static_cast<Exiv2::byte>(stored->toLong(index));
        }
    }
    // Written even when the number is kept, so that the tag has the type of undefined data in
    // either case.
    Replace(exif, cVersionKey, Exiv2::DataValue(version, std::ssize(version)));
}

}  // namespace xif::impl

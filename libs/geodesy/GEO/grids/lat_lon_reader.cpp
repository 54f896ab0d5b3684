/*
 * Turns typed coordinates into signed degrees by bringing the spellings to one form, in which a
 * letter leads each number. ReadLatLon picks the way: text with letters goes straight to
 * ReadWithCardinals, two plain words are signed degrees, and anything else first gets its letters
 * from WithCardinals. ReadWithCardinals then takes off one coordinate at a time and StrToDeg adds
 * up its degrees, minutes and seconds. Input that does not fit ends in Refuse with the id of a
 * message, and the ranges are checked last, for all the ways alike.
 */
#include "GEO/grids/lat_lon_reader.h"

#include <algorithm>
#include <vector>

#include "GEO/grids/fields.h"
#include "GLO/text.h"

namespace geo::impl {

namespace {

constexpr const wchar_t* cCardinals = L"NSEW";
constexpr const wchar_t* cDigits = L"0123456789";

constexpr const char* cNoLatitude = "IDS_GEO_161";
constexpr const char* cNoLongitude = "IDS_GEO_162";
constexpr const char* cTextLeftOver = "IDS_GEO_163";
constexpr const char* cNoNumber = "IDS_GEO_167";
constexpr const char* cNoCoordinate = "IDS_GEO_186";

// "36.2'" or "36,2". The unit's sign may be there or not.
double ReadNumber(std::wstring word, const std::wstring& unit) {
    const std::size_t sign = word.find_first_of(unit);
    if (sign != word.npos) {
        word.erase(sign, unit.size());
    }
    std::replace(word.begin(), word.end(), L',', L'.');
    // Without a point this is the end of the word, so that the checks below ask for digits
    // throughout.
    const std::size_t point = std::min(word.find(L'.'), word.size());
    // Digits with at most one point among them: "5." and ".5" pass, while ".", "1.2.3", "1e5" and
    // "-5" do not. A minus sign must therefore be taken off before.
    const bool isNumber = word.find_first_not_of(cDigits) >= point &&
                          word.find_first_not_of(cDigits, point + 1) == word.npos &&
                          word.find_first_of(cDigits) != word.npos;
    if (!isNumber) {
        Refuse(cNoNumber);
    }
    return Fields_t(word).Number(cNoNumber);
}

const std::wstring& DegreeSign() {
    static const auto& sign =
        *new std::wstring(win::ResourceString(L"geo", L"IDS_GEO_DEGREE", __FILE__, __LINE__));
    return sign;
}

// "47", "47 36.2" or "47 36 12": degrees, minutes and seconds, of which the last may have decimals.
double StrToDeg(const std::wstring& text) {
    // In the order in which the words are expected; each word may carry only the sign of its own
    // place.
    const std::wstring units[] = {DegreeSign(), L"'", L"\""};
    double degrees = 0;
    double unit = 1;
    bool isLast = false;
    Fields_t words(text);
    if (words.Peek() == L'\0') {
        Refuse("IDS_GEO_166");
    }
    for (const std::wstring& sign : units) {
        // Nothing may follow a number with decimals: in "47.5 30" the 30 is not taken, and is
        // refused below as left over.
        const std::wstring word = isLast ? std::wstring() : words.WordOrNone();
        if (word.empty()) {
            break;
        }
        // The divisor goes 1, 60, 3600, so "47 36 12" is 47 + 36/60 + 12/3600 = 47.60333, the same
        // as "47 36.2".
        degrees += ReadNumber(word, sign) / unit;
        unit *= 60;
        isLast = word.find_first_of(L".,") != word.npos;
    }
    if (!words.WordOrNone().empty()) {
        Refuse(cTextLeftOver);
    }
    return degrees;
}

double ReadSigned(const std::wstring& word) {
    const bool isNegative = word.starts_with(L'-');
    const double degrees = ReadNumber(word.substr(isNegative ? 1 : 0), DegreeSign());
    return isNegative ? -degrees : degrees;
}

// Replaces the minus sign by a letter, or puts one before the number.
void SignToCardinal(std::wstring& word, wchar_t positive, wchar_t negative) {
    if (word.starts_with(L'-')) {
        word.front() = negative;
    } else {
        word.insert(0, 1, positive);
    }
}

// "12 30 -45 15" becomes "N12 30 W45 15": the second half is the longitude.
std::wstring WithCardinals(std::vector<std::wstring> words) {
    // The empty text goes on to ReadWithCardinals, which refuses it for having no letter in front.
    if (words.empty()) {
        return {};
    }
    SignToCardinal(words.front(), L'N', L'S');
    // Of four words the third begins the longitude, and of three the second: "12 30 45" is N12 E30
    // 45. A single word gets both letters, and is refused because no number stands between them.
    SignToCardinal(words[words.size() / 2], L'E', L'W');
    std::wstring text;
    for (const std::wstring& word : words) {
        text += (text.empty() ? L"" : L" ") + word;
    }
    return text;
}

// "12 30.5N 45 10.2E" becomes "N12 30.5 E 45 10.2".
std::wstring TrailingToLeadingCardinals(const std::wstring& text) {
    const std::size_t first = text.find_first_of(cCardinals);
    const std::size_t last = text.find_last_of(cCardinals);
    // One letter alone, or none, cannot mark two coordinates. The text stays as it is, and the
    // caller refuses it if no letter leads it.
    if (first == last) {
        return text;
    }
    return text[first] + text.substr(0, first) + L" " + text[last] +
           text.substr(first + 1, last - first - 1);
}

// The degrees carry the sign, negative for south and west.
struct Coordinate_t {
    bool isLatitude;
    double degrees;
};

// Takes a letter and its number off the text, so that the next letter leads it.
Coordinate_t ExtractLatOrLon(std::wstring& text) {
    const wchar_t letter = text.empty() ? L'\0' : text.front();
    // The search starts behind the letter in front and stops at the next one: "N12 30 W45 15"
    // gives 12.5 and leaves "W45 15", which then gives -45.25.
    const std::size_t end = std::min(text.find_first_of(cCardinals, 1), text.size());
    const Coordinate_t coordinate{letter == L'N' || letter == L'S',
                                  StrToDeg(text.substr(1, end - 1))};
    text.erase(0, end);
    return {coordinate.isLatitude,
            letter == L'S' || letter == L'W' ? -coordinate.degrees : coordinate.degrees};
}

FloatPosition_t ReadWithCardinals(std::wstring text) {
    if (text.find_first_of(cCardinals) != 0) {
        text = TrailingToLeadingCardinals(text);
    }
    if (text.find_first_of(cCardinals) != 0) {
        Refuse(cNoCoordinate);
    }
    const Coordinate_t first = ExtractLatOrLon(text);
    // Serves both when the text ends after one coordinate and when the second is of the same kind
    // as the first.
    const char* const otherIsMissing = first.isLatitude ? cNoLongitude : cNoLatitude;
    if (text.empty()) {
        Refuse(otherIsMissing);
    }
    const Coordinate_t second = ExtractLatOrLon(text);
    if (!text.empty()) {
        Refuse(cTextLeftOver);
    }
    if (second.isLatitude == first.isLatitude) {
        Refuse(otherIsMissing);
    }
    // Either may come first in the text; the result has the latitude first.
    return first.isLatitude ? FloatPosition_t{first.degrees, second.degrees}
                            : FloatPosition_t{second.degrees, first.degrees};
}

}  // namespace

FloatPosition_t ReadLatLon(const std::wstring& text) {
    const std::wstring trimmed = glo::TrimWhiteSpace(text);
    const bool hasCardinals = trimmed.find_first_of(cCardinals) != trimmed.npos;
    const std::vector<std::wstring> words = glo::StrTokenize(trimmed, L" ");
    FloatPosition_t place;
    if (hasCardinals) {
        place = ReadWithCardinals(trimmed);
    } else if (words.size() == 2) {
        // Decimal degrees only, such as "47.6 -122.3". Minutes need more words, or letters.
        place = {ReadSigned(words[0]), ReadSigned(words[1])};
    } else {
        place = ReadWithCardinals(WithCardinals(words));
    }
    // The limits themselves are allowed. The place is still in degrees here, and LatLon_t::Read
    // turns it into radians.
    if (place.longitude < -180 || place.longitude > 180) {
        Refuse("IDS_GEO_164");
    }
    if (place.latitude < -90 || place.latitude > 90) {
        Refuse("IDS_GEO_165");
    }
    return place;
}

}  // namespace geo::impl

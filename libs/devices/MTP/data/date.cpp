/*
 * Converts between times and their text in the device's data. Reading takes each field from the
 * place that a pattern gives it, then subtracts the zone to reach UTC.
 */
#include "MTP/data/date.h"

#include <cwchar>
#include <string_view>

namespace mtp {

namespace {

constexpr std::wstring_view cDate = L"YYYYMMDDThhmmss";
constexpr std::wstring_view cZone = L"+hhmm";
constexpr int cFirstYear = 1900;  // of std::tm

// The number that stands where the form has that field.
int Field(const std::wstring& text, std::wstring_view form, std::wstring_view field) {
    // The index in the form is the index in the text: "hh" stands at 9 in cDate. Case keeps the
    // month "MM" apart from the minutes "mm".
    const std::wstring digits = text.substr(form.find(field), field.size());
    return static_cast<int>(std::wcstol(digits.c_str(), nullptr, 10));
}

int MinutesAheadOfUtc(const std::wstring& date) {
    constexpr int cMinutesPerHour = 60;
    // Starts behind the seconds, so tenths are passed over.
    const std::size_t sign = date.find_first_of(L"+-", cDate.size());
    if (sign == date.npos || date.size() - sign < cZone.size()) {
        return 0;
    }
    const std::wstring zone = date.substr(sign);
    const int minutes = Field(zone, cZone, L"hh") * cMinutesPerHour + Field(zone, cZone, L"mm");
    return zone.front() == L'-' ? -minutes : minutes;
}

}  // namespace

std::wstring MtpDateString(const glo::Time_t& time) {
    std::wstring text = time.StrUtc();
    std::erase_if(text, [](wchar_t character) { return character == L'-' || character == L':'; });
    return text;
}

glo::Optional_t<glo::Time_t> TimeFromMtpDateString(const std::wstring& text) {
    if (text.size() < cDate.size()) {
        return {};
    }
    std::tm utc{};
    utc.tm_year = Field(text, cDate, L"YYYY") - cFirstYear;
    utc.tm_mon = Field(text, cDate, L"MM") - 1;
    utc.tm_mday = Field(text, cDate, L"DD");
    utc.tm_hour = Field(text, cDate, L"hh");
    // May leave the range 0 to 59, as 59 - 120 = -61 for "+0200"; the conversion to Time_t carries
    // it into the hours.
    utc.tm_min = Field(text, cDate, L"mm") - MinutesAheadOfUtc(text);
    utc.tm_sec = Field(text, cDate, L"ss");
    return glo::Time_t(utc);
}

}  // namespace mtp

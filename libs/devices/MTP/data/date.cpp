#include "MTP/data/date.h"

#include <cwchar>

namespace mtp {

namespace {

constexpr std::size_t cShortestDate = std::wstring_view(L"YYYYMMDDThhmmss").size();
constexpr int cFirstYear = 1900;  // of std::tm

int NumberAt(const std::wstring& text, std::size_t start, std::size_t digits) {
    return static_cast<int>(std::wcstol(text.substr(start, digits).c_str(), nullptr, 10));
}

int MinutesAheadOfUtc(const std::wstring& date) {
    const std::size_t sign = date.find_first_of(L"+-", cShortestDate);
    if (sign == date.npos || date.size() - sign < std::wstring_view(L"+hhmm").size()) {
        return 0;
    }
    const int minutes = NumberAt(date, sign + 1, 2) * 60 + NumberAt(date, sign + 3, 2);
    return date[sign] == L'-' ? -minutes : minutes;
}

}  // namespace

std::wstring MtpDateString(const glo::Time_t& time) {
    std::wstring text = time.StrUtc();
    std::erase_if(text, [](wchar_t character) { return character == L'-' || character == L':'; });
    return text;
}

glo::Optional_t<glo::Time_t> TimeFromMtpDateString(const std::wstring& text) {
    if (text.size() < cShortestDate) {
        return {};
    }
    std::tm utc{};
    utc.tm_year = NumberAt(text, 0, 4) - cFirstYear;
    utc.tm_mon = NumberAt(text, 4, 2) - 1;
    utc.tm_mday = NumberAt(text, 6, 2);
    utc.tm_hour = NumberAt(text, 9, 2);
    utc.tm_min = NumberAt(text, 11, 2) - MinutesAheadOfUtc(text);
    utc.tm_sec = NumberAt(text, 13, 2);
    return glo::Time_t(utc);
}

}  // namespace mtp

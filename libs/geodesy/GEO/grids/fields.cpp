/*
 * Takes numbers, letters and words out of one stream, and recognises input that holds more numbers
 * than it should. A successful Next, in the header, records in mTaken the characters it consumed,
 * and WholeDigits counts the digits there. Rest looks at what lies ahead without moving the
 * stream, so the checks for further numbers leave the reading position alone.
 */
#include "GEO/grids/fields.h"

#include <algorithm>
#include <iomanip>

namespace geo::impl {

std::wstring Fixed(double number, int decimals, int width) {
    std::wostringstream text;
    text.imbue(std::locale::classic());
    text << std::fixed << std::setprecision(decimals) << std::setfill(L'0') << std::setw(width)
         << number;
    return text.str();
}

std::wstring Fields_t::WordOrNone() {
    std::wstring word;
    mText >> word;
    return word;
}

wchar_t Fields_t::Peek() {
    mText >> std::ws;
    const auto next = mText.peek();
    return next == std::char_traits<wchar_t>::eof() ? L'\0' : static_cast<wchar_t>(next);
}

double Fields_t::Second() {
    // Counted before the second number is read, because that read replaces mTaken.
    const int digitsOfFirst = WholeDigits();
    const double value = NotNegative("IDS_GEO_152", "IDS_GEO_153");
    // In "448 252 5411 944" both numbers have 3 digits, so the 5411 ahead is refused. With 6 and 7
    // digits the shorter exceeds a group, and an altitude may follow.
    RefuseGroups(std::min(digitsOfFirst, WholeDigits()));
    return value;
}

void Fields_t::RefuseGroups(int digits) const {
    constexpr int cLongestGroup = 4;
    if (digits <= cLongestGroup) {
        RefuseMoreNumbers("IDS_GEO_271");
    }
}

// Two letters in a row begin a remark. A single one may be a unit or a direction.
void Fields_t::RefuseMoreNumbers(const char* tooMany) const {
    wchar_t previous = L'\0';
    for (const wchar_t character : Rest()) {
        if (IsDigit(character)) {
            Refuse(tooMany);
        }
        if (IsLetter(previous) && IsLetter(character)) {
            return;
        }
        previous = character;
    }
}

int Fields_t::WholeDigits() const {
    const auto first = std::ranges::find_if(mTaken, IsDigit);
    return static_cast<int>(std::find_if_not(first, mTaken.end(), IsDigit) - first);
}

std::wstring_view Fields_t::Rest() const {
    const std::wstring_view text = mText.view();
    // The stream still holds the whole text and in_avail counts its unread part, so the rest is
    // the tail of that length.
    return text.substr(text.size() - static_cast<std::size_t>(mText.rdbuf()->in_avail()));
}

double Fields_t::NotNegative(const char* missing, const char* negative) {
    const double value = Number(missing);
    if (value < 0) {
        Refuse(negative);
    }
    return value;
}

}  // namespace geo::impl

/*
 * Implements the string class on top of an ICU string. Constructors and setters turn every input
 * into UTF-16 units in mText, and the searches and edits work on those units. The narrow, 16-bit
 * and 32-bit forms are made on demand in mScratch, which the hand-written buffer uses too, so each
 * such call overwrites what an earlier one returned. Searches by test share two loops, one
 * forwards and one backwards. Formatting prints into a narrow string first and then replaces the
 * text.
 */
#include "WIN/tx_string.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <sstream>

#include "GLO/utf16.h"
#include "WIN/encoding.h"
#include "plat/bundle.h"
#include "plat/utf8.h"

namespace {

icu::UnicodeString FromLatin1(std::string_view text) {
    icu::UnicodeString units;
    for (const char byte : text) {
        // Goes through unsigned char because a signed char would be extended: byte E9 would become
        // FFE9 instead of 00E9.
        units.append(static_cast<char16_t>(static_cast<unsigned char>(byte)));
    }
    return units;
}

// Copies the units into the scratch bytes with one zero unit behind them. The pointer leads into
// the scratch, so it ends with the next assignment to it.
template <typename Unit>
const Unit* Terminated(std::vector<char>& scratch, const std::vector<Unit>& units) {
    scratch.assign((units.size() + 1) * sizeof(Unit), '\0');
    std::memcpy(scratch.data(), units.data(), units.size() * sizeof(Unit));
    return reinterpret_cast<const Unit*>(scratch.data());
}

// Converts unit by unit without joining surrogate pairs, so a character beyond FFFF fills two
// elements even when they are ints.
template <typename Unit>
std::vector<Unit> Units(const icu::UnicodeString& text) {
    return std::vector<Unit>(text.getBuffer(), text.getBuffer() + text.length());
}

// Where a part of that length can begin at the latest, if it ends at `end` or, when that lies
// outside of the whole, at its end. Below 0 when there is no room for it.
int LastPlaceFor(int partLength, int end, int wholeLength) {
    const bool isInside = end >= 0 && end < wholeLength;
    // With 5 units in the whole, a part of 2 that may end at 3 begins at 2 at the latest; with end
    // -1 it may begin at 3.
    return (isInside ? end : wholeLength - 1) + 1 - partLength;
}

// Blanks and a plus sign may stand before the number, and anything behind it.
template <typename Number>
Number LeadingNumber(const icu::UnicodeString& text) {
    std::string narrow;
    text.toUTF8String(narrow);
    const char* const end = narrow.data() + narrow.size();
    // from_chars accepts neither blanks nor a plus sign, so both are skipped here. When there are
    // only blanks, the search gives npos and the minimum turns that into the end.
    const char* first =
        narrow.data() + std::min(narrow.find_first_not_of(" \t\r\n"), narrow.size());
    first += first != end && *first == '+' ? 1 : 0;
    Number number{};
    // Leaves the number at 0 when no digits follow or the value does not fit the type.
    std::from_chars(first, end, number);
    return std::isfinite(static_cast<double>(number)) ? number : 0;  // "Nancy" begins with none
}

std::string Printed(const char* format, va_list arguments) {
    va_list again;
    // The first vsnprintf only measures and uses up its argument list, so the second one needs a
    // copy. A failed measurement is negative and gives an empty text.
    va_copy(again, arguments);
    std::string text(std::max(std::vsnprintf(nullptr, 0, format, arguments), 0), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    return text;
}

}  // namespace

// A zero character gives an empty text, not a text of one zero unit.
TXString::TXString(char character) : TXString(std::string(character == '\0' ? 0 : 1, character)) {}

TXString::TXString(unsigned short unit) {
    if (unit != 0) {
        mText.append(static_cast<char16_t>(unit));
    }
}

TXString::TXString(wchar_t character) : TXString(std::wstring(1, character)) {}

TXString::TXString(const char* text) : mText(FromLatin1(text == nullptr ? "" : text)) {}

// Goes through the C string, so the text ends at the first zero byte.
TXString::TXString(const std::string& text) : TXString(text.c_str()) {}

TXString::TXString(const unsigned short* text) {
    for (; *text != 0; ++text) {
        mText.append(static_cast<char16_t>(*text));
    }
}

TXString::TXString(const wchar_t* text) : mText(glo::Utf16FromWide(text)) {}

TXString::TXString(const std::wstring& text) : TXString(text.c_str()) {}

// Takes zero units within the count as part of the text, unlike the constructor from a pointer,
// which stops at the first. A null pointer or a count below 1 leaves the text empty.
bool TXString::SetFrom(const unsigned short* units, int count) {
    mText.remove();
    for (int i = 0; units != nullptr && i < count; ++i) {
        mText.append(static_cast<char16_t>(units[i]));
    }
    return true;
}

bool TXString::SetFrom(const wchar_t* characters, int count) {
    // The view takes an unsigned length, so a negative count must be caught before it turns into a
    // huge one.
    const bool isEmpty = characters == nullptr || count <= 0;
    mText =
        glo::Utf16FromWide(isEmpty ? std::wstring_view() : std::wstring_view(characters, count));
    return true;
}

bool TXString::SetFrom(long number) {
    return SetFrom(std::to_string(number));
}

bool TXString::SetFrom(double number) {
    std::ostringstream text;
    // A stream starts with the global locale, which may use a decimal comma or group the digits;
    // the classic one writes 0.5 as 0.500000 everywhere.
    text.imbue(std::locale::classic());
    text << std::fixed << number;
    return SetFrom(text.str());
}

std::wstring TXString::GetAsWide() const {
    return glo::WideFromUtf16(mText);
}

std::string TXString::GetAsUtf8() const {
    return plat::ReadableUtf8(GetAsWide());
}

// Gives an empty string when the encoder returns no value for the text.
const char* TXString::GetAsChars() const {
    const std::string text =
        win::EncodedText(GetAsWide(), win::SystemEncoding()).value_or(std::string());
    return Terminated(mScratch, std::vector<char>(text.begin(), text.end()));
}

const unsigned short* TXString::GetAsShorts() const {
    return Terminated(mScratch, Units<unsigned short>(mText));
}

const int* TXString::GetAsInts() const {
    return Terminated(mScratch, Units<int>(mText));
}

// Gives true even when the text holds no number; the result is then 0.
bool TXString::GetAs(long& number) const {
    number = LeadingNumber<long>(mText);
    return true;
}

bool TXString::GetAs(double& number) const {
    number = LeadingNumber<double>(mText);
    return true;
}

// The first position from `start` on at which the test holds.
template <typename Matches>
int TXString::FirstUnit(int start, Matches matches) const {
    // A negative start searches from the beginning, and one behind the end finds nothing.
    for (int i = std::clamp(start, 0, GetLength()); i < GetLength(); ++i) {
        if (matches(i)) {
            return i;
        }
    }
    return -1;
}

// The last such position up to `start`; everywhere when that lies outside the text.
template <typename Matches>
int TXString::LastUnit(int start, Matches matches) const {
    const bool isInside = start >= 0 && start < GetLength();
    for (int i = isInside ? start : GetLength() - 1; i >= 0; --i) {
        if (matches(i)) {
            return i;
        }
    }
    return -1;
}

// ICU cuts the compared range off at the end of the text, so a longer part does not match there.
// An empty part matches at the first position tried.
int TXString::Find(const TXString& text, int start) const {
    return FirstUnit(start,
                     [&](int i) { return mText.compare(i, text.GetLength(), text.mText) == 0; });
}

// The start limits where the match may end, not where it begins: in a/b/c the part b/ is found at
// 2 from start 3, but not from start 2. A negative last place must be answered here, as LastUnit
// would take it for the end of the text.
int TXString::ReverseFind(const TXString& text, int start) const {
    const int last = LastPlaceFor(text.GetLength(), start, GetLength());
    return last < 0 ? -1 : LastUnit(last, [&](int i) {
        return mText.compare(i, text.GetLength(), text.mText) == 0;
    });
}

int TXString::FindNoCase(const TXString& text, int start) const {
    return FirstUnit(start, [&](int i) {
        return mText.caseCompare(i, text.GetLength(), text.mText, U_FOLD_CASE_DEFAULT) == 0;
    });
}

int TXString::ReverseFindNoCase(const TXString& text, int start) const {
    const int last = LastPlaceFor(text.GetLength(), start, GetLength());
    return last < 0 ? -1 : LastUnit(last, [&](int i) {
        return mText.caseCompare(i, text.GetLength(), text.mText, U_FOLD_CASE_DEFAULT) == 0;
    });
}

int TXString::FindOneOf(const TXString& set, int start) const {
    return FirstUnit(start, [&](int i) { return set.Holds(mText[i]); });
}

int TXString::ReverseFindOneOf(const TXString& set, int start) const {
    return LastUnit(start, [&](int i) { return set.Holds(mText[i]); });
}

int TXString::FindOneNotOf(const TXString& set, int start) const {
    return FirstUnit(start, [&](int i) { return !set.Holds(mText[i]); });
}

int TXString::ReverseFindOneNotOf(const TXString& set, int start) const {
    return LastUnit(start, [&](int i) { return !set.Holds(mText[i]); });
}

// ICU limits both values to the text, so a range that reaches outside gives a shorter result.
// Right(10) of abc asks for 10 units from -7 and gets abc.
TXString TXString::Mid(int first, int count) const {
    return TXString(icu::UnicodeString(mText, first, count));
}

// Follows the conventions of ICU's default locale and may change the length, as a sharp s becomes
// SS.
void TXString::MakeUpper() {
    mText.toUpper();
}

void TXString::MakeLower() {
    mText.toLower();
}

void TXString::MakeReverse() {
    const std::vector<char16_t> units = Units<char16_t>(mText);
    mText.remove();
    std::for_each(units.rbegin(), units.rend(), [this](char16_t unit) { mText.append(unit); });
}

int TXString::Replace(const TXString& old, const TXString& replacement) {
    int count = 0;
    const int length = old.GetLength();
    // Goes on behind the inserted text, so replacing a by aa ends although the new text holds a
    // again. An empty old text is refused because Find would match it at each position.
    for (int i = length == 0 ? -1 : Find(old); i >= 0; i = Find(old, i + replacement.GetLength())) {
        mText.replace(i, length, replacement.mText);
        ++count;
    }
    return count;
}

void TXString::TrimLeft(const TXString& set) {
    const int first = FindOneNotOf(set);
    // No unit outside the set means that the whole text goes.
    mText.remove(0, first < 0 ? GetLength() : first);
}

void TXString::TrimRight(const TXString& set) {
    // Keeps everything up to the last unit outside the set: a/b/c// with the set / is cut to 5
    // units. When there is none, -1 becomes 0 and the text is emptied.
    mText.truncate(ReverseFindOneNotOf(set) + 1);
}

void TXString::Trim(const TXString& set) {
    TrimLeft(set);
    TrimRight(set);
}

TXString& TXString::operator+=(const TXString& other) {
    mText += other.mText;
    return *this;
}

// Orders by the values of the units and not by the rules of a language, so Z, 90, comes before a,
// 97. The comparison operators rest on this.
int TXString::Compare(const TXString& other) const {
    return mText.compare(other.mText);
}

int TXString::CompareNoCase(const TXString& other) const {
    return mText.caseCompare(other.mText, U_FOLD_CASE_DEFAULT);
}

bool TXString::LoadString(int number, const plat::Bundle* bundle) {
    const plat::Bundle& source = bundle == nullptr ? plat::Bundle::Main() : *bundle;
    const std::string key = std::to_string(number);
    // Looks only in the first of the preferred localisations; a text missing there gives the
    // number.
    const auto text = source.Text(source.PreferredLocalisations().front(), "Localizable", key);
    return SetFrom(plat::ReadableWide(text.value_or(key)));
}

void TXString::Format(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    FormatV(format, arguments);
    va_end(arguments);
}

// The printed bytes are read as Latin-1, so each byte of a UTF-8 argument becomes a character of
// its own; FormatLoaded is for those.
void TXString::FormatV(const char* format, va_list arguments) {
    SetFrom(Printed(format, arguments).c_str());
}

void TXString::Format(int number, const plat::Bundle* bundle, ...) {
    va_list arguments;
    va_start(arguments, bundle);
    FormatLoaded(number, bundle, arguments);
    va_end(arguments);
}

void TXString::FormatMessage(int number, const plat::Bundle* bundle, ...) {
    va_list arguments;
    va_start(arguments, bundle);
    FormatLoaded(number, bundle, arguments);
    va_end(arguments);
}

// The result is read as UTF-8, like the format: Latin-1 would garble every translation.
void TXString::FormatLoaded(int number, const plat::Bundle* bundle, va_list arguments) {
    // The loaded text is held in this object for a moment and serves as the format. Without one
    // the format is the bare number, and the arguments go unused.
    LoadString(number, bundle);
    SetFrom(plat::ReadableWide(Printed(GetAsUtf8().c_str(), arguments)));
}

char* TXString::GetBufferSetLength(int length) {
    GetAsChars();
    constexpr int cLongestCharacter = 4;
    // Grows the narrow text that GetAsChars has just put there and never shortens it: a length of
    // 10 makes at least 42 bytes.
    mScratch.resize(std::max<std::size_t>(mScratch.size(), length * cLongestCharacter + 2), '\0');
    return mScratch.data();
}

char* TXString::GetBuffer(int minimumLength) {
    return GetBufferSetLength(std::max(minimumLength, GetLength()));
}

// With -1 the text ends at the first zero byte in the buffer. A length within the buffer puts a
// zero there first, and one beyond it is ignored.
void TXString::ReleaseBuffer(int length) {
    if (length >= 0 && static_cast<std::size_t>(length) < mScratch.size()) {
        mScratch[length] = '\0';
    }
    mText = FromLatin1(mScratch.empty() ? "" : mScratch.data());
}

// Another unit size than 1, 2 or 4 leaves the destination untouched.
void TXString::FillBuffer(void* destination, int size, int unitSize) const {
    const void* source = unitSize == 1   ? static_cast<const void*>(GetAsChars())
                         : unitSize == 2 ? static_cast<const void*>(GetAsShorts())
                         : unitSize == 4 ? static_cast<const void*>(GetAsInts())
                                         : nullptr;
    if (source != nullptr && size > 0) {
        // Must follow the conversion above, which sets the size of the scratch. For abc in units
        // of 2 that is 8 bytes, so 6 are available, and a destination of 5 bytes gets 4.
        const int available = static_cast<int>(mScratch.size()) - unitSize;  // no terminator
        std::memcpy(destination, source, std::min(available, size / unitSize * unitSize));
    }
}

void TXString::Debug() const {
    std::printf("TXString Debug CFStringRef = %s \n", GetAsUtf8().c_str());
}

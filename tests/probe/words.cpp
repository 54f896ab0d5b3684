/*
 * Converts between values and the words of command and answer lines. SplitWords cuts a line at
 * blanks and resolves quotes; escapes stay in the words until TextOf resolves them, and TextWord
 * writes them, so a tab or a line break inside a text can't be taken for the end of a field. The
 * parsing functions share one rule: a word must be used up entirely and lie within its range, or
 * WrongArguments_t is thrown.
 */
#include "probe/words.h"

#include <charconv>
#include <cmath>
#include <cstdio>

#include "GEO/box.h"
#include "base/string.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace probe {

namespace {

// The ranges below the blank and from 0x7F to 0x9F.
bool IsControl(wchar_t character) {
    return character < 0x20 || (character >= 0x7F && character < 0xA0);
}

// Half of a UTF-16 pair has no UTF-8 form of its own, so it is written by number.
bool IsSurrogate(wchar_t character) {
    return character >= 0xD800 && character < 0xE000;
}

// Characters that have a letter behind the backslash.
constexpr struct {
    wchar_t character;
    wchar_t letter;
} cEscapes[] = {{L'\\', L'\\'}, {L'\t', L't'}, {L'\n', L'n'}, {L'\r', L'r'}};

std::string EscapedCharacter(wchar_t character) {
    for (const auto& escape : cEscapes) {
        if (escape.character == character) {
            return {'\\', static_cast<char>(escape.letter)};
        }
    }
    if (IsControl(character) || IsSurrogate(character)) {
        char text[16];
        std::snprintf(text, sizeof text, "\\u{%x}", static_cast<unsigned>(character));
        return text;
    }
    return plat::ReadableUtf8({&character, 1});
}

// Takes the escape off the front of the text, and gives what it stands for.
std::wstring TakeEscape(std::wstring_view& text) {
    // A backslash at the very end yields a zero, which matches no letter and so is refused below.
    const wchar_t letter = text.size() > 1 ? text[1] : L'\0';
    if (letter == L'u') {
        const std::size_t end = text.find(L'}');
        if (text.substr(2, 1) != L"{" || end == text.npos) {
            throw WrongArguments_t();
        }
        const std::string digits = plat::ReadableUtf8(text.substr(3, end - 3));
        text.remove_prefix(end + 1);
        return {static_cast<wchar_t>(UnsignedOf(digits, 0x10FFFF, 16))};
    }
    text.remove_prefix(std::min<std::size_t>(text.size(), 2));
    // Stands for nothing at all, so that an empty text can still be written as a visible word.
    if (letter == L'e') {
        return {};
    }
    for (const auto& escape : cEscapes) {
        if (escape.letter == letter) {
            return {escape.character};
        }
    }
    throw WrongArguments_t();
}

constexpr std::string_view cBlanks = " \t\r";

void SkipBlanks(std::string_view& line) {
    // On a line of blanks the search gives npos, and the minimum turns that into the whole length.
    line.remove_prefix(std::min(line.find_first_not_of(cBlanks), line.size()));
}

// Takes the word off the front of the line, without its quotes.
std::string TakeWord(std::string_view& line) {
    std::string word;
    // Quotes may open and close within a word: a'b c'd is the one word "ab cd". Inside one kind of
    // quote the other is an ordinary character, and backslashes are passed on untouched.
    while (!line.empty() && cBlanks.find(line.front()) == cBlanks.npos) {
        const char next = line.front();
        line.remove_prefix(1);
        if (next != '\'' && next != '"') {
            word += next;
            continue;
        }
        const std::size_t end = line.find(next);
        if (end == line.npos) {
            throw WrongArguments_t();
        }
        word += line.substr(0, end);
        line.remove_prefix(end + 1);
    }
    return word;
}

// The shortest digits that read back as the same number, whatever the locale.
template <typename Number>
std::string Shortest(Number number) {
    char text[64];
    const auto end = std::to_chars(text, text + sizeof text, number);
    return std::string(text, end.ptr);
}

// The extra argument is the base for whole numbers. from_chars skips no blanks and takes no plus
// sign, so " 5" and "+5" fail, and so does "12a", because the end is not reached.
template <typename Number, typename... Form>
Number ParsedNumber(const std::string& word, Form... form) {
    Number number{};
    const auto end = std::from_chars(word.data(), word.data() + word.size(), number, form...);
    if (end.ec != std::errc() || end.ptr != word.data() + word.size()) {
        throw WrongArguments_t();
    }
    return number;
}

template <typename Number>
std::string RealWord(Number number) {
    // to_chars may put a sign before nan; this makes the answer the same for either.
    return std::isnan(number) ? "nan" : Shortest(number);
}

}  // namespace

std::vector<std::string> SplitWords(std::string_view line) {
    std::vector<std::string> words;
    // Blanks are skipped before each test for the end, so trailing ones add no empty word. A pair
    // of quotes with nothing inside does add one.
    for (SkipBlanks(line); !line.empty(); SkipBlanks(line)) {
        words.push_back(TakeWord(line));
    }
    return words;
}

std::vector<std::string> PartsOf(const std::string& word, char separator) {
    // Starts with one part, so the result is not empty even for an empty word, and "a::b" gives
    // three parts, the middle one empty.
    std::vector<std::string> parts(1);
    for (const char character : word) {
        if (character == separator) {
            parts.emplace_back();
        } else {
            parts.back() += character;
        }
    }
    return parts;
}

void RequireArguments(bool condition) {
    if (!condition) {
        throw WrongArguments_t();
    }
}

std::string TextWord(std::wstring_view text) {
    std::string word;
    for (const wchar_t character : text) {
        word += EscapedCharacter(character);
    }
    return word.empty() ? "\\e" : word;
}

std::string TextWord(std::string_view utf8) {
    return TextWord(plat::ReadableWide(utf8));
}

std::wstring TextOf(const std::string& word) {
    std::wstring wide;
    if (!plat::WideFromUtf8(word, wide)) {
        throw WrongArguments_t();
    }
    std::wstring text;
    // `rest` is a view into `wide`, and TakeEscape shortens it by the escape it has read.
    for (std::wstring_view rest = wide; !rest.empty();) {
        if (rest.starts_with(L'\\')) {
            text += TakeEscape(rest);
        } else {
            text += rest.front();
            rest.remove_prefix(1);
        }
    }
    return text;
}

std::string NarrowTextOf(const std::string& word) {
    return plat::ReadableUtf8(TextOf(word));
}

std::string BytesWord(const void* bytes, std::size_t size) {
    constexpr char cDigits[] = "0123456789abcdef";
    std::string word;
    for (std::size_t i = 0; i < size; ++i) {
        const auto byte = static_cast<const std::uint8_t*>(bytes)[i];
        word += cDigits[byte >> 4];
        word += cDigits[byte & 15];
    }
    return word.empty() ? "\\e" : word;
}

// Three forms: "=" is followed by text, "@" by the path of a file, and anything else is
// hexadecimal digits.
Bytes_t BytesOf(const std::string& word) {
    if (word.starts_with('=')) {
        const std::string text = NarrowTextOf(word.substr(1));
        return Bytes_t(text.begin(), text.end());
    }
    if (word.starts_with('@')) {
        std::string content;
        if (const auto error = plat::fs::ReadFile(NarrowTextOf(word.substr(1)), content)) {
            throw std::system_error(error, word.substr(1));
        }
        return Bytes_t(content.begin(), content.end());
    }
    std::string digits = word == "\\e" ? "" : word;
    // Blanks may group the digits: "01 ff" is the two bytes 1 and 255.
    std::erase(digits, ' ');
    if (digits.size() % 2 != 0) {
        throw WrongArguments_t();
    }
    Bytes_t bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2) {
        bytes.push_back(static_cast<std::uint8_t>(UnsignedOf(digits.substr(i, 2), 0xFF, 16)));
    }
    return bytes;
}

bool TruthOf(const std::string& word) {
    if (word != "true" && word != "false") {
        throw WrongArguments_t();
    }
    return word == "true";
}

std::string NumberWord(double number) {
    return RealWord(number);
}

std::string NumberWord(float number) {
    return RealWord(number);
}

std::string NumberWord(std::int64_t number) {
    return Shortest(number);
}

std::string NumberWord(std::uint64_t number) {
    return Shortest(number);
}

// `digits` is the least width, filled up with zeros; 0x1F with 4 becomes "001f". It may be 8 at
// most, as the buffer has room for that and the final zero.
std::string HexWord(std::uint32_t number, int digits) {
    char text[9];
    std::snprintf(text, sizeof text, "%0*x", digits, number);
    return text;
}

double RealOf(const std::string& word) {
    return ParsedNumber<double>(word);
}

// Both bounds belong to the range.
std::int64_t SignedOf(const std::string& word, std::int64_t lowest, std::int64_t highest) {
    const auto number = ParsedNumber<std::int64_t>(word, 10);
    if (number < lowest || number > highest) {
        throw WrongArguments_t();
    }
    return number;
}

std::uint64_t UnsignedOf(const std::string& word, std::uint64_t highest, int base) {
    const auto number = ParsedNumber<std::uint64_t>(word, base);
    if (number > highest) {
        throw WrongArguments_t();
    }
    return number;
}

// Joins the flags that are set in the order of the table, as in "end+fail".
std::string StateWord(const bin::ios& stream) {
    constexpr std::pair<bin::ios::iostate, const char*> cFlags[] = {
        {bin::ios::eofbit, "end"}, {bin::ios::failbit, "fail"}, {bin::ios::badbit, "bad"}};
    std::string word;
    for (const auto& [flag, name] : cFlags) {
        if ((stream.rdstate() & flag) != 0) {
            word += (word.empty() ? "" : "+") + std::string(name);
        }
    }
    return word.empty() ? "good" : word;
}

std::string TimeWord(const glo::Time_t& time) {
    return plat::ReadableUtf8(time.StrUtc());
}

glo::Time_t TimeOf(const std::string& word) {
    if (word.find('T') == word.npos) {
        return glo::Time_t(NumberOf<long>(word));
    }
    unsigned year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    int length = 0;
    // %n notes how far the scan came and is not among the 6 results. It is reached only past the
    // Z, so without one `length` stays 0, and text behind the Z makes the word longer than
    // `length`.
    if (std::sscanf(word.c_str(), "%4u-%2u-%2uT%2u:%2u:%2uZ%n", &year, &month, &day, &hour, &minute,
                    &second, &length) != 6 ||
        static_cast<std::size_t>(length) != word.size()) {
        throw WrongArguments_t();
    }
    const auto field = [](unsigned value) { return static_cast<unsigned short>(value); };
    return glo::Time_t(field(year), field(month), field(day), field(hour), field(minute),
                       field(second));
}

std::vector<double> RealsOf(const std::string& word, std::size_t count) {
    std::vector<double> numbers;
    SetFromWord(word, numbers);
    if (numbers.size() != count) {
        throw WrongArguments_t();
    }
    return numbers;
}

geo::Position_t PositionOf(const std::string& word) {
    const std::vector<double> coordinates = RealsOf(word, 2);
    return geo::Position_t::FromDegrees(coordinates[0], coordinates[1]);
}

std::string PositionWord(const geo::Position_t& position) {
    char word[32];
    // printf takes the decimal sign from LC_NUMERIC, which StartQt therefore sets back to "C". The
    // longest pair of degrees, -90 and -180, takes 26 characters.
    std::snprintf(word, sizeof word, "%.8f,%.8f", position.LatDegrees(), position.LonDegrees());
    return word;
}

geo::Box_t BoxOf(const std::string& word) {
    if (word == "empty") {
        return {};
    }
    // The north-east corner comes first, the same order in which BoxWord writes them.
    const std::vector<double> edges = RealsOf(word, 4);
    return {geo::Position_t::FromDegrees(edges[0], edges[1]),
            geo::Position_t::FromDegrees(edges[2], edges[3])};
}

std::string BoxWord(const geo::Box_t& box) {
    return box.empty() ? "empty" : PositionWord(box.NE()) + "," + PositionWord(box.SW());
}

std::pair<std::string, std::string> TypeAndValue(const std::string& word) {
    const auto colon = word.find(':');
    if (colon == word.npos) {
        throw WrongArguments_t();
    }
    // Cut at the first colon only, so the value may hold more: "a:b:c" gives "a" and "b:c".
    return {word.substr(0, colon), word.substr(colon + 1)};
}

}  // namespace probe

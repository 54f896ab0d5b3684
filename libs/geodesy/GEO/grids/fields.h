#pragma once

#include <sstream>
#include <string>
#include <string_view>

#include "GEO/grid.h"
#include "WIN/resource.h"

// What grids share that read texts field by field.
namespace geo::impl {

// Throws base::except::InvalidUserInput_t with a text of the table "geo".
template <typename... Values>
[[noreturn]] void Refuse(const base::string::TextKey_t& key, const Values&... values) {
    throw base::except::InvalidUserInput_t(base::string::TextTable_t("geo")(key, values...),
                                           key.place.file_name(),
                                           static_cast<unsigned short>(key.place.line()));
}

// A number with so many decimals, and zeros before it until it is as wide as asked.
std::wstring Fixed(double number, int decimals, int width = 0);

constexpr bool IsDigit(wchar_t character) {
    return character >= L'0' && character <= L'9';
}
constexpr bool IsLetter(wchar_t character) {
    return (character >= L'A' && character <= L'Z') || (character >= L'a' && character <= L'z');
}

// Takes the fields of a text one after another; blanks separate them. Each takes the key of the
// text that the user sees when there is no such field.
class Fields_t {
public:
    explicit Fields_t(const std::wstring& text) : mText(text) {
        mText.imbue(std::locale::classic());
    }

    int Integer(const char* missing) { return Next<int>(missing); }
    double Number(const char* missing) { return Next<double>(missing); }
    wchar_t Letter(const char* missing) { return Next<wchar_t>(missing); }
    std::wstring Word(const char* missing) { return Next<std::wstring>(missing); }
    std::wstring WordOrNone();
    // The next character without taking it; 0 at the end.
    wchar_t Peek();

    // The coordinates, as a rule easting and northing, one right behind the other. They cannot be
    // negative.
    double First() { return NotNegative("IDS_GEO_150", "IDS_GEO_151"); }
    double Second();

    // To be called behind the second coordinate, with the number of digits of the shorter one.
    // Refuses those written in groups, as in "448 252 5411 944", of which only the first were
    // taken. An altitude may follow, but not when a coordinate is as short as a group.
    void RefuseGroups(int digits) const;
    // Refuses further numbers. A remark may follow all the same, such as "WGS 84".
    void RefuseMoreNumbers(const char* tooMany) const;

    // How the last field was written, and how many digits it has up to a decimal point.
    std::wstring_view Taken() const { return mTaken; }
    int WholeDigits() const;

private:
    template <typename Value>
    Value Next(const char* missing) {
        const std::wstring_view rest = Rest();
        Value value;
        if (!(mText >> value)) {
            Refuse(missing);
        }
        mTaken = rest.substr(0, rest.size() - Rest().size());
        return value;
    }
    std::wstring_view Rest() const;
    double NotNegative(const char* missing, const char* negative);

    std::wistringstream mText;
    std::wstring_view mTaken;
};

}  // namespace geo::impl

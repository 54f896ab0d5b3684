#pragma once

#include <sstream>
#include <string>

#include "GEO/grid.h"
#include "WIN/resource.h"

// What grids share that read texts field by field.
namespace geo::impl {

// Throws base::except::InvalidUserInput_t with a text of the table "geo".
template <typename... Values>
[[noreturn]] void Refuse(const wchar_t* key, const Values&... values) {
    throw base::except::InvalidUserInput_t(
        win::ResourceString(L"geo", key, __FILE__, __LINE__, values...), __FILE__, __LINE__);
}

// A number with so many decimals, and zeros before it until it is as wide as asked.
std::wstring Fixed(double number, int decimals, int width = 0);

// Takes the fields of a text one after another; blanks separate them. Each takes the key of the
// text that the user sees when there is no such field.
class Fields_t {
public:
    explicit Fields_t(const std::wstring& text) : mText(text) {
        mText.imbue(std::locale::classic());
    }

    int Integer(const wchar_t* missing) { return Next<int>(missing); }
    double Number(const wchar_t* missing) { return Next<double>(missing); }
    wchar_t Letter(const wchar_t* missing) { return Next<wchar_t>(missing); }
    std::wstring Word(const wchar_t* missing) { return Next<std::wstring>(missing); }
    std::wstring WordOrNone();
    // The next character without taking it; 0 at the end.
    wchar_t Peek();

    // The coordinates, as a rule easting and northing. They cannot be negative.
    double First() { return NotNegative(L"IDS_GEO_150", L"IDS_GEO_151"); }
    double Second() { return NotNegative(L"IDS_GEO_152", L"IDS_GEO_153"); }

private:
    template <typename Value>
    Value Next(const wchar_t* missing) {
        Value value;
        if (!(mText >> value)) {
            Refuse(missing);
        }
        return value;
    }
    double NotNegative(const wchar_t* missing, const wchar_t* negative);

    std::wistringstream mText;
};

}  // namespace geo::impl

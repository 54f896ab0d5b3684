#pragma once

#include <sstream>
#include <string>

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

    // The coordinates, as a rule easting and northing. They cannot be negative.
    double First() { return NotNegative("IDS_GEO_150", "IDS_GEO_151"); }
    double Second() { return NotNegative("IDS_GEO_152", "IDS_GEO_153"); }

private:
    template <typename Value>
    Value Next(const char* missing) {
        Value value;
        if (!(mText >> value)) {
            Refuse(missing);
        }
        return value;
    }
    double NotNegative(const char* missing, const char* negative);

    std::wistringstream mText;
};

}  // namespace geo::impl

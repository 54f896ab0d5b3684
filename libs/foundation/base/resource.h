#pragma once

#include <source_location>
#include <sstream>
#include <string>
#include <vector>

#include "base/string.h"

// Texts for the user, from the table of a library ("geo") and by a key ("IDS_GEO_3").
//
// A text that is missing in the user's language is shown in English, and one that is missing there
// too as its key. Each miss is logged once for each place that asks. May be used from any
// thread. New code asks a TextTable_t, which finds out the place by itself.
namespace base::string {

std::wstring GetWResource(const std::string& table, const std::string& key, const char* sourceFile,
                          unsigned short line);
std::string GetNResource(const std::string& table, const std::string& key, const char* sourceFile,
                         unsigned short line);

// Appends values as texts, numbers in plain decimal.
template <typename... Values>
void GetStrings(std::vector<std::wstring>& texts, const Values&... values) {
    (texts.push_back((std::wostringstream() << values).str()), ...);
}

// The text with the values in its places "{0}", "{1}" ...
template <typename... Values>
std::wstring Resource(const std::string& table, const std::string& key, const char* sourceFile,
                      unsigned short line, const Values&... values) {
    std::wstring text = GetWResource(table, key, sourceFile, line);
    if constexpr (sizeof...(values) > 0) {
        std::vector<std::wstring> replacements;
        GetStrings(replacements, values...);
        Replace(text, replacements, sourceFile, line);
    }
    return text;
}

template <typename... Values>
std::wstring Resource(const std::wstring& table, const std::wstring& key, const char* sourceFile,
                      unsigned short line, const Values&... values) {
    return Resource(WStrToStr(table), WStrToStr(key), sourceFile, line, values...);
}

// A key, and the place in the source where it was given.
struct TextKey_t {
    TextKey_t(const char* key, std::source_location caller = std::source_location::current())
        : name(key), place(caller) {}
    TextKey_t(const std::string& key, std::source_location caller = std::source_location::current())
        : name(key), place(caller) {}

    std::string name;
    std::source_location place;
};

// The table of one library, called like a function:
//
//     inline constexpr base::string::TextTable_t Text("dxh");
//     ... Text("IDS_DXH_48", deviceName) ...
class TextTable_t {
public:
    explicit constexpr TextTable_t(const char* table) : mTable(table) {}

    template <typename... Values>
    std::wstring operator()(const TextKey_t& key, const Values&... values) const {
        return Resource(mTable, key.name, key.place.file_name(),
                        static_cast<unsigned short>(key.place.line()), values...);
    }

private:
    const char* mTable;
};

}  // namespace base::string

namespace base::system {

// The language that the program speaks, as web services name it ("de", "pt-PT", "zh-Hans"); "en"
// for one that they do not know.
std::wstring AppWinDotNetLangID();

// The user's country ("AT"), "" when the user's settings name none.
std::wstring ISO3166CountryCode();

}  // namespace base::system

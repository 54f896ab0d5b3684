#pragma once

#include <sstream>
#include <string>
#include <vector>

#include "base/string.h"

// Texts for the user, from the table of a library ("geo") and by a key ("IDS_GEO_3").
//
// A text that is missing in the user's language is shown in English, and one that is missing there
// too as its key. Each miss is logged once for each place that asks: callers pass __FILE__ and
// __LINE__. May be used from any thread.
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

}  // namespace base::string

namespace base::system {

// The language that the program speaks, as web services name it ("de", "pt-PT", "zh-Hans"); "en"
// for one that they do not know.
std::wstring AppWinDotNetLangID();

// The user's country ("AT"), "" when the user's settings name none.
std::wstring ISO3166CountryCode();

}  // namespace base::system

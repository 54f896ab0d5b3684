#pragma once

#include <string>
#include <vector>

#include "base/resource.h"

namespace win {

// A text for the user with the values in its places "{0}", "{1}" ...; base/resource.h tells what
// happens when it is missing.
template <typename... Values>
std::wstring ResourceString(const std::wstring& table, const std::wstring& key,
                            const char* sourceFile, unsigned short line, const Values&... values) {
    return base::string::Resource(table, key, sourceFile, line, values...);
}

// A text that is looked up once and filled again and again.
class WResourceString_t {
public:
    WResourceString_t(const std::wstring& table, const std::wstring& key, const char* sourceFile,
                      unsigned short line)
        : mText(ResourceString(table, key, sourceFile, line)) {}

    const std::wstring& Str() const { return mText; }

    // A copy with the values in its places.
    std::wstring Replace(const std::vector<std::wstring>& values, const char* sourceFile,
                         unsigned short line) const;
    std::wstring Replace(const std::wstring& value, const char* sourceFile,
                         unsigned short line) const;

private:
    std::wstring mText;
};

// The content of a file that belongs to the program (UTF-8), "" when it is no UTF-8. Schemas and
// style sheets (.xsd, .xsl) are found by their last name alone, wherever the given one points.
// Throws fil::FileNotFound_t.
std::string LoadCustomResource(const std::wstring& name);

}  // namespace win

#pragma once

#include <string_view>

namespace plat {

// What stands for a character in the text of XML and HTML, such as "&lt;". Empty for one that
// stands for itself. Some have to be written so only in attributes, between double quotes: a parser
// would change the white space there.
constexpr std::string_view MarkupFor(char32_t letter, bool isInAttribute = false) {
    switch (letter) {
        case U'&':
            return "&amp;";
        case U'<':
            return "&lt;";
        case U'>':
            return "&gt;";
        case U'\r':
            return "&#13;";
        case U'"':
            return isInAttribute ? "&quot;" : "";
        case U'\n':
            return isInAttribute ? "&#10;" : "";
        case U'\t':
            return isInAttribute ? "&#9;" : "";
        default:
            return {};
    }
}

}  // namespace plat

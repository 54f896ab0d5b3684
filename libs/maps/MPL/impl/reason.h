#pragma once

#include <locale>
#include <sstream>
#include <string>

namespace mpl::impl {

// The pieces of an error's reason, one after the other. Numbers look alike in every locale.
template <typename... Pieces>
std::wstring Reason(const Pieces&... pieces) {
    std::wostringstream text;
    text.imbue(std::locale::classic());
    (text << ... << pieces);
    return text.str();
}

}  // namespace mpl::impl

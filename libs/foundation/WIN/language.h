#pragma once

#include <string>
#include <vector>

#include "base/resource.h"

// The language that the program speaks to the user, by the names that devices, maps and web
// services know it by. It is the best of the program's localisations for this user; one that a
// service does not know counts as English. Another choice of the user takes effect at the next
// start.
namespace win {

unsigned short WindowsCodePage();  // 1252 for German
std::wstring AppWinLangID();       // "deu"
using base::system::AppWinDotNetLangID;
std::wstring AppISOLangID();  // "de", "nb"

// 1031 for German. When Windows has no number for the best localisation, that of the next one.
unsigned short AppLanguageId();

// What the user would like to read, most wanted first ("de-AT", "en"), whether the program speaks
// it or not.
std::vector<std::wstring> PreferredISOLangIDs();

// Names the pages of the maker's support web site for this user: "de-AT".
std::wstring BrelkoSupportLanguageCode();

// The code page of the program's own texts: UTF-16.
constexpr unsigned int AppCodePage() {
    return 1200;
}

}  // namespace win

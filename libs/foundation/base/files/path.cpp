/*
 * Takes paths apart and puts them together as text alone, without asking the file system whether
 * anything exists. PathComponents_t does the splitting that the other functions and the file
 * search build on. The rest makes names fit for use: for system calls, as a single component, with
 * forward slashes, with a copy number, or relative to a folder.
 */
#include "base/files/path.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <string_view>

#include "GLO/uri.h"
#include "base/string.h"
#include "plat/percent.h"
#include "plat/utf8.h"

namespace base::file {

namespace {

constexpr std::wstring_view cFileNameAppendPre = L" (";
constexpr std::wstring_view cFileNameAppendPost = L")";

std::wstring FileNameAppendString(std::uint64_t number) {
    return std::wstring(cFileNameAppendPre) + std::to_wstring(number) +
           std::wstring(cFileNameAppendPost);
}

// Reads the number that an earlier copy has at its end, behind a blank of any kind, and takes it
// away. 0 when there is none; one beyond 64 bits is part of the name.
std::uint64_t TakeCopyNumber(std::wstring& base) {
    if (!base.ends_with(cFileNameAppendPost)) {
        return 0;
    }
    // In "a (2)" the search back from the "2" stops at "(", so start is 3, the digits are "2" and
    // "a" is left. For ")" alone, size() - 2 wraps to a huge number and the search begins at the
    // last character; start is then 1 and the next test ends it.
    const std::size_t start = base.find_last_not_of(L"0123456789", base.size() - 2) + 1;
    if (start < 2 || base[start - 1] != L'(' ||
        std::wstring_view(L" \t\n\v\f\r").find(base[start - 2]) == std::wstring_view::npos) {
        return 0;
    }
    const std::string digits(base.begin() + start, base.end() - 1);
    std::uint64_t number = 0;
    // from_chars leaves the number at 0 when there are no digits or too many for 64 bits. "a ()"
    // and "a (0)" therefore keep their ends as part of the name.
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (number != 0) {
        base.resize(start - 2);
    }
    return number;
}

void ReplaceAll(std::wstring& text, std::wstring_view search, std::wstring_view replacement) {
    // Searches again from the same place, since a replacement can form a new match: "a///b"
    // becomes "a//b" and then "a/b". This ends only because the replacement is shorter than what
    // it replaces.
    for (auto at = text.find(search); at != text.npos; at = text.find(search, at)) {
        text.replace(at, search.size(), replacement);
    }
}

std::optional<std::wstring> PathOfFileUrl(const std::wstring& url) {
    if (url.starts_with(L"/")) {
        return url;
    }
    return url.starts_with(L"file://") ? std::optional(glo::DecodeUri(url)) : std::nullopt;
}

}  // namespace

PathComponents_t::PathComponents_t(const std::wstring& path) {
    const std::size_t nameStart = path.rfind(L'/') + 1;  // 0 without a "/"
    directory = path.substr(0, nameStart);
    base = path.substr(nameStart);
    // Looks for the dot in the name alone, so dots in folder names do not count. "/maps/a.tar.gz"
    // gives "/maps/", "a.tar" and ".gz"; ".hidden" is all extension with an empty base.
    if (const std::size_t dot = base.rfind(L'.'); dot != base.npos) {
        extension = base.substr(dot);
        base.resize(dot);
    }
}

std::wstring PathComponents_t::Full() const {
    return drive + directory + base + extension;
}

bool PathComponents_t::IsAbsolute() const {
    return directory.starts_with(L"/");
}

std::wstring PathComponents_t::BaseExtension() const {
    return base + extension;
}

std::wstring PathComponents_t::LastPathComponent() const {
    std::wstring path = Full();
    if (!path.ends_with(L"/")) {
        return BaseExtension();
    }
    // "/maps/in/" gives "in". For "/" nothing is left after this, and the root stands for itself.
    path.pop_back();
    const std::wstring last = path.substr(path.rfind(L'/') + 1);
    return last.empty() ? L"/" : last;
}

std::string SystemPath(const std::wstring& path) {
    std::string utf8;
    // A system call would take a null character for the end and so reach another path. Such a path
    // gives an empty string, like one that can't be written in UTF-8.
    return path.find(L'\0') == path.npos && plat::Utf8FromWide(path, utf8) ? utf8 : std::string();
}

std::wstring SafeComponent(const std::wstring& name) {
    if (name.empty()) {
        return L"_";
    }
    // Dots are escaped only where they are the whole name; "a.gpx" keeps its dot.
    const bool namesAFolder = name == L"." || name == L"..";
    std::wstring safe;
    for (const wchar_t character : plat::ReadableWide(plat::ReadableUtf8(name))) {
        if (namesAFolder || character < L' ' || character == L'/' || character == L'\\') {
            safe += plat::ReadableWide(plat::PercentEscape(static_cast<char>(character)));
        } else {
            safe += character;
        }
    }
    return safe;
}

std::wstring BackslashFreePath(std::wstring path) {
    // Two backslashes at the start introduce a computer's name and are kept: "\\pc\maps" becomes
    // "\\pc/maps".
    const bool namesComputer = path.starts_with(L"\\\\");
    std::replace(path.begin() + (namesComputer ? 2 : 0), path.end(), L'\\', L'/');
    return path;
}

std::wstring NormalizePath(const std::wstring& path) {
    std::wstring normal = BackslashFreePath(path);
    ReplaceAll(normal, L"/./", L"/");
    ReplaceAll(normal, L"//", L"/");
    return normal;
}

std::wstring IncrementFileName(const std::wstring& path) {
    PathComponents_t name(path);
    const std::uint64_t number = TakeCopyNumber(name.base);
    // The folder is left out of the result. "a.gpx" gives "a (2).gpx", as the file without a
    // number counts as the first, and "a (2).gpx" gives "a (3).gpx".
    return name.base + FileNameAppendString(number == 0 ? 2 : number + 1) + name.extension;
}

std::optional<std::wstring> pathRelativeToFolderUrl(const std::wstring& url,
                                                    const std::wstring& folderUrl) {
    const auto path = PathOfFileUrl(url);
    const auto folder = PathOfFileUrl(folderUrl);
    if (!path || !folder) {
        return std::nullopt;
    }
    const auto steps = string::Split(*path, L"/");
    const auto folderSteps = string::Split(*folder, L"/");
    // Compares whole steps, so "/map" is not taken for a part of "/maps". From the folder
    // "/maps/old" to "/maps/in/a.gpx" one step up and two down remain: "../in/a.gpx".
    const auto [ownStart, folderStart] =
        std::mismatch(steps.begin(), steps.end(), folderSteps.begin(), folderSteps.end());
    std::wstring relative;
    for (auto step = folderStart; step != folderSteps.end(); ++step) {
        relative += L"../";
    }
    for (auto step = ownStart; step != steps.end(); ++step) {
        relative += *step + L"/";
    }
    // Drops the last slash. Equal paths give an empty text, which has none to drop.
    return relative.substr(0, relative.size() - (relative.empty() ? 0 : 1));
}

}  // namespace base::file

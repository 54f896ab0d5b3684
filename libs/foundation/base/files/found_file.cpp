/*
 * Lists a folder once and steps through the names that match a pattern. Open splits the path into
 * folder and pattern, drops names that are no text or do not match, and puts an exact match first.
 * The operator and Name then work on that stored list, while size, dates and kind are asked from
 * the file system at each call and so can change between calls.
 */
#include "base/files/found_file.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/except.h"
#include "base/files/folders.h"
#include "base/log.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace base::file {

namespace {

bool IsSameLetter(wchar_t a, wchar_t b) {
    return a == b || u_foldCase(a, U_FOLD_CASE_DEFAULT) == u_foldCase(b, U_FOLD_CASE_DEFAULT);
}

// A sandboxed program may be allowed to reach a single file in a folder that it can't list.
std::vector<std::string> NamesIn(const std::string& folder, const std::string& wanted,
                                 std::error_code& error) {
    std::vector<std::string> names;
    error = plat::fs::List(folder, names);
    // The name is tried as it was given, so this helps for one file, not for a pattern with "*".
    if (error && system::IsAppSandboxed() && plat::fs::Exists(folder + wanted)) {
        error.clear();
        names = {wanted};
    }
    return names;
}

// A name that is no text can't be shown or asked for.
std::vector<std::wstring> OnlyTexts(const std::vector<std::string>& names) {
    std::vector<std::wstring> texts;
    for (const std::string& name : names) {
        std::wstring text;
        if (plat::WideFromUtf8(name, text)) {
            texts.push_back(std::move(text));
        }
    }
    if (texts.size() < names.size()) {
        system::LogFormat(system::LogLevel::Warning, "Left out %zu names that are no text",
                          names.size() - texts.size());
    }
    return texts;
}

plat::fs::Status StatusOf(const std::string& folder, const std::wstring& name) {
    plat::fs::Status status;
    plat::fs::GetStatus(folder + plat::ReadableUtf8(name), status);
    return status;
}

}  // namespace

// Goes through the name once and returns only to the last star. For "*ab" and "aab" the star first
// stands for nothing; "b" fails against the second "a", so the star takes the first "a" and "ab"
// fits the rest. Earlier stars need no second try, since the last one can take up whatever lies
// between.
bool MatchesPattern(const std::wstring& name, const std::wstring& pattern) {
    std::size_t inName = 0;
    std::size_t inPattern = 0;
    std::size_t afterStar = pattern.npos;
    std::size_t starEnd = 0;  // what the last star stands for ends here in the name
    while (inName < name.size()) {
        const bool hasMore = inPattern < pattern.size();
        if (hasMore && pattern[inPattern] == L'*') {
            afterStar = ++inPattern;
            starEnd = inName;
        } else if (hasMore &&
                   (pattern[inPattern] == L'?' || IsSameLetter(pattern[inPattern], name[inName]))) {
            ++inPattern;
            ++inName;
        } else if (afterStar != pattern.npos) {  // the star takes one character more
            inPattern = afterStar;
            inName = ++starEnd;
        } else {
            return false;
        }
    }
    // The name is used up, so only stars may be left: "a**" fits "a", but "a?" does not.
    return pattern.find_first_not_of(L'*', inPattern) == pattern.npos;
}

void FoundFile_t::Open(const std::wstring& path) {
    Close();
    const std::wstring trimmed = path.substr(0, path.find_last_not_of(L'/') + 1);
    // rfind gives npos without a slash, and adding 1 wraps it to 0. A path of slashes alone is
    // trimmed to nothing; its empty pattern matches no name.
    const std::size_t nameStart = trimmed.rfind(L'/') + 1;  // 0 without a slash
    const std::wstring pattern = trimmed.substr(nameStart);
    std::string name;
    // A path without a folder is looked up in the current one. One that can't be written in UTF-8
    // ends here with no entries and no error.
    if (!plat::Utf8FromWide(nameStart == 0 ? L"./" : trimmed.substr(0, nameStart), mFolder) ||
        !plat::Utf8FromWide(pattern, name)) {
        return;
    }
    mNames = OnlyTexts(NamesIn(mFolder, name, mError));
    std::erase_if(mNames,
                  [&](const std::wstring& found) { return !MatchesPattern(found, pattern); });
    const auto exact = std::find(mNames.begin(), mNames.end(), pattern);
    if (exact != mNames.end()) {
        // Moves the exact name to the front and keeps the others in their order.
        std::rotate(mNames.begin(), exact, exact + 1);
    }
}

void FoundFile_t::Close() {
    mNames.clear();
    mError.clear();
    mCurrent = 0;
}

FoundFile_t& FoundFile_t::operator++() {
    base::Assert(IsValid());
    ++mCurrent;
    return *this;
}

std::wstring FoundFile_t::Name() const {
    return IsValid() ? mNames[mCurrent] : std::wstring();
}

// Ask this and the following only of a valid entry: without one Name() is empty, and the path
// asked about is the folder's own.
bool FoundFile_t::IsDirectory() const {
    return StatusOf(mFolder, Name()).kind == plat::fs::Kind::Folder;
}

std::int64_t FoundFile_t::Size() const {
    return static_cast<std::int64_t>(StatusOf(mFolder, Name()).size);
}

double FoundFile_t::ModificationDate() const {
    return StatusOf(mFolder, Name()).modified;
}

containers::optional<double> FoundFile_t::CreationDate() const {
    return StatusOf(mFolder, Name()).created.value_or(0);
}

}  // namespace base::file

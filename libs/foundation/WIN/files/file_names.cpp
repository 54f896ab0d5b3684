#include "WIN/files/file_names.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

#include "FIL/error.h"
#include "GLO/text.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "WIN/files/found_file.h"
#include "base/resource.h"
#include "base/string.h"

namespace win {

namespace {

constexpr std::wstring_view cInvalidCharacters = L"<>?*:\"/\\|";

// These are as they are; a program in a sandbox could not look at the folders that they lie in.
bool IsKnownFolder(const std::wstring& path) {
    const std::vector<std::wstring> roots = AllAppSupportPaths({});
    return std::find(roots.begin(), roots.end(), path) != roots.end() ||
           path + L"/" == ApplicationCachePath({}) || path + L"/" == AppResourcesPath();
}

// The path as the volume spells it, nothing when nothing is there.
std::optional<std::wstring> StoredPath(const std::wstring& path) {
    if (path.empty() || path == L"/" || IsKnownFolder(path)) {
        return path;
    }
    const auto slash = path.rfind(L'/');
    const auto parent = slash == path.npos ? L"" : StoredPath(path.substr(0, slash));
    if (!parent) {
        return std::nullopt;
    }
    if (slash + 1 == path.size()) {
        return *parent + L"/";
    }
    const std::wstring start = slash == path.npos ? L"" : *parent + L"/";
    const std::wstring name = path.substr(slash + 1);
    if (const FoundFile_t found(start + name); found.IsValid()) {
        return start + found.Name();
    }
    const bool isInUnreadableFolder = FileExists(start + name) || DirectoryExists(start + name);
    return isInUnreadableFolder ? std::optional(start + name) : std::nullopt;
}

constexpr base::string::TextTable_t Text("win");

}  // namespace

std::wstring UniqueFileName(const std::wstring& name, const std::wstring& folder,
                            const glo::Optional_t<unsigned long long>& maximumBytes) {
    auto [drive, directory, base, extension] = base::file::PathComponents_t(name);
    if (maximumBytes.IsKnown()) {
        const std::size_t limit = maximumBytes.GetValue();
        const std::size_t taken = glo::SizeInBytes(extension, gcEncodingUtf8);
        base = glo::TrimToByteLength(base, gcEncodingUtf8, limit - std::min(limit, taken));
    }
    const std::wstring start = base::file::PathComponents_t(folder).directory;
    for (unsigned int counter = 1; FileExists(start + base + extension); ++counter) {
        const std::wstring digits = std::to_wstring(counter);
        base.resize(base.size() - std::min(base.size(), digits.size()));
        base += digits;
    }
    return base + extension;
}

std::wstring RemoveInvalidFilenameCharacters(const std::wstring& name,
                                             const glo::Optional_t<wchar_t>& replacement) {
    const auto isInvalid = [](wchar_t character) {
        return cInvalidCharacters.find(character) != cInvalidCharacters.npos;
    };
    std::wstring valid = name;
    if (!replacement.IsKnown()) {
        std::erase_if(valid, isInvalid);
        return valid;
    }
    base::Assert(!isInvalid(replacement.GetValue()));
    std::replace_if(valid.begin(), valid.end(), isInvalid, replacement.GetValue());
    return valid;
}

std::wstring GetFilenameOnDisk(const std::wstring& path) {
    const auto stored = StoredPath(path);
    if (!stored) {
        throw fil::FileNotFound_t(__FILE__, __LINE__, path);
    }
    return *stored;
}

std::wstring FileSizeString(std::uint64_t bytes, FileSizeType_t type) {
    const std::uint64_t thousand = type == FileSizeBase1024 ? 1024 : 1000;
    const std::uint64_t kilobytes = bytes / thousand + (bytes % thousand >= thousand / 2 ? 1 : 0);
    if (kilobytes < 1000) {
        return Text("IDS_WIN_2", std::to_wstring(kilobytes));
    }
    const bool isGigabytes = kilobytes >= 1'000'000;
    const std::uint64_t unit = thousand * thousand * (isGigabytes ? thousand : 1);
    const int decimals = kilobytes < (isGigabytes ? 10'000'000 : 10'000) ? 2 : 1;
    return Text(isGigabytes ? "IDS_WIN_10" : "IDS_WIN_3",
                base::string::FixedNumber(static_cast<double>(bytes) / unit, decimals));
}

std::wstring SizeStrForBytes(const std::uint64_t& bytes) {
    const double kilobytes = static_cast<double>(bytes) / 1024;
    const double megabytes = kilobytes / 1024;
    if (kilobytes < 1000) {
        return Text("IDS_WIN_2", base::string::FixedNumber(kilobytes, 0));
    }
    if (kilobytes < 1'000'000) {
        const int decimals = kilobytes < 10'000 ? 2 : 1;
        return Text("IDS_WIN_3", base::string::FixedNumber(megabytes, decimals));
    }
    return Text("IDS_WIN_10", base::string::FixedNumber(megabytes / 1024, 1));
}

}  // namespace win

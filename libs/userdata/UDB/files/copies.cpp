/*
 * Copies files and makes folders under names that are still free, and compares files by content to
 * avoid needless copies. CopyUnlessThere() counts upwards until a name is free or holds an equal
 * file that the caller accepts; CreateNewFolder() counts until the system lets it make one.
 */
#include "UDB/files/copies.h"

#include <algorithm>
#include <iterator>

#include "UDB/files/image_files.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/md5.h"
#include "base/files/file_operations.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace udb {

std::wstring FolderOfContent(const std::wstring& folder, const std::wstring& file) {
    constexpr std::size_t cDigits = 8;
    if (win::FileSize(file) == 0 || !IsOverlayFile(file)) {  // a pipe would have us wait for ever
        return folder;
    }
    try {
        // The digits are appended directly, so the folder must end in "/": "maps/" becomes
        // something like "maps/1A2B3C4D/".
        return folder + win::CreateMD5Sum(file).substr(0, cDigits) + L"/";
    } catch (const base::except::Exception_t&) {  // it is in the log
        return folder;
    }
}

bool HaveSameContent(const std::wstring& a, const std::wstring& b) {
    if (win::FileSize(a) != win::FileSize(b)) {
        return false;
    }
    if (win::FileSize(a) == 0) {
        return true;  // it may be a pipe, and opening that would wait for ever
    }
    const auto first = win::CreateInputFileStream(a);
    const auto second = win::CreateInputFileStream(b);
    using Bytes_t = std::istreambuf_iterator<char>;
    try {
        // With both ends given, std::equal also notices a difference in length, should a file have
        // changed since its size was compared.
        return *first && *second &&
               std::equal(Bytes_t(*first), Bytes_t(), Bytes_t(*second), Bytes_t());
    } catch (const std::ios_base::failure&) {
        return false;
    }
}

bool IsCopy(const std::wstring& ours, const std::wstring& theirs) {
    // The size is checked because HaveSameContent() also takes two missing or two empty files as
    // equal.
    return win::FileExists(ours) && win::FileSize(ours) != 0 && HaveSameContent(ours, theirs);
}

std::optional<std::wstring> CopyUnlessThere(const std::wstring& path, const std::wstring& target,
                                            const std::function<bool(const std::wstring&)>& isOwn) {
    if (!win::FileExists(path)) {
        return std::nullopt;
    }
    const base::file::PathComponents_t wanted(target);
    std::wstring copy = target;
    for (unsigned int number = 1; plat::fs::Exists(base::file::SystemPath(copy)); ++number) {
        // The name may belong to a folder, hence FileExists(). Asking isOwn first saves reading
        // files that wouldn't do anyway.
        if (isOwn(copy) && win::FileExists(copy) && HaveSameContent(path, copy)) {
            return copy;
        }
        // Built from the wanted name each time: "a.jpg", "a1.jpg", "a2.jpg", and not "a12.jpg".
        copy = wanted.directory + wanted.base + std::to_wstring(number) + wanted.extension;
    }
    if (!base::file::EnsureValidPath(copy) || !win::CopyFileDontOverwrite(path, copy)) {
        return std::nullopt;
    }
    return copy;
}

std::optional<std::wstring> CreateNewFolder(const std::wstring& path) {
    // Without the slash the number lands in the name: "Trip/" leads to "Trip 1/".
    const std::wstring stem = path.ends_with(L'/') ? path.substr(0, path.size() - 1) : path;
    std::wstring folder = stem;
    base::file::EnsureValidPath(folder);
    for (int number = 1;; ++number) {
        // Making the folder is itself the test whether the name is free, so no other program can
        // take it in between.
        const std::error_code error = plat::fs::CreateFolder(base::file::SystemPath(folder));
        if (!error) {
            return folder + L"/";
        }
        // Another number helps only against a taken name; with any other error the loop would not
        // end.
        if (error != std::errc::file_exists) {
            return std::nullopt;
        }
        folder = stem + L" " + std::to_wstring(number);
    }
}

}  // namespace udb

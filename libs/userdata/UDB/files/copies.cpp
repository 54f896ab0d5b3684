#include "UDB/files/copies.h"

#include <algorithm>
#include <iterator>

#include "WIN/files/file_operations.h"
#include "base/files/file_operations.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace udb {

namespace {

using IsSame_t = bool(const std::wstring&, const std::wstring&);

bool HaveSameDate(const std::wstring& a, const std::wstring& b) {
    return win::FileModificationDate(a) == win::FileModificationDate(b);
}

std::optional<std::wstring> Copy(const std::wstring& path, std::wstring target, IsSame_t isSame) {
    if (!win::FileExists(path)) {
        return std::nullopt;
    }
    const base::file::PathComponents_t wanted(target);
    for (unsigned int number = 1; plat::fs::Exists(base::file::SystemPath(target)); ++number) {
        if (win::FileExists(target) && isSame(path, target)) {
            return target;
        }
        target = wanted.directory + wanted.base + std::to_wstring(number) + wanted.extension;
    }
    if (!base::file::EnsureValidPath(target) || !win::CopyFileDontOverwrite(path, target)) {
        return std::nullopt;
    }
    return target;
}

}  // namespace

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
        return *first && *second &&
               std::equal(Bytes_t(*first), Bytes_t(), Bytes_t(*second), Bytes_t());
    } catch (const std::ios_base::failure&) {
        return false;
    }
}

std::optional<std::wstring> CopyUnlessThere(const std::wstring& path, const std::wstring& target) {
    return Copy(path, target, HaveSameContent);
}

std::optional<std::wstring> CopyPhotoUnlessThere(const std::wstring& path,
                                                 const std::wstring& target) {
    const auto copy = Copy(path, target, HaveSameDate);
    if (copy) {
        win::MakeFileWritable(*copy);
    }
    return copy;
}

}  // namespace udb

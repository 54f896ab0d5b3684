/*
 * Converts paths between absolute ones and those relative to a volume's root, and splits search
 * patterns. Both conversions normalise the path and ask IsBelow whether it starts with the root,
 * letter case aside, so each takes either form.
 */
#include "DXH/impl/volume_paths.h"

#include "GLO/text.h"
#include "base/files/path.h"

namespace dxh {

namespace {

bool IsBelow(const std::wstring& root, const std::wstring& normalizedPath) {
    return normalizedPath.size() >= root.size() &&
           glo::WNoCaseEqualTo_t()(normalizedPath.substr(0, root.size()), root);
}

}  // namespace

std::wstring AbsolutePathIn(const std::wstring& root, const std::wstring& path) {
    const std::wstring normalized = base::file::NormalizePath(path);
    if (IsBelow(root, normalized)) {
        return normalized;
    }
    // The root ends in "/", so one at the start is dropped: "E:/" and "/Maps/a.img" give
    // "E:/Maps/a.img".
    return root + (normalized.starts_with(L'/') ? normalized.substr(1) : normalized);
}

std::wstring RelativePathIn(const std::wstring& root, const std::wstring& path) {
    const std::wstring normalized = base::file::NormalizePath(path);
    return IsBelow(root, normalized) ? normalized.substr(root.size()) : normalized;
}

std::optional<SearchPattern_t> SearchPatternOf(const std::wstring& path) {
    const std::size_t star = path.find(L'*');
    if (star == path.npos) {
        return std::nullopt;
    }
    const std::wstring extension = path.substr(star + 1);
    const bool takesAll = extension.empty() || extension == L".*";
    return SearchPattern_t{path.substr(0, star),
                           takesAll ? std::nullopt : std::optional(extension)};
}

}  // namespace dxh

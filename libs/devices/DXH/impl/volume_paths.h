#pragma once

#include <optional>
#include <string>

// How every kind of file access reads its paths and patterns. A root is normalised and ends in "/".
namespace dxh {

inline constexpr unsigned int gcMaximumSearchDepth = 50;

std::wstring AbsolutePathIn(const std::wstring& root, const std::wstring& path);
std::wstring RelativePathIn(const std::wstring& root, const std::wstring& path);

// A path with a "*", taken apart.
struct SearchPattern_t {
    std::wstring folder;                    // all before the "*", which may stand inside a name
    std::optional<std::wstring> extension;  // with its "."; none for all files
};
std::optional<SearchPattern_t> SearchPatternOf(const std::wstring& path);

}  // namespace dxh

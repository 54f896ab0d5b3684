#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <system_error>
#include <vector>

// The search that both families of file functions offer, here and in WIN/files/file_search.h.
namespace base::file {

// A folder and its ancestors in a search. Used to detect links that lead back to one of them, which
// would make the search endless.
class FolderTrail_t {
public:
    explicit FolderTrail_t(const std::wstring& folder, const FolderTrail_t* above = nullptr);
    bool ComesBack() const;

private:
    std::uint64_t mDevice = 0;
    std::uint64_t mInode = 0;
    const FolderTrail_t* mAbove;
};

struct SearchFor_t {
    std::optional<std::wstring> extension;  // with its ".", in any case
    unsigned int maximumDepth = 1;          // 1 for the folder alone
    std::set<std::wstring> foldersToSkip{};
    // Whether a file or folder counts. Without this all do.
    std::function<bool(const std::wstring& path)> isWanted{};
    // Told of each folder that can't be listed. Without this such a folder counts as empty.
    std::function<void(const std::wstring& folder, const std::error_code& error)> onUnreadable{};
};

// Paths of files, from a folder that ends in "/": those in its last subfolder first, its own last.
std::vector<std::wstring> FindFiles(const std::wstring& folder, const SearchFor_t& wanted);

}  // namespace base::file

#include "MTP/objects/object.h"

#include <cwchar>
#include <ranges>

#include "GLO/text.h"
#include "base/files/path.h"

namespace mtp {

namespace {

// The entries whose keys begin with this one and a "/".
auto Below(auto& tree, const std::wstring& key) {
    constexpr wchar_t cAfterSlash = L'/' + 1;
    return std::ranges::subrange(tree.lower_bound(key + L'/'), tree.lower_bound(key + cAfterSlash));
}

}  // namespace

std::wstring PathToKey(const std::wstring& path) {
    std::wstring key = base::file::NormalizePath(path);
    if (key.ends_with(L'/')) {
        key.pop_back();
    }
    return glo::tolowerstr(key);
}

std::uint32_t Object_t::HandleAsParent() const {
    return isStorage ? gcRootHandle : NumberOfId(objectId);
}

std::uint32_t NumberOfId(const std::wstring& id) {
    return static_cast<std::uint32_t>(std::wcstoul(id.c_str(), nullptr, 10));
}

bool IsObjectName(const std::wstring& name) {
    return !name.empty() && name != L"." && name != L".." &&
           name.find_first_of(L"/\\") == name.npos && name.find(L'\0') == name.npos;
}

bool FileSystemMap_t::Add(const Object_t& object) {
    return IsObjectName(object.name) && emplace(object.FileSystemKey(), object).second;
}

void FileSystemMap_t::EraseWithContents(const std::wstring& key) {
    const auto contents = Below(*this, key);
    erase(contents.begin(), contents.end());
    erase(key);
}

const Object_t* FileSystemMap_t::Find(const std::wstring& path) const {
    const auto entry = find(PathToKey(path));
    return entry == end() ? nullptr : &entry->second;
}

std::vector<Object_t> FileSystemMap_t::ChildrenOf(const Object_t& folder) const {
    const std::wstring folderKey = folder.FileSystemKey();
    std::vector<Object_t> children;
    for (const auto& [key, object] : Below(*this, folderKey)) {
        if (key.rfind(L'/') == folderKey.size()) {
            children.push_back(object);
        }
    }
    return children;
}

}  // namespace mtp

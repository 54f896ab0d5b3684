/*
 * Keeps a storage's objects in a multimap sorted by a folded form of their paths, and finds them
 * again by paths that may be spelled otherwise. PathToKey makes that key; it narrows a search to a
 * few candidates, among which the exact name and parent path decide. As "/" is part of the keys,
 * the contents of a folder lie side by side, which erasing and listing rely on. Add records the
 * keys that two objects of one folder have shared, and FindIn consults that record before it
 * accepts another spelling.
 */
#include "MTP/objects/object.h"

#include <unicode/normalizer2.h>

#include <algorithm>
#include <cwchar>
#include <ranges>

#include "GLO/text.h"
#include "GLO/utf16.h"
#include "base/except.h"
#include "base/files/path.h"

namespace mtp {

namespace {

// The entries whose keys begin with this one and a "/".
auto Below(auto& tree, const std::wstring& key) {
    constexpr wchar_t cAfterSlash = L'/' + 1;
    // '0' directly follows '/', so for "card/a" this spans "card/a/b", but neither "card/a.txt",
    // which sorts before it, nor "card/a0", where the range ends.
    return std::ranges::subrange(tree.lower_bound(key + L'/'), tree.lower_bound(key + cAfterSlash));
}

// Each letter together with its accents.
std::wstring Composed(const std::wstring& text) {
    constexpr wchar_t cFirstAccent = 0x300;
    // No character below U+0300 combines with the one before it, so such a text is composed
    // already and needs no ICU.
    if (std::ranges::all_of(text, [](wchar_t each) { return each < cFirstAccent; })) {
        return text;
    }
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* const composer = icu::Normalizer2::getNFCInstance(status);
    if (U_FAILURE(status)) {
        return text;
    }
    return glo::WideFromUtf16(composer->normalize(glo::Utf16FromWide(text), status));
}

}  // namespace

std::wstring PathToKey(const std::wstring& path) {
    std::wstring key = base::file::NormalizePath(path);
    if (key.ends_with(L'/')) {
        key.pop_back();
    }
    return Composed(glo::tolowerstr(key));
}

bool IsSameName(const std::wstring& one, const std::wstring& other) {
    return Composed(one) == Composed(other);
}

std::uint32_t Object_t::HandleAsParent() const {
    // A storage's id is no handle, so the objects at its top name the root as their parent
    // instead.
    return isStorage ? gcRootHandle : NumberOfId(objectId);
}

std::uint32_t NumberOfId(const std::wstring& id) {
    // Reading stops at the first character that is no digit: "DEVICE" gives 0, and "12x" gives 12.
    return static_cast<std::uint32_t>(std::wcstoul(id.c_str(), nullptr, 10));
}

bool IsObjectName(const std::wstring& name) {
    return !name.empty() && name != L"." && name != L".." &&
           name.find_first_of(L"/\\") == name.npos && name.find(L'\0') == name.npos;
}

bool FileSystemMap_t::Add(const Object_t& object) {
    if (!IsObjectName(object.name) || Exactly(object) != end()) {
        return false;
    }
    const std::wstring key = object.FileSystemKey();
    const auto [first, last] = equal_range(key);
    // An equal key in another folder is no clash: "b/x" and "B/x" have one key but different
    // parent paths. The folders "b" and "B" themselves do clash.
    if (std::any_of(first, last, [&](const auto& entry) {
            return entry.second.parentPath == object.parentPath;
        })) {
        mSharedKeys.insert(key);
    }
    emplace(key, object);
    return true;
}

void FileSystemMap_t::EraseWithContents(const Object_t& object) {
    const auto entry = Exactly(object);
    const std::wstring path = object.Path() + L"/";
    const auto contents = Below(*this, object.FileSystemKey());
    for (auto each = contents.begin(); each != contents.end();) {
        // The range also holds what lies in a folder spelled otherwise, so the exact path decides:
        // erasing "B" leaves "b/x".
        each = each->second.Path().starts_with(path) ? erase(each) : std::next(each);
    }
    if (entry != end()) {
        erase(entry);  // last, since the object may be this one
    }
}

const Object_t* FileSystemMap_t::Find(const std::wstring& path) const {
    const auto entry = find(PathToKey(path));
    // The climb through the parents ends at the storage, or with null at the first key that is
    // missing.
    if (entry == end() || entry->second.isStorage) {
        return entry == end() ? nullptr : &entry->second;
    }
    std::wstring normal = base::file::NormalizePath(path);
    if (normal.ends_with(L'/')) {
        normal.pop_back();
    }
    const std::size_t slash = normal.rfind(L'/');
    // The folder is settled before the name, so "B/y" is not looked for in "b" while there is a
    // "B".
    const Object_t* const folder = Find(normal.substr(0, slash));
    return folder == nullptr ? nullptr : FindIn(*folder, normal.substr(slash + 1));
}

const Object_t* FileSystemMap_t::FindIn(const Object_t& folder, const std::wstring& name) const {
    const std::wstring folderPath = folder.Path();
    const std::wstring key = PathToKey(folderPath + L"/" + name);
    const Object_t* spelledOtherwise = nullptr;
    for (auto [entry, last] = equal_range(key); entry != last; ++entry) {
        const Object_t& object = entry->second;
        if (object.parentPath == folderPath) {
            if (object.name == name) {
                return &object;
            }
            spelledOtherwise = &object;
        }
    }
    // Unless the key is marked as shared, at most one object of this folder came up in the loop,
    // and the other spelling is unambiguous.
    return mSharedKeys.contains(key) ? nullptr : spelledOtherwise;
}

Object_t& FileSystemMap_t::EntryOf(const Object_t& object) {
    const auto entry = Exactly(object);
    if (entry == end()) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    return entry->second;
}

std::vector<Object_t> FileSystemMap_t::ChildrenOf(const Object_t& folder) const {
    const std::wstring folderPath = folder.Path();
    std::vector<Object_t> children;
    for (const auto& [key, object] : Below(*this, folder.FileSystemKey())) {
        // The range reaches down through all levels, and into folders spelled otherwise; only
        // direct children have this very parent path.
        if (object.parentPath == folderPath) {
            children.push_back(object);
        }
    }
    return children;
}

FileSystemMap_t::iterator FileSystemMap_t::Exactly(const Object_t& object) {
    const auto [first, last] = equal_range(object.FileSystemKey());
    const auto entry = std::find_if(first, last, [&](const auto& each) {
        return each.second.parentPath == object.parentPath && each.second.name == object.name;
    });
    return entry == last ? end() : entry;
}

}  // namespace mtp

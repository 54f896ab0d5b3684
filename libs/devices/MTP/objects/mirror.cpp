#include "MTP/objects/mirror.h"

#include "FIL/file.h"
#include "GLO/text.h"
#include "MTP/objects/object.h"
#include "WIN/files/folders.h"

namespace mtp {

namespace {

constexpr std::size_t cLongestName = 255;  // bytes
// Characters of a shortened name. Even at four bytes each, they leave room for the mark.
constexpr std::size_t cKeptOfBase = 48;
constexpr std::size_t cKeptOfExtension = 8;

}  // namespace

std::wstring MirrorName(const std::wstring& name) {
    const std::wstring safe = base::file::SafeComponent(name);
    if (safe == name && base::file::SystemPath(name).size() <= cLongestName) {
        return name;
    }
    const base::file::PathComponents_t parts(safe);
    return parts.base.substr(0, cKeptOfBase) + L"~" +
           std::to_wstring(std::hash<std::wstring>()(name)) +
           parts.extension.substr(0, cKeptOfExtension);
}

std::wstring MirrorPath(const std::wstring& path) {
    std::wstring mirrored;
    for (const std::wstring& name : glo::StrTokenize(path, L"/")) {
        mirrored += L"/" + MirrorName(name);
    }
    return path.ends_with(L'/') ? mirrored + L"/" : mirrored;
}

void CreateDummyFile(const Object_t& object) {
    const std::wstring path = MirrorPath(object.Path());
    if (object.IsFolder()) {
        win::EnsureValidPath(path + L"/");
        return;
    }
    win::EnsureValidPath(path);
    fil::File_t(path, fil::File_t::OpenForAppend).Close();
}

}  // namespace mtp

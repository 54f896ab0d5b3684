/*
 * Holds the file paths of a map family and moves them to and from a memory-card record. One
 * constructor looks up the further paths by key in a multimap of extra files, the other is handed
 * them ready; both refuse a map folder that has no index. Reading and writing walk the same
 * StoredPaths array, so the order of the fields is set in one place. An absent path is an unset
 * optional in memory and an empty text in the record.
 */
#include "TDB/product/family.h"

#include <array>

#include "TDB/exception.h"
#include "TDB/impl/stored.h"
#include "TDB/texts.h"
#include "WIN/encoding.h"
#include "WIN/files/file_operations.h"

namespace tdb {

namespace {

// In the order of the card record.
template <typename Main, typename Further>
auto StoredPaths(Main& main, Further& further) {
    // The template lets reading assign through the pointers, while writing, a const method, gets
    // pointers to const. Moving an entry changes the record's format.
    return std::array{&main.mdrFolder,         &main.idxFile,
                      &main.trfFile,           &main.typFile,
                      &further.laneAssistFile, &further.spareFile,
                      &further.maps3dFile,     &further.timeZoneMapsFile};
}

// Some products have a single file in its place, though the path still ends in "/".
bool MdrFolderExists(const std::wstring& path) {
    // The file test needs the path without its closing slashes: "maps/a.mdr/" is tried as
    // "maps/a.mdr".
    return win::DirectoryExists(path) ||
           win::FileExists(path.substr(0, path.find_last_not_of(L'/') + 1));
}

}  // namespace

Family_t::Family_t() : mName(Strings().NoMapString()) {}

Family_t::Family_t(std::uint16_t id, const std::wstring& name, InstallType_t installType,
                   FileSystemType_t fileSystemType, const MainFiles_t& files,
                   const ExtraFiles_t& extraFiles)
    : mId(id),
      mName(name),
      mInstallType(installType),
      mFileSystemType(fileSystemType),
      mMain(files),
      mExtraFiles(extraFiles) {
    CheckIndex();
    mFurther.laneAssistFile = GetFileFromMultiMap(gcLaneAssistKey);
    // Keys are compared with case, so both spellings are tried; "3DMaps" wins when both are
    // present.
    mFurther.maps3dFile =
        GetFileFromMultiMap(extraFiles.contains(L"3DMaps") ? L"3DMaps" : L"3dMaps");
    mFurther.timeZoneMapsFile = GetFileFromMultiMap(L"TimeZoneMaps");
    mFurther.sidFiles = GetFilesFromMultiMap(gcPointAddressingKey);
}

Family_t::Family_t(std::uint16_t id, const std::wstring& name, InstallType_t installType,
                   FileSystemType_t fileSystemType, const MainFiles_t& files,
                   const FurtherFiles_t& furtherFiles)
    : mId(id),
      mName(name),
      mInstallType(installType),
      mFileSystemType(fileSystemType),
      mMain(files),
      mFurther(furtherFiles) {
    CheckIndex();
    if (MdrFolder() && !MdrFolderExists(*MdrFolder())) {
        throw BadProductInstallation_t(__FILE__, __LINE__, mName, {});
    }
}

std::vector<std::wstring> Family_t::GetFilesFromMultiMap(const std::wstring& key) const {
    std::vector<std::wstring> paths;
    for (auto [file, last] = mExtraFiles.equal_range(key); file != last; ++file) {
        paths.push_back(file->second);
    }
    return paths;
}

Family_t::Path_t Family_t::GetFileFromMultiMap(const std::wstring& key) const {
    const auto [first, last] = mExtraFiles.equal_range(key);
    // Equal keys keep their order of insertion, so this is the path that was added first.
    return first == last ? Path_t() : first->second;
}

void Family_t::ReadCardProduct(bin::istream& in) {
    in.encodingg(win::Utf8Encoding());
    in >> mId >> mName >> mInstallType >> mFileSystemType;
    for (Path_t* const field : StoredPaths(mMain, mFurther)) {
        std::wstring path;
        in >> path;
        // An empty text leaves the optional unset, so it never holds an empty path from a record.
        if (!path.empty() && (field != &mMain.typFile || win::FileExists(path))) {
            *field = path;
        }
    }
    std::vector<std::pair<std::wstring, std::wstring>> extraFiles;
    in >> extraFiles;
    if (!extraFiles.empty()) {
        mExtraFiles = ExtraFiles_t(extraFiles.begin(), extraFiles.end());
    }
    // The record has no field for these paths. They are found again among the extra files, which
    // must be filled by now.
    mFurther.sidFiles = GetFilesFromMultiMap(gcPointAddressingKey);
}

void Family_t::WriteCardProduct(bin::ostream& out) const {
    // Worked out before any output, so that an exception here would leave no half-written record.
    const std::uint32_t extraCount = bin::impl::StoredCount(mExtraFiles.size());
    out.encodingp(win::Utf8Encoding());
    out << mId << mName << mInstallType << mFileSystemType;
    for (const Path_t* const field : StoredPaths(mMain, mFurther)) {
        out << field->value_or(std::wstring());
    }
    out << extraCount;
    for (const auto& [key, path] : mExtraFiles) {
        out << key << path;
    }
}

void Family_t::CheckIndex() const {
    // An index without a folder passes.
    if (MdrFolder() && !IdxFile()) {
        throw BadProductInstallation_t(__FILE__, __LINE__, mName, {});
    }
}

}  // namespace tdb

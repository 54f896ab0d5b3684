#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "TDB/types.h"

namespace bin {
class istream;
class ostream;
}  // namespace bin

namespace tdb {

// Keys of extra files.
inline constexpr wchar_t gcTrailsKey[] = L"Trails";
inline constexpr wchar_t gcLaneAssistKey[] = L"LaneAssist";
inline constexpr wchar_t gcPointAddressingKey[] = L"SID";

// The products that share one search index, one set of draw types and the like, and where those
// files are.
//
// The constructors throw BadProductInstallation_t for an MDR folder without an IDX file.
class Family_t {
public:
    using Path_t = std::optional<std::wstring>;
    using ExtraFiles_t = std::multimap<std::wstring, std::wstring>;  // paths by key

    struct MainFiles_t {
        Path_t mdrFolder{};  // the map directory, which searches use
        Path_t idxFile{};    // the map index
        Path_t trfFile{};    // traffic
        Path_t typFile{};    // draw types
    };
    struct FurtherFiles_t {
        Path_t laneAssistFile{};
        Path_t spareFile{};
        Path_t maps3dFile{};
        Path_t timeZoneMapsFile{};
        std::vector<std::wstring> sidFiles{};  // point addresses
    };

    Family_t();
    // Finds the further files among the extra ones, by their keys.
    Family_t(std::uint16_t id, const std::wstring& name, InstallType_t installType,
             FileSystemType_t fileSystemType, const MainFiles_t& files,
             const ExtraFiles_t& extraFiles);
    // Without extra files. An MDR folder must exist.
    Family_t(std::uint16_t id, const std::wstring& name, InstallType_t installType,
             FileSystemType_t fileSystemType, const MainFiles_t& files,
             const FurtherFiles_t& furtherFiles);

    std::uint16_t Id() const { return mId; }
    const std::wstring& Name() const { return mName; }
    InstallType_t InstallType() const { return mInstallType; }
    FileSystemType_t FileSystemType() const { return mFileSystemType; }

    const Path_t& MdrFolder() const { return mMain.mdrFolder; }
    const Path_t& IdxFile() const { return mMain.idxFile; }
    const Path_t& TrfFile() const { return mMain.trfFile; }
    const Path_t& TypFile() const { return mMain.typFile; }
    const Path_t& LaneAssistFile() const { return mFurther.laneAssistFile; }
    const Path_t& SpareFile() const { return mFurther.spareFile; }
    const Path_t& Maps3dFile() const { return mFurther.maps3dFile; }
    const Path_t& TimeZoneMapsFile() const { return mFurther.timeZoneMapsFile; }
    const std::vector<std::wstring>& SidFiles() const { return mFurther.sidFiles; }

    const ExtraFiles_t& ExtraFiles() const { return mExtraFiles; }
    std::vector<std::wstring> GetFilesFromMultiMap(const std::wstring& key) const;
    Path_t GetFileFromMultiMap(const std::wstring& key) const;  // the first
    Path_t NamedTrailsFile() const { return GetFileFromMultiMap(gcTrailsKey); }

    // The record that is kept for a memory card. Reading and writing switch the stream to UTF-8.
    //
    //     u16 id, name, i32 install type, i32 file-system type
    //     the four main and the four further paths, empty when absent
    //     u32 count, and that many pairs of a key and a path
    //
    // Reading is for a new family. It leaves a failure in the stream, and drops a TYP file that
    // does not exist on this computer.
    void ReadCardProduct(bin::istream& in);
    void WriteCardProduct(bin::ostream& out) const;

private:
    void CheckIndex() const;

    std::uint16_t mId = 0;
    std::wstring mName;
    InstallType_t mInstallType = InstallType_t::Legacy;
    FileSystemType_t mFileSystemType = FileSystemType_t::Folder;
    MainFiles_t mMain;
    FurtherFiles_t mFurther;
    ExtraFiles_t mExtraFiles;
};

using Families_t = std::map<std::uint16_t, Family_t>;

}  // namespace tdb

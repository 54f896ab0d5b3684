#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "UNT/core/host.h"
#include "UNT/side/sql/sql_files.h"

// The map engine's host for a folder of map files. Names are exact. The tiles lie in containers
// when the folder holds a .QMP file. The SID files are its .SID files in the order of their names.
// The user speaks English; a generic label or an icon text only spells out what was asked for.
class FolderHost_t : public unt::HostIntf_t {
public:
    using Files_t = std::map<std::string, std::string>;  // bytes by name

    explicit FolderHost_t(const std::filesystem::path& folder);

    // A folder that exists only in memory. Its files hold `pageSize` bytes ready at a time, and
    // overwrite them at every read.
    explicit FolderHost_t(Files_t files, unsigned pageSize = 4096);

    unt::File_t OpenMapFile(const std::string& name) override;
    unt::File_t OpenFolderFile(const std::string& name) override { return OpenMapFile(name); }
    bool UsesContainers() override { return !NamesEndingIn(".QMP").empty(); }

    std::uint8_t Language() override { return language; }
    // A label such as "line 6.0".
    unt::CodedText_t GenericLabel(std::uint16_t family, unt::FeatureKind_t kind, std::uint16_t type,
                                  std::uint8_t subtype) override;
    // A text such as "[4]", and "(4)" in the second form.
    std::wstring IconText(std::uint8_t code, bool firstForm) override;
    std::string TitleCase(const unt::CodedText_t& text) override;  // of ASCII letters

    std::optional<unt::SidHandle_t> FindSidFile(std::uint16_t type,
                                                unt::SidHandle_t first) override;
    unt::File_t OpenSidFile(unt::SidHandle_t handle) override;
    void CloseSidFile(const unt::File_t& file) override;

    mdb::SqlFileSystem_t& SqlFiles() override { return mSqlFiles; }
    // Opens and registers a database, with a collection for its class. Throws when it can't.
    mdb::SharedSqlFile_t AddDatabase(const std::string& path,
                                     std::uint32_t mode = unt::sql_mode::gcReadOnly);

    // The tile of the folder that has the map's id. It is opened once, with the index's sort file.
    unt::MDB_work_area_type* LoadIndexedMap(const unt::MDB_mdr_work_area_type& index,
                                            std::uint32_t map) override;
    void ReleaseIndexedMap(const unt::MDB_mdr_work_area_type&) override { --mLentMaps; }
    std::size_t OpenedMaps() const { return mMaps.size(); }

    // How many SID files the engine has not given back yet.
    std::size_t LentSidFiles() const { return mLentSidFiles.size(); }
    int LentMaps() const { return mLentMaps; }

    std::vector<std::string> NamesEndingIn(const std::string& extension) const;

    std::uint8_t language = unt::gcLanguageEnglish;

private:
    std::vector<std::string> mNames;  // sorted
    std::function<std::unique_ptr<fil::FileIntf_t>(const std::string& name)> mOpen;
    std::vector<unt::File_t> mLentSidFiles;
    mdb::SqlFileSystem_t mSqlFiles;
    std::map<std::string, std::shared_ptr<unt::MDB_work_area_type>> mMaps;  // by name
    int mLentMaps = 0;
};

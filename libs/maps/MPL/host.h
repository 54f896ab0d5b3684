#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <utility>

#include "GLO/smart_ptr.h"
#include "MPL/sources/maps_database.h"
#include "UNT/core/host.h"

namespace mpl {

class Map_t;

// The engine's host: where the files of one map, or of one side file, are found. SID files are
// those of its family, as the calling thread has them open; SQL files are those of the thread.
struct MDB_user_hndl_type_struct : glo::RefCounter_t, unt::HostIntf_t {
    MapsDatabase_t database;  // for map files; may be empty
    std::uint16_t familyId = 0;
    std::wstring folder;  // for plain files; ends in "/"
    // What kept the engine from a map of the index, which it does not hand on.
    std::exception_ptr indexedMapError;

    // The engine does without an optional file that does not open, and hands on no errors. So ask
    // after each call: throws, once, the IsOutage() that kept it from a file meanwhile.
    void ThrowOutage();

    // Makes the folder that of the path, and gives the name by which the engine opens the file.
    std::string TakeFolderOf(const std::wstring& path);

    unt::File_t OpenMapFile(const std::string& name) override;
    unt::File_t OpenFolderFile(const std::string& name) override;
    bool UsesContainers() override { return database.IsOpen() && database.CompressedMaps(); }

    std::uint8_t Language() override;
    unt::CodedText_t GenericLabel(std::uint16_t family, unt::FeatureKind_t kind, std::uint16_t type,
                                  std::uint8_t subtype) override;
    std::wstring IconText(std::uint8_t code, bool firstForm) override;
    std::string TitleCase(const unt::CodedText_t& text) override;

    std::optional<unt::SidHandle_t> FindSidFile(std::uint16_t type,
                                                unt::SidHandle_t first) override;
    unt::File_t OpenSidFile(unt::SidHandle_t handle) override;
    void CloseSidFile(const unt::File_t& /*file*/) override {}  // its handles count themselves

    mdb::SqlFileSystem_t& SqlFiles() override;

    // Takes the map from the thread's MdrMapCache(), where it also stays.
    unt::MDB_work_area_type* LoadIndexedMap(const unt::MDB_mdr_work_area_type& index,
                                            std::uint32_t map) override;
    void ReleaseIndexedMap(const unt::MDB_mdr_work_area_type& index) override;
    bool PassesOver(const unt::MDB_mdr_work_area_type& index, std::uint32_t map) override;

private:
    template <typename Action>
    auto NotingOutage(Action action);

    std::shared_ptr<std::exception_ptr> mOutage = std::make_shared<std::exception_ptr>();
    Map_t* mLentMap = nullptr;
    std::set<std::uint32_t> mPassedOver;  // each is logged once
};

// The engine's number of the first localisation ("de", "pt-BR") that it knows, or else English.
std::uint8_t EngineLanguageOf(std::span<const std::string> localisations);

// The engine's number of the user's language. It stays the same until the program ends.
std::uint8_t MDB_get_language();

// The engine's handle on a file that was opened above it. Empty for a null pointer.
inline unt::File_t EngineFile(glo::AutoPtr<fil::FileIntf_t> file,
                              std::function<void()> failed = {}) {
    return unt::File_t(std::unique_ptr<fil::FileIntf_t>(file.Release()), std::move(failed));
}

}  // namespace mpl

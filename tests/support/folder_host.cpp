/*
 * Serves map files, labels and databases to the map code under test, from a folder on the disk or
 * from bytes in memory. The constructors differ in the list of names and in `mOpen`, which makes
 * the file for a name; the other methods go through OpenMapFile and so work alike for both. SID
 * files and maps that are handed out are kept on record here. Labels and icons are plain readable
 * text, so that a test can tell which one was asked for.
 */
#include "support/folder_host.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <iterator>
#include <string_view>
#include <utility>

#include "FIL/cached_read_file.h"
#include "UNT/index/file/records.h"
#include "UNT/tile/opening/open.h"
#include "support/fickle_file.h"

namespace {

// The type that a SID file declares behind its signature and the length of its header.
std::optional<std::uint16_t> SidType(const unt::File_t& file) {
    constexpr std::string_view cSignature = "BRELKO SID";
    constexpr std::size_t cTypeAt = 14;
    // 16 bytes: the signature and what follows it up to offset 14, then the two of the type. A
    // file too short for them has no type.
    std::array<std::uint8_t, cTypeAt + 2> head{};
    if (unt::mdb_fread(file, 0, head) != unt::Status_t::Ok ||
        !std::equal(cSignature.begin(), cSignature.end(), head.begin())) {
        return std::nullopt;
    }
    return unt::U16At(head, cTypeAt);
}

}  // namespace

FolderHost_t::FolderHost_t(const std::filesystem::path& folder) {
    std::error_code missing;  // a folder that is not there holds nothing
    for (const auto& entry : std::filesystem::directory_iterator(folder, missing)) {
        mNames.push_back(entry.path().filename().string());
    }
    // A directory is listed in no fixed order. OpenMapFile searches by halves, and a SID handle is
    // a place in this order.
    std::ranges::sort(mNames);
    mOpen = [folder](const std::string& name) {
        // As an installed product does.
        constexpr unsigned long cPagesOfRoads = 128;
        return std::make_unique<fil::CachedReadFile_t>(
            (folder / name).wstring(),
            name.ends_with(".NOD") ? cPagesOfRoads : fil::CachedReadFile_t::gcDefaultPages);
    };
}

FolderHost_t::FolderHost_t(Files_t files, unsigned pageSize) {
    // Nothing is sorted here, so `files` must yield its names in ascending order for OpenMapFile
    // to find them. The loop has to come before `files` is moved into the lambda.
    for (const auto& [name, bytes] : files) {
        mNames.push_back(name);
    }
    mOpen = [files = std::move(files), pageSize](const std::string& name) {
        return std::make_unique<FickleFile_t>(files.at(name), pageSize);
    };
}

unt::File_t FolderHost_t::OpenMapFile(const std::string& name) {
    return std::ranges::binary_search(mNames, name) ? unt::File_t(mOpen(name)) : unt::File_t();
}

unt::CodedText_t FolderHost_t::GenericLabel(std::uint16_t, unt::FeatureKind_t kind,
                                            std::uint16_t type, std::uint8_t subtype) {
    const std::string word = kind == unt::FeatureKind_t::Area   ? "area "
                             : kind == unt::FeatureKind_t::Line ? "line "
                                                                : "point ";
    return {word + std::to_string(type) + "." + std::to_string(subtype), 1252};
}

std::wstring FolderHost_t::IconText(std::uint8_t code, bool firstForm) {
    const std::wstring number = std::to_wstring(code);
    return firstForm ? L"[" + number + L"]" : L"(" + number + L")";
}

// Just ASCII letters count as parts of a word; any other byte stays as it is and ends the word.
// "o'NEIL 2nd" becomes "O'Neil 2Nd".
std::string FolderHost_t::TitleCase(const unt::CodedText_t& text) {
    std::string result = text.text;
    bool inWord = false;
    for (char& c : result) {
        const bool isLetter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
        if (isLetter) {
            c = static_cast<char>(inWord ? std::tolower(c) : std::toupper(c));
        }
        inWord = isLetter;
    }
    return result;
}

std::optional<unt::SidHandle_t> FolderHost_t::FindSidFile(std::uint16_t type,
                                                          unt::SidHandle_t first) {
    const std::vector<std::string> names = NamesEndingIn(".SID");
    // A handle is an index into the sorted .SID names. To find the next file of the same type, a
    // caller goes on from the handle found plus one.
    for (unt::SidHandle_t handle = first; handle >= 0 && handle < std::ssize(names); ++handle) {
        if (SidType(OpenMapFile(names[handle])) == type) {
            return handle;
        }
    }
    return std::nullopt;
}

unt::File_t FolderHost_t::OpenSidFile(unt::SidHandle_t handle) {
    const std::vector<std::string> names = NamesEndingIn(".SID");
    if (handle < 0 || handle >= std::ssize(names)) {
        return {};
    }
    // The entry stays on record until CloseSidFile is called with an equal file.
    return mLentSidFiles.emplace_back(OpenMapFile(names[handle]));
}

void FolderHost_t::CloseSidFile(const unt::File_t& file) {
    std::erase(mLentSidFiles, file);
}

mdb::SharedSqlFile_t FolderHost_t::AddDatabase(const std::string& path, std::uint32_t mode) {
    const auto file = std::make_shared<mdb::SqlFile_t>(path);
    file->Open(mode);
    mSqlFiles.AddFile(file);
    // Several databases may share a class, and a collection is registered just for the first of
    // them.
    if (!mSqlFiles.GetCollection(file->DatabaseClass())) {
        mSqlFiles.RegisterFileCollection(
            std::make_shared<mdb::SqlFileCollection_t>(file->DatabaseClass()));
    }
    return file;
}

unt::MDB_work_area_type* FolderHost_t::LoadIndexedMap(const unt::MDB_mdr_work_area_type& index,
                                                      std::uint32_t map) {
    std::uint32_t id = 0;
    if (MDB_mdr_map_rnum_to_id(index, map, id) != unt::Status_t::Ok) {
        return nullptr;
    }
    for (const std::string& name : NamesEndingIn(UsesContainers() ? ".QMP" : ".TRE")) {
        // A reference into the map, so that a tile opened below is kept under its name and found
        // there by later calls.
        auto& tile = mMaps[name];
        if (!tile) {
            // The result can be ignored: a tile that fails to open stays in `mMaps`, is not tried
            // again, and is passed over by the IsOpen check.
            tile = std::make_shared<unt::MDB_work_area_type>();
            (void)MDB_open(*tile, name.substr(0, name.rfind('.')), index.srt_name, *this);
        }
        if (tile->IsOpen() && tile->map_id == id) {
            // The caller gets a bare pointer, while `mMaps` goes on owning the tile. This counts
            // what was lent.
            ++mLentMaps;
            return tile.get();
        }
    }
    return nullptr;
}

std::vector<std::string> FolderHost_t::NamesEndingIn(const std::string& extension) const {
    std::vector<std::string> names;
    std::ranges::copy_if(mNames, std::back_inserter(names),
                         [&](const std::string& name) { return name.ends_with(extension); });
    return names;
}

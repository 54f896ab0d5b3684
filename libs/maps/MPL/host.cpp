/*
 * Answers the engine's callbacks: map files come from the database, plain files from the folder,
 * SID files from the family's list and indexed maps from a cache. Errors on the way are set aside
 * for the caller above the engine. Outages that pass through NotingOutage go into mOutage and come
 * out again through ThrowOutage. Failures of indexed maps go into indexedMapError, by which
 * PassesOver decides whether the engine may go on without the map.
 */
#include "MPL/host.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "MPL/exception.h"
#include "MPL/factory/mdr_maps.h"
#include "MPL/family/named_trails.h"
#include "MPL/family/sid_files.h"
#include "MPL/impl/reason.h"
#include "MPL/sources/maps_database_bundle.h"
#include "MPL/text/generic_labels.h"
#include "MPL/text/title_case.h"
#include "UNT/index/file/records.h"
#include "WIN/encoding.h"
#include "WIN/system_info.h"
#include "base/files/path.h"
#include "plat/bundle.h"
#include "plat/utf8.h"

namespace mpl {
namespace {

struct Language_t {
    std::string_view localisation;
    std::uint8_t number;
};
constexpr Language_t cLanguages[] = {
    {"ar", 41}, {"cs", 18},    {"da", 14},    {"de", 2},  {"el", 23},      {"en", 4},
    {"es", 8},  {"fi", 6},     {"fr", 1},     {"he", 47}, {"hr", 19},      {"hu", 20},
    {"it", 5},  {"ja", 37},    {"ko", 36},    {"nb", 15}, {"nl", 3},       {"pl", 21},
    {"pt", 16}, {"pt-BR", 35}, {"pt-PT", 16}, {"ru", 25}, {"sk", 17},      {"sl", 24},
    {"sv", 7},  {"th", 40},    {"tr", 22},    {"uk", 43}, {"zh-Hans", 38}, {"zh-Hant", 39},
};

// To be called where an exception is being handled.
void NoteOutage(std::exception_ptr& outage) {
    // Other exceptions leave the note as it is, while a later outage replaces an earlier one.
    if (IsOutage(std::current_exception())) {
        outage = std::current_exception();
    }
}

}  // namespace

// The return type is deduced from the body, so this definition has to stand above the methods that
// use it.
template <typename Action>
auto MDB_user_hndl_type_struct::NotingOutage(Action action) {
    try {
        return action();
    } catch (...) {
        NoteOutage(*mOutage);
        throw;
    }
}

void MDB_user_hndl_type_struct::ThrowOutage() {
    if (*mOutage) {
        // The note is emptied before the throw, so an outage that was reported does not make the
        // next call fail too.
        std::rethrow_exception(std::exchange(*mOutage, nullptr));
    }
}

std::string MDB_user_hndl_type_struct::TakeFolderOf(const std::wstring& path) {
    const base::file::PathComponents_t parts(path);
    // OpenFolderFile puts this folder before the name it is given, so the folder must be set
    // before the engine asks for the returned name.
    folder = parts.drive + parts.directory;
    return plat::ReadableUtf8(parts.BaseExtension());
}

unt::File_t MDB_user_hndl_type_struct::OpenMapFile(const std::string& name) {
    const std::wstring wideName = plat::ReadableWide(name);
    if (!database.IsOpen() || !database.FileExists(wideName)) {
        return {};
    }
    return NotingOutage([&] {
        // The callback holds a share of the note instead of a pointer to this host, so a file that
        // outlives the host can still report a failed read.
        return EngineFile(database.OpenFile(wideName), [outage = mOutage] { NoteOutage(*outage); });
    });
}

unt::File_t MDB_user_hndl_type_struct::OpenFolderFile(const std::string& name) {
    return NotingOutage(
        [&] { return EngineFile(OpenBundleFile(folder + plat::ReadableWide(name))); });
}

std::uint8_t MDB_user_hndl_type_struct::Language() {
    return MDB_get_language();
}

unt::CodedText_t MDB_user_hndl_type_struct::GenericLabel(std::uint16_t family,
                                                         unt::FeatureKind_t kind,
                                                         std::uint16_t type, std::uint8_t subtype) {
    return mpl::GenericLabel(family, kind, type, subtype);
}

std::wstring MDB_user_hndl_type_struct::IconText(std::uint8_t code, bool firstForm) {
    return mpl::IconText(code, firstForm);
}

std::string MDB_user_hndl_type_struct::TitleCase(const unt::CodedText_t& text) {
    std::string result = text.text;
    // Without a known encoding the text is returned unchanged. Otherwise it is changed inside the
    // string's buffer, which does not adjust the string's size, so the return below cuts it at the
    // first zero byte.
    if (const auto encoding = win::EncodingFromCodePage(text.code_page)) {
        mpl::TitleCase(result.data(), *encoding);
    }
    return result.c_str();  // it may have become shorter
}

std::optional<unt::SidHandle_t> MDB_user_hndl_type_struct::FindSidFile(std::uint16_t type,
                                                                       unt::SidHandle_t first) {
    return NotingOutage([&] {
        // FileExists moves first, which is this call's own copy, and the conditional operator
        // reads it only after that.
        return SidFilesOfFamily(familyId).FileExists(type, first) ? std::optional(first)
                                                                  : std::nullopt;
    });
}

unt::File_t MDB_user_hndl_type_struct::OpenSidFile(unt::SidHandle_t handle) {
    return SidFilesOfFamily(familyId).Open(handle);
}

mdb::SqlFileSystem_t& MDB_user_hndl_type_struct::SqlFiles() {
    return NamedTrailDbManager().FileSystem();
}

unt::MDB_work_area_type* MDB_user_hndl_type_struct::LoadIndexedMap(
    const unt::MDB_mdr_work_area_type& index, std::uint32_t map) {
    std::uint32_t mapId = 0;
    // A number without an id gives null and leaves indexedMapError alone, whereas a map that fails
    // to open also stores its exception there.
    if (MDB_mdr_map_rnum_to_id(index, map, mapId) != unt::Status_t::Ok) {
        return nullptr;
    }
    try {
        mLentMap = &MdrMapCache().Open(familyId, mapId);
        return &mLentMap->WorkArea();
    } catch (...) {
        indexedMapError = std::current_exception();
        return nullptr;
    }
}

void MDB_user_hndl_type_struct::ReleaseIndexedMap(const unt::MDB_mdr_work_area_type& /*index*/) {
    try {
        // Nothing is closed, as the map belongs to the cache. The lent map has its own host, whose
        // outage would otherwise go unnoticed. This relies on an earlier LoadIndexedMap that
        // succeeded, since mLentMap is null until then.
        mLentMap->UserHandle()->ThrowOutage();
    } catch (...) {
        indexedMapError = std::current_exception();
        throw;
    }
}

bool MDB_user_hndl_type_struct::PassesOver(const unt::MDB_mdr_work_area_type& index,
                                           std::uint32_t map) {
    // An outage says nothing about the map itself, so the map must not be written off as damaged.
    if (indexedMapError && IsOutage(indexedMapError)) {
        return false;
    }
    std::uint32_t mapId = 0;
    static_cast<void>(MDB_mdr_map_rnum_to_id(index, map, mapId));
    const std::wstring reason = impl::Reason("A damaged map is passed over.\nFamily id: ", familyId,
                                             "\nMap id: ", mapId, "\n");
    // An error that LoadIndexedMap stored tells more than this general one, so it is kept.
    if (!indexedMapError) {
        indexedMapError = std::make_exception_ptr(MapException_t(__FILE__, __LINE__, reason));
    }
    if (mPassedOver.insert(mapId).second) {
        win::Log(reason);
    }
    return true;
}

std::uint8_t EngineLanguageOf(std::span<const std::string> localisations) {
    for (const std::string_view name : localisations) {
        // The whole name has to match: "de-AT" followed by "fr" gives 1 for French, because
        // "de-AT" is not in the table and is not shortened to "de".
        const auto known = std::ranges::find(cLanguages, name, &Language_t::localisation);
        if (known != std::end(cLanguages)) {
            return known->number;
        }
    }
    return unt::gcLanguageEnglish;
}

std::uint8_t MDB_get_language() {
    static const std::uint8_t language =
        EngineLanguageOf(plat::Bundle::Main().PreferredLocalisations());
    return language;
}

}  // namespace mpl

/*
 * Registers JNX files as raster overlays in the user's database, copies them out again and answers
 * questions about them. Both imports read a file's header, turn it and the tile counts into an
 * overlay record, insert that under a key and complete the transaction; a file that can't be read
 * fails before the insertion. The record holds the path and a copy of such values. The export and
 * the questions about an overlay's file open it anew, through HeaderOf where the header is enough
 * and through TryRead where the whole file has to be readable.
 */
#include "JNX/overlays.h"

#include <algorithm>
#include <optional>

#include "JNX/file.h"
#include "UDB/database/database.h"
#include "UDB/files/copies.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"

namespace jnx {

namespace {

// The first id that no longer counts as user data: 9999 does, 10000 does not.
constexpr std::uint32_t cFirstMapProviderId = 10000;

struct TileCounts_t {
    std::int32_t expected;
    std::int32_t completed;
    std::int32_t failed;
};

// The values go by position, so their order has to follow that of udb::JnxOverlayData_t. The draw
// order is a parameter because only ImportJnxFile takes it from the header; a map gets 0.
udb::JnxOverlayData_t OverlayOf(const File_t& file, const std::wstring& path,
                                const TileCounts_t& tiles, std::uint32_t drawOrder) {
    const SupplementalInfo_t& info = file.SupplementalInfo();
    return {path,
            info.texts[0],
            info.texts[1],
            info.texts[2],
            info.texts[3],
            info.value,
            file.Header().box,
            info.providerLayers,
            info.subscriptionType,
            false,
            tiles.expected,
            tiles.completed,
            tiles.failed,
            drawOrder};
}

// Counts tile infos, not tiles: a file without infos gives 0 for every state.
std::int32_t CountTiles(const File_t& file, DownloadState_t state) {
    return static_cast<std::int32_t>(std::ranges::count_if(
        file.SupplementalInfo().tileInfos, [&](const auto& info) { return info->state == state; }));
}

// The database changes the key in place. The key is not inserted here; the callers do that.
udb::JnxOverlayDataId_t UniqueKey(const udb::Database_t& database, const std::wstring& name) {
    udb::JnxOverlayDataId_t key{udb::Name_t(name)};
    database.jovl_unique_key(key);
    return key;
}

std::optional<Header_t> HeaderOf(const std::wstring& path) {
    try {
        File_t file;
        file.ReadHeader(path, false);
        return file.Header();
    } catch (const FileException_t&) {
        return std::nullopt;
    }
}

std::wstring PathOf(const udb::JnxOverlayData_t& overlay) {
    return overlay.JnxFilePath().IsKnown() ? overlay.JnxFilePath().GetValue() : std::wstring();
}

// Gives the path of the file that the new overlay is to have; none when it could not be copied.
std::wstring BringIn(const std::wstring& source, const std::wstring& destination,
                     const udb::Database_t& database) {
    // Compared in normalized form, so that a second spelling of the same path does not lead to
    // copying a file onto itself.
    const bool isInPlace = win::NormalizePath(source) == win::NormalizePath(destination);
    if (isInPlace || !win::FileExists(source)) {
        return destination;
    }
    // The check asks this database alone; it knows nothing of files that another one uses. The
    // empty path for a failed copy makes the caller's ReadHeader throw, which ends the import.
    return udb::CopyUnlessThere(
               source, destination,
               [&database](const std::wstring& path) { return database.JnxFileIsUsed(path); })
        .value_or(std::wstring());
}

}  // namespace

glo::Optional_t<udb::JnxOverlayDataId_t> ImportJnxFile(const std::wstring& source,
                                                       udb::Database_t& database,
                                                       const std::wstring& destination,
                                                       const glo::Optional_t<std::wstring>& name) {
    // Settled before anything is copied, so that a name already taken leaves no new file behind.
    const udb::JnxOverlayDataId_t key =
        name.IsKnown()
            ? UniqueKey(database, name.GetValue())
            : udb::JnxOverlayDataId_t(udb::Name_t(base::file::PathComponents_t(source).base));
    if (database.RasterOverlays().contains(key)) {
        return {};
    }
    try {
        const std::wstring path = BringIn(source, destination, database);
        File_t file;
        file.ReadHeader(path, true);
        // Pending tiles appear in no count. Of four tiles with two complete, one failed and one
        // pending, this makes 0, 2 and 1.
        const TileCounts_t tiles{0, CountTiles(file, DownloadState_t::Complete),
                                 CountTiles(file, DownloadState_t::Failed)};
        database.jovl_insert(key, OverlayOf(file, path, tiles, file.Header().drawOrder));
        database.transaction_complete();
        return key;
    } catch (const std::exception&) {
        return {};
    }
}

void ReadMapJnxFile(const std::wstring& path, udb::Database_t& database, const std::wstring& name) {
    try {
        File_t file;
        file.ReadHeader(path, true);
        // Every tile info counts as both expected and completed, whatever its state: the same four
        // tiles make 4, 4 and 0.
        const auto count = static_cast<std::int32_t>(file.SupplementalInfo().tileInfos.size());
        database.jovl_insert(UniqueKey(database, name),
                             OverlayOf(file, path, {count, count, 0}, 0));
        database.transaction_complete();
    } catch (const std::exception&) {  // it is in the log
    }
}

std::wstring ImportJnxFilePath(const std::wstring& source, const std::wstring& folder) {
    try {
        File_t file;
        // Reads the whole file, not just the header, so that one cut short gives no path to import
        // to.
        file.Read(source);
        return PathForName(folder, file.SupplementalInfo().texts[0]);
    } catch (const std::exception&) {
        return {};
    }
}

std::wstring JnxFileExportPath(const udb::JnxOverlayDataId_t& key, const std::wstring& folder) {
    return PathForName(folder, key.Name().Str());
}

void WriteJnxFile(const udb::JnxOverlayData_t& overlay, const std::wstring& destination) {
    if (!overlay.JnxFilePath().IsKnown()) {
        return;
    }
    // The header is checked before the copying, so a file of another kind never reaches the
    // destination.
    if (!HeaderOf(PathOf(overlay)) || !win::CopyFile(PathOf(overlay), destination)) {
        throw FileWriteException_t(__FILE__, __LINE__, destination);
    }
    // So far only the header was looked at. This throws when the damage lies further on; the copy
    // is in place by then.
    File_t().Read(destination);
}

// Leaves the id as it was when it returns false.
bool JnxProviderId(const std::wstring& path, std::uint32_t& id) {
    const auto header = HeaderOf(path);
    if (header) {
        id = header->providerId;
    }
    return header.has_value();
}

bool JnxFileVersion(const udb::JnxOverlayData_t& overlay, std::uint32_t& version) {
    const auto header = HeaderOf(PathOf(overlay));
    if (header) {
        version = header->version;
    }
    return header.has_value();
}

bool IsUserDataJnxFile(std::uint32_t providerId) {
    return providerId < cFirstMapProviderId;
}

bool HasUnsupportedFileVersion(const udb::JnxOverlayData_t& overlay,
                               const std::set<std::uint32_t>& supported) {
    File_t file;
    // The order matters: the header is asked for its version only after a read that worked.
    return !file.TryRead(PathOf(overlay)) || !supported.contains(file.Header().version);
}

bool HasFailedDownloads(const udb::JnxOverlayData_t& overlay) {
    File_t file;
    return !file.TryRead(PathOf(overlay)) || file.HasFailedDownloads();
}

std::wstring PathForName(const std::wstring& folder, const std::wstring& name) {
    // The ending is added first, so that it is part of the one component: "../out" becomes
    // "..%2Fout.jnx".
    return folder + base::file::SafeComponent(name + L".jnx");
}

}  // namespace jnx

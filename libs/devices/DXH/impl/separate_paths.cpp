/*
 * Hands out places in one folder so that files of the same name don't replace each other. The
 * public methods differ in how they see what lies at a place; For does the search, from the file's
 * own name through numbered ones, until a place is free or holds this very file. Names from the
 * database and places given out earlier are both kept in mTaken, while mPlaces remembers the
 * answer for each file. ReceiveApart asks for a place and copies only if that still needs the
 * file.
 */
#include "DXH/impl/separate_paths.h"

#include "DXH/files/device_cache.h"
#include "GLO/text.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/database/database.h"
#include "UDB/files/copies.h"
#include "WIN/files/file_names.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"

namespace dxh {

namespace {

using base::file::NormalizePath;

std::wstring NameOf(const std::wstring& path) {
    return base::file::SafeComponent(
        base::file::PathComponents_t(NormalizePath(path)).BaseExtension());
}

bool HaveSameContent(const DeviceXferIntf_t& files, const std::wstring& path,
                     const std::wstring& localPath, const TransferContext_t& context) {
    const std::uint64_t size = files.FileSize(path);  // some MTP devices say 0 of every file
    // Different sizes settle it without reading the file from the device. A size of 0 tells
    // nothing, so then the content is compared.
    if (size != 0 && size != win::FileSize(localPath)) {
        return false;
    }
    bool isSame = false;
    ReadEach(files, {path}, context, [&](const std::wstring& hostPath) {
        isSame = udb::HaveSameContent(hostPath, localPath);
    });
    // After a cancel isSame may still be false, which would look like another file and send the
    // search on to the next name.
    ThrowIfCancelled(context.cancelRequested);
    return isSame;
}

// A place that is taken may belong to a photo of the same second from another folder.
bool IsCopy(const DeviceXferIntf_t& files, const std::wstring& path, const std::wstring& localPath,
            bool isTaken, const TransferContext_t& context) {
    return (!isTaken && IsSameFile(files, path, localPath)) ||
           HaveSameContent(files, path, localPath, context);
}

}  // namespace

// The closing slash keeps "C:/Photos2/a.jpg" from counting as inside "C:/Photos", and lets names
// be joined on directly.
SeparatePaths_t::SeparatePaths_t(const std::wstring& folder, const udb::Database_t& database)
    : mFolder(NormalizePath(folder + L"/")) {
    for (const auto& [key, waypoint] : database.Waypoints()) {
        Take(waypoint.PhotoPath());
        for (const std::wstring& link : waypoint.Links()) {
            Take(link);
        }
    }
    for (const auto& [key, overlay] : database.RasterOverlays()) {
        if (overlay.JnxFilePath().IsKnown()) {
            Take(overlay.JnxFilePath().GetValue());
        }
    }
}

SeparatePaths_t::Place_t SeparatePaths_t::ForReceived(const std::wstring& path,
                                                      const DeviceXferIntf_t& files,
                                                      const TransferContext_t& context) {
    return For(path, NameOf(path), [&](const std::wstring& place, bool isTaken) {
        return win::FileExists(place) ? std::optional(IsCopy(files, path, place, isTaken, context))
                                      : std::nullopt;
    });
}

SeparatePaths_t::Place_t SeparatePaths_t::ForSent(const std::wstring& localPath,
                                                  const DeviceXferIntf_t& files,
                                                  const TransferContext_t& context) {
    const std::wstring name = win::RemoveInvalidFilenameCharacters(NameOf(localPath), L'_');
    return For(localPath, name, [&](const std::wstring& place, bool isTaken) {
        return files.FileExists(place)
                   ? std::optional(IsCopy(files, place, localPath, isTaken, context))
                   : std::nullopt;
    });
}

std::wstring SeparatePaths_t::ForMissing(const std::wstring& file) {
    // The answer is always that nothing is there, so the search steps over taken names only and
    // doesn't look at the disk.
    return For(file, NameOf(file), [](const std::wstring&, bool) { return std::nullopt; }).path;
}

SeparatePaths_t::Place_t SeparatePaths_t::For(const std::wstring& file, const std::wstring& name,
                                              const IsThere_t& isThere) {
    const std::wstring path = NormalizePath(file);
    // Asked again for the same file, this gives the same place without a new search, and says that
    // no copy is needed.
    if (const auto known = mPlaces.find(path); known != mPlaces.end()) {
        return {known->second, false};
    }
    std::wstring place = mFolder + name;
    while (true) {
        const bool isTaken = mTaken.contains(glo::toupperstr(place));
        const std::optional<bool> hasFile = isThere(place, isTaken);
        // If a file is there, it must be the same one, and then the place fits even if it is
        // taken. If none is there, the place must not be taken. When "IMG_1.JPG" holds another
        // photo, the answer is false and the loop goes on; "IMG_1 (2).JPG", with no file and not
        // taken, is given with needsFile true.
        if (hasFile.value_or(!isTaken)) {
            Take(place);
            mPlaces[path] = place;
            return {place, !hasFile};
        }
        place = mFolder + base::file::IncrementFileName(place);
    }
}

void SeparatePaths_t::Take(const std::wstring& path) {
    // Paths elsewhere can't clash with a place in this folder, so callers may pass whatever a
    // record names.
    if (IsInFolder(path)) {
        mTaken.insert(glo::toupperstr(path));
    }
}

std::wstring ReceiveApart(const DeviceXferIntf_t& files, const std::wstring& path,
                          SeparatePaths_t& places, const TransferContext_t& context) {
    const auto [copy, needsFile] = places.ForReceived(path, files, context);
    if (needsFile) {
        SyncDeviceFileToCacheFile(files, path, copy, context.cancelRequested, context.progress);
        // Without this, the path of a copy cut short would be returned as if it were whole.
        ThrowIfCancelled(context.cancelRequested);
    } else {
        // The content is there already, so only the date is brought into line with the device's
        // file.
        TakeOverDate(copy, files.ModificationDate(path));
    }
    return copy;
}

}  // namespace dxh

/*
 * Turns the ground overlays of a KML or KMZ file into one overlay in the database, with a folder
 * of its own. Import reads the candidates, makes the folder, has Pictures_t bring in the pictures,
 * writes the KMZ and only then stores the overlay. The folder removes itself unless Keep is called
 * as the last step, so an exception anywhere before that cleans up the files. ImportImagery turns
 * what is thrown into InvalidKmlFile_t.
 */
#include "KML/imagery.h"

#include <map>

#include "GLO/text.h"
#include "KML/impl/ground_overlays.h"
#include "KML/impl/source.h"
#include "UDB/data_folders.h"
#include "UDB/database/database.h"
#include "UDB/files/copies.h"
#include "UDB/overlays/overlay_paths.h"
#include "WIN/files/file_error.h"
#include "WIN/files/folders.h"
#include "WIN/files/workspace.h"
#include "WIN/system_info.h"
#include "base/string.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace kml {

namespace {

using base::file::SafeComponent;
using base::file::SystemPath;

bool IsWebAddress(const std::wstring& reference) {
    const std::wstring address = base::string::ToLower(reference);
    return address.starts_with(L"http://") || address.starts_with(L"https://");
}

// The folder of a new overlay. It goes with all that it holds, unless it is kept.
class NewFolder_t {
public:
    NewFolder_t(const std::wstring& parent, const udb::KmlOverlayDataId_t& key) : mParent(parent) {
        const std::wstring path = udb::KmlOverlayPath(key, parent, {});
        const auto created = udb::CreateNewFolder(path);
        if (!created) {
            // The destructor doesn't run for an object whose constructor throws, so the parent has
            // to be cleaned up here.
            RemoveParentIfEmpty();
            throw win::FileError_t(__FILE__, __LINE__, path);
        }
        // The folder may have another name than the one asked for, when that is taken: "Alps 1"
        // instead of "Alps".
        mPath = *created;
    }
    ~NewFolder_t() {
        if (!mIsKept) {
            // The overlay's folder must go first, or the parent could not be empty.
            plat::fs::RemoveAll(SystemPath(mPath));
            RemoveParentIfEmpty();
        }
    }
    NewFolder_t(const NewFolder_t&) = delete;
    NewFolder_t& operator=(const NewFolder_t&) = delete;

    const std::wstring& Path() const { return mPath; }
    void Keep() { mIsKept = true; }

private:
    void RemoveParentIfEmpty() const {
        if (udb::IsOwnFile(mParent)) {
            // Relies on Remove, unlike RemoveAll, to leave a folder that still holds something,
            // such as another overlay.
            plat::fs::Remove(SystemPath(mParent));
        }
    }

    std::wstring mParent;
    std::wstring mPath;
    bool mIsKept = false;
};

// Brings the pictures of ground overlays into the overlay's folder, each once.
class Pictures_t {
public:
    Pictures_t(impl::Source_t& source, const std::wstring& folder, const std::wstring& kmzPath)
        : mSource(source), mFolder(folder), mKmzPath(kmzPath) {}

    // False when it has none.
    bool Provide(const udb::KmlGroundOverlayId_t& id, udb::KmlGroundOverlay_t& overlay) {
        if (!overlay.Icon().IsKnown() || !overlay.Icon().GetValue().href.IsKnown()) {
            return false;
        }
        const std::wstring reference = overlay.Icon().GetValue().href.GetValue();
        const bool isDownloadable = IsWebAddress(reference);
        // A web picture gets a path named after the overlay's id, where no file exists yet. Others
        // are copied at once, and an empty path means that the source doesn't have the picture.
        const std::wstring path = isDownloadable ? mFolder + id.WideText() : CopyOf(reference);
        if (path.empty()) {
            return false;
        }
        // All ground overlays of an import name the same KMZ.
        overlay.FilePath(mKmzPath);
        overlay.ImagePath(path, false, isDownloadable);
        return true;
    }

private:
    std::wstring CopyOf(const std::wstring& reference) {
        const auto name = mSource.Find(reference);
        if (!name) {
            return {};
        }
        // Keyed by the name that the source found, not by the reference, so different spellings of
        // one picture share a copy.
        const auto [copy, isNew] = mCopies.try_emplace(*name);
        if (isNew) {
            copy->second = PathFor(*name);
            win::EnsureValidPath(copy->second);
            mSource.CopyOut(*name, copy->second);
        }
        return copy->second;
    }

    // Two names may come to one path, where a character is escaped or letter case is not minded.
    std::wstring PathFor(const std::wstring& name) const {
        std::wstring path = mFolder;
        for (const std::wstring& component : glo::StrTokenize(name, L"/")) {
            path += SafeComponent(component) + L"/";
        }
        path.pop_back();
        // The KMZ is written after the pictures, so Exists can't see it yet and its path is
        // compared as well. A picture called "Alps.kmz" next to the KMZ of that name becomes "Alps
        // (2).kmz".
        while (path == mKmzPath || plat::fs::Exists(SystemPath(path))) {
            path =
                base::file::PathComponents_t(path).directory + base::file::IncrementFileName(path);
        }
        return path;
    }

    impl::Source_t& mSource;
    std::wstring mFolder;
    std::wstring mKmzPath;
    std::map<std::wstring, std::wstring> mCopies;  // paths by name
};

udb::KmlOverlayDataId_t Import(const std::wstring& path, const std::wstring& folderName,
                               udb::Database_t& database) {
    const auto source = impl::Source_t::Open(path);
    std::vector<udb::KmlGroundOverlay_t> candidates = impl::ReadGroundOverlays(source->Document());

    udb::KmlOverlayDataId_t key(udb::Name_t(base::file::PathComponents_t(path).base));
    // Must come before the folder and the KMZ are named, as both names are made from the key.
    database.kovl_unique_key(key);
    NewFolder_t folder(udb::FolderOfContent(win::AppWorkspace() + folderName + L"/", path), key);
    const std::wstring kmzPath = folder.Path() + KmzFileName(key);

    Pictures_t pictures(*source, folder.Path(), kmzPath);
    udb::KmlOverlayData_t::GroundOverlayList_t usable;
    geo::Box_t box;
    for (udb::KmlGroundOverlay_t& candidate : candidates) {
        const udb::KmlGroundOverlayId_t id(win::CreateGUID());
        // The box is checked first, so that no picture is copied for an overlay that is left out.
        // The id given to Provide must be the one it is stored under, since the path of a web
        // picture contains it.
        if (candidate.HasBoundingBox() && pictures.Provide(id, candidate)) {
            box = box.Union(candidate.BoundingBox());
            usable.emplace_back(id, std::move(candidate));
        }
    }
    if (usable.empty()) {
        throw InvalidKmlFile_t(__FILE__, __LINE__, L"No ground overlay with a box and a picture");
    }
    source->WriteKmz(kmzPath);

    udb::KmlOverlayData_t overlay(usable, box, folder.Path());
    try {
        database.kovl_insert_new(key, overlay, {usable.begin(), usable.end()});
    } catch (...) {  // an observer may throw when it is stored already
        // The folder is about to be removed, so an overlay that was stored in spite of the
        // exception must not stay and point to it.
        database.kovl_erase(key);
        throw;
    }
    folder.Keep();
    return key;
}

}  // namespace

udb::KmlOverlayDataId_t ImportImagery(const std::wstring& path, const std::wstring& folderName,
                                      udb::Database_t& database,
                                      const std::wstring& /*cacheFolder*/,
                                      const std::set<std::wstring>& /*keptFiles*/) {
    try {
        return Import(path, folderName, database);
    } catch (const base::except::Exception_t& error) {
        throw InvalidKmlFile_t(__FILE__, __LINE__, error.Reason());
    } catch (const std::exception& error) {
        throw InvalidKmlFile_t(__FILE__, __LINE__, plat::ReadableWide(error.what()));
    }
}

std::wstring KmzFileName(const udb::KmlOverlayDataId_t& key) {
    return SafeComponent(key.Name().Str() + L".kmz");
}

std::wstring KmzFileImportPath(const std::wstring& path, const std::wstring& folder) {
    // Only the file's own name is used, so "in/Alps.kmz" goes to "Alps.kmz" in the folder.
    const base::file::PathComponents_t components(base::file::BackslashFreePath(path));
    return folder + SafeComponent(components.BaseExtension());
}

}  // namespace kml

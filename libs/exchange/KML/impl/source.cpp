/*
 * Gives access to a KML document and its pictures, whether they are packed in a KMZ or lie in a
 * folder. Open picks the class by the first bytes of the file. Find turns a reference from the
 * document into a name, which CopyOut then takes, and WriteKmz packs the result. Both classes
 * share NameOf, so names look alike in both and can't climb above the top folder.
 */
#include "KML/impl/source.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <vector>

#include "FIL/file.h"
#include "GLO/text.h"
#include "GLO/uri.h"
#include "KML/imagery.h"
#include "UDB/files/image_files.h"
#include "WIN/files/file_error.h"
#include "WIN/files/file_operations.h"
#include "ZIP/archive.h"
#include "ZIP/zip_file.h"
#include "base/files/path.h"
#include "base/string.h"
#include "plat/fs.h"

namespace kml::impl {

namespace {

// 1 GiB. Limits what is unpacked from an archive and also the size of a plain document.
constexpr std::uint64_t cMostUnpackedBytes = 1 << 30;
constexpr wchar_t cUsualDocumentName[] = L"doc.kml";

bool IsDocumentName(const std::wstring& name) {
    return base::string::ToLower(name).ends_with(L".kml");
}

// Covers "C:\a.png" as well as "C:a.png", and paths that start with either slash.
bool IsAbsolute(const std::wstring& path) {
    const bool hasDrive = path.size() > 1 && path[1] == L':';
    return hasDrive || path.starts_with(L'/') || path.starts_with(L'\\');
}

// None for a path that is absolute or leads out of the top folder.
std::optional<std::wstring> NameOf(const std::wstring& folder, const std::wstring& path) {
    if (IsAbsolute(path)) {
        return std::nullopt;
    }
    // Resolves the path purely as text. Folder "files/" with "../img/./a.png" gives "img/a.png",
    // while "../../a.png" finds nothing left to remove and gives none.
    std::vector<std::wstring> components;
    for (const std::wstring& component : glo::StrTokenize(folder + path, L"/\\")) {
        if (component == L"..") {
            if (components.empty()) {
                return std::nullopt;
            }
            components.pop_back();
        } else if (component != L".") {
            components.push_back(component);
        }
    }
    std::wstring name;
    for (const std::wstring& component : components) {
        name += (name.empty() ? L"" : L"/") + component;
    }
    return name;
}

// With links followed: one could make any file of the user's a part of the overlay.
bool LiesBelow(const std::wstring& folder, const std::wstring& name) {
    const auto resolved = [](const std::wstring& path) {
        return std::filesystem::canonical(base::file::SystemPath(path));
    };
    // Once resolved, a file outside the folder has a relative path that starts with "..": a link
    // in C:/trip/ to C:/other/b.jpg gives "../other/b.jpg". The added "." keeps the path from
    // being empty when the folder is. std::filesystem::canonical throws if a path doesn't exist.
    return *resolved(folder + name).lexically_relative(resolved(folder + L".")).begin() != "..";
}

void Copy(const std::wstring& from, const std::wstring& to) {
    if (!win::CopyFile(from, to)) {
        throw win::FileError_t(__FILE__, __LINE__, to);
    }
}

class Kmz_t : public Source_t {
public:
    explicit Kmz_t(const std::wstring& path) : mPath(path), mArchive(path, cMostUnpackedBytes) {
        for (const zip::Archive_t::Entry_t& entry : mArchive.Entries()) {
            const auto name = NameOf({}, entry.name);
            // Folders have entries of their own that end in "/". They are left out, as are entries
            // whose names NameOf refuses.
            if (name && !entry.name.ends_with(L'/')) {
                // emplace keeps the first of several entries with the same name.
                mEntries.emplace(*name, entry);
                // The first KML file in the archive's order is the document, whatever it is
                // called.
                if (mDocument.empty() && IsDocumentName(*name)) {
                    mDocument = *name;
                }
            }
        }
        if (mDocument.empty()) {
            throw InvalidKmlFile_t(__FILE__, __LINE__, L"The archive holds no KML document");
        }
    }

    // The constructor has put mDocument among the entries, so at() finds it. CopyOut throws
    // std::out_of_range for an unknown name.
    std::string Document() override { return mArchive.Read(mEntries.at(mDocument)); }
    void CopyOut(const std::wstring& name, const std::wstring& path) override {
        mArchive.Extract(mEntries.at(name), path);
    }
    // The archive is copied whole, so it doesn't matter what was copied out before.
    void WriteKmz(const std::wstring& path) override { Copy(mPath, path); }

private:
    std::wstring FolderOfDocument() const override {
        return base::file::PathComponents_t(mDocument).directory;
    }
    bool Has(const std::wstring& name) const override { return mEntries.contains(name); }

    std::wstring mPath;
    zip::Archive_t mArchive;
    std::map<std::wstring, zip::Archive_t::Entry_t> mEntries;
    std::wstring mDocument;
};

class PlainFile_t : public Source_t {
public:
    explicit PlainFile_t(const std::wstring& path)
        : mPath(path), mFolder(base::file::PathComponents_t(path).directory) {}

    std::string Document() override {
        std::string document;
        // A true result means failure.
        if (plat::fs::ReadFile(base::file::SystemPath(mPath), document, cMostUnpackedBytes)) {
            throw win::FileError_t(__FILE__, __LINE__, mPath);
        }
        return document;
    }

    void CopyOut(const std::wstring& name, const std::wstring& path) override {
        Copy(mFolder + name, path);
        // WriteKmz packs this copy and not the original, so the copy must still be there by then.
        // Copying the same name again replaces the path.
        mCopies[name] = path;
    }

    void WriteKmz(const std::wstring& path) override {
        zip::ZipFile_t kmz(path);
        // The document goes to the top of the archive and the pictures keep their names relative
        // to it, so its relative references still fit. Find refuses names that end in .kml, so no
        // picture found by it can take the document's name.
        kmz.AddFile(mPath, cUsualDocumentName);
        for (const auto& [name, copy] : mCopies) {
            kmz.AddFile(copy, name);
        }
        kmz.Zip();
    }

private:
    std::wstring FolderOfDocument() const override { return {}; }
    bool Has(const std::wstring& name) const override {
        // The folder may also hold the user's own files.
        return udb::IsPicture(mFolder + name) && LiesBelow(mFolder, name);
    }

    std::wstring mPath;
    std::wstring mFolder;
    std::map<std::wstring, std::wstring> mCopies;  // paths by name
};

}  // namespace

std::unique_ptr<Source_t> Source_t::Open(const std::wstring& path) {
    std::string start(2, '\0');
    fil::File_t(path).Read(start.data(), start.size());
    // ZIP archives start with these letters, so a KMZ is recognised under any file extension.
    if (start == "PK") {
        return std::make_unique<Kmz_t>(path);
    }
    return std::make_unique<PlainFile_t>(path);
}

// A reference is an address, but most programs write the file's name without escapes.
std::optional<std::wstring> Source_t::Find(const std::wstring& reference) const {
    // The literal text goes first: for "my%20map.png" a file of just that name wins over "my
    // map.png". Decoding comes before NameOf, so an escaped ".." is resolved like a plain one.
    for (const std::wstring& path : {reference, glo::DecodeUri(reference)}) {
        const auto name = NameOf(FolderOfDocument(), path);
        if (name && !IsDocumentName(*name) && Has(*name)) {
            return name;
        }
    }
    return std::nullopt;
}

}  // namespace kml::impl

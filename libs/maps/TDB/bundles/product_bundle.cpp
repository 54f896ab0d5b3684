/*
 * Reads the XML description of a bundle, in version 2 or else in version 1, and turns it into a
 * family and its products. The constructor parses and keeps the document; Info then walks it
 * through AddContents, which is shared by both versions and picks the matching MakeFamily and
 * FillInPaths by the type of the root. Each path from a description passes through LeadsOut before
 * it gets into the result. A file can also be added to a version 2 description, but only in
 * memory.
 */
#include "TDB/bundles/product_bundle.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <utility>

#include "GLO/text.h"
#include "TDB/bundles/mp1.h"
#include "TDB/bundles/mp2.h"
#include "TDB/exception.h"
#include "TDB/impl/paths.h"
#include "WIN/encoding.h"
#include "XML/error.h"
#include "XML/reader.h"
#include "XML/writer.h"
#include "base/files/path.h"
#include "plat/utf8.h"

namespace tdb {

namespace {

using impl::AsFolder;
using Path_t = std::optional<std::wstring>;

// A description may come from a stranger, and would bring the user's other files into the images
// for devices. So what it names outside of its bundle counts as missing.
bool LeadsOut(const std::wstring& bundle, const std::wstring& path) {
    // Both names are normalized first, so that dots in the middle count: /m/A.qmap/../B.qmap/x
    // becomes /m/B.qmap/x, which seen from /m/A.qmap is ../B.qmap/x and leads out. The result is
    // empty if one name is absolute and the other is not.
    const auto normal = [](const std::wstring& name) {
        return std::filesystem::path(base::file::SystemPath(base::file::NormalizePath(name)))
            .lexically_normal();
    };
    const std::filesystem::path way = normal(path).lexically_relative(normal(bundle));
    return way.empty() || *way.begin() == "..";
}

// As written when nothing is there. Empty when it leads out of the bundle.
std::wstring Spelled(const std::wstring& bundle, const std::wstring& path) {
    return LeadsOut(bundle, path) ? std::wstring() : impl::FindOnDisk(path).value_or(path);
}

Path_t ExistingOrReported(const std::wstring& bundle, const std::wstring& path) {
    // Stricter than Spelled: a path with nothing there gives no value. One that leads out is
    // reported as missing in the same way.
    Path_t found = LeadsOut(bundle, path) ? std::nullopt : impl::FindOnDisk(path);
    if (!found) {
        std::fprintf(stderr, "Missing file: %s\n", plat::ReadableUtf8(path).c_str());
    }
    return found;
}

std::wstring DescriptionPath(const std::wstring& folder, const std::wstring& name) {
    const std::wstring path = Spelled(folder, folder + name);
    // The name in lower case is returned unchecked, so the caller still has to test whether the
    // file can be read.
    return impl::IsReadableFile(path) ? path : folder + glo::tolowerstr(name);
}

template <typename Root>
bool HasRoot(const xml::Document_t& document) {
    // Also false for a document without a root, as the cast of a null pointer gives null.
    return dynamic_cast<const Root*>(document.Root.Get()) != nullptr;
}

template <typename Root>
bool TryToRead(const std::wstring& path, const xml::Namespaces_t& namespaces,
               xml::Document_t& document) {
    if (!impl::IsReadableFile(path)) {
        return false;
    }
    // A description that breaks the XML rules or has the root of another version counts as not
    // there, so that the constructor can go on to the next version. Exceptions of other kinds pass
    // through.
    try {
        xml::IFileStream_t input(path, namespaces);
        document.Read(input);
        return HasRoot<Root>(document);
    } catch (const xml::Exception_t&) {
        return false;
    }
}

std::uint16_t HalfOfProductId(const xml::positiveInteger_t& id) {
    // Checked before the cast, which would turn 65536 into 0 and so into the id of another
    // product.
    if (!std::in_range<std::uint16_t>(id.Value)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"map product ID above 65535");
    }
    return static_cast<std::uint16_t>(id.Value);
}

// Version 1.

// Finds what is named relative to one of the bundle's folders.
class Folder_t {
public:
    // Keeps references only, so both strings have to outlive the object. Names are appended to the
    // path as they are, so it has to end with a slash.
    Folder_t(const std::wstring& bundle, const std::wstring& path) : mBundle(bundle), mPath(path) {}

    Path_t File(const xml::Optional_t<xml::string_t>& name) const {
        // A name that the description leaves out gives no value without a report; only one that is
        // given but not found is reported.
        return name.IsKnown() ? ExistingOrReported(mBundle, mPath + name.GetValue().Value)
                              : Path_t();
    }
    Path_t Folder(const xml::Optional_t<xml::string_t>& name) const {
        return name.IsKnown() ? ExistingOrReported(mBundle, mPath + AsFolder(name.GetValue().Value))
                              : Path_t();
    }
    std::vector<std::wstring> Files(const xml::Vector_t<xml::string_t>& names) const {
        std::vector<std::wstring> paths;
        for (const xml::string_t& name : names) {
            // Keeps the order of the description and drops what is not found.
            if (const Path_t path = ExistingOrReported(mBundle, mPath + name.Value)) {
                paths.push_back(*path);
            }
        }
        return paths;
    }

private:
    const std::wstring& mBundle;
    const std::wstring& mPath;
};

Family_t MakeFamily(const std::wstring& bundle, std::uint16_t id, const mp1::Family_t& family) {
    // The bundle appears twice: as the limit that no path may leave, and as the folder that the
    // family's paths start from.
    const Folder_t folder(bundle, bundle);
    Family_t::MainFiles_t files;
    files.idxFile = folder.File(family.IDX);
    files.mdrFolder = folder.Folder(family.MDR);
    files.trfFile = folder.File(family.TRF);
    files.typFile = folder.File(family.TYP);
    return Family_t(id, family.Name.Value, InstallType_t::Bundle, FileSystemType_t::Bundle, files,
                    Family_t::FurtherFiles_t());
}

void FillInPaths(const std::wstring& bundle, const mp1::Product_t& product, ProductInfo_t& info) {
    const Path_t path = Folder_t(bundle, bundle).Folder(product.Directory);
    if (!path) {  // its paths stay empty; relative ones would lead into the working folder
        return;
    }
    const Folder_t folder(bundle, *path);
    info.productFolder = *path;
    // The base map and the TDB file keep their paths even if nothing is there. The notice and the
    // logos below are left out in that case.
    info.baseMapFolder = Spelled(bundle, *path + AsFolder(product.BaseMap.Value));
    info.tdbFile = Spelled(bundle, *path + product.TDB.Value);
    if (const Path_t notice = folder.File(product.Notice)) {
        info.notice = {*notice, win::SystemEncoding()};
    }
    info.startupLogos = folder.Files(product.StartupLogo);
    info.aboutLogos = folder.Files(product.AboutLogo);
    info.mapLogosFolder = folder.Folder(product.MapLogosPath);
}

// Version 2.

bool ListsFiles(const mp2::Family_t& family) {
    // Files without a family id do not count, since AddContents makes a family only for a known
    // id.
    return family.ID.IsKnown() && family.Files.IsKnown();
}

Family_t MakeFamily(const std::wstring& bundle, std::uint16_t id, const mp2::Family_t& family) {
    Family_t::MainFiles_t files;
    Family_t::ExtraFiles_t extraFiles;
    const xml::Vector_t<mp2::File_t> none;
    // A family that lists no files goes through the empty vector and gets no paths.
    for (const mp2::File_t& file : ListsFiles(family) ? family.Files.GetValue().File : none) {
        const std::wstring& key = file.id.Value;
        const std::wstring path = Spelled(bundle, bundle + file.Value);
        // Only a path that leads out is empty here; a file that is merely missing keeps its path
        // as written.
        if (path.empty()) {
            continue;
        }
        // The keys are compared exactly, so "idx" would end up among the extra files. If one of
        // these four keys is listed twice, the later file counts.
        if (key == L"IDX") {
            files.idxFile = path;
        } else if (key == L"MDR") {
            files.mdrFolder = AsFolder(path);
        } else if (key == L"TRF") {
            files.trfFile = path;
        } else if (key == L"TYP") {
            files.typFile = path;
        } else {
            extraFiles.emplace(key, path);
        }
    }
    return Family_t(id, family.Name.Value, InstallType_t::Bundle, FileSystemType_t::Bundle, files,
                    extraFiles);
}

std::vector<std::wstring> PathsWithId(const std::wstring& bundle, const std::wstring& folder,
                                      const mp2::Files_t& files, const std::wstring& id) {
    std::vector<std::wstring> paths;
    for (const mp2::File_t& file : files.File) {
        if (file.id.Value == id) {
            paths.push_back(Spelled(bundle, folder + file.Value));
        }
    }
    // Spelled gives an empty string for a path that leads out, which must not pass for a file.
    std::erase(paths, std::wstring());
    return paths;
}

void FillInPaths(const std::wstring& bundle, const mp2::Product_t& product, ProductInfo_t& info) {
    const std::wstring folder = Spelled(bundle, bundle + AsFolder(product.Directory.Value));
    const auto listed = [&](const wchar_t* id) {
        return PathsWithId(bundle, folder, product.Files, id);
    };

    const auto tdbFiles = listed(L"TDB");
    // A product with no TDB file listed, or only with some that lead out, counts as damaged. A
    // listed one that is missing on disk does not, as Spelled keeps its path.
    if (tdbFiles.empty()) {
        throw BadProductInstallation_t(__FILE__, __LINE__, info.name, {});
    }
    info.productFolder = folder;
    info.baseMapFolder = Spelled(bundle, folder + AsFolder(product.BaseMap.Value));
    // The last one listed counts, as for the notices below.
    info.tdbFile = tdbFiles.back();
    // The notice in UTF-8 goes first; the plain one, in the system's encoding, is used only
    // without it.
    if (const auto utf8 = listed(L"NoticeUtf8"); !utf8.empty()) {
        info.notice = {utf8.back(), win::Utf8Encoding()};
    } else if (const auto plain = listed(L"Notice"); !plain.empty()) {
        info.notice = {plain.back(), win::SystemEncoding()};
    }
    info.startupLogos = listed(L"StartupLogo");
    info.aboutLogos = listed(L"AboutLogo");
    if (product.MapLogosPath.IsKnown()) {
        const std::wstring logos =
            Spelled(bundle, folder + AsFolder(product.MapLogosPath.GetValue().Value));
        // An empty path becomes no value, so that the field is either unset or names a folder.
        info.mapLogosFolder = logos.empty() ? Path_t() : logos;
    }
}

// Both versions.

template <typename Description>
void AddContents(const std::wstring& bundle, const Description& family, Families_t& families,
                 ProductInfos_t& products) {
    // Without an id no family is added, and the products take 0 for the family's half of their
    // ids. No known id can clash with that, as the ids are positive.
    std::uint16_t familyId = 0;
    if (family.ID.IsKnown()) {
        familyId = HalfOfProductId(family.ID.GetValue());
        // An earlier bundle has this family already: none of this one's products are looked at,
        // even those that the other lacks.
        if (families.contains(familyId)) {
            return;
        }
        families.emplace(familyId, MakeFamily(bundle, familyId, family));
    }
    const bool isNt = family.DataFormat.Value == L"NT";
    for (const auto& product : family.SubProduct) {
        const std::uint32_t id = MakeProductId(familyId, HalfOfProductId(product.ID));
        // Happens if a description repeats a product id, or if two bundles without a family id
        // share one. The products after it are left out as well.
        if (products.contains(id)) {
            return;
        }
        ProductInfo_t info{.name = family.Name.Value,
                           .dataFormat = isNt ? DataFormat_t::Nt : DataFormat_t::Original,
                           .installType = InstallType_t::Bundle};
        // Comes before the emplace, so a product whose paths throw is not added. The family and
        // the products before it stay.
        FillInPaths(bundle, product, info);
        products.emplace(id, std::move(info));
    }
}

}  // namespace

ProductBundle_t::ProductBundle_t(const std::wstring& folder) : mFolder(AsFolder(folder)) {
    // Version 2 goes first, so a bundle with both descriptions is read as version 2. If that one
    // is absent or damaged, version 1 still gets its turn, and only its failure makes the bundle a
    // bad one.
    if (TryToRead<mp2::Family_t>(DescriptionPath(mFolder, L"Info_v2.xml"),
                                 mp2::Namespaces(mp2::gcSchema), mDescription)) {
        return;
    }
    const std::wstring path = DescriptionPath(mFolder, L"Info.xml");
    if (!TryToRead<mp1::Family_t>(path, mp1::Namespaces(mp1::gcSchema), mDescription)) {
        throw BadProductInstallation_t(__FILE__, __LINE__, path, {});
    }
}

void ProductBundle_t::Info(Families_t& families, ProductInfos_t& products) const {
    // The constructor lets only these two kinds of root through, so whatever is not version 2 is
    // version 1.
    if (IsMp2Bundle()) {
        AddContents(mFolder, mDescription.Root.Make<mp2::Family_t>(), families, products);
    } else {
        AddContents(mFolder, mDescription.Root.Make<mp1::Family_t>(), families, products);
    }
}

bool ProductBundle_t::IsMp2Bundle() const {
    return HasRoot<mp2::Family_t>(mDescription);
}

bool ProductBundle_t::IsFileAddedToMp2Bundle(const std::wstring& file,
                                             const std::wstring& id) const {
    if (!IsMp2Bundle()) {
        return false;
    }
    const auto& family = mDescription.Root.Make<mp2::Family_t>();
    // Both the path and the id are compared without regard to case. The path is matched against
    // the text of the description, relative to the bundle, and the disk is not asked.
    const glo::WNoCaseEqualTo_t isSame;
    return ListsFiles(family) &&
           std::ranges::any_of(family.Files.GetValue().File, [&](const mp2::File_t& listed) {
               return isSame(listed.Value, file) && isSame(listed.id.Value, id);
           });
}

void ProductBundle_t::AddFileToMp2Bundle(const std::wstring& file, const std::wstring& id) {
    base::Assert(IsMp2Bundle());
    // A copy, so the kept description does not change before the new text is read back.
    mp2::Family_t family = mDescription.Root.Make<mp2::Family_t>();
    if (!ListsFiles(family)) {
        return;
    }
    // Duplicates are not looked for here; IsFileAddedToMp2Bundle tells beforehand whether the file
    // is listed.
    family.Files.GetValue().File.emplace_back(file, id);

    // Through its text, so that the schema checks the result.
    xml::OStringStream_t text;
    family.Write(text);
    xml::IStringStream_t input(text.Str(), mp2::Namespaces(mp2::gcSchema));
    // An XML error is not caught here, unlike in TryToRead, and reaches the caller.
    mDescription.Read(input);
}

}  // namespace tdb

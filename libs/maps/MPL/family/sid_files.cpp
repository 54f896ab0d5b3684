/*
 * Opens a family's SID files and finds them again by type. LoadFileList fills mFiles in the order
 * of the family's own list, and a handle is simply an index into it, so a handle means something
 * only together with the list it was found in. SidFilesOfFamily builds one such list per thread
 * and family when it is first asked for.
 */
#include "MPL/family/sid_files.h"

#include "MPL/host.h"
#include "MPL/impl/products.h"
#include "MPL/sources/data_factory.h"
#include "TDB/product/family.h"
#include "UNT/core/lookup/sid_file.h"

namespace mpl {

void SidFileManager_t::LoadFileList(const tdb::Family_t& family) {
    mFiles.clear();
    for (const std::wstring& path : family.SidFiles()) {
        if (const unt::File_t file =
                EngineFile(ProductFileFactory().OpenProductFile(family.FileSystemType(), path))) {
            unt::MDB_sid_wa_type header;
            const bool isValid = mdb_sid_open_wa(file, header) == unt::Status_t::Ok;
            mFiles.push_back({file, isValid ? std::optional(header.sid_type) : std::nullopt});
        }
    }
}

bool SidFileManager_t::FileExists(std::uint16_t type, unt::SidHandle_t& index) const {
    for (unt::SidHandle_t next = index; next >= 0 && next < std::ssize(mFiles); ++next) {
        // An empty optional is unequal to every number, so a file with an unreadable header is
        // skipped here without a check of its own.
        if (mFiles[next].type == type) {
            index = next;
            return true;
        }
    }
    return false;
}

bool SidFileManager_t::NextFileExists(std::uint16_t type, unt::SidHandle_t& index) const {
    if (index >= std::ssize(mFiles)) {
        return false;
    }
    // The search runs on a copy, so the caller's index survives a failure. With types 5, 7, 5 and
    // a search for 5, index 0 becomes 2, and a second call starts at 3, finds nothing and leaves
    // 2.
    unt::SidHandle_t next = index + 1;
    const bool isFound = FileExists(type, next);
    index = isFound ? next : index;
    return isFound;
}

unt::File_t SidFileManager_t::Open(unt::SidHandle_t index) const {
    const bool isValid = index >= 0 && index < std::ssize(mFiles) && mFiles[index].type;
    return isValid ? mFiles[index].file : unt::File_t();
}

const SidFileManager_t& SidFilesOfFamily(std::uint16_t familyId) {
    // Never deleted, so the reference stays valid while other statics are destroyed at exit.
    static const auto& none = *new SidFileManager_t;
    thread_local impl::OfFamilies_t<SidFileManager_t> opened;
    const tdb::Family_t* family = impl::FamilyIfAny(familyId);
    return family == nullptr ? none : opened.Get(*family, [](const tdb::Family_t& unopened) {
        SidFileManager_t files;
        files.LoadFileList(unopened);
        return files;
    });
}

}  // namespace mpl

/*
 * Reserves a place in the "Recovered" folder by creating an empty file there, and removes it at
 * the end unless isNeeded is set.
 */
#include "DXH/impl/recovered_file.h"

#include "MTP/objects/mirror.h"
#include "WIN/files/file_names.h"
#include "WIN/files/folders.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace dxh {

using base::file::SystemPath;

RecoveredFile_t::RecoveredFile_t(const std::wstring& name) {
    const std::wstring folder = win::AppDataPath(L"Recovered");
    win::EnsureValidPath(folder);
    // Another program may take the name between its choice and the creation; then the next is
    // tried.
    do {
        mPath = folder + win::UniqueFileName(mtp::MirrorName(name), folder);
    } while (plat::fs::CreateFile(SystemPath(mPath)) == std::errc::file_exists);
}

RecoveredFile_t::~RecoveredFile_t() {
    if (!isNeeded) {
        plat::fs::Remove(SystemPath(mPath));
    }
}

}  // namespace dxh

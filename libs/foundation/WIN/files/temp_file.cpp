/*
 * Reserves a temporary file by creating it empty under a name made of prefix, process number and
 * suffix, and removes it with the object.
 */
#include "WIN/files/temp_file.h"

#include "WIN/files/folders.h"
#include "WIN/system_info.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/process.h"
#include "plat/utf8.h"

namespace win {

SmartTempFile_t::SmartTempFile_t(const std::wstring& prefix, const std::wstring& suffix,
                                 unsigned int)
    : mPath(AppTempPath() + prefix + std::to_wstring(plat::ProcessId()) + suffix) {
    constexpr unsigned int cOfThisUserAlone = 0600;
    // A taken name gets a GUID appended and is tried again; any other result ends the loop.
    while (plat::fs::CreateFile(base::file::SystemPath(mPath), cOfThisUserAlone) ==
           std::errc::file_exists) {
        mPath += plat::ReadableWide(CreateGUID());
    }
}

SmartTempFile_t::~SmartTempFile_t() {
    plat::fs::Remove(base::file::SystemPath(mPath));
}

const std::wstring& SmartTempFile_t::RootPath() {
    static const auto& path = *new std::wstring(AppTempPath());
    return path;
}

}  // namespace win

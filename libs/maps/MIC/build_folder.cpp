#include "MIC/build_folder.h"

#include "THR/cancel.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "base/files/path.h"

namespace mic {
namespace {

constexpr unsigned int cWaitMilliseconds = 100;

std::wstring EmptiedFolder() {
    const std::wstring folder = win::AppTempPath() + L"DxhIndexBuilder/";
    try {
        if (win::DirectoryExists(folder)) {
            win::RemoveFolderAndContents(folder);
        }
        return folder;
    } catch (const base::file::Exception_t&) {
        const std::wstring second = win::AppTempPath() + L"DxhIndexBuilder2/";
        if (win::DirectoryExists(second)) {
            win::RemoveFolderAndContents(second);
        }
        return second;
    }
}

}  // namespace

BuildLock_t::BuildLock_t(const thr::CancelRequested_t& cancelled) {
    const std::string folder = base::file::SystemPath(win::AppTempPath());
    while (mLock.emplace(folder).IsHeldByAnother()) {
        thr::DelayUnlessCancelled(cWaitMilliseconds, cancelled);
    }
}

// A folder that was just removed may be in the way for a moment yet.
std::wstring MakeIndexFolder(const thr::CancelRequested_t& cancelled) {
    constexpr int cRetries = 10;
    win::RemoveFiles(win::AppTempPath(), L"TRF");  // traffic files stand beside the folder
    const std::wstring folder = EmptiedFolder();
    for (int retry = 0;; ++retry) {
        try {
            win::CreateDirectory(folder);
            return folder;
        } catch (const win::FileError_t&) {
            if (retry == cRetries) {
                throw;
            }
        }
        thr::DelayUnlessCancelled(cWaitMilliseconds, cancelled);
    }
}

}  // namespace mic

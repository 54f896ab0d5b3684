/*
 * Keeps the bytes of an image in a host file. Each constructor sets the access and the cancel test
 * before Open() runs. Each transfer moves its bytes first and asks the test afterwards, so a
 * cancel ends the work between two transfers, not within one.
 */
#include "DSK/file_media.h"

#include <utility>

#include "GLO/exception.h"

namespace mpl {

FileMedia_t::FileMedia_t(const std::wstring& path, bool isReadOnly,
                         glo::AutoPtr<thr::CancelRequested_t>& cancelRequested)
    : mIsReadOnly(isReadOnly), mCancelRequested(std::move(cancelRequested)) {
    Open(path);
}

FileMedia_t::FileMedia_t(const std::wstring& path, bool isReadOnly, const std::wstring&,
                         glo::AutoPtr<thr::CancelRequested_t>& cancelRequested)
    : FileMedia_t(path, isReadOnly, cancelRequested) {}

FileMedia_t::FileMedia_t(const std::wstring& path, bool isReadOnly, const std::wstring&,
                         glo::AutoPtr<dsk::MediaPrompterIntf_t>,
                         glo::AutoPtr<thr::CancelRequested_t>& cancelRequested)
    : FileMedia_t(path, isReadOnly, cancelRequested) {}

FileMedia_t::FileMedia_t(const std::wstring& path, bool isReadOnly, const std::wstring&,
                         const thr::CancelRequested_t& cancelRequested)
    : mIsReadOnly(isReadOnly), mCancelRequested(cancelRequested.Clone()) {
    Open(path);
}

void FileMedia_t::Write(const void* source, std::uint64_t count) {
    base::Assert(!mIsReadOnly);
    mFile.Write(source, count);
    // By now the file has taken the bytes and its position has moved on, so glo::Terminate_t
    // doesn't mean that nothing was written.
    StopIfCancelled();
}

std::uint64_t FileMedia_t::Read(void* destination, std::uint64_t count) {
    const std::uint64_t done = mFile.Read(destination, count);
    StopIfCancelled();
    return done;
}

void FileMedia_t::Open(const std::wstring& path) {
    // Opened twice: first to create a missing file, then in the mode that can also read and seek.
    // A read-only medium skips the first step, so there a missing file is an error.
    if (!mIsReadOnly) {
        mFile.Open(path, fil::File_t::OpenForAppend);  // the mode that creates without emptying
    }
    mFile.Open(path, mIsReadOnly ? fil::File_t::OpenForRead : fil::File_t::OpenForReadWrite);
}

void FileMedia_t::StopIfCancelled() const {
    if ((*mCancelRequested)()) {
        throw glo::Terminate_t(__FILE__, __LINE__);
    }
}

}  // namespace mpl

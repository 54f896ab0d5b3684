#pragma once

#include <cstdint>
#include <string>

#include "DSK/media.h"
#include "FIL/file.h"
#include "GLO/auto_ptr.h"
#include "THR/cancel.h"

namespace mpl {

// The storage of a disk image in a host file, open from construction on. For writing, a missing
// file is created; an existing one is never emptied.
//
// After each read and write it asks its cancel test, which it must have, and throws
// glo::Terminate_t when the answer is yes.
class FileMedia_t : public dsk::Media_t {
public:
    // Takes the cancel test over.
    FileMedia_t(const std::wstring& path, bool isReadOnly,
                glo::AutoPtr<thr::CancelRequested_t>& cancelRequested);
    // Takes the cancel test over; display name and prompter are not kept.
    FileMedia_t(const std::wstring& path, bool isReadOnly, const std::wstring& displayName,
                glo::AutoPtr<thr::CancelRequested_t>& cancelRequested);
    FileMedia_t(const std::wstring& path, bool isReadOnly, const std::wstring& displayName,
                glo::AutoPtr<dsk::MediaPrompterIntf_t> prompter,
                glo::AutoPtr<thr::CancelRequested_t>& cancelRequested);
    // Asks a clone of the cancel test. That of a worker thread cancels the medium and must outlive
    // it. A plain flag may be gone before the medium, and never cancels it: hand one over instead.
    FileMedia_t(const std::wstring& path, bool isReadOnly, const std::wstring& displayName,
                const thr::CancelRequested_t& cancelRequested);

    std::uint64_t Size() const override { return mFile.Size(); }
    void Write(const void* source, std::uint64_t count) override;
    std::uint64_t Read(void* destination, std::uint64_t count) override;
    void Seek(std::uint64_t position) override { mFile.AbsoluteSeek(position); }
    std::wstring Name() const override { return mFile.Name(); }
    bool IsReadOnly() const override { return mIsReadOnly; }
    bool IsBandwidthLimited() const override { return false; }
    void Sync() override { mFile.Sync(); }

private:
    void Open(const std::wstring& path);
    void StopIfCancelled() const;

    fil::File_t mFile;
    bool mIsReadOnly;
    glo::AutoPtr<thr::CancelRequested_t> mCancelRequested;
};

}  // namespace mpl

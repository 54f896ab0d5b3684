/*
 * Hides a mass storage device by a marker file on the device itself. The existence of that file is
 * the whole state, so nothing is remembered here between calls.
 */
#include "DXH/kinds/hideable.h"

#include "DXH/files/device_xfer.h"
#include "FIL/file.h"
#include "WIN/files/temp_file.h"

namespace dxh {

namespace {

constexpr wchar_t cHideFile[] = L".brelko.hidden";

}  // namespace

void MassStorageHidable_t::SendHideFile() {
    // Must outlive source, which is opened by its path.
    const win::SmartTempFile_t empty(L"hide", 0);
    fil::File_t source(empty.Path());
    TransferProgress_t progress;
    thr::CancelRequestedFunctor_t nobodyCancels;
    mFiles.SendFile(source, cHideFile, progress, nobodyCancels);
}

void MassStorageHidable_t::RemoveHideFile() {
    mFiles.RemoveFile(cHideFile);
}

bool MassStorageHidable_t::IsHidden() {
    return mFiles.FileExists(cHideFile);
}

}  // namespace dxh

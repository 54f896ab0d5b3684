#include "DXH/maps/overwrite_question.h"

#include "DSK/disk.h"
#include "DXH/files/device_xfer.h"
#include "DXH/impl/reading_image.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"

namespace dxh {

namespace {

// A file that can't be read as an image holds nothing that anybody would miss.
bool IsPreprogrammed(const DeviceXferIntf_t& files, const std::wstring& path) {
    const thr::CancelRequestedFunctor_t nobodyCancels;
    try {
        return dsk::Disk_t(files.MediaPointer(path, true, {}, nobodyCancels), gcCachedImageBlocks)
            .IsPreprogrammed();
    } catch (const base::except::Exception_t&) {
        return false;
    }
}

}  // namespace

bool IsOkToOverwriteMapSet(const DeviceXferIntf_t& files, tui::MessageBoxIntf_t& box,
                           const std::wstring& path) {
    if (!files.FileExists(path) || !IsPreprogrammed(files, path)) {
        return true;
    }
    return Confirms(box, Text("IDS_DXH_43")) && Confirms(box, Text("IDS_DXH_42"));
}

}  // namespace dxh

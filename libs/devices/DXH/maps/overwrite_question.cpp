#include "DXH/maps/overwrite_question.h"

#include "DSK/disk.h"
#include "DXH/files/device_xfer.h"
#include "DXH/impl/reading_image.h"
#include "DXH/impl/tell_and_exit.h"
#include "DXH/impl/text.h"

namespace dxh {

namespace {

// A damaged image holds nothing that anybody would miss. One that can't be read now may still be
// that of the maps that came with the device.
bool MayBePreprogrammed(const DeviceXferIntf_t& files, const std::wstring& path) {
    const thr::CancelRequestedFunctor_t nobodyCancels;
    bool isPreprogrammed = false;
    try {
        ReadingImage([&] {
            isPreprogrammed =
                dsk::Disk_t(files.MediaPointer(path, true, {}, nobodyCancels), gcCachedImageBlocks)
                    .IsPreprogrammed();
        });
        return isPreprogrammed;
    } catch (const BadStream_t&) {
        return false;
    } catch (const DeviceException_t&) {
        files.RequireDevice();  // nobody is asked about one that is gone
        return true;
    } catch (const base::except::Exception_t&) {  // numbers that make no sense
        return false;
    }
}

}  // namespace

bool IsOkToOverwriteMapSet(const DeviceXferIntf_t& files, tui::MessageBoxIntf_t& box,
                           const std::wstring& path) {
    if (!files.FileExists(path) || !MayBePreprogrammed(files, path)) {
        return true;
    }
    return Confirms(box, Text("IDS_DXH_43")) && Confirms(box, Text("IDS_DXH_42"));
}

}  // namespace dxh

#include "UDB/overlays/kml_overlay_data.h"

#include <vector>

#include "UDB/data_folders.h"
#include "UDB/files/workspace_paths.h"
#include "UDB/impl/stored_box.h"
#include "WIN/files/file_operations.h"

namespace udb {

KmlOverlayData_t::KmlOverlayData_t(const GroundOverlayList_t& groundOverlays, const geo::Box_t& box,
                                   const std::wstring& folderPath)
    : mBox(box), mFolderPath(folderPath) {
    for (const auto& [id, groundOverlay] : groundOverlays) {
        mGroundOverlayIds.insert(id);
        mDownloadableCount += groundOverlay.IsDownloadable();
        const DownloadState_t state = groundOverlay.DownloadState();
        if (state == DownloadState_t::Pending || state == DownloadState_t::Started) {
            mIsReady = false;
        }
    }
}

KmlOverlayData_t::KmlOverlayData_t(const KmlOverlayData_t& other, const std::wstring& folderPath)
    : KmlOverlayData_t(other) {
    mFolderPath = folderPath;
}

bool KmlOverlayData_t::equal(const KmlOverlayData_t& other) const {
    const bool hasSameBox = mBox.empty() ? other.mBox.empty() : mBox.Equals(other.mBox);
    return hasSameBox && mGroundOverlayIds == other.mGroundOverlayIds;
}

void KmlOverlayData_t::CleanupFilesOnDisk() {
    try {
        if (IsOwnFile(mFolderPath)) {
            win::RemoveFolderAndContents(mFolderPath);
        }
    } catch (const base::except::Exception_t&) {  // it is in the log
    }
}

void KmlOverlayData_t::Read(doc::Input_t& in) {
    KmlOverlayData_t read;
    std::vector<KmlGroundOverlayId_t> ids;
    UseUtf8(in);
    read.mBox = ReadStoredBox(in);
    read.mFolderPath = ReadWorkspaceFilePath(in);
    in >> read.mDownloadableCount >> read.mIsReady >> read.mTime >> ids;
    read.mGroundOverlayIds.insert(ids.begin(), ids.end());
    if (in.DataVersion() >= mcFirstVersionWithDrawOrder) {
        in >> read.mDrawOrder;
    }
    if (in.DataVersion() >= gcFirstVersionWithExtensions) {
        in >> read.mExtensions;
    }
    in.Deliver(std::move(read), *this);
}

void KmlOverlayData_t::Write(doc::Output_t& out) const {
    UseUtf8(out);
    WriteStoredBox(mBox, out);
    WriteWorkspaceFilePath(mFolderPath, out);
    out << mDownloadableCount << mIsReady << mTime
        << std::vector(mGroundOverlayIds.begin(), mGroundOverlayIds.end());
    if (out.DataVersion() >= mcFirstVersionWithDrawOrder) {
        out << mDrawOrder;
    }
    if (out.DataVersion() >= gcFirstVersionWithExtensions) {
        out << mExtensions;
    }
}

}  // namespace udb

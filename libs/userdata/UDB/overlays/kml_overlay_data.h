#pragma once

#include <cstdint>
#include <list>
#include <set>
#include <string>
#include <utility>

#include "GLO/time.h"
#include "UDB/extensions/extensions.h"
#include "UDB/overlays/kml_ground_overlay.h"
#include "UDB/values/filing_box.h"

namespace udb {

struct OldOverlayData_t;

// What one KML or KMZ file brings to the user's data: ground overlays, and a folder for their
// files. It holds only their keys; they themselves are in the database, and may be shared.
class KmlOverlayData_t {
public:
    using GroundOverlayList_t = std::list<std::pair<KmlGroundOverlayId_t, KmlGroundOverlay_t>>;

    // In older documents only the ground overlays have a draw order.
    static constexpr unsigned short mcFirstVersionWithDrawOrder = 147;

    KmlOverlayData_t() = default;
    KmlOverlayData_t(const GroundOverlayList_t& groundOverlays, const geo::Box_t& box,
                     const std::wstring& folderPath);
    KmlOverlayData_t(const KmlOverlayData_t& other, const std::wstring& folderPath);
    explicit KmlOverlayData_t(const OldOverlayData_t& old);

    const std::set<KmlGroundOverlayId_t>& GroundOverlayIds() const { return mGroundOverlayIds; }
    void GroundOverlayIds(std::set<KmlGroundOverlayId_t> ids) {
        mGroundOverlayIds = std::move(ids);
    }

    const geo::Box_t& BoundingBox() const { return mBox; }
    const std::wstring& FolderPath() const { return mFolderPath; }

    // Tells of the ground overlays as they were when the record was made.
    std::uint32_t DownloadableCount() const { return mDownloadableCount; }
    bool IsReady() const { return mIsReady; }  // none was waiting for its picture

    // When the overlay was added.
    const glo::Optional_t<glo::Time_t>& Time() const { return mTime; }
    void Time(const glo::Optional_t<glo::Time_t>& time) { mTime = time; }

    std::int32_t DrawOrder() const { return mDrawOrder; }
    void DrawOrder(std::int32_t order) { mDrawOrder = order; }

    const Extensions_t& Extensions() const { return mExtensions; }
    Extensions_t& Extensions() { return mExtensions; }

    // Compares box and ground overlays alone.
    bool equal(const KmlOverlayData_t& other) const;

    // Deletes the folder with all that it holds, if it is one of the workspace's own. Never throws.
    void CleanupFilesOnDisk();

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

private:
    std::set<KmlGroundOverlayId_t> mGroundOverlayIds;
    geo::Box_t mBox;
    std::wstring mFolderPath;
    std::uint32_t mDownloadableCount = 0;
    bool mIsReady = true;
    glo::Optional_t<glo::Time_t> mTime;
    std::int32_t mDrawOrder = 20;
    Extensions_t mExtensions;
};

template <>
struct BoundingBoxAccessorFunctor_t<KmlOverlayData_t> {
    geo::BoundingBox_t operator()(const KmlOverlayData_t& overlay) const {
        return FilingBox(overlay.BoundingBox());
    }
};

}  // namespace udb

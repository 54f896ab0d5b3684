#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "GLO/optional.h"
#include "GLO/time.h"
#include "UDB/extensions/extensions.h"
#include "UDB/overlays/download_state.h"
#include "UDB/overlays/jnx_provider_layer.h"
#include "UDB/overlays/overlay_ids.h"
#include "UDB/values/filing_box.h"

namespace udb {

struct OldOverlayData_t;

// A number that a JNX file states about its imagery, and gets back when it is written again.
enum class JnxSubscriptionType_t : std::int32_t { Default = 2 };

// A raster overlay: a JNX file of tiled imagery, and what that file says about itself.
//
// One from an old document has no such file. It lists tiles instead, which are in the database and
// have a file each.
class JnxOverlayData_t {
public:
    using Texts_t = std::array<std::wstring, 4>;  // in the file's own order
    using ProviderLayers_t = std::map<std::uint32_t, JnxProviderLayer_t>;  // by their numbers

    JnxOverlayData_t() = default;
    // The download state follows from the three counts.
    JnxOverlayData_t(const std::wstring& jnxFilePath, const std::wstring& text1,
                     const std::wstring& text2, const std::wstring& text3,
                     const std::wstring& text4, std::uint16_t supplementalNumber,
                     const geo::Box_t& box, const ProviderLayers_t& providerLayers,
                     JnxSubscriptionType_t subscriptionType, bool flag, std::int32_t tileCount,
                     std::int32_t completedTileCount, std::int32_t failedTileCount,
                     std::uint32_t drawOrder);
    explicit JnxOverlayData_t(const OldOverlayData_t& old);

    const glo::Optional_t<std::wstring>& JnxFilePath() const { return mJnxFilePath; }
    void JnxFilePath(const glo::Optional_t<std::wstring>& path) { mJnxFilePath = path; }

    const std::vector<JnxTileId_t>& TileIds() const { return mTileIds; }
    void TileIds(std::vector<JnxTileId_t> ids) { mTileIds = std::move(ids); }
    const std::wstring& TileFolderPath() const { return mTileFolderPath; }

    const Texts_t& SupplementalTexts() const { return mTexts; }
    std::uint16_t SupplementalNumber() const { return mSupplementalNumber; }
    const ProviderLayers_t& ProviderLayers() const { return mProviderLayers; }
    JnxSubscriptionType_t SubscriptionType() const { return mSubscriptionType; }
    const geo::Box_t& BoundingBox() const { return mBox; }

    const glo::Optional_t<glo::Time_t>& Time() const { return mTime; }

    DownloadState_t DownloadState() const { return mDownloadState; }
    std::int32_t TileCount() const { return mTileCount; }  // that were asked for
    std::int32_t CompletedTileCount() const { return mCompletedTileCount; }
    std::int32_t FailedTileCount() const { return mFailedTileCount; }

    std::uint32_t DrawOrder() const { return mDrawOrder; }
    void DrawOrder(std::uint32_t order) { mDrawOrder = order; }

    const Extensions_t& Extensions() const { return mExtensions; }
    Extensions_t& Extensions() { return mExtensions; }

    // Deletes the JNX file, if it is one of the workspace's own. Never throws.
    void CleanupJnxFile();

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

private:
    // Fields of the stored form that nothing here interprets.
    struct Carried_t {
        bool firstFlag = true;
        glo::Optional_t<std::string> narrowText;
        bool secondFlag = false;
        glo::Optional_t<std::uint32_t> number;
        glo::Optional_t<std::wstring> text;
    };

    void ReadLaterFields(doc::Input_t& in);
    void WriteLaterFields(doc::Output_t& out) const;

    glo::Optional_t<std::wstring> mJnxFilePath;
    std::vector<JnxTileId_t> mTileIds;
    std::wstring mTileFolderPath;
    Texts_t mTexts;
    std::uint16_t mSupplementalNumber = 0;
    geo::Box_t mBox;
    ProviderLayers_t mProviderLayers;
    JnxSubscriptionType_t mSubscriptionType = JnxSubscriptionType_t::Default;
    glo::Optional_t<glo::Time_t> mTime;
    DownloadState_t mDownloadState = DownloadState_t::Complete;
    std::int32_t mTileCount = 0;
    std::int32_t mCompletedTileCount = 0;
    std::int32_t mFailedTileCount = 0;
    std::uint32_t mDrawOrder = 30;
    Carried_t mCarried;
    Extensions_t mExtensions;
};

template <>
struct BoundingBoxAccessorFunctor_t<JnxOverlayData_t> {
    geo::BoundingBox_t operator()(const JnxOverlayData_t& overlay) const {
        return FilingBox(overlay.BoundingBox());
    }
};

}  // namespace udb

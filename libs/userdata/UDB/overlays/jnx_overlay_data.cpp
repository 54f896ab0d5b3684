/*
 * Builds the data of a raster overlay from a JNX file's contents and converts it to and from its
 * stored form. Read and Write handle the fields that need no version check, then ReadLaterFields
 * and WriteLaterFields add the blocks that came with later versions. The two sides must keep the
 * same order and the same checks, as the bytes carry no field names. Reading fills a separate
 * object, which is delivered at the end.
 */
#include "UDB/overlays/jnx_overlay_data.h"

#include "UDB/data_folders.h"
#include "UDB/files/workspace_paths.h"
#include "UDB/impl/stored_box.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithFirstFlag = 131;
constexpr unsigned short cFirstVersionWithNarrowText = 133;
constexpr unsigned short cFirstVersionWithSubscription = 134;
constexpr unsigned short cFirstVersionWithDownloadState = 135;
constexpr unsigned short cFirstVersionWithJnxFile = 136;
constexpr unsigned short cFirstVersionWithTileCounts = 137;
constexpr unsigned short cFirstVersionWithDrawOrder = 140;

// Behind the provider layers stands the count of a list whose entries have no known form.
constexpr std::uint32_t cNoFurtherEntries = 0;

// The counts are 64 bits wide so that the sum of two 32-bit ones can't overflow. Of 10 tiles asked
// for, 7 completed and 2 failed mean Started, 8 and 2 Failed, 10 and 0 Complete. No tiles at all
// count as Complete.
DownloadState_t StateOf(std::int64_t asked, std::int64_t completed, std::int64_t failed) {
    if (completed + failed < asked) {
        return DownloadState_t::Started;
    }
    return failed > 0 ? DownloadState_t::Failed : DownloadState_t::Complete;
}

// Relies on Cancelled, Failed and Complete being neighbours, 2 to 4. A number without a name
// counts as not ended.
bool HasEnded(DownloadState_t state) {
    return state >= DownloadState_t::Cancelled && state <= DownloadState_t::Complete;
}

}  // namespace

JnxOverlayData_t::JnxOverlayData_t(const std::wstring& jnxFilePath, const std::wstring& text1,
                                   const std::wstring& text2, const std::wstring& text3,
                                   const std::wstring& text4, std::uint16_t supplementalNumber,
                                   const geo::Box_t& box, const ProviderLayers_t& providerLayers,
                                   JnxSubscriptionType_t subscriptionType, bool flag,
                                   std::int32_t tileCount, std::int32_t completedTileCount,
                                   std::int32_t failedTileCount, std::uint32_t drawOrder)
    : mJnxFilePath(jnxFilePath),
      mTexts{text1, text2, text3, text4},
      mSupplementalNumber(supplementalNumber),
      mBox(box),
      mProviderLayers(providerLayers),
      mSubscriptionType(subscriptionType),
      mDownloadState(StateOf(tileCount, completedTileCount, failedTileCount)),
      mTileCount(tileCount),
      mCompletedTileCount(completedTileCount),
      mFailedTileCount(failedTileCount),
      mDrawOrder(drawOrder) {
    // A default object has true here, and so has one read from a version before 131.
    mCarried.firstFlag = false;
    mCarried.secondFlag = flag;
}

// The path itself stays set.
void JnxOverlayData_t::CleanupJnxFile() {
    if (mJnxFilePath.IsKnown()) {
        RemoveOwnFile(mJnxFilePath.GetValue());
    }
}

void JnxOverlayData_t::Read(doc::Input_t& in) {
    JnxOverlayData_t read;
    UseUtf8(in);
    in >> read.mTileIds >> read.mTileFolderPath;
    for (std::wstring& text : read.mTexts) {
        in >> text;
    }
    in >> read.mSupplementalNumber;
    read.mBox = ReadStoredBox(in);
    for (const JnxProviderLayer_t& layer : ReadValue<std::vector<JnxProviderLayer_t>>(in)) {
        // If two layers share a number, the later one wins.
        read.mProviderLayers[layer.number] = layer;
    }
    // Without their form, the entries can't be skipped to reach the fields behind them, so any
    // count but 0 fails the read.
    if (ReadValue<std::uint32_t>(in) != cNoFurtherEntries) {
        in.Fail();
    }
    // One flag can't tell how a download ended: Cancelled and Failed come back as Complete,
    // Started as Pending. From version 135 on ReadLaterFields replaces this with the exact state.
    read.mDownloadState =
        ReadValue<bool>(in) ? DownloadState_t::Complete : DownloadState_t::Pending;
    in >> read.mTime;
    read.ReadLaterFields(in);
    in.Deliver(std::move(read), *this);
}

void JnxOverlayData_t::Write(doc::Output_t& out) const {
    UseUtf8(out);
    out << mTileIds << mTileFolderPath;
    for (const std::wstring& text : mTexts) {
        out << text;
    }
    out << mSupplementalNumber;
    WriteStoredBox(mBox, out);
    out << bin::impl::StoredCount(mProviderLayers.size());
    // The key is not written. Read takes it from layer.number, so the two must agree.
    for (const auto& [number, layer] : mProviderLayers) {
        out << layer;
    }
    out << cNoFurtherEntries << HasEnded(mDownloadState) << mTime;
    WriteLaterFields(out);
}

// Fields newer than the document keep the defaults of the object being read: before version 140
// the draw order is 30.
void JnxOverlayData_t::ReadLaterFields(doc::Input_t& in) {
    const unsigned short version = in.DataVersion();
    if (version >= cFirstVersionWithFirstFlag) {
        in >> mCarried.firstFlag;
    }
    if (version >= cFirstVersionWithNarrowText) {
        in >> mCarried.narrowText;
    }
    if (version >= cFirstVersionWithSubscription) {
        mSubscriptionType = JnxSubscriptionType_t{ReadValue<std::int32_t>(in)};
        in >> mCarried.secondFlag >> mCarried.number >> mCarried.text;
    }
    if (version >= cFirstVersionWithDownloadState) {
        in >> mDownloadState;
    }
    if (version >= cFirstVersionWithJnxFile) {
        mJnxFilePath = ReadOptionalWorkspaceFilePath(in);
    }
    if (version >= cFirstVersionWithTileCounts) {
        in >> mTileCount >> mCompletedTileCount >> mFailedTileCount;
    }
    if (version >= cFirstVersionWithDrawOrder) {
        in >> mDrawOrder;
    }
    if (version >= gcFirstVersionWithExtensions) {
        in >> mExtensions;
    }
}

// Fields the target version doesn't know are dropped: below 136 the path of the JNX file is not
// written.
void JnxOverlayData_t::WriteLaterFields(doc::Output_t& out) const {
    const unsigned short version = out.DataVersion();
    if (version >= cFirstVersionWithFirstFlag) {
        out << mCarried.firstFlag;
    }
    if (version >= cFirstVersionWithNarrowText) {
        out << mCarried.narrowText;
    }
    if (version >= cFirstVersionWithSubscription) {
        out << static_cast<std::int32_t>(mSubscriptionType) << mCarried.secondFlag
            << mCarried.number << mCarried.text;
    }
    if (version >= cFirstVersionWithDownloadState) {
        out << mDownloadState;
    }
    if (version >= cFirstVersionWithJnxFile) {
        WriteOptionalWorkspaceFilePath(mJnxFilePath, out);
    }
    if (version >= cFirstVersionWithTileCounts) {
        out << mTileCount << mCompletedTileCount << mFailedTileCount;
    }
    if (version >= cFirstVersionWithDrawOrder) {
        out << mDrawOrder;
    }
    if (version >= gcFirstVersionWithExtensions) {
        out << mExtensions;
    }
}

}  // namespace udb

/*
 * Builds products from an id, a product info or card values, and answers questions that combine
 * several of their fields. Constructors for cards mark the product as such, which later counts in
 * IsRouteable. The projection angle is worked out on first request, from the user's choice or else
 * from the extents, and kept in the object; the user's choice itself lives in the registry under
 * the product's id.
 */
#include "TDB/product/product.h"

#include <algorithm>
#include <cmath>

#include "GDI/geometry.h"
#include "TDB/map_access.h"
#include "TDB/product_dir.h"
#include "TDB/registry.h"
#include "TDB/texts.h"

namespace tdb {

namespace {

constexpr double cDefaultProjectionAngle = 35;
// Box units divide the full circle into 2^32 parts, so 2^29 is an eighth of 360°. A box of exactly
// this height already gets the default angle.
constexpr std::uint32_t cHighestBoxWithOwnAngle = 0x20000000;  // 45°

// Few people live in the north of North America, so that part does not count for the middle.
constexpr double cInhabitedLatitude = 55;

bool ReachesIntoNorthOfAmerica(const geo::Box_t& box) {
    constexpr double cEastOfAmerica = -40;
    constexpr double cWestOfAmerica = -175;
    return box.NE().LonDegrees() < cEastOfAmerica && box.SW().LonDegrees() > cWestOfAmerica &&
           box.NE().LatDegrees() > cInhabitedLatitude && box.SW().LatDegrees() < cInhabitedLatitude;
}

double ProjectionAngleOf(const geo::Box_t& box) {
    if (box.empty() || box.North() < box.South() || box.Height() >= cHighestBoxWithOwnAngle) {
        return cDefaultProjectionAngle;
    }
    // A box from 25° to 65° gives 25 + (55 - 25) / 2 = 40 here, where its plain centre would be
    // 45. A box wholly north of 55° keeps its centre.
    if (ReachesIntoNorthOfAmerica(box)) {
        const double south = box.SW().LatDegrees();
        return south + (cInhabitedLatitude - south) / 2;
    }
    return box.Center().LatDegrees();
}

// Along one axis, keeping the middle.
void CutTo(std::uint32_t limit, double& origin, double& length) {
    const float excess = static_cast<float>(length) - static_cast<float>(limit);
    // With limit 600, origin 100 and length 800, the excess is 200: the origin moves to 200 and
    // the length becomes 600, so the middle stays at 500.
    if (excess > 0) {
        origin += excess / 2;
        length = static_cast<float>(limit);
    }
}

}  // namespace

Product_t::Product_t(std::uint32_t id)
    : mInfo{.name = Strings().NoMapString()}, mId(id), mStoredId(id), mCardOption2(true) {
    mRegionDir->ProductId(id);
}

Product_t::Product_t(const ProductInfo_t& info) : mInfo(info) {}

Product_t::Product_t(const CardValues_t& values)
    : Product_t(values.name, values.id, values.productFolder, values.baseMapName, {},
                values.dataFormat, values.installType, values.mapSeries, values.extents) {
    // The constructor delegated to sets just the id, and a delegating constructor can initialize
    // no members itself, so the rest is assigned here. The region directory gets the stored id,
    // not the id.
    mStoredId = values.storedId;
    mRegionDir->ProductId(values.storedId);
    mVersion = values.version;
    mRegionExtents = values.regionExtents;
    mOptions.value1 = values.optionValue1;
    mOptions.value2 = values.optionValue2;
    mClipResolutionFlag = values.clipResolutionFlag;
    mHasElevationModel = values.hasElevationModel;
    mCodePage = values.codePage;
    mCopyrights = values.copyrights;
    // Clones the caller's object, which stays the caller's; null leaves the product without
    // metadata.
    mChartMetaData = values.chartMetaData;
    SetCardSizeLimit();
}

Product_t::Product_t(const std::wstring& name, std::uint32_t id, const std::wstring& productFolder,
                     const std::wstring& baseMapName, const std::wstring& tdbFile,
                     DataFormat_t dataFormat, InstallType_t installType, MapSeries_t mapSeries,
                     const geo::Box_t& extents)
    : mInfo{.name = name,
            .tdbFile = tdbFile,
            .baseMapFolder = baseMapName,
            .productFolder = productFolder,
            .dataFormat = dataFormat,
            .installType = installType,
            .isCardProduct = true},
      mId(id),
      mMapSeries(mapSeries),
      mExtents(extents),
      mCardOption2(true) {}

FileSystemType_t Product_t::FileSystemType() const {
    // Settled before the family is looked up, so a bundle's answer does not depend on the product
    // directory.
    if (InstallType() == InstallType_t::Bundle) {
        return FileSystemType_t::Bundle;
    }
    const Family_t* const family = ProductDir().FamilyIfAny(FamilyId());
    return family != nullptr ? family->FileSystemType() : FileSystemType_t::Folder;
}

geo::Box_t Product_t::Extents(const mpl::Map_t& openMap) const {
    if (!mExtents.empty()) {
        return mExtents;
    }
    // The map has to be open only when the product states no extents of its own.
    base::Assert(MapAccess().IsOpen(openMap));
    return MapAccess().Extents(openMap);
}

bool Product_t::HasFishingContour() const {
    return mChartMetaData && mChartMetaData->HasFishingContour();
}

bool Product_t::IsRouteable() const {
    // A card product counts as routeable even with no node bits, but switched-off routing
    // overrides both.
    return (mRouteNodeBits != 0 || IsCardProduct()) && !mIsRoutingOff;
}

bool Product_t::AllowVectorProfiling() const {
    // These allow it without the flag.
    constexpr std::uint32_t cProducts[] = {6, 7, 8, 9};
    constexpr std::uint16_t cFamilies[] = {30, 43, 52};
    return mVectorProfilingFlag || std::ranges::count(cProducts, mId) > 0 ||
           std::ranges::count(cFamilies, FamilyId()) > 0;
}

bool Product_t::IsRestrictingScreenSize(const gdi::Rect_t& view) const {
    const auto& [width, height] = mScreenSizeLimit;
    // One limit alone restricts nothing. With 800 by 600, a view of 800 by 700 is restricted and
    // one of exactly 800 by 600 is not.
    return width && height && (view.width > *width || view.height > *height);
}

void Product_t::RestrictedScreenExtents(const gdi::Rect_t& view, gdi::Rect_t& restricted) const {
    restricted = view;
    if (const auto& [width, height] = mScreenSizeLimit; width && height) {
        // Each axis is cut by itself, so the proportions of the view may change.
        CutTo(*width, restricted.x, restricted.width);
        CutTo(*height, restricted.y, restricted.height);
    }
}

double Product_t::ProjectionAngle(const mpl::Map_t& map) const {
    double angle = mProjectionAngle.degrees;
    // Not a number means not yet worked out. No lock is held, so threads arriving together may
    // each compute and store the angle.
    if (!std::isnan(angle)) {
        return angle;
    }
    if (const auto chosen = UserProjectionAngle(); chosen.IsKnown()) {
        angle = chosen.GetValue();
    } else {
        // Extents asserts that the map is open, hence the test first. With a closed map and no
        // region extents, the empty box leads to the default of 35.
        const bool asksMap = mRegionExtents.empty() && MapAccess().IsOpen(map);
        angle = ProjectionAngleOf(asksMap ? Extents(map) : mRegionExtents);
    }
    mProjectionAngle.degrees = angle;
    return angle;
}

glo::Optional_t<unsigned char> Product_t::UserProjectionAngle() const {
    return Registry().ProjectionAngle(mId);
}

void Product_t::UserProjectionAngle(glo::Optional_t<unsigned char> angle) const {
    // Leaves the angle kept in this object alone; a copy made afterwards starts without one and so
    // picks up the new choice.
    Registry().ProjectionAngle(mId, angle);
}

}  // namespace tdb

/*
 * Keeps the map of a region usable while its files are closed. Construction opens the map, copies
 * out what ordering and clipping need, and loads the clip regions. After that the cache may unload
 * the map, and Map() asks the cache to bring it back. A new request picks its level before it
 * reloads the clip regions, which can open the map again.
 */
#include "MPL/factory/map_reference.h"

#include <algorithm>
#include <tuple>

#include "MPL/exception.h"
#include "MPL/factory/map_caching.h"
#include "TDB/product_dir.h"

namespace mpl {

MapReference_t::MapReference_t(MapCachingIntf_t& cache, const tdb::Product_t& product,
                               ContentCategory_t category, std::uint32_t regionId,
                               std::uint8_t resolution)
    : mCache(&cache),
      mProductId(product.Id()),
      mCategory(category),
      mRegionId(regionId),
      mRequestedResolution(resolution) {
    // Goes first, since TakeValues() reads the open map, and so that Map() does not turn to the
    // cache for a half-built object.
    Load();
    TakeValues(product);
}

MapReference_t::MapReference_t(const Map_t& map)
    : mProductId(map.ProductId()), mRequestedResolution(map.Resolution()), mMap(map) {
    TakeValues(tdb::ProductDir().FindProduct(mProductId));
}

void MapReference_t::TakeValues(const tdb::Product_t& product) {
    mIsCardProduct = product.IsCardProduct();
    mClipsOnlyFromMinResolution = product.ClipResolutionFlag();
    mUserHandle = mMap.UserHandle();
    mMapId = mMap.Id();
    mHasDemData = mMap.HaveDemData();
    mIsBackground = mMap.BackgroundType() == 0;
    mMinResolution = mMap.MinResolution();
    mScaleResolution = mMap.ScaleResolution();
    mChartDate = mMap.Series() == unt::gcMarineChartKind ? ChartDateCode(mMap.WorkArea()) : 0;
    for (const std::uint8_t level : mMap.CountingLevels()) {
        mLevelResolutions.push_back(mMap.WorkArea().lvl_rsltn[level]);
    }
    // Needs the levels filled in above, and precedes the clip regions, which for a card product go
    // by the level chosen here.
    SetBestResolution(mRequestedResolution);
    UpdateClipRegions(mRequestedResolution);
}

Map_t& MapReference_t::Map() {
    std::as_const(*this).Map();
    return mMap;
}

const Map_t& MapReference_t::Map() const {
    if (!Loaded()) {
        base::Assert(mCache != nullptr);
        mCache->Load(*this);
    }
    return mMap;
}

void MapReference_t::Load() const {
    if (Loaded()) {
        return;
    }
    base::Assert(mCache != nullptr);
    const MapFactory_t factory = mCache->MapFactory();
    // No mistake of the caller: another cache on this factory may have heard of a removal first.
    if (factory.ProductId() == tdb::gcNoMapProductId) {
        throw MapException_t(__FILE__, __LINE__,
                             L"Product " + std::to_wstring(mProductId) + L" was closed.\n");
    }
    base::Assert(factory.ProductId() == mProductId);
    mMap = factory.OpenMapAt(mCategory, mRegionId, {}, {}, mRequestedResolution);
}

// Without a cache nothing could reopen the map, so it stays. The 0 makes InitializeDem() prepare a
// reopened map again.
void MapReference_t::Unload() const {
    if (mCache != nullptr) {
        mMap.Close();
        mDemResolution = 0;
    }
}

void MapReference_t::Update(std::uint8_t resolution) {
    if (resolution != mRequestedResolution) {
        mRequestedResolution = resolution;
        SetBestResolution(resolution);
        UpdateClipRegions(resolution);
    }
}

// The levels fall, so the first that is no finer than the request wins. With 24, 20 and 16, a
// request of 22 gets 20, and one of 12 keeps the last, 16.
void MapReference_t::SetBestResolution(std::uint8_t resolution) {
    for (const std::uint8_t ofLevel : mLevelResolutions) {
        mBestResolution = ofLevel;
        if (ofLevel <= resolution) {
            return;
        }
    }
}

void MapReference_t::InitializeDem() {
    if (mDemResolution != mBestResolution) {
        Map().InitializeDem(mBestResolution);
        mDemResolution = mBestResolution;
    }
}

std::vector<const unt::mdb_ual_type_tag*> MapReference_t::ClipRegions(const geo::Box_t& box) const {
    // The pointers lead into mClipRegions, so they last until an Update() to another resolution
    // replaces it.
    std::vector<const unt::mdb_ual_type_tag*> areas;
    if (!box.empty()) {
        for (const auto entry : mClipRegions.find(box)) {
            areas.push_back(&entry->second);
        }
    }
    return areas;
}

// False sorts before true, so maps of background type 0 come last. The rank includes
// mBestResolution, so a sorted container is out of order once that changes.
bool MapReference_t::operator<(const MapReference_t& other) const {
    const auto rank = [](const MapReference_t& map) {
        return std::tie(map.mIsBackground, map.mScaleResolution, map.mBestResolution,
                        map.mChartDate, map.mMapId);
    };
    return rank(*this) < rank(other);
}

void MapReference_t::UpdateClipRegions(std::uint8_t resolution) {
    // Emptied first, so that the early return leaves none instead of those of the last request.
    mClipRegions = {};
    if (mClipsOnlyFromMinResolution && resolution < mMinResolution) {
        return;
    }
    MapsDataFactory().LoadProductClipRegion(mProductId,
                                            mIsCardProduct ? mBestResolution : resolution, Map(),
                                            mCategory, mRegionId, mClipRegions);
}

}  // namespace mpl

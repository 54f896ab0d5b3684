#pragma once

#include <cstdint>
#include <vector>

#include "MPL/map/map.h"
#include "MPL/sources/data_factory.h"

namespace mpl {

class MapCachingIntf_t;

// Names the map of one region for a task that uses more maps than can stay open. While the map is
// closed it still knows its id, its levels and its clip regions, and Map() opens it again.
class MapReference_t : public glo::NonCopyable_t {
public:
    // Opens the map. The product must be that of the cache's factory, now and at each reopening.
    MapReference_t(MapCachingIntf_t& cache, const tdb::Product_t& product,
                   ContentCategory_t category, std::uint32_t regionId, std::uint8_t resolution);
    // For a map that is open, and stays so. It has no category, and region 0.
    explicit MapReference_t(const Map_t& map);

    std::uint32_t ProductId() const { return mProductId; }
    ContentCategory_t Category() const { return mCategory; }
    std::uint32_t RegionId() const { return mRegionId; }
    std::uint32_t MapId() const { return mMapId; }
    bool HaveDemData() const { return mHasDemData; }
    MDB_user_hndl_type_struct* UserHandle() const { return mUserHandle.Get(); }

    // Has the cache open the map when it is closed, which may close another. A copy of the map
    // stays open whatever the cache does.
    Map_t& Map();
    const Map_t& Map() const;

    // Bypasses the cache's count of open maps, as Unload() does.
    void Load() const;
    void Unload() const;
    bool Loaded() const { return mMap.IsOpen(); }

    // The resolution of the level which serves the request: the next coarser one, or else the
    // coarsest.
    std::uint8_t BestResolution() const { return mBestResolution; }
    void Update(std::uint8_t resolution);             // a new request, with its clip regions
    void SetBestResolution(std::uint8_t resolution);  // only the level for a request
    void InitializeDem();                             // for the best resolution

    bool HasClipRegions() const { return !mClipRegions.empty(); }
    // The clip regions whose boxes meet the box; one that crosses the 180° meridian may be there
    // twice.
    std::vector<const unt::mdb_ual_type_tag*> ClipRegions(const geo::Box_t& box) const;

    // The order in which maps lie on top of each other: the later, the more it counts.
    bool operator<(const MapReference_t& other) const;

private:
    void TakeValues(const tdb::Product_t& product);
    void UpdateClipRegions(std::uint8_t resolution);

    MapCachingIntf_t* mCache = nullptr;
    std::uint32_t mProductId;
    ContentCategory_t mCategory = ContentCategory_t::None;
    std::uint32_t mRegionId = 0;
    std::uint8_t mRequestedResolution;
    std::uint8_t mBestResolution = 0;
    mutable Map_t mMap;
    mutable std::uint8_t mDemResolution = 0;  // for which the open map is prepared
    SpatialAreaIndex_t mClipRegions;

    // Of the product and the map, taken while that was open.
    bool mIsCardProduct = false;
    bool mClipsOnlyFromMinResolution = false;
    glo::SmartPtr_t<MDB_user_hndl_type_struct> mUserHandle;
    std::uint32_t mMapId = 0;
    bool mHasDemData = false;
    bool mIsBackground = false;
    std::uint8_t mMinResolution = 0;
    std::uint8_t mScaleResolution = 0;
    std::uint16_t mChartDate = 0;
    std::vector<std::uint8_t> mLevelResolutions;  // falling
};

}  // namespace mpl

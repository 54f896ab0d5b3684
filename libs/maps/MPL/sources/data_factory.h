#pragma once

#include <cstdint>
#include <string>

#include "GLO/pointer_containers.h"
#include "MPL/sources/maps_database.h"
#include "MPL/sources/spatial_indexes.h"
#include "TDB/types.h"

namespace tdb {
class Family_t;
class Product_t;
}  // namespace tdb
namespace thr {
class CancelRequested_t;
}

// Where the files of a product are depends on how it is installed. Strategies know that; the two
// factories ask the first one that supports the product, and throw MapException_t when none does.
//
// Strategies are added before any thread uses a factory, and are then called from all threads.
namespace mpl {

class Map_t;

enum class ContentCategory_t { None = 0, Maps = 1, Elevation = 2 };

// `name` is handed through from whoever opens a map; its meaning is the strategy's.
class OpenMapsDbStrategyIntf_t {
public:
    virtual ~OpenMapsDbStrategyIntf_t() = default;
    virtual MapsDatabase_t OpenMapsDatabase(const tdb::Product_t& product,
                                            ContentCategory_t category, std::uint32_t regionId,
                                            const std::wstring& name) const = 0;
    // The database of the family's search index.
    virtual MapsDatabase_t OpenMdrDatabase(const tdb::Family_t& family,
                                           const thr::CancelRequested_t& cancelled) const = 0;
    virtual MapsDatabase_t OpenBaseMapDatabase(const tdb::Product_t& product,
                                               const std::wstring& name) const = 0;
    virtual bool Supports(tdb::FileSystemType_t type) const = 0;
};

// Those that answer a bool tell whether they found anything.
class LoadProductInfoStrategyIntf_t {
public:
    virtual ~LoadProductInfoStrategyIntf_t() = default;
    // The outlines of what a map covers.
    virtual void LoadProductBoundingPolys(const tdb::Product_t& product, const Map_t& map,
                                          BoundingPolys_t& polygons) const = 0;
    virtual bool LoadMapBoundingPoly(const tdb::Product_t& product, const Map_t& map,
                                     const geo::Box_t& box, std::uint32_t id,
                                     unt::mdb_ual_type_tag& polygon) const = 0;
    // The areas within which a map counts.
    virtual bool LoadProductClipRegion(const tdb::Product_t& product, std::uint8_t resolution,
                                       const Map_t& map, ContentCategory_t category,
                                       std::uint32_t regionId, SpatialAreaIndex_t& index) const = 0;
    virtual void LoadProductBoundingBoxes(const tdb::Product_t& product, ContentCategory_t category,
                                          SpatialBoxIndex_t& index) const = 0;
    virtual geo::Box_t ProductExtents(const tdb::Product_t& product) const = 0;
    virtual bool Supports(const tdb::Product_t& product) const = 0;
};

class OpenTimeZoneMapStrategyIntf_t {
public:
    virtual ~OpenTimeZoneMapStrategyIntf_t() = default;
    virtual Map_t OpenTimeZoneMap(const std::wstring& name) const = 0;
};

class OpenProductFileStrategyIntf_t {
public:
    virtual ~OpenProductFileStrategyIntf_t() = default;
    // Null when the file can't be had.
    virtual glo::AutoPtr<fil::FileIntf_t> OpenProductFile(const std::wstring& path) const = 0;
    virtual bool Supports(tdb::FileSystemType_t type) const = 0;
};

// An unknown product id, and most files that are missing, become a MapException_t that says what
// was being opened.
class MapsDataFactory_t {
public:
    // Takes the strategy over.
    void AddOpenMapsDbStrategy(glo::AutoPtr<OpenMapsDbStrategyIntf_t>& strategy) {
        mOpeners.push_back(strategy);
    }
    void AddLoadProductInfoStrategy(glo::AutoPtr<LoadProductInfoStrategyIntf_t>& strategy) {
        mLoaders.push_back(strategy);
    }
    void AddOpenTimeZoneMapStrategy(glo::AutoPtr<OpenTimeZoneMapStrategyIntf_t>& strategy) {
        mTimeZoneOpeners.push_back(strategy);
    }

    MapsDatabase_t OpenMapsDatabase(std::uint32_t productId, ContentCategory_t category,
                                    std::uint32_t regionId, const std::wstring& name) const;
    MapsDatabase_t OpenMapsDatabase(const tdb::Product_t& product, ContentCategory_t category,
                                    std::uint32_t regionId, const std::wstring& name) const;
    // Throws fil::MediaUnavailable_t when it is missing.
    MapsDatabase_t OpenMdrDatabase(const tdb::Family_t& family,
                                   const thr::CancelRequested_t& cancelled) const;
    MapsDatabase_t OpenBaseMapDatabase(const tdb::Product_t& product,
                                       const std::wstring& name) const;

    void LoadProductBoundingPolys(std::uint32_t productId, const Map_t& map,
                                  BoundingPolys_t& polygons) const;
    bool LoadMapBoundingPoly(std::uint32_t productId, const Map_t& map, const geo::Box_t& box,
                             std::uint32_t id, unt::mdb_ual_type_tag& polygon) const;
    bool LoadProductClipRegion(std::uint32_t productId, std::uint8_t resolution, const Map_t& map,
                               ContentCategory_t category, std::uint32_t regionId,
                               SpatialAreaIndex_t& index) const;
    void LoadProductBoundingBoxes(const tdb::Product_t& product, ContentCategory_t category,
                                  SpatialBoxIndex_t& index) const;
    geo::Box_t ProductExtents(std::uint32_t productId) const;

    Map_t OpenTimeZoneMap(const std::wstring& name) const;

private:
    glo::PointerVector_t<OpenMapsDbStrategyIntf_t> mOpeners;
    glo::PointerVector_t<LoadProductInfoStrategyIntf_t> mLoaders;
    glo::PointerVector_t<OpenTimeZoneMapStrategyIntf_t> mTimeZoneOpeners;
};

// For the single files that a family brings beside its maps.
class ProductFileFactory_t {
public:
    void AddOpenProductFileStrategy(glo::AutoPtr<OpenProductFileStrategyIntf_t>& strategy) {
        mOpeners.push_back(strategy);
    }

    glo::AutoPtr<fil::FileIntf_t> OpenProductFile(tdb::FileSystemType_t type,
                                                  const std::wstring& path) const;

private:
    glo::PointerVector_t<OpenProductFileStrategyIntf_t> mOpeners;
};

MapsDataFactory_t& MapsDataFactory();
ProductFileFactory_t& ProductFileFactory();

}  // namespace mpl

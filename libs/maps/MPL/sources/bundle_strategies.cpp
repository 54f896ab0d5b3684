/*
 * Serves products installed as plain folders: it builds the folder paths, opens databases on them,
 * and reads outlines and extents from an open map or from the product record.
 * AddBundleStrategies() hands one object of each strategy class to the factories, which from then
 * on call them through their interfaces. The strategies hold no state, so each answer depends on
 * the arguments and the disk alone. Time zones are the exception to the folders, as their map
 * comes out of an image.
 */
#include "MPL/sources/bundle_strategies.h"

#include <limits>

#include "FIL/error.h"
#include "MPL/filters.h"
#include "MPL/map/map.h"
#include "MPL/map/search_criteria.h"
#include "MPL/sources/data_factory.h"
#include "MPL/sources/maps_database_bundle.h"
#include "MPL/sources/maps_database_image.h"
#include "TDB/product/family.h"
#include "TDB/product/product.h"
#include "TDB/utilities.h"

namespace mpl {
namespace {

constexpr std::uint8_t cMostDetail = std::numeric_limits<std::uint8_t>::max();

bool IsBundle(tdb::FileSystemType_t type) {
    return type == tdb::FileSystemType_t::Bundle;
}

MapsDatabase_t OpenFolder(const std::wstring& path) {
    return MapsDatabase_t(new MapsDatabaseBundle_t(path));
}

// Pads the number with zeros to eight digits: 42 has two, so six zeros go in front and the result
// is "00000042/". A 32-bit number can have ten digits; std::min() then makes the padding zero,
// where a bare subtraction would wrap round to a huge length.
std::wstring RegionFolderName(std::uint32_t regionId) {
    constexpr std::size_t cDigits = 8;
    const std::wstring number = std::to_wstring(regionId);
    return std::wstring(cDigits - std::min(number.size(), cDigits), L'0') + number + L"/";
}

// The overrides are private and are reached through the interface alone. Category and name are
// ignored, so maps and elevation of a region come from the same folder.
class OpenFolders_t : public OpenMapsDbStrategyIntf_t {
    MapsDatabase_t OpenMapsDatabase(const tdb::Product_t& product, ContentCategory_t /*category*/,
                                    std::uint32_t regionId,
                                    const std::wstring& /*name*/) const override {
        // No separator is put between the two parts, so ProductFolder() has to end with one.
        return OpenFolder(product.ProductFolder() + RegionFolderName(regionId));
    }
    MapsDatabase_t OpenMdrDatabase(const tdb::Family_t& family,
                                   const thr::CancelRequested_t& /*cancelled*/) const override {
        return OpenFolder(family.MdrFolder().value_or(L""));
    }
    MapsDatabase_t OpenBaseMapDatabase(const tdb::Product_t& product,
                                       const std::wstring& /*name*/) const override {
        return OpenFolder(product.BaseMapName());
    }
    bool Supports(tdb::FileSystemType_t type) const override { return IsBundle(type); }
};

// Files all areas of the types by their numbers.
template <typename Index>
void CollectAreas(const Map_t& map, std::uint8_t resolution, const Filter_t& types, Index& index) {
    // Must be a named object that stands before the search: an unnamed temporary would be gone
    // before FindAreas() runs, whereas this one lives until the loop is done.
    const SearchCriteria_t restored(map);
    for (const Area_t& area : map.FindAreas({resolution, unt::gcWorldBox, types})) {
        index.insert({area.feature_ref, area});
    }
}

class LoadFromProduct_t : public LoadProductInfoStrategyIntf_t {
    void LoadProductBoundingPolys(const tdb::Product_t& /*product*/, const Map_t& map,
                                  BoundingPolys_t& polygons) const override {
        if (map.IsOpen()) {  // a product may lack a base map
            CollectAreas(map, cMostDetail, BoundingPolyFilter(), polygons);
        }
    }

    // Takes the first area found in the box and ignores the others. The polygon is left as it was
    // when nothing is found, so callers have to look at the result before they use it.
    bool LoadMapBoundingPoly(const tdb::Product_t& /*product*/, const Map_t& map,
                             const geo::Box_t& box, std::uint32_t /*id*/,
                             unt::mdb_ual_type_tag& polygon) const override {
        const SearchCriteria_t restored(map);
        const auto found = map.FindAreas({cMostDetail, box, BoundingPolyFilter()});
        if (!found.empty()) {
            polygon = *found.begin();
        }
        return !found.empty();
    }

    // Also of a map that is not partial: route calculation finds its neighbours by them.
    bool LoadProductClipRegion(const tdb::Product_t& /*product*/, std::uint8_t resolution,
                               const Map_t& map, ContentCategory_t /*category*/,
                               std::uint32_t /*regionId*/,
                               SpatialAreaIndex_t& index) const override {
        CollectAreas(map, resolution, ClipRegionFilter(), index);
        // Judges the whole index, including what it held on entry; the answer speaks for this map
        // alone only if the index came in empty.
        return !index.empty();
    }

    void LoadProductBoundingBoxes(const tdb::Product_t& product, ContentCategory_t category,
                                  SpatialBoxIndex_t& index) const override {
        // Leaves the index untouched, so a product without elevation shows no regions in that
        // category.
        if (category == ContentCategory_t::Elevation && !product.HasElevationModel()) {
            return;
        }
        std::vector<std::uint32_t> installed;
        tdb::GetRegions(product, installed);
        for (const std::uint32_t id : installed) {
            const auto& [northEast, southWest] = product.RegionDir()->Region(id).BoundingBox();
            // The corners are flattened in the order north, east, south, west.
            index.insert({id,
                          {northEast.latitude, northEast.longitude, southWest.latitude,
                           southWest.longitude}});
        }
    }

    geo::Box_t ProductExtents(const tdb::Product_t& product) const override {
        // Extents stated by the product itself win; the ones derived from its regions only stand
        // in when those are empty.
        return product.Extents().empty() ? product.RegionExtents() : product.Extents();
    }

    bool Supports(const tdb::Product_t& product) const override {
        return IsBundle(product.FileSystemType());
    }
};

class OpenTimeZoneImage_t : public OpenTimeZoneMapStrategyIntf_t {
    Map_t OpenTimeZoneMap(const std::wstring& path) const override {
        const MapsDatabase_t image(new MapsDatabaseImage_t(path));
        // The list is not checked before front(), because FindAllMaps() throws rather than return
        // an empty one.
        return {tdb::gcNoMapProductId, image, image.FindAllMaps().front(), std::wstring()};
    }
};

class OpenPlainFile_t : public OpenProductFileStrategyIntf_t {
    glo::AutoPtr<fil::FileIntf_t> OpenProductFile(const std::wstring& path) const override {
        // Turns a missing file into the null pointer that the interface promises. Other errors
        // pass through, so null doesn't hide them.
        try {
            return OpenBundleFile(path);
        } catch (const fil::FileNotFound_t&) {
            return {};
        }
    }
    bool Supports(tdb::FileSystemType_t type) const override { return IsBundle(type); }
};

}  // namespace

// Each strategy sits in a named pointer because the Add methods take a non-const reference, to
// which a temporary can't bind. Order matters between calls: the factories ask strategies in the
// order they were added, so an earlier one that also supports bundles would be used instead of
// these.
void AddBundleStrategies(MapsDataFactory_t& dataFactory, ProductFileFactory_t& fileFactory) {
    glo::AutoPtr<OpenMapsDbStrategyIntf_t> folders(new OpenFolders_t);
    dataFactory.AddOpenMapsDbStrategy(folders);
    glo::AutoPtr<LoadProductInfoStrategyIntf_t> information(new LoadFromProduct_t);
    dataFactory.AddLoadProductInfoStrategy(information);
    glo::AutoPtr<OpenTimeZoneMapStrategyIntf_t> timeZones(new OpenTimeZoneImage_t);
    dataFactory.AddOpenTimeZoneMapStrategy(timeZones);
    glo::AutoPtr<OpenProductFileStrategyIntf_t> files(new OpenPlainFile_t);
    fileFactory.AddOpenProductFileStrategy(files);
}

}  // namespace mpl

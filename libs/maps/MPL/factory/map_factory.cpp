/*
 * Holds the map product that a thread works with, and opens maps from it. MapFactory_t is a handle
 * to a shared MapFactoryImpl_t, so a change of product through one copy shows in the others.
 * ChangeProduct() comes first, then OpenBaseMap(), which also loads the index of region boxes;
 * until then a search by position finds no region. FindRegions() and FindBoundingBoxes() query
 * that index, and OpenMapAt() tries the regions found. SmartMapFactory_t notes the product, base
 * map and view, and brings them back when it is destroyed.
 */
#include "MPL/factory/map_factory.h"

#include <algorithm>
#include <map>

#include "DSK/error.h"
#include "MPL/exception.h"
#include "MPL/factory/map_sorting.h"
#include "MPL/impl/products.h"
#include "MPL/impl/reason.h"
#include "TDB/product_dir.h"
#include "WIN/system_info.h"
#include "plat/utf8.h"

namespace mpl {

using BoxIndexes_t = std::map<ContentCategory_t, SpatialBoxIndex_t>;

struct MapFactoryImpl_t {
    // What goes with the product.
    struct Product_t {
        std::uint32_t id = tdb::gcNoMapProductId;
        const tdb::Product_t* record = nullptr;  // in the directory
        unt::MDB_srt_wa_tag_type sortOrder;
        Map_t baseMap;
        BoxIndexes_t regions;  // empty while the base map is closed
        BoxIndexes_t regionsInView;
        geo::Box_t view;
        BoundingPolys_t outlines;
    };

    Product_t product;
    unsigned int encoding = win::gcEncodingAscii;
};

namespace {

using impl::Reason;

// Adds to the errors of `open` what was being opened. A damaged image becomes an error of maps.
template <typename Open, typename Describe>
Map_t Reporting(Open open, const wchar_t* ofImage, const wchar_t* ofOthers, Describe describe) {
    try {
        return open();
    } catch (const dsk::BadStream_t&) {
        throw MapException_t(__FILE__, __LINE__, ofImage + describe());
    } catch (base::except::Exception_t& error) {
        // The error is changed in place and rethrown bare, so the caller gets the same object with
        // its own type. Nested calls add their text from the inside out.
        error.AppendToWhat(ofOthers + describe());
        throw;
    }
}

template <typename Open>
Map_t ReportingPlace(const geo::Position_t& position, unsigned int resolution, Open open) {
    return Reporting(open, L"DSK error opening map at (lat,lon): ", L"Opening map at (lat,lon): ",
                     [&] {
                         return Reason(position.LatDegrees(), ", ", position.LonDegrees(),
                                       "\nResolution: ", resolution, "\n");
                     });
}

template <typename Items>
std::wstring EachFollowedBy(const char* separator, const Items& items) {
    std::wstring text;
    for (const auto& item : items) {
        text += Reason(item, separator);
    }
    return text;
}

Names_t AllMaps(const MapsDatabase_t& database) {
    try {
        return database.FindAllMaps();
    } catch (MapException_t& error) {
        error.AppendToWhat(L"Error finding all maps.\n");
        throw;
    }
}

// Whether another edition has its id now. The directory keeps the records of removed products, so
// no address is used twice. One that was only removed may serve to the end of a task.
bool WasExchanged(const MapFactoryImpl_t::Product_t& product) {
    // The same id with a record at another address means a new edition. With no product open, or
    // none installed under the id, the answer is no.
    const bool isOpen = product.id != tdb::gcNoMapProductId;
    const tdb::Product_t* installed = isOpen ? impl::ProductIfAny(product.id) : nullptr;
    return installed != nullptr && installed != product.record;
}

// The result refers into product.regions, so it must not be kept across TakeBaseMap() or a change
// of product, which replace that index.
SpatialBoxIndex_t::Found_t RegionsNear(const MapFactoryImpl_t::Product_t& product,
                                       const geo::Box_t& box, ContentCategory_t category) {
    const auto index = product.regions.find(category);
    if (index == product.regions.end() || box.empty()) {
        return {};
    }
    return index->second.find(ExpandByBasemapResolution(box, product.baseMap));
}

}  // namespace

MapFactory_t::MapFactory_t(std::shared_ptr<MapFactoryImpl_t> factory) : mImpl(std::move(factory)) {}

void MapFactory_t::ChangeProduct(std::uint32_t productId) {
    if (productId == ProductId() && WasExchanged(mImpl->product)) {
        // Its destructor, at the end of this block, calls ChangeProduct() again with the same id.
        // The factory has no product by then, so that call goes all the way through and picks up
        // the new record.
        const SmartMapFactory_t reopened(*this);  // with its base map, if that was open
        ChangeProduct(tdb::gcNoMapProductId);
    }
    // Also the way out after a successful reopening. If that failed, the destructor logged it and
    // left no product; the code below then tries once more, and its exception reaches the caller.
    if (productId == ProductId()) {
        return;
    }
    // The old product goes first and the new id is set last, once the sort order is open. If
    // opening throws, the factory has no product rather than a half-filled one.
    mImpl->product = {};
    if (productId == tdb::gcNoMapProductId) {
        return;
    }
    const tdb::Product_t* const record = impl::ProductIfAny(productId);
    unt::MDB_srt_wa_tag_type sortOrder;
    if (const MapSortInfo_t info = MapSorting().Find(productId); !info.sortName.empty()) {
        sortOrder = OpenSortWorkArea(productId, info);
        mImpl->encoding = info.encoding;
    }
    mImpl->product.id = productId;
    mImpl->product.record = record;
    mImpl->product.sortOrder = sortOrder;
}

std::uint32_t MapFactory_t::ProductId() const {
    return mImpl->product.id;
}

void MapFactory_t::ProductRemoved(const std::uint32_t& productId) {
    if (productId == ProductId()) {
        ChangeProduct(tdb::gcNoMapProductId);
    }
}

const unsigned int& MapFactory_t::Encoding() const {
    return mImpl->encoding;
}

const unt::MDB_srt_wa_tag_type& MapFactory_t::SortWorkArea() const {
    return mImpl->product.sortOrder;
}

Map_t MapFactory_t::OpenMapAt(ContentCategory_t category, std::uint32_t regionId,
                              const geo::Position_t& position, const std::wstring& name,
                              std::uint8_t resolution) const {
    return ReportingPlace(position, resolution, [&] {
        const MapsDatabase_t region =
            MapsDataFactory().OpenMapsDatabase(ProductId(), category, regionId, name);
        return Map_t(ProductId(), region, region.FindBestMap(ProductId(), position, resolution),
                     SortWorkArea());
    });
}

Map_t MapFactory_t::OpenMapAt(ContentCategory_t category, const geo::Position_t& position,
                              const std::wstring& name, std::uint8_t resolution) const {
    return ReportingPlace(position, resolution, [&] {
        // The search widens this single point by the base map's resolution, so a region found may
        // lie just beside the position. Hence the test of the extents below.
        const RegionIds_t regions = FindRegions(geo::Box_t(position, position), category);
        for (const std::uint32_t regionId : regions) {
            // A region that can't be opened is passed over and its error dropped. If none serves,
            // the exception at the end lists the ids of all that were found.
            try {
                const Map_t map = OpenMapAt(category, regionId, position, name, resolution);
                if (map.Extents().Contains(position)) {
                    return map;
                }
            } catch (const Exception_t&) {  // the next region may serve
            }
        }
        throw MapException_t(
            __FILE__, __LINE__,
            Reason("Regions (", regions.size(), "):\n", EachFollowedBy("\n", regions)));
    });
}

Map_t MapFactory_t::OpenMap(ContentCategory_t category, std::uint32_t regionId,
                            const glo::Optional_t<unsigned int>& mapId,
                            const std::wstring& name) const {
    const auto open = [&] {
        const MapsDatabase_t region =
            MapsDataFactory().OpenMapsDatabase(ProductId(), category, regionId, name);
        const Names_t mapNames = AllMaps(region);
        // The id is read from the opened map, so the maps are opened in turn until one matches.
        // When no id is asked for, the first one serves.
        for (const std::wstring& mapName : mapNames) {
            const Map_t map(ProductId(), region, mapName, SortWorkArea());
            if (!mapId.IsKnown() || mapId.Equal(map.Id())) {
                return map;
            }
        }
        throw MapException_t(__FILE__, __LINE__,
                             Reason("Failed to find map in ", regionId, "\nMap names (",
                                    mapNames.size(), "):\n", EachFollowedBy(", ", mapNames), "\n"));
    };
    return Reporting(open, L"DSK error opening map: ", L"Opening map\n", [&] {
        return Reason("Map product, leaf: ", ProductId(), ", ", regionId, "\n",
                      mapId.IsKnown() ? Reason("Map id: ", mapId.GetValue(), "\n") : L"");
    });
}

Map_t MapFactory_t::OpenTimeZoneMap(const std::wstring& name) const {
    return MapsDataFactory().OpenTimeZoneMap(name);
}

void MapFactory_t::OpenBaseMap(const geo::Position_t& position, std::uint8_t resolution,
                               const std::wstring& name) {
    // An open base map stays, even if another would suit the position better; VerifyBaseMap() is
    // what exchanges it.
    if (BaseMap().IsOpen() || ProductId() == tdb::gcNoMapProductId) {
        return;
    }
    const tdb::Product_t& product = tdb::ProductDir().FindProduct(ProductId());
    if (!product.BaseMapName().empty()) {
        const MapsDatabase_t database = MapsDataFactory().OpenBaseMapDatabase(product, name);
        TakeBaseMap(database, database.FindBestMap(ProductId(), position, resolution));
    }
}

// Needs an open base map, from which it takes the database.
void MapFactory_t::VerifyBaseMap(const geo::Position_t& position, std::uint8_t resolution) {
    const MapsDatabase_t database = BaseMap().Database();
    const std::wstring best = database.FindBestMap(ProductId(), position, resolution);
    if (best != BaseMap().Name()) {
        TakeBaseMap(database, best);
        // These boxes were chosen with the former map's resolution as margin. InitBoundingBoxes()
        // has to be called again to have any in view.
        ClearBoundingBoxes();
    }
}

// A failure changes nothing.
void MapFactory_t::TakeBaseMap(const MapsDatabase_t& database, const std::wstring& mapName) {
    const Map_t baseMap(ProductId(), database, mapName, SortWorkArea());
    const tdb::Product_t& product = tdb::ProductDir().FindProduct(ProductId());
    BoxIndexes_t regions;
    for (const auto category : {ContentCategory_t::Maps, ContentCategory_t::Elevation}) {
        MapsDataFactory().LoadProductBoundingBoxes(product, category, regions[category]);
    }
    // The steps that open and load are done by now, and worked on locals only.
    mImpl->product.baseMap = baseMap;
    mImpl->product.regions = std::move(regions);
    // Loaded for the former base map; BoundingPolys() fetches them again on demand.
    mImpl->product.outlines.clear();
}

const Map_t& MapFactory_t::BaseMap() const {
    return mImpl->product.baseMap;
}

const BoundingPolys_t& MapFactory_t::BoundingPolys() const {
    BoundingPolys_t& outlines = mImpl->product.outlines;
    // Empty stands for not loaded yet, so a product without outlines is asked again on each call.
    // The returned reference sees the outlines vanish when the base map or product changes.
    if (outlines.empty()) {
        BoundingPolys_t loaded;  // so that a failure leaves no part of them
        MapsDataFactory().LoadProductBoundingPolys(ProductId(), BaseMap(), loaded);
        outlines = std::move(loaded);
    }
    return outlines;
}

MapFactory_t::RegionIds_t MapFactory_t::FindRegions(const geo::Box_t& box,
                                                    ContentCategory_t category) const {
    RegionIds_t ids;
    for (const auto region : RegionsNear(mImpl->product, box, category)) {
        ids.insert(region->first);
    }
    return ids;
}

MapFactory_t::RegionIds_t MapFactory_t::FindRegions(const geo::Box_t& box, const geo::Box_t& inner,
                                                    ContentCategory_t category) const {
    SpatialBoxIndex_t found;
    FindBoundingBoxes(box, inner, category, found);
    RegionIds_t ids;
    for (const auto& region : found) {
        ids.insert(region.first);
    }
    return ids;
}

void MapFactory_t::FindBoundingBoxes(const geo::Box_t& box, ContentCategory_t category,
                                     SpatialBoxIndex_t& found) const {
    FindBoundingBoxes(box, geo::Box_t(), category, found);
}

void MapFactory_t::FindBoundingBoxes(const geo::Box_t& box, const geo::Box_t& inner,
                                     ContentCategory_t category, SpatialBoxIndex_t& found) const {
    found = {};
    for (const auto region : RegionsNear(mImpl->product, box, category)) {
        // Leaves out a region only if its whole box lies in the inner one; one that merely
        // overlaps it stays.
        if (!inner.Contains(ToBox(region->second))) {
            found.insert(*region);
        }
    }
}

void MapFactory_t::InitBoundingBoxes(const geo::Box_t& box) {
    MapFactoryImpl_t::Product_t& product = mImpl->product;
    product.view = box;
    // Copies the boxes near the view, for each category loaded. With the base map closed there are
    // none, and only the view is noted.
    for (const auto& [category, all] : product.regions) {
        FindBoundingBoxes(box, category, product.regionsInView[category]);
    }
}

void MapFactory_t::ClearBoundingBoxes() {
    mImpl->product.regionsInView.clear();
    mImpl->product.view = {};
}

const geo::Box_t& MapFactory_t::BoundingBoxesSearchBox() const {
    return mImpl->product.view;
}

// Null means that InitBoundingBoxes() made no index for the category; an empty index means that no
// region is near the view.
const SpatialBoxIndex_t* MapFactory_t::BoundingBoxes(ContentCategory_t category) const {
    const BoxIndexes_t& indexes = mImpl->product.regionsInView;
    const auto index = indexes.find(category);
    return index != indexes.end() ? &index->second : nullptr;
}

MapFactory_t MapFactory() {
    // Weak, so the thread's factory lives only as long as a handle to it. After the last is gone,
    // the next call starts with no product.
    thread_local std::weak_ptr<MapFactoryImpl_t> ofThread;
    std::shared_ptr<MapFactoryImpl_t> factory = ofThread.lock();
    if (!factory) {
        ofThread = factory = std::make_shared<MapFactoryImpl_t>();
    }
    return MapFactory_t(factory);
}

// Changes the factory that the whole thread shares. The position counts only if this call opens
// the base map.
MapFactory_t MapFactory(std::uint32_t productId, const geo::Position_t& position) {
    MapFactory_t factory = MapFactory();
    factory.ChangeProduct(productId);
    factory.OpenBaseMap(position, unt::gcFullResolution, {});
    return factory;
}

MapFactory_t UniqueMapFactory() {
    return MapFactory_t(std::make_shared<MapFactoryImpl_t>());
}

SmartMapFactory_t::SmartMapFactory_t(MapFactory_t& factory)
    : mFactory(factory),
      mProductId(factory.ProductId()),
      mHadBaseMap(factory.BaseMap().IsOpen()),
      mView(factory.BoundingBoxesSearchBox()) {}

SmartMapFactory_t::~SmartMapFactory_t() {
    // An exception that left the destructor would end the program. After a failure the factory is
    // left with no product, not with the wrong one or one half restored.
    try {
        Restore();
    } catch (const std::exception& error) {
        win::Log(L"Could not return to the map product: " + plat::ReadableWide(error.what()));
        mFactory.ChangeProduct(tdb::gcNoMapProductId);
    }
}

void SmartMapFactory_t::Restore() {
    mFactory.ChangeProduct(mProductId);
    const bool reopens = mHadBaseMap && !mFactory.BaseMap().IsOpen();
    if (reopens) {
        mFactory.OpenBaseMap({}, unt::gcFullResolution, {});
    }
    // The view can be equal while its boxes are missing, if it was set with the base map closed; a
    // reopening therefore builds them anew.
    if (!mView.empty() && (reopens || !mView.Equals(mFactory.BoundingBoxesSearchBox()))) {
        mFactory.InitBoundingBoxes(mView);
    }
}

geo::Box_t ExpandByBasemapResolution(const geo::Box_t& box, const Map_t& baseMap) {
    // The base map's finest step: 24 bits give 1 << 8 = 256. The remainder turns a resolution of 0
    // into a shift by 0, as one by 32 is undefined.
    const std::uint32_t margin = 1u << (32u - baseMap.MaxResolution()) % 32;
    const auto latitude = [](std::int64_t moved) {
        return static_cast<std::int32_t>(
            std::clamp<std::int64_t>(moved, unt::gcSouthPole, unt::gcNorthPole));
    };
    // Longitudes wrap round: the unsigned sum runs over from the eastern end of the range to the
    // western.
    auto east = static_cast<std::int32_t>(box.East() + margin);
    auto west = static_cast<std::int32_t>(box.West() - margin);
    // A box across the 180 degree line has its east below its west, and growth must not change
    // which kind it is. With a margin of 256, a box ending 100 units short of the line on both
    // sides would shrink to a strip of some 300 units, so it keeps its longitudes. A box without
    // width is exempt, and may grow across the line.
    if (box.East() != box.West() && (east < west) != (box.East() < box.West())) {
        east = box.East();
        west = box.West();
    }
    return {{latitude(std::int64_t{box.North()} + margin), east},
            {latitude(std::int64_t{box.South()} - margin), west}};
}

// Three regions near the box give 24. With the base map closed no region is found, and the
// estimate is 0.
long TileFileHandleEstimate(MapFactory_t& factory, const geo::Box_t& box) {
    constexpr long cFilesOfMap = 8;
    return cFilesOfMap * std::ssize(factory.FindRegions(box, ContentCategory_t::Maps));
}

}  // namespace mpl

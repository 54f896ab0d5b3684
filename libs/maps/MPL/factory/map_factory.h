#pragma once

#include <cstdint>
#include <memory>
#include <set>
#include <string>

#include "MPL/map/map.h"
#include "MPL/sources/data_factory.h"

namespace mpl {

struct MapFactoryImpl_t;

// Opens the maps of one product at a time, and knows where its regions are.
//
//     const MapFactory_t factory = MapFactory(productId, position);
//     const Map_t map =
//         factory.OpenMapAt(ContentCategory_t::Maps, position, {}, unt::gcFullResolution);
//
// This is a handle: copies share the factory, which ends with the last of them. So keep one for the
// length of a task. A factory and its maps belong to one thread; the maps may outlive it.
//
// Errors gather, from the inside out, a line about each thing that was being opened. `name` is
// handed to the strategies of the MapsDataFactory_t.
class MapFactory_t {
public:
    using RegionIds_t = std::set<std::uint32_t>;

    // Opens the product's sort order and side files, but not its base map. 0 is no product, which
    // is also what a failure leaves.
    void ChangeProduct(std::uint32_t productId);
    std::uint32_t ProductId() const;
    void ProductRemoved(const std::uint32_t& productId);  // closes it if it is the current one

    // The encoding of the last product that had a sort file; ASCII before.
    const unsigned int& Encoding() const;
    const unt::MDB_srt_wa_tag_type& SortWorkArea() const;

    // The region's best map for a position and resolution.
    Map_t OpenMapAt(ContentCategory_t category, std::uint32_t regionId,
                    const geo::Position_t& position, const std::wstring& name,
                    std::uint8_t resolution) const;
    // The best map of the lowest region whose map opens and covers the position. Needs the base map
    // open.
    Map_t OpenMapAt(ContentCategory_t category, const geo::Position_t& position,
                    const std::wstring& name, std::uint8_t resolution) const;
    // The region's map with the id, or without one its first.
    Map_t OpenMap(ContentCategory_t category, std::uint32_t regionId,
                  const glo::Optional_t<unsigned int>& mapId, const std::wstring& name) const;
    Map_t OpenTimeZoneMap(const std::wstring& name) const;

    // Does nothing when one is open, or the product has none.
    void OpenBaseMap(const geo::Position_t& position, std::uint8_t resolution,
                     const std::wstring& name);
    // Goes over from the open base map to another that suits better, which forgets the view.
    void VerifyBaseMap(const geo::Position_t& position, std::uint8_t resolution);
    const Map_t& BaseMap() const;
    const BoundingPolys_t& BoundingPolys() const;  // the outlines in the base map

    // The regions whose boxes meet a box, once that is widened by a unit of the base map; none
    // while the base map is closed. The forms with `inner` leave out those wholly inside that.
    RegionIds_t FindRegions(const geo::Box_t& box, ContentCategory_t category) const;
    RegionIds_t FindRegions(const geo::Box_t& box, const geo::Box_t& inner,
                            ContentCategory_t category) const;
    void FindBoundingBoxes(const geo::Box_t& box, ContentCategory_t category,
                           SpatialBoxIndex_t& found) const;
    void FindBoundingBoxes(const geo::Box_t& box, const geo::Box_t& inner,
                           ContentCategory_t category, SpatialBoxIndex_t& found) const;

    // The view: the regions of one box, kept at hand.
    void InitBoundingBoxes(const geo::Box_t& box);
    void ClearBoundingBoxes();
    const geo::Box_t& BoundingBoxesSearchBox() const;
    const SpatialBoxIndex_t* BoundingBoxes(ContentCategory_t category) const;  // may be null

private:
    friend MapFactory_t MapFactory();
    friend MapFactory_t UniqueMapFactory();

    explicit MapFactory_t(std::shared_ptr<MapFactoryImpl_t> factory);
    void TakeBaseMap(const MapsDatabase_t& database, const std::wstring& mapName);

    std::shared_ptr<MapFactoryImpl_t> mImpl;
};

// The factory that all code on the calling thread shares; a new one when nobody holds it.
MapFactory_t MapFactory();
// The thread's factory with a product's maps: its base map is open, and shows the position if there
// are several.
MapFactory_t MapFactory(std::uint32_t productId, const geo::Position_t& position = {});
// A factory that is the caller's alone.
MapFactory_t UniqueMapFactory();

// Puts a factory's product, base map and view back at the end of a scope. When that fails it is
// logged, and the factory has no product.
class SmartMapFactory_t : public glo::NonCopyable_t {
public:
    explicit SmartMapFactory_t(MapFactory_t& factory);
    ~SmartMapFactory_t();

private:
    void Restore();

    MapFactory_t& mFactory;
    std::uint32_t mProductId;
    bool mHadBaseMap;
    geo::Box_t mView;
};

// Wider on each side by one unit of the map's most detailed level; at most to the poles, and not
// east and west where that would carry an edge across the 180° meridian.
geo::Box_t ExpandByBasemapResolution(const geo::Box_t& box, const Map_t& baseMap);

// How many files the maps of a box hold open.
long TileFileHandleEstimate(MapFactory_t& factory, const geo::Box_t& box);

}  // namespace mpl

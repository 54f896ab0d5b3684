#pragma once

#include <cstdint>
#include <iterator>
#include <list>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "MPL/factory/map_factory.h"
#include "MPL/factory/map_reference.h"
#include "TDB/product_dir.h"

namespace mpl {

// Walks over the references of a cache, by ascending map id.
template <typename Reference>
class ReferenceIterator_t {
public:
    using Set_t = std::map<std::uint32_t, glo::AutoPtr<MapReference_t>>;

    using iterator_category = std::bidirectional_iterator_tag;
    using value_type = MapReference_t;
    using difference_type = std::ptrdiff_t;
    using pointer = Reference*;
    using reference = Reference&;

    ReferenceIterator_t() = default;
    ReferenceIterator_t(Set_t::const_iterator entry) : mEntry(entry) {}

    Reference& operator*() const { return *mEntry->second; }
    Reference* operator->() const { return mEntry->second.Get(); }
    ReferenceIterator_t& operator++() { return *this = std::next(mEntry); }
    ReferenceIterator_t& operator--() { return *this = std::prev(mEntry); }
    ReferenceIterator_t operator++(int) { return mEntry++; }
    ReferenceIterator_t operator--(int) { return mEntry--; }
    bool operator==(const ReferenceIterator_t&) const = default;

private:
    Set_t::const_iterator mEntry;
};

// Owns the map references of one task, one for each map id, and decides which of their maps are
// open. Those that the task drops go to a second level, with their maps closed, from where it can
// take them back for a while. A cache belongs to the thread of its factory.
//
// It serves tasks that read many maps of a product, such as a route's calculation. Searches by name
// keep theirs open in mdr_maps.h. The engine's search for a route has a cache of its own, for the
// routing graphs: RTE/maps/map_cache.h.
class MapCachingIntf_t {
public:
    using iterator = ReferenceIterator_t<MapReference_t>;
    using const_iterator = ReferenceIterator_t<const MapReference_t>;
    using reverse_iterator = std::reverse_iterator<iterator>;

    virtual ~MapCachingIntf_t() = default;

    virtual MapFactory_t MapFactory() const = 0;

    // Takes the reference over, unless it has one with that map id, which it then gives. Without
    // `load` the map stays open only if that closes no other.
    virtual iterator Insert(glo::AutoPtr<MapReference_t>& reference, bool load) = 0;

    // Moves a reference in use to the second level.
    virtual void Erase(const MapReference_t& reference) = 0;
    // Moves all references in use to the second level.
    virtual void Flush() = 0;
    // Takes a reference back from the second level; null when it is gone. The region is one of the
    // factory's product.
    virtual MapReference_t* UseRegionFromExternal(std::uint32_t regionId) = 0;
    virtual MapReference_t* UseMapFromExternal(std::uint32_t mapId) = 0;

    // Destroys all references, also those of the second level.
    virtual void Clear() = 0;
    // Destroys all references in use, and those of the product in the second level. The factory
    // forgets the product too.
    virtual void Clear(std::uint32_t productId) = 0;

    // The references in use.
    virtual iterator begin() = 0;
    virtual iterator end() = 0;
    virtual const_iterator begin() const = 0;
    virtual const_iterator end() const = 0;
    reverse_iterator rbegin() { return reverse_iterator(end()); }
    reverse_iterator rend() { return reverse_iterator(begin()); }
    bool empty() const { return begin() == end(); }
    virtual iterator find_region(std::uint32_t regionId) = 0;
    virtual iterator find_map(std::uint32_t mapId) = 0;
    virtual const_iterator find_region(std::uint32_t regionId) const = 0;
    virtual const_iterator find_map(std::uint32_t mapId) const = 0;

    // Opens the map of a reference in use.
    virtual void Load(const MapReference_t& reference) const = 0;
    // Closes the map of a reference in use.
    virtual void Unload(const MapReference_t& reference) const = 0;
    virtual void UnloadAll() = 0;

protected:
    virtual void MapMovedToL2(MapReference_t& reference) = 0;
};

// The cache's reference to a region of its product. One that is new comes in as by Insert(), and
// throws when its map isn't installed, or is damaged.
MapReference_t& UseRegion(MapCachingIntf_t& cache, ContentCategory_t category,
                          std::uint32_t regionId, std::uint8_t resolution, bool load);

// Keeps the references; a derived class decides about their maps.
class MapCachingBase_t : public MapCachingIntf_t, public glo::NonCopyable_t {
public:
    MapFactory_t MapFactory() const override { return mFactory; }

    iterator Insert(glo::AutoPtr<MapReference_t>& reference, bool load) override;
    void Erase(const MapReference_t& reference) override;
    void Flush() override;
    MapReference_t* UseRegionFromExternal(std::uint32_t regionId) override;
    MapReference_t* UseMapFromExternal(std::uint32_t mapId) override;
    void Clear() override;
    void Clear(std::uint32_t productId) override;

    iterator begin() override { return mInUse.cbegin(); }
    iterator end() override { return mInUse.cend(); }
    const_iterator begin() const override { return mInUse.cbegin(); }
    const_iterator end() const override { return mInUse.cend(); }
    iterator find_region(std::uint32_t regionId) override { return FindRegion(regionId); }
    iterator find_map(std::uint32_t mapId) override { return std::as_const(mInUse).find(mapId); }
    const_iterator find_region(std::uint32_t regionId) const override {
        return FindRegion(regionId);
    }
    const_iterator find_map(std::uint32_t mapId) const override { return mInUse.find(mapId); }

protected:
    // The second level keeps so many, and the one that came last.
    MapCachingBase_t(const MapFactory_t& factory, std::size_t secondLevelCapacity)
        : mFactory(factory), mSecondLevelCapacity(secondLevelCapacity) {}

private:
    using Set_t = iterator::Set_t;
    using SecondLevel_t = std::list<glo::AutoPtr<MapReference_t>>;

    Set_t::const_iterator FindRegion(std::uint32_t regionId) const;
    void MoveMapToL2Cache(Set_t::iterator entry);
    MapReference_t* TakeBack(SecondLevel_t::iterator entry);

    MapFactory_t mFactory;
    Set_t mInUse;
    SecondLevel_t mSecondLevel;  // the newest first
    std::size_t mSecondLevelCapacity;
};

// Keeps at most `capacity` maps open, and closes them in the order in which they were opened.
//
// When a product is removed on the cache's own thread, the cache is flushed and cleared of it at
// once. When another thread removes it, that waits for the owner's next Flush() or Clear(), so that
// no map is closed under a running task.
class MapCaching_t : public MapCachingBase_t, public tdb::ProductDirListener_t {
public:
    MapCaching_t(const MapFactory_t& factory, std::size_t capacity);
    ~MapCaching_t() override;

    iterator Insert(glo::AutoPtr<MapReference_t>& reference, bool load) override;
    void Flush() override;
    void Clear() override;
    void Clear(std::uint32_t productId) override;

    void Load(const MapReference_t& reference) const override;
    void Unload(const MapReference_t& reference) const override;
    void UnloadAll() override;

    void ProductDirUpdate() override {}
    void ProductRemoved(const std::uint32_t& productId) override;

private:
    void MapMovedToL2(MapReference_t& reference) override { Unload(reference); }
    void CountAsLoaded(const MapReference_t& reference) const;
    void DropRemovedProducts();

    const std::size_t mCapacity;
    mutable std::list<const MapReference_t*> mLoaded;  // the oldest first; all are in use

    const std::thread::id mOwner = std::this_thread::get_id();
    std::mutex mRemovedMutex;
    std::vector<std::uint32_t> mRemovedProducts;
};

}  // namespace mpl

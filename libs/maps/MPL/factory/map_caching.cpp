/*
 * Keeps map references in two levels and limits how many of their maps are open. Insert() puts a
 * reference into mInUse under its map id; when the task drops it, it moves to the front of
 * mSecondLevel, from where TakeBack() returns it or later ones push it out. MapCaching_t adds
 * mLoaded, raw pointers to references in use, so a pointer must leave that list before its
 * reference is destroyed.
 */
#include "MPL/factory/map_caching.h"

#include <algorithm>

namespace mpl {
namespace {

constexpr std::size_t cSecondLevelCapacity = 50;

}  // namespace

// A region already in use is returned as it stands, whatever the other arguments. The second level
// isn't searched, so an older reference to the same map may still lie there.
MapReference_t& UseRegion(MapCachingIntf_t& cache, ContentCategory_t category,
                          std::uint32_t regionId, std::uint8_t resolution, bool load) {
    if (const auto known = cache.find_region(regionId); known != cache.end()) {
        return *known;
    }
    const tdb::Product_t& product = tdb::ProductDir().FindProduct(cache.MapFactory().ProductId());
    glo::AutoPtr reference(new MapReference_t(cache, product, category, regionId, resolution));
    return *cache.Insert(reference, load);
}

MapCachingBase_t::iterator MapCachingBase_t::Insert(glo::AutoPtr<MapReference_t>& reference,
                                                    bool load) {
    // try_emplace() moves from the argument only when the id is new. Otherwise the caller's
    // reference stays non-null, which is how MapCaching_t::Insert() tells the two cases apart.
    const auto [entry, isNew] = mInUse.try_emplace(reference->MapId(), std::move(reference));
    if (!isNew && load) {
        Load(*entry->second);
    }
    return {entry};
}

void MapCachingBase_t::Erase(const MapReference_t& reference) {
    if (const auto entry = mInUse.find(reference.MapId()); entry != mInUse.end()) {
        MoveMapToL2Cache(entry);
    }
}

void MapCachingBase_t::Flush() {
    while (!mInUse.empty()) {
        MoveMapToL2Cache(mInUse.begin());
    }
}

MapReference_t* MapCachingBase_t::UseRegionFromExternal(std::uint32_t regionId) {
    return TakeBack(std::ranges::find_if(mSecondLevel, [&](const auto& reference) {
        return reference->RegionId() == regionId && reference->ProductId() == mFactory.ProductId();
    }));
}

MapReference_t* MapCachingBase_t::UseMapFromExternal(std::uint32_t mapId) {
    return TakeBack(std::ranges::find_if(
        mSecondLevel, [&](const auto& reference) { return reference->MapId() == mapId; }));
}

void MapCachingBase_t::Clear() {
    mInUse.clear();
    mSecondLevel.clear();
}

void MapCachingBase_t::Clear(std::uint32_t productId) {
    mInUse.clear();
    mSecondLevel.remove_if(
        [&](const auto& reference) { return reference->ProductId() == productId; });
    mFactory.ProductRemoved(productId);
}

MapCachingBase_t::Set_t::const_iterator MapCachingBase_t::FindRegion(std::uint32_t regionId) const {
    return std::ranges::find_if(
        mInUse, [&](const auto& entry) { return entry.second->RegionId() == regionId; });
}

void MapCachingBase_t::MoveMapToL2Cache(Set_t::iterator entry) {
    // Trimmed before the push, so the list can exceed the capacity by one: with 50 it holds up to
    // 51.
    mSecondLevel.resize(std::min(mSecondLevel.size(), mSecondLevelCapacity));
    MapMovedToL2(*entry->second);
    mSecondLevel.push_front(std::move(entry->second));
    mInUse.erase(entry);
}

// When another with its map id is in use by now, that one is the answer.
MapReference_t* MapCachingBase_t::TakeBack(SecondLevel_t::iterator entry) {
    if (entry == mSecondLevel.end()) {
        return nullptr;
    }
    const auto inUse = mInUse.try_emplace((*entry)->MapId(), std::move(*entry)).first;
    // Also destroys the reference from the second level when its id was in use, as try_emplace()
    // then left it here.
    mSecondLevel.erase(entry);
    return inUse->second.Get();
}

// The capacity is at least 1, so CountAsLoaded() has a front to close whenever the list is full.
MapCaching_t::MapCaching_t(const MapFactory_t& factory, std::size_t capacity)
    : MapCachingBase_t(factory, cSecondLevelCapacity),
      mCapacity(std::max<std::size_t>(capacity, 1)) {
    tdb::ProductDir().AddListener(this);
}

MapCaching_t::~MapCaching_t() {
    tdb::ProductDir().RemoveListener(this);
}

MapCaching_t::iterator MapCaching_t::Insert(glo::AutoPtr<MapReference_t>& reference, bool load) {
    const iterator entry = MapCachingBase_t::Insert(reference, load);
    const bool isNewAndOpen = !reference && entry->Loaded();
    // With `load` a newcomer is counted even if that closes the oldest; without, only while there
    // is room. At capacity 2 with two open, a third is closed again and never enters mLoaded.
    if (isNewAndOpen && (load || mLoaded.size() < mCapacity)) {
        CountAsLoaded(*entry);
    } else if (isNewAndOpen) {
        entry->Unload();
    }
    return entry;
}

void MapCaching_t::Flush() {
    MapCachingBase_t::Flush();
    DropRemovedProducts();
}

void MapCaching_t::Clear() {
    mLoaded.clear();
    MapCachingBase_t::Clear();
    DropRemovedProducts();
}

void MapCaching_t::Clear(std::uint32_t productId) {
    mLoaded.clear();
    MapCachingBase_t::Clear(productId);
    DropRemovedProducts();
}

void MapCaching_t::Load(const MapReference_t& reference) const {
    const const_iterator inUse = find_map(reference.MapId());
    base::Assert(inUse != end() && &*inUse == &reference);
    // Opened before it is counted, so a throw leaves the list as it was. A map already listed
    // keeps its place there.
    reference.Load();
    if (std::ranges::find(mLoaded, &reference) == mLoaded.end()) {
        CountAsLoaded(reference);
    }
}

void MapCaching_t::Unload(const MapReference_t& reference) const {
    mLoaded.remove(&reference);
    reference.Unload();
}

void MapCaching_t::UnloadAll() {
    while (!mLoaded.empty()) {
        Unload(*mLoaded.front());
    }
}

void MapCaching_t::ProductRemoved(const std::uint32_t& productId) {
    {
        const std::scoped_lock lock(mRemovedMutex);
        mRemovedProducts.push_back(productId);
    }
    // The lock is released by now, since Flush() takes the same mutex in DropRemovedProducts().
    if (std::this_thread::get_id() == mOwner) {
        Flush();
    }
}

void MapCaching_t::CountAsLoaded(const MapReference_t& reference) const {
    if (mLoaded.size() >= mCapacity) {
        Unload(*mLoaded.front());
    }
    mLoaded.push_back(&reference);
}

// Only called when no reference is in use.
void MapCaching_t::DropRemovedProducts() {
    const std::scoped_lock lock(mRemovedMutex);
    for (const std::uint32_t productId : std::exchange(mRemovedProducts, {})) {
        // Names the base's Clear(), because the override would come back here and lock
        // mRemovedMutex a second time.
        MapCachingBase_t::Clear(productId);
    }
}

}  // namespace mpl
